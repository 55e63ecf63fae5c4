/*
 * Darkens a finished picture where lights are blocked. Draw binds the maps and the uniform block
 * through Bind, picks a program for this number of shadows and samples, and has it work out from
 * the depths where each pixel's surface is and how it lies. Without samples the outcome is blended
 * straight over the picture. With samples it goes to a plain picture first, from which
 * SpreadOverSamples carries it back. Bind and TakeShadows also serve programs that look up shadows
 * while surfaces are drawn.
 */
#include "opengl/targets/ShadowOverlay.h"
#include "opengl/shaders/Glsl.h"

#include "looks/QRTVisShadowTypes.h"
#include "opengl/gl/DrawState.h"
#include "opengl/shaders/ShaderTexts.h"
#include "opengl/targets/Picture.h"

#include <numeric>
#include <string>

namespace QRTInternal {

namespace {

const char* const LightsText = R"(
uniform struct                           // what it needs of View
{
    mat4 projection;
    int lightCount;
    vec3 ambientLight;
    vec4 lightPlaces[MaxLights], lightColours[MaxLights], lightShines[MaxLights], lightCones[MaxLights], lightFades[MaxLights];
} view;
)";

// GetEye inverts the projection. GetNormal crosses a step sideways with one upwards, each taken to
// the side where the depths run on more evenly. GetBend measures that: depths 0.5, 0.52, 0.54 give
// 0, but 0.5, 0.7, 0.71 give 0.19. Its 9 exceeds all real bends, which are at most 4 for depths
// from -1 to 1, so the side within the picture wins. If neither side is even, FindShade takes the
// normal of a neighbour by means of dFdx or dFdy, which therefore must be called before its first
// return.
const char* const FragmentText = R"(
#ifdef Samples
uniform sampler2DMS depths, normals, colours; // see PackNormal
uniform vec4 samples[Samples];           // see View
int sampleNumber = 0;                    // all pixels are seen as this one of each
#define GetSize(picture) textureSize(picture)
#define Aside samples[sampleNumber].xy
#else
uniform sampler2D depths, normals;
const int sampleNumber = 0;
#define GetSize(picture) textureSize(picture, 0)
#define Aside vec2(0)
layout(location = 0, index = 1) out vec4 taken;
#endif
layout(location = 0, index = 0) out vec4 result;
uniform vec4 viewport;

float GetDepth(ivec2 pixel)
{
    return texelFetch(depths, clamp(pixel, ivec2(0), GetSize(depths) - 1), sampleNumber).r * 2 - 1;
}

vec3 GetEye(vec2 pixel, float depth)     // what is seen there, from its middle
{
    float z = (view.projection[3][2] - depth * view.projection[3][3]) / (depth * view.projection[2][3] - view.projection[2][2]);
    float w = view.projection[2][3] * z + view.projection[3][3];
    vec2 at = (pixel + 0.5 - viewport.xy) / viewport.zw * 2 - 1;
    vec2 xy = (at * w - view.projection[2].xy * z - view.projection[3].xy) / vec2(view.projection[0][0], view.projection[1][1]);
    return vec3(xy, z);
}

float GetBend(float depth, ivec2 pixel, ivec2 aside) // 0: the surface goes on
{
    ivec2 end = pixel + 2 * aside;
    bool isKnown = end == clamp(end, ivec2(0), GetSize(depths) - 1); // nothing is beside the picture
    return isKnown ? abs(2 * GetDepth(pixel + aside) - GetDepth(end) - depth) : 9;
}

vec3 GetStep(vec3 here, float depth, ivec2 pixel, ivec2 aside, inout bool isEven) // to the side on which the surface goes on
{
    float after = GetDepth(pixel + aside), before = GetDepth(pixel - aside);
    float next = GetBend(depth, pixel, aside), former = GetBend(depth, pixel, -aside);
    bool isNext = next < former;
    isEven = isEven && min(next, former) <= 0.5 * abs((isNext ? after : before) - depth) + 1e-6;
    return isNext ? GetEye(pixel + aside + Aside, after) - here : here - GetEye(pixel - aside + Aside, before);
}

vec3 GetNormal(vec3 here, float depth, ivec2 pixel, out bool isEven)
{
    isEven = true;
    vec3 right = GetStep(here, depth, pixel, ivec2(1, 0), isEven);
    return normalize(cross(right, GetStep(here, depth, pixel, ivec2(0, 1), isEven)));
}

Shade FindShade(ivec2 pixel)
{
    float depth = GetDepth(pixel);
    vec3 here = GetEye(pixel + Aside, depth);
    bool isEven;
    vec3 normal = GetNormal(here, depth, pixel, isEven);
    // A fold or border of a single pixel lies like the nearer one of those that are worked out with it.
    vec2 aside = vec2(1 - 2 * (pixel & 1)), rise = vec2(dFdx(depth), dFdy(depth));
    vec3 change = abs(rise.x) < abs(rise.y) ? dFdx(normal) * aside.x : dFdy(normal) * aside.y;
    const Shade None = Shade(vec3(0), vec3(0));
    if (depth == 1)
        return None;
    // The depths know only the triangles of a curved surface, whose borders would show. Who drew it can tell how it was lit.
    vec3 told = texelFetch(normals, pixel, sampleNumber).yzw;
    bool isTold = abs(2 * told.y - 1 - depth) <= abs(rise.x) + abs(rise.y) + 1e-6;
    if (isTold && told.x == MirrorNormal)
        return None;                     // its picture is as light as what it shows
    vec4 shine = vec4(0);
    isTinged = isTold;                   // what doesn't tell isn't lit by lamps, as the ground of an ambiance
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
    return GetShade(here, normal, lie, shine);
}

#ifdef Samples
/// 1: they are all alike, also in the pixels with which this one works out slopes.
int CountSamples(ivec2 pixel)
{
    float differ = 0;
    for (int i = 1; i < Samples; ++i)
        if (texelFetch(normals, pixel, i).yzw != texelFetch(normals, pixel, 0).yzw ||
            texelFetch(colours, pixel, i) != texelFetch(colours, pixel, 0))
            differ = 1;
    differ = max(differ, abs(dFdx(differ)));
    differ = max(differ, abs(dFdy(differ)));
    return differ > 0 ? Samples : 1;
}
#endif

void main()
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
#ifdef Samples
    int count = CountSamples(pixel);
    result = vec4(0);
    do {
        Shade shade = FindShade(pixel);
        vec3 colour = texelFetch(colours, pixel, sampleNumber).rgb;
        result.rgb += min(shade.given + colour * (1 - shade.taken), 1) / float(count);
        if (shade.taken != vec3(0))
            result.a = 1;
    } while (++sampleNumber < count);
#else
    Shade shade = FindShade(pixel);
    result = vec4(shade.given, 0);
    taken = vec4(shade.taken, 0);
#endif
}
)";

// The first pass sets alpha to 1 where a sample lost light. Elsewhere nothing is written, so the
// edges between surfaces keep their separate samples.
const char* const SpreadText = R"(#version 330 core
uniform sampler2D shaded;
out vec4 result;
void main()
{
    result = texelFetch(shaded, ivec2(gl_FragCoord.xy), 0);
    if (result.a == 0)
        discard;                         // its samples stay as they are
}
)";

// The version must come first, and the defines before the texts that use them. Without samples
// `Samples` stays undefined, which selects the plain branch of FragmentText with its second output
// for blending.
std::string GetOverlayText(std::size_t count, int samples)
{
    std::string text = "#version 330 core\n";
    if (samples > 0)
        text += "#define Samples " + std::to_string(samples) + '\n';
    text += "#define MaxLights " + std::to_string(View::MaxLights) + '\n';
    return text + Glsl::NormalPacking + LightsText + Glsl::Lamp + GetShadowText(count) + FragmentText;
}

// Depths use unit 0. The units from FirstMapUnit on must not meet these.
constexpr int NormalUnit = 1, ColourUnit = 2; // beside the depths

/// As the shaders read it.
struct ShadowBlock
{
    std::array<float, 16> toMaps[QRTMostShadows];
    View::Four colours[QRTMostShadows], rules[QRTMostShadows], around[QRTMostShadows];
};

void BindMap(std::size_t number, GLuint map, GLuint sampler)
{
    const GLuint unit = FirstMapUnit + static_cast<GLuint>(number);
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(GL_TEXTURE_2D, map);
    glBindSampler(unit, sampler);
}

} // namespace

ShadowOverlay::~ShadowOverlay()
{
    glDeleteVertexArrays(1, &_arrays);
    glDeleteSamplers(1, &_sampler);
    glDeleteBuffers(1, &_block);
}

void ShadowOverlay::Make()
{
    glGenVertexArrays(1, &_arrays);
    glGenBuffers(1, &_block);
    glGenSamplers(1, &_sampler);
    // With the comparison set below, linear filtering mixes the outcomes of neighbouring
    // comparisons, not their depths, which softens the border of a shadow.
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glSamplerParameteri(_sampler, filter, GL_LINEAR);
    for (const GLenum wrapping : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glSamplerParameteri(_sampler, wrapping, GL_CLAMP_TO_BORDER);
    // The comparison asks by default whether a point is at most as deep as the map: at 0.8 outside
    // of it, 0.8 <= 1 counts as lit.
    constexpr GLfloat Farthest[] = {1, 1, 1, 1}; // beyond the map there is light
    glSamplerParameterfv(_sampler, GL_TEXTURE_BORDER_COLOR, Farthest);
    glSamplerParameteri(_sampler, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
}

void ShadowOverlay::Bind(std::span<const Shadow> shadows)
{
    if (!_arrays && !shadows.empty())
        Make();
    // There must be at most QRTMostShadows of them, as the loop doesn't check. Entries beyond the
    // last shadow stay 0.
    ShadowBlock block = {};
    for (std::size_t i = 0; i < shadows.size(); ++i) {
        const Shadow& shadow = shadows[i];
        block.toMaps[i] = shadow.toMap;
        block.colours[i] = shadow.colour;
        block.rules[i] = {static_cast<float>(shadow.light), shadow.cell, shadow.strength,
                          static_cast<float>(shadow.part)};
        block.around[i] = {shadow.around[0], shadow.around[1], shadow.around[2], 0};
        BindMap(i, shadow.map, _sampler);
    }
    // Frees the units that only the former call used: after three shadows, a call with one clears
    // the second and third.
    for (std::size_t i = shadows.size(); i < _boundCount; ++i)
        BindMap(i, 0, 0);
    if (_boundCount > 0 || !shadows.empty())
        glActiveTexture(GL_TEXTURE0);
    _boundCount = shadows.size();
    if (shadows.empty())
        return;
    // This also binds the buffer to the general target, which the next call fills. Giving it new
    // storage each time leaves earlier draws the values they were issued with.
    glBindBufferBase(GL_UNIFORM_BUFFER, ShadowBlockPlace, _block);
    glBufferData(GL_UNIFORM_BUFFER, sizeof block, &block, GL_STREAM_DRAW);
}

void ShadowOverlay::Draw(const Picture& picture, const float projection[16], const View& lights,
                         std::span<const Shadow> shadows)
{
    const int samples = picture.GetSamples();
    const GLuint depths = samples > 0 ? picture.GetDepthSamples() : picture.GetDepths();
    // Must be read before DrawnIn puts another state in its place.
    const DrawState::Stencil ofMirror = CardState::Get().stencil; // whose scene keeps to what that shows
    DrawState state = CardState::GetPlain();
    state.isKeptToPart = true; // the view may be a part of the picture
    if (samples == 0) {
        state.stencil = ofMirror;
        // The picture becomes given + picture * (1 - taken), and its alpha stays. With 0.8 in the
        // picture, 0.5 taken and 0.1 given, that is 0.1 + 0.8 * 0.5 = 0.5.
        state.blending = {1, GL_ONE, GL_ONE_MINUS_SRC1_COLOR, GL_ZERO, GL_ONE};
    }
    const DrawnIn drawnIn(state);
    // This also makes the vertex array drawn with below, but only if there are shadows, so Draw
    // needs at least one.
    Bind(shadows);
    Program& program = _programs[{shadows.size(), samples}];
    if (!program.GetName())
        program = Program(OverViewText, "", GetOverlayText(shadows.size(), samples));
    glUseProgram(program.GetName());
    const auto place = [&](const char* name) { return program.GetPlace(name); };
    // The shader counts pixels from the corner of the picture, not of the view. With x 400 and
    // width 800, pixel 600 lies at (600.5 - 400) / 800 * 2 - 1 = -0.49875.
    glUniform4f(place("viewport"), static_cast<float>(state.view.x), static_cast<float>(state.view.y),
                static_cast<float>(state.view.width), static_cast<float>(state.view.height));
    glUniformMatrix4fv(place("view.projection"), 1, GL_FALSE, projection);
    glUniform1i(place("view.lightCount"), lights.lightCount);
    glUniform3fv(place("view.ambientLight"), 1, lights.ambientLight.data());
    const auto setLights = [&](const char* name, const Vec4s<View::MaxLights>& values) {
        glUniform4fv(place(name), lights.lightCount, values[0].data());
    };
    setLights("view.lightPlaces", lights.lightPlaces);
    setLights("view.lightColours", lights.lightColours);
    setLights("view.lightShines", lights.lightShines);
    setLights("view.lightCones", lights.lightCones);
    setLights("view.lightFades", lights.lightFades);
    TakeShadows(program, shadows.size());
    glUniform1i(place("normals"), NormalUnit);
    const GLenum layout = samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    const auto bind = [&](GLuint unit, GLuint texture) {
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(layout, texture);
        // A sampler left on the unit would override the texture's own parameters.
        glBindSampler(unit, 0);
    };
    // What a surface told counts only if the depth told with it matches the pixel's depth, give or
    // take its slope. Otherwise something else was drawn over it, and the normal worked out from
    // depths is used.
    bind(NormalUnit, picture.GetNormals());
    GLuint shaded = 0;
    if (samples > 0) {
        glUniform1i(place("colours"), ColourUnit);
        // The shader goes through all samples only where they differ in the pixel or its
        // neighbours, and takes the mean. Elsewhere the first one stands for all.
        glUniform4fv(place("samples"), samples, lights.samples[0].data());
        bind(ColourUnit, picture.GetColourSamples());
        // The shader reads the colour samples, and a texture can't be read while it is drawn into,
        // so the outcome goes elsewhere.
        shaded = picture.BindPlain();
    }
    bind(0, depths);
    glBindVertexArray(_arrays);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    // The next pass draws into the picture again, so its textures must no longer be bound for
    // reading.
    bind(NormalUnit, 0);
    bind(0, 0);
    if (samples > 0) {
        bind(ColourUnit, 0);
        picture.Bind();
        state.stencil = ofMirror; // only the samples know where that is
        // Alpha was only the mark for SpreadText and must not get into the picture.
        state.channels[0] = DrawState::AllChannels - DrawState::AlphaAlone;
        CardState::Set(state);
        SpreadOverSamples(shaded);
    }
    glBindVertexArray(0);
    // Surfaces that look up shadows by themselves need another Bind after this.
    Bind({});
}

/// A pixel in which several surfaces show gets their mean.
void ShadowOverlay::SpreadOverSamples(GLuint shaded)
{
    if (!_spread.GetName())
        _spread = Program(OverViewText, "", SpreadText);
    glUseProgram(_spread.GetName());
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, shaded);
    // Relies on the vertex array that Draw still has bound.
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindTexture(GL_TEXTURE_2D, 0);
}

void TakeShadows(const Program& program, std::size_t count)
{
    std::array<GLint, QRTMostShadows> units;
    // Shadow i is read from unit FirstMapUnit + i, the same rule as in BindMap. The program must
    // be in use for the uniforms to reach it.
    std::iota(units.begin(), units.end(), FirstMapUnit);
    glUniform1iv(program.GetPlace("maps"), static_cast<GLsizei>(count), units.data());
    glUniformBlockBinding(program.GetName(), glGetUniformBlockIndex(program.GetName(), "Shadows"), ShadowBlockPlace);
}

} // namespace QRTInternal
