uniform sampler2DArray sums;
uniform sampler2D tops;                  // the depth of what is on top: below a half where it holds the point

bool IsHeld(ivec2 pixel)                 // by some solid. Others may count below none there
{
    pixel = clamp(pixel, ivec2(0), textureSize(sums, 0).xy - 1);
    vec2 sum = texelFetch(sums, ivec3(pixel, 0), 0).xy;
    return sum.x > 0 || (sum != vec2(0) && texelFetch(tops, pixel, 0).r < 0.5);
}
