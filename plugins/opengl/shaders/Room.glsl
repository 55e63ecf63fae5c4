uniform samplerBuffer cuts;

/// What lies well beyond the first plane goes before its pixels are asked, most of all in front of the cut.
float FindRoomBeforeCut(vec3 place, float pixel)
{
    const float Pixels = 4;              // lines may lack their last one
    float room = 1e-4 * length(place) + Pixels * max(pixel, 0);
    if (view.cutNodeCount == 0)
        return 1.0;
    vec4 plane = texelFetch(cuts, 0), ways = texelFetch(cuts, 1);
    float above = dot(plane, vec4(place, 1));
    return ways.x == -2 ? room - above : ways.y == -2 ? room + above : 1;
}
