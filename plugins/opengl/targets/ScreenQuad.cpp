/*
 * Runs small shaders over a view to show a texture, limit colours or rewrite depths. The public
 * methods share one path: make the program at the first call, choose a DrawState, hold it in a
 * DrawnIn until the method ends, bind what the shader reads and call Fill, which draws one
 * triangle without vertex data. Samplers whose unit isn't set read unit 0, the default of a
 * uniform.
 */
#include "opengl/targets/ScreenQuad.h"
#include "opengl/shaders/Glsl.h"

#include "opengl/gl/DrawState.h"
#include "opengl/shaders/ShaderTexts.h"

#include <string>

namespace QRTInternal {

namespace {

// The numbers 0, 1 and 2 give `at` (0, 0), (2, 0) and (0, 2), hence corners at (-1, -1), (3, -1)
// and (-1, 3). Within the view `at` runs from 0 to 1.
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

// Locations 1 and 2 are the normals and planes of DrawInto. ShadowOverlay finds MirrorNormal
// beside a depth that equals the pixel's own, and leaves that pixel without shadow.
const char* const UnshadedText = R"(
uniform sampler2D depths;
layout(location = 1) out vec4 later;
layout(location = 2) out uint facePlane;
void main()
{
    facePlane = 0u;
    later = vec4(0, MirrorNormal, texelFetch(depths, ivec2(gl_FragCoord.xy), 0).r, 1);
}
)";

// With radii of 1 the middle of a side has the length 1 and is kept, while a corner has 1.41 and
// gets 0, the nearest depth there is.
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

const char* const FirstSampleText = R"(#version 330 core
uniform sampler2DMS depths;
uniform usampler2DMS planes;
layout(location = 2) out uint plane;
void main()
{
    plane = texelFetch(planes, ivec2(gl_FragCoord.xy), 0).r;
    gl_FragDepth = texelFetch(depths, ivec2(gl_FragCoord.xy), 0).r;
}
)";

// Red of `behind` is the depth to put there. Green is 0 where nothing may change, and with samples
// it is also the number handed to KeepSamples.
const char* const RodText = R"(
uniform sampler2D behind, depths;
uniform int areOpen;
void main()
{
    ivec2 here = ivec2(gl_FragCoord.xy);
    vec2 there = texelFetch(behind, here, 0).rg;
    if (there.g == 0)
        discard;
#ifdef Samples
    KeepSamples(int(there.g));
#endif
    gl_FragDepth = areOpen != 0 ? there.r : texelFetch(depths, here, 0).r;
}
)";

DrawState GetStateOfDepths(GLenum test = GL_ALWAYS) ///< they alone are written
{
    DrawState state = CardState::GetPlain();
    state.SetChannels(0);
    // Depths are written only while the depth test is on, hence a test that lets all pass instead
    // of none.
    state.WriteDepths(test);
    return state;
}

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
    DrawState state;
    state.view = where;
    if (blending == Add)
        state.Blend(GL_ONE, GL_ONE);
    const DrawnIn drawnIn(state);
    glUseProgram(_program.GetName());
    glUniform1f(_factor, factor);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);
    Fill();
}

void ScreenQuad::LimitGlare()
{
    if (!_white.GetName())
        _white = Program(VertexText, "", WhiteText);
    DrawState state = CardState::GetPlain();
    state.isKeptToPart = true;
    // GL_MIN ignores the blending factors and keeps the lesser value: against a white of 1, 1.7
    // becomes 1 and 0.4 stays.
    state.blending = {.targets = 1, .equation = GL_MIN};
    const DrawnIn drawnIn(state);
    glUseProgram(_white.GetName());
    Fill();
}

void ScreenQuad::KeepFromShadows(GLuint depths, int width, int height)
{
    if (!_unshaded.GetName())
        _unshaded = Program(VertexText, "", std::string("#version 330 core\n") + Glsl::NormalPacking + UnshadedText);
    DrawState state;
    state.view = {0, 0, width, height};
    // The shader has no output for colours, which would become undefined if they were written.
    state.channels[0] = 0;
    const DrawnIn drawnIn(state);
    glUseProgram(_unshaded.GetName());
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, depths);
    Fill();
    glBindTexture(GL_TEXTURE_2D, 0);
}

void ScreenQuad::CoverAround(float radiusX, float radiusY)
{
    if (!_cover.GetName())
        _cover = Program(VertexText, "", CoverText);
    const DrawnIn drawnIn(GetStateOfDepths());
    glUseProgram(_cover.GetName());
    glUniform2f(_cover.GetPlace("radii"), radiusX, radiusY);
    Fill();
}

void ScreenQuad::CopyFirstSamples(GLuint depths, GLuint planes, int width, int height)
{
    if (!_firstSamples.GetName())
        _firstSamples = Program(VertexText, "", FirstSampleText);
    DrawState state = GetStateOfDepths();
    state.view = {0, 0, width, height};
    state.channels[2] = DrawState::AllChannels;
    const DrawnIn drawnIn(state);
    glUseProgram(_firstSamples.GetName());
    glUniform1i(_firstSamples.GetPlace("planes"), 1);
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(GL_TEXTURE_2D_MULTISAMPLE, planes);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D_MULTISAMPLE, depths);
    Fill();
    glBindTexture(GL_TEXTURE_2D_MULTISAMPLE, 0);
}

void ScreenQuad::OpenRods(GLuint depths, GLuint behind, int width, int height, int samples, bool areOpen)
{
    Program& program = _rods[samples > 0];
    if (!program.GetName())
        program = Program(VertexText, "",
                          std::string("#version 330 core\n") +
                              (samples > 0 ? std::string(SampleText) + "#define Samples\n" : "") + RodText);
    // Opening must put farther depths over nearer ones, so all pass. Closing must not cover what
    // was drawn meanwhile: a rod at 0.4 opened to 0.9 gets its 0.4 back over something at 0.6, but
    // something at 0.3 stays.
    DrawState state = GetStateOfDepths(areOpen ? GL_ALWAYS : GL_LESS);
    state.view = {0, 0, width, height};
    const DrawnIn drawnIn(state);
    glUseProgram(program.GetName());
    glUniform1i(program.GetPlace("areOpen"), areOpen);
    glUniform1i(program.GetPlace("depths"), 1);
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(GL_TEXTURE_2D, depths);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, behind);
    Fill();
}

void ScreenQuad::Fill()
{
    if (!_arrays)
        glGenVertexArrays(1, &_arrays);
    // The core profile draws nothing without a bound vertex array, even if the shader reads no
    // attributes.
    glBindVertexArray(_arrays);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
}

} // namespace QRTInternal
