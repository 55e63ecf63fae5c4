/*
 * Runs small shader programs over the whole viewport to add or copy a texture, limit colours, or
 * rewrite depths. Each operation makes its program when first needed, sets its state while a
 * KeptState lives, and ends in Fill, which draws one triangle without vertex data. The depth
 * function and the blend equation are put back by hand. All of it needs a current context, the
 * destructor too.
 */
#include "opengl/card/ScreenQuad.h"

#include "opengl/card/KeptState.h"

#include <string>

namespace QRTInternal {

namespace {

// Vertices 0, 1 and 2 get at = (0, 0), (2, 0) and (0, 2), so they land on (-1, -1), (3, -1) and
// (-1, 3). The part inside the view has at running from 0 to 1.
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

const char* const WhiteText = R"(#version 330 core
out vec4 result;
void main()
{
    result = vec4(1);
}
)";

// Keeps the ellipse and gives all around it depth 0, the nearest. Radii count in halves of the
// view: with radii (0.5, 1) the point (0.6, 0) has length 1.2 and is covered, while (0.4, 0) has
// 0.8 and is left alone.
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

// Has no version line, because StepBack puts one in front, with or without the define. Steps are
// rounded to whole multiples of 1/16777216, so small errors in the stored value vanish, and the
// sum stops at 1.
const char* const StepBackText = R"(
#ifdef Samples
uniform sampler2DMS depths, steps;
uniform int sampleNumber;
#define Get(picture) texelFetch(picture, ivec2(gl_FragCoord.xy), sampleNumber).r
#else
uniform sampler2D depths, steps;
#define Get(picture) texelFetch(picture, ivec2(gl_FragCoord.xy), 0).r
#endif
void main()
{
    const float Finest = 16777216;       // of a whole number of them a kept scene gets back where it was drawn
    gl_FragDepth = min(Get(depths) + round(Get(steps) * Finest) / Finest, 1);
}
)";

} // namespace

ScreenQuad::~ScreenQuad()
{
    glDeleteVertexArrays(1, &_arrays);
}

// The texture is stretched over the rectangle, whatever its size. The sampler is never set and so
// reads unit 0.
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

void ScreenQuad::LimitGlare()
{
    if (!_white.GetName())
        _white = Program(VertexText, "", WhiteText);
    const KeptState state;
    glEnable(GL_SCISSOR_TEST); // the view may be a part of the picture
    glEnable(GL_BLEND);
    // Takes the smaller of picture and white in each channel: (3, 0.5, 1.2) becomes (1, 0.5, 1).
    // GL_MIN ignores the blend factors, so none are set.
    glBlendEquation(GL_MIN);
    glUseProgram(_white.GetName());
    Fill();
    glBlendEquation(GL_FUNC_ADD);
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
        // Every fragment must pass, whatever depth is there already.
        glDepthFunc(GL_ALWAYS);
        glUseProgram(_cover.GetName());
        glUniform2f(_cover.GetPlace("radii"), radiusX, radiusY);
        Fill();
    }
    glDepthFunc(static_cast<GLenum>(test));
}

// The textures must not be attached to the framebuffer being drawn to, since reading what is being
// written is undefined.
void ScreenQuad::StepBack(GLuint depths, GLuint steps, int width, int height, int samples)
{
    // Two programs are kept, as the sampler types differ with and without samples.
    Program& program = _stepBack[samples > 0];
    if (!program.GetName()) {
        const std::string start = samples > 0 ? "#version 330 core\n#define Samples\n" : "#version 330 core\n";
        program = Program(VertexText, "", start + StepBackText);
    }
    GLint test;
    glGetIntegerv(GL_DEPTH_FUNC, &test);
    {
        const KeptState state;
        glViewport(0, 0, width, height);
        glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        glEnable(GL_DEPTH_TEST); // or no depth is written
        glDepthFunc(GL_ALWAYS);
        glUseProgram(program.GetName());
        const GLenum layout = samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
        glUniform1i(program.GetPlace("steps"), 1);
        // Unit 0 comes last and so stays active, here and in the loop below.
        for (const int unit : {1, 0}) {
            glActiveTexture(GL_TEXTURE0 + unit);
            glBindTexture(layout, unit == 0 ? depths : steps);
        }
        if (samples == 0)
            Fill();
        // A fragment writes one depth for all the samples it covers. So each sample gets its own
        // pass, with the mask letting through only the sample that the shader fetches.
        for (int i = 0; i < samples; ++i) {
            glEnable(GL_SAMPLE_MASK);
            glSampleMaski(0, 1u << i);
            glUniform1i(program.GetPlace("sampleNumber"), i);
            Fill();
        }
        glDisable(GL_SAMPLE_MASK);
        for (const int unit : {1, 0}) {
            glActiveTexture(GL_TEXTURE0 + unit);
            glBindTexture(layout, 0);
        }
    }
    glDepthFunc(static_cast<GLenum>(test));
}

void ScreenQuad::Fill()
{
    // The core profile draws nothing without a bound vertex array, even though this one holds no
    // attributes.
    if (!_arrays)
        glGenVertexArrays(1, &_arrays);
    glBindVertexArray(_arrays);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
}

} // namespace QRTInternal
