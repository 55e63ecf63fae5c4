// What the faces that are drawn already hide of lines, marks and pictures.

float GetPixelDepth()                    // as deep as it is wide there
{
#ifdef ToldByPoints
    return point.pixelDepth * gl_FragCoord.w;
#else
    return view.projection[2][3] == 0 ? view.pixelDepth : abs(view.projection[3][2] / view.projection[0][0]) / view.size.x * gl_FragCoord.w;
#endif
}

#if defined(FaceDepths) || defined(UnderFaces) || defined(OnFaces)
uniform sampler2D faceDepths;
uniform usampler2D facePlanes;           // what their depths rise within a pixel: see PackRise
uniform vec3 facePlace;                  // where in a pixel the depths of faces were taken, from its middle; 1: some are those of cuts

/// What isn't comes before the face of its pixel.
bool IsBehindFace(inout float depth)
{
    ivec2 here = ivec2(gl_FragCoord.xy);
    vec2 rise = abs(UnpackRise(texelFetch(facePlanes, here, 0).r));
    float face = texelFetch(faceDepths, here, 0).r;
    bool isBehind = depth > face + 0.5 * (rise.x + rise.y) + FinestDepth;
    depth = min(depth, face);
    return isBehind;
}
#endif

#if defined(UnderFaces) || defined(OnFaces)
struct Face
{
    float depth;
    vec2 rise;                           // within a pixel, to the right and upwards
};

float GetStepOfHighlights()              // see LineDepths. 0: these are none
{
#ifdef ToldByPoints
    return 0.0;                          // points know it themselves
#else
    return !view.isNearer                 ? 0
           : view.projection[2][3] == 0 ? view.highlightOffset
                                        : StepsOfHighlights * FinestDepth + PixelsOfHighlights * GetPixelDepth();
#endif
}

Face GetFace(vec2 place)                 // of its pixel, as near as highlights are
{
    vec2 at = place * (1 / vec2(textureSize(faceDepths, 0))); // software renderers find it faster so than by its number
    return Face(textureLod(faceDepths, at, 0.0).r - GetStepOfHighlights(), UnpackRise(textureLod(facePlanes, at, 0.0).r));
}
Face GetFace(ivec2 pixel)
{
    return GetFace(vec2(pixel) + 0.5);
}

const float RoundingOfDepths = 4 * FinestDepth;
#endif

#ifdef UnderFaces
float GetLeeway(Face face)
{
#ifdef ToldByPoints
    float sag = point.sag;
#elif defined(Outline)
    float sag = GetSag(point.isEdge != 0);
#else
    float sag = GetSag(isClosed != 0);
#endif
    return RoundingOfDepths + sag * max(abs(face.rise.x), abs(face.rise.y));
}

/// What faces are asked for.
struct LinePoint
{
    vec2 aside;                          // from the middle of its pixel
    float depth;
    vec3 right, up;                      // how it goes on in the next pixels
    vec3 toSkin;                         // on which its points lie, in pixels and depth. Chords run below it
};

/// How far the line lies behind the plane of a face whose pixel lies `way` farther. Cards go on with it up to the middle of the last
/// pixel: past its end a steep one would come out before the face that hides it.
float GetBehind(Face face, LinePoint line, vec2 way)
{
    vec2 ahead = vec2(line.right.z - dot(face.rise, line.right.xy), line.up.z - dot(face.rise, line.up.xy));
    float below = max(dot(face.rise, line.toSkin.xy) - line.toSkin.z, 0);
    return line.depth + 0.5 * length(ahead) - below - face.depth - dot(face.rise, line.aside - way);
}

struct Sides                             // of a pixel
{
    vec2 way;                            // to the next one
    Face next, last;
};

Sides GetSides(vec2 pixel, vec2 way)
{
    return Sides(way, GetFace(pixel + way), GetFace(pixel - way));
}

/// Whether a line that lies so far behind its own face shows on the next one. But in a hollow its own face goes on up to there.
bool IsOnNextFace(Sides sides, Face own, LinePoint line, inout float behind)
{
    vec2 way = sides.way;
    Face next = sides.next, last = sides.last;
    // How far each of them lies before the other one's plane
    float ownBefore = next.depth - dot(next.rise, way) - own.depth, nextBefore = own.depth + dot(own.rise, way) - next.depth;
    float hollow = min(ownBefore, nextBefore);
    bool isOnNext = abs(GetBehind(next, line, way)) <= GetLeeway(next);
    const float Steeper = 2.4;           // a round face turns away ever more up to its end: a circle by 2.36 times as much as before
    vec2 bend = own.rise - last.rise;
    float turned = ownBefore > 0 ? Steeper * max(dot(bend, way), 0) * dot(line.aside, way) : 0;
#ifdef Outline
    behind -= turned;
    if (point.isEdge == 0 && behind <= hollow) // where round faces touch they go deeper than both planes
        return true;
#else
    if (nextBefore < 0) {
        behind -= turned;
        // Parts as thin as a pixel stay whole before a line
        isOnNext = isOnNext && last.depth <= own.depth + 2 * max(-dot(own.rise, way), 0) + GetPixelDepth();
    }
#endif
    return isOnNext && (hollow < 0 || behind <= GetPixelDepth() + turned);
}

/// Whether faces hide a line in this pixel. Software renderers mostly wait for memory here: so all texels are fetched before the first one
/// is used. Loops that leave out what no pixel of a group needs would take them longer.
bool IsBehindFaces(vec2 pixel, Face own, LinePoint line)
{
    vec2 right = vec2(line.aside.x < 0 ? -1 : 1, 0), up = vec2(0, line.aside.y < 0 ? -1 : 1);
#ifdef Outline                           // which steps aside, and may lie in both
    Sides other = GetSides(pixel, up), sides = GetSides(pixel, right);
#else
    Sides sides = GetSides(pixel, abs(line.aside.x) > abs(line.aside.y) ? right : up);
#endif
    float behind = GetBehind(own, line, vec2(0)) - GetLeeway(own);
    if (behind <= 0 || IsOnNextFace(sides, own, line, behind))
        return false;
#ifdef Outline
    if (IsOnNextFace(other, own, line, behind))
        return false;
#endif
    return behind > 0;
}
#endif

#if defined(UnderFaces) && defined(LitLine)
/// The near side of a rod, which came nearer by a pixel.
bool IsUnderFace()
{
    Face face = GetFace(ivec2(gl_FragCoord.xy));
    vec2 line = vec2(view.projection[0][0], view.projection[1][1]) * point.eye.xy + view.projection[2].xy * point.eye.z + view.projection[3].xy;
    vec2 aside = (line * gl_FragCoord.w * 0.5 + 0.5) * view.size + view.origin - gl_FragCoord.xy - facePlace.xy;
    return gl_FragCoord.z + GetPixelDepth() > face.depth + dot(face.rise, aside) + GetLeeway(face);
}
#elif defined(ToldByPoints)
float trueDepth;                         // of the line, however much nearer it comes

/// Of a thin line. Its points have told where it is seen and how deep, from the depth of what is endlessly far; how it lies to its skin,
/// or to the next side of a thin wall; and how far cut faces stand before their place, in depths of a pixel.
bool IsUnderFace()
{
    vec2 middle = gl_FragCoord.xy;
#ifdef Outline
    float nearness = 1 / point.way;
#else
    float nearness = gl_FragCoord.w;
#endif
    vec3 line = nearness * point.seen + vec3(0, 0, point.lastDepth), here = vec3(line.xy, gl_FragCoord.z);
    vec3 toSkin = gl_FragCoord.w * point.beside;
#ifdef LiesAside                         // which never hides it: it lies where the narrow one comes nearest to the pixel's middle
    line += clamp(dot(middle - line.xy, toSkin.xy) / max(dot(toSkin.xy, toSkin.xy), 1e-9), 0, 1) * toSkin;
    toSkin = vec3(0);
#endif
    Face own = GetFace(middle);
    vec2 rise = own.rise;
    float hair = point.hairOfCut * length(vec3(rise, nearness * point.pixelDepth)) + RoundingOfCuts + max(abs(rise.x), abs(rise.y)) * RiseOfCuts;
    line.z -= point.hairOfCut > 0 ? hair : 0;
    trueDepth = line.z;
#ifdef Outline                           // the rim of a hole comes before what fills it, but no farther
    line.z = clamp(line.z, here.z, here.z + gl_FragCoord.w * point.most);
#endif
    return IsBehindFaces(middle, own, LinePoint(line.xy - middle, line.z, dFdx(here), dFdy(here), toSkin));
}
#elif defined(UnderFaces)
#if defined(OnFaces) || defined(Pen)
vec2 GetMiddle();                        // of what is wide
#endif

/// Where faces are asked for the line. Wide ones, and smooth ones of thin walls, reach into pixels that tell nothing of it.
ivec2 GetPixelOfLine()
{
#if defined(OnFaces) || defined(Pen)
    return clamp(ivec2(GetMiddle()), ivec2(0), textureSize(faceDepths, 0) - 1);
#else
    return ivec2(gl_FragCoord.xy);
#endif
}

#ifdef Pen
vec3 GetEyeOfMiddle();                   // of the band, which goes beyond the places of its ends
float GetDepthOfMiddle();
#endif

#ifdef LiesAside
vec2 FindOnScreen(vec3 eye)              // from 0 to 1
{
    vec4 seen = view.projection * vec4(eye, 1);
    return seen.xy / seen.w * 0.5 + 0.5;
}

/// The sides of a thin wall never hide its own outline: that lies where the narrow one comes nearest to the pixel's middle.
vec3 GetPlaceOnSide(vec3 eye)
{
    vec2 edge = FindOnScreen(eye) * view.size, way = FindOnScreen(eye + point.aside) * view.size - edge;
    vec2 asked = vec2(GetPixelOfLine()) + 0.5 + facePlace.xy - view.origin;
    float part = dot(asked - edge, way) / max(dot(way, way), 1e-9);
    return eye + clamp(part, 0, 1) * point.aside;
}
#endif

/// Of the line, as far before its own place as cut faces stood that rise so much within a pixel.
vec3 GetPlaceOnCut(vec2 slope)
{
#ifdef Pen
    vec3 eye = GetEyeOfMiddle();
#else
    vec3 eye = point.eye;
#endif
#ifdef LiesAside
    eye = GetPlaceOnSide(eye);
#endif
    float nearer = facePlace.z * GetHairOfCut(eye) * length(vec3(slope / view.pixelDepth, 1));
    vec4 line = view.projection * vec4(eye + vec3(0, 0, nearer), 1);
    float rounding = RoundingOfCuts + max(abs(slope.x), abs(slope.y)) * RiseOfCuts;
    return line.xyz / line.w * 0.5 + 0.5 - vec3(0, 0, facePlace.z > 0 ? rounding : 0);
}

float trueDepth;                         // of the line, however much nearer it comes

/// Wide lines are hidden by their middle.
bool IsUnderFace()
{
    ivec2 pixel = GetPixelOfLine();
    Face own = GetFace(pixel);
    vec3 place = GetPlaceOnCut(own.rise);
    trueDepth = place.z;
#ifdef FollowsSkin
    vec3 toSkin = point.toSkin;
#else
    const vec3 toSkin = vec3(0);
#endif
#ifdef Outline                           // the rim of a hole comes before what fills it
#ifdef Pen
    float depth = GetDepthOfMiddle();
#else
    float depth = gl_FragCoord.z;
#endif
    float nearer = view.outlineOffset + GetHair(1 / gl_FragCoord.w, point.colour.rgb);
    place.z = max(min(place.z, depth + nearer * gl_FragCoord.w * 0.5), depth);
#endif
    vec3 right = vec3(0), up = vec3(0);
#ifndef Pen
    vec3 here = vec3(place.xy * view.size, gl_FragCoord.z);
#ifdef LiesAside                         // its place may be another one in the next pixel
    here.xy = FindOnScreen(point.eye) * view.size;
#endif
    right = dFdx(here);
    up = dFdy(here);
#endif
    vec2 aside = place.xy * view.size + view.origin - vec2(pixel) - 0.5 - facePlace.xy;
    return IsBehindFaces(vec2(pixel) + 0.5, own, LinePoint(aside, place.z, right, up, toSkin));
}

#endif

#if defined(UnderFaces) && !defined(LitLine)
/// Later lines find faces in the depths, and come before that of their pixel as far as before their own place.
float ComeBeforeFace()
{
    const float Ahead = 1 / 32.0;        // twice as far as surfaces come that are drawn over others, see CallDrawer::SetOffset
#ifdef ToldByPoints
    float ofSamples = point.reach;
#else
    float ofSamples = GetReachOfSamples();
#endif
    Face face = GetFace(gl_FragCoord.xy);
    vec2 rise = abs(face.rise);
    float reach = ofSamples * (rise.x + rise.y) + Ahead * max(rise.x, rise.y);
    return min(gl_FragCoord.z + min(face.depth - reach - trueDepth, 0), face.depth - reach - FinestDepth);
}
#endif
