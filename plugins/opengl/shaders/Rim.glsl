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
