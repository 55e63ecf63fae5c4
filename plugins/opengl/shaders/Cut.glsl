// What planes, cuts, fences and faces take of all that is drawn, pixel by pixel.

uniform samplerBuffer cuts;              // two texels a node: see CutNode. Then what is being closed: see View
uniform sampler2D capPlanes;             // by number, where there are several
float nearestBorder = 1e38;              // of all that places were compared with
#ifdef Sections
vec3 nearestNormal = vec3(0);            // of its plane

void NoteBorder(float height, vec3 normal)
{
    if (abs(height) < nearestBorder)
        nearestNormal = normal;
    nearestBorder = min(nearestBorder, abs(height));
}
#else
void NoteBorder(float height, vec3 normal)
{
    nearestBorder = min(nearestBorder, abs(height));
}
#endif
float leeway = 4e-6;                     // faces that lie in a plane stay, whole
bool isByOther = false;                  // what was gone last: not by the cut that is being closed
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
            isByOther = ways.z != 0;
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

/// What is gone on both sides of a place in a plane. Where another cut ends solids there, which closes them itself, that is the same.
bvec2 FindGone(vec3 place, vec3 aside)
{
    isByOther = false;
    bool isBefore = IsCutOff(place + aside), isBeforeByOther = isByOther;
    isByOther = false;
    bool isBehind = IsCutOff(place - aside);
    bool isOfOther = isBefore != isBehind && (isBefore ? isBeforeByOther : isByOther);
    return isOfOther ? bvec2(true) : bvec2(isBefore, isBehind);
}

/// … and of the four parts into which two planes divide the space round their edge.
bvec4 FindGone(vec3 place, vec4 first, vec4 second)
{
    float turn = dot(first.xyz, second.xyz), size = 4e-5 * length(place) / (1 - turn * turn);
    vec3 up = (first.xyz - second.xyz * turn) * size, aside = (second.xyz - first.xyz * turn) * size;
    return bvec4(IsCutOff(place + up + aside), IsCutOff(place + up - aside), IsCutOff(place - up + aside), IsCutOff(place - up - aside));
}

int CountGone(bvec4 gone)
{
    return int(gone.x) + int(gone.y) + int(gone.z) + int(gone.w);
}

/// It bends where that are one or three, or two that lie across.
bool IsBent(bvec4 gone)
{
    int count = CountGone(gone);
    return count % 2 != 0 || (count == 2 && gone.x == gone.w);
}

vec3 FindPlace(vec2 pixel, float z)      // that is seen there
{
    vec2 seen = (pixel - view.origin) / view.size * 2 - 1;
    vec2 place = seen * (view.projection[2][3] * z + view.projection[3][3]) - view.projection[2].xy * z - view.projection[3].xy;
    return vec3(place / vec2(view.projection[0][0], view.projection[1][1]), z);
}

float GetCapNumberBeside(ivec2 pixel, ivec2 aside) // 0: at one of both sides there is none
{
    ivec2 last = textureSize(capPlanes, 0) - 1;
    return min(texelFetch(capPlanes, max(pixel - aside, 0), 0).r, texelFetch(capPlanes, min(pixel + aside, last), 0).r);
}

/// In which solids end that are seen in this pixel; 0: there is none. Where two meet neither may cover it.
vec4 GetCapPlane(ivec2 pixel)
{
    if (CountCapPlanes() <= 1)
        return CountCapPlanes() == 1 ? texelFetch(cuts, 2 * view.cutNodeCount) : vec4(0);
    float number = texelFetch(capPlanes, pixel, 0).r;
    if (number == 0)
        number = max(GetCapNumberBeside(pixel, ivec2(1, 0)), GetCapNumberBeside(pixel, ivec2(0, 1)));
    return number == 0 ? vec4(0) : texelFetch(cuts, 2 * view.cutNodeCount + int(number));
}

/// Where one sees it.
vec3 FindOnPlane(vec4 plane, vec2 pixel)
{
    vec3 ahead = FindPlace(pixel, -1.0), way = view.projection[2][3] == 0 ? vec3(0, 0, -1) : ahead;
    return ahead - way * (dot(plane, vec4(ahead, 1)) / dot(plane.xyz, way));
}

/// The cap covers walls up to where they end, though that be a hair off: backs count before it too, and fronts only well behind.
bool IsBeforeCap(vec3 place, bool isBack)
{
    vec4 plane = GetCapPlane(ivec2(gl_FragCoord.xy));
    return plane == vec4(0) || dot(plane, vec4(place, 1)) > (isBack ? 6e-6 : -6e-6) * length(place);
}
