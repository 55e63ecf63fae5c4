// What shows of solids where planes cut them: which of them hold a point, and how their borders run. See CapPainter.

#if defined(CapColour) || defined(Rims)
float GetDepth(uint cutOrder)            // by which the solid on top wins; below a half
{
    return uintBitsToFloat(0x00800000u + cutOrder);
}
#endif
#if defined(Rims) || defined(AtEdges)
uniform vec3 borderLook;                 // of the solid: a pattern, pixels of its bits, and the width

bool IsBetweenDashes(float direction)
{
    int place = int(floor(GetPlaceAlong(direction, gl_FragCoord.xy) / borderLook.y));
    return (int(borderLook.x) >> (place & 15) & 1) == 0;
}
#endif
#ifdef Rims
uniform sampler2D tops;                  // the depth of what is on top
flat in vec3 outwards;
flat in uint rimOrder;
flat in float direction, behind;         // … what shows in the same place, see LineDepths
flat in int isSteep, isThrough;
flat in vec4 range;
#endif
#ifdef AtEdges
int FindEdge(inout vec3 place)           // that runs there: the place moves onto it
{
    float nearest = 1e38;
    int found = 0;
    vec3 seen = place;
    for (int i = 0; i < view.capEdgeCount; ++i) {
        int edge = GetFirstEdge() + 4 * i;
        vec3 from = texelFetch(cuts, edge).xyz, along = texelFetch(cuts, edge + 1).xyz - from;
        vec3 there = from + along * clamp(dot(seen - from, along) / max(dot(along, along), 1e-30), 0, 1), aside = seen - there;
        if (dot(aside, aside) < nearest) {
            nearest = dot(aside, aside);
            found = edge;
            place = there;
        }
    }
    return found;
}

float FindDirection(vec3 place)          // of that edge
{
    int edge = FindEdge(place);
    return GetDirection(place, texelFetch(cuts, edge + 1).xyz - texelFetch(cuts, edge).xyz);
}
#endif
#if defined(CapCount) || defined(CapColour)
flat in uint cutOrder;
flat in vec4 powers[2];
#endif
#ifdef CapCrowd
uniform sampler2D lowest;                // what is known of the order of the smallest one
uniform ivec2 orderBits;                 // see OrderBits

bool IsKnown(out int part)               // of the order, by which it is counted
{
    vec2 known = texelFetch(lowest, ivec2(gl_FragCoord.xy), 0).xy;
    uint rest = cutOrder ^ (uint(known.x) << CutOrderBits | uint(known.y));
    part = orderBits.y < 0 ? -1 : int(rest >> orderBits.y);
    return rest >> orderBits.x == 0u;
}
#endif
#ifdef CapColour
uniform sampler2DArray sums;             // of the powers, of solids that hold the point

/// Whether these are the sums of so many solids, with the other sign, and of others that count below none, `less` times in all. The
/// numbers are the roots of a polynomial, so that its next coefficient is 0; those below none divide it, and a determinant of the next
/// ones is. Newton's identities tell them, up to the seventh.
bool AreSumsOf(int solids, uvec4 low, uvec4 high, int less)
{
    int last = solids + less + 1, k = 0;
    if (solids < 0 || last > MostSolids)
        return false;
    uvec4 first = uvec4(1, 0, 0, 0), others = uvec4(0); // coefficients, the last one first
    do {
        uint sum = first.x * low.y + first.y * low.z + first.z * low.w + first.w * high.x + others.x * high.y +
                   others.y * high.z + others.z * high.w;
        others = uvec4(first.w, others.xyz);
        first = uvec4(sum % CutPrime * Inverses[++k] % CutPrime, first.xyz);
    } while (k < last);
    if (less == 0)
        return first.x == 0u;
    uvec4 minus = CutPrime - first;
    uint latest = (first.x * first.z + minus.y * first.y) % CutPrime;
    if (less == 1)
        return latest == 0u;
    uint mixed = (first.y * first.z + minus.x * first.w) % CutPrime, earliest = (first.y * first.w + minus.z * first.z) % CutPrime;
    return (others.x * latest + first.w * mixed + first.z * earliest) % CutPrime == 0u;
}

/// Whether this solid is one of them: then the others leave the rest. Where there are too many, the smallest ones were counted.
bool HoldsCap()
{
    const int Turns = 1025;              // more than sums reach
    ivec4 sum = ivec4(texelFetch(sums, ivec3(gl_FragCoord.xy, 0), 0));
    uvec4 low = uvec4(int(CutPrime) * Turns - sum) % CutPrime;
    uvec4 high = uvec4(int(CutPrime) * Turns - ivec4(texelFetch(sums, ivec3(gl_FragCoord.xy, 1), 0))) % CutPrime;
    uvec4 lowOthers = low + uvec4(powers[0]), highOthers = high + uvec4(powers[1]);
#ifdef CapFolded
    const int MostLess = 2;              // a fold has three layers in place of one
    for (int less = 0; less < MostLess; ++less) {
        if (AreSumsOf(sum.x - 1 + less, lowOthers, highOthers, less))
            return true;
        if (AreSumsOf(sum.x + less, low, high, less))
            return false;
    }
    return AreSumsOf(sum.x - 1 + MostLess, lowOthers, highOthers, MostLess);
#else
    return AreSumsOf(sum.x - 1, lowOthers, highOthers, 0);
#endif
}
#endif

#if defined(CapCount) || defined(CapColour)
#ifndef AtEdges
vec3 cap, onCap;                         // its normal, and the place that one sees

bool EndsOnCap(vec3 hair)                // what cuts within this one leave
{
    int inner = view.innerCutNode;
    bool isGoneBefore = IsRemovedFrom(inner, onCap + hair), isGoneBehind = IsRemovedFrom(inner, onCap - hair);
    if (isGoneBefore == isGoneBehind)
        return !isGoneBehind;
    return !IsRemovedFrom(0, isGoneBehind ? onCap + hair : onCap - hair); // they lie in the same plane
}
#endif

/// Whether the wall ends behind the cap: it tells that its solid holds the point there.
bool IsBehindCap()
{
#ifdef AtEdges                           // who ends in a plane of the edge doesn't hold it: the border in the other plane runs there
    float edge = texelFetch(edgeDepths, ivec2(gl_FragCoord.xy), 0).r;
    if (edge == 1 || gl_FragCoord.z < edge + (turnsAway ? hairOfEdge : -hairOfEdge))
        return false;
    if (view.innerCutNode <= 0)
        return true;
    vec3 there = FindPlace(gl_FragCoord.xy, edgeDepths); // cuts within this one may leave nothing there, or no edge
    int found = FindEdge(there);
    return IsBent(FindGone(there, texelFetch(cuts, found + 2), texelFetch(cuts, found + 3)));
#else                                    // only what the planes keep, whatever else is cut: all bodies end there
    if (IsBeforeCap(place, turnsAway))
        return false;
#if defined(CapCount) && !defined(Fenced)
    if (view.innerCutNode <= 0)
        return true;
#endif
    vec4 plane = GetCapPlane(ivec2(gl_FragCoord.xy));
    cap = plane.xyz;
    onCap = FindOnPlane(plane, gl_FragCoord.xy);
    vec3 hair = cap * 4e-5 * length(onCap);
    if (view.innerCutNode > 0 && !EndsOnCap(hair))
        return false;
#ifdef Fenced
    if (IsFencedOff(onCap - hair) && IsFencedOff(onCap + hair))       // one may stand in the plane itself
        return false;
#endif
    return true;
#endif
}
#endif

#ifdef CapCount
void CountSolid()
{
    if (!IsBehindCap())
        discard;
    float sign = turnsAway ? 1 : -1;
    result = sign * powers[0];
    higherPowers = sign * powers[1];
#ifdef CapCrowd
    int part;
    if (!IsKnown(part))
        discard;
    if (part >= 0) {
        vec4 count = vec4(equal(ivec4(part % 4), ivec4(0, 1, 2, 3))) * (part < 8 ? sign : sign * CrowdCounts);
        result = part % 8 < 4 ? count : vec4(0);
        higherPowers = count - result;
    }
#endif
}
#endif

#ifdef CapColour
void PaintCap()
{
    if (!turnsAway || !IsBehindCap())
        discard;
    gl_FragDepth = HoldsCap() ? GetDepth(cutOrder) : 0.5 + 0.5 * gl_FragCoord.z;
#ifdef AtEdges
    bool isGap = borderLook.x != 65535 && IsBetweenDashes(FindDirection(FindPlace(gl_FragCoord.xy, edgeDepths)));
    result = vec4(point.colour.rgb, isGap ? 0 : borderLook.z / MostLineWidth);
#elif defined(Shining)
    result = vec4(vec3(0), max(point.colour.a * opacity, view.minOpacity)); // shine all over a face would blind the eye
#elif defined(Normals)
    result = vec4(cap * 0.5 + 0.5, 1);
#elif defined(Facing)
    result = vec4(0, abs(dot(cap, GetSight(point.eye))), 0, 1);
#else
    vec4 shown = point.colour;
#ifdef Textured                          // the mean of its pixels
    const float Coarsest = 99;
    vec4 texel = textureLod(picture, vec2(0.5), Coarsest);
    TingeWithPicture(shown, texel);
#endif
#ifndef Unlit
    shown.rgb = Light(shown.rgb, cap, onCap);
#endif
#ifdef Textured
    ShowPicture(shown, texel);
#endif
#ifndef Unlit
    shown.rgb = LimitGlare(shown.rgb, point.colour.a * opacity, cap, onCap);
#endif
    result = vec4(shown.rgb, max(point.colour.a * opacity, view.minOpacity));
#endif
}
#endif

#ifdef Rims
/// Of the first line in its place, see LineDepths; and whether another solid lies on top there. Each layer of a cap has its own.
float GetDepthOfRim(out bool isCovered, out bool isOfLayer, out bool isOfSeen)
{
    const float Near = 2;                // pixels
    float own = GetDepth(rimOrder), depth = gl_FragCoord.z + behind;
    if (behind > 0 && !view.isNearer) {   // borders win also where the plane rises within the pixel; highlights cover those below
        const float Edgeways = 0.02;
        vec3 sight = GetSight(point.eye);
        depth += GetPixelDepth() * length(cross(outwards, sight)) / max(abs(dot(outwards, sight)), Edgeways);
    }
    bool hasTops = view.capPlaneCount != 0, isAmidCut = true;
    isOfLayer = CountCapPlanes() <= 1;
    isCovered = hasTops;
    int ownCount = 0;
    for (int i = 0; i < 9 && hasTops; ++i) {
        ivec2 pixel = GetBeside(ivec2(gl_FragCoord.xy), i, tops);
        vec4 plane = GetCapPlane(pixel);
        if (plane == vec4(0))
            continue;
        isOfLayer = isOfLayer || abs(dot(plane, vec4(point.eye, 1))) < Near * GetPixelSize(1 / gl_FragCoord.w);
        float top = texelFetch(tops, pixel, 0).r;
        isCovered = isCovered && top < own; // touching parts have a line in common, though pixels of it show the one on top
        isAmidCut = isAmidCut && top < 0.5;
        ownCount += int(top == own);
    }
    isOfSeen = ownCount > 1;
    if (!hasTops || behind != EndingWall)
        return depth;
    if (isOfSeen)
        return gl_FragCoord.z;           // the border of its solid's cut face
    if (isSteep == 0)                    // thin wires have a border without such pixels
        isCovered = true;                // the plane took nothing there: faces hide it, but nothing else may show
    else if (isAmidCut)
        return gl_FragCoord.z + behind;  // of a thin rod, before the cut face of what holds it
    return depth;
}

void PaintRim()
{
    const float Covered = 0.02, Farthest = 0.99999; // more than surfaces step back
    vec3 hair = outwards * 4e-5 * length(point.eye);
    vec3 along = place - range.xyz;      // its last pixels lie beyond its ends, and go with these
    vec3 within = range.xyz + along * min(range.w / max(length(along), 1e-30), 1);
    bvec2 gone = FindGone(place, hair);
    bool isGone = gone.y;
    if (gone.x == gone.y || IsCutOff(within + hair) == IsCutOff(within - hair))
        discard;                         // another plane cut it before
    if (isGone && isThrough == 0)
        discard;                         // the wall that ends there goes
    if (borderLook.x != 65535 && direction < Directions && IsBetweenDashes(direction))
        discard;
    bool isCovered, isOfLayer, isOfSeen, isOfGone = behind == KeptMark && isClosed != 0 && isGone == dot(normal, outwards) > 0;
    float depth = GetDepthOfRim(isCovered, isOfLayer, isOfSeen);
    if (!isOfLayer)
        discard;
    gl_FragDepth = isOfGone ? Farthest : min(depth + (isCovered ? Covered : 0), Farthest);
    float mark = isOfGone ? GoneFace : direction / (2 * Directions);
    bool isBorder = !isOfGone && direction < Directions; // which is opaque, and may be dashed
    result = vec4(point.colour.rgb, isBorder ? TellBorder(direction, isCovered, isOfSeen, borderLook.z) : 1 - mark);
}
#endif
