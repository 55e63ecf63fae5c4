/*
 * Lays a stored picture over another one of the same size and samples, with its colours, depths,
 * normals and planes. Keep takes the picture along with the projection and background it was drawn
 * with; Draw does nothing if none is kept or the sizes differ. Programs and the vertex array are
 * made by the first Draw that needs them, and again after Delete.
 */
#include "opengl/targets/KeptScene.h"

#include "opengl/gl/DrawState.h"

#include <algorithm>
#include <string>

namespace QRTInternal {

namespace {

// Opaque is what was drawn. At its border the colour of the background was mixed in, and gives way to what is there now.
const char* const FragmentText = R"(
#ifdef Samples
uniform sampler2DMS colours, depths, normals;
uniform usampler2DMS rises;
uniform int sampleNumber;
#else
uniform sampler2D colours, depths, normals;
uniform usampler2D rises;
const int sampleNumber = 0; // the finest level
#endif
#define Get(picture) texelFetch(picture, ivec2(gl_FragCoord.xy), sampleNumber)
uniform vec3 background;
layout(location = 0) out vec4 result;
layout(location = 1) out vec4 later;
layout(location = 2) out uint facePlane;
void main()
{
    vec4 kept = Get(colours);
    if (kept.a == 0)
        discard;
    result = vec4(kept.rgb - (1 - kept.a) * background, kept.a);
    gl_FragDepth = Get(depths).r;
    later = Get(normals);
    facePlane = Get(rises).r;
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
    for (Program& program : _programs)
        program = {};
    glDeleteVertexArrays(1, &_arrays);
    _arrays = 0;
}

void KeptScene::Keep(const Picture& drawn, const float projection[16], const std::array<float, 3>& background)
{
    _isKept = _picture.Take(drawn);
    std::copy_n(projection, 16, _projection.begin());
    _background = background;
}

void KeptScene::Draw(const Picture& into)
{
    const int samples = _picture.GetSamples();
    if (!_isKept || _picture.GetWidth() != into.GetWidth() || _picture.GetHeight() != into.GetHeight() ||
        samples != into.GetSamples())
        return;
    Program& program = _programs[samples > 0];
    if (!program.GetName())
        program = Program(OverViewText, "",
                          std::string("#version 330 core\n") + (samples > 0 ? "#define Samples\n" : "") + FragmentText);
    if (!_arrays)
        glGenVertexArrays(1, &_arrays);
    DrawState state = CardState::GetPlain();
    // Depths are replaced wherever something was kept, without comparing them with those that are
    // there.
    state.WriteDepths(GL_ALWAYS);
    // The shader takes the old background out, which leaves colours weighted by their alpha. A
    // border pixel of 0.5 with alpha 0.5 over background 0.2 becomes 0.5 - 0.5 · 0.2 = 0.4, and
    // over 0.6 the card makes it 0.4 + 0.5 · 0.6 = 0.7.
    state.Blend(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    const DrawnIn drawnIn(state);
    glUseProgram(program.GetName());
    glUniform1i(program.GetPlace("depths"), 1);
    glUniform1i(program.GetPlace("normals"), 2);
    glUniform1i(program.GetPlace("rises"), 3);
    glUniform3fv(program.GetPlace("background"), 1, _background.data());
    const GLenum layout = samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    const GLuint textures[] = {_picture.GetColourSamples(), _picture.GetDepthSamples(), _picture.GetNormals(),
                               _picture.GetPlanes()};
    // Ends with unit 0 active, which the sampler of colours reads, as it is never set.
    for (const int unit : {3, 2, 1, 0}) {
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(layout, textures[unit]);
    }
    into.Bind();
    glBindVertexArray(_arrays);
    if (samples == 0)
        glDrawArrays(GL_TRIANGLES, 0, 3);
    for (int i = 0; i < samples; ++i) {
        // Each pass writes one sample alone: with four the masks are 1, 2, 4 and 8, and
        // sampleNumber fetches the kept sample that fits.
        state.samples = 1u << i;
        CardState::Set(state);
        glUniform1i(program.GetPlace("sampleNumber"), i);
        glDrawArrays(GL_TRIANGLES, 0, 3);
    }
    glBindVertexArray(0);
    for (const int unit : {3, 2, 1, 0}) {
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(layout, 0);
    }
}

} // namespace QRTInternal
