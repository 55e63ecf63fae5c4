// What the faces that are drawn already hide of lines, marks and pictures.

float GetPixelDepth()                    // as deep as it is wide there
{
    return view.projection[2][3] == 0 ? view.pixelDepth : abs(view.projection[3][2] / view.projection[0][0]) / view.size.x * gl_FragCoord.w;
}

#if defined(FaceDepths) || defined(UnderFaces) || defined(OnFaces) || defined(AwaitsSteps)
uniform sampler2D faceDepths;
uniform sampler2D steps;                 // that faces took after that, or still take
uniform vec4 stepBack;                   // of faces, in parts of what they rise within a pixel; where in it their depths were taken;
                                         // how far cut faces stood before their place, in parts of the way to the eye

float ComeBeforeSteps(float depth)       // of the faces there
{
    return depth - round(texelFetch(steps, ivec2(gl_FragCoord.xy), 0).r / FinestDepth) * FinestDepth;
}

/// Where depths are open for edges, see LineDepths, they don't tell it.
bool IsBehindFace(float depth)
{
    ivec2 here = ivec2(gl_FragCoord.xy);
    return view.areFaceEndsOpen && depth > texelFetch(faceDepths, here, 0).r + texelFetch(steps, here, 0).r + FinestDepth;
}
#endif

#if defined(UnderFaces) || (defined(OnFaces) && defined(Pen))
float FindFaces(ivec2 pixel, out vec2 before, out vec2 after) // its depth there, and in the pixels beside it
{
    ivec2 last = textureSize(faceDepths, 0) - 1, low = max(pixel - 1, 0), high = min(pixel + 1, last);
    float face = texelFetch(faceDepths, pixel, 0).r;
    before = vec2(texelFetch(faceDepths, ivec2(low.x, pixel.y), 0).r, texelFetch(faceDepths, ivec2(pixel.x, low.y), 0).r);
    after = vec2(texelFetch(faceDepths, ivec2(high.x, pixel.y), 0).r, texelFetch(faceDepths, ivec2(pixel.x, high.y), 0).r);
    before = mix(before, 2 * face - after, equal(pixel, ivec2(0))); // tiles show what the whole picture does
    after = mix(after, 2 * face - before, equal(pixel, last));
    return face;
}

float GetFaceAt(ivec2 pixel)
{
    return texelFetch(faceDepths, clamp(pixel, ivec2(0), textureSize(faceDepths, 0) - 1), 0).r;
}

/// Of the pixels that lie so far from one, to the right and above.
vec2 GetFacesBeside(ivec2 pixel, ivec2 off)
{
    ivec2 there = clamp(pixel + off, ivec2(0), textureSize(faceDepths, 0) - 1);
    return vec2(texelFetch(faceDepths, ivec2(there.x, pixel.y), 0).r, texelFetch(faceDepths, ivec2(pixel.x, there.y), 0).r);
}
#endif

#if defined(UnderFaces) && defined(LitLine)
/// The near side of a rod, which came nearer by a pixel. Beside the pixel's middle its face goes on as it comes, or to the next
/// pixel, whatever is farther; or it ends there. Most rods lie well before all faces, and need no depth but that.
bool IsUnderFace(float sag)
{
    const float Hair = 4 * FinestDepth, Apart = 2, Well = 3; // pixels
    ivec2 here = ivec2(gl_FragCoord.xy), last = textureSize(faceDepths, 0) - 1;
    float pixel = GetPixelDepth(), depth = gl_FragCoord.z + pixel, face = 0;
    vec4 beside = vec4(0);               // on the left, below, on the right and above
    int i = 0, count = 1;
    do {
        ivec2 way = ivec2(i == 1 ? -1 : i == 3 ? 1 : 0, i == 2 ? -1 : i == 4 ? 1 : 0);
        float there = texelFetch(faceDepths, clamp(here + way, ivec2(0), last), 0).r;
        face = i == 0 ? there : face;
        count = depth + Well * pixel > face ? 5 : 1;
        beside = vec4(beside.yzw, there);
    } while (++i < count);
    vec2 line = vec2(view.projection[0][0], view.projection[1][1]) * point.eye.xy + view.projection[2].xy * point.eye.z + view.projection[3].xy;
    vec2 aside = (line * gl_FragCoord.w * 0.5 + 0.5) * view.size + view.origin - gl_FragCoord.xy - stepBack.yz;
    vec2 before = face - beside.xy, after = beside.zw - face, bend = abs(after - before), most = vec2(Apart * pixel);
    before *= vec2(lessThan(min(abs(before), bend), most));
    after *= vec2(lessThan(min(abs(after), bend), most));
    vec2 farther = max(before * aside, after * aside) + sag * abs(after);
    return count > 1 && depth > face + farther.x + farther.y + Hair;
}
#elif defined(UnderFaces)
#if defined(OnFaces) || defined(Pen)
vec2 GetMiddle();                        // of what is wide
#endif

/// Where faces are asked for the line. Wide ones, and smooth ones of thin walls, reach into pixels that tell nothing of it.
ivec2 GetPixelOfLine()
{
#if defined(OnFaces) || (defined(Pen) && defined(LiesAside))
    return clamp(ivec2(GetMiddle()), ivec2(0), textureSize(faceDepths, 0) - 1);
#else
    return ivec2(gl_FragCoord.xy);
#endif
}

/// A steep face that ends here hides all but the edge on which it ends: that lies on the next face, or far before the background.
bool IsBehindEnd(vec3 place, vec2 aside, float face, vec2 before, vec2 after)
{
    const float Near = 0.5, Far = 30;    // pixels
    float pixel = view.pixelDepth;       // as deep as it is wide
    vec4 behind = FindBehindEnd(face, vec4(before, after), pixel), ways = vec4(-aside, aside);
    vec4 isOn = step(abs(behind - place.z), vec4(Near * pixel)) + step(1, behind) * step(Far * pixel, place.z - face);
    return !any(greaterThan(isOn * ways * sign(behind), vec4(0)));
}

/// What a face may fall away beside its pixel, more than it rises there.
vec2 GetLeeway(vec2 rise, vec2 bend)
{
    const float Round = 7, Sag = 0.1;
    return Round * bend + Sag * abs(rise);
}
vec2 GetLeewayAtOutline(vec2 rise)       // where a round one turns away from the eye
{
    const float Steep = 4;
    return Steep * max(abs(rise) - GetPixelDepth(), 0);
}

/// Where faces bend or meet beside the pixel each goes on to its own side, up to where the other one comes before it.
bool IsBehindBend(ivec2 pixel, vec3 place, vec2 aside, float face, vec2 before, vec2 after)
{
    const float Hair = 4 * FinestDepth, MostBent = 0.6, Hollow = 0.1; // the others in parts of what a face rises
    bvec2 isAfter = greaterThan(aside, vec2(0)); // the line, seen from the pixel's middle
    ivec2 way = ivec2(isAfter) * 2 - 1;
    vec2 back = mix(after, before, isAfter), ahead = mix(before, after, isAfter), far = abs(aside);
    vec2 second = vec2(0), third = vec2(0), farBack = vec2(0);
    int i = 0, count = view.maxFaceOffset > 0 ? 3 : 1; // always 3, but software renderers leave only loops without a constant
    do {
        second = third;
        third = farBack;
        farBack = GetFacesBeside(pixel, (i < 2 ? i + 2 : -2) * way);
    } while (++i < count);
    vec2 own = face - back, next = ahead - face, other = second - ahead;
    vec2 ownBend = abs(own - back + farBack), nextBend = abs(other - next), otherBend = abs(third - second - other);
    bvec2 comesHere = lessThanEqual(ownBend, MostBent * abs(own) + Hair);
    bvec2 goesOn = lessThanEqual(nextBend, MostBent * abs(next) + Hair);
    const float Deep = 8;                // pixels behind all faces around: none shows that
    vec2 farthest = max(before, after), steepest = max(abs(own), abs(next));
    float last = max(max(farthest.x, farthest.y), face), deep = last + Deep * GetPixelDepth();
    if (!(comesHere.x || goesOn.x) || !(comesHere.y || goesOn.y))
        return place.z > min(deep, last + steepest.x + steepest.y + GetPixelDepth());
    bvec2 isHollow = lessThan(next, own - Hollow * abs(own) - Hair); // there lines of parts that touch may run
    const float Steep = 0.2;             // pixels. Where faces meet in a corner a part may end a pixel below the other one
    vec2 foot = vec2(greaterThan(min(own, -other), vec2(Steep * GetPixelDepth()))) * GetPixelDepth();
    bvec2 isWhole = bvec2(comesHere.x && goesOn.x, comesHere.y && goesOn.y);
    vec2 rise = mix(next, own, comesHere);
#ifdef Outline
    // Between pixels that it covers a round face lies before the straight way: it hides what it holds, up to its own outline. In a
    // valley parts may touch
    const float Steeper = 2.5;           // at most, where it ends
    bvec2 isValley = lessThan(before + after, vec2(2 * face));
    vec2 hollow = max(next - other, 0), away = mix(max(rise, 0), rise, isValley);
    vec2 most = min(other, Steeper * own) * step(far, vec2(1));
    bvec2 isCovered = equal(next, max(own, min(next, most)));
    vec2 joint = GetLeewayAtOutline(away);
#else
    const float Joint = 0.3;             // edges lie closer to it than outlines do. Round walls are hollow, too
    // Where two narrow ones meet three pixels may look like a plane, but the next one doesn't go on with it
    const float Least = 0.05;            // pixels
    vec2 hollow = max(nextBend, min(otherBend, max(abs(next), Least * GetPixelDepth())));
    vec2 away = rise, joint = max(min(GetLeewayAtOutline(rise), Joint * abs(rise)), foot);
    const bvec2 isCovered = bvec2(false);
#endif
    vec2 there = rise * far + GetLeeway(rise, mix(hollow, ownBend, comesHere) * far);
    there += mix(GetLeewayAtOutline(away), mix(vec2(0), joint, isHollow), isWhole);
    there = mix(there, min(there, next * far + GetLeeway(next, vec2(0))), isCovered);
    vec2 otherHere = ahead - other - face;
    const float Rounding = 1 / 64.0;     // of corners, in pixels: the other one may be flat this way, and rise along the edge
    vec2 otherWay = max(abs(1 - far), 0.5); // smooth lines reach into the next pixel
    vec2 otherLeeway = GetLeeway(other, otherBend * otherWay) + GetLeewayAtOutline(other);
    vec2 otherThere = otherHere + other * far + max(otherLeeway, max(foot, vec2(Rounding * GetPixelDepth())));
    there = mix(there, min(there, otherThere), greaterThanEqual(otherHere, vec2(-Hair)));
#ifndef Outline                          // the edge of a blade lies a little below its end
    const float End = 3;                 // pixels
    if (max(farthest.x, farthest.y) - face > End * (GetPixelDepth() + abs(rise.x) + abs(rise.y)))
        there.x += GetPixelDepth();
#endif
    return place.z > min(face + there.x + there.y + Hair, deep + abs(rise.x) + abs(rise.y));
}

/// A steep side that is hardly a pixel wide may lie halfway between what shows before and behind it: three pixels look like a plane
/// then, but the next ones on both sides don't go on with it. Software renderers leave a loop that no pixel of a group needs.
bool IsStair(ivec2 pixel, vec2 slope, vec2 before, vec2 after, bool isAsked)
{
    const float Steep = 2, Flat = 0.5, Hair = 4 * FinestDepth; // pixels; parts of what the plane rises
    bool isStair = false;
    int i = 0, count = isAsked && max(abs(slope.x), abs(slope.y)) > Steep * GetPixelDepth() ? 1 : 0;
    for (; i < count; ++i) {
        vec2 most = max(abs(before - GetFacesBeside(pixel, ivec2(-2))), abs(GetFacesBeside(pixel, ivec2(2)) - after));
        isStair = any(lessThan(most + Hair, Flat * abs(slope)));
    }
    return isStair;
}

#ifdef Pen
vec3 GetEyeOfMiddle();                   // of the band, which goes beyond the places of its ends
float GetDepthOfMiddle();
vec4 GetStretch();                       // its way on the screen, and the depths between which it runs
#endif

#ifdef LiesAside
vec2 FindOnScreen(vec3 eye)              // from 0 to 1
{
    vec4 seen = view.projection * vec4(eye, 1);
    return seen.xy / seen.w * 0.5 + 0.5;
}

/// The sides of a thin wall never hide its own outline: that lies where the narrow one comes nearest to the pixel's middle. Where a
/// plane goes on all round the pixel the wall ends below it, as at the joint of two boards.
vec3 GetPlaceOnSide(vec3 eye, bool isPlane)
{
    vec2 edge = FindOnScreen(eye) * view.size, way = FindOnScreen(eye + point.aside) * view.size - edge;
    vec2 asked = vec2(GetPixelOfLine()) + 0.5 + stepBack.yz - view.origin;
    float part = dot(asked - edge, way) / max(dot(way, way), 1e-9);
    return eye + (isPlane ? 1 : clamp(part, 0, 1)) * point.aside;
}
#endif

#ifndef Outline
/// Seen from the side a curve turns back where a round face of its width ends. If that hides the curve it hides the last pixel too,
/// though this lie beside it; but not where a face around the pixel is as deep as the line, which may lie on that.
bool TurnsBackBehindFace(vec4 stretch, ivec2 pixel, float face, vec4 beside)
{
    const float Steep = 1, Least = 0.01, Round = 4, Well = 4; // pixels; parts of what a face rises
    vec2 way = stretch.xy, depths = stretch.zw;
    float well = Well * view.pixelDepth, reach = depths.y - depths.x + well, middle = (depths.x + depths.y) * 0.5;
    bool isSteep = view.projection[2][3] == 0 && depths.y - depths.x >= Steep * view.pixelDepth * max(length(way), Least);
    if (!isSteep || abs(face - middle) < reach || any(lessThan(abs(beside - middle), vec4(reach))))
        return false;
    float size = max(abs(way.x), abs(way.y));
    ivec2 next = size > 0 ? ivec2(round(way / size)) : ivec2(1, 0);
    int count = size > 0 ? 3 : 5;        // what runs along the sight may come from any side
    bool isHidden = false;
    for (int i = 0; i < count && !isHidden; ++i) {
        ivec2 there = pixel + (i == 0 ? ivec2(0) : i < 3 ? (2 * i - 3) * next : (2 * i - 7) * next.yx);
        vec2 before, after;
        float hiding = FindFaces(clamp(there, ivec2(0), textureSize(faceDepths, 0) - 1), before, after);
        vec2 rise = min(abs(hiding - before), abs(after - hiding));
        isHidden = depths.x > hiding + Round * (rise.x + rise.y) + well;
    }
    return isHidden;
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
    eye = GetPlaceOnSide(eye, slope != vec2(0));
#endif
    float nearer = stepBack.w * length(eye) * length(vec3(slope / view.pixelDepth, 1));
    vec4 line = view.projection * vec4(eye + vec3(0, 0, nearer), 1);
    float rounding = RoundingOfCuts + max(abs(slope.x), abs(slope.y)) * RiseOfCuts;
    return line.xyz / line.w * 0.5 + 0.5 - vec3(0, 0, stepBack.w > 0 ? rounding : 0);
}

/// Faces step back so that their own edges win. Here the face is taken to its place again, and along its plane to the line's. Where
/// it ends or bends beside the pixel nobody knows that plane. Wide lines are hidden by their middle.
bool IsUnderFace(float sag)              // curves don't keep to the triangles of their faces; in parts of what these rise
{
    const float Hair = 4 * FinestDepth, Bend = 0.1;
    ivec2 pixel = GetPixelOfLine();
    vec2 before, after;
    float face = FindFaces(pixel, before, after);
    vec2 slope = (after - before) * 0.5, bend = abs(after - face - (face - before));
    float rise = max(abs(slope.x), abs(slope.y));
    bool isPlane = max(bend.x, bend.y) <= Bend * rise + Hair;
    vec3 place = GetPlaceOnCut(isPlane ? slope : vec2(0));
#ifdef FollowsSkin
    place.z += min(point.toSkin.z - (isPlane ? dot(slope, point.toSkin.xy * view.size) : 0), 0);
#endif
#ifdef Outline                           // the rim of a hole comes before what fills it
#ifdef Pen
    float depth = GetDepthOfMiddle();
#else
    float depth = gl_FragCoord.z;
#endif
    float nearer = view.outlineOffset + GetHair(1 / gl_FragCoord.w, point.colour.rgb);
#ifdef LiesAside
    if (point.aside == vec3(0))
#endif
    place.z = min(place.z, depth + nearer * gl_FragCoord.w * 0.5);
#endif
    vec2 aside = place.xy * view.size + view.origin - vec2(pixel) - 0.5 - stepBack.yz;
#ifndef Pen
    // Cards go on with a line up to the pixel's middle: past its end it would come out before the face that hides it
#ifdef LiesAside                         // the place may be another one in the next pixel
    vec2 seen = FindOnScreen(point.eye);
#else
    vec2 seen = place.xy;
#endif
    vec3 line = vec3(seen, gl_FragCoord.z), right = dFdx(line), up = dFdy(line);
    vec2 ahead = vec2(right.z, up.z), steepest = max(abs(face - before), abs(after - face));
    if (isPlane)
        ahead -= vec2(dot(slope, right.xy * view.size), dot(slope, up.xy * view.size));
    place.z += 0.5 * max(length(ahead) - (isPlane ? 0 : steepest.x + steepest.y), 0);
#endif
#ifndef Outline
#ifdef Pen
    vec4 stretch = GetStretch();
#else
    vec4 stretch = vec4(2 * ahead / max(length(ahead), 1e-30), place.z + length(ahead) * vec2(-1, 1));
#endif
    if (!isPlane && TurnsBackBehindFace(stretch, pixel, face, vec4(before, after)))
        return true;
#endif
#ifdef LiesAside
    vec2 farthest = max(before, after);
    if (!isPlane && point.aside != vec3(0) && place.z > max(max(farthest.x, farthest.y), face) + 0.5 * GetPixelDepth())
        return true;                     // it ends within another part
#endif
#ifndef OnFaces
    if (!isPlane)
        return IsBehindFace(gl_FragCoord.z) ? IsBehindEnd(place, aside, face, before, after)
                                            : IsBehindBend(pixel, place, aside, face, before, after);
#else
    if (!isPlane)
        return IsBehindBend(pixel, place, aside, face, before, after);
#endif
    float along = dot(slope, aside);
    bool isUnder = place.z > face - min(stepBack.x * rise, view.maxFaceOffset) + along + sag * rise + dot(bend, abs(aside)) + Hair;
    return isUnder && !IsStair(pixel, slope, before, after, isUnder);
}
#endif
