// What lines and triangles become on their way: bands of some width, and the rims of what is cut.

#include "opengl/card/ShaderTexts.h"

namespace QRTInternal {

namespace {

/// Widens a line to a band, and tells where its pattern runs.
const char* const PenText = R"(
layout(lines) in;
layout(triangle_strip, max_vertices = 4) out;

uniform vec4 pen;                        // width in pixels, pattern, its ratio, and whether it runs on
in OnePoint ends[];
out OnePoint point;
flat out vec4 middle;                    // both ends of the line in pixels
flat out vec3 patternStart;              // a pixel, and how much of the line comes before it. Below 0: see GetPlaceOnLine
#ifdef Pieces
flat in vec4 lineStart[];
flat in float before[];
#endif
#ifdef Joined
flat in vec4 last[], next[];
flat out vec4 neighbours;                // the same in pixels

vec2 FindPixel(vec4 place)
{
    return place.w > 0 && place.z + place.w > 0 ? (place.xy / place.w * 0.5 + 0.5) * target.xy : vec2(Nowhere);
}
#endif

void main()
{
    vec4 first = gl_in[0].gl_Position, second = gl_in[1].gl_Position;
    vec3 firstEye = ends[0].eye, secondEye = ends[1].eye;
    if (!EndBeforeEye(first, firstEye, second, secondEye))
        return;

    vec2 from = (first.xy / first.w * 0.5 + 0.5) * target.xy, to = (second.xy / second.w * 0.5 + 0.5) * target.xy;
    vec2 along = to - from;
    float size = length(along);
    along = size > 0 ? along / size : vec2(1, 0);
    vec3 begin = vec3(from, 0);
#ifdef Pieces
    const float Bits = 16;               // of a pattern
    vec4 start = lineStart[0];           // behind the eye the edge of the window serves all stretches
    if (before[0] >= 0)
        begin.z = before[0];
    else if (size <= Bits * pen.z)
        begin = vec3(start.w > 0 && start.z + start.w > 0 ? (start.xy / start.w * 0.5 + 0.5) * target.xy : vec2(0), -1);
#endif
    vec2 across = vec2(-along.y, along.x) * pen.x * 0.5;
    bool isShort = ends[0].colour.a < 1 && size < 5 * pen.x;       // of a curve: one would see where its round ends overlap
    vec2 over = along * pen.x * (pen.y == 65535 ? 0.5 : 0.06), overStart = isShort ? vec2(0) : over; // bands close up
#ifdef Joined
    neighbours = vec4(FindPixel(last[0]), FindPixel(next[0]));
    if (neighbours.x > Nowhere)          // it leaves out what that has drawn
        overStart = over;
#endif
    if (isShort)
        over = vec2(0);
    for (int corner = 0; corner < 4; ++corner) {
        bool atStart = corner < 2;
        vec4 end = atStart ? first : second;
        vec2 pixel = (atStart ? from - overStart : to + over) + ((corner & 1) == 0 ? across : -across);
        gl_Position = vec4((pixel / target.xy * 2 - 1) * end.w, end.zw);
        point.eye = atStart ? firstEye : secondEye;
        point.colour = ends[atStart ? 0 : 1].colour;
        middle = vec4(from, to);
        patternStart = begin;
#ifdef FaceDepths
        point.wall = ends[0].wall;
        point.outwards = ends[0].outwards;
#endif
        EmitVertex();
    }
}
)";

/// The rims of closed bodies where planes cut them: triangles become lines.
const char* const RimText = R"(
layout(triangles) in;
layout(line_strip, max_vertices = RimEnds) out;

uniform samplerBuffer cuts;
uniform int firstRim;
in OnePoint ends[];
flat in uint cutOrder[];
out OnePoint point;
flat out vec3 outwards;
flat out uint rimOrder;
flat out float direction;

void main()
{
    vec3 middle = (ends[0].eye + ends[1].eye + ends[2].eye) / 3;
    float off = length(cross(middle - roundPlace.xyz, roundAxis.xyz));
    float reach = max(distance(middle, ends[0].eye), max(distance(middle, ends[1].eye), distance(middle, ends[2].eye)));
    if (off - reach > roundRange.y || (off + reach < roundRange.x && roundRange.z < 0))
        return;                          // all of it goes, or stays
    vec3 normal = ends[0].normal;        // none: how the triangle turns tells outside
    if (all(lessThanEqual(abs(normal), vec3(2 * NoNormal))))
        normal = cross(ends[1].eye - ends[0].eye, ends[2].eye - ends[0].eye) * sign(normal.z);
    const float Edgewise = 0.1, Flat = 0.02;
    vec3 sight = projection[2][3] == 0 ? vec3(0, 0, -1) : ends[0].eye;
    vec3 turn1 = ends[1].normal - ends[0].normal, turn2 = ends[2].normal - ends[0].normal;
    bool isRound = max(length(turn1), length(turn2)) > Flat * length(normal);
    float bend = sign(dot(turn1, ends[1].eye - ends[0].eye) + dot(turn2, ends[2].eye - ends[0].eye)); // below 0 in holes
    int end = min(firstRim + RimsAtOnce, int(closing.y));
    for (int rim = firstRim; rim < end; ++rim) {
        vec4 plane = texelFetch(cuts, 2 * int(counts.z) + int(closing.x) + rim);
        vec3 heights = vec3(dot(plane, vec4(ends[0].eye, 1)), dot(plane, vec4(ends[1].eye, 1)), dot(plane, vec4(ends[2].eye, 1)));
        float hair = 4e-6 * length(ends[0].eye);
        bvec3 stay = lessThan(heights, vec3(-hair));
        if (all(stay) || !any(stay))
            continue;
        for (int i = 0; i < 3; ++i) {
            int next = (i + 1) % 3;
            if (stay[i] == stay[next])
                continue;
            int from = stay[i] ? i : next, to = stay[i] ? next : i; // neighbours meet in the same point
            float part = clamp(heights[from] / (heights[from] - heights[to]), 0, 1);
            point.eye = mix(ends[from].eye, ends[to].eye, part);
            point.normal = normal;
            point.colour = ends[from].colour;
            outwards = plane.xyz;
            direction = GetDirection(point.eye, cross(outwards, cross(ends[1].eye - ends[0].eye, ends[2].eye - ends[0].eye)));
            rimOrder = cutOrder[0];
            gl_Position = projection * vec4(point.eye, 1);
            if (isRound) {               // where it is the outline too, they fall together: that lies half a pixel beside it
                vec3 away = mix(ends[from].normal, ends[to].normal, part) * bend;
                vec2 side = away.xy * -sight.z + sight.xy * away.z;
                if (abs(dot(normalize(away), normalize(sight))) < Edgewise && side != vec2(0))
                    gl_Position.xy += normalize(side) / target.xy * gl_Position.w;
            }
            EmitVertex();
        }
        EndPrimitive();
    }
}
)";

} // namespace

std::string GetGeometryShader(std::uint32_t kind)
{
    return kind & ProgramKind::Pen    ? GetShaderStart(kind) + PenText
           : kind & ProgramKind::Rims ? GetShaderStart(kind) + RimText
                                      : std::string();
}

} // namespace QRTInternal
