// What planes, cuts, fences and faces take of all that is drawn, pixel by pixel.

uniform samplerBuffer cuts;              // two texels a node: see CutNode
float nearestBorder = 1e38;              // of all that places were compared with
vec3 nearestNormal = vec3(0);            // of its plane

void NoteBorder(float height, vec3 normal)
{
    if (abs(height) < nearestBorder)
        nearestNormal = normal;
    nearestBorder = min(nearestBorder, abs(height));
}
float leeway = 4e-6;                     // faces that lie in a plane stay, whole
#ifdef Fenced
bool IsFencedOff(vec3 place)                     // a ray to the right crosses the border of a prism an odd number of times, or not
{
    int count = view.fencePointCount, end;
    for (int first = 0; first < count; first = end) {
        int fence = int(view.fencePoints[first].z);
        end = int(view.fencePoints[first].w);
        vec4 eye = vec4(place, 1), circles = view.fenceCircles[fence];
        vec2 here = vec2(dot(view.fences[2 * fence], eye), dot(view.fences[2 * fence + 1], eye)), off = here - circles.xy;
        float distance = dot(off, off);
        bool inside = distance < circles.z;
        for (int at = inside || distance > circles.w ? end : first; at < end; ++at) {
            vec2 a = view.fencePoints[at].xy, b = view.fencePoints[at + 1 == end ? first : at + 1].xy;
            if ((a.y > here.y) != (b.y > here.y) && here.x < a.x + (b.x - a.x) * (here.y - a.y) / (b.y - a.y))
                inside = !inside;
        }
        if (!inside)
            return true;
    }
    return false;
}
#endif

vec3 flatNormal = vec3(0), toCorner;     // of the pixel's face, where that is flat; and from the pixel to a corner of its triangle

/// All of a face along the plane is as high as its corners, though in thin triangles the places of pixels are off.
float GetHeight(vec4 plane, vec3 place)
{
    const float Along = 1e-5;
    vec3 tilt = cross(plane.xyz, flatNormal);
    bool isAlong = flatNormal != vec3(0) && dot(tilt, tilt) < Along * Along;
    return dot(plane, vec4(isAlong ? place + toCorner : place, 1));
}

bool IsRemovedFrom(int node, vec3 place) // on, in the tree
{
    float hair = leeway * length(place);
    if (node >= 0 && view.cutNodeCount > 0) {
        int steps = 0;
        do {
            vec4 plane = texelFetch(cuts, 2 * node), ways = texelFetch(cuts, 2 * node + 1);
            float above = GetHeight(plane, place) - hair;
            NoteBorder(above, plane.xyz);
            node = int(above > 0 ? ways.x : ways.y);
        } while (node >= 0 && ++steps < view.cutNodeCount);
    }
    return node == -2;
}

vec3 StepBehindMirror(vec3 place, vec3 eye)      // where it is seen: faces along a mirror, and nothing else
{
    if (view.mirrorOffset == 0)
        return place;
    vec3 lie = cross(dFdx(eye), dFdy(eye));
    return abs(dot(lie, view.mirrorNormal)) > 0.999 * length(lie) ? place - view.mirrorNormal * view.mirrorOffset : place;
}

bool IsCutOff(vec3 place)
{
#ifdef Cut
    float hair = 4e-6 * length(place);
    for (int i = 0; i < view.clipPlaneCount; ++i) {
        float above = GetHeight(view.clipPlanes[i], place) + hair;
        NoteBorder(above, view.clipPlanes[i].xyz);
        if (above < 0)
            return true;
    }
    int node = view.cutNodeCount > 0 ? 0 : -1;
    float off = length(cross(place - view.roundCutPlace, view.roundCutAxis));
    if (view.roundCutInner > 0)
        nearestBorder = min(nearestBorder, min(abs(off - view.roundCutInner), abs(off - view.roundCutOuter)));
    if (off > view.roundCutOuter)
        return true;
    if (off < view.roundCutInner)
        node = view.roundCutNode;
    if (IsRemovedFrom(node, place))
        return true;
#endif
#ifdef Fenced
    nearestBorder = 0;                   // nobody knows
    if (IsFencedOff(place))
        return true;
#endif
    return false;
}

/// What is gone on both sides of a place in a plane.
bvec2 FindGone(vec3 place, vec3 aside)
{
    return bvec2(IsCutOff(place + aside), IsCutOff(place - aside));
}

vec3 FindPlace(vec2 pixel, float z)      // that is seen there
{
    vec2 seen = (pixel - view.origin) / view.size * 2 - 1;
    vec2 place = seen * (view.projection[2][3] * z + view.projection[3][3]) - view.projection[2].xy * z - view.projection[3].xy;
    return vec3(place / vec2(view.projection[0][0], view.projection[1][1]), z);
}

/// Where one sees the plane.
vec3 FindOnPlane(vec4 plane, vec2 pixel)
{
    vec3 ahead = FindPlace(pixel, -1.0), way = view.projection[2][3] == 0 ? vec3(0, 0, -1) : ahead;
    return ahead - way * (dot(plane, vec4(ahead, 1)) / dot(plane.xyz, way));
}
