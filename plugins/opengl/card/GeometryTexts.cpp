// What lines and triangles become on their way: bands of some width, and the rims of what is cut.

#include "opengl/card/ShaderTexts.h"

namespace QRTInternal {

namespace {

/// Widens a line to a band, and tells where its pattern runs.
const char* const PenText = R"(
layout(lines) in;
layout(triangle_strip, max_vertices = 8) out;

uniform vec4 pen;                        // width in pixels, pattern, its ratio, and whether it runs on
in OnePoint ends[];
out OnePoint point;
flat out vec4 middle;                    // both ends of the line in pixels
flat out vec3 patternStart;              // a pixel, and how much of the line comes before it. Below 0: see GetPlaceOnLine
#if defined(OnFaces) || defined(UnderFaces)
flat out vec2 lineDepths;                // of both ends
flat out mat2x3 lineEyes;                // the places of these, which the band goes beyond
#endif
#ifdef Pieces
flat in vec4 lineStart[];
flat in float before[];
#endif
#ifdef Joined
flat in vec4 last[], next[];
flat out vec4 neighbours;                // the same in pixels

vec2 FindPixel(vec4 place)
{
    return place.w > 0 && place.z + place.w > 0 ? (place.xy / place.w * 0.5 + 0.5) * view.size : vec2(Nowhere);
}
#endif

#ifdef Outline
flat in float rod[];
const vec2 Thin = vec2(2, 2.5);          // so many times as wide as its lines

/// Two wide lines would make a black bar of a thin rod: between these they grow narrower with it, down to half their width. Highlights
/// stay wide, and cover them.
float GetWidth(float w)
{
    bool isOnRod = rod[0] > 0 && pen.x > 1.5 && !IsHighlight(ends[1].colour.rgb);
    return isOnRod ? clamp(2 * rod[0] / GetPixelSize(w) + (1 - Thin.y) * pen.x, 0.5 * pen.x, pen.x) : pen.x;
}

/// Where along the line they do. Its ends lie so far away.
vec2 FindNarrowing(float first, float second)
{
    vec2 bends = (Thin * pen.x * GetPixelSize(1) / (2 * rod[0]) - 1 / first) / (1 / second - 1 / first);
    return first < second ? bends.yx : bends;
}
#else
float GetWidth(float w)
{
    return pen.x;
}
#endif

/// Which part of the line lies in the picture, or so many pixels beside it.
vec2 FindShown(vec2 from, vec2 way, float beside)
{
    way = mix(way, vec2(1e-6), lessThan(abs(way), vec2(1e-6)));
    vec2 low = (-beside - from) / way, high = (view.size + beside - from) / way, begin = min(low, high), end = max(low, high);
    return vec2(max(max(begin.x, begin.y), 0), min(min(end.x, end.y), 1));
}

void main()
{
    vec4 first = gl_in[0].gl_Position, second = gl_in[1].gl_Position;
    vec3 firstEye = ends[0].eye, secondEye = ends[1].eye;
    if (!EndBeforeEye(first, firstEye, second, secondEye) || min(first.w, second.w) <= 0)
        return;                          // outlines that don't show may end behind it, too
#ifdef Cut
    if (max(FindRoomBeforeCut(firstEye, GetPixelSize(first.w)), FindRoomBeforeCut(secondEye, GetPixelSize(second.w))) < 0)
        return;
#endif

    vec2 from = (first.xy / first.w * 0.5 + 0.5) * view.size, to = (second.xy / second.w * 0.5 + 0.5) * view.size;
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
        begin = vec3(start.w > 0 && start.z + start.w > 0 ? (start.xy / start.w * 0.5 + 0.5) * view.size : vec2(0), -1);
#endif
    bool isShort = ends[0].colour.a < 1 && size < 5 * pen.x;       // of a curve: one would see where its round ends overlap
    vec2 over = along * pen.x * (pen.y == 65535 ? 0.5 : 0.06), overStart = isShort ? vec2(0) : over; // bands close up
#ifdef Joined
    neighbours = vec4(FindPixel(last[0]), FindPixel(next[0]));
    if (neighbours.x > Nowhere)          // it leaves out what that has drawn
        overStart = over;
#endif
    if (isShort)
        over = vec2(0);
    // Hardly any depth parts lines in one place, see LineDepths: corners have exactly that of the line, also where they are rounded or
    // lie beyond its end. The right ones come first, or software renderers lose some of it along the line.
    vec2 depths = vec2(first.z / first.w, second.z / second.w);
    float rise = (depths.y - depths.x) / max(size, 0.5 * pen.x);
    // Where the picture's border cuts off a long band, software renderers lose more of it than highlights come nearer: only short
    // stretches go over that
    float beside = pen.x + 2;
    vec2 shown = FindShown(from, to - from, beside), within = FindShown(from, to - from, -beside);
    if (shown.x > shown.y)
        return;
    within = within.x < within.y ? within : shown;
#ifdef Outline
    const float Rounding = 0.01;
    vec2 seen = 1 / mix(vec2(1 / first.w), vec2(1 / second.w), shown);
    if (abs(GetWidth(seen.x) - GetWidth(seen.y)) > Rounding)
        within = clamp(FindNarrowing(first.w, second.w), shown.x, shown.y);
#endif
    float parts[4] = float[4](shown.x, within.x, within.y, shown.y);
    for (int corner = 0; corner < 8; ++corner) {
        float part = parts[corner / 2];
        if (corner / 2 % 3 != 0 && (part == shown.x || part == shown.y))
            continue;
        vec2 shares = vec2(1 - part, part), nearness = shares / vec2(first.w, second.w);
        float w = 1 / (nearness.x + nearness.y), inSpace = nearness.y * w;
        vec2 place = from * shares.x + to * shares.y, across = GetSideOfLine(along, GetWidth(w));
        vec2 ahead = vec2(across.y, -across.x) / dot(across, vec2(-along.y, along.x));
        vec2 onLine = RoundAsCard(part == 0 ? from - overStart : part == 1 ? to + over : place);
        vec2 pixel = onLine + ((corner & 1) == 0 ? -across : across);
        gl_Position = vec4(pixel / view.size * 2 - 1, dot(depths, shares) + rise * dot(onLine - place, ahead), 1) * w;
        point.eye = mix(firstEye, secondEye, inSpace);
#ifdef Tinted
        point.colour = mix(ends[0].colour, ends[1].colour, inSpace);
#else
        point.colour = ends[1].colour;
#endif
        middle = vec4(from, to);
        patternStart = begin;
#if defined(OnFaces) || defined(UnderFaces)
        lineDepths = depths * 0.5 + 0.5;
        lineEyes = mat2x3(firstEye, secondEye);
#endif
#ifdef TellsBody
        point.body = ends[0].body;
#endif
#ifdef FollowsSkin
        point.toSkin = mix(ends[0].toSkin, ends[1].toSkin, inSpace);
#endif
#ifdef LiesAside
        point.aside = mix(ends[0].aside, ends[1].aside, inSpace);
#endif
#ifdef FaceDepths
        point.wall = ends[0].wall;
        point.outwards = ends[0].outwards;
        point.rim = ends[0].rim;
        point.isEdge = ends[0].isEdge;
#endif
        EmitVertex();
    }
}
)";

/// Of thin rods many lie well before all faces. They are drawn by themselves: none of their pixels asks what hides it.
const char* const SortedLineText = R"(
layout(lines) in;
layout(line_strip, max_vertices = 2) out;

uniform sampler2D nearest;               // of all depths in each cell of the picture, see NearestDepths
in OnePoint ends[];
out OnePoint point;

vec3 FindPlace(int end)                  // in cells, and the depth from which on faces don't hide it
{
    const float Apart = 6;               // pixels, more than IsUnderFace asks for
    vec4 place = gl_in[end].gl_Position;
    float pixel = view.projection[2][3] == 0 ? view.pixelDepth : abs(view.projection[3][2] / view.projection[0][0]) / view.size.x / place.w;
    vec2 seen = (place.xy / place.w * 0.5 + 0.5) * view.size + view.origin;
    return vec3(seen / CellSize, place.z / place.w * 0.5 + 0.5 + Apart * pixel);
}

bool IsBeforeAll()                       // cell by cell
{
    const float Beyond = 0.04;           // cells, which know what lies two pixels beside them: lines may miss their pixels by one
    const float Farthest = 1000;         // numbers are too rough there
    if (min(gl_in[0].gl_Position.w, gl_in[1].gl_Position.w) <= 0)
        return false;
    vec3 from = FindPlace(0), to = FindPlace(1), way = to - from;
    if (any(greaterThan(max(abs(from.xy), abs(to.xy)), vec2(Farthest))))
        return false;
    way.xy = mix(way.xy, vec2(1e-6), lessThan(abs(way.xy), vec2(1e-6)));
    vec2 cells = vec2(textureSize(nearest, 0)), low = (-Beyond - from.xy) / way.xy, high = (cells + Beyond - from.xy) / way.xy;
    vec2 begin = min(low, high), end = max(low, high);
    float beyond = Beyond / length(way.xy), at = max(max(begin.x, begin.y), -beyond), last = min(min(end.x, end.y), 1 + beyond);
    bool isBefore = true;
    do {
        vec2 cell = clamp(floor(from.xy + at * way.xy), vec2(0), cells - 1);
        vec2 borders = (cell + step(vec2(0), way.xy) - from.xy) / way.xy;
        float next = min(max(min(borders.x, borders.y), at) + beyond, last);
        isBefore = from.z + max(at * way.z, next * way.z) < texelFetch(nearest, ivec2(cell), 0).r;
        at = next;
    } while (at < last && isBefore);
    return isBefore;
}

void main()
{
#ifdef UnderFaces
    bool isWanted = !IsBeforeAll();
#else
    bool isWanted = IsBeforeAll();
#endif
    if (!isWanted)
        return;
    for (int end = 0; end < 2; ++end) {
        gl_Position = gl_in[end].gl_Position;
        point.eye = ends[end].eye;
        point.colour = ends[end].colour;
        EmitVertex();
    }
}
)";

/// The rims of closed bodies where planes cut them: triangles become lines.
const char* const RimText = R"(
layout(triangles) in;
layout(line_strip, max_vertices = RimEnds) out;

uniform samplerBuffer cuts;
uniform int firstRim;                    // of the triangle
uniform int areOnFaces;                  // else lines are all that shows
uniform float isClosed;
in OnePoint ends[];
flat in uint cutOrder[];
flat in float turn[];
out OnePoint point;
flat out vec3 outwards;
flat out uint rimOrder;
flat out float direction;
flat out float behind;                   // … what shows in the same place, see LineDepths
flat out int isSteep;                    // the wall, so that the plane doesn't just touch it
flat out int isThrough;                  // it goes on behind the plane
flat out vec4 range;                     // the middle of the line, and half its length less a hair

/// What lies in the plane needs no border, and its edges show whether it is still there: see CapPainter.
void MarkFace()
{
    direction = KeptFace * 2 * Directions;
    behind = KeptMark;                   // unless the cut takes its body there
    isThrough = 1;
    range = vec4(0, 0, 0, 1e38);
    for (int corner = 3; corner >= 0; --corner) { // as the walls beside it run
        point.eye = ends[corner % 3].eye;
        point.colour = vec4(ends[0].body, 1);
#ifdef Textured
        point.coordinates = vec3(0, 0, 1);
#endif
        gl_Position = view.projection * vec4(point.eye, 1);
        EmitVertex();
    }
    EndPrimitive();
}

/// Of the surface, along the sight: 0 where it is flat, below 0 in holes.
float GetBend(vec3 sight)
{
    const float Flat = 0.02;
    vec3 first = normalize(ends[0].normal), turns[2] = vec3[2](normalize(ends[1].normal) - first, normalize(ends[2].normal) - first);
    vec3 sides[2] = vec3[2](ends[1].eye - ends[0].eye, ends[2].eye - ends[0].eye);
    if (max(length(turns[0]), length(turns[1])) <= Flat)
        return 0.0;
    vec2 seen = vec2(dot(sight, sides[0]), dot(sight, sides[1]));
    float across = dot(sides[0], sides[1]);
    vec2 parts = vec2(seen.x * dot(sides[1], sides[1]) - seen.y * across, seen.y * dot(sides[0], sides[0]) - seen.x * across);
    vec3 ahead = parts.x * sides[0] + parts.y * sides[1];
    return dot(parts.x * turns[0] + parts.y * turns[1], ahead) / max(dot(ahead, ahead), 1e-37);
}

/// Of what moves aside in the plane of the cut, whose face would hide it else.
float GetDepthInPlane(vec2 aside, vec3 sight)
{
    const float Most = 12;               // as wide
    float facing = dot(outwards, sight), nearer = facing == 0 ? 0 : dot(outwards.xy, aside) / facing;
    vec4 place = view.projection * vec4(point.eye - clamp(nearer, 0, Most * length(aside)) * sight, 1);
    return place.z / place.w;
}

/// A line lacks its last pixel. That of a long one is drawn all the same: what follows may lie beside it, as at the end of a shaft.
vec4 ReachLastPixel(vec4 from, vec4 to)
{
    const float Long = 2, Beyond = 0.01;
    vec3 last = to.xyz / to.w, way = last - from.xyz / from.w;
    vec2 end = (last.xy * 0.5 + 0.5) * view.size, pixels = way.xy * 0.5 * view.size;
    int along = abs(pixels.x) > abs(pixels.y) ? 0 : 1;
    if (min(from.w, to.w) <= 0 || abs(pixels[along]) < Long)
        return to;
    float rest = (pixels[along] > 0 ? ceil(end[along]) + Beyond : floor(end[along]) - Beyond) - end[along];
    return vec4((last + way * (rest / pixels[along])) * to.w, to.w);
}

/// Where a line is the outline too both fall together: that lies half a pixel beside it. `away`: from the surface.
void MoveToOutline(float bend, vec3 away, vec3 sight)
{
    const float Together = 1;            // within so many pixels they do, and part over the next one
    const float Thin = 0.75;             // of wires with such a radius one would see dashes of the face between both
    vec2 side = away.xy * -sight.z + sight.xy * away.z;
    float slant = dot(away, sight), pixels = abs(view.projection[0][0]) * view.size.x * 0.5 / gl_Position.w;
    bool isWire = areOnFaces != 0 && pixels < Thin * abs(bend);
    float share = 1 + Together - slant * slant * pixels / (2 * abs(bend));
    if (share <= 0 || isWire || side == vec2(0))
        return;
    // Into the next row or column, as outlines go: a hair farther, and the pixel between it and the cut face shows neither
    const float Step = 0.98;
    vec2 way = abs(side.x) > abs(side.y) ? vec2(sign(side.x), 0) : vec2(0, sign(side.y));
    vec2 aside = Step * min(share, 1) * way / view.size * gl_Position.w;
    gl_Position.xy += aside;
    gl_Position.z = GetDepthInPlane(aside / vec2(view.projection[0][0], view.projection[1][1]), sight) * gl_Position.w;
}

/// Lines of the triangle come nearer as others do; on faces only those that are highlighted.
float GetStepOfLine()
{
    float precedence = GetPrecedence(ends[0].colour.rgb);
    return areOnFaces != 0 && precedence < HighlightPrecedence ? 0 : precedence;
}

/// Where a plane crosses the triangle, whose corners lie so high above it. Each line begins where the triangle is left, and there its
/// neighbour's ends: pixels lie in one of them.
void DrawLine(vec3 heights, float hair, vec3 normal, vec3 lie, vec3 sight)
{
    bvec3 stay = lessThan(heights, vec3(-hair));
    isThrough = int(any(greaterThan(heights, vec3(hair))));
    bool isBehind = dot(outwards, sight) > 0; // the body, which covers half of a border in its true place
    float highest = max(heights.x, max(heights.y, heights.z)), lowest = min(heights.x, min(heights.y, heights.z));
    const float Rounding = 0.01;         // of corners that are meant to lie in the plane, in parts of the triangle
    bool isCrossed = min(highest, -lowest) > Rounding * (highest - lowest);
    float bend = isCrossed || isBehind || areOnFaces == 0 ? GetBend(sight) : 0;
    isSteep = int(abs(dot(normalize(lie), outwards)) < 0.75);
    const float Edgeways = 0.02;         // no pixel of the cut face tells its border from the end of a wall
    bool isCut = isThrough != 0 || (isSteep != 0 && dot(outwards, sight) > -Edgeways);
    behind = areOnFaces == 0 || isCut ? 0 : EndingWall;
    float nearer = GetStepOfLine();      // nobody asks what hides these lines: only highlighted ones come over labels, to cover others
    float overLabels = nearer < HighlightPrecedence ? 0 : GetStepOverLabels(nearer);
    vec4 start = vec4(0);
    vec3 begin = vec3(0);
    int first = stay[0] && !stay[1] ? 0 : stay[1] && !stay[2] ? 1 : 2;
    for (int corner = first; corner < first + 3; ++corner) {
        int i = corner % 3, next = (i + 1) % 3;
        if (stay[i] == stay[next])
            continue;
        int from = stay[i] ? i : next, to = stay[i] ? next : i; // neighbours meet in the same point
        float part = abs(heights[to]) <= hair ? 1 : clamp(heights[from] / (heights[from] - heights[to]), 0, 1);
        point.eye = mix(ends[from].eye, ends[to].eye, part);
        if (corner == first)
            begin = point.eye;
        range = vec4((begin + point.eye) / 2, max(distance(begin, point.eye) / 2 - 5 * hair, 0));
        point.normal = normal;
        point.colour = ends[from].colour;
#ifdef Textured
        point.coordinates = mix(ends[from].coordinates, ends[to].coordinates, part);
#endif
        direction = GetDirection(point.eye, cross(outwards, lie));
        gl_Position = view.projection * vec4(point.eye, 1);
        if (bend != 0)
            MoveToOutline(bend, normalize(mix(ends[from].normal, ends[to].normal, part)) * sign(bend), sight);
        gl_Position.z -= nearer * GetHair(gl_Position.w) + overLabels;
        if (corner == first)
            start = gl_Position;
        else if (isThrough != 0 || areOnFaces == 0)
            gl_Position = ReachLastPixel(start, gl_Position);
        EmitVertex();
    }
    EndPrimitive();
}

vec3 Measure(vec4 plane)                 // how high the corners lie above it
{
    return vec3(dot(plane, vec4(ends[0].eye, 1)), dot(plane, vec4(ends[1].eye, 1)), dot(plane, vec4(ends[2].eye, 1)));
}

bool IsBeyond(vec3 heights, float reach)
{
    return all(greaterThan(heights, vec3(reach))) || all(lessThan(heights, vec3(-reach)));
}

/// The next plane whose faces may cut the triangle; then there may be none. Software renderers go through all the text in a loop as
/// often as any triangle of a group needs it: so the long one below has only planes that matter.
int FindRim(int rim, float hair)
{
    bool isThere = false;
    while (!isThere && ++rim < view.capRimCount)
        isThere = !IsBeyond(Measure(texelFetch(cuts, GetFirstRim() + 2 * rim)), hair) &&
                  !IsBeyond(Measure(texelFetch(cuts, GetFirstRim() + 2 * rim + 1)), 1.0);
    return rim;
}

/// A round cut takes all of the triangle, or none.
bool IsFarFromRoundCut()
{
    vec3 middle = (ends[0].eye + ends[1].eye + ends[2].eye) / 3;
    float off = length(cross(middle - view.roundCutPlace, view.roundCutAxis));
    float reach = max(distance(middle, ends[0].eye), max(distance(middle, ends[1].eye), distance(middle, ends[2].eye)));
    return off - reach > view.roundCutOuter || (off + reach < view.roundCutInner && view.roundCutNode < 0);
}

void main()
{
    if (IsFarFromRoundCut())
        return;
    vec3 normal = ends[0].normal, lie = cross(ends[1].eye - ends[0].eye, ends[2].eye - ends[0].eye);
    if (turn[0] != 0)
        normal = lie * turn[0];
    vec3 sight = GetSight(ends[0].eye);
    float hair = 4e-6 * length(ends[0].eye);
    int rim = -1;
    for (int i = 0; i <= firstRim; ++i)
        rim = FindRim(rim, hair);
    for (int i = 0; i < RimsAtOnce && rim < view.capRimCount; ++i) {
        vec4 plane = texelFetch(cuts, GetFirstRim() + 2 * rim);
        vec3 heights = Measure(plane);
        rim = FindRim(rim, hair);
        if (all(greaterThanEqual(heights, vec3(-hair)))) { // cuts may keep that side, and what only touches the plane ends there
            plane = -plane;
            heights = -heights;
        }
        outwards = plane.xyz;
        rimOrder = cutOrder[0];
        point.normal = normal;
        point.colour = ends[0].colour;
        if (all(lessThanEqual(abs(heights), vec3(hair))))
            MarkFace();
        bvec3 stay = lessThan(heights, vec3(-hair));
        if (any(stay) && !all(stay))
            DrawLine(heights, hair, normal, lie, sight);
    }
}
)";

} // namespace

// Puts the source together from up to three pieces: the common start for this kind, the room
// functions where needed, and one of the three texts above. Those texts use names they don't
// declare themselves, such as OnePoint, view, GetPixelSize or RimEnds, and GLSL wants names
// declared before use, so the start has to come first. The chosen text also fixes what may be
// drawn with the program: PenText and SortedLineText take lines, RimText takes triangles, and
// OpenGL rejects draw calls with other primitives. A kind that matches none of the three gives an
// empty string, without even the common start.
std::string GetGeometryShader(std::uint32_t kind)
{
    // The order decides when several bits are set: Pen wins over Rims, and Rims over SortedLine,
    // so a kind with Pen and all bits of SortedLine still widens its lines to bands. SortedLine is
    // compared with the whole mask, since a kind that shares just some of its bits must not match;
    // the brackets are needed because == binds tighter than &. Only PenText calls
    // FindRoomBeforeCut, and only under Cut, so the room text goes in before it for that pair
    // alone: Pen with Cut gives start, room, PenText, while Rims with Cut gives start and RimText.
    return kind & ProgramKind::Pen    ? GetShaderStart(kind) + (kind & ProgramKind::Cut ? GetRoomText() : "") + PenText
           : kind & ProgramKind::Rims ? GetShaderStart(kind) + RimText
           : (kind & ProgramKind::SortedLine) == ProgramKind::SortedLine ? GetShaderStart(kind) + SortedLineText
                                                                         : std::string();
}

} // namespace QRTInternal
