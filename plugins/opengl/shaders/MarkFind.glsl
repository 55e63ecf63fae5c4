// Marks, letters and pictures that keep their size stand before the faces on which they lie, and no others.

// The software renderer goes through every branch, and unrolls loops whose length it knows. So those that few marks need don't begin
// for the others: then one turn is all they cost.
const int Steps = 4;
bool isOnGlass = false;
float GetFace(ivec2 pixel)
{
    if (isOnGlass)
        return texelFetch(glassDepths, pixel, 0).r;
    return texelFetch(faceDepths, pixel, 0).r;
}

float GetPixelDepth()                    // of a way as long as a pixel
{
    return view.projection[2][3] == 0 ? view.pixelDepth : abs(view.projection[3][2] / view.projection[0][0]) / view.size.x / gl_Position.w;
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
    bool isFace = max(abs(first), max(abs(second), abs(third))) <= Alike * min(abs(rise), abs(third));
    return abs(rise) <= Steep * GetPixelDepth() || isFace ? rise : 0;
}

#ifdef Pixels
vec2 GetReach(int i)                     // of the letter: its middle, this corner, and beside it, as it may end later
{
    const float Letter = 8;              // pixels of the screen
    return i == 0 ? 0.5 * tint.xy : tint.xy + vec2(i == 1 ? 0 : tint.x < 0 ? -Letter : Letter, 0) * float(GetPixelOfScreen());
}
#endif

/// The face on which a sign stands may be seen on the right or on the left alone, or only under a letter: its plane goes through the
/// place. One that hangs, as on glass that hides no lines, comes before such a face as far as it reaches over that.
void FindFaceAside(bool isAsked, bool hangs, ivec2 pixel, ivec2 rim, ivec2 last, float depth)
{
    const int Places = 7, Apart = 20;    // pixels of the screen
    int step = GetPixelOfScreen();
    ivec2 right = ivec2(Steps * step, 0), up = right.yx;
    int count = Places;
#ifdef Pixels
    count += hangs ? 0 : 2;
#endif
    for (int i = isAsked ? 0 : count; i < count; ++i) {
        ivec2 aside = ivec2((i + 1) / 2 * (i % 2 * 2 - 1) * Apart * step, 0);
#ifdef Pixels
        aside = i < Places ? aside : ivec2(GetReach(i - Places + 1));
#endif
        ivec2 place = clamp(pixel + aside, rim, last);
        float face = texelFetch(faceDepths, place, 0).r;
        vec2 after = vec2(texelFetch(faceDepths, place + right, 0).r, texelFetch(faceDepths, place + up, 0).r) - face;
        vec2 before = face - vec2(texelFetch(faceDepths, place - right, 0).r, texelFetch(faceDepths, place - up, 0).r);
        vec2 rise = (after + before) / float(2 * Steps * step), bend = abs(after - before);
        float off = abs(face + dot(rise, standsAt - vec2(place) - 0.5) - depth);
        if (max(off, max(bend.x, bend.y)) <= 0.5 * float(step) * max(abs(rise.x), abs(rise.y)) + 2e-6) {
            rises = vec4(rise, -rise).xzyw;
            slantedRises = vec4(rise.x + rise.y, rise.y - rise.x, rise.x - rise.y, -rise.x - rise.y);
            farthest = hangs ? 0 : 1;
            cover = 1;
            return;
        }
    }
}

#ifdef Pixels
/// Whether a face may hide some of the letter, on either side of this corner.
bool IsCovered(ivec2 there, ivec2 rim, ivec2 last, float depth)
{
    const int Letter = 8;                // pixels of the screen
    bool isCovered = false;
    for (int i = -1; i <= 1; ++i) {
        ivec2 place = there + ivec2(tint.xy) + ivec2(i * Letter * GetPixelOfScreen(), 0);
        isCovered = isCovered || GetFace(clamp(place, rim, last)) < depth;
    }
    return isCovered;
}

/// In a hollow the ground rises more towards a letter than it does at the place. There is no step: all the way it lies in the plane
/// in which it rises at the letter, or before that.
void FindHollow(ivec2 there, ivec2 rim, ivec2 last)
{
    const int Reaches = 3, Asked = 4;
    const float Steepest = 1;            // pixels of depth for each of the screen
    int step = GetPixelOfScreen();
    ivec2 right = ivec2(step, 0), up = right.yx;
    float middle = GetFace(there) - GetHairOfRises(rises, slantedRises);
    bool isCovered = false;
    for (int i = 0; i < Reaches; ++i) {
        ivec2 place = clamp(there + ivec2(GetReach(i)), rim, last);
        isCovered = isCovered || GetFace(place) < middle + GetRise(vec2(place - there));
    }
    for (int i = isCovered ? 0 : Reaches; i < Reaches; ++i) {
        ivec2 place = clamp(there + ivec2(GetReach(i)), rim, last);
        float face = GetFace(place);
        vec2 after = vec2(GetFace(place + right), GetFace(place + up));
        vec2 rise = (after - vec2(GetFace(place - right), GetFace(place - up))) / float(2 * step);
        float most = max(abs(rise.x), abs(rise.y)), hair = 0.5 * float(step) * most + 1e-6;
        vec2 farthestReach = GetReach(Reaches - 1);
        bool isHollow = most <= Steepest * GetPixelDepth() && dot(rise, farthestReach) < dot(hollow, vec3(farthestReach, 1));
        for (int j = isHollow ? 0 : Asked; j < Asked; ++j) {
            ivec2 between = there + (place - there) * j / Asked;
            isHollow = isHollow && GetFace(between) <= face + dot(rise, vec2(between - place)) + hair;
        }
        if (isHollow)
            hollow = vec3(rise, 0);
    }
}
#endif

vec3 GetEyePoint(vec2 pixel, float depth)
{
    vec2 seen = (pixel - view.origin) / view.size * 2 - 1;
    float height = 2 * depth - 1, z = (view.projection[3][2] - height * view.projection[3][3]) / (height * view.projection[2][3] - view.projection[2][2]);
    float w = view.projection[2][3] * z + view.projection[3][3];
    return vec3((seen * w - view.projection[2].xy * z - view.projection[3].xy) / vec2(view.projection[0][0], view.projection[1][1]), z);
}

/// How far the place lies from the circle through three points, or from their line.
float GetDistanceFromArc(vec2 a, vec2 b, vec2 c, vec2 place)
{
    b -= a;
    c -= a;
    place -= a;
    float bend = b.x * c.y - b.y * c.x;
    vec2 toMiddle = dot(c, c) * vec2(b.y, -b.x) - dot(b, b) * vec2(c.y, -c.x);
    float sum = length(2 * bend * place + toMiddle) + length(toMiddle);
    return abs(2 * (bend * dot(place, place) + dot(toMiddle, place)) / sum);
}

/// Ground that ends with the picture may go on to a place beside that, flat or as round as it is. Signs come before the plane in which
/// it ends. Those that hang beside a round part lie farther from it. Facets and what stands beside them mislead one arc, so two have to
/// lead there.
void FindGroundBeside(bool isAsked, ivec2 there, ivec2 rim, ivec2 last, float depth)
{
    const float Shortest = 24, Near = 2, NearOfWay = 0.1, Flat = 0.15; // pixels; of the way; pixels of depth
    int step = GetPixelOfScreen();
    ivec2 right = ivec2(step, 0), up = right.yx;
    for (int i = isAsked ? 0 : 1; i < 1; ++i) {
        vec2 way = standsAt - vec2(there) - 0.5, ahead = normalize(way), back = max(length(way), Shortest * float(step)) * ahead;
        float face = GetFace(there);
        vec2 rise = vec2(GetFace(there + right) - GetFace(there - right), GetFace(there + up) - GetFace(there - up)) / float(2 * step);
        float hair = 2 * float(step) * max(abs(rise.x), abs(rise.y)) + 1e-6;
        ivec2 inwards = clamp(there - ivec2(round(0.5 * Shortest * float(step) * ahead)), rim, last) - there;
        float bend = abs(GetFace(there + inwards) - face - dot(rise, vec2(inwards)));
        bool goesOn = bend <= Flat * float(step) * GetPixelDepth() + 1e-6 && abs(face + dot(rise, way) - depth) <= hair;

        vec3 a = GetEyePoint(vec2(there) + 0.5, face), place = GetEyePoint(standsAt, depth);
        vec3 along = vec3(ahead, 0), sight = view.projection[2][3] == 0 ? vec3(0, 0, 1) : a;
        mat2x3 plane = mat2x3(along, normalize(sight - dot(sight, along) * along)); // through the eye and the way
        float pixel = length(GetEyePoint(standsAt + ahead, depth) - place);
        float near = pixel * (Near * float(step) + NearOfWay * length(way));
        int arcs = 0;
        for (int longer = 2; longer <= 4; ++longer) {
            vec2 part = back * float(longer) / 4;
            ivec2 between = clamp(there - ivec2(part), rim, last), before = clamp(there - ivec2(2 * part), rim, last);
            vec3 b = GetEyePoint(vec2(between) + 0.5, GetFace(between)), c = GetEyePoint(vec2(before) + 0.5, GetFace(before));
            arcs += GetDistanceFromArc(a * plane, b * plane, c * plane, place * plane) <= near ? 1 : 0;
        }
        if (goesOn || arcs >= 2)
            hollow = vec3(rise, face + dot(rise, way) - depth - hair);
    }
}

void FindRises(ivec2 there)
{
    rises = vec4(FindRise(there, ivec2(1, 0)), FindRise(there, ivec2(-1, 0)), FindRise(there, ivec2(0, 1)), FindRise(there, ivec2(0, -1)));
    slantedRises = vec4(FindRise(there, ivec2(1, 1)), FindRise(there, ivec2(-1, 1)), FindRise(there, ivec2(1, -1)), FindRise(there, ivec2(-1, -1)));
}

/// Whether no face, or none of glass, lies before the place.
bool IsBeforeAll(ivec2 there, float depth)
{
    FindRises(there);
    return depth <= GetFace(there) + GetHairOfRises(rises, slantedRises);
}

void StandOnFace()
{
    int step = GetPixelOfScreen();
    vec3 place = gl_Position.xyz / gl_Position.w * 0.5 + 0.5;
    standsAt = place.xy * view.size + view.origin;
    vec2 onScreen = floor((standsAt - view.origin) / float(step)); // the same pixel in all sizes of the picture
    ivec2 pixel = ivec2((onScreen + 0.5) * float(step) + view.origin), rim = ivec2(Steps * step);
    ivec2 last = max(textureSize(faceDepths, 0) - rim - 1, rim), there = clamp(pixel, rim, last);
    bool isBeside = there != pixel;      // the picture, as in tiles of a page
    farthest = isBeside ? 0 : 1;
    hollow = vec3(0, 0, 1);
    bool isBefore = IsBeforeAll(there, place.z) && !isBeside, hangs = false;
    cover = isBefore || isBeside ? 1 : GetFace(there);
    if (isBefore) {
        vec4 straight = rises, slanted = slantedRises;
        float room = GetFace(there) - place.z;
        hangs = room > GetHairOfRises(rises, slantedRises);
        isOnGlass = view.isGlassKnown;
        if (isOnGlass && !IsBeforeAll(there, place.z)) {
            hangs = false;
            if (place.z - GetFace(there) > room) { // glass lies farther before it
                rises = straight;
                slantedRises = slanted;
            }
        }
        farthest = hangs ? 0 : 1;
#ifdef Pixels
        FindHollow(there, rim, last);
        hangs = hangs && !isOnGlass && IsCovered(there, rim, last, place.z);
#else
        hangs = false;
#endif
    } else {                             // what another face covers doesn't come out before it
        rises = isBeside ? vec4(0) : max(rises, 0);
        slantedRises = isBeside ? vec4(0) : max(slantedRises, 0);
    }
    FindGroundBeside(isBeside, there, rim, last, place.z);
    FindFaceAside(!isBeside && (!isBefore || hangs), hangs, there, rim, last, place.z);
}
