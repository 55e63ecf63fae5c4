// Which pixels a line has: its width, its dashes, what hides it, and what a cut takes.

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
    return abs(across) < length(GetSideOfLine(along / size, pen.x)) && place > -reach && ahead < (IsShort(along) ? 0 : reach) &&
           length(vec2(max(max(-place, ahead), 0), across)) <= reach + 0.2;
}
#endif

/// How far the pixel lies along a line with dashes, in pixels. Of curves nobody knows what comes before.
float GetPlaceOnLine(vec2 here, vec2 along)
{
    if (!view.haveDashesOneStart && patternStart.z >= 0)
        return patternStart.z + dot(here - patternStart.xy, along) / max(length(along), 1e-6);
    if (pen.x > 1.5)                     // dashes of wide lines are cut square
        here = middle.xy + along * dot(here - middle.xy, along) / max(dot(along, along), 1e-6);
    return GetPlaceAlong(GetDirection(along), here - (view.haveDashesOneStart ? view.dashStart : patternStart.xy));
}

/// Between its dashes, or beyond its round ends.
bool IsBesideLine()
{
    vec2 along = middle.zw - middle.xy, here = gl_FragCoord.xy - view.origin;
#if defined(Joined) && defined(GL_ARB_sample_shading)
    const int MostSamples = 1024;        // who asks for their number is asked for each of a smooth pixel
    if (gl_SampleID > MostSamples)
        return true;
#endif
    if (pen.y != 65535) {
        const float Quarter = 0.25;      // lines begin at pixels' edges or middles: either way none of their bits does
        return (int(pen.y) >> (int(floor((GetPlaceOnLine(here, along) + Quarter) / pen.z)) & 15) & 1) == 0;
    }
    if (pen.x <= 2.5)
        return false;
    here -= middle.xy;
    float size = dot(along, along), part = size > 0 ? clamp(dot(here, along) / size, 0, 1) : 0;
    if (distance(here, along * part) > pen.x * 0.5 + 0.2)
        return true;
#ifdef Joined
    if (neighbours.x > Nowhere && IsOnStretch(here, neighbours.xy - middle.xy, vec2(0)))
        return true;
    if (neighbours.z > Nowhere && !IsShort(neighbours.zw - middle.zw) && IsOnStretch(here, along, neighbours.zw - middle.xy))
        return true;
#endif
    return false;
}
#endif

#ifdef FaceDepths
/// Highlights come nearer than the faces that they ask for, see LineDepths::GetStepOfHighlights.
float GetFaceDepth(vec2 pixel)
{
    float nearer = view.projection[2][3] == 0 ? view.highlightOffset : StepsOfHighlights * FinestDepth + PixelsOfHighlights * GetPixelDepth();
    return texelFetch(faceDepths, ivec2(pixel), 0).r - (!view.isNearer ? 0 : nearer);
}

float GetDepth(vec3 eye)
{
    vec4 seen = view.projection * vec4(eye, 1);
    return seen.z / seen.w * 0.5 + 0.5;
}

vec3 FindFace(vec2 pixel)
{
    return FindPlaceAt(pixel + facePlace.xy, GetFaceDepth(pixel));
}

/// What fills a hole stands before its rim by as much as the wall lies behind its triangles. What lies flat on the rim hides it,
/// though it be as thin, but the rim itself doesn't. The pixels beside it, farther out of the hole, tell in which plane it goes on,
/// and how far from the rim.
bool IsHidden()
{
    const float Most = 4;                // one end of a chord lies four times its sag off the plane of the circle at the other end
    const float Rounding = 1 / 16.0, Steepest = 30; // pixels
    float pixel = GetPixelDepth(), line = GetDepth(point.eye);
    vec4 plane = vec4(point.rim, -dot(point.rim, point.eye));
    float rim = GetDepth(FindOnPlane(plane, gl_FragCoord.xy + facePlace.xy));
    rim -= Rounding * (pixel + abs(line - rim)); // a bar that bends has other planes beside this one
    if (GetFaceDepth(gl_FragCoord.xy) >= min(line, max(rim, line - Steepest * pixel)))
        return false;
    vec2 way = vec2(point.outwards.x < 0 ? -1 : 1, point.outwards.y < 0 ? -1 : 1);
    vec2 next = abs(point.outwards.x) > abs(point.outwards.y) ? vec2(way.x, 0) : vec2(0, way.y);
    vec3 face = FindFace(gl_FragCoord.xy);
    vec3 normal = cross(FindFace(gl_FragCoord.xy + next) - face, FindFace(gl_FragCoord.xy + way) - face);
    return abs(dot(face - point.eye, normal)) > Most * point.wall.w * abs(dot(point.wall.xyz, normal));
}

/// A narrow side shows with the edge that it has in common with the next one. But where that lies flush in another part, what covers
/// the side goes on beyond it.
bool IsSideCovered()
{
    vec3 line = point.eye + point.wall.xyz;
    vec4 here = view.projection * vec4(line, 1), ahead = view.projection * vec4(line + point.outwards, 1);
    vec2 seen = here.xy / here.w, way = (ahead.xy / ahead.w - seen) * view.size;
    vec2 step = abs(way.x) > abs(way.y) ? vec2(sign(way.x), 0) : vec2(0, sign(way.y));
    float off = dot((seen * 0.5 + 0.5) * view.size + view.origin - gl_FragCoord.xy, step);
    float next = FindFace(gl_FragCoord.xy + step).z, rise = FindFace(gl_FragCoord.xy + 2 * step).z - next;
    return min(next, next - (1 - off) * rise) - line.z > max(-point.wall.w, abs(rise));
}
#endif

#if defined(Pen) && (defined(OnFaces) || defined(UnderFaces))
/// Of the wide line, up to its place beside this pixel: in the middle of a column or row, where faces are asked for thin ones, too.
float GetPart()
{
    vec2 along = middle.zw - middle.xy, start = middle.xy + view.origin - facePlace.xy;
    float part = dot(gl_FragCoord.xy - start, along) / max(dot(along, along), 1e-6);
    vec2 there = floor(start + part * along) + 0.5 - start, size = abs(along);
    float way = size.x > size.y ? along.x : along.y, passed = size.x > size.y ? there.x : there.y;
    return way == 0 ? 0 : clamp(passed / way, 0, 1);
}

vec2 GetMiddle()                         // as if depths were taken in the middle of their pixels
{
    return mix(middle.xy, middle.zw, GetPart()) + view.origin - facePlace.xy;
}

flat in vec2 lineDepths;                 // of both ends
flat in mat2x3 lineEyes;                 // their places

float GetDepthOfMiddle()
{
    return mix(lineDepths.x, lineDepths.y, GetPart());
}

vec3 GetEyeOfMiddle()                    // halfway on the screen is farther than halfway in space
{
    float part = GetPart();
    vec2 parts = vec2(1 - part, part) / (view.projection[2][3] * vec2(lineEyes[0].z, lineEyes[1].z) + view.projection[3][3]);
    // From one end on: where both are as far, rounding moves none of it behind its face. Depths may be finer than places
    return lineEyes[0] + (lineEyes[1] - lineEyes[0]) * (parts.y / (parts.x + parts.y));
}
#endif

#if defined(OnFaces) && defined(Pen)
/// A wide line is hidden where its middle is. Beside that the pixel's own face covers what it comes before by more than it may rise
/// within the line's width: others than the one on which the line lies.
bool IsCovered(out float depth)          // else the line passes with this depth
{
    Face face = GetFace(ivec2(gl_FragCoord.xy));
    vec2 aside = GetMiddle() - gl_FragCoord.xy;
    float most = max(dot(face.rise, aside), 0) + pen.x * (GetPixelDepth() + abs(face.rise.x) + abs(face.rise.y));
    float line = GetDepthOfMiddle();
    depth = min(line, face.depth - RoundingOfDepths);
    return line > face.depth + most + RoundingOfDepths;
}
#endif

#if defined(Cut) && defined(UnderFaces)
/// Whether the edge lies in a plane that cuts its body: there runs the border of the cut face, or its body is gone.
bool IsLostInCut()
{
#ifndef Outline
    if (isClosed == 0)
        return false;
#endif
    if (point.isCut == 0u)
        return false;
    // One that ends there reaches half a pixel farther
    float hair = 8e-6 * length(point.eye), reach = 0.5 * length(vec2(dot(nearestNormal, dFdx(point.eye)), dot(nearestNormal, dFdy(point.eye))));
    if (nearestBorder > max(hair, reach))
        return false;
    bvec2 gone = FindGone(point.eye, nearestNormal * 2.5 * max(hair, reach));
    return gone.x != gone.y;
}
#endif

