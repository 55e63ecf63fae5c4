// Where outlines run: lines between a triangle that faces the eye and one that doesn't, or at a border. Each point of a shape's lines
// is asked whether it shows, and moves to where the surface beside it hides no half of the line.

vec3 Unfold(vec2 place)                  // see DrawnLines
{
    vec3 normal = vec3(place, 1 - abs(place.x) - abs(place.y));
    if (normal.z < 0)
        normal.xy = (1 - abs(place.yx)) * vec2(place.x < 0 ? -1 : 1, place.y < 0 ? -1 : 1);
    return normal;
}

float ComeBefore(vec3 way)               // in the depth of this point, before the division by w
{
    vec4 front = view.projection * vec4(point.eye - way, 1);
    return min(front.w, gl_Position.w) > 0 ? gl_Position.z - front.z / front.w * gl_Position.w : view.outlineOffset;
}

void LieAt(vec4 there)                   // in depth
{
    gl_Position.z = there.z / there.w * gl_Position.w;
}

/// The line here, with the triangles on its sides.
struct Ridge
{
    vec3 first, second;                  // their normals
    vec3 outwards, away;                 // the sum of both; and from the eye
    float seen;                          // how far the first one turns away, or the second one faces the eye
    float size;                          // a radius; of sharp edges the width of a side. 0: nobody knows. Below 0: see hollow
    float hollow;                        // how far the wall of a hole lies behind its triangles
    float wall;                          // see InnerWall
    float before;                        // how far the line came before the wall of a hole
    int saddle;                          // 1 or 2: the end of a SaddleEdge
    bool isRound, hasSize;
} ridge;

const float Edgeways = -1e-5;            // walls along the sight turn away, however their normals are rounded

/// False: both triangles face the eye, or none does.
bool FindRidge(vec3 sight)
{
    ridge.wall = floor(coordinates.x / WallStep + 0.5);
    float saddle = floor(coordinates.y / SaddleStep + 0.5);
    ridge.saddle = int(saddle);
    vec3 first = TurnNormal(normal), second = TurnNormal(Unfold(coordinates - vec2(ridge.wall * WallStep, saddle * SaddleStep)));
    float least = Edgeways * length(sight);
    if (dot(first, sight) < least * length(first) == dot(second, sight) < least * length(second))
        return false;
    ridge.first = normalize(first);
    ridge.second = normalize(second);
    ridge.outwards = ridge.first + ridge.second;
    ridge.away = normalize(sight);
    ridge.seen = max(-dot(ridge.first, ridge.away), -dot(ridge.second, ridge.away));
    ridge.hollow = GetReach(length(normal) - 1, ridge.first);
    ridge.before = 0;
    ridge.hasSize = length(normal) < 0.9999;
    ridge.size = -ridge.hollow / length(normal);
#ifndef FaceDepths                       // else these tell what hides the rim of a hole
    if (ridge.hollow > 0 && ridge.wall != 0)
        ridge.size = ridge.hollow * exp2((abs(ridge.wall) + 1) / WallStepsOfTwice); // a little more: they are rounded down
#endif
    ridge.isRound = dot(ridge.first, ridge.second) > Sharp;
    return true;
}

/// The wall of a hole lies behind its triangles, and what fills it stands before the rim by as much. What lies flat on the rim hides
/// it, though it be as thin as this part of that.
void LieOnHollowWall()
{
    float turned = dot(ridge.first, ridge.away);
    if (ridge.hollow <= 0 || turned <= -Edgeways || gl_Position.z <= -gl_Position.w)
        return;
#ifdef FaceDepths                        // these tell both apart
    const float LeastTurned = 0.05;
    point.wall = vec4(ridge.first, ridge.hollow);
    point.rim = ridge.second;
    vec3 across = cross(cross(ridge.first, ridge.second), ridge.away);
    point.outwards = across * sign(dot(across, ridge.outwards));
#ifdef BehindFaces
    float way = 0;
#else
    float way = ridge.hollow / max(turned, LeastTurned);
#endif
#else
    const float LeastTurned = 0.3, Thin = 0.6;
    float way = ridge.hollow * min(1 / max(turned, LeastTurned), Thin / -dot(ridge.second, ridge.away));
#endif
    vec4 there = view.projection * vec4(point.eye - way * ridge.away, 1);
    gl_Position.z = (there.w > 0 ? max(there.z / there.w, -1) : -1) * gl_Position.w;
    ridge.before = way;
}

#ifdef FaceDepths
bool IsHardlyWiderThanLine()             // a rod or a bore
{
    return !view.areLinesOnFaces         // else its face shows
           && ridge.hasSize && ridge.isRound && 2 * ridge.size < WidthOfOneLine * GetPixelSize(gl_Position.w);
}

/// Both sides of a rod that is hardly wider than a line lie on its axis, before what it covers.
bool LiesOnAxis()
{
    const float Before = 1.2;            // radii
    if (!IsHardlyWiderThanLine())
        return false;
    point.eye -= ridge.size * (normalize(ridge.outwards) + Before * ridge.away);
    gl_Position = view.projection * vec4(point.eye, 1);
    return true;
}
#endif

#if defined(FaceDepths) || defined(LiesAside)
/// Where a side is narrower than the line the next one would cover that: it lies on the next one.
void LieOnNextSide(float pixel)
{
    const float Narrow = 1.5, Near = 6, Farthest = 1.2; // pixels; as wide
#ifdef FaceDepths
    bool isWanted = !view.areLinesOnFaces;
#else
    bool isFirst = ridge.hollow <= 0 || ridge.wall < 0;
    bool isWanted = dot(isFirst ? ridge.first : ridge.second, ridge.away) < 0; // the narrow one shows
#endif
    if (!isWanted || ridge.size <= 0 || ridge.isRound || ridge.size >= Near * pixel)
        return;
    vec3 along = normalize(cross(ridge.first, ridge.second)), across = cross(along, ridge.away);
    float seen = ridge.seen, tilt = max(dot(across, across), 1e-4);
    float way = ridge.size * min(sqrt(max(tilt - seen * seen, 0)) / tilt, Farthest);
    if (ridge.size * seen >= Narrow * pixel * sqrt(tilt))
        return;
    float side = sign(dot(across, ridge.outwards));
    vec3 there = point.eye - way * ridge.away - side * ridge.size * seen / tilt * across;
    LieAt(view.projection * vec4(there, 1));
#ifdef FaceDepths
    point.wall.w = -0.5 * way;
    point.outwards = side * pixel * across;
#if !defined(Cut) && !defined(Fenced)    // these ask for the line's own place
    point.wall.xyz = point.eye - there;
    point.eye = there;                   // what hides their common edge hides the line
#endif
#else
    point.aside = point.eye - ridge.before * ridge.away - there;
    point.eye = there;
#endif
}
#endif

const float Steep = 0.06;                // so little is seen of a side

#ifdef Cut
#ifndef ClipsAtCut
uniform samplerBuffer cuts;
#endif
/// Whether a line runs in a cut face, as far as pixels tell. The border of that is there already, in its true place, from wherever one
/// sees it.
bool IsOnBorder(float pixel)
{
    const float Slant = 0.05, Near = 0.125; // pixels
    vec3 along = cross(ridge.first, ridge.second);
    float hair = max(4e-6 * length(point.eye), Near * pixel);
    for (int node = 0; node < view.cutNodeCount; ++node) {
        vec4 plane = texelFetch(cuts, 2 * node);
        if (abs(dot(plane, vec4(point.eye, 1))) <= hair && abs(dot(plane.xyz, along)) <= Slant * length(along))
            return true;
    }
    return false;
}
#endif

/// Half of a line beside a round or steep surface would be covered: it moves into the next row or column, by half a pixel. One that is
/// seen from its edge covers nothing. Lines that meet step aside alike, and stay joined. So do both ends of a long edge, though one of
/// them may lie behind the eye.
void StepAside(vec3 sight)
{
    const float Edgewise = 0.002;
    const float Step = 0.98;             // a hair less: where two bodies touch one of their lines shows in the pixel between them
    vec2 side = ridge.outwards.xy;
    float steep = ridge.seen;
    if (!ridge.isRound && view.projection[2][3] != 0) {
        vec3 along = cross(ridge.first, ridge.second), across = cross(along, sight);
        side = across.xy * sign(dot(across, ridge.outwards));
        steep *= length(along) * length(sight) / max(length(across), 1e-30);
    }
    if (side == vec2(0) || (!ridge.isRound && (steep >= Steep || steep <= Edgewise)))
        return;
    vec2 aside = abs(side.x) > abs(side.y) ? vec2(sign(side.x), 0) : vec2(0, sign(side.y));
    gl_Position.xy += Step * aside / view.size * gl_Position.w;
}

/// Of a rod, no farther than it reaches: cloth may hang close before it. The sides of a thin one may run up to a pixel within it, to
/// where they lie on its axis.
float GetStepOfRod(float nearer, float pixel)
{
    const float Around = 1.25;           // pixels
    float along = dot(normalize(cross(ridge.first, ridge.second)), ridge.away);
    float slope = abs(along) * inversesqrt(max(1 - along * along, 1e-4)) * pixel;
#ifdef FaceDepths
    if (IsHardlyWiderThanLine())
        nearer = max(nearer, ComeBefore((sqrt(2 * ridge.size * pixel) + slope) * ridge.away));
#endif
    return min(nearer, ComeBefore((ridge.size + Around * pixel + slope) * ridge.away));
}

/// Of an edge on a saddle, seen in the shape's own frame: how deep a step it may make that the surface doesn't have. 0: the outline
/// runs there. See SaddleEdge, which stands at this texel. Steep faces before it step back too, by `ofFaces` at most.
float GetStepOfSaddle(vec3 sight, float ofFaces)
{
    int edge = texel + 2 * (3 - ridge.saddle);
    float end = 2 * ridge.saddle - 3;    // -1: the first one
    vec3 first = normalize(normal), second = normalize(Unfold(coordinates - vec2(ridge.wall * WallStep, ridge.saddle * SaddleStep)));
    vec4 bends = texelFetch(points, edge);                   // along, twist, across, and the width for that
    float ahead = dot(sight, normalize(cross(first, second))), over = dot(sight, normalize(second - first));
    float change = bends.x * ahead + bends.y * over;         // of how it faces the eye, from the middle to an end
    float off = abs(dot(sight, normalize(first + second)) + end * change) * abs(over);
    float most = (change + bends.y * over) * ahead * bends.w + bends.z * over * over;
    vec2 steps = texelFetch(points, edge + 1).xy;            // the deepest one, and the least that hides it
    return off <= most ? 0 : min(steps.x, steps.y + ofFaces);
}

/// Where the surface makes such a step the line stands behind that.
float ComeBeforeSaddle(vec3 sight, float pixel, float nearer)
{
    const float Back = 0.99999;          // of the picture: glass has nothing there that would hide the line
    const float OfFaces = 30;            // pixels
    float scale = GetScaled(1);
    float way = GetStepOfSaddle(inner * (around * sight), OfFaces * pixel / scale);
    return way > 0 ? max(ComeBefore(-way * scale * ridge.away), gl_Position.z - Back * gl_Position.w) : nearer;
}

/// Where a line ends nobody knows how it runs. Of what isn't round it lies on an edge, and is hidden where that is.
float GetReachOfEnd(vec3 sight)
{
    const float Around = 2.5;            // pixels
    float size = GetReach(coordinates.x, normalize(sight));
    return size > 0 ? ComeBefore((size + Around * GetPixelSize(gl_Position.w)) * normalize(sight)) : 0;
}

/// Where lines go that don't show, in depth: beyond all that is seen. While the eye lies in the plane of a triangle one end may go there
/// alone. The rest of its line must not come before what hides it; where hidden ones are drawn, not behind that.
#ifdef BehindFaces
const float Gone = -2;
#else
const float Gone = 2;
#endif

void PlaceOutline()
{
    vec3 sight = view.projection[2][3] == 0 ? vec3(0, 0, -1) : point.eye;
    float nearer = view.outlineOffset;
    if (normal == vec3(0)) {
        gl_Position.z -= min(nearer, GetReachOfEnd(sight));
        return;
    }
    if (!FindRidge(sight)) {
        gl_Position.z = Gone * abs(gl_Position.w);
        return;
    }
#ifdef Pen
    if (view.areLinesOnFaces && ridge.hasSize && ridge.isRound)
        rod = ridge.size;
#endif
    if (ridge.wall < 0 && ridge.isRound)
        ridge.hasSize = false;           // it runs across a bent rod
    LieOnHollowWall();
    bool isTube = false;
#ifdef FaceDepths
    isTube = LiesOnAxis();
#endif
    float pixel = GetPixelSize(gl_Position.w);
    if (!ridge.isRound)
        nearer = 0;                      // it is hidden where the edge is
    else if (ridge.hasSize)
        nearer = GetStepOfRod(nearer, pixel);
    bool isOnBorder = false;
#ifdef Cut
    isOnBorder = IsOnBorder(pixel);
#endif
#if defined(FaceDepths) || defined(LiesAside)
    LieOnNextSide(pixel);
#endif
#if defined(FaceDepths) || defined(LiesAside)
    point.isEdge = !ridge.isRound && ridge.hollow <= 0 ? 1 : 0; // rims of holes are chords
#endif
    if (!isTube) {
        if (!view.areOutlinesExact && !isOnBorder)
            StepAside(sight);
        if (ridge.saddle > 0)
            nearer = ComeBeforeSaddle(sight, pixel, nearer);
    }
    gl_Position.z -= nearer;
}
