// Where the points of shapes lie on the screen, and which colour and normal they have.

#ifdef Pieces                            // see Piece and ShapePoint in Shape.h: two texels each
uniform usamplerBuffer pieces;
uniform samplerBuffer points;
uniform usamplerBuffer corners;
uniform ivec2 cut;                       // the first piece, corners of each
uvec4 where, what;                       // the piece
int number;                              // of the corner in it
bool isThere;                            // else it has fewer
vec3 place, normal;
vec2 coordinates;
uvec2 instance;                          // the leaf, the frame that it stands in
uint colour;                             // its bytes
#else
#ifdef Outline
uniform samplerBuffer points;
#endif
layout(location = 0) in vec3 place;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec2 coordinates;
layout(location = 3) in vec4 tint;
layout(location = 4) in uvec2 instance;
layout(location = 5) in uint colour;
#endif
#if defined(Pieces) || defined(Outline)
int texel;                               // of the point
#endif

uniform samplerBuffer leaves;            // three columns of each matrix
uniform samplerBuffer frames;            // the same into the eye's frame, from a centre, and a colour that is forced on all;
                                         // see Frame
vec4 own[3], outer[3];                   // those of this leaf, of its frame
vec4 center;                             // and an opacity that glass is lent, from 1 on
vec4 forced;
mat3 inner, around;                      // how both turn
#if defined(LeafColours) || defined(Pieces) || defined(LeafMaterials)
uniform usamplerBuffer leafColours;      // three of each leaf, and its material
uniform int leafColour;                  // the one of this shape
const uint NoLeaf = ~0u;
uint colourPlace;                        // … with what else it says, see LeafColours
#endif
#ifdef HandsOnAnswer                     // see Material.glsl
out AnswerOfTriangle handedOn;
#else
#ifdef LeafMaterials
flat out int material;                   // see TakeMaterial
#endif
uniform float isClosed;
uniform int isWire;
#endif
uniform int areHighlightsAlone;          // of lines
uniform int havePointsColours;           // … each its own
uniform int isCutFace;                   // see Look
uniform int isPrint;                     // see LineDepths::PixelsUnderPrints
#ifdef Levels
uniform samplerBuffer levels;            // see LevelRow
#ifndef Pieces
uniform int level;                       // its row
#endif
#endif

out OnePoint point;
#ifdef TellsCut
uniform usamplerBuffer areCut;           // leaves: 1 where a plane goes through them
#endif
#ifdef Symbols
flat out vec2 symbolMiddle;              // in pixels
#endif
#if defined(Pen) && defined(Pieces)
uniform vec4 pen;
flat out vec4 lineStart;                 // of the line to which this stretch belongs, or another place that all of it know
flat out float before;                   // pixels of the line before this stretch. Below 0: they are too many, or nobody knows
#endif
#if defined(Pen) && defined(Outline)
flat out float rod;                      // the radius, where its face shows. 0: the line runs elsewhere
#endif
#ifdef Joined
flat out vec4 last, next;                // of see-through lines: where the stretch before this one begins, and where the first one
                                         // ends that meets the last one. Behind the eye: there is none; 0: nobody knows
#endif
#ifdef TellsCorner
flat out vec3 cornerEye, cornerNormal;   // see GetHeight
#endif
invariant gl_Position;

const vec4 BeyondAll = vec4(2, 2, 2, 1); // that is seen

#ifdef Pieces
void FetchCorner()
{
    int piece = 2 * (cut.x + gl_VertexID / cut.y);
    number = gl_VertexID % cut.y;
    where = texelFetch(pieces, piece);
    what = texelFetch(pieces, piece + 1);
    instance = where.xy;
    colour = where.z;
    colourPlace = what.y >> ColourShift;
    isThere = number < int(what.y & (1u << ColourShift) - 1u);
    texel = 2 * int(where.w + texelFetch(corners, int(what.x) + (isThere ? number : 0)).x);
    vec4 start = texelFetch(points, texel), end = texelFetch(points, texel + 1);
    place = start.xyz;
    normal = vec3(start.w, end.xy);
    coordinates = end.zw;
#ifdef Lit
    if (what.z != 0u)
        for (int i = 0; i < 3; ++i)
            normal[i] = uintBitsToFloat(texelFetch(corners, int(what.z) - 3 + i).x);
#endif
}
#endif

void FetchFrames()
{
    int leaf = int(instance.x) * 3, frame = int(instance.y) * 5;
    for (int i = 0; i < 3; ++i) {
        own[i] = texelFetch(leaves, leaf + i);
        outer[i] = texelFetch(frames, frame + i);
    }
    center = texelFetch(frames, frame + 3);
    forced = texelFetch(frames, frame + 4);
    inner = mat3(own[0].xyz, own[1].xyz, own[2].xyz);
    around = mat3(outer[0].xyz, outer[1].xyz, outer[2].xyz);
}

/// First comes the place in the scene, from a centre near what one looks at: edges in which parts touch get the same numbers there.
vec3 GetEye(vec3 place)
{
    vec3 turned = vec3(dot(own[0].xyz, place), dot(own[1].xyz, place), dot(own[2].xyz, place));
    vec4 placed = vec4(turned + (vec3(own[0].w, own[1].w, own[2].w) - center.xyz), 1);
    return vec3(dot(outer[0], placed), dot(outer[1], placed), dot(outer[2], placed));
}

vec4 Project(vec3 place)
{
    return view.projection * vec4(GetEye(place), 1);
}

float GetScaled(float size)              // of the shape, in the eye's frame
{
    return size * length(own[0].xyz) * length(outer[0].xyz);
}

/// How far a ball of the shape reaches this way in the eye's frame, where matrices may stretch it. So far a rod reaches across its axis.
float GetReach(float radius, vec3 way)
{
    return radius * length(inner * (around * way));
}

vec3 Turn(mat3 columns, vec3 direction)  // as normals turn: outside stays outside, also in a mirror
{
    mat3 turned = mat3(cross(columns[1], columns[2]), cross(columns[2], columns[0]), cross(columns[0], columns[1]));
    return direction * turned * sign(dot(columns[0], turned[0]));
}

vec3 TurnNormal(vec3 normal)
{
    return Turn(around, Turn(inner, normal));
}

#ifdef Band
vec3 way, aside, nearer;                 // of a rod: its own, and from its axis
float radius;

#ifndef Unlit
vec2 GetWayInPicture(vec3 direction)
{
    vec4 here = view.projection * vec4(point.eye + radius * nearer, 1), way = view.projection * vec4(direction, 0);
    return (way.xy * here.w - here.xy * way.w) / (here.w * here.w) * 0.5 * view.size;
}

/// So that rods of one size are drawn alike: each row of the picture, or column, has as many pixels of them.
void TakeWholePixels()
{
    vec2 along = normalize(GetWayInPicture(way)), across = 2 * GetWayInPicture(aside);
    float pixels = radius * abs(across.x * along.y - across.y * along.x) / max(abs(along.x), abs(along.y));
    if (pixels > 0)
        radius *= max(round(pixels), 1) / pixels;
}
#endif

/// From the axis a radius aside, and nearer to the eye; or to a corner of its end.
void MoveToSideOfRod()
{
    const float Least = 0.55;            // pixels
    vec3 sight = GetSight(point.eye);
    way = normalize(normal * inner * around);
    aside = cross(way, sight);
    aside = normalize(dot(aside, aside) > 1e-8 ? aside : cross(way, vec3(0, 1, 0)));
    nearer = cross(way, aside);
    radius = GetReach(abs(coordinates.x), aside);
#ifndef Unlit                            // pictures have no gaps, shadows are as thin as the rod
    if (view.sampleCount > 0)
        radius = max(radius, Least * GetPixelSize((view.projection * vec4(point.eye, 1)).w));
    else
        TakeWholePixels();
#endif
    point.eye += radius * (sign(coordinates.x) * aside + (coordinates.y == 0 ? 1 : coordinates.y) * nearer);
}
#endif

/// Cards move corners to a grid within the pixels, and some take depths from where these were: thin triangles seen from their edge
/// would show through all that stands before them.
void MoveToGrid()
{
    const float Grid = 256;              // steps of a pixel
    vec2 steps = view.size * 0.5 * Grid;
    if (gl_Position.w > 0)
        gl_Position.xy = floor(gl_Position.xy / gl_Position.w * steps + 0.5) / steps * gl_Position.w;
}

#ifdef Levels
float GetLargestScaling(mat3 columns)    // no length grows by more
{
    mat3 products = columns * transpose(columns);
    vec3 sums = abs(products[0]) + abs(products[1]) + abs(products[2]);
    return sqrt(max(sums.x, max(sums.y, sums.z)));
}

bool IsAtLevel()
{
#ifdef Pieces
    int level = int(what.w);
#endif
    vec4 sphere = texelFetch(levels, 2 * level), sags = texelFetch(levels, 2 * level + 1);
    float scale = GetLargestScaling(inner) * GetLargestScaling(around) * view.levelScale;
    float sag = (dot(view.levelPlane, vec4(GetEye(sphere.xyz), 1)) / scale + view.levelRadiusShare * sphere.w) * view.levelTolerance;
    return sags.x <= sag && sag < sags.y;
}
#endif

// Lines ----------------------------------------------------------------------------------------------------------------

#if defined(Pen) && defined(Pieces)
bool IsOfLine()                          // that is known
{
    return what.z != 0u && what.z != OfOutline;
}

vec3 GetPoint(int corner)
{
    return texelFetch(points, 2 * int(where.w + texelFetch(corners, corner).x)).xyz;
}

vec3 GetStart(int end)                   // of the line with this point
{
    return vec3(texelFetch(points, 2 * end).w, texelFetch(points, 2 * end + 1).xy);
}

float GetLength(vec4 first, vec4 second) // in pixels; behind the eye there are none
{
    return min(first.w, second.w) > 0 ? length((first.xy / first.w - second.xy / second.w) * 0.5 * view.size) : 0;
}

/// Back to where its line begins, stretch by stretch.
void FindStartOfLine()
{
    const int MostSteps = 256;
    bool isLine = IsOfLine(), isPoint = what.z == StartAtPoint, hasPattern = pen.y != 65535;
    int corner = int(what.x) + number / 2 * 2, firstCorner = isLine && !isPoint ? int(what.z) - 1 : corner, steps = 0;
    int at = int(where.w + texelFetch(corners, corner).x);
    vec3 begin = texelFetch(points, 2 * at).xyz;
    lineStart = Project(begin);
    before = 0;
    for (; isThere && isLine && hasPattern && steps < MostSteps; ++steps) {
        if (isPoint ? begin == normal || at < int(where.w) + 2 || texelFetch(points, 2 * (at - 1)).xyz != begin ||
                          GetStart(at - 1) != normal
                    : corner == firstCorner)
            break;
        corner -= 2;
        at = isPoint ? at - 2 : int(where.w + texelFetch(corners, corner).x);
        begin = texelFetch(points, 2 * at).xyz;
        vec4 following = lineStart;
        lineStart = Project(begin);
        before += GetLength(lineStart, following);
    }
    if (isThere && isPoint && hasPattern && steps < MostSteps && begin != normal)        // it begins before what is drawn
        before += GetLength(Project(normal), lineStart);
    if (steps == MostSteps || what.z == OfOutline || (!isLine && pen.w != 0)) {
        begin = isPoint ? normal : texelFetch(points, 2 * int(where.w + (isLine ? texelFetch(corners, firstCorner).x : 0u))).xyz;
        lineStart = Project(begin);
        before = -1;
    }
}
#endif

#ifdef Joined
void FindNeighbours()
{
    last = next = vec4(0);
    if (!isThere || !IsOfLine() || what.z == StartAtPoint || pen.y != 65535 || point.colour.a >= 1)
        return;
    int stretch = int(what.x) + number / 2 * 2, first = int(what.z) - 1;
    last.w = -1;
    if (stretch > first) {
        last = Project(GetPoint(stretch - 2));
        vec4 begin = Project(GetPoint(first)), end = Project(GetPoint(stretch + 1));
        if (GetLength(begin, end) < 0.5 && min(begin.w, end.w) > 0)
            next = Project(GetPoint(first + 1));
    }
}
#endif

#ifdef LitLine
uniform int tellsWidth;                  // see CrowdedLines::BeginRods

/// The rod may lie on a face, of which another place is seen beside its middle: IsUnderFace.
void ComeBeforeRod()
{
    vec3 sight = GetSight(point.eye);
    float pixel = GetPixelSize(gl_Position.w), radius = GetReach(coordinates.x, sight);
    vec4 nearer = view.projection * vec4(point.eye - (radius + pixel) * sight, 1);
    if (gl_Position.w > 0 && nearer.w > 0)
        gl_Position.z = max(nearer.z / nearer.w, -1) * gl_Position.w;
    if (tellsWidth != 0)
        point.colour.a = sqrt(min(2 * radius / pixel, 1));
}
#endif

// Colours and normals --------------------------------------------------------------------------------------------------

vec4 FindColour()
{
    uint bytes = colour;
#if defined(LeafColours) || defined(Pieces)
    if ((colourPlace & OtherColour) != OtherColour)
        bytes = texelFetch(leafColours, int(instance.x))[colourPlace & OtherColour];
#endif
#ifdef PlainLine                         // see DrawnLines
    uvec2 halves = uvec2(coordinates);
    if (havePointsColours != 0)
        bytes = halves.x >> 8 | (halves.x & 255u) << 8 | (halves.y >> 8) << 16 | (halves.y & 255u) << 24;
#endif
    vec4 shown = forced.w < 0 ? vec4(bytes & 255u, bytes >> 8 & 255u, bytes >> 16 & 255u, bytes >> 24) : forced;
#if defined(LeafColours) || defined(Pieces)
    uint owner = forced.w < -1 && colourPlace != NoLeaf ? texelFetch(leafColours, int(instance.x)).w : ~0u;
    if (owner < (forced.w < -2 ? KeptByLines : KeptByAll))
        shown = vec4(floor(forced.rgb + 0.5), (colourPlace & KeepsOpacity) != 0u || (owner & HasOpacity) != 0u ? shown.a : 255);
#endif
    if (center.w > 0)
        shown.a = center.w - 1;
    return shown / 255.0;
}

#ifdef LeafMaterials
int FindMaterial()
{
    uint kept = texelFetch(leafColours, int(instance.x)).w;
    int row = int(kept & (HasOpacity - 1u));
    return forced.w >= 0 || forced.w == Highlight || kept >= KeptByAll ? ~row : row;
}
#endif

#ifdef Lit
#ifdef Band
vec3 FindNormalOfRod()                   // as bright as what is round
{
    const vec2 Even = vec2(0.72, 2.5);   // radii in pixels: up to the first one it is lit alike over its width
    float bend = smoothstep(Even.x, Even.y, radius / GetPixelSize(gl_Position.w));
    point.rod = vec4(way, coordinates.y == 0 ? 1 - bend : 0);
    return coordinates.y == 0 ? 0.54 * nearer + 0.84 * bend * sign(coordinates.x) * aside : way;
}
#endif

vec3 FindNormal()
{
    // None: how triangles turn tells outside, in a mirror the other way
    vec3 ofTriangle = vec3(0, 0, NoNormal * sign(determinant(around) * determinant(inner)));
#ifdef Band
    vec3 outwards = FindNormalOfRod();
#else
    vec3 outwards = normal == vec3(0) ? ofTriangle : TurnNormal(normal);
#endif
    bool isInwards = false;
#if defined(LeafColours) || defined(Pieces)
    isInwards = (colourPlace & IsInwards) != 0u;
#endif
    return isInwards ? -outwards : outwards;
}
#endif
