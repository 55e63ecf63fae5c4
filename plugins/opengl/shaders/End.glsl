/// Where a steep face ends within a pixel: the depths beside it, on the left, below, on the right and above, of what goes on behind
/// it. Else 0. `pixel` is as deep as one is wide.
vec4 FindBehindEnd(float face, vec4 beside, float pixel)
{
    const float Steep = 0.5, Farther = 8; // than the face rises
    vec4 rise = face - beside.zwxy;       // from the other side
    return step(Steep * pixel, rise) * step(Farther * rise, beside - face) * beside;
}
