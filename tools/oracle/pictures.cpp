// Prints a line for every picture that a program reads from the card: its size, and a number that only the same pixels have.
//
//     LD_PRELOAD=libpictures.so opengl_test
//
// Between the names of the tests it tells which of them draw otherwise than with another build: see compare-builds.
#include <cstdint>
#include <cstdio>
#include <dlfcn.h>

#include <GL/gl.h>

extern "C" void glReadPixels(GLint x, GLint y, GLsizei width, GLsizei height, GLenum format, GLenum type, void* pixels)
{
    static const auto read = reinterpret_cast<decltype(&glReadPixels)>(dlsym(RTLD_NEXT, "glReadPixels"));
    read(x, y, width, height, format, type, pixels);
    const int size = type != GL_UNSIGNED_BYTE ? 0 : format == GL_RGB || format == GL_BGR ? 3 : 4;
    if (size == 0) // depths
        return;
    GLint row = 0;
    glGetIntegerv(GL_PACK_ROW_LENGTH, &row);
    const auto* const bytes = static_cast<const std::uint8_t*>(pixels);
    std::uint64_t hash = 14695981039346656037u;
    for (int j = 0; j < height; ++j)
        for (int i = 0; i < width * size; ++i)
            hash = (hash ^ bytes[std::size_t(j) * (row ? row : width) * size + i]) * 1099511628211u;
    std::printf("picture %d x %d %016llx\n", width, height, static_cast<unsigned long long>(hash));
}
