// What lines and triangles become on their way: bands of some width, and the rims of what is cut.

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
const vec2 Thin = vec2(3, 3.5);          // so many times as wide as its lines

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
#ifdef TellsCut
        point.isCut = ends[0].isCut;
#endif
#ifdef FollowsSkin
        point.toSkin = mix(ends[0].toSkin, ends[1].toSkin, inSpace);
#endif
#ifdef LiesAside
        point.aside = mix(ends[0].aside, ends[1].aside, inSpace);
        point.isEdge = ends[0].isEdge;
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
