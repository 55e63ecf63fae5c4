/// What covers the place may end before this pixel. The face that is seen here lies behind the place then, as far as it goes on. So
/// does the ground before a wall, but on the way there the wall is seen up to where they meet.
bool IsBesideCover(float rise)
{
    const int Reach = 4;                 // pixels of the screen
    int step = Reach * GetPixelOfScreen();
    ivec2 rim = ivec2(step), last = max(textureSize(faceDepths, 0) - rim - 1, rim), here = clamp(ivec2(gl_FragCoord.xy), rim, last);
    ivec2 right = ivec2(step, 0), up = right.yx;
    float face = texelFetch(faceDepths, here, 0).r;
    vec2 after = vec2(texelFetch(faceDepths, here + right, 0).r, texelFetch(faceDepths, here + up, 0).r) - face;
    vec2 before = face - vec2(texelFetch(faceDepths, here - right, 0).r, texelFetch(faceDepths, here - up, 0).r);
    vec2 ownRise = mix(after, before, lessThan(abs(before), abs(after))) / float(step); // not that of a face beside it
    vec2 way = vec2(here) + 0.5 - standsAt;
    float atPlace = face - dot(ownRise, way), room = atPlace - cover, roomHere = face - cover - rise;
    float meet = room / max(room - roomHere, room), part = max(meet - float(step) / length(way), 0);
    float between = texelFetch(faceDepths, clamp(ivec2(standsAt + part * way), rim, last), 0).r;
    bool isWallBetween = roomHere < 0 && between < mix(atPlace, face, part) - 0.5 * (1 - part / meet) * room;
    return atPlace > gl_FragCoord.z && !isWallBetween;
}

/// It faces the eye, but lies on the faces under it.
float GetDepthOnFace()
{
    vec2 beside = gl_FragCoord.xy - standsAt;
    float rise = min(GetRise(beside), dot(hollow, vec3(beside, 1)));
    for (int i = cover < 1 && rise > 0 ? 0 : 1; i < 1; ++i)
        rise = IsBesideCover(rise) ? 0 : rise;
    return gl_FragCoord.z + min(rise - GetHairOfRises(rises, slantedRises), farthest);
}
