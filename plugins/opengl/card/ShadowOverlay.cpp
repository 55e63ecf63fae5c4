/*
 * Lays shadows over a finished picture with a single triangle that covers the viewport. For each
 * pixel the fragment shader works out from the depths where the surface lies and how it is turned,
 * asks the shadow maps, and hands two colours to the blending: what to add, and what share of the
 * picture to take away. Draw sets the state, picks or builds the program for the number of shadows
 * and the kind of normals, and calls Bind before and after, first to attach the maps and their
 * uniform block, then to let go of the maps. The objects of the graphics interface are made by the
 * first Bind that has a shadow.
 */
#include "opengl/card/ShadowOverlay.h"

#include "looks/QRTVisShadowTypes.h"
#include "opengl/card/KeptState.h"
#include "opengl/card/Picture.h"
#include "opengl/card/ShaderTexts.h"

#include <numeric>
#include <string>

namespace QRTInternal {

namespace {

// The arrays have the size MaxLights, which GetOverlayText defines in front. FragmentText reads
// `projection` from here as well.
const char* const LightsText = R"(
uniform mat4 projection;
uniform vec4 ambientLight, lightPlaces[MaxLights], lightColours[MaxLights], lightShines[MaxLights], lightCones[MaxLights], lightFades[MaxLights]; // see View
)";

// GetEye solves depth = (p22 z + p32) / (p23 z + p33) for z: with p22 = -2, p32 = -3, p23 = -1 and
// p33 = 0, the depth 0 gives z = -1.5. Depths of a plane change evenly across the screen, so
// GetBend is 0 on one; its 9 loses to any real bend, which is at most 4. In main, `change` leads
// to the neighbour's normal: dFdx is right minus left, added in even columns and subtracted in odd
// ones. Derivatives are taken before the first discard, as they are undefined after it.
const char* const FragmentText = R"(
uniform sampler2D depths;
#ifdef Samples
uniform sampler2DMS normals;             // see PackNormal
#else
uniform sampler2D normals;
#endif
uniform vec4 view;                       // the viewport
layout(location = 0, index = 0) out vec4 result;
layout(location = 0, index = 1) out vec4 taken;

float GetDepth(ivec2 pixel)
{
    return texelFetch(depths, clamp(pixel, ivec2(0), textureSize(depths, 0) - 1), 0).r * 2 - 1;
}

vec3 GetEye(ivec2 pixel, float depth)    // what is seen there
{
    float z = (projection[3][2] - depth * projection[3][3]) / (depth * projection[2][3] - projection[2][2]);
    float w = projection[2][3] * z + projection[3][3];
    vec2 at = (vec2(pixel) + 0.5 - view.xy) / view.zw * 2 - 1;
    vec2 xy = (at * w - projection[2].xy * z - projection[3].xy) / vec2(projection[0][0], projection[1][1]);
    return vec3(xy, z);
}

float GetBend(float depth, ivec2 pixel, ivec2 aside) // 0: the surface goes on
{
    ivec2 end = pixel + 2 * aside;
    bool isKnown = end == clamp(end, ivec2(0), textureSize(depths, 0) - 1); // nothing is beside the picture
    return isKnown ? abs(2 * GetDepth(pixel + aside) - GetDepth(end) - depth) : 9;
}

vec3 GetStep(vec3 here, float depth, ivec2 pixel, ivec2 aside, inout bool isEven) // to the side on which the surface goes on
{
    float after = GetDepth(pixel + aside), before = GetDepth(pixel - aside);
    float next = GetBend(depth, pixel, aside), former = GetBend(depth, pixel, -aside);
    bool isNext = next < former;
    isEven = isEven && min(next, former) <= 0.5 * abs((isNext ? after : before) - depth) + 1e-6;
    return isNext ? GetEye(pixel + aside, after) - here : here - GetEye(pixel - aside, before);
}

vec3 GetNormal(vec3 here, float depth, ivec2 pixel, out bool isEven)
{
    isEven = true;
    vec3 right = GetStep(here, depth, pixel, ivec2(1, 0), isEven);
    return normalize(cross(right, GetStep(here, depth, pixel, ivec2(0, 1), isEven)));
}

void main()
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    float depth = GetDepth(pixel);
    vec3 here = GetEye(pixel, depth);
    bool isEven;
    vec3 normal = GetNormal(here, depth, pixel, isEven);
    // A fold or border of a single pixel lies like the nearer one of those that are worked out with it.
    vec2 aside = vec2(1 - 2 * (pixel & 1)), rise = vec2(dFdx(depth), dFdy(depth));
    vec3 change = abs(rise.x) < abs(rise.y) ? dFdx(normal) * aside.x : dFdy(normal) * aside.y;
    if (depth == 1)
        discard;
    // The depths know only the triangles of a curved surface, whose borders would show. Who drew it can tell how it was lit.
    vec3 told = texelFetch(normals, pixel, 0).yzw;
    bool isTold = abs(2 * told.y - 1 - depth) <= abs(rise.x) + abs(rise.y) + 1e-6;
    if (isTold && told.x == MirrorNormal)
        discard;                         // its picture is as light as what it shows
    vec4 shine = vec4(0);
    if (isTold) {
        here = GetEye(pixel, 2 * told.y - 1); // where it was lit: that of a smooth pixel may lie beside its middle
        shine = UnpackShine(told.z);
    }
    if (!isEven)
        normal = normalize(normal + change);
    vec3 lie = normal;
    const float Flat = 0.999;            // there the depths are less exact
    if (isTold && told.x > 0)
        normal = UnpackNormal(told.x);
    if (!isEven || dot(lie, normal) > Flat) // nor do they tell how a thin part lies
        lie = normal;
    Shade shade = GetShade(here, normal, lie, shine);
    result = vec4(shade.given, 0);
    taken = vec4(shade.taken, 0);
}
)";

// The defines end without a line break, so the text that follows them has to begin with one.
// FragmentText goes last because the functions it calls, such as GetShade, must be declared before
// it.
std::string GetOverlayText(std::size_t count, bool hasSamples)
{
    std::string text = "#version 330 core\n#define MaxLights " + std::to_string(View::MaxLights);
    if (hasSamples)
        text += "\n#define Samples";
    return text + NormalPackingText + LightsText + GetShadowText(count) + FragmentText;
}

constexpr int NormalUnit = 1; // beside the depths

/// As the shaders read it.
struct ShadowBlock
{
    // Matrices and groups of four floats only, which lie in arrays without gaps under the std140
    // rules. A lone float per shadow would be spread to 16 bytes there, which is why light, cell
    // and strength share one group.
    std::array<float, 16> toMaps[QRTMostShadows];
    View::Four colours[QRTMostShadows], rules[QRTMostShadows], around[QRTMostShadows];
};

// Leaves its unit active; Bind goes back to unit 0 when it is done with all maps. A sampler of 0
// gives the unit back to the texture's own settings.
void BindMap(std::size_t number, GLuint map, GLuint sampler)
{
    const GLuint unit = FirstMapUnit + static_cast<GLuint>(number);
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(GL_TEXTURE_2D, map);
    glBindSampler(unit, sampler);
}

} // namespace

// Names that are still 0 are ignored, as when no shadow was ever bound. The context that made the
// objects has to be current.
ShadowOverlay::~ShadowOverlay()
{
    glDeleteVertexArrays(1, &_arrays);
    glDeleteSamplers(1, &_sampler);
    glDeleteBuffers(1, &_block);
}

// Runs once: Bind takes a nonzero `_arrays` as the sign that all three objects exist.
void ShadowOverlay::Make()
{
    glGenVertexArrays(1, &_arrays);
    glGenBuffers(1, &_block);
    glGenSamplers(1, &_sampler);
    // The default for shrinking asks for mipmaps, and a map without them would count as
    // incomplete. As the sampler compares, linear filtering normally blends the results of
    // neighbouring comparisons, which softens the borders of shadows.
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glSamplerParameteri(_sampler, filter, GL_LINEAR);
    for (const GLenum wrapping : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glSamplerParameteri(_sampler, wrapping, GL_CLAMP_TO_BORDER);
    constexpr GLfloat Farthest[] = {1, 1, 1, 1}; // beyond the map there is light
    glSamplerParameterfv(_sampler, GL_TEXTURE_BORDER_COLOR, Farthest);
    // The comparison stays at its default, less or equal, so the border depth of 1 lets every
    // reference up to 1 pass as lit.
    glSamplerParameteri(_sampler, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
}

// Takes at most QRTMostShadows, the size of the arrays in the block. With an empty span it only
// releases the maps of the call before and makes or fills nothing.
void ShadowOverlay::Bind(std::span<const Shadow> shadows)
{
    if (!_arrays && !shadows.empty())
        Make();
    ShadowBlock block = {};
    for (std::size_t i = 0; i < shadows.size(); ++i) {
        const Shadow& shadow = shadows[i];
        block.toMaps[i] = shadow.toMap;
        block.colours[i] = shadow.colour;
        block.rules[i] = {static_cast<float>(shadow.light), shadow.cell, shadow.strength, 0};
        block.around[i] = {shadow.around[0], shadow.around[1], shadow.around[2], 0};
        BindMap(i, shadow.map, _sampler);
    }
    // Clears the units that the former call used and this one doesn't: after three shadows, a call
    // with one frees the second and third.
    for (std::size_t i = shadows.size(); i < _boundCount; ++i)
        BindMap(i, 0, 0);
    if (_boundCount > 0 || !shadows.empty())
        glActiveTexture(GL_TEXTURE0);
    _boundCount = shadows.size();
    if (shadows.empty())
        return;
    // This also binds the buffer to the general target, on which glBufferData works, so it has to
    // come first. New storage each time spares waiting for draws that still read the old one.
    glBindBufferBase(GL_UNIFORM_BUFFER, ShadowBlockPlace, _block);
    glBufferData(GL_UNIFORM_BUFFER, sizeof block, &block, GL_STREAM_DRAW);
}

void ShadowOverlay::Draw(const Picture& picture, const float projection[16], const View& lights,
                         std::span<const Shadow> shadows)
{
    const GLuint depths = picture.GetDepths();
    // Asked before KeptState is made and switched on again after it, so the overlay keeps to the
    // stencil whatever KeptState does to that test.
    const bool isOfMirror = glIsEnabled(GL_STENCIL_TEST); // and keeps to what that shows
    const KeptState state;
    if (isOfMirror)
        glEnable(GL_STENCIL_TEST);
    glEnable(GL_SCISSOR_TEST); // the view may be a part of the picture
    glDepthMask(GL_FALSE);
    glEnable(GL_BLEND);
    // The new colour is result + old * (1 - taken), for each channel by itself: 0.5 with 0.4 taken
    // and 0.05 given becomes 0.35. The opacity of the picture stays.
    glBlendFuncSeparate(GL_ONE, GL_ONE_MINUS_SRC1_COLOR, GL_ZERO, GL_ONE);
    Bind(shadows);
    const bool hasSamples = picture.GetSamples() > 0;
    // The first use of a pair puts an empty Program into the map, whose name 0 leads to building
    // it. The number of shadows is part of the shader's text, so each number needs its own.
    Program& program = _programs[{shadows.size(), hasSamples}];
    if (!program.GetName())
        program = Program(OverViewText, "", GetOverlayText(shadows.size(), hasSamples));
    glUseProgram(program.GetName());
    const auto place = [&](const char* name) { return program.GetPlace(name); };
    GLint view[4];
    // gl_FragCoord counts from the corner of the whole target, so the shader needs the viewport's
    // corner and size to get back to the range -1 to 1.
    glGetIntegerv(GL_VIEWPORT, view);
    glUniform4f(place("view"), static_cast<float>(view[0]), static_cast<float>(view[1]), static_cast<float>(view[2]),
                static_cast<float>(view[3]));
    // Not transposed: a matrix that takes points as rows lies in memory just as OpenGL expects one
    // that takes them as columns.
    glUniformMatrix4fv(place("projection"), 1, GL_FALSE, projection);
    glUniform4fv(place("ambientLight"), 1, lights.ambientLight.data());
    // Only the lights in use are sent. What lies behind them in the arrays keeps its values from
    // earlier draws with this program.
    const auto setLights = [&](const char* name, const View::Four(&values)[View::MaxLights]) {
        glUniform4fv(place(name), lights.GetLightCount(), values[0].data());
    };
    setLights("lightPlaces", lights.lightPlaces);
    setLights("lightColours", lights.lightColours);
    setLights("lightShines", lights.lightShines);
    setLights("lightCones", lights.lightCones);
    setLights("lightFades", lights.lightFades);
    TakeShadows(program, shadows.size());
    // `depths` is never set and so reads unit 0, the default of samplers, where its texture is
    // bound below.
    glUniform1i(place("normals"), NormalUnit);
    const GLenum normalLayout = hasSamples ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    // A sampler object left on the unit would override the texture's settings, so it is taken off.
    // Unit 0 is bound last, both before and after drawing, which leaves it active.
    const auto bind = [&](GLuint unit, GLuint texture, GLenum layout) {
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(layout, texture);
        glBindSampler(unit, 0);
    };
    bind(NormalUnit, picture.GetSteps(), normalLayout);
    bind(0, depths, GL_TEXTURE_2D);
    // The arrays hold no attributes, but the core profile draws nothing without a vertex array
    // object bound.
    glBindVertexArray(_arrays);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
    // Once released, these textures can be drawn into again without being read at the same time.
    bind(NormalUnit, 0, normalLayout);
    bind(0, 0, GL_TEXTURE_2D);
    Bind({});
}

// The program has to be in use, since glUniform1iv sets the current one. The units must match
// those of BindMap: were FirstMapUnit 2, three shadows would read 2, 3 and 4.
void TakeShadows(const Program& program, std::size_t count)
{
    std::array<GLint, QRTMostShadows> units;
    std::iota(units.begin(), units.end(), FirstMapUnit);
    glUniform1iv(program.GetPlace("maps"), static_cast<GLsizei>(count), units.data());
    glUniformBlockBinding(program.GetName(), glGetUniformBlockIndex(program.GetName(), "Shadows"), ShadowBlockPlace);
}

} // namespace QRTInternal
