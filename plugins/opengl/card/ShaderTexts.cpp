#include "opengl/card/ShaderTexts.h"

#include "clipping/CutOrder.h"
#include "opengl/card/Piece.h"
#include "opengl/card/Symbols.h"
#include "opengl/card/View.h"

namespace QRTInternal {

namespace {

/// What all texts share: the names of the kind, the view, and what one point hands on.
const char* const Common = R"(
const float NoNormal = 1e-30;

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
    vec4 closing;                       // planes of the cap, planes that have rims, and edges, behind the tree of cuts
    vec4 glow;                          // of things: how strongly by their shine, and by themselves
    vec4 levelPlane;                    // how far before the eye that chose the levels of detail a point lies
    vec4 levelRule;                     // the deviation that can't be seen one before it, more for a radius, 1 / eye's scale;
                                        // and how far outlines come nearer, below 0 from their own place
    vec4 dashes;                        // of hidden lines: the pixel where all begin, and whether they do
    vec4 roundPlace, roundAxis, roundRange; // see RoundCut
    vec4 fences[2 * MaxFences];         // two columns each: from the eye's frame into the polygon's
    vec4 fenceCircles[MaxFences];       // the middle, and the squares of the radii within and round the polygon
    vec4 fencePoints[MaxFencePoints];   // x, y, the number of the fence and where its points end
};
)";

const char* const VertexText = R"(
#ifdef Pieces                            // see Piece and ShapePoint in Shape.h: two texels each
uniform usamplerBuffer pieces;
uniform samplerBuffer points;
uniform usamplerBuffer corners;
uniform ivec2 cut;                       // the first piece, corners of each
#else
layout(location = 0) in vec3 place;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec2 coordinates;
layout(location = 3) in vec4 tint;
layout(location = 4) in uvec2 instance;  // the leaf, the frame that it stands in
layout(location = 5) in uint colour;     // its bytes
#endif

uniform samplerBuffer leaves;            // three columns of each matrix
uniform samplerBuffer frames;            // the same into the eye's frame, and a colour that is forced on all; see Frame
#if defined(LeafColours) || defined(Pieces) || defined(LeafMaterials)
uniform usamplerBuffer leafColours;      // three of each leaf, and its material
uniform int leafColour;                  // the one of this shape
#endif
#ifdef LeafMaterials
flat out int material;
#endif
#ifdef Levels
uniform samplerBuffer levels;            // see LevelRow
#ifndef Pieces
uniform int level;                       // its row
#endif
#endif

out Point
{
    vec3 eye;
#ifdef Lit
    vec3 normal;
#endif
#ifdef Textured
    vec3 coordinates;
#endif
    PointColour;
    HoleBeside
} point;
#if defined(CapCount) || defined(CapColour) || defined(Rims)
uniform usamplerBuffer order;            // of leaves in cuts: see CutOrder
flat out uint cutOrder;
flat out vec4 powers[2];                 // of the solid's number, by the prime, from 0 to 7
#endif
#ifdef Symbols
flat out vec2 symbolMiddle;              // in pixels
#endif
#if defined(Pen) && defined(Pieces)
uniform vec4 pen;
flat out vec4 lineStart;                 // of the line to which this stretch belongs
flat out float isOfShape;                // 1: nobody knows that line, and this is a place of its shape
#endif
invariant gl_Position;

vec3 Turn(mat3 columns, vec3 direction)  // as normals turn: outside stays outside, also in a mirror
{
    mat3 turned = mat3(cross(columns[1], columns[2]), cross(columns[2], columns[0]), cross(columns[0], columns[1]));
    return direction * turned * sign(dot(columns[0], turned[0]));
}

#ifdef Outline
vec3 Unfold(vec2 place)                  // see DrawnLines
{
    vec3 normal = vec3(place, 1 - abs(place.x) - abs(place.y));
    if (normal.z < 0)
        normal.xy = (1 - abs(place.yx)) * vec2(place.x < 0 ? -1 : 1, place.y < 0 ? -1 : 1);
    return normal;
}
#endif

#ifdef Levels
bool IsAtLevel(int row, vec4 own[3], vec4 outer[3])
{
    vec4 sphere = texelFetch(levels, 2 * row), sags = texelFetch(levels, 2 * row + 1), center = vec4(sphere.xyz, 1);
    vec4 placed = vec4(dot(own[0], center), dot(own[1], center), dot(own[2], center), 1);
    vec4 eye = vec4(dot(outer[0], placed), dot(outer[1], placed), dot(outer[2], placed), 1);
    float scale = length(own[0].xyz) * length(outer[0].xyz) * levelRule.z;
    float sag = (dot(levelPlane, eye) / scale + levelRule.y * sphere.w) * levelRule.x;
    return sags.x <= sag && sag < sags.y;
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
    int leaf = int(instance.x) * 3, frame = int(instance.y) * 4;
    vec4 own[3], outer[3];
    for (int i = 0; i < 3; ++i) {
        own[i] = texelFetch(leaves, leaf + i);
        outer[i] = texelFetch(frames, frame + i);
    }
    // Far from the origin of the scene a part keeps its shape: large numbers are summed apart from small ones.
    vec3 turned = vec3(dot(own[0].xyz, place), dot(own[1].xyz, place), dot(own[2].xyz, place));
    vec4 origin = vec4(own[0].w, own[1].w, own[2].w, 1);
    for (int i = 0; i < 3; ++i)
        point.eye[i] = dot(outer[i].xyz, turned) + dot(outer[i], origin);
    gl_Position = projection * vec4(point.eye, 1);
#if defined(CapCount) || defined(CapColour) || defined(Rims)
    uint key = texelFetch(order, int(instance.x)).x, solid = key & ((1u << CutOrderBits) - 1u);
    cutOrder = key & (SolidIgnoresNormals - 1u);
    uint power = 1u;
    for (int i = 0; i < 8; ++i) {
        powers[i / 4][i % 4] = power;
        power = power * solid % CutPrime;
    }
    if ((key & SolidIsOpen) != 0u) {     // nothing of it is there
        point.eye = vec3(0);
        gl_Position = vec4(2, 2, 2, 1);
    }
#endif
#if defined(Pen) && defined(Pieces)
    bool hasCorner = what.z != 0u && what.z != StartAtPoint && what.z != OfOutline;
    int startCorner = hasCorner ? int(what.z) - 1 : int(what.x) + number / 2 * 2;
    vec3 startPlace = texelFetch(points, 2 * int(where.w + texelFetch(corners, startCorner).x)).xyz, startEye;
    if (what.z == StartAtPoint)
        startPlace = normal;
    isOfShape = pen.w != 0 && (what.z == 0u || what.z == OfOutline) ? 1 : 0;
    if (isOfShape != 0)
        startPlace = texelFetch(points, 2 * int(where.w)).xyz;
    vec4 startInFrame = vec4(dot(own[0], vec4(startPlace, 1)), dot(own[1], vec4(startPlace, 1)), dot(own[2], vec4(startPlace, 1)), 1);
    for (int i = 0; i < 3; ++i)
        startEye[i] = dot(outer[i], startInFrame);
    lineStart = projection * vec4(startEye, 1);
#endif
#ifdef Pieces
    if (!isThere)                        // beyond all that is seen
        gl_Position = vec4(2, 2, 2, 1);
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
        mat3 inner = mat3(own[0].xyz, own[1].xyz, own[2].xyz), around = mat3(outer[0].xyz, outer[1].xyz, outer[2].xyz);
        vec3 sight = projection[2][3] == 0 ? vec3(0, 0, -1) : point.eye;
        vec3 first = Turn(around, Turn(inner, normal)), second = Turn(around, Turn(inner, Unfold(coordinates)));
        if (normal != vec3(0) && dot(first, sight) < 0 == dot(second, sight) < 0) {
            gl_Position.z = -2 * abs(gl_Position.w); // before all that is seen, where the line would be
        } else if (normal != vec3(0)) {
            first = normalize(first);
            second = normalize(second);
            vec3 away = normalize(sight);
            float turned = dot(first, away), facing = -dot(second, away);
            // The wall of a hole lies behind its triangles, and what fills it stands before the rim by as much. What lies
            // flat on the rim hides it, though it be as thin as this part of that.
            float hollow = (length(normal) - 1) * length(own[0].xyz) * length(outer[0].xyz);
            if (hollow > 0 && turned > 0 && gl_Position.z > -gl_Position.w) {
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
            // Half of a line beside a round or steep surface would be covered
            const float Round = 0.8, Steep = 0.06;
            vec3 outwards = first + second;
            vec2 side = outwards.xy * -sight.z + sight.xy * outwards.z;
            if (levelRule.w >= 0 && (dot(first, second) > Round || max(-turned, facing) < Steep) && side != vec2(0))
                gl_Position.xy += normalize(side) / target.xy * gl_Position.w;
        }
        gl_Position.z -= abs(levelRule.w) * gl_Position.w;
    }
#endif
#ifdef Levels
#ifdef Pieces
    int level = int(what.w);
#endif
    if (!IsAtLevel(level, own, outer))
        gl_Position = vec4(2, 2, 2, 1);
#endif

    uint bytes = colour;
#if defined(LeafColours) || defined(Pieces)
#ifndef Pieces
    uint colourPlace = uint(leafColour);
#endif
#ifdef CapColour                         // one for the whole cut, whatever faces lie behind it
    if ((colourPlace & OtherColour) != OtherColour)
        colourPlace &= ~OtherColour;
#endif
    if ((colourPlace & OtherColour) != OtherColour)
        bytes = texelFetch(leafColours, int(instance.x))[colourPlace & OtherColour];
#endif
#ifdef PointColours                      // see DrawnLines
    uvec2 halves = uvec2(coordinates);
    bytes = halves.x >> 8 | (halves.x & 255u) << 8 | (halves.y >> 8) << 16 | (halves.y & 255u) << 24;
#endif
    vec4 forced = texelFetch(frames, frame + 3);
    vec4 shown = forced.w < 0 ? vec4(bytes & 255u, bytes >> 8 & 255u, bytes >> 16 & 255u, bytes >> 24) : forced;
#if defined(LeafColours) || defined(Pieces)
    if (forced.w < -1 && texelFetch(leafColours, int(instance.x)).w < (forced.w < -2 ? KeptByLines : KeptByAll))
        shown = vec4(floor(forced.rgb + 0.5), (colourPlace & KeepsOpacity) != 0u ? shown.a : 255);
#endif
    point.colour = shown / 255.0;
#ifdef LeafMaterials
    material = int(texelFetch(leafColours, int(instance.x)).w & (KeptByLines - 1u));
#endif
#ifdef Tinted
    point.colour *= tint;
#endif
#ifdef Lit
    mat3 around = mat3(outer[0].xyz, outer[1].xyz, outer[2].xyz), inner = mat3(own[0].xyz, own[1].xyz, own[2].xyz);
    if (normal != vec3(0))
        point.normal = Turn(around, Turn(inner, normal));
    else                                 // none: how triangles turn tells outside, in a mirror the other way
        point.normal = vec3(0, 0, NoNormal * sign(determinant(around) * determinant(inner)));
#if defined(CapCount) || defined(CapColour) || defined(Rims)
    if ((key & SolidIgnoresNormals) != 0u)
        point.normal = vec3(0, 0, NoNormal * sign(determinant(around) * determinant(inner)));
    if ((key & SolidIsInwards) != 0u)
        point.normal = -point.normal;
#endif
#endif
#ifdef Textured
    point.coordinates = vec3(coordinates, 0);
#endif
#ifdef Symbols                           // whole pixels, also in samples
    float rest = fract(target.z * 0.5);  // of an odd size a pixel is in the middle
    symbolMiddle = floor((gl_Position.xy / gl_Position.w * 0.5 + 0.5) * target.xy - corner.zw + 0.5 - rest) + rest;
    gl_Position.xy = (symbolMiddle / target.xy * 2 - 1) * gl_Position.w;
    gl_PointSize = target.z;
#else
    gl_PointSize = 1;
#endif
#ifdef Pixels                            // the corner lies a number of whole pixels from the place
    vec2 pixel = floor((gl_Position.xy / gl_Position.w * 0.5 + 0.5) * target.xy - corner.zw + 0.5) + tint.xy;
    gl_Position.xy = (pixel / target.xy * 2 - 1) * gl_Position.w;
    point.coordinates = vec3(tint.zw, 0);
#endif
}
)";

/// Widens a line to a band, and tells where its pattern runs.
const char* const PenText = R"(
layout(lines) in;
layout(triangle_strip, max_vertices = 4) out;

uniform vec4 pen;                        // width in pixels, pattern, its ratio, and whether it runs on
in Point
{
    vec3 eye;
    PointColour;
    HoleBeside
} ends[];
out Point
{
    vec3 eye;
    PointColour;
    HoleBeside
} point;
flat out vec4 middle;                    // both ends of the line in pixels
flat out vec2 patternStart;
#ifdef Pieces
flat in vec4 lineStart[];
flat in float isOfShape[];
#endif

void main()
{
    vec4 first = gl_in[0].gl_Position, second = gl_in[1].gl_Position;
    float near0 = first.z + first.w, near1 = second.z + second.w;
    if (near0 < 0 && near1 < 0)
        return;
    vec3 firstEye = ends[0].eye, secondEye = ends[1].eye;
    if (near0 < 0) {                     // behind the eye there are no pixels
        float part = near0 / (near0 - near1);
        first = mix(first, second, part);
        firstEye = mix(firstEye, secondEye, part);
    } else if (near1 < 0) {
        float part = near1 / (near1 - near0);
        second = mix(second, first, part);
        secondEye = mix(secondEye, firstEye, part);
    }

    vec2 from = (first.xy / first.w * 0.5 + 0.5) * target.xy, to = (second.xy / second.w * 0.5 + 0.5) * target.xy;
    vec2 pixelOfStart = from;
#ifdef Pieces
    vec4 start = lineStart[0];           // behind the eye the edge of the window serves all stretches
    pixelOfStart = start.w > 0 && start.z + start.w > 0 ? (start.xy / start.w * 0.5 + 0.5) * target.xy : vec2(0);
#endif
    vec2 along = to - from;
    float size = length(along);
    along = size > 0 ? along / size : vec2(1, 0);
    vec4 drawn = vec4(from, to);
#ifdef Pieces
    const float Bits = 16;               // of a pattern
    if (isOfShape[0] != 0 && size > Bits * pen.z)
        pixelOfStart = from;
    else if (isOfShape[0] != 0 && (abs(along.x) >= abs(along.y) ? along.x : along.y) < 0)
        drawn = vec4(to, from);          // all run the same way
#endif
    vec2 across = vec2(-along.y, along.x) * pen.x * 0.5;
    vec2 over = along * pen.x * (pen.y == 65535 ? 0.5 : 0.06);     // bands of a curve close up
    for (int corner = 0; corner < 4; ++corner) {
        bool atStart = corner < 2;
        vec4 end = atStart ? first : second;
        vec2 pixel = (atStart ? from - over : to + over) + ((corner & 1) == 0 ? across : -across);
        gl_Position = vec4((pixel / target.xy * 2 - 1) * end.w, end.zw);
        point.eye = atStart ? firstEye : secondEye;
        point.colour = ends[atStart ? 0 : 1].colour;
        middle = drawn;
        patternStart = pixelOfStart;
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
in Point
{
    vec3 eye, normal;
    PointColour;
} ends[];
flat in uint cutOrder[];
out Point
{
    vec3 eye, normal;
    PointColour;
} point;
flat out vec3 outwards;
flat out uint rimOrder;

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
            point.eye = mix(ends[from].eye, ends[to].eye, clamp(heights[from] / (heights[from] - heights[to]), 0, 1));
            point.normal = normal;
            point.colour = ends[from].colour;
            outwards = plane.xyz;
            rimOrder = cutOrder[0];
            gl_Position = projection * vec4(point.eye, 1);
            EmitVertex();
        }
        EndPrimitive();
    }
}
)";

/// Planes, cuts and fences.
const char* const CutText = R"(
uniform samplerBuffer cuts;              // two texels a node: see CutNode. Then what is being closed: see View
#ifdef Fenced
bool IsFencedOff(vec3 place)                     // a ray to the right crosses the border of a prism an odd number of times, or not
{
    int count = int(counts.y), end;
    for (int first = 0; first < count; first = end) {
        int fence = int(fencePoints[first].z);
        end = int(fencePoints[first].w);
        vec4 eye = vec4(place, 1), circles = fenceCircles[fence];
        vec2 here = vec2(dot(fences[2 * fence], eye), dot(fences[2 * fence + 1], eye)), off = here - circles.xy;
        float distance = dot(off, off);
        bool inside = distance < circles.z;
        for (int at = inside || distance > circles.w ? end : first; at < end; ++at) {
            vec2 a = fencePoints[at].xy, b = fencePoints[at + 1 == end ? first : at + 1].xy;
            if ((a.y > here.y) != (b.y > here.y) && here.x < a.x + (b.x - a.x) * (here.y - a.y) / (b.y - a.y))
                inside = !inside;
        }
        if (!inside)
            return true;
    }
    return false;
}
#endif

bool IsCutOff(vec3 place)
{
#ifdef Cut
    float hair = 4e-6 * length(place);   // faces that lie in a plane stay, whole
    for (int i = 0; i < int(counts.x); ++i)
        if (dot(planes[i], vec4(place, 1)) < -hair)
            return true;
    int node = counts.z > 0 ? 0 : -1;
    float off = length(cross(place - roundPlace.xyz, roundAxis.xyz));
    if (off > roundRange.y)
        return true;
    if (off < roundRange.x)
        node = int(roundRange.z);
    for (int steps = 0; node >= 0 && steps < int(counts.z); ++steps) {
        vec4 plane = texelFetch(cuts, 2 * node), ways = texelFetch(cuts, 2 * node + 1);
        node = int(dot(plane, vec4(place, 1)) > hair ? ways.x : ways.y);
    }
    if (node == -2)
        return true;
#endif
#ifdef Fenced
    if (IsFencedOff(place))
        return true;
#endif
    return false;
}

/// Where a way from a place into the picture leaves the last of the cap's planes behind, in parts of the way.
vec4 FindCap(vec3 place, vec3 way, out float farthest)
{
    vec4 last = vec4(0);
    farthest = -1e38;
    for (int i = 0; i < int(closing.x); ++i) {
        vec4 plane = texelFetch(cuts, 2 * int(counts.z) + i);
        float part = -dot(plane, vec4(place, 1)) / dot(plane.xyz, way);
        if (part > farthest) {
            farthest = part;
            last = plane;
        }
    }
    return last;
}

bool IsBeforeCap(vec3 place)
{
    for (int i = 0; i < int(closing.x); ++i)
        if (dot(texelFetch(cuts, 2 * int(counts.z) + i), vec4(place, 1)) > 0)
            return true;
    return false;
}
)";

const char* const FragmentText = R"(
in Point
{
    vec3 eye;
#ifdef Lit
    vec3 normal;
#endif
#ifdef Textured
    vec3 coordinates;
#endif
    PointColour;
    HoleBeside
} point;
)";

const char* const PaintText = R"(
layout(location = 0) out vec4 result;
#ifdef CapCount
layout(location = 1) out vec4 higherPowers;
#endif

#ifdef LeafMaterials                     // see MaterialRow
uniform samplerBuffer materials;
flat in int material;
vec4 ambient, diffuse, specular;
float opacity;
#else
#ifdef Lit
uniform vec4 ambient, diffuse;           // of the surface; 1 behind: times the leaf's colour
uniform vec4 specular;                   // and the shininess
#endif
uniform float opacity;
#endif
uniform float isClosed;                  // 1: the surface is that of a solid

#ifdef Textured
uniform sampler2D picture;
uniform int pictureRule;                 // see TextureRule
#endif
#ifdef MadeCoordinates
uniform mat4 pictureFrame;               // from the eye's frame, or the pixels of a reflection, to the coordinates
uniform int reflects;
#endif
#ifdef Pen
uniform vec4 pen;
flat in vec4 middle;
flat in vec2 patternStart;               // in pixels, as the ends
#endif
#ifdef Symbols
uniform int symbol[32];                  // rows of bits, the highest row first
flat in vec2 symbolMiddle;
#endif

#if defined(CapColour) || defined(Rims)
float GetDepth(uint cutOrder)            // by which the solid on top wins; below a half
{
    return uintBitsToFloat(0x00800000u + cutOrder);
}
#endif
#ifdef Rims
uniform sampler2D tops;                  // the depth of what is on top
flat in vec3 outwards;
flat in uint rimOrder;
#endif
#ifdef AtEdges
uniform sampler2D edgeDepths;
#endif

#ifdef FaceDepths
uniform sampler2D faceDepths;

vec3 FindFace(vec2 pixel)                // the place that is seen there
{
    vec3 seen = vec3((pixel - corner.xy) / target.xy, texelFetch(faceDepths, ivec2(pixel), 0).r) * 2 - 1;
    float z = (projection[3][2] - seen.z * projection[3][3]) / (seen.z * projection[2][3] - projection[2][2]);
    vec2 place = seen.xy * (projection[2][3] * z + projection[3][3]) - projection[2].xy * z - projection[3].xy;
    return vec3(place / vec2(projection[0][0], projection[1][1]), z);
}

/// What fills a hole stands before its rim by as much as the wall lies behind its triangles. What lies flat on the rim hides it,
/// though it be as thin. The face one pixel farther out of the hole tells which it is.
bool IsHidden()
{
    vec4 here = projection * vec4(point.eye, 1), ahead = projection * vec4(point.eye + point.outwards * point.wall.w, 1);
    if (texelFetch(faceDepths, ivec2(gl_FragCoord.xy), 0).r >= here.z / here.w * 0.5 + 0.5)
        return false;
    vec2 step = (ahead.xy / ahead.w - here.xy / here.w) * target.xy;
    step /= max(max(abs(step.x), abs(step.y)), 1e-9);
    vec3 face = FindFace(gl_FragCoord.xy), before = face - point.eye, along = FindFace(gl_FragCoord.xy + step) - face;
    mat2x3 across = mat2x3(point.wall.xyz, point.outwards);
    vec2 place = before * across, way = along * across;
    return abs(place.x * way.y - place.y * way.x) > 2 * point.wall.w * abs(way.y);
}
#endif

#ifdef UnderFaces
uniform sampler2D faceDepths;
uniform vec3 stepBack;                   // of faces, in parts of what they rise within a pixel; where in it their depths were taken

/// Faces step back so that their own edges win. Here the face is taken to its place again, and along its plane to the line's. Where
/// it ends or bends beside the pixel nobody knows that plane.
bool IsUnderFace()
{
    const float Hair = 4.0 / 16777215, Most = 0.01, Bend = 0.1, Sag = 0.5; // curves don't keep to the triangles of their faces
    ivec2 pixel = ivec2(gl_FragCoord.xy), last = textureSize(faceDepths, 0) - 1;
    ivec2 low = max(pixel - 1, 0), high = min(pixel + 1, last);
    float face = texelFetch(faceDepths, pixel, 0).r;
    vec2 before = vec2(texelFetch(faceDepths, ivec2(low.x, pixel.y), 0).r, texelFetch(faceDepths, ivec2(pixel.x, low.y), 0).r);
    vec2 after = vec2(texelFetch(faceDepths, ivec2(high.x, pixel.y), 0).r, texelFetch(faceDepths, ivec2(pixel.x, high.y), 0).r);
    before = mix(before, 2 * face - after, equal(pixel, ivec2(0))); // tiles show what the whole picture does
    after = mix(after, 2 * face - before, equal(pixel, last));
    vec2 slope = (after - before) * 0.5, bend = abs(after - face - (face - before));
    float rise = max(abs(slope.x), abs(slope.y));
    if (max(bend.x, bend.y) > Bend * rise + Hair)
        return false;
    vec4 line = projection * vec4(point.eye, 1);
    vec3 place = line.xyz / line.w * 0.5 + 0.5;
    vec2 aside = place.xy * target.xy + corner.xy - gl_FragCoord.xy;
    float along = max(dot(slope, aside), dot(slope, aside - stepBack.yz)); // some cards take the mean of all samples
    return place.z > face - min(stepBack.x * rise, Most) + along + Sag * rise + Hair;
}
#endif

#if defined(CapCount) || defined(CapColour)
flat in uint cutOrder;
flat in vec4 powers[2];
#endif
#ifdef CapColour
uniform sampler2DArray sums;             // of the powers, of all solids that hold the point

/// Whether this solid is one of them. Up to seven are known by these sums: their numbers are the roots of a polynomial, so that the
/// last coefficient is 0 for the others alone. Newton's identities tell it. Where there are more, all that end there pass for them.
bool HoldsCap()
{
    const int Prime = int(CutPrime), Most = 7, Turns = 1025; // more than sums reach below 0
    int others[8], coefficients[8];
    for (int i = 0; i < 8; ++i)
        others[i] = int(texelFetch(sums, ivec3(gl_FragCoord.xy, i / 4), 0)[i % 4] - powers[i / 4][i % 4]);
    int last = others[0] + 1;
    if (last < 1 || last > Most)
        return last > Most;
    coefficients[0] = 1;
    for (int k = 1; k <= last; ++k) {
        others[k] = (others[k] + Prime * Turns) % Prime;
        int sum = 0;
        for (int i = 1; i <= k; ++i)
            sum += coefficients[k - i] * (i % 2 != 0 ? others[i] : Prime - others[i]);
        coefficients[k] = sum % Prime * Inverses[k] % Prime;
    }
    return coefficients[last] == 0;
}
#endif

#ifdef Lit
vec3 Light(vec3 colour, vec3 normal)
{
    vec3 sight = projection[2][3] == 0 ? vec3(0, 0, 1) : normalize(-point.eye);
    vec3 own = ambient.rgb * mix(vec3(1), colour, ambient.a), lit = own * ambientLight.rgb;
    vec3 matt = diffuse.rgb * mix(vec3(1), colour, diffuse.a);
    int i = 0;
    for (; i < int(counts.w); ++i) {
        vec3 way = lightPlaces[i].xyz - lightPlaces[i].w * point.eye, towards = normalize(way);
        float inCone = dot(-towards, lightCones[i].xyz), far = length(way);
        if (inCone < lightCones[i].w)
            continue;
        vec4 fades = lightFades[i];
        float strength = lightPlaces[i].w == 0 ? 1 : 1 / max(fades.x + far * (fades.y + far * fades.z), 1e-6);
        if (fades.w > 0)
            strength *= pow(max(inCone, 0), fades.w);
        float share = max(dot(normal, towards), 0);
        float shine = share > 0 ? pow(max(dot(reflect(-towards, normal), sight), 0), specular.a) : 0;
        lit += strength * (lightColours[i].rgb * matt * share + lightShines[i].rgb * specular.rgb * shine);
    }
    for (; i < int(ambientLight.a); ++i)
        lit += lightColours[i].rgb * matt * max(dot(normal, lightPlaces[i].xyz), 0);
    return lit;
}
#endif

void main()
{
#if defined(Lit) || defined(MadeCoordinates)
    vec3 lie = cross(dFdx(point.eye), dFdy(point.eye));           // turned to who looks
    vec3 normal = normalize(lie);
#endif
#ifdef Lit
    bool hasNormal = any(greaterThan(abs(point.normal), vec3(2 * NoNormal)));
    bool turnsAway = hasNormal ? dot(point.normal, lie) < 0 : gl_FrontFacing == point.normal.z < 0;
    normal = normalize(hasNormal ? point.normal : turnsAway ? -lie : lie);
    vec3 place = point.eye - normal * (isClosed * 8e-6 * length(point.eye)); // a face in a plane goes with its body
#else
    vec3 place = point.eye;
#endif
#if defined(AtEdges)
    float edge = texelFetch(edgeDepths, ivec2(gl_FragCoord.xy), 0).r;
    if (edge == 1 || gl_FragCoord.z < edge)
        discard;
#elif defined(CapCount) || defined(CapColour)
    if (IsBeforeCap(place))
        discard;                         // only what the planes keep, whatever else is cut: all bodies end there
#if defined(Fenced) || !defined(CapCount)
    vec3 way = projection[2][3] == 0 ? vec3(0, 0, -1) : point.eye;
    float back;
    vec3 cap = FindCap(point.eye, way, back).xyz;
#endif
#ifdef Fenced
    vec3 onCap = point.eye + way * back, hair = cap * 4e-5 * length(onCap);    // fences within the cut: is the cap inside?
    if (IsFencedOff(onCap - hair) && IsFencedOff(onCap + hair))                // one may stand in the plane itself
        discard;
#endif
#elif defined(Rims)
    vec3 hair = outwards * 4e-5 * length(point.eye);
    if (IsCutOff(place + hair) == IsCutOff(place - hair))
        discard;                         // another plane cut it before
    const float Behind = 0.02, Farthest = 0.99999;     // more than surfaces step back
    bool isCovered = closing.x > 0 && texelFetch(tops, ivec2(gl_FragCoord.xy), 0).r < GetDepth(rimOrder);
    gl_FragDepth = isCovered ? min(gl_FragCoord.z + Behind, Farthest) : gl_FragCoord.z;
    result = vec4(point.colour.rgb, 1);
    return;
#else
    if (IsCutOff(place))
        discard;
#endif
#ifdef BehindFaces
    if (point.wall.w > 0 && !IsHidden())
        discard;
#elif defined(FaceDepths)
    if (point.wall.w > 0 && IsHidden())
        discard;
#elif defined(UnderFaces)
    if (IsUnderFace())
        discard;
#endif
    vec4 colour = point.colour;
#ifdef LeafMaterials
    ambient = texelFetch(materials, 4 * material);
    diffuse = texelFetch(materials, 4 * material + 1);
    specular = texelFetch(materials, 4 * material + 2);
    opacity = texelFetch(materials, 4 * material + 3).x;
#endif

#ifdef Pen
    vec2 along = middle.zw - middle.xy, here = gl_FragCoord.xy - corner.xy;
    if (pen.y != 65535) {
        vec2 since = dashes.z != 0 ? here - dashes.xy : (here - patternStart) * sign(along);
        float place = abs(along.x) * 1.001 >= abs(along.y) ? since.x : since.y; // a diagonal doesn't waver
        const float Quarter = 0.25;      // lines begin at pixels' edges or middles: either way none of their bits does
        if ((int(pen.y) >> (int(floor((place + Quarter) / pen.z)) & 15) & 1) == 0)
            discard;
    } else if (pen.x > 2.5) {            // round ends
        here -= middle.xy;
        float size = dot(along, along), part = size > 0 ? clamp(dot(here, along) / size, 0, 1) : 0;
        if (distance(here, along * part) > pen.x * 0.5 + 0.2)
            discard;
    }
#endif
#ifdef Symbols
    vec2 aside = gl_FragCoord.xy - corner.xy - symbolMiddle;
    ivec2 cell = ivec2((vec2(aside.x, -aside.y) + target.z * 0.5) * SymbolSize / target.z);
    if ((symbol[cell.y] >> cell.x & 1) == 0)
        discard;
#endif

#ifdef Lit
#if defined(CapCount)
    result = turnsAway ? powers[0] : -powers[0];
    higherPowers = turnsAway ? powers[1] : -powers[1];
    return;
#elif defined(CapColour)
    if (!turnsAway)
        discard;
    gl_FragDepth = HoldsCap() ? GetDepth(cutOrder) : 0.5 + 0.5 * gl_FragCoord.z;
#ifdef Unlit
    result = vec4(colour.rgb, 1);
#elif defined(Shining)
    result = vec4(0, 0, 0, 1);           // a whole face that throws the light into the eye would blind it
#elif defined(Normals)
    result = vec4(cap * 0.5 + 0.5, 1);
#elif defined(Facing)
    result = vec4(0, abs(dot(cap, projection[2][3] == 0 ? vec3(0, 0, 1) : normalize(point.eye))), 0, 1);
#else
    result = vec4(Light(colour.rgb, cap), max(colour.a * opacity, target.w));
#endif
    return;
#elif defined(Backs)
    if (!turnsAway)
        discard;
#elif defined(Fronts)
    if (turnsAway)
        discard;
#endif
    // Where a solid bends away from the eye, pixels of its far side come through: they look like those beside them. Solids
    // that lie inside out are too dark there: it is but a few degrees.
    const float Edgewise = 0.1;
    if (turnsAway && (isClosed == 0 || -dot(normal, projection[2][3] == 0 ? vec3(0, 0, 1) : normalize(-point.eye)) > Edgewise))
        normal = -normal;
#ifdef Normals
    result = vec4(normal * 0.5 + 0.5, 1);
    return;
#endif
#ifdef Shining
    vec3 shown = diffuse.rgb == vec3(0) ? ambient.rgb * mix(vec3(1), colour.rgb, ambient.a) * glow.y : vec3(0);
    vec3 sight = projection[2][3] == 0 ? vec3(0, 0, 1) : normalize(-point.eye);
    for (int i = 0; i < int(counts.w); ++i) {
        vec3 towards = normalize(lightPlaces[i].xyz - lightPlaces[i].w * point.eye);
        if (dot(normal, towards) > 0 && dot(-towards, lightCones[i].xyz) >= lightCones[i].w)
            shown += glow.x * lightShines[i].rgb * specular.rgb * pow(max(dot(reflect(-towards, normal), sight), 0), specular.a);
    }
    result = vec4(shown / max(1, max(shown.r, max(shown.g, shown.b))), 1);       // the strongest keep their hue too
    return;
#endif
#ifdef Facing
    result = vec4(0, abs(dot(normal, projection[2][3] == 0 ? vec3(0, 0, 1) : normalize(point.eye))), 0, 1);
    return;
#endif
    colour.rgb = Light(colour.rgb, normal);
#endif
    colour.a *= opacity;

#ifdef Textured
    vec2 at = point.coordinates.xy;
#ifdef MadeCoordinates
    if (pictureRule == 4) {
        at = (pictureFrame * gl_FragCoord).xy;
    } else if (reflects != 0) {
        vec3 sight = projection[2][3] == 0 ? vec3(0, 0, -1) : normalize(point.eye);
        vec3 mirrored = reflect(sight, normal) + vec3(0, 0, 1);
        at = mirrored.xy / (2 * length(mirrored)) + 0.5;
    } else {
        at = (pictureFrame * vec4(point.eye, 1)).xy;
    }
#endif
    vec4 texel = texture(picture, at);
    if (pictureRule == 4)
        colour.rgb = mix(colour.rgb, texel.rgb, 0.9);
    else if (pictureRule == 0)
        colour.rgb = texel.rgb;
    else if (pictureRule == 1)
        colour.rgb *= texel.rgb;
    else if (pictureRule == 2)
        colour *= texel;
    else
        colour = texel;
#endif
#ifdef Pixels
    if (colour.a == 0)
        discard;
#endif
    result = vec4(colour.rgb, max(colour.a, target.w));
}
)";

} // namespace

std::string GetShaderStart(std::uint32_t kind)
{
    static const char* const names[ProgramKind::Count] = {
        "Lit",      "Textured",  "MadeCoordinates", "Tinted",       "Cut",        "Fenced",      "Pen",
        "Symbols",  "Pixels",    "LeafColours",     "Pieces",       "Backs",      "Fronts",      "LeafMaterials",
        "CapCount", "CapColour", "Normals",         "Facing",       "Shining",    "Levels",      "Outline",
        "Unlit",    "Rims",      "AtEdges",         "PointColours", "FaceDepths", "BehindFaces", "UnderFaces"};
    std::string text = "#version 330 core\n";
    const auto define = [&](const char* name, int value) {
        text += std::string("#define ") + name + " " + std::to_string(value) + "\n";
    };
    for (int i = 0; i < ProgramKind::Count; ++i)
        if (kind >> i & 1)
            define(names[i], 1);
    text += kind & ProgramKind::Tinted ? "#define PointColour vec4 colour\n" : "#define PointColour flat vec4 colour\n";
    // The wall of a hole that the eye doesn't see: its normal, and how far it lies behind its triangles; and out of the hole
    text += kind & ProgramKind::FaceDepths ? "#define HoleBeside flat vec4 wall; flat vec3 outwards;\n"
                                           : "#define HoleBeside\n";
    define("MaxLights", View::MaxLights);
    define("MaxPlanes", View::MaxPlanes);
    define("MaxFences", View::MaxFences);
    define("MaxFencePoints", View::MaxFencePoints);
    define("ColourShift", Piece::ColourShift);
    define("SymbolSize", SymbolSize);
    define("RimsAtOnce", ProgramKind::RimsAtOnce);
    define("RimEnds", 2 * ProgramKind::RimsAtOnce);
    define("CutOrderBits", CutOrder::NumberBits);
    text += "#define CutPrime " + std::to_string(CutOrder::Prime) + "u\n";
    text += "#define SolidIgnoresNormals " + std::to_string(CutOrder::IgnoresNormals) + "u\n";
    text += "#define SolidIsOpen " + std::to_string(CutOrder::IsOpen) + "u\n";
    text += "#define SolidIsInwards " + std::to_string(CutOrder::IsInwards) + "u\n";
    text += "const int Inverses[8] = int[](0"; // by the prime
    for (std::uint32_t number = 1, inverse; number < 8; ++number) {
        for (inverse = 1; inverse * number % CutOrder::Prime != 1;)
            ++inverse;
        text += ", " + std::to_string(inverse);
    }
    text += ");\n";
    text += "#define OtherColour " + std::to_string(LeafColours::Other) + "u\n";
    text += "#define KeepsOpacity " + std::to_string(LeafColours::KeepsOpacity) + "u\n";
    text += "#define StartAtPoint " + std::to_string(Piece::StartAtPoint) + "u\n";
    text += "#define OfOutline " + std::to_string(Piece::OfOutline) + "u\n";
    text += "#define KeptByAll " + std::to_string(LeafColours::KeptByAll) + "u\n";
    text += "#define KeptByLines " + std::to_string(LeafColours::KeptByLines) + "u\n";
    return text + Common;
}

std::string GetCutText()
{
    return CutText;
}

std::string GetVertexShader(std::uint32_t kind)
{
    return GetShaderStart(kind) + VertexText;
}

std::string GetGeometryShader(std::uint32_t kind)
{
    return kind & ProgramKind::Pen    ? GetShaderStart(kind) + PenText
           : kind & ProgramKind::Rims ? GetShaderStart(kind) + RimText
                                      : std::string();
}

std::string GetFragmentShader(std::uint32_t kind)
{
    return GetShaderStart(kind) + FragmentText + CutText + PaintText;
}

} // namespace QRTInternal
