uniform sampler2D colours;
uniform int tellsPlane;                  // surfaces do
uniform float leastOpacity;              // no less is wanted
uniform int isGlass;                     // through which caps are seen from within, too
in vec3 from, way;
layout(location = 0) out vec4 result;
layout(location = 1) out vec4 later;     // see TellsPlane
layout(location = 2) out vec2 facePlane;

float GetDepth(vec3 place)
{
    vec4 seen = view.projection * vec4(place, 1);
    return seen.z / seen.w * 0.5 + 0.5;
}

float GetDepth(vec4 plane, vec3 from, vec3 way)
{
    return GetDepth(from - way * (dot(plane, vec4(from, 1)) / dot(plane.xyz, way)));
}

/// Between faces that have points of their own, a sight may slip through the wall of a solid.
bool IsInCrack(ivec2 pixel)
{
    for (int i = 0; i < 9; ++i)
        if (i != 4 && !IsHeld(pixel + ivec2(i % 3, i / 3) - 1))
            return false;
    return true;
}

void main()
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    vec3 nextFrom = from + dFdx(from), nextWay = way + dFdx(way), upperFrom = from + dFdy(from), upperWay = way + dFdy(way);
    if (!IsHeld(pixel)) {
        if (!IsInCrack(pixel))
            discard;
        ++pixel.x;
    }
    result = texelFetch(colours, pixel, 0); // as the plane is lit there
    if (result.a < leastOpacity)
        discard;
    vec4 plane = GetCapPlane(ivec2(gl_FragCoord.xy));
    if (plane == vec4(0))
        discard;
    float part = -dot(plane, vec4(from, 1)) / dot(plane.xyz, way);
    vec3 place = from + way * part;
    float depth = GetDepth(place);
    if (!(part >= 0 && depth <= 1))
        discard;
#if defined(Cut) || defined(Fenced)
    bvec2 gone = FindGone(place, plane.xyz * 2e-5 * (length(place) + length(from)));
    if (gone.x == gone.y || (gone.y && isGlass == 0))
        discard;
#endif
    vec2 rise = vec2(GetDepth(plane, nextFrom, nextWay), GetDepth(plane, upperFrom, upperWay)) - depth;
    float steepest = max(abs(rise.x), abs(rise.y)), before = RoundingOfCuts + steepest * RiseOfCuts;
    if (tellsPlane != 0)                 // it covers the walls that end in it, which may reach a hair farther
        before += depth - GetDepth(place + way * (GetHairOfCut(place) / dot(plane.xyz, way)));
    gl_FragDepth = clamp(depth - before, 0, 1);
    facePlane = rise / view.pixelDepth;
    later = vec4(before, PackNormal(plane.xyz), gl_FragDepth, 1);
}
