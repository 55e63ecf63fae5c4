#include "opengl/card/ScreenQuad.h"

#include "opengl/card/KeptState.h"

namespace QRTInternal {

namespace {

const char* const VertexText = R"(#version 330 core
out vec2 at;
void main()                              // one triangle that covers the view
{
    at = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2;
    gl_Position = vec4(at * 2 - 1, 0, 1);
}
)";

const char* const FragmentText = R"(#version 330 core
in vec2 at;
out vec4 result;
uniform sampler2D picture;
uniform float factor;
void main()
{
    result = texture(picture, at) * factor;
}
)";

const char* const CoverText = R"(#version 330 core
in vec2 at;
uniform vec2 radii;
void main()
{
    if (length((at * 2 - 1) / radii) <= 1)
        discard;
    gl_FragDepth = 0;
}
)";

} // namespace

ScreenQuad::~ScreenQuad()
{
    glDeleteVertexArrays(1, &_arrays);
}

void ScreenQuad::Draw(GLuint texture, Blending blending, const PixelRectangle& where, float factor)
{
    if (!_program.GetName()) {
        _program = Program(VertexText, "", FragmentText);
        _factor = _program.GetPlace("factor");
    }
    const KeptState state;
    glViewport(where.x, where.y, where.width, where.height);
    if (blending == Add) {
        glEnable(GL_BLEND);
        glBlendFunc(GL_ONE, GL_ONE);
    }
    glUseProgram(_program.GetName());
    glUniform1f(_factor, factor);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);
    Fill();
}

void ScreenQuad::CoverAround(float radiusX, float radiusY)
{
    if (!_cover.GetName())
        _cover = Program(VertexText, "", CoverText);
    GLint test;
    glGetIntegerv(GL_DEPTH_FUNC, &test);
    {
        const KeptState state;
        glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        glEnable(GL_DEPTH_TEST); // or no depth is written
        glDepthFunc(GL_ALWAYS);
        glUseProgram(_cover.GetName());
        glUniform2f(_cover.GetPlace("radii"), radiusX, radiusY);
        Fill();
    }
    glDepthFunc(static_cast<GLenum>(test));
}

void ScreenQuad::Fill()
{
    if (!_arrays)
        glGenVertexArrays(1, &_arrays);
    glBindVertexArray(_arrays);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
}

} // namespace QRTInternal
