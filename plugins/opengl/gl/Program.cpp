/*
 * Compiles up to three shader texts and links them into a program. Errors are printed and
 * compiling goes on; the failed link then sets the name to 0, which the other methods and callers
 * test.
 */
#include "opengl/gl/Program.h"

#include <cstdio>

namespace QRTInternal {

namespace {

void AddShader(GLuint program, GLenum kind, const std::string& text)
{
    // A program without a geometry shader comes with an empty text for it.
    if (text.empty())
        return;
    const GLuint shader = glCreateShader(kind);
    const char* const start = text.c_str();
    glShaderSource(shader, 1, &start, nullptr);
    glCompileShader(shader);
    GLint done;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &done);
    if (!done) {
        char log[2000] = "";
        glGetShaderInfoLog(shader, sizeof log, nullptr, log);
        std::fprintf(stderr, "OpenGL: %s\n", log);
    }
    glAttachShader(program, shader);
    // The card keeps an attached shader until its program is deleted, so nobody has to remember
    // its name.
    glDeleteShader(shader); // goes with the program
}

} // namespace

Program::Program(const std::string& vertex, const std::string& geometry, const std::string& fragment)
    : _name(glCreateProgram())
{
    AddShader(_name, GL_VERTEX_SHADER, vertex);
    AddShader(_name, GL_GEOMETRY_SHADER, geometry);
    AddShader(_name, GL_FRAGMENT_SHADER, fragment);
    glLinkProgram(_name);
    GLint done;
    glGetProgramiv(_name, GL_LINK_STATUS, &done);
    if (done)
        return;
    char log[2000] = "";
    glGetProgramInfoLog(_name, sizeof log, nullptr, log);
    std::fprintf(stderr, "OpenGL: %s\n", log);
    glDeleteProgram(_name);
    _name = 0;
}

Program::~Program()
{
    if (_name)
        glDeleteProgram(_name);
}

void Program::SetUnits(std::initializer_list<std::pair<const char*, GLint>> units) const
{
    if (!_name)
        return;
    // Uniforms are set in the program in use, and it stays in use afterwards. Place -1, for an
    // unknown name, is ignored by glUniform1i.
    glUseProgram(_name);
    for (const auto& [texture, unit] : units)
        glUniform1i(GetPlace(texture), unit);
}

} // namespace QRTInternal
