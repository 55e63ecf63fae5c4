/*
 * Collects what the current OpenGL context tells of its driver, limits and memory into a plain
 * value. The extensions are read before the memory, since they decide which memory query is valid.
 */
#include "opengl/gl/CardFacts.h"

#include "opengl/gl/GL.h"

#include <algorithm>

namespace QRTInternal {

CardFacts CardFacts::Ask()
{
    // OpenGL returns null on failure, from which no std::string can be made.
    const auto read = [](const GLubyte* text) { return std::string(text ? reinterpret_cast<const char*>(text) : ""); };
    CardFacts facts;
    facts.vendor = read(glGetString(GL_VENDOR));
    facts.renderer = read(glGetString(GL_RENDERER));
    GLint count = 0;
    glGetIntegerv(GL_NUM_EXTENSIONS, &count);
    // A core context gives extension names only one by one.
    for (GLint i = 0; i < count; ++i)
        facts.extensions.push_back(read(glGetStringi(GL_EXTENSIONS, static_cast<GLuint>(i))));
    // HasExtension searches by halves, so the list must be in order before the first question
    // below.
    std::ranges::sort(facts.extensions);
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &facts.largestTexture);
    glGetIntegerv(GL_MAX_VIEWPORT_DIMS, facts.largestView);

    // Two vendors' ways to tell of memory
    constexpr GLenum DedicatedMemory = 0x9047, AvailableMemory = 0x9049, FreeTextureMemory = 0x87fc;
    if (facts.HasExtension("GL_NVX_gpu_memory_info")) {
        glGetIntegerv(DedicatedMemory, &facts.memory);
        glGetIntegerv(AvailableMemory, &facts.freeMemory);
    } else if (facts.HasExtension("GL_ATI_meminfo")) {
        GLint values[4] = {}; // the first is the free part of the pool
        glGetIntegerv(FreeTextureMemory, values);
        // No total is read here, so both fields hold the free amount.
        facts.memory = facts.freeMemory = values[0];
    }
    const auto isIn = [&](const char* word) { return facts.renderer.find(word) != std::string::npos; };
    const bool isOverVulkan = isIn("zink"); // which names what lies below it, too
    facts.isSoftware = !isOverVulkan && (isIn("llvmpipe") || isIn("softpipe") || isIn("SwiftShader"));
    return facts;
}

bool CardFacts::HasExtension(const char* name) const
{
    return std::ranges::binary_search(extensions, name);
}

} // namespace QRTInternal
