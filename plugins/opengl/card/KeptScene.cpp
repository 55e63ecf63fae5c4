/*
 * Stores a finished picture and lays it over another one of the same size. Keep takes the picture
 * with the projection and background that belong to it; Draw covers the view with one triangle
 * whose shader puts back colour, step and depth for each pixel. Program and vertex array are made
 * at the first Draw after construction or Delete.
 */
#include "opengl/card/KeptScene.h"

#include "opengl/card/KeptState.h"

#include <algorithm>

namespace QRTInternal {

namespace {

// Opaque is what was drawn. At its border the colour of the background was mixed in, and gives way to what is there now.
const char* const FragmentText = R"(#version 330 core
uniform sampler2D colours, depths, steps;
uniform vec3 background;
uniform float withSteps;
layout(location = 0) out vec4 result;
layout(location = 1) out vec4 later;
void main()
{
    vec4 kept = texelFetch(colours, ivec2(gl_FragCoord.xy), 0);
    if (kept.a == 0)
        discard;
    result = vec4(kept.rgb - (1 - kept.a) * background, kept.a);
    const float Finest = 16777216;
    float step = withSteps * round(abs(texelFetch(steps, ivec2(gl_FragCoord.xy), 0).r) * Finest) / Finest;
    gl_FragDepth = texelFetch(depths, ivec2(gl_FragCoord.xy), 0).r - step;
    later = vec4(step, 0, 0, 1);
}
)";

} // namespace

KeptScene::~KeptScene()
{
    Delete();
}

void KeptScene::Delete()
{
    _isKept = false;
    _picture.Resize(0, 0, 0);
    _program = {};
    // GL passes over the name 0, and setting _arrays back to 0 makes the next Draw build the
    // program again.
    glDeleteVertexArrays(1, &_arrays);
    _arrays = 0;
}

void KeptScene::Keep(const Picture& drawn, const float projection[16], const std::array<float, 3>& background)
{
    _isKept = _picture.Take(drawn);
    std::copy_n(projection, 16, _projection.begin());
    _background = background;
}

void KeptScene::Draw(const Picture& into, bool withSteps)
{
    // The shader fetches texels by pixel position without scaling, so both sizes must be equal.
    if (!_isKept || _picture.GetWidth() != into.GetWidth() || _picture.GetHeight() != into.GetHeight())
        return;
    if (!_arrays) {
        _program = Program(OverViewText, "", FragmentText);
        glGenVertexArrays(1, &_arrays);
    }
    GLint test;
    glGetIntegerv(GL_DEPTH_FUNC, &test);
    {
        const KeptState state;
        glEnable(GL_DEPTH_TEST); // or no depth is written
        // Kept depths replace what is there; pixels with alpha 0 are discarded and leave theirs.
        glDepthFunc(GL_ALWAYS);
        glEnable(GL_BLEND);
        // Colours are premultiplied: kept 0.8 with alpha 0.75 over background 0.4 gives 0.8 - 0.25
        // * 0.4 = 0.7, to which a quarter of what is there is added.
        glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
        glUseProgram(_program.GetName());
        // "colours" stays at its initial unit, 0.
        glUniform1i(_program.GetPlace("depths"), 1);
        glUniform1i(_program.GetPlace("steps"), 2);
        glUniform1f(_program.GetPlace("withSteps"), withSteps ? 1 : 0);
        glUniform3fv(_program.GetPlace("background"), 1, _background.data());
        const GLuint textures[] = {_picture.GetColours(), _picture.GetDepths(), _picture.GetSteps()};
        // Counting down leaves unit 0 active.
        for (const int unit : {2, 1, 0}) {
            glActiveTexture(GL_TEXTURE0 + unit);
            glBindTexture(GL_TEXTURE_2D, textures[unit]);
        }
        into.Bind();
        glBindVertexArray(_arrays);
        glDrawArrays(GL_TRIANGLES, 0, 3);
        glBindVertexArray(0);
        for (const int unit : {2, 1, 0}) {
            glActiveTexture(GL_TEXTURE0 + unit);
            glBindTexture(GL_TEXTURE_2D, 0);
        }
    }
    glDepthFunc(static_cast<GLenum>(test));
}

} // namespace QRTInternal
