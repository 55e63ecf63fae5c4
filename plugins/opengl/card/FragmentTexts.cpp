// What shapes become in each pixel: their light, pictures and patterns. Loops that run but once or twice have their condition at
// the end: else software renderers go through them once more, for nothing.

#include "opengl/card/ShaderTexts.h"
#include "opengl/card/Symbols.h"

namespace QRTInternal {

namespace {

// Each variant is chosen by #defines; main() first finds slope and normal, then discards what is
// cut or hidden, then shades. Rims, CapCount, CapColour, Normals, Shining and Facing return early
// with encodings of their own, so code added at the end doesn't reach them. CapCount adds the
// powers of a solid's number where a surface turns away and subtracts them where it faces the eye:
// solids that hold the point stay in the sum, and HoldsCap tests for them. In patterns, 65535
// means no gaps; otherwise bit (place / size) & 15 decides, so at size 3, place 50 uses bit 0.
const char* const PaintText = R"(
layout(location = 0) out vec4 result;
#ifdef CapCount
layout(location = 1) out vec4 higherPowers;
#endif
#ifdef StepsLater
layout(location = 1) out vec4 later;     // the step, and what shadows ask for: see PackNormal and PackShine
uniform vec2 offset;                     // see Painter::SetPolygonOffset
#endif

#ifdef LeafMaterials                     // see MaterialRow
uniform samplerBuffer materials;
flat in int material;
vec4 ambient, diffuse, specular;
float opacity;
#else
#if defined(Lit) || defined(LitLine)
uniform vec4 ambient, diffuse;           // of the surface; 1 behind: times the leaf's colour
uniform vec4 specular;                   // and the shininess
#endif
uniform float opacity;
#endif
uniform float isClosed;                  // 1: the surface is that of a solid
uniform int isWire;                      // its triangles are lines, which don't tell how they lie

#ifdef Textured
uniform sampler2D picture;
uniform int pictureRule;                 // see TextureRule
#ifdef Parted
uniform int showsOpaque;                 // 0: the other pixels; 2: as fine as they are
#endif
#endif
#ifdef MadeCoordinates
uniform mat4 pictureFrame;               // from the eye's frame, or the pixels of a reflection, to the coordinates
uniform int reflects;
#endif
#ifdef Pen
uniform vec4 pen;
flat in vec4 middle;
flat in vec3 patternStart;
#ifdef Joined
flat in vec4 neighbours;

bool IsShort(vec2 along)                 // it has no round ends of its own
{
    return length(along) < 5 * pen.x;
}

bool IsOnStretch(vec2 here, vec2 from, vec2 to)                   // as the pen draws it
{
    vec2 along = to - from, beside = here - from;
    float size = max(length(along), 1e-6), place = dot(beside, along) / size, across = dot(beside, vec2(-along.y, along.x)) / size;
    float reach = pen.x * 0.5, ahead = place - size;
    return abs(across) < reach && place > -reach && ahead < (IsShort(along) ? 0 : reach) &&
           length(vec2(max(max(-place, ahead), 0), across)) <= reach + 0.2;
}
#endif

/// How far the pixel lies along a line with dashes, in pixels. Of curves nobody knows what comes before.
float GetPlaceOnLine(vec2 here, vec2 along)
{
    if (dashes.z == 0 && patternStart.z >= 0)
        return patternStart.z + dot(here - patternStart.xy, along) / max(length(along), 1e-6);
    if (pen.x > 1.5)                     // dashes of wide lines are cut square
        here = middle.xy + along * dot(here - middle.xy, along) / max(dot(along, along), 1e-6);
    return GetPlaceAlong(GetDirection(along), here - (dashes.z != 0 ? dashes.xy : patternStart.xy));
}
#endif
#ifdef Symbols
uniform int symbol[SymbolNumbers];       // see GetSymbol
flat in vec2 symbolMiddle;
#endif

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
uniform sampler2D edgeDepths;
#endif

vec3 FindPlace(vec2 pixel, float z)      // that is seen there
{
    vec2 seen = (pixel - corner.xy) / target.xy * 2 - 1;
    vec2 place = seen * (projection[2][3] * z + projection[3][3]) - projection[2].xy * z - projection[3].xy;
    return vec3(place / vec2(projection[0][0], projection[1][1]), z);
}

vec3 FindPlaceAt(vec2 pixel, float depth)
{
    depth = depth * 2 - 1;
    return FindPlace(pixel, (projection[3][2] - depth * projection[3][3]) / (depth * projection[2][3] - projection[2][2]));
}

vec3 FindPlace(vec2 pixel, sampler2D depths)
{
    return FindPlaceAt(pixel, texelFetch(depths, ivec2(pixel), 0).r);
}

#ifdef AtEdges
float FindDirection(vec3 place)          // of the edge that runs there
{
    float nearest = 1e38, direction = 0;
    for (int i = 0; i < int(closing.z); ++i) {
        int edge = 2 * int(counts.z) + CountCapPlanes() + int(closing.y) + 4 * i;
        vec3 from = texelFetch(cuts, edge).xyz, along = texelFetch(cuts, edge + 1).xyz - from;
        vec3 aside = place - from - along * clamp(dot(place - from, along) / max(dot(along, along), 1e-30), 0, 1);
        if (dot(aside, aside) < nearest) {
            nearest = dot(aside, aside);
            direction = GetDirection(place, along);
        }
    }
    return direction;
}
#endif

#ifdef FaceDepths
/// Highlights come nearer than the faces that they ask for, see LineDepths::GetStepOfHighlights.
float GetFaceDepth(vec2 pixel)
{
    float nearer = projection[2][3] == 0 ? mostStep.w : StepsOfHighlights * FinestDepth + PixelsOfHighlights * GetPixelDepth();
    return texelFetch(faceDepths, ivec2(pixel), 0).r - (levelRule.w == 0 ? 0 : nearer);
}

vec3 FindFace(vec2 pixel)
{
    return FindPlaceAt(pixel, GetFaceDepth(pixel));
}

/// What fills a hole stands before its rim by as much as the wall lies behind its triangles. What lies flat on the rim hides it,
/// though it be as thin. The face one pixel farther out of the hole tells which it is.
bool IsHidden()
{
    vec4 here = projection * vec4(point.eye, 1), ahead = projection * vec4(point.eye + point.outwards * point.wall.w, 1);
    if (GetFaceDepth(gl_FragCoord.xy) >= here.z / here.w * 0.5 + 0.5)
        return false;
    vec2 step = (ahead.xy / ahead.w - here.xy / here.w) * target.xy;
    step = round(step / max(max(abs(step.x), abs(step.y)), 1e-9));
    vec3 face = FindFace(gl_FragCoord.xy), before = face - point.eye;
    vec3 along = FindFace(gl_FragCoord.xy + step) - face;
    mat2x3 across = mat2x3(point.wall.xyz, point.outwards);
    vec2 place = before * across, way = along * across;
    return abs(place.x * way.y - place.y * way.x) > 2 * point.wall.w * abs(way.y);
}

/// A narrow side shows with the edge that it has in common with the next one. But where that lies flush in another part, what covers
/// the side goes on beyond it.
bool IsSideCovered()
{
    vec3 line = point.eye + point.wall.xyz;
    vec4 here = projection * vec4(line, 1), ahead = projection * vec4(line + point.outwards, 1);
    vec2 seen = here.xy / here.w, way = (ahead.xy / ahead.w - seen) * target.xy;
    vec2 step = abs(way.x) > abs(way.y) ? vec2(sign(way.x), 0) : vec2(0, sign(way.y));
    float off = dot((seen * 0.5 + 0.5) * target.xy + corner.xy - gl_FragCoord.xy, step);
    float next = FindFace(gl_FragCoord.xy + step).z, rise = FindFace(gl_FragCoord.xy + 2 * step).z - next;
    return min(next, next - (1 - off) * rise) - line.z > max(-point.wall.w, abs(rise));
}
#endif

#ifdef Pen
float GetPart()                          // of the wide line, up to its place beside this pixel
{
    vec2 along = middle.zw - middle.xy, here = gl_FragCoord.xy - corner.xy - middle.xy;
    return clamp(dot(here, along) / max(dot(along, along), 1e-6), 0, 1);
}

vec2 GetMiddle()
{
    return mix(middle.xy, middle.zw, GetPart()) + corner.xy;
}
#endif

#if defined(Pen) && (defined(OnFaces) || defined(UnderFaces))
flat in vec2 lineDepths;                 // of both ends
flat in mat2x3 lineEyes;                 // their places

float GetDepthOfMiddle()
{
    return mix(lineDepths.x, lineDepths.y, GetPart());
}

vec3 GetEyeOfMiddle()                    // halfway on the screen is farther than halfway in space
{
    float part = GetPart();
    vec2 parts = vec2(1 - part, part) / (projection[2][3] * vec2(lineEyes[0].z, lineEyes[1].z) + projection[3][3]);
    return lineEyes * parts / (parts.x + parts.y);
}
#endif

#if defined(OnFaces) && defined(Pen)
/// What a face rises towards the line, as it comes from the other side: between both it may meet another one, as a floor does a wall.
/// 0: it bends there, too.
vec2 GetRiseBeforeBend(vec2 aside, float face, vec2 before, vec2 after)
{
    const float MostBent = 0.1, Hair = 4 * FinestDepth;
    bvec2 isAfter = greaterThan(aside, vec2(0)); // the line, seen from the pixel's middle
    vec2 back = mix(after, before, isAfter), farBack = GetFacesBeside(ivec2(gl_FragCoord.xy), 2 - 4 * ivec2(isAfter));
    vec2 rise = face - back, bend = abs(rise - back + farBack);
    return rise * vec2(lessThanEqual(bend, MostBent * abs(rise) + Hair));
}

/// The face on which a wide line lies may come nearer beside its middle, and hides none of it. Lines keep their order there.
bool IsCovered(out float depth)          // by another face; else the line passes with this depth
{
    const float Hair = 2e-5, Rounding = 0.1, Apart = 2; // pixels
    float round = levelRule.w == 0 ? 2 : 1; // faces may bend away from the eye. Nobody knows whether highlights' middles are seen
    vec2 before, after;
    float face = FindFaces(ivec2(gl_FragCoord.xy), before, after);
    vec2 slope = mix(face - before, after - face, lessThan(abs(after - face), abs(face - before)));
    slope *= vec2(lessThan(min(before, after) - face, vec2(Apart * GetPixelDepth()))); // a thin rod is no steep face
    vec2 aside = GetMiddle() - gl_FragCoord.xy;
    float line = GetDepthOfMiddle(), rise = abs(slope.x) + abs(slope.y);
    float nearest = min(face, min(min(before.x, before.y), min(after.x, after.y)));
    // Than the edge that a highlight covers, which goes as far
    float nearer = levelRule.w == 0 ? 0 : mostStep.w + PixelsOfHighlights * GetPixelDepth();
#ifdef Outline
    nearer += abs(levelRule.w) * gl_FragCoord.w * 0.5;
#endif
    float most = face - nearest + 2 * length(slope) * pen.x + rise, behind = line + nearer - nearest;
    depth = behind > 0 ? nearest - nearer - Hair - (most - behind) * min(mostStep.x / max(most, mostStep.x), 1) : line;
#ifdef UnderFaces
    line = min(line, GetPlaceOnCut(slope).z - 4 * FinestDepth);
#endif
    vec2 rises = GetRiseBeforeBend(aside, face, before, after);
    float there = dot(rises, abs(aside)) + Rounding * (abs(rises.x) + abs(rises.y));
    return line > face + max(round * max(dot(slope, aside), 0) + rise, there);
}
#endif

#if defined(OnFaces) && !defined(Pen)
flat in vec2 standsAt;
flat in vec4 rises, slantedRises;
flat in float farthest;
#endif

#if defined(Rims) || (defined(Cut) && defined(UnderFaces))
ivec2 GetBeside(ivec2 pixel, int i, sampler2D picture) // of the nine round it, 0 to 8
{
    return clamp(pixel + ivec2(i % 3, i / 3) - 1, ivec2(0), textureSize(picture, 0) - 1);
}
#endif

#if defined(Cut) && defined(UnderFaces)
uniform sampler2D rims;

bool IsOwn(vec4 mark)                    // or of one with the same origin and volume
{
    const float Step = 1.2 / 255;
    vec3 off = abs(mark.rgb - point.body);
    return all(lessThan(min(off, 1 - off), vec3(Step)));
}

bool IsGoneAt(ivec2 pixel)
{
    const float Hair = 0.02;
    vec4 mark = texelFetch(rims, clamp(pixel, ivec2(0), textureSize(rims, 0) - 1), 0);
    return abs(mark.a - (1 - GoneFace)) < Hair && IsOwn(mark);
}

/// Where the border of a cut face runs that lies below another one. Wide lines may miss it by a pixel.
bool IsOnCoveredBorder(ivec2 pixel)
{
    const float LeastOfBorders = 0.4;
    bool isCovered = false;
    for (int i = 5; i <= 13; ++i) {      // its own pixel comes last, and decides
        vec4 mark = texelFetch(rims, GetBeside(pixel, i % 9, rims), 0);
        float told = (1 - mark.a) * 2 * Directions;
        if (mark.a > LeastOfBorders)
            isCovered = told - round(told) > Directions * CoveredBorder || (i < 13 && isCovered);
    }
    return isCovered;
}

/// Whether the edge lies in a cut that took its body away from there, or covers it with another one. What the body sat on has marks of
/// its own, which it may cross.
bool IsLostInCut()
{
#ifndef Outline
    if (isClosed == 0)
        return false;
#endif
    float pixel = 2 * (projection[2][3] == 0 ? 1 : -point.eye.z) / (abs(projection[0][0]) * target.x);
    if (nearestBorder > max(8e-6 * length(point.eye), pixel)) // those that go up from there reach a part of one farther
        return false;
#ifdef Pen
    ivec2 here = ivec2(GetMiddle());
#else
    ivec2 here = ivec2(gl_FragCoord.xy);
#endif
    if (IsOnCoveredBorder(here))
        return true;
    const float Gone = 1 - GoneFace, Kept = 1 - KeptFace, Hair = 0.02;
    bool isGone = false, isAtBorder = false; // of a cut face
    for (int i = 0; i < 9; ++i) {
        vec4 mark = texelFetch(rims, GetBeside(here, i, rims), 0);
        bool isBorder = mark.a > Kept + Hair, isOwn = !isBorder && IsOwn(mark);
        if (mark.a > Gone + Hair && isOwn) // a face that stays
            return false;
        isAtBorder = isAtBorder || isBorder;
        isGone = isGone || (mark.a > Gone - Hair && isOwn);
    }
    if (!isAtBorder)
        return isGone;
    const ivec2 Ways[8] = ivec2[8](ivec2(2, 0), ivec2(2, 1), ivec2(2, 2), ivec2(1, 2), ivec2(0, 2), ivec2(-1, 2), ivec2(-2, 2), ivec2(-2, 1));
    int gone = 0;                        // a bit for each pixel of the ring two farther
    for (int i = 0; i < 16; ++i)
        gone |= int(IsGoneAt(here + (i < 8 ? Ways[i] : -Ways[i - 8]))) << i;
    int around = gone | gone << 16;
    return (gone & (around >> 7 | around >> 8 | around >> 9)) != 0; // it goes on behind the border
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

/// Whether this solid is one of them. Up to seven are known by these sums: their numbers are the roots of a polynomial, so that the
/// last coefficient is 0 for the others alone. Newton's identities tell it. Where there are more, the smallest ones were counted.
bool HoldsCap()
{
    const int Prime = int(CutPrime), Turns = 1025; // more than sums reach below 0
    ivec4 low = ivec4(texelFetch(sums, ivec3(gl_FragCoord.xy, 0), 0) - powers[0]);
    ivec4 high = ivec4(texelFetch(sums, ivec3(gl_FragCoord.xy, 1), 0) - powers[1]);
    int last = low.x + 1, k = 0;
    if (last < 1 || last > MostSolids)
        return false;
    low = (low * ivec4(1, 1, -1, 1) + Prime * Turns) % Prime; // every second one is subtracted
    high = (high * ivec4(-1, 1, -1, 1) + Prime * Turns) % Prime;
    ivec4 first = ivec4(1, 0, 0, 0), others = ivec4(0); // coefficients, the last one first
    do {
        int sum = first.x * low.y + first.y * low.z + first.z * low.w + first.w * high.x + others.x * high.y +
                  others.y * high.z + others.z * high.w;
        others = ivec4(first.w, others.xyz);
        first = ivec4(sum % Prime * Inverses[++k] % Prime, first.xyz);
    } while (k < last);
    return first.x == 0;
}
#endif

#if defined(Lit) || defined(LitLine)
vec3 matt;                               // what of the colour isn't shine

#if defined(Band) || defined(LitLine)
vec4 rod = vec4(0);                      // its way; 1 behind: it is so thin that each pixel shows the mean of all its width
#endif

float GetShare(vec3 normal, vec3 towards)
{
    float ahead = dot(normal, towards), share = max(ahead, 0);
#if defined(Band) || defined(LitLine)    // the mean over the half that one sees, within 0.007
    float across = max(length(cross(rod.xyz, towards)), 1e-6);
    share = mix(share, max(0.393 * ahead + 0.25 * across + 0.143 * ahead * ahead / across, 0), rod.w);
#endif
    return share;
}

float GetShine(vec3 normal, vec3 towards, vec3 sight)
{
    float shine = pow(max(dot(reflect(-towards, normal), sight), 0), specular.a);
#if defined(Band) || defined(LitLine)    // a strip along it mirrors the light, and is narrower where it shines more sharply
    float across = max(length(cross(rod.xyz, towards)), 1e-6), bend = max(across * dot(normal, sight), 1e-6);
    float most = max(bend - dot(rod.xyz, towards) * dot(rod.xyz, sight), 0);
    float width = sqrt(0.196 * max(1 + dot(normal, towards) / across, 0) * most / (bend * (specular.a + 0.75)));
    shine = mix(shine, min(width, 1) * pow(most, specular.a), rod.w);
#endif
    return shine;
}

vec3 Light(vec3 colour, vec3 normal, vec3 place)
{
    vec3 sight = projection[2][3] == 0 ? vec3(0, 0, 1) : normalize(-place);
    vec3 own = ambient.rgb * mix(vec3(1), colour, ambient.a), lit = own * ambientLight.rgb;
    vec3 ofLights = diffuse.rgb * mix(vec3(1), colour, diffuse.a), shines = vec3(0);
#ifdef OneLight                          // software renderers read it faster at a constant place
    const int shining = 1;
#else
    int shining = int(counts.w);
#endif
    int i = 0;
    if (shining > 0)
        do {
            vec3 way = lightPlaces[i].xyz - lightPlaces[i].w * place, towards = normalize(way);
            float inCone = dot(-towards, lightCones[i].xyz), far = length(way);
            vec4 fades = lightFades[i];
            float strength = lightPlaces[i].w == 0 ? 1 : 1 / max(fades.x + far * (fades.y + far * fades.z), 1e-6);
            if (fades.w > 0)
                strength *= pow(max(inCone, 0), fades.w);
            float share = GetShare(normal, towards), shine = share > 0 ? GetShine(normal, towards, sight) : 0;
            if (inCone >= lightCones[i].w) {
                lit += strength * lightColours[i].rgb * ofLights * share;
                shines += strength * lightShines[i].rgb * specular.rgb * shine;
            }
        } while (++i < shining);
#ifndef OneLight
    for (; i < int(ambientLight.a); ++i)
        lit += lightColours[i].rgb * ofLights * GetShare(normal, lightPlaces[i].xyz);
#endif
    matt = lit;
    return lit + shines;
}

/// Where shadows are laid over the picture, surfaces may be brighter than white before. Their shine is not: it would show in them.
/// Nor is what one sees through, on which no shadow is laid.
vec3 LimitShine(vec3 colour, float alpha)
{
    vec3 limited = min(colour, 1);
    return alpha < glow.z ? limited : max(matt, limited);
}
#endif

#ifdef Textured
void ShowPicture(inout vec4 colour, vec4 texel) // on what is lit; see TextureRule
{
#ifdef StepsLater
    if (pictureRule == 4)
        later.y = MirrorNormal;
#endif
    vec3 shine = vec3(0);                // it lies on the picture, as it does on paint
#if defined(Lit) && !defined(Unlit)
    shine = colour.rgb - matt;
#endif
    if (pictureRule == 4)
        colour.rgb = mix(colour.rgb, texel.rgb, 0.9);
    else if (pictureRule == 0)
        colour.rgb = texel.rgb;
    else if (pictureRule == 1 || pictureRule == 2)
        colour = vec4((colour.rgb - shine) * texel.rgb + shine, pictureRule == 1 ? colour.a : colour.a * texel.a);
    else if (pictureRule >= 5)
        colour = vec4(mix(colour.rgb, texel.rgb, 0.5), pictureRule == 5 ? colour.a : colour.a * texel.a);
    else
        colour = texel;
#ifdef Lit
    matt = pictureRule == 1 || pictureRule == 2 ? matt * texel.rgb : colour.rgb;
#endif
}
#endif

void main()
{
#ifdef Lit                               // of a round face, which turns away within a pixel: this is the same all over a flat one
    float facing = dot(point.normal, projection[2][3] == 0 ? vec3(0, 0, 1) : point.eye);
#if defined(Cut) || defined(Backs)
    const float Pixels = 2;
#else                                    // steep highlights step back behind their own far side
    float Pixels = levelRule.w == 0 ? 2 : 64;
#endif
    bool isAtOutline = abs(facing) < Pixels * max(abs(dFdx(facing)), abs(dFdy(facing)));
#endif
#ifdef StepsLater
    float slope = max(abs(dFdx(gl_FragCoord.z)), abs(dFdy(gl_FragCoord.z)));
#ifdef Lit
    // The facets there are thinner than a pixel, and an edge may lie behind several of them
    const float Steep = 10, Most = 4;
    if (isAtOutline)
        slope *= clamp(slope / (Steep * GetPixelDepth()), 1, Most);
#endif
    later = vec4(min(offset.x * slope + offset.y * FinestDepth, mostStep.x), 0, 0, 1);
#endif
#ifdef AtEdges
    const float Beside = 0.75, Least = 8; // the line may miss the pixel's middle by half a one
    float hairOfEdge = Beside * fwidth(gl_FragCoord.z) + Least * FinestDepth;
#endif
#if defined(Lit) || defined(MadeCoordinates)
#if defined(CapCount) || defined(CapColour) // the horizon of a steep face may lie between this pixel and the next
    vec4 even = vec4(point.eye, 1) * gl_FragCoord.w, right = dFdx(even), up = dFdy(even);
    vec3 lie = cross(right.xyz - right.w * point.eye, up.xyz - up.w * point.eye);
#else
    vec3 lie = cross(dFdx(point.eye), dFdy(point.eye));           // turned to who looks
#endif
#ifdef Lit
    if (isWire != 0)
        lie = projection[2][3] == 0 ? vec3(0, 0, 1) : -point.eye;
#endif
    vec3 normal = normalize(lie);
#endif
#ifdef Lit
    bool hasNormal = any(greaterThan(abs(point.normal), vec3(2 * NoNormal)));
    bool turnsAway = hasNormal ? dot(point.normal, lie) < 0 : gl_FrontFacing == point.normal.z < 0;
#ifdef CapColour
    if (!turnsAway)
        discard;
#endif
#ifdef Rims                              // lines don't tell how their face lies
    normal = normalize(point.normal);
#else
    if (turnsAway)
        normal = -normal;
#endif
    vec3 place = point.eye - normal * (isClosed * 8e-6 * length(point.eye)); // a face in a plane goes with its body …
    leeway *= 1 - isClosed;              // … and no hair of a wall stays alone
    if (hasNormal)
        normal = normalize(point.normal);
#else
    vec3 place = point.eye;
#endif
#if defined(AtEdges)                     // who ends in a plane of the edge doesn't hold it: the border in the other plane runs there
    float edge = texelFetch(edgeDepths, ivec2(gl_FragCoord.xy), 0).r;
    if (edge == 1 || gl_FragCoord.z < edge + (turnsAway ? hairOfEdge : -hairOfEdge))
        discard;
    if (closing.w > 0 && IsRemovedFrom(int(closing.w), FindPlace(gl_FragCoord.xy, edgeDepths)))
        discard;
#elif defined(CapCount) || defined(CapColour)
    if (IsBeforeCap(place, turnsAway))
        discard;                         // only what the planes keep, whatever else is cut: all bodies end there
    vec3 cap, onCap;                     // its normal, and the place that one sees
#if defined(CapCount) && !defined(Fenced)
    if (closing.w > 0)
#endif
    {
        vec3 ahead = FindPlace(gl_FragCoord.xy, -1.0), way = projection[2][3] == 0 ? vec3(0, 0, -1) : ahead;
        float back;
        cap = FindCap(ahead, way, back).xyz;
        onCap = ahead + way * back;
        vec3 hair = cap * 4e-5 * length(onCap);
        if (closing.w > 0 && IsRemovedFrom(int(closing.w), onCap - hair))      // cuts and fences within this one: is the cap inside?
            discard;
#ifdef Fenced
        if (IsFencedOff(onCap - hair) && IsFencedOff(onCap + hair))            // one may stand in the plane itself
            discard;
#endif
    }
#elif defined(Rims)
    vec3 hair = outwards * 4e-5 * length(point.eye);
    vec3 along = place - range.xyz;      // its last pixels lie beyond its ends, and go with these
    vec3 within = range.xyz + along * min(range.w / max(length(along), 1e-30), 1);
    bool isGone = IsCutOff(place - hair);
    if (IsCutOff(place + hair) == isGone || IsCutOff(within + hair) == IsCutOff(within - hair))
        discard;                         // another plane cut it before
    if (isGone && isThrough == 0)
        discard;                         // the wall that ends there goes
    bool isOfGone = behind == KeptMark && isClosed != 0 && isGone == dot(normal, outwards) > 0;
    if (borderLook.x != 65535 && direction < Directions && IsBetweenDashes(direction))
        discard;
    const float Covered = 0.02, Farthest = 0.99999; // more than surfaces step back
    float own = GetDepth(rimOrder), depth = gl_FragCoord.z + behind;
    if (behind > 0 && levelRule.w == 0) { // borders win also where the plane rises within the pixel; highlights cover those below
        const float Edgeways = 0.02;
        vec3 sight = projection[2][3] == 0 ? vec3(0, 0, 1) : normalize(point.eye);
        depth += GetPixelDepth() * length(cross(outwards, sight)) / max(abs(dot(outwards, sight)), Edgeways);
    }
    bool isCovered = closing.x != 0, isAmidCut = true;
    int ownCount = 0;
    for (int i = 0; i < 9 && closing.x != 0; ++i) {
        float top = texelFetch(tops, GetBeside(ivec2(gl_FragCoord.xy), i, tops), 0).r;
        isCovered = isCovered && top < own; // touching parts have a line in common, though pixels of it show the one on top
        isAmidCut = isAmidCut && top < 0.5;
        ownCount += int(top == own);
    }
    if (closing.x != 0 && behind == EndingWall) {
        if (ownCount > 1)
            depth = gl_FragCoord.z;      // the border of its solid's cut face
        else if (isSteep == 0)           // thin wires have a border without such pixels
            isCovered = true;            // the plane took nothing there: faces hide it, but nothing else may show
        else if (isAmidCut)
            depth = gl_FragCoord.z + behind; // of a thin rod, before the cut face of what holds it
    }
    gl_FragDepth = isOfGone ? Farthest : min(depth + (isCovered ? Covered : 0), Farthest);
    float told = isOfGone ? GoneFace : direction / (2 * Directions) + (isCovered && direction < Directions ? CoveredBorder : 0);
    result = vec4(point.colour.rgb, 1 - told); // lines are opaque, and may be dashed
    return;
#else
#if defined(SmoothCut) && defined(Lit) && defined(GL_ARB_sample_shading)
    vec4 even = vec4(point.eye, 1) * gl_FragCoord.w, along = dFdx(even), up = dFdy(even);
    float size = length(dFdx(point.eye)) + length(dFdy(point.eye));              // of the pixel
    int kept = 0, i = -1;                // its middle, which may lie beside the surface
    bool isBorder = false;
    do {
        vec4 there = even + (i < 0 ? vec4(0) : samples[i].x * along + samples[i].y * up);
        bool isKept = !IsCutOff(place - point.eye + there.xyz / there.w);
        if (i < 0)
            isBorder = nearestBorder < size;
        if (isKept)
            kept |= i >= 0 ? 1 << i : isBorder ? 0 : ~0;
    } while (isBorder && ++i < MaxSamples && samples[i].z > 0);
    if (kept == 0)
        discard;
    gl_SampleMask[0] = kept;
#else
    if (IsCutOff(place))
        discard;
#endif
#endif
#ifdef Outline                           // one that doesn't show lies before all that is seen: who clamps depths would see it there
    vec4 own = projection * vec4(point.eye, 1);
    if (gl_FragCoord.z < 0 && own.z > -own.w)
        discard;
#endif
#ifdef BehindFaces
    if (point.wall.w > 0 && !IsHidden())
        discard;
#elif defined(FaceDepths)
    if (point.wall.w > 0 ? IsHidden() : point.wall.w < 0 && IsSideCovered())
        discard;
#endif
#ifdef UnderFaces
    if (IsUnderFace(0.1))
        discard;
#ifdef Cut
    if (IsLostInCut())
        discard;
#endif
#endif
#if defined(OnFaces) && defined(Pen)
    float depth;
    if (IsCovered(depth))
        discard;
    gl_FragDepth = depth;
#elif defined(OnFaces)                   // it faces the eye, but lies on the faces under it, as two pixels of the screen rise before them
    vec2 beside = gl_FragCoord.xy - standsAt, far = abs(beside);
    ivec2 back = ivec2(lessThan(beside, vec2(0))), ahead = 1 - back;
    bool isFlat = far.x > far.y;
    float straight = isFlat ? rises[back.x] : rises[2 + back.y], other = isFlat ? rises[2 + back.y] : rises[back.x];
    float slanted = slantedRises[back.x + 2 * back.y], across = slantedRises[isFlat ? back.x + 2 * ahead.y : ahead.x + 2 * back.y];
    float most = max(far.x, far.y), least = min(far.x, far.y), rise = (most - least) * straight + least * slanted;
    // Where an edge runs between the two, the faces on its sides go on up to it
    rise = min(rise, max(most * (slanted - other) + least * other, most * straight + least * (straight - across)));
    vec4 highest = max(abs(rises), abs(slantedRises));
    float before = 2 * float(GetPixelOfScreen()) * max(max(highest.x, highest.y), max(highest.z, highest.w));
    gl_FragDepth = gl_FragCoord.z + min(rise - before - 1e-6, farthest);
    if (IsBehindFace(gl_FragDepth))
        discard;
#endif
#ifdef AwaitsSteps
#ifdef OnFaces
    gl_FragDepth = ComeBeforeSteps(gl_FragDepth);
#else
    gl_FragDepth = ComeBeforeSteps(gl_FragCoord.z);
#endif
#endif
    vec4 colour = point.colour;
#ifdef LeafMaterials
    int row = 4 * max(material, ~material);
    vec4 shares = texelFetch(materials, row + 3);
    ambient = material < 0 ? vec4(shares.yyy, 1) : texelFetch(materials, row);
    diffuse = material < 0 ? vec4(shares.zzz, 1) : texelFetch(materials, row + 1);
    specular = texelFetch(materials, row + 2);
    opacity = shares.x;
#endif

#ifdef Pen
    vec2 along = middle.zw - middle.xy, here = gl_FragCoord.xy - corner.xy;
#if defined(Joined) && defined(GL_ARB_sample_shading)
    const int MostSamples = 1024;        // who asks for their number is asked for each of a smooth pixel
    if (gl_SampleID > MostSamples)
        discard;
#endif
    if (pen.y != 65535) {
        const float Quarter = 0.25;      // lines begin at pixels' edges or middles: either way none of their bits does
        if ((int(pen.y) >> (int(floor((GetPlaceOnLine(here, along) + Quarter) / pen.z)) & 15) & 1) == 0)
            discard;
    } else if (pen.x > 2.5) {            // round ends
        here -= middle.xy;
        float size = dot(along, along), part = size > 0 ? clamp(dot(here, along) / size, 0, 1) : 0;
        if (distance(here, along * part) > pen.x * 0.5 + 0.2)
            discard;
#ifdef Joined
        if (neighbours.x > Nowhere && IsOnStretch(here, neighbours.xy - middle.xy, vec2(0)))
            discard;
        if (neighbours.z > Nowhere && !IsShort(neighbours.zw - middle.zw) && IsOnStretch(here, along, neighbours.zw - middle.xy))
            discard;
#endif
    }
#endif
#ifdef Symbols
    vec2 aside = gl_FragCoord.xy - corner.xy - symbolMiddle;
    if (!IsOfSymbol(symbol[GetRowOfSymbol(aside)], symbol[SymbolSize], aside))
        discard;
#endif

#ifdef Lit
#if defined(CapCount)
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
    return;
#elif defined(CapColour)
    gl_FragDepth = HoldsCap() ? GetDepth(cutOrder) : 0.5 + 0.5 * gl_FragCoord.z;
#ifdef AtEdges
    bool isGap = borderLook.x != 65535 && IsBetweenDashes(FindDirection(FindPlace(gl_FragCoord.xy, edgeDepths)));
    result = vec4(colour.rgb, isGap ? 0 : borderLook.z / MostLineWidth);
#elif defined(Shining)
    result = vec4(0, 0, 0, 1);           // a whole face that throws the light into the eye would blind it
#elif defined(Normals)
    result = vec4(cap * 0.5 + 0.5, 1);
#elif defined(Facing)
    result = vec4(0, abs(dot(cap, projection[2][3] == 0 ? vec3(0, 0, 1) : normalize(point.eye))), 0, 1);
#else
    vec4 shown = colour;
#ifndef Unlit
    shown.rgb = Light(colour.rgb, cap, onCap);
#endif
#ifdef Textured                          // the mean of its pixels
    const float Coarsest = 99;
    ShowPicture(shown, textureLod(picture, vec2(0.5), Coarsest));
#endif
#ifndef Unlit
    shown.rgb = LimitShine(shown.rgb, colour.a * opacity);
#endif
    result = vec4(shown.rgb, max(colour.a * opacity, target.w));
#endif
    return;
#elif defined(Backs)
    if (!turnsAway)
        discard;
#elif defined(Fronts)
    if (turnsAway)
        discard;
#endif
    // Where a solid bends away from the eye, pixels of its far side come through, and folds of tiny triangles whose normals face
    // the eye: they look like those beside them. What is drawn by itself may lie inside out, and is too dark at its outline.
    const float Edgewise = 0.1;
    if (turnsAway && (isClosed == 0 || -dot(normal, projection[2][3] == 0 ? vec3(0, 0, 1) : normalize(-point.eye)) >
                                           (isAtOutline ? Edgewise : 0)))
        normal = -normal;
#ifdef StepsLater
    later.yz = vec2(PackNormal(normal), gl_FragCoord.z);
#endif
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
#ifndef Unlit
#ifdef Band
    rod = point.rod;
#endif
    colour.rgb = Light(colour.rgb, normal, point.eye);
#endif
#endif
    colour.a *= opacity;
#ifdef LitLine
    vec3 right = dFdx(point.eye), up = dFdy(point.eye), way = normalize(dot(right, right) > dot(up, up) ? right : up);
    vec3 towards = projection[2][3] == 0 ? vec3(0, 0, 1) : normalize(-point.eye), normal = normalize(towards - dot(towards, way) * way);
#ifdef Normals                           // it covers the shade behind it, and takes none: its sides are too narrow to tell any
    result = vec4(normal * 0.5 + 0.5, 0);
#ifdef StepsLater
    later.yz = vec2(PackNormal(normal), gl_FragCoord.z);
#endif
    return;
#endif
    rod = vec4(way, 1);
    colour.rgb = LimitShine(Light(colour.rgb, normal, point.eye), colour.a);
#ifdef StepsLater
    later.yzw = vec3(PackNormal(normal), gl_FragCoord.z, PackShine(1 - matt / max(colour.rgb, 1e-6), specular.a));
#endif
#endif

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
#ifdef Parted
    if (showsOpaque == 2) // from afar all leaves of a tree would be half clear
        texel = textureLod(picture, at, 0);
#endif
    ShowPicture(colour, texel);
#ifdef Parted
    const float Opaque = 0.99;
    if (colour.a >= Opaque != (showsOpaque != 0))
        discard;
#endif
#endif
#if defined(Lit) && !defined(Unlit)
    colour.rgb = LimitShine(colour.rgb, colour.a);
#ifdef StepsLater
    later.w = PackShine(1 - matt / max(colour.rgb, 1e-6), specular.a);
#endif
#endif
#ifdef Pixels
    if (colour.a == 0)
        discard;
#endif
    result = vec4(colour.rgb, max(colour.a, target.w));
}
)";

} // namespace

// Puts the fragment shader for one set of ProgramKind flags together from texts that are switched
// by #defines. It only builds the string: compiling, and giving the uniforms their values, is left
// to the caller. Each combination of `kind` and `hasOneLight` gives a text of its own, so a cache
// of programs has to distinguish both.
std::string GetFragmentShader(std::uint32_t kind, bool hasOneLight)
{
    // With StepsLater, PaintText fills a second output: the depth step in x, the packed normal in
    // y, the depth in z and the packed shine in w. It calls PackNormal and PackShine for that, and
    // names MirrorNormal for mirroring pictures, all inside #ifdef StepsLater. Other kinds don't
    // call them and go without the text.
    const char* const packing = kind & ProgramKind::StepsLater ? NormalPackingText : "";
    // With this define, Light() reads light 0 alone: the number of lights becomes the constant 1,
    // and the loop over those without shine, from counts.w up to ambientLight.a, is left out. So
    // it may be asked for only if exactly one light shines and no others follow it; further ones
    // would be missing from the picture without any error. The Shining variant still goes by
    // counts.w.
    const char* const lights = hasOneLight ? "#define OneLight\n" : "";
    // The order matters, as GLSL needs each name declared before its use. The start comes first,
    // and the input needs the type OnePoint from it. PaintText comes last, since its main() calls
    // functions of the cuts, faces and symbols. OneLight has to be defined before PaintText, where
    // #ifdef asks for it. The text of the symbols is added just for their kind, because IsOfSymbol
    // and GetRowOfSymbol are called inside #ifdef Symbols alone.
    return GetShaderStart(kind) + lights + "in OnePoint point;\n" + packing + GetCutText() + GetFaceText() +
           (kind & ProgramKind::Symbols ? GetSymbolText() : "") + PaintText;
}

} // namespace QRTInternal
