#include "opengl/card/ShaderTexts.h"

#include "clipping/CutOrder.h"
#include "looks/LinePrecedence.h"
#include "opengl/card/LineDepths.h"
#include "opengl/card/NearestDepths.h"
#include "opengl/card/Piece.h"
#include "opengl/card/Symbols.h"
#include "opengl/card/View.h"
#include "reps3d/InnerWall.h"

#include <charconv>
#include <iterator>

namespace QRTInternal {

namespace {

/// What all texts share: the names of the kind, the view, and what one point hands on.
const char* const Common = R"(
const float NoNormal = 1e-30, Nowhere = -1e9;

layout(std140) uniform View
{
    mat4 projection;
    vec4 target;                        // width and height in pixels, pixels of a symbol's row, least opacity
    vec4 corner;                        // where the view begins in the picture, how far a sample moves it
    vec4 ambientLight;                  // its fourth component: how many lights follow
    vec4 lightPlaces[MaxLights];        // in the eye's frame; 0 behind: the direction towards the light
    vec4 lightColours[MaxLights];       // on matt surfaces
    vec4 lightShines[MaxLights];        // on shining ones
    vec4 lightCones[MaxLights];         // the axis, and the cosine of half the angle; below -1: all around
    vec4 lightFades[MaxLights];         // always, with the distance, with its square; and with the angle in the cone
    vec4 planes[MaxPlanes];             // in the eye's frame; kept is the side where they are positive
    vec4 counts;                        // of planes, of fence points, of nodes in the tree of cuts, of lights before
                                        // those that only come from a direction and don't shine
    vec4 closing;                       // planes of the cap, planes that have rims, and edges, behind the tree of cuts; see View
    vec4 glow;                          // of things: how strongly by their shine, and by themselves; see View
    vec4 mostStep;                      // and three more: see View
    vec4 levelPlane;                    // how far before the eye that chose the levels of detail a point lies
    vec4 levelRule;                     // the deviation that can't be seen one before it, more for a radius, 1 / eye's scale;
                                        // and how far outlines come nearer, below 0 from their own place
    vec4 dashes;                        // of hidden lines: the pixel where all begin, and whether they do; whether cuts have
                                        // borders on faces, as where these are seen under their outlines
    vec4 highlight, foreground;         // see View
    vec4 samples[MaxSamples];           // of a smooth pixel: where they lie from its middle, and whether there are so many
    vec4 roundPlace, roundAxis, roundRange; // see RoundCut
    vec4 fences[2 * MaxFences];         // two columns each: from the eye's frame into the polygon's
    vec4 fenceCircles[MaxFences];       // the middle, and the squares of the radii within and round the polygon
    vec4 fencePoints[MaxFencePoints];   // x, y, the number of the fence and where its points end
};

int CountCapPlanes()
{
    return int(abs(closing.x));
}

int GetPixelOfScreen()                   // in those of the picture, which may be enlarged
{
    return max(int(target.z / float(SymbolSize) + 0.5), 1);
}

/// Of lines in one place the same one wins in every view, see LinePrecedence and LineDepths.
float GetPrecedence(vec3 colour)
{
    bool isHighlight = highlight.r < 0 || all(lessThan(abs(colour - highlight.rgb), vec3(0.5 / 255)));
    return isHighlight || dashes.z != 0 ? HighlightPrecedence
                                         : ForegroundPrecedence * (1 - dot(abs(colour - foreground.rgb), PrecedenceWeights));
}

/// How much nearer lines come, before the division by w: as a pixel is wide, as far as depths are as fine, see LineDepths.
/// Along a line it is straight, also where that begins behind the eye.
float GetHair(float w)
{
    const float Least = 0.1;             // of the most
    float fine = foreground.w + Least * highlight.w * w;
    return w > 0 ? min(fine, highlight.w * w) : fine;
}

/// Dashes of lines of which nobody knows where they begin go by their place, measured along one of four directions, so that
/// stretches that follow each other and lines that lie on one another agree.
const float Directions = 4;
float GetDirection(vec2 along)
{
    return mod(floor(atan(along.y, along.x) * Directions / 3.14159265 + 0.5), Directions);
}
float GetPlaceAlong(float direction, vec2 pixel)
{
    float turn = direction * 3.14159265 / Directions;
    return dot(pixel, vec2(cos(turn), sin(turn)));
}
float GetDirection(vec3 place, vec3 along) // of a line in the eye's frame
{
    vec4 here = projection * vec4(place, 1), way = projection * vec4(along, 0);
    return GetDirection((way.xy * here.w - here.xy * way.w) * target.xy);
}

/// Behind the eye there are no pixels: a line ends before it. False: all of it lies there.
bool EndBeforeEye(inout vec4 first, inout vec3 firstEye, inout vec4 second, inout vec3 secondEye)
{
    float near0 = first.z + first.w, near1 = second.z + second.w;
    if (near0 < 0 && near1 < 0)
        return false;
    if (near0 < 0) {
        float part = near0 / (near0 - near1);
        first = mix(first, second, part);
        firstEye = mix(firstEye, secondEye, part);
    } else if (near1 < 0) {
        float part = near1 / (near1 - near0);
        second = mix(second, first, part);
        secondEye = mix(secondEye, firstEye, part);
    }
    return true;
}
)";

const char* const RoomText = R"(
uniform samplerBuffer cuts;

/// What lies well beyond the first plane goes before its pixels are asked, most of all in front of the cut.
float FindRoomBeforeCut(vec3 place, float pixel)
{
    const float Pixels = 4;              // lines may lack their last one
    float room = 1e-4 * length(place) + Pixels * max(pixel, 0);
#if defined(CapCount) || defined(CapColour)
    float before = dot(texelFetch(cuts, 2 * int(counts.z)), vec4(place, 1));
    for (int i = 1; i < -int(closing.x); ++i)
        before = min(before, dot(texelFetch(cuts, 2 * int(counts.z) + i), vec4(place, 1)));
    return room - before;
#endif
    if (counts.z == 0)
        return 1.0;
    vec4 plane = texelFetch(cuts, 0), ways = texelFetch(cuts, 1);
    float above = dot(plane, vec4(place, 1));
    return ways.x == -2 ? room - above : ways.y == -2 ? room + above : 1;
}
)";

const char* const VertexText = R"(
#ifdef Pieces                            // see Piece and ShapePoint in Shape.h: two texels each
uniform usamplerBuffer pieces;
uniform samplerBuffer points;
uniform usamplerBuffer corners;
uniform ivec2 cut;                       // the first piece, corners of each
#else
#ifdef Outline
uniform samplerBuffer points;
#endif
layout(location = 0) in vec3 place;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec2 coordinates;
layout(location = 3) in vec4 tint;
layout(location = 4) in uvec2 instance;  // the leaf, the frame that it stands in
layout(location = 5) in uint colour;     // its bytes
#endif

uniform samplerBuffer leaves;            // three columns of each matrix
uniform samplerBuffer frames;            // the same into the eye's frame, from a centre, and a colour that is forced on all;
                                         // see Frame
#if defined(LeafColours) || defined(Pieces) || defined(LeafMaterials)
uniform usamplerBuffer leafColours;      // three of each leaf, and its material
uniform int leafColour;                  // the one of this shape
#endif
#ifdef LeafMaterials
flat out int material;                   // ~: it is highlighted
#endif
#if defined(Rims) || defined(AtEdges)
uniform int blackLines;                  // 0: they have the colour of the faces. 2: of leaves to which nobody lends one
#endif
#ifdef Levels
uniform samplerBuffer levels;            // see LevelRow
#ifndef Pieces
uniform int level;                       // its row
#endif
#endif

out OnePoint point;
#if defined(CapCount) || defined(CapColour) || defined(TellsBody)
uniform usamplerBuffer order;            // of leaves in cuts: see CutOrder
#endif
#if defined(CapCount) || defined(CapColour) || defined(Rims)
flat out uint cutOrder;
flat out vec4 powers[2];                 // of the solid's number, by the prime, from 0 to 7
#endif
#ifdef Symbols
flat out vec2 symbolMiddle;              // in pixels
#endif
#if defined(OnFaces) && !defined(Pen)
uniform sampler2D faceDepths, glassDepths; // the second one of faces and glass, or unknown
flat out vec2 standsAt;                  // the pixel
flat out vec4 rises, slantedRises;       // of the faces there: right, left, up, down; then between these
flat out float farthest;                 // how far behind its place it may lie. 0: it hangs before the faces
#endif
#if defined(Pen) && defined(Pieces)
uniform vec4 pen;
flat out vec4 lineStart;                 // of the line to which this stretch belongs, or another place that all of it know
flat out float before;                   // pixels of the line before this stretch. Below 0: they are too many, or nobody knows
#endif
#ifdef Joined
flat out vec4 last, next;                // of see-through lines: where the stretch before this one begins, and where the first one
                                         // ends that meets the last one. Behind the eye: there is none; 0: nobody knows
#endif
invariant gl_Position;

#if defined(Band) || defined(LitLine)
const float NearSide = 0.79;             // how far before its axis a rod is seen, in radii: as large as half the circle
#endif

vec3 Turn(mat3 columns, vec3 direction)  // as normals turn: outside stays outside, also in a mirror
{
    mat3 turned = mat3(cross(columns[1], columns[2]), cross(columns[2], columns[0]), cross(columns[0], columns[1]));
    return direction * turned * sign(dot(columns[0], turned[0]));
}

/// First comes the place in the scene, from a centre near what one looks at: edges in which parts touch get the same numbers there.
vec3 GetEye(vec3 place, vec4 own[3], vec4 outer[3], vec3 center)
{
    vec3 turned = vec3(dot(own[0].xyz, place), dot(own[1].xyz, place), dot(own[2].xyz, place));
    vec4 placed = vec4(turned + (vec3(own[0].w, own[1].w, own[2].w) - center), 1);
    return vec3(dot(outer[0], placed), dot(outer[1], placed), dot(outer[2], placed));
}

#if defined(Pen) && defined(Pieces)
vec3 GetPoint(uint firstPoint, int corner)
{
    return texelFetch(points, 2 * int(firstPoint + texelFetch(corners, corner).x)).xyz;
}

vec3 GetStart(int end)                   // of the line with this point
{
    return vec3(texelFetch(points, 2 * end).w, texelFetch(points, 2 * end + 1).xy);
}

float GetLength(vec4 first, vec4 second) // in pixels; behind the eye there are none
{
    return min(first.w, second.w) > 0 ? length((first.xy / first.w - second.xy / second.w) * 0.5 * target.xy) : 0;
}
#endif

#ifdef Outline
vec3 Unfold(vec2 place)                  // see DrawnLines
{
    vec3 normal = vec3(place, 1 - abs(place.x) - abs(place.y));
    if (normal.z < 0)
        normal.xy = (1 - abs(place.yx)) * vec2(place.x < 0 ? -1 : 1, place.y < 0 ? -1 : 1);
    return normal;
}

float ComeBefore(vec3 way)               // in the depth of this point, before the division by w
{
    vec4 front = projection * vec4(point.eye - way, 1);
    return min(front.w, gl_Position.w) > 0 ? gl_Position.z - front.z / front.w * gl_Position.w : abs(levelRule.w);
}

/// Of an edge on a saddle, for the first end, -1, or the second one: how deep a step it may make that the surface doesn't have. 0: the
/// outline runs there. See SaddleEdge, which stands at this texel. Steep faces before it step back too, by `ofFaces` at most.
float GetStep(vec3 first, vec3 second, vec3 sight, int texel, float end, float ofFaces)
{
    vec4 bends = texelFetch(points, texel);                  // along, twist, across, and the width for that
    float ahead = dot(sight, normalize(cross(first, second))), over = dot(sight, normalize(second - first));
    float change = bends.x * ahead + bends.y * over;         // of how it faces the eye, from the middle to an end
    float off = abs(dot(sight, normalize(first + second)) + end * change) * abs(over);
    float most = (change + bends.y * over) * ahead * bends.w + bends.z * over * over;
    vec2 steps = texelFetch(points, texel + 1).xy;           // the deepest one, and the least that hides it
    return off <= most ? 0 : min(steps.x, steps.y + ofFaces);
}

#ifdef Cut
#ifndef ClipsAtCut
uniform samplerBuffer cuts;
#endif
/// Whether a line runs in a cut face that one sees, as far as pixels tell. The border of that is there already, in its true place.
bool IsOnBorder(vec3 place, vec3 along, vec3 sight, float pixel)
{
    const float Slant = 0.05, Near = 0.125; // pixels
    float hair = max(4e-6 * length(place), Near * pixel);
    int count = dashes.w != 0 ? int(counts.z) : 0;
    for (int node = 0; node < count; ++node) {
        vec4 plane = texelFetch(cuts, 2 * node), ways = texelFetch(cuts, 2 * node + 1);
        bool isSeen = (dot(plane.xyz, sight) < 0 ? ways.x : ways.y) == -2;
        if (isSeen && abs(dot(plane, vec4(place, 1))) <= hair && abs(dot(plane.xyz, along)) <= Slant * length(along))
            return true;
    }
    return false;
}
#endif
#endif

#ifdef Levels
bool IsAtLevel(int row, vec4 own[3], vec4 outer[3], vec3 origin)
{
    vec4 sphere = texelFetch(levels, 2 * row), sags = texelFetch(levels, 2 * row + 1), center = vec4(sphere.xyz, 1);
    vec4 placed = vec4(vec3(dot(own[0], center), dot(own[1], center), dot(own[2], center)) - origin, 1);
    vec4 eye = vec4(dot(outer[0], placed), dot(outer[1], placed), dot(outer[2], placed), 1);
    float scale = length(own[0].xyz) * length(outer[0].xyz) * levelRule.z;
    float sag = (dot(levelPlane, eye) / scale + levelRule.y * sphere.w) * levelRule.x;
    return sags.x <= sag && sag < sags.y;
}
#endif

#if defined(OnFaces) && !defined(Pen)
const int Steps = 4;
bool isOnGlass = false;
float GetFace(ivec2 pixel)
{
    if (isOnGlass)
        return texelFetch(glassDepths, pixel, 0).r;
    return texelFetch(faceDepths, pixel, 0).r;
}

/// In a pixel. Where a part ends there is one larger step. From rod to rod each step is one: steep faces have three alike.
float FindRise(ivec2 pixel, ivec2 way)
{
    const float Steep = 4, Alike = 2;    // pixels; times as large
    int step = GetPixelOfScreen();       // an enlarged picture looks as far as the window does, and shows the same
    float depths[Steps];
    for (int i = 0; i < Steps; ++i)
        depths[i] = GetFace(pixel + (i + 1) * step * way) / float(step);
    float first = depths[1] - depths[0], second = depths[2] - depths[1], third = depths[3] - depths[2];
    float rise = first * second <= 0 ? 0 : abs(first) < abs(second) ? first : second;
    float pixelDepth = projection[2][3] == 0 ? mostStep.y : abs(projection[3][2] / projection[0][0]) / target.x / gl_Position.w;
    bool isFace = max(abs(first), max(abs(second), abs(third))) <= Alike * min(abs(rise), abs(third));
    return abs(rise) <= Steep * pixelDepth || isFace ? rise : 0;
}

/// The face on which a sign stands may be seen on the right or on the left alone: its plane goes through the place.
void FindFaceAside(ivec2 pixel, ivec2 rim, ivec2 last, float depth)
{
    const int Places = 7, Apart = 20;    // pixels of the screen
    int step = GetPixelOfScreen();
    ivec2 right = ivec2(2 * step, 0), up = right.yx;
    for (int i = 0; i < Places; ++i) {
        ivec2 place = clamp(pixel + ivec2((i + 1) / 2 * (i % 2 * 2 - 1) * Apart * step, 0), rim, last);
        float face = texelFetch(faceDepths, place, 0).r;
        vec2 after = vec2(texelFetch(faceDepths, place + right, 0).r, texelFetch(faceDepths, place + up, 0).r) - face;
        vec2 before = face - vec2(texelFetch(faceDepths, place - right, 0).r, texelFetch(faceDepths, place - up, 0).r);
        vec2 rise = (after + before) / float(4 * step), bend = abs(after - before);
        float off = abs(face + dot(rise, standsAt - vec2(place) - 0.5) - depth);
        if (max(off, max(bend.x, bend.y)) <= 0.5 * float(step) * max(abs(rise.x), abs(rise.y)) + 2e-6) {
            rises = vec4(rise, -rise).xzyw;
            slantedRises = vec4(rise.x + rise.y, rise.y - rise.x, rise.x - rise.y, -rise.x - rise.y);
            farthest = 1;
            return;
        }
    }
}

float GetHairOfRises()
{
    vec4 highest = max(abs(rises), abs(slantedRises));
    return 2 * float(GetPixelOfScreen()) * max(max(highest.x, highest.y), max(highest.z, highest.w)) + 1e-6;
}

/// Whether no face, or none of glass, lies before the place.
bool IsBeforeAll(ivec2 there, float depth)
{
    rises = vec4(FindRise(there, ivec2(1, 0)), FindRise(there, ivec2(-1, 0)), FindRise(there, ivec2(0, 1)), FindRise(there, ivec2(0, -1)));
    slantedRises = vec4(FindRise(there, ivec2(1, 1)), FindRise(there, ivec2(-1, 1)), FindRise(there, ivec2(1, -1)), FindRise(there, ivec2(-1, -1)));
    return depth <= GetFace(there) + GetHairOfRises();
}

void StandOnFace()
{
    int step = GetPixelOfScreen();
    vec3 place = gl_Position.xyz / gl_Position.w * 0.5 + 0.5;
    standsAt = place.xy * target.xy + corner.xy;
    vec2 onScreen = floor((standsAt - corner.xy) / float(step)); // the same pixel in all sizes of the picture
    ivec2 pixel = ivec2((onScreen + 0.5) * float(step) + corner.xy), rim = ivec2(Steps * step);
    ivec2 last = max(textureSize(faceDepths, 0) - rim - 1, rim), there = clamp(pixel, rim, last);
    bool isBeside = there != pixel;      // the picture, as in tiles of a page
    farthest = isBeside ? 0 : 1;
    if (IsBeforeAll(there, place.z) && !isBeside) {
        vec4 straight = rises, slanted = slantedRises;
        float room = GetFace(there) - place.z;
        bool hangs = room > GetHairOfRises();
        isOnGlass = mostStep.z < 0;
        if (isOnGlass && !IsBeforeAll(there, place.z)) {
            hangs = false;
            if (place.z - GetFace(there) > room) { // glass lies farther before it
                rises = straight;
                slantedRises = slanted;
            }
        }
        farthest = hangs ? 0 : 1;
        return;
    }
    if (!isBeside) {                     // what another face covers doesn't come out before it
        rises = max(rises, 0);
        slantedRises = max(slantedRises, 0);
    }
    FindFaceAside(there, rim, last, place.z);
}
#endif

void main()
{
#ifdef Pieces
    int piece = 2 * (cut.x + gl_VertexID / cut.y), number = gl_VertexID % cut.y;
    uvec4 where = texelFetch(pieces, piece), what = texelFetch(pieces, piece + 1);
    uvec2 instance = where.xy;
    uint colour = where.z, colourPlace = what.y >> ColourShift;
    bool isThere = number < int(what.y & (1u << ColourShift) - 1u);
    int texel = 2 * int(where.w + texelFetch(corners, int(what.x) + (isThere ? number : 0)).x);
    vec4 start = texelFetch(points, texel), end = texelFetch(points, texel + 1);
    vec3 place = start.xyz, normal = vec3(start.w, end.xy);
    vec2 coordinates = end.zw;
#ifdef Lit
    if (what.z != 0u)
        for (int i = 0; i < 3; ++i)
            normal[i] = uintBitsToFloat(texelFetch(corners, int(what.z) - 3 + i).x);
#endif
#endif
    int leaf = int(instance.x) * 3, frame = int(instance.y) * 5;
    vec4 own[3], outer[3];
    for (int i = 0; i < 3; ++i) {
        own[i] = texelFetch(leaves, leaf + i);
        outer[i] = texelFetch(frames, frame + i);
    }
    vec3 center = texelFetch(frames, frame + 3).xyz;
    point.eye = GetEye(place, own, outer, center);
#ifdef Band                              // from the axis a radius aside, and nearer to the eye; or to a corner of its end
    const float Least = 0.55, Square = 0.89, Faces = 0.97;       // pixels; as large as the whole circle; as wide as its few sides
    vec3 sight = projection[2][3] == 0 ? vec3(0, 0, -1) : normalize(point.eye);
    vec3 way = normalize(normal * mat3(own[0].xyz, own[1].xyz, own[2].xyz) * mat3(outer[0].xyz, outer[1].xyz, outer[2].xyz));
    vec3 aside = cross(way, sight);
    aside = normalize(dot(aside, aside) > 1e-8 ? aside : cross(way, vec3(0, 1, 0)));
    vec3 nearer = cross(way, aside);
    float radius = abs(coordinates.x) * length(own[0].xyz) * length(outer[0].xyz);
#ifndef Unlit                            // pictures have no gaps, shadows are as thin as the rod
    radius = max(radius, Least * 2 * (projection * vec4(point.eye, 1)).w / (abs(projection[0][0]) * target.x));
#endif
    vec2 off = coordinates.y == 0 ? vec2(Faces * sign(coordinates.x), NearSide) : Square * vec2(sign(coordinates.x), coordinates.y);
    point.eye += radius * (off.x * aside + off.y * nearer);
#endif
    gl_Position = projection * vec4(point.eye, 1);
#if defined(Lit) || defined(Unlit)
    // Cards move corners to a grid within the pixels, and some take depths from where these were: thin triangles seen from their
    // edge would show through all that stands before them
    const float Grid = 256;              // steps of a pixel
    vec2 steps = target.xy * 0.5 * Grid;
    if (gl_Position.w > 0)
        gl_Position.xy = floor(gl_Position.xy / gl_Position.w * steps + 0.5) / steps * gl_Position.w;
#endif
#if defined(CapCount) || defined(CapColour) || defined(Rims)
    uint key = texelFetch(order, int(instance.x)).x, solid = key & ((1u << CutOrderBits) - 1u);
    float scale = determinant(mat3(own[0].xyz, own[1].xyz, own[2].xyz)) * determinant(mat3(outer[0].xyz, outer[1].xyz, outer[2].xyz));
    uint rank = (key & (SolidIgnoresNormals - 1u)) >> CutOrderBits;  // where it is placed: see CutOrder::GetRank
    rank = (floatBitsToUint(uintBitsToFloat(rank << VolumeBitsLeftOut) * abs(scale)) + (1u << (VolumeBitsLeftOut - 1))) >> VolumeBitsLeftOut;
    cutOrder = rank << CutOrderBits | solid;
    uint power = 1u;
    for (int i = 0; i < 8; ++i) {
        powers[i / 4][i % 4] = power;
        power = power * solid % CutPrime;
    }
#ifndef Rims                             // it has a border all the same, as surfaces have
    if ((key & SolidIsOpen) != 0u) {     // nothing of it is there
        point.eye = vec3(0);
        gl_Position = vec4(2, 2, 2, 1);
    }
#endif
#endif
#if defined(Pen) && defined(Pieces)
    // Back to where its line begins, stretch by stretch
    const int MostSteps = 256;
    bool isLine = what.z != 0u && what.z != OfOutline, isPoint = what.z == StartAtPoint;
    int corner = int(what.x) + number / 2 * 2, firstCorner = isLine && !isPoint ? int(what.z) - 1 : corner, steps = 0;
    int at = int(where.w + texelFetch(corners, corner).x);
    vec3 begin = texelFetch(points, 2 * at).xyz;
    lineStart = projection * vec4(GetEye(begin, own, outer, center), 1);
    before = 0;
    for (; isThere && isLine && pen.y != 65535 && steps < MostSteps; ++steps) {
        if (isPoint ? begin == normal || at < int(where.w) + 2 || texelFetch(points, 2 * (at - 1)).xyz != begin ||
                          GetStart(at - 1) != normal
                    : corner == firstCorner)
            break;
        corner -= 2;
        at = isPoint ? at - 2 : int(where.w + texelFetch(corners, corner).x);
        begin = texelFetch(points, 2 * at).xyz;
        vec4 last = lineStart;
        lineStart = projection * vec4(GetEye(begin, own, outer, center), 1);
        before += GetLength(lineStart, last);
    }
    if (isThere && isPoint && pen.y != 65535 && steps < MostSteps && begin != normal)    // it begins before what is drawn
        before += GetLength(projection * vec4(GetEye(normal, own, outer, center), 1), lineStart);
    if (steps == MostSteps || (!isLine && pen.w != 0)) {
        begin = isPoint ? normal : texelFetch(points, 2 * int(where.w + (isLine ? texelFetch(corners, firstCorner).x : 0u))).xyz;
        lineStart = projection * vec4(GetEye(begin, own, outer, center), 1);
        before = -1;
    }
#endif
#ifdef Pieces
    if (!isThere)                        // beyond all that is seen
        gl_Position = vec4(2, 2, 2, 1);
#endif
#ifdef TellsBody                         // by its volume, and the place of its origin in ten-thousandths of the distance; by rounding …
    vec3 origin = GetEye(vec3(0), own, outer, center);       // … this may differ a little
    uint volume = texelFetch(order, int(instance.x)).x >> CutOrderBits;
    point.body = fract(origin / max(length(origin), 1e-30) * (1e4 / 256) + vec3(volume & 127u, volume >> 7 & 63u, 0) / vec3(128, 64, 1));
#endif
#ifdef FaceDepths
    point.wall = vec4(0);
    point.outwards = vec3(0);
#endif
#ifdef Outline                           // between a triangle that faces the eye and one that doesn't, or at a border
#ifdef Pieces
    if (what.z == OfOutline)             // others of the call show always
#endif
    {
        float nearer = abs(levelRule.w);
        mat3 inner = mat3(own[0].xyz, own[1].xyz, own[2].xyz), around = mat3(outer[0].xyz, outer[1].xyz, outer[2].xyz);
        vec3 sight = projection[2][3] == 0 ? vec3(0, 0, -1) : point.eye;
        float wall = floor(coordinates.x / WallStep + 0.5); // see InnerWall
        float saddle = floor(coordinates.y / SaddleStep + 0.5);
        vec2 folded = coordinates - vec2(wall * WallStep, saddle * SaddleStep);
        vec3 first = Turn(around, Turn(inner, normal)), second = Turn(around, Turn(inner, Unfold(folded)));
        const float Edgeways = -1e-5;    // walls along the sight turn away, however their normals are rounded
        float least = Edgeways * length(sight);
        if (normal != vec3(0) && dot(first, sight) < least * length(first) == dot(second, sight) < least * length(second)) {
            gl_Position.z = -2 * abs(gl_Position.w); // before all that is seen, where the line would be
        } else if (normal == vec3(0)) {
            const float Around = 2.5;    // pixels; at its end nobody knows how the line runs
            float pixel = 2 * gl_Position.w / (projection[0][0] * target.x), size = coordinates.x * length(own[0].xyz) * length(outer[0].xyz);
            // Of what isn't round it lies on an edge, and is hidden where that is
            nearer = size > 0 ? min(nearer, ComeBefore((size + Around * pixel) * normalize(sight))) : 0;
        } else {
            first = normalize(first);
            second = normalize(second);
            vec3 away = normalize(sight);
            float turned = dot(first, away), facing = -dot(second, away);
            // The wall of a hole lies behind its triangles, and what fills it stands before the rim by as much. What lies
            // flat on the rim hides it, though it be as thin as this part of that.
            float hollow = (length(normal) - 1) * length(own[0].xyz) * length(outer[0].xyz);
            if (hollow > 0 && turned > -Edgeways && gl_Position.z > -gl_Position.w) {
#ifdef FaceDepths                        // these tell both apart
                const float LeastTurned = 0.05;
                point.wall = vec4(first, hollow);
                point.outwards = normalize(second - first * dot(first, second));
#ifdef BehindFaces
                float way = 0;
#else
                float way = hollow / max(turned, LeastTurned);
#endif
#else
                const float LeastTurned = 0.3, Thin = 0.6;
                float way = hollow * min(1 / max(turned, LeastTurned), Thin / facing);
#endif
                vec4 nearer = projection * vec4(point.eye - way * away, 1);
                gl_Position.z = (nearer.w > 0 ? max(nearer.z / nearer.w, -1) : -1) * gl_Position.w;
            }
            // Half of a line beside a round or steep surface would be covered. One that is seen from its edge covers nothing
            const float Round = 0.8, Sharp = 0.62, Steep = 0.06, Edgewise = 0.002;
            float seen = max(-turned, facing);
            vec3 outwards = first + second;
            bool isTube = false, hasSize = length(normal) < 0.9999;
            bool isRound = dot(first, second) > (hasSize ? Sharp : Round);              // thin rods have few sides
            // Both ends of a long edge step aside alike, though one of them may lie behind the eye
            vec2 side = outwards.xy;
            float steep = seen;
            if (!isRound && projection[2][3] != 0) {
                vec3 along = cross(first, second), across = cross(along, sight);
                side = across.xy * sign(dot(across, outwards));
                steep *= length(along) * length(sight) / max(length(across), 1e-30);
            }
            if (!isRound)
                nearer = 0;              // it is hidden where the edge is
            float size = -hollow / length(normal); // a radius; of sharp edges the width of a side
#ifdef FaceDepths                        // both sides of one that is hardly wider than a line lie on its axis, before what it covers
            const float Thin = 2, Before = 1.2; // pixels; radii
            bool isAlone = dashes.w == 0; // else its face shows
            isTube = isAlone && hasSize && isRound && size * projection[0][0] * target.x < Thin * gl_Position.w;
            if (isTube) {
                point.eye -= size * (normalize(outwards) + Before * away);
                gl_Position = projection * vec4(point.eye, 1);
            }
#endif
            // Faces step back by their slope in a pixel. So does the inner outline of a thin wall, else it shows beside the outer one
            const float ThinWall = 1.5, Farther = 6; // pixels
            float pixel = 2 * gl_Position.w / (projection[0][0] * target.x);
            if (hasSize && isRound && nearer > 0) { // of rods, no farther than they reach: cloth may hang close before them
                const float Around = 1.25;           // pixels
                float along = dot(normalize(cross(first, second)), away), slope = abs(along) * inversesqrt(max(1 - along * along, 1e-4));
                nearer = min(nearer, ComeBefore((size + (Around + slope) * pixel) * away));
            }
#ifdef FaceDepths                        // where a side is narrower than the line the next one would cover that: it lies on the next one
            const float Narrow = 1.5, Near = 6; // pixels
            if (isAlone && hasSize && !isRound && size < Near * pixel) {
                vec3 along = normalize(cross(first, second)), across = cross(along, away);
                float tilt = max(dot(across, across), 1e-4), way = size * min(sqrt(max(tilt - seen * seen, 0)) / tilt, Before);
                if (size * seen < Narrow * pixel * sqrt(tilt)) {
                    vec3 there = point.eye - way * away - sign(dot(across, outwards)) * size * seen / tilt * across;
                    vec4 edge = projection * vec4(there, 1);
                    gl_Position.z = edge.z / edge.w * gl_Position.w;
                    point.wall.w = -0.5 * way;
                    point.outwards = sign(dot(across, outwards)) * pixel * across;
#if !defined(Cut) && !defined(Fenced)    // these ask for the line's own place
                    point.wall.xyz = point.eye - there;
                    point.eye = there;   // what hides their common edge hides the line
#endif
                }
            }
#endif
#if !defined(FaceDepths) && !defined(Cut) && !defined(Fenced)
            if (wall > 0 && hasSize && !isRound) { // a rim: what touches it may have more sides, and stand out before its chords
                const float Most = 0.5, LeastSeen = 0.2; // pixels
                point.eye -= min(size * exp2(-wall), Most * pixel) / max(seen, LeastSeen) * away;
            }
#endif
            if (wall > 0 && isRound && !isTube && wall * -hollow < ThinWall * WallSteps * pixel * length(normal)) {
                float slope = sqrt(max(1 - seen * seen, 0)) / max(seen, Steep);
                vec4 farther = projection * vec4(point.eye + Farther * slope * pixel * away, 1);
                gl_Position.z = farther.z / farther.w * gl_Position.w;
            }
#ifdef Cut
            bool staysThere = isTube || IsOnBorder(point.eye, cross(first, second), sight, pixel);
#else
            bool staysThere = isTube;
#endif
            if (levelRule.w >= 0 && !staysThere && (isRound || (steep < Steep && steep > Edgewise)) && side != vec2(0)) {
                // Into the next row or column, by half a pixel. Lines that meet step aside alike, and stay joined. A hair
                // less: where two bodies touch one of their lines shows in the pixel between them, wherever that lies
                const float Step = 0.98;
                vec2 aside = abs(side.x) > abs(side.y) ? vec2(sign(side.x), 0) : vec2(0, sign(side.y));
                gl_Position.xy += Step * aside / target.xy * gl_Position.w;
            }
            if (saddle > 0 && !isTube) {
                const float Back = 0.99999;      // of the picture: glass has nothing there that would hide the line
                const float OfFaces = 30;        // pixels
                float scale = length(own[0].xyz) * length(outer[0].xyz);
#ifndef Pieces
                int texel = 2 * gl_VertexID;
#endif
                vec3 from = inner * (around * sight);
                float way = GetStep(normalize(normal), normalize(Unfold(folded)), from, texel + 2 * (3 - int(saddle)), 2 * saddle - 3,
                                    OfFaces * pixel / scale);
                if (way > 0)
                    nearer = max(ComeBefore(-way * scale * away), gl_Position.z - Back * gl_Position.w);
            }
        }
        gl_Position.z -= nearer;
    }
#endif
#ifdef Levels
#ifdef Pieces
    int level = int(what.w);
#endif
    if (!IsAtLevel(level, own, outer, center))
        gl_Position = vec4(2, 2, 2, 1);
#endif

    uint bytes = colour;
#if defined(LeafColours) || defined(Pieces)
#ifndef Pieces
    uint colourPlace = uint(leafColour);
#endif
#ifdef CapColour                         // one for the whole cut, whatever faces lie behind it
    if ((colourPlace & IsOfSolid) != 0u)
        colourPlace &= ~OtherColour;
#endif
    if ((colourPlace & OtherColour) != OtherColour)
        bytes = texelFetch(leafColours, int(instance.x))[colourPlace & OtherColour];
#endif
#ifdef PointColours                      // see DrawnLines
    uvec2 halves = uvec2(coordinates);
    bytes = halves.x >> 8 | (halves.x & 255u) << 8 | (halves.y >> 8) << 16 | (halves.y & 255u) << 24;
#endif
    vec4 forced = texelFetch(frames, frame + 4);
    vec4 shown = forced.w < 0 ? vec4(bytes & 255u, bytes >> 8 & 255u, bytes >> 16 & 255u, bytes >> 24) : forced;
#if defined(LeafColours) || defined(Pieces)
    if (forced.w < -1 && texelFetch(leafColours, int(instance.x)).w < (forced.w < -2 ? KeptByLines : KeptByAll))
        shown = vec4(floor(forced.rgb + 0.5), (colourPlace & KeepsOpacity) != 0u ? shown.a : 255);
#endif
    point.colour = shown / 255.0;
#if defined(Rims) || defined(AtEdges)
    bool isBlack = blackLines != 0;
#if defined(LeafColours) || defined(Pieces)
    if (blackLines == 2) {
        uint owner = texelFetch(leafColours, int(instance.x)).w;
        isBlack = forced.w < 0 && (forced.w < -1 && owner < KeptByLines ? forced.w == LentToFaces : (owner & LentToLines) == 0u);
    }
#endif
    if (isBlack)
        point.colour.rgb = vec3(0);
#endif
#if defined(Symbols) || defined(Pixels)
    gl_Position.z -= GetHair(gl_Position.w);                      // as far as any line
#elif defined(LitLine)                   // the rod may lie on a face, of which another place is seen beside its middle: IsUnderFace
    const float Widest = 0.72;           // radius that has no faces, in pixels
    vec3 sight = projection[2][3] == 0 ? vec3(0, 0, -1) : normalize(point.eye);
    float pixel = 2 * gl_Position.w / (abs(projection[0][0]) * target.x);
    float radius = min(coordinates.x * length(own[0].xyz) * length(outer[0].xyz), Widest * pixel);
    vec4 nearer = projection * vec4(point.eye - (NearSide * radius + pixel) * sight, 1);
    if (gl_Position.w > 0 && nearer.w > 0)
        gl_Position.z = max(nearer.z / nearer.w, -1) * gl_Position.w;
#elif !defined(Lit) && !defined(Unlit)
    gl_Position.z -= GetPrecedence(point.colour.rgb) * GetHair(gl_Position.w);
#endif
#ifdef Joined
    last = next = vec4(0);
    if (isThere && isLine && !isPoint && pen.y == 65535 && point.colour.a < 1) {
        int stretch = int(what.x) + number / 2 * 2, first = int(what.z) - 1;
        last.w = -1;
        if (stretch > first) {
            last = projection * vec4(GetEye(GetPoint(where.w, stretch - 2), own, outer, center), 1);
            vec4 begin = projection * vec4(GetEye(GetPoint(where.w, first), own, outer, center), 1);
            vec4 end = projection * vec4(GetEye(GetPoint(where.w, stretch + 1), own, outer, center), 1);
            if (GetLength(begin, end) < 0.5 && min(begin.w, end.w) > 0)
                next = projection * vec4(GetEye(GetPoint(where.w, first + 1), own, outer, center), 1);
        }
    }
#endif
#ifdef LeafMaterials
    uint kept = texelFetch(leafColours, int(instance.x)).w;
    material = int(kept & (LentToLines - 1u));
    if (forced.w >= 0 || forced.w == Highlight || kept >= KeptByAll)
        material = ~material;
#endif
#ifdef Tinted
    point.colour *= tint;
#endif
#ifdef Lit
    mat3 around = mat3(outer[0].xyz, outer[1].xyz, outer[2].xyz), inner = mat3(own[0].xyz, own[1].xyz, own[2].xyz);
#ifdef Band                              // as bright as what is round
    const vec2 Even = vec2(0.72, 2.5);   // radii in pixels: up to the first one it is lit alike over its width
    float pixels = radius * abs(projection[0][0]) * target.x / (2 * gl_Position.w);
    float bend = smoothstep(Even.x, Even.y, pixels);
    point.normal = coordinates.y == 0 ? 0.54 * nearer + 0.84 * bend * sign(coordinates.x) * aside : way;
    point.rod = vec4(way, coordinates.y == 0 ? 1 - bend : 0);
#else
    if (normal != vec3(0))
        point.normal = Turn(around, Turn(inner, normal));
    else                                 // none: how triangles turn tells outside, in a mirror the other way
        point.normal = vec3(0, 0, NoNormal * sign(determinant(around) * determinant(inner)));
#endif
#if defined(CapCount) || defined(CapColour) || defined(Rims)
    if ((key & SolidIgnoresNormals) != 0u)
        point.normal = vec3(0, 0, NoNormal * sign(determinant(around) * determinant(inner)));
    if ((key & SolidIsInwards) != 0u)
        point.normal = -point.normal;
#elif defined(LeafColours) || defined(Pieces)
    if ((colourPlace & IsInwards) != 0u)
        point.normal = -point.normal;
#endif
#endif
#ifdef Textured
    point.coordinates = vec3(coordinates, 0);
#endif
#if defined(OnFaces) && !defined(Pen)
    StandOnFace();
#endif
#ifdef Symbols                           // whole pixels, also in samples
    float rest = fract(target.z * 0.5);  // of an odd size a pixel is in the middle
    symbolMiddle = floor((gl_Position.xy / gl_Position.w * 0.5 + 0.5) * target.xy - corner.zw + 0.5 - rest) + rest;
    gl_Position.xy = (symbolMiddle / target.xy * 2 - 1) * gl_Position.w;
    gl_PointSize = target.z;
#else
    gl_PointSize = 1;
#endif
#ifdef ClipsAtCut
    gl_ClipDistance[0] = FindRoomBeforeCut(point.eye, 2 * gl_Position.w / (abs(projection[0][0]) * target.x));
#endif
#ifdef Pixels                            // the corner lies a number of whole pixels from the place
    vec2 pixel = floor((gl_Position.xy / gl_Position.w * 0.5 + 0.5) * target.xy - corner.zw + 0.5) + tint.xy;
    vec2 atPixel = (pixel / target.xy * 2 - 1) * gl_Position.w;
#if defined(Fenced) && !defined(Cut)     // a fence cuts it where it runs, planes leave it whole or take all of it
    point.eye.xy += (atPixel - gl_Position.xy) / vec2(projection[0][0], projection[1][1]);
#endif
    gl_Position.xy = atPixel;
    point.coordinates = vec3(tint.zw, 0);
#endif
}
)";

/// As shaders read them, whatever language the host has chosen.
std::string GetText(float number)
{
    char digits[32];
    return {digits, std::to_chars(digits, std::end(digits), number).ptr};
}
std::string GetText(int number)
{
    return std::to_string(number);
}
std::string GetText(std::uint32_t number)
{
    return std::to_string(number) + 'u';
}

} // namespace

std::string GetShaderStart(std::uint32_t kind)
{
    static const char* const names[ProgramKind::Count] = {
        "Lit",      "Textured",   "MadeCoordinates", "Tinted",       "Cut",        "Fenced",      "Pen",
        "Symbols",  "Pixels",     "LeafColours",     "Pieces",       "Backs",      "Fronts",      "LeafMaterials",
        "CapCount", "CapColour",  "Normals",         "Facing",       "Shining",    "Levels",      "Outline",
        "Unlit",    "Rims",       "AtEdges",         "PointColours", "FaceDepths", "BehindFaces", "UnderFaces",
        "OnFaces",  "StepsLater", "Joined",          "SmoothCut"};
    std::string text = "#version 330 core\n";
    const bool isCrowd = (kind & ProgramKind::CapCrowd) == ProgramKind::CapCrowd;
    if (isCrowd)
        kind &= ~std::uint32_t{ProgramKind::CapColour};
    const bool isParted = (kind & ProgramKind::Parted) == ProgramKind::Parted;
    if (isParted)
        kind &= ~std::uint32_t{ProgramKind::Joined};
    const bool awaitsSteps = (kind & ProgramKind::AwaitsSteps) == ProgramKind::AwaitsSteps;
    if (awaitsSteps)
        kind &= ~std::uint32_t{ProgramKind::AwaitsSteps};
    const bool isBand = (kind & ProgramKind::Band) == ProgramKind::Band;
    if (isBand)
        kind &= ~std::uint32_t{ProgramKind::Band};
    const bool isLitLine = (kind & ProgramKind::LitLine) == ProgramKind::LitLine;
    if ((kind & ProgramKind::SortedLine) == ProgramKind::SortedLine)
        kind &= ~std::uint32_t{ProgramKind::Backs};
    if (isLitLine)
        kind &= ~std::uint32_t{ProgramKind::LitLine};
    if (kind & (ProgramKind::Joined | ProgramKind::SmoothCut))
        text += "#extension GL_ARB_sample_shading : enable\n";
    const auto define = [&](const char* name, auto value) {
        text += std::string("#define ") + name + ' ' + GetText(value) + '\n';
    };
    for (int i = 0; i < ProgramKind::Count; ++i)
        if (kind >> i & 1)
            define(names[i], 1);
    if (isParted)
        define("Parted", 1);
    if (awaitsSteps)
        define("AwaitsSteps", 1);
    if (isBand)
        define("Band", 1);
    if (isLitLine)
        define("LitLine", 1);
    text += kind & ProgramKind::Tinted ? "#define PointColour vec4 colour\n" : "#define PointColour flat vec4 colour\n";
    // The wall of a hole that the eye doesn't see: its normal, and how far it lies behind its triangles; and out of the hole
    text += kind & ProgramKind::FaceDepths ? "#define HoleBeside flat vec4 wall; flat vec3 outwards;\n"
                                           : "#define HoleBeside\n";
    // Faces in the planes of cuts are marked by their body, for its edges
    const bool tellsBody = kind & ProgramKind::Rims || (kind & ProgramKind::Cut && kind & ProgramKind::UnderFaces);
    text += tellsBody ? "#define TellsBody\n#define Body flat vec3 body;\n" : "#define Body\n";
    // What one point hands on, in all shaders
    text += std::string("#define OnePoint Point { vec3 eye; ") + (kind & ProgramKind::Lit ? "vec3 normal; " : "") +
            (isBand ? "vec4 rod; " : "") + (kind & ProgramKind::Textured ? "vec3 coordinates; " : "") +
            "PointColour; HoleBeside Body }\n";
    if (ProgramKind::ClipsAtCut(kind))
        define("ClipsAtCut", 1);
    define("MaxLights", View::MaxLights);
    define("MaxPlanes", View::MaxPlanes);
    define("MaxSamples", View::MaxSamples);
    define("MaxFences", View::MaxFences);
    define("MaxFencePoints", View::MaxFencePoints);
    define("SymbolSize", SymbolSize);
    define("SymbolNumbers", SymbolNumbers);

    // Colours and pieces
    define("OtherColour", LeafColours::Other);
    define("KeepsOpacity", LeafColours::KeepsOpacity);
    define("IsInwards", LeafColours::IsInwards);
    define("IsOfSolid", LeafColours::IsOfSolid);
    define("KeptByAll", LeafColours::KeptByAll);
    define("KeptByLines", LeafColours::KeptByLines);
    define("LentToLines", LeafColours::LentToLines);
    define("LentToFaces", Frame::LentToFaces);
    define("Highlight", Frame::Highlight);
    define("ColourShift", int{Piece::ColourShift});
    define("StartAtPoint", Piece::StartAtPoint);
    define("OfOutline", Piece::OfOutline);
    define("WallStep", InnerWall::Step);
    define("WallSteps", InnerWall::StepsOfRadius);
    define("SaddleStep", ShapePoint::SaddleStep);

    // Lines in one place
    const auto& weights = LinePrecedence::Weights;
    text += "const vec3 PrecedenceWeights = vec3(" + GetText(weights[0]) + ", " + GetText(weights[1]) + ", " +
            GetText(weights[2]) + ");\n";
    define("ForegroundPrecedence", LinePrecedence::OfForeground);
    define("HighlightPrecedence", LinePrecedence::OfHighlight);
    define("FinestDepth", LineDepths::Finest);
    define("PixelsOfHighlights", LineDepths::PixelsOfHighlights);
    define("StepsOfHighlights", LineDepths::StepsOfHighlights);
    define("CellSize", NearestDepths::CellSize);
    define("HairOfCuts", LineDepths::HairOfCuts);
    define("RoundingOfCuts", LineDepths::RoundingOfCuts);
    define("RiseOfCuts", LineDepths::RiseOfCuts);
    define("KeptMark", LineDepths::KeptMark);
    define("EdgeOfCut", LineDepths::EdgeOfCut);
    define("EndingWall", LineDepths::EndingWall);

    // Cuts
    // Among the directions of rims, which end at a half; and less than a step between these
    text += "const float KeptFace = 0.75, GoneFace = 0.9, CoveredBorder = 0.03;\n";
    text += "const float MostLineWidth = 255;\n";             // that an opacity tells
    define("RimsAtOnce", ProgramKind::RimsAtOnce);
    define("RimEnds", 2 * ProgramKind::RimsAtOnce + 4); // and a face in one of the planes
    if (isCrowd)
        define("CapCrowd", 1);
    define("CrowdCounts", 4096); // two share a number
    define("MostSolids", 7);     // that are told apart by the sums of their numbers
    define("CutOrderBits", int{CutOrder::NumberBits});
    define("VolumeBitsLeftOut", int{CutOrder::BitsLeftOut});
    define("CutPrime", CutOrder::Prime);
    define("SolidIgnoresNormals", CutOrder::IgnoresNormals);
    define("SolidIsOpen", CutOrder::IsOpen);
    define("SolidIsInwards", CutOrder::IsInwards);
    text += "const int Inverses[8] = int[](0"; // by the prime
    for (std::uint32_t number = 1, inverse; number < 8; ++number) {
        for (inverse = 1; inverse * number % CutOrder::Prime != 1;)
            ++inverse;
        text += ", " + std::to_string(inverse);
    }
    text += ");\n";
    return text + Common;
}

std::string GetRoomText()
{
    return RoomText;
}

std::string GetVertexShader(std::uint32_t kind)
{
    return GetShaderStart(kind) + (ProgramKind::ClipsAtCut(kind) ? RoomText : "") + VertexText;
}

} // namespace QRTInternal
