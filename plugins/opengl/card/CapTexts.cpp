// How one finds out what shows where cuts end solids, pixel by pixel.

#include "opengl/card/CapTexts.h"

namespace QRTInternal {

// Vertex numbers 0, 1 and 2 give the corners (-1, -1), (3, -1) and (-1, 3), so no vertex data is
// needed. Since w is 1 at each, from and way change evenly over the picture. Only the front is
// taken back to eye space, as a view without a back would give a w of 0 there. In perspective the
// eye is the origin, so the point on the front is also its own direction. The length of way does
// not matter, since Cap divides by it again, but its sign does.
const char* const CapTexts::View = R"(
flat out mat4 toEye;
out vec3 from, way;                      // from the front of the view into it, which may have no back

void main()                              // one triangle that covers the view
{
    gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4 - 1, 0, 1);
    toEye = inverse(view.projection);
    vec4 near = toEye * vec4(gl_Position.xy, -1, 1);
    from = near.xyz / near.w;
    way = view.projection[2][3] == 0 ? (toEye * vec4(0, 0, 1, 0)).xyz : from;
}
)";

// The corners are in eye space already, so only the projection is applied. They are read from
// where EdgeEnds would find its edges, which works because a cap has none. The fourth value is the
// number of the plane, passed flat so that it stays whole. Planes adds it to twice the count of
// cut nodes: with 3 nodes, number 2 reads texel 8.
const char* const CapTexts::Corners = R"(
uniform samplerBuffer cuts;
flat out float number;

void main()
{
    vec4 place = texelFetch(cuts, GetFirstEdge() + gl_VertexID); // a cap has no edges
    gl_Position = view.projection * vec4(place.xyz, 1);
    number = place.w;
}
)";

/// The farthest ones that lie before those of the layer behind; more than a hair, since two may cover the pixel where they meet.
const char* const CapTexts::Planes = R"(
uniform int isFarthest;
flat in float number;
out float result;

void main()
{
    const float Hair = 1e-4;
    vec4 plane = texelFetch(cuts, 2 * view.cutNodeCount + int(number));
    vec3 place = FindOnPlane(plane, gl_FragCoord.xy);
    if (isFarthest == 0) {
        vec4 behind = GetCapPlane(ivec2(gl_FragCoord.xy));
        vec3 there = FindOnPlane(behind, gl_FragCoord.xy);
        float apart = min(abs(dot(behind, vec4(place, 1))), abs(dot(plane, vec4(there, 1))));
        if (behind == vec4(0) || place.z <= there.z || apart < Hair * length(place))
            discard;
    }
    vec4 seen = view.projection * vec4(place, 1);
    gl_FragDepth = 0.5 - 0.5 * seen.z / seen.w;
    result = number;
}
)";

// A positive count settles it at once. A sum of (0, 0) means that nothing is there, and tops is
// not asked. What remains, such as (0, 3) or a count below none, is undecided by the sums, and the
// depth on top decides. The pixel is clamped because IsInCrack also asks for neighbours beyond the
// border, where a fetch would have no defined result.
const char* const CapTexts::Sums = R"(
uniform sampler2DArray sums;
uniform sampler2D tops;                  // the depth of what is on top: below a half where it holds the point

bool IsHeld(ivec2 pixel)                 // by some solid. Others may count below none there
{
    pixel = clamp(pixel, ivec2(0), textureSize(sums, 0).xy - 1);
    vec2 sum = texelFetch(sums, ivec3(pixel, 0), 0).xy;
    return sum.x > 0 || (sum != vec2(0) && texelFetch(tops, pixel, 0).r < 0.5);
}
)";

// The plane is met at from + way * part: with plane (0, 0, 1, 5) and both from and way (0, 0, -1),
// part is 4 and the place has z = -5. The derivatives have to come before the first discard, since
// they are undefined once neighbouring pixels take different paths. A crack, not held itself but
// with eight held neighbours, borrows the colour to its right, while its plane and depth remain
// those of its own pixel. Where both values of gone agree, the plane parts nothing. The slope is
// the larger change of depth towards the next pixel, right or up.
const char* const CapTexts::Cap = R"(
uniform sampler2D colours;
uniform vec2 stepBack;                   // as surfaces do, so that lines win
uniform int stepsLater;                  // surfaces do
uniform float leastOpacity;              // no less is wanted
uniform int isGlass;                     // through which caps are seen from within, too
in vec3 from, way;
layout(location = 0) out vec4 result;
layout(location = 1) out vec4 later;     // see StepsLater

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
    vec2 slope = abs(vec2(GetDepth(plane, nextFrom, nextWay), GetDepth(plane, upperFrom, upperWay)) - depth);
    float rise = max(slope.x, slope.y), before = RoundingOfCuts + rise * RiseOfCuts;
    depth += min(stepBack.x * rise + stepBack.y * FinestDepth, view.maxFaceOffset);
    if (stepsLater != 0)                 // it covers the walls that end in it, which may reach a hair farther
        before += depth - GetDepth(place + way * (HairOfCuts * length(place) / dot(plane.xyz, way)));
    gl_FragDepth = clamp(depth - before, 0, 1);
    later = vec4(before, PackNormal(plane.xyz), gl_FragDepth, 1);
}
)";

/// Where solids are too many for their sums. Each cut asks, and hardly any needs the text below.
const char* const CapTexts::Crowds = R"(
uniform int orFolded;                    // … or some count below none

void main()
{
    vec2 sum = texelFetch(sums, ivec3(gl_FragCoord.xy, 0), 0).xy;
    if (sum.x <= MostSolids && (orFolded == 0 || sum.x > 0 || sum == vec2(0)))
        discard;
}
)";

/// Of them those that were counted by a part of their order; see OrderBits.
const char* const CapTexts::Order = R"(
uniform int counted;
uniform int areMany;                     // only where they still are
out vec2 lowest;                         // what becomes known: the order without its last bits, and these

int GetCount(int part)
{
    float both = texelFetch(sums, ivec3(gl_FragCoord.xy, part % 8 / 4), 0)[part % 4], later = round(both / CrowdCounts);
    return int(part < 8 ? both - later * CrowdCounts : later);
}

void main()
{
    int part = 0, count = GetCount(0);
    while (count <= 0 && part < 15)
        count = GetCount(++part);
    if (areMany != 0 && count <= MostSolids)
        discard;
    int order = part << counted;
    lowest = vec2(order >> CutOrderBits, order & ((1 << CutOrderBits) - 1));
}
)";

// Both outputs are written, because one that is left out would have an undefined value wherever a
// picture is bound to it. The depth stays that of the shape drawn. A pair of zeros is also what
// IsHeld takes for empty and what Crowds discards.
const char* const CapTexts::Nothing = R"(
layout(location = 0) out vec4 result;
layout(location = 1) out vec4 higherPowers;

void main()
{
    result = higherPowers = vec4(0);
}
)";

// Each edge takes four texels: two ends, then its two planes. Vertex 5 belongs to edge 2, so its
// end is texel 9 after the first edge and its planes are 10 and 11. The planes must be set before
// FindEnd is called, which reads them for the direction outwards. That shift is half a pixel, as a
// pixel is 2 / size wide after the division by w, and the factor seen.w outlasts this division.
// The point in eye stays unshifted, so Edges tests the true edge. Both ends are worked out at each
// vertex because ends is flat.
const char* const CapTexts::EdgeEnds = R"(
uniform samplerBuffer cuts;
out vec3 eye;
flat out vec4 first, second;             // the planes
flat out vec4 ends;                      // in pixels

vec4 FindEnd(int end)
{
    vec4 place = vec4(texelFetch(cuts, end).xyz, 1), seen = view.projection * place;
    if (texelFetch(cuts, end).w > 0) {   // beside a round cut, which would cover half of it
        vec3 sight = view.projection[2][3] == 0 ? vec3(0, 0, -1) : place.xyz, outwards = first.xyz + second.xyz;
        seen.xy += normalize(outwards.xy * -sight.z + sight.xy * outwards.z) / view.size * seen.w;
    }
    return seen;
}

void main()
{
    int edge = GetFirstEdge() + gl_VertexID / 2 * 4;
    eye = texelFetch(cuts, edge + gl_VertexID % 2).xyz;
    first = texelFetch(cuts, edge + 2);
    second = texelFetch(cuts, edge + 3);
    vec4 from = FindEnd(edge), to = FindEnd(edge + 1);
    ends = (vec4(from.xy / from.w, to.xy / to.w) * 0.5 + 0.5) * view.size.xyxy + view.origin.xyxy;
    gl_Position = gl_VertexID % 2 == 0 ? from : to;
}
)";

// No colour is written here, so all that counts is which pixels of an edge survive to leave their
// depth, which EdgeLines looks up. A plane faces the eye if the eye, at the origin, lies on its
// positive side, which is the sign of w; in a parallel view it is that of z. Smooth is the cosine
// of about 11 degrees. Flatter edges are dropped only if both faces are seen from the same side;
// where one turns away the edge is an outline and stays. With exactly two parts gone, none is
// dropped for being flat.
const char* const CapTexts::Edges = R"(
in vec3 eye;
flat in vec4 first, second;

bool Faces(vec4 plane)
{
    return (view.projection[2][3] == 0 ? plane.z : plane.w) > 0;
}

void main()
{
    bvec4 gone = FindGone(eye, first, second);
    if (!IsBent(gone))
        discard;
    // The sides of a round cut meet in a flat angle, and only its outline shows.
    const float Smooth = 0.98;
    bool isAlong = gone.x != gone.w;     // the part that differs from the others lies on the same side of both
    float turn = dot(first.xyz, second.xyz);
    if (CountGone(gone) != 2 && abs(turn) > Smooth && isAlong == (turn > 0) && Faces(first) == (Faces(second) == isAlong))
        discard;
}
)";

/// As wide and dashed as the border of the solid on top. What that is the pixel in the middle of the line tells.
const char* const CapTexts::EdgeLines = R"(
uniform sampler2D colours, edgeDepths;
uniform int areOnFaces;
flat in vec4 ends;
out vec4 result;                         // as that of rims

void main()
{
    vec2 way = ends.zw - ends.xy, middle = gl_FragCoord.xy;
    int along = abs(way.x) > abs(way.y) ? 0 : 1, across = 1 - along;
    middle[across] = ends[across] + way[across] * (middle[along] - ends[along]) / way[along];
    ivec2 pixel = ivec2(floor(middle)), aside = ivec2(along, across);
    float depth = texelFetch(edgeDepths, pixel, 0).r;
    if (depth == 1) {                    // it is rounded
        pixel += fract(middle[across]) < 0.5 ? -aside : aside;
        depth = texelFetch(edgeDepths, pixel, 0).r;
    }
    vec4 colour = texelFetch(colours, pixel, 0);
    float width = colour.a * MostLineWidth;
    if (depth == 1 || width == 0 || !IsHeld(pixel))
        discard;
    if (pixel != ivec2(gl_FragCoord.xy) && abs(gl_FragCoord[across] - middle[across]) > width * 0.5)
        discard;
    gl_FragDepth = depth + (areOnFaces != 0 ? EdgeOfCut : 0);
    result = vec4(colour.rgb, TellBorder(GetDirection(way), false, false, width));
}
)";

// The alpha of a line is no opacity but a code for its border, so it is fetched unfiltered and the
// result gets 1 instead. With widths at 0 all lines pass, at 2 only wide ones, otherwise only the
// others. A dash of 4 draws places from 0 to 4, skips 4 to 8 and draws again from 8. Rounding down
// keeps this rhythm below zero, where cutting off the fraction would join two dashes into one. The
// test for 0 comes first, so that nothing is divided by it.
const char* const CapTexts::Lines = R"(
out vec4 result;
uniform sampler2D lines, depths;
uniform int dash;                        // in pixels; 0: the line is full
uniform int areOnFaces;                  // under the edges there
uniform int widths;                      // numbers of CapPainter::Widths

void main()
{
    const float OfOthers = 0.07;         // as much nearer as other lines come, to cover the edges of the same solid
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    float depth = texelFetch(depths, pixel, 0).r;
    vec4 line = texelFetch(lines, pixel, 0);
    if (depth == 1 || line.a < 0.4)      // a mark
        discard;
    int border = ReadBorder(line.a);
    if (widths != 0 && ((border & WideBorder) != 0) != (widths == 2))
        discard;
    float place = GetPlaceAlong(float(border / BorderKinds), gl_FragCoord.xy);
    if (dash != 0 && (int(floor(place / dash)) & 1) != 0)
        discard;
    gl_FragDepth = clamp(depth + (areOnFaces != 0 ? FinestDepth / 2 : -OfOthers * view.lineOffset), 0, 1);
    result = vec4(line.rgb, 1);
}
)";

} // namespace QRTInternal
