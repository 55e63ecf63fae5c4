#include "opengl/card/ShadowOverlay.h"

#include "opengl/card/KeptState.h"
#include "opengl/card/Picture.h"

#include <algorithm>

namespace QRTInternal {

namespace {

const char* const FragmentText = R"(#version 330 core
uniform sampler2D depths;
uniform sampler2DShadow map;
uniform mat4 projection, toMap;
uniform vec4 light, colour, view;        // view: the viewport
uniform float cell, darkness;           // of the map; how much of the light it takes
out vec4 result;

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

vec3 GetStep(vec3 here, float depth, ivec2 pixel, ivec2 aside, inout bool isEven) // to the side on which the surface goes on
{
    float after = GetDepth(pixel + aside), before = GetDepth(pixel - aside);
    float next = abs(2 * after - GetDepth(pixel + 2 * aside) - depth);
    float former = abs(2 * before - GetDepth(pixel - 2 * aside) - depth);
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

float GetLight(vec3 here)                // 16 places around it, turned at each pixel: no steps, and no pattern
{
    vec4 at = toMap * vec4(here, 1);
    vec3 place = at.xyz / at.w * 0.5 + 0.5;
    if (at.w <= 0 || place.z >= 1)
        return 1.0;
    float turn = 6.2832 * fract(52.98 * fract(dot(gl_FragCoord.xy, vec2(0.0671, 0.00584)))), sum = 0;
    vec2 way = vec2(cos(turn), sin(turn));
    float reach = 2.5 / float(textureSize(map, 0).x);
    for (int i = 0; i < 16; ++i) {
        sum += texture(map, vec3(place.xy + reach * sqrt((float(i) + 0.5) / 16) * way, place.z));
        way = vec2(-0.73737 * way.x - 0.67549 * way.y, 0.67549 * way.x - 0.73737 * way.y); // by 137.5 degrees
    }
    return sum / 16;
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
    if (!isEven)
        normal = normalize(normal + change);
    float facing = dot(normal, normalize(light.xyz - here * light.w));
    if (facing <= 0)
        discard;
    // Shadows take away what the light gives, which is less where a surface turns from it: all gets as dark as what it never
    // reaches, and no border is seen between the two.
    float share = facing / (1 - darkness + darkness * facing);
    float far = (toMap * vec4(here, 1)).w, slope = sqrt(1 - min(facing * facing, 1)) / facing;
    float lit = GetLight(here + normal * cell * far * (1 + 3 * min(slope, 3)));
    result = vec4(colour.rgb, colour.a * share * (1 - lit));
}
)";

} // namespace

ShadowOverlay::~ShadowOverlay()
{
    glDeleteVertexArrays(1, &_arrays);
    glDeleteSamplers(1, &_sampler);
}

void ShadowOverlay::Draw(const Picture& picture, const Shadow& shadow)
{
    if (!_program.GetName()) {
        _program = Program(OverViewText, "", FragmentText);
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
    const GLuint depths = picture.GetDepths();
    const KeptState state;
    glEnable(GL_SCISSOR_TEST); // the view may be a part of the picture
    glDepthMask(GL_FALSE);
    glEnable(GL_BLEND);
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE);
    glUseProgram(_program.GetName());
    GLint view[4];
    glGetIntegerv(GL_VIEWPORT, view);
    const auto place = [&](const char* name) { return _program.GetPlace(name); };
    glUniform4f(place("view"), static_cast<float>(view[0]), static_cast<float>(view[1]), static_cast<float>(view[2]),
                static_cast<float>(view[3]));
    glUniformMatrix4fv(place("projection"), 1, GL_FALSE, shadow.projection.data());
    glUniformMatrix4fv(place("toMap"), 1, GL_FALSE, shadow.toMap.data());
    glUniform4fv(place("light"), 1, shadow.light.data());
    glUniform4fv(place("colour"), 1, shadow.colour.data());
    glUniform1f(place("cell"), shadow.cell);
    glUniform1f(place("darkness"), std::min(shadow.darkness, 0.99f)); // black ones would have a border again
    glUniform1i(place("map"), 1);
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(GL_TEXTURE_2D, shadow.map);
    glBindSampler(1, _sampler);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, depths);
    glBindVertexArray(_arrays);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
    glBindTexture(GL_TEXTURE_2D, 0);
    glBindSampler(1, 0);
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(GL_TEXTURE_2D, 0);
    glActiveTexture(GL_TEXTURE0);
}

} // namespace QRTInternal
