float GetRise(vec2 beside)               // of the faces at the place, that far from it
{
    vec2 far = abs(beside);
    ivec2 back = ivec2(lessThan(beside, vec2(0))), ahead = 1 - back;
    bool isFlat = far.x > far.y;
    float straight = isFlat ? rises[back.x] : rises[2 + back.y], other = isFlat ? rises[2 + back.y] : rises[back.x];
    float slanted = slantedRises[back.x + 2 * back.y], across = slantedRises[isFlat ? back.x + 2 * ahead.y : ahead.x + 2 * back.y];
    float most = max(far.x, far.y), least = min(far.x, far.y), rise = (most - least) * straight + least * slanted;
    // Where an edge runs between the two, the faces on its sides go on up to it
    rise = min(rise, max(most * (slanted - other) + least * other, most * straight + least * (straight - across)));
    return rise;
}
