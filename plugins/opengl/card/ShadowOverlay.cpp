#include "opengl/card/ShadowOverlay.h"

#include "opengl/card/KeptState.h"
#include "opengl/card/Picture.h"
#include "opengl/card/ShaderTexts.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace QRTInternal {

namespace {

const char* const FragmentText = R"(
uniform sampler2D depths;
#ifdef Samples
uniform sampler2DMS normals;             // see PackNormal
#else
uniform sampler2D normals;
#endif
uniform mat4 projection;
uniform vec4 view;                       // the viewport
uniform vec4 ambientLight, lightPlaces[MaxLights], lightColours[MaxLights], lightShines[MaxLights], lightCones[MaxLights], lightFades[MaxLights]; // see View
uniform sampler2DShadow maps[ShadowCount];
uniform mat4 toMaps[ShadowCount];
uniform vec4 colours[ShadowCount];       // and how much of all light it takes at most
uniform vec4 rules[ShadowCount];         // its light, a cell of the map, how strong it is
uniform vec3 around[ShadowCount];        // see ShadowOverlay::Shadow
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

vec2 ChooseMap(int i, vec3 here)         // of six the column, and on which side
{
    vec4 at = toMaps[i] * vec4(here, 1);
    vec3 way = vec3(at.xy / around[i].x, at.w), far = abs(way); // to the right, up, ahead
    float column = far.z >= max(far.x, far.y) ? 0 : far.x >= far.y ? 1 : 2;
    return vec2(column, (column == 0 ? way.z : column == 1 ? way.x : way.y) < 0 ? -1 : 1);
}

vec4 GetPlace(int i, vec3 here, vec2 chosen) // in its map
{
    vec4 at = toMaps[i] * vec4(here, 1);
    if (around[i].x == 0)
        return at;
    vec3 way = vec3(at.xy / around[i].x, at.w);
    float column = chosen.x, side = chosen.y, depth = side * (column == 0 ? way.z : column == 1 ? way.x : way.y);
    vec2 aside = column == 0 ? vec2(side * way.x, way.y) : column == 1 ? vec2(-side * way.z, way.y) : vec2(way.x, -side * way.z);
    return vec4((around[i].x * aside + depth * vec2(2 * column - 2, -side)) / vec2(3, 2), around[i].y * depth + around[i].z, depth);
}

/// 16 places around it, turned at each pixel: no steps, and no pattern. The surface comes nearer to the
/// light there as it does here, but never leaves it: beyond its foot a wall would lie behind the ground.
float GetLight(sampler2DShadow map, vec3 place, vec2 rise)
{
    if (place.z >= 1)
        return 1.0;
    float turn = 6.2832 * fract(52.98 * fract(dot(gl_FragCoord.xy, vec2(0.0671, 0.00584)))), sum = 0;
    vec2 way = vec2(cos(turn), sin(turn));
    vec2 reach = 2.5 / vec2(textureSize(map, 0));
    for (int i = 0; i < 16; ++i) {
        vec2 aside = reach * sqrt((float(i) + 0.5) / 16) * way;
        sum += texture(map, vec3(place.xy + aside, place.z + min(dot(rise, aside), 0)));
        way = vec2(-0.73737 * way.x - 0.67549 * way.y, 0.67549 * way.x - 0.73737 * way.y); // by 137.5 degrees
    }
    return sum / 16;
}

vec3 lie;                                // the normal of the triangle
vec4 shine = vec4(0);                    // see UnpackShine
vec3 ofLights = vec3(0);                 // how much of all light could be taken

vec3 GetGiven(int light, vec3 here, vec3 normal, out float facing, out vec3 gleam) // to a white surface, and to a mirror
{
    vec3 way = lightPlaces[light].xyz - lightPlaces[light].w * here, towards = normalize(way);
    float inCone = dot(-towards, lightCones[light].xyz), far = length(way);
    vec4 fades = lightFades[light];
    facing = dot(normal, towards);
    gleam = vec3(0);
    if (facing <= 0 || inCone < lightCones[light].w)
        return vec3(0);
    float strength = lightPlaces[light].w == 0 ? 1 : 1 / max(fades.x + far * (fades.y + far * fades.z), 1e-6);
    strength *= fades.w > 0 ? pow(max(inCone, 0), fades.w) : 1;
    if (shine.rgb != vec3(0)) {
        vec3 sight = projection[2][3] == 0 ? vec3(0, 0, 1) : normalize(-here);
        gleam = lightShines[light].rgb * strength * pow(max(dot(reflect(-towards, normal), sight), 0), shine.a);
    }
    return lightColours[light].rgb * facing * strength;
}

/// It takes away what its own light gives: there it gets as dark as where that never shines, and no border is seen.
void AddShadow(int i, sampler2DShadow map, vec3 here, vec3 normal, vec3 all, vec3 allGleam)
{
    float facing;
    vec3 gleam, share = GetGiven(int(rules[i].x), here, normal, facing, gleam) / all;
    ofLights += share;
    share = min(share, colours[i].a);
    share = mix(share, gleam / allGleam, shine.rgb);
    if (share == vec3(0))
        return;
    vec2 chosen = ChooseMap(i, here);
    vec4 at = GetPlace(i, here, chosen);
    if (at.w <= 0)
        return;
    float cell = rules[i].y * at.w;
    here += 0.75 * cell * lie;            // no more: by so much borders are moved
    at = GetPlace(i, here, chosen);
    vec3 along = cell * normalize(abs(lie.z) < 0.7 ? cross(lie, vec3(0, 0, 1)) : cross(lie, vec3(1, 0, 0)));
    vec4 next = GetPlace(i, here + along, chosen), upper = GetPlace(i, here + cross(lie, along), chosen);
    vec3 place = at.xyz / at.w * 0.5 + 0.5, right = next.xyz / next.w * 0.5 + 0.5 - place, up = upper.xyz / upper.w * 0.5 + 0.5 - place;
    float area = right.x * up.y - right.y * up.x;
    vec2 rise = vec2(right.z * up.y - up.z * right.y, up.z * right.x - right.z * up.x) / area;
    share *= rules[i].z * (1 - GetLight(map, place, rise));
    result.rgb += colours[i].rgb * share;
    taken.rgb += share;
}

void AddAll(vec3 here, vec3 normal)
{
    float facing;
    vec3 all = max(ambientLight.rgb, 1e-6), allGleam = vec3(1e-6), gleam;
    for (int i = 0; i < int(ambientLight.a); ++i) {
        all += GetGiven(i, here, normal, facing, gleam);
        allGleam += gleam;
    }
    result = taken = vec4(0);
    AddShadows
}

#ifdef OfPictures
void main()
{
    vec3 told;                           // of any opaque pixel of a picture
    ivec2 pixel;
    int i = 0;
    do {
        pixel = OfPictures * ivec2(gl_FragCoord.xy) + OfPictures / 4 * ivec2(i & 3, i >> 2) + (i >> 2);
        told = texelFetch(normals, pixel, 0).yzw;
    } while (told.z >= 0 && ++i < 16);
    if (told.z >= 0)
        discard;
    lie = UnpackNormal(told.x);
    AddAll(GetEye(pixel, 2 * told.y - 1), lie);
    // Of these lights alone: what is half clear there may lie otherwise. Who sees more of them knows more.
    float most = ofLights.r + ofLights.g + ofLights.b, known = min(4 * most, 1);
    result = known * vec4(1 - dot(taken.rgb - result.rgb, vec3(1)) / max(most, 1e-6), 1, 0, 0);
}
#else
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
    if (isTold) {
        here = GetEye(pixel, 2 * told.y - 1); // where it was lit: that of a smooth pixel may lie beside its middle
        shine = UnpackShine(abs(told.z));
    }
    if (!isEven)
        normal = normalize(normal + change);
    lie = normal;
    const float Flat = 0.999;            // there the depths are less exact
    if (isTold && told.x > 0)
        normal = UnpackNormal(told.x);
    if (!isEven || dot(lie, normal) > Flat) // nor do they tell how a thin part lies
        lie = normal;
    AddAll(here, normal);
}
#endif
)";

std::string GetShadowText(std::size_t count, bool hasSamples, bool isOfPictures)
{
    std::string text = "#version 330 core\n#define MaxLights " + std::to_string(View::MaxLights);
    if (hasSamples)
        text += "\n#define Samples";
    if (isOfPictures)
        text += "\n#define OfPictures " + std::to_string(ShadeGrain);
    text += "\n#define ShadowCount " + std::to_string(count) + "\n#define AddShadows";
    for (std::size_t i = 0; i < count; ++i) { // a map can't be chosen in the shader
        const std::string number = std::to_string(i);
        text += " AddShadow(" + number + ", maps[" + number + "], here, normal, all, allGleam);";
    }
    return text + NormalPackingText + FragmentText;
}

constexpr int NormalUnit = 1;    // beside the depths
constexpr int FirstMapUnit = 16; // what lies below may be in use

} // namespace

ShadowOverlay::~ShadowOverlay()
{
    glDeleteVertexArrays(1, &_arrays);
    glDeleteSamplers(1, &_sampler);
    glDeleteTextures(1, &_shades);
    glDeleteFramebuffers(1, &_shadeFrame);
}

void ShadowOverlay::Draw(const Picture& picture, const float projection[16], const View& lights,
                         std::span<const Shadow> shadows)
{
    const GLuint depths = picture.GetDepths();
    const bool isOfMirror = glIsEnabled(GL_STENCIL_TEST); // and keeps to what that shows
    const KeptState state;
    if (isOfMirror)
        glEnable(GL_STENCIL_TEST);
    glEnable(GL_SCISSOR_TEST); // the view may be a part of the picture
    glDepthMask(GL_FALSE);
    glEnable(GL_BLEND);
    glBlendFuncSeparate(GL_ONE, GL_ONE_MINUS_SRC1_COLOR, GL_ZERO, GL_ONE);
    GLint view[4];
    glGetIntegerv(GL_VIEWPORT, view);
    Fill(picture, depths, view, projection, lights, shadows);
}

void ShadowOverlay::ShadeBorders(const Picture& picture, const float projection[16], const View& lights,
                                 std::span<const Shadow> shadows)
{
    constexpr GLfloat Nothing[] = {0, 0, 0, 0}; // as where no texture is bound
    const int width = picture.GetWidth() / ShadeGrain, height = picture.GetHeight() / ShadeGrain;
    const bool hasShades = !shadows.empty() && std::min(width, height) > 0;
    if (hasShades) {
        GLint view[4];
        glGetIntegerv(GL_VIEWPORT, view);
        const KeptState state;
        MakeShades(width, height);
        glBindFramebuffer(GL_FRAMEBUFFER, _shadeFrame);
        glClearBufferfv(GL_COLOR, 0, Nothing);
        glViewport(0, 0, width, height);
        Fill(picture, 0, view, projection, lights, shadows);
        picture.Bind();
    }
    glActiveTexture(GL_TEXTURE0 + ShadeTextureUnit); // nothing else is bound there
    glBindTexture(GL_TEXTURE_2D, hasShades ? _shades : 0);
    glActiveTexture(GL_TEXTURE0);
}

void ShadowOverlay::MakeShades(int width, int height)
{
    if (std::exchange(_shadeSize, {width, height}) == std::array{width, height})
        return;
    if (!_shades) {
        glGenTextures(1, &_shades);
        glGenFramebuffers(1, &_shadeFrame);
    }
    glBindTexture(GL_TEXTURE_2D, _shades);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RG8, width, height, 0, GL_RG, GL_UNSIGNED_BYTE, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    for (const GLenum wrapping : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTexParameteri(GL_TEXTURE_2D, wrapping, GL_CLAMP_TO_EDGE);
    glBindFramebuffer(GL_FRAMEBUFFER, _shadeFrame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _shades, 0);
}

/// What is drawn into. Without depths only borders are shaded.
void ShadowOverlay::Fill(const Picture& picture, GLuint depths, const GLint view[4], const float projection[16],
                         const View& lights, std::span<const Shadow> shadows)
{
    const bool hasSamples = picture.GetSamples() > 0;
    Program& program = _programs[{shadows.size(), hasSamples, !depths}];
    if (!program.GetName())
        program = Program(OverViewText, "", GetShadowText(shadows.size(), hasSamples, !depths));
    if (!_arrays) {
        glGenVertexArrays(1, &_arrays);
        glGenSamplers(1, &_sampler);
        for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
            glSamplerParameteri(_sampler, filter, GL_LINEAR);
        for (const GLenum wrapping : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
            glSamplerParameteri(_sampler, wrapping, GL_CLAMP_TO_BORDER);
        constexpr GLfloat Farthest[] = {1, 1, 1, 1}; // beyond the map there is light
        glSamplerParameterfv(_sampler, GL_TEXTURE_BORDER_COLOR, Farthest);
        glSamplerParameteri(_sampler, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    }
    glUseProgram(program.GetName());
    const auto place = [&](const char* name) { return program.GetPlace(name); };
    glUniform4f(place("view"), static_cast<float>(view[0]), static_cast<float>(view[1]), static_cast<float>(view[2]),
                static_cast<float>(view[3]));
    glUniformMatrix4fv(place("projection"), 1, GL_FALSE, projection);
    glUniform4fv(place("ambientLight"), 1, lights.ambientLight.data());
    const auto setLights = [&](const char* name, const View::Four(&values)[View::MaxLights]) {
        glUniform4fv(place(name), lights.GetLightCount(), values[0].data());
    };
    setLights("lightPlaces", lights.lightPlaces);
    setLights("lightColours", lights.lightColours);
    setLights("lightShines", lights.lightShines);
    setLights("lightCones", lights.lightCones);
    setLights("lightFades", lights.lightFades);
    const auto bind = [&](GLuint unit, GLuint texture, GLuint sampler, GLenum layout = GL_TEXTURE_2D) {
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(layout, texture);
        glBindSampler(unit, sampler);
    };
    const GLenum normalLayout = hasSamples ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    std::vector<std::array<float, 16>> toMaps;
    std::vector<View::Four> colours, rules;
    std::vector<std::array<float, 3>> around;
    std::vector<GLint> units;
    for (const Shadow& shadow : shadows) {
        toMaps.push_back(shadow.toMap);
        colours.push_back(shadow.colour);
        rules.push_back({static_cast<float>(shadow.light), shadow.cell, shadow.strength, 0});
        around.push_back(shadow.around);
        units.push_back(FirstMapUnit + static_cast<GLint>(units.size()));
        bind(static_cast<GLuint>(units.back()), shadow.map, _sampler);
    }
    const auto count = static_cast<GLsizei>(shadows.size());
    glUniformMatrix4fv(place("toMaps"), count, GL_FALSE, toMaps[0].data());
    glUniform4fv(place("colours"), count, colours[0].data());
    glUniform4fv(place("rules"), count, rules[0].data());
    glUniform3fv(place("around"), count, around[0].data());
    glUniform1iv(place("maps"), count, units.data());
    glUniform1i(place("normals"), NormalUnit);
    bind(NormalUnit, picture.GetSteps(), 0, normalLayout);
    bind(0, depths, 0);
    glBindVertexArray(_arrays);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
    for (const GLint unit : units)
        bind(static_cast<GLuint>(unit), 0, 0);
    bind(NormalUnit, 0, 0, normalLayout);
    bind(0, 0, 0);
}

} // namespace QRTInternal
