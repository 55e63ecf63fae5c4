uniform int symbols[SymbolCount * SymbolNumbers]; // see GetSymbol
uniform sampler2D picture;                       // of images
uniform float leastOpacity;                      // of all but letters too small to be read
layout(location = 0) out vec4 result;

// How far a pixel lies from a line; NotOfLine: the band that PutLine makes of it doesn't cover the pixel.
const float NotOfLine = 1e9;

float GetDistance(vec2 from, vec2 to, vec2 here)
{
    const float Edge = 0.001;            // pixels there may be left out
    vec2 way = to - from, aside = here - from;
    float far = length(way), width = uintBitsToFloat(point.look.y);
    bool isSolid = point.look.z == 65535u;
    vec2 along = far > 0 ? way / far : vec2(1, 0);
    float reach = length(GetSideOfLine(along, width)) - Edge;
    float place = dot(aside, along), off = abs(dot(aside, vec2(-along.y, along.x)));
    float over = isSolid ? width * 0.5 - Edge : width * 0.06, result = distance(aside, along * clamp(place, 0, far));
    if (width < 1.5) {
        bool isFlat = IsFlat(way);
        vec2 steps = isFlat ? along : along.yx;
        aside = isFlat ? aside : aside.yx;
        place = aside.x / steps.x;
        off = abs(aside.y - place * steps.y);
        reach = 0.5 - Edge;
        over = reach / abs(steps.x);
    }
    return off < reach && place > -over && place < far + over ? result : NotOfLine;
}

bool IsOfNeighbour(vec2 here)
{
    if (point.lead == vec2(NoLead))
        return false;
    vec2 from = point.middle.xy, to = point.middle.zw;
    float own = GetDistance(from, to, here);
    return (point.lead.x != NoLead && GetDistance(point.neighbours.xy, from, here) < own + point.lead.x) ||
           (point.lead.y != NoLead && GetDistance(to, point.neighbours.zw, here) < own + point.lead.y);
}

bool IsOfLine(vec2 here)
{
    vec2 along = point.middle.zw - point.middle.xy;
    float far = length(along), width = uintBitsToFloat(point.look.y);
    uint pattern = point.look.z;
    here -= point.middle.xy;
    if (pattern != 65535u) {
        float place = point.before + (far > 0 ? dot(here, along) / far : 0);
        return (pattern >> (uint(int(floor(place / uintBitsToFloat(point.look.w))) & 15)) & 1u) != 0u;
    }
    if (width <= 2.5)
        return true;
    float part = far > 0 ? clamp(dot(here, along) / (far * far), 0, 1) : 0;       // round ends
    return distance(here, along * part) <= width * 0.5 + 0.2;
}

bool IsOfMark(vec2 here)
{
    vec2 aside = here - point.middle.xy;
    int first = clamp(int(point.middle.z), 0, SymbolCount - 1) * SymbolNumbers;
    return IsOfSymbol(symbols[first + GetRowOfSymbol(aside)], symbols[first + SymbolSize], aside);
}

bool IsOfScreenLetter(vec2 here)
{
    if (point.before < 0)
        return true;
    ivec2 cell = ivec2(floor(here - point.middle.xy)), size = ivec2(point.middle.zw);
    if (any(lessThan(cell, ivec2(0))) || any(greaterThanEqual(cell, size)))
        return false;
    int bit = cell.y * size.x + cell.x, number = bit / BitsOfNumber;
    return (int(texelFetch(shapes, int(point.before) + number / 4)[number % 4]) >> bit % BitsOfNumber & 1) != 0;
}

// Of the band in which this lies, from 0 to 1: the first one and their number.
ivec2 GetEdges(int table, float place)
{
    int band = clamp(int(place * LetterBands), 0, LetterBands - 1);
    vec4 two = texelFetch(shapes, table + band / 2);
    return ivec2((band & 1) == 0 ? two.xy : two.zw);
}

// A ray to the right crosses its outline, more often in one direction. Of small letters a stroke that runs between this pixel and
// the next one shows here, or it would have gaps.
bool IsOfLetter(int start, vec2 pixel)
{
    const float SmallLetter = 32;        // pixels; strokes of larger ones are wide enough
    vec4 box = texelFetch(shapes, start);
    vec2 at = point.place, size = box.zw - box.xy;
    bool isSmall = size.y < SmallLetter * pixel.y;
    vec2 next = isSmall ? at + pixel : at;
    if (at.x > box.z || at.y > box.w || next.x < box.x || next.y < box.y)
        return false;
    vec2 part = (at - box.xy) / size;
    int winding = 0, windingOfNext = 0;
    bool isCrossed = false;
    ivec2 edges = GetEdges(start + 1, part.y);
    for (int i = 0; i < edges.y; ++i) {
        vec4 edge = texelFetch(shapes, start + edges.x + i);
        if ((edge.y > at.y) == (edge.w > at.y))
            continue;
        vec2 way = edge.zw - edge.xy;
        float x = edge.x + way.x * (at.y - edge.y) / way.y;
        int turn = at.x < x ? way.y > 0 ? 1 : -1 : 0;
        winding += turn;
        if (next.x < x)
            windingOfNext += turn;
        else if (turn != 0 && abs(way.x) * pixel.y <= abs(way.y) * pixel.x)
            isCrossed = true;            // by a steep one
    }
    if (winding != 0 || (isSmall && isCrossed && windingOfNext == 0))
        return true;
    if (!isSmall || at.x < box.x)
        return false;

    isCrossed = false;
    edges = GetEdges(start + 1 + LetterBands / 2, part.x);
    for (int i = 0; i < edges.y; ++i) {
        vec4 edge = texelFetch(shapes, start + edges.x + i);
        if ((edge.x > at.x) == (edge.z > at.x))
            continue;
        vec2 way = edge.zw - edge.xy;
        float y = edge.y + way.y * (at.x - edge.x) / way.x;
        if (at.y < y && y <= next.y) {
            winding += way.x > 0 ? 1 : -1;
            isCrossed = isCrossed || abs(way.x) * pixel.y > abs(way.y) * pixel.x;
        }
    }
    return isCrossed && winding == 0;
}

/// Up to where strokes are this pixel's own, from its middle: low and high. Those between two pixels are common, and all tiles of a
/// picture take the same one. On the border of the view there is no other.
vec4 GetReach(vec2 here)
{
    const float Tie = 0.02;
    return vec4(mix(vec2(Tie), vec2(-Tie), lessThan(here, vec2(1))) - 0.5, vec2(0.5 + Tie));
}

// Lines as those above, with round ends. `aside`: from the middle of this pixel to a thin one.
bool IsOfStrokes(int start, mat2 toPixels, vec4 reach, out vec2 aside)
{
    aside = vec2(0);
    float width = point.middle.x;
    ivec2 edges = ivec2(texelFetch(shapes, start + 1 + LetterBands).xy);
    for (int i = 0; i < edges.y; ++i) {
        vec4 edge = texelFetch(shapes, start + edges.x + i);
        vec2 a = toPixels * (edge.xy - point.place), b = toPixels * (edge.zw - point.place), way = b - a;
        if (width >= 1.5) {
            float far = dot(way, way);
            if (length(a + way * (far > 0 ? clamp(-dot(a, way) / far, 0, 1) : 0)) <= width * 0.5)
                return true;
            continue;
        }
        vec4 own = reach;
        bool isSteep = abs(way.x) * 1.001 < abs(way.y);
        if (isSteep) {
            a = a.yx;
            b = b.yx;
            way = way.yx;
            own = own.yxwz;
        }
        if (min(a.x, b.x) > own.z || max(a.x, b.x) < own.x)
            continue;
        float off = way.x != 0 ? a.y - a.x * way.y / way.x : a.y;
        if (off >= own.y && off < own.w) {
            aside = vec2(clamp(0, min(a.x, b.x), max(a.x, b.x)), off);
            aside = isSteep ? aside.yx : aside;
            return true;
        }
    }
    return false;
}

bool IsBetweenStrokes(int start, mat2 toPixels) // or on the line from end to end, which keeps the border straight
{
    if (max(length(toPixels[0]), length(toPixels[1])) * StepsWithoutGaps < 1)
        return false;
    ivec2 filled = ivec2(texelFetch(shapes, start + 1 + LetterBands).zw);
    for (int i = 0; i < filled.y; ++i) {
        vec4 two = texelFetch(shapes, start + filled.x + 2 * i) - point.place.xyxy;
        vec2 third = texelFetch(shapes, start + filled.x + 2 * i + 1).xy - point.place;
        vec3 sides = vec3(Cross(two.xy, two.zw), Cross(two.zw, third), Cross(third, two.xy));
        vec2 from = toPixels * two.xy, way = toPixels * third - from;
        if (all(greaterThanEqual(sides, vec3(0))) || all(lessThanEqual(sides, vec3(0))) ||
            length(from + way * clamp(-dot(from, way) / max(dot(way, way), 1e-6), 0, 1)) <= point.middle.x * 0.5)
            return true;
    }
    return false;
}

// Both of a part of an outline, in pixels from the middle of this one.
float GetLengthInPixel(vec2 from, vec2 way, vec4 reach)
{
    const float Least = 1e-6;
    vec2 unit = 1 / mix(way, vec2(Least), lessThan(abs(way), vec2(Least))), a = (reach.xy - from) * unit, b = (reach.zw - from) * unit;
    vec2 enters = min(a, b), leaves = max(a, b);
    return length(way) * max(min(min(leaves.x, leaves.y), 1) - max(max(enters.x, enters.y), 0), 0);
}

float GetAreaBeside(vec2 from, vec2 way)         // to its left; below 0 where it goes down
{
    vec2 ends = clamp(vec2(from.y, from.y + way.y), -0.5, 0.5);
    float rise = ends.y - ends.x;
    return rise == 0 ? 0 : rise * clamp(from.x + way.x * ((ends.x + ends.y) / 2 - from.y) / way.y + 0.5, 0, 1);
}

/// What a letter that is too small to be read covers of the pixel, as print does that one sees from afar. Each kind has a loop of its
/// own: software renderers take both ways of a branch.
float GetInk(int start, mat2 toPixels, vec4 reach)
{
    ivec2 edges = ivec2(texelFetch(shapes, start + 1 + LetterBands).xy);
    int strokes = point.kind == StrokeLetter ? edges.y : 0, borders = edges.y - strokes;
    float ink = 0;
    for (int i = 0; i < strokes; ++i) {
        vec4 edge = texelFetch(shapes, start + edges.x + i) - point.place.xyxy;
        vec2 from = toPixels * edge.xy;
        ink += point.middle.y * GetLengthInPixel(from, toPixels * edge.zw - from, reach);
    }
    for (int i = 0; i < borders; ++i) {
        vec4 edge = texelFetch(shapes, start + edges.x + i) - point.place.xyxy;
        vec2 from = toPixels * edge.xy;
        ink += GetAreaBeside(from, toPixels * edge.zw - from);
    }
    return min(abs(ink), 1);
}

/// Between the middles of four pixels. The colour of each counts by how much one sees of it.
vec4 GetColourInPlace(vec2 here)
{
    vec2 at = mat2(point.neighbours.xy, point.neighbours.zw) * (floor(here) + 0.5 - point.middle.xy) - 0.5;
    vec2 first = floor(at), part = at - first;
    vec4 sum = vec4(0);
    for (int i = 0; i < 4; ++i) {
        vec2 next = vec2(i & 1, i >> 1), weight = mix(1 - part, part, next);
        vec2 pixel = clamp(first + next, vec2(0), point.lead - 1);
        vec4 colour = texelFetch(picture, ivec2(point.middle.zw + pixel), 0);
        sum += vec4(colour.rgb * colour.a, colour.a) * weight.x * weight.y;
    }
    return vec4(sum.rgb / max(sum.a, 1e-6), sum.a);
}

/// The mean of what lies in this pixel. `pixel`: its sides in the image.
vec4 GetColourInSpace(mat2 pixel)
{
    const float Most = 8;
    vec2 count = clamp(ceil(vec2(length(pixel[0]), length(pixel[1]))), vec2(1), vec2(Most));
    vec4 sum = vec4(0);
    for (float y = 0.5; y < count.y; ++y)
        for (float x = 0.5; x < count.x; ++x) {
            vec2 at = clamp(floor(point.place + pixel * (vec2(x, y) / count - 0.5)), vec2(0), point.lead - 1);
            vec4 colour = texelFetch(picture, ivec2(point.middle.zw + at), 0);
            sum += vec4(colour.rgb * colour.a, colour.a);
        }
    return vec4(sum.rgb / max(sum.a, 1e-6), sum.a / (count.x * count.y));
}

#ifdef UnderFaces
vec2 GetMiddle()
{
    return gl_FragCoord.xy;
}

vec3 GetEyeOfMiddle()
{
    return point.eye;
}
#endif

void main()
{
    mat2 pixel = mat2(dFdx(point.place), dFdy(point.place)), toPixels = inverse(pixel);
    vec2 here = gl_FragCoord.xy - view.origin, aside = vec2(0);
    vec4 reach = GetReach(here);
    mat2x3 pixelOfEye = mat2x3(dFdx(point.eye), dFdy(point.eye));
    bool isOfStrokes = point.kind == StrokeLetter && point.middle.y == 0 && IsOfStrokes(int(point.before), toPixels, reach, aside);
    if (IsCutOff(point.eye + pixelOfEye * aside)) // a stroke that runs on a fence stays whole, as lines do
        discard;
#ifdef UnderFaces
    bool liesInPlane = point.kind != Mark && (point.kind < ScreenLetter || point.kind == ImageInPlace);
    float depth = gl_FragCoord.z;
    if (IsBehindFace(depth) || (liesInPlane && IsUnderFace())) // or it would shine through thin sheets
        discard;
    gl_FragDepth = depth;
#endif
    if ((point.kind == Letter || point.kind == StrokeLetter) && point.middle.y > 0) {
        result = vec4(point.colour.rgb, max(point.colour.a, leastOpacity) * GetInk(int(point.before), toPixels, reach));
        if (result.a == 0)
            discard;
        return;
    }
    if ((point.kind == Line && (!IsOfLine(here) || IsOfNeighbour(here))) || (point.kind == Mark && !IsOfMark(here)) ||
        (point.kind == ScreenLetter && !IsOfScreenLetter(here)) ||
        (point.kind == Letter && !IsOfLetter(int(point.before), 1 / vec2(length(toPixels[0]), length(toPixels[1])))) ||
        (point.kind == StrokeLetter && !isOfStrokes && !IsBetweenStrokes(int(point.before), toPixels)))
        discard;
    result = point.colour;
    if (point.kind == Image || point.kind == ImageInPlace) {
        result *= point.kind == Image ? texelFetch(picture, ivec2(point.middle.zw + floor(here - point.middle.xy)), 0)
                  : point.neighbours == vec4(0) ? GetColourInSpace(pixel)
                                                : GetColourInPlace(here);
        if (result.a == 0)
            discard;
    }
    result.a = max(result.a, leastOpacity);
}
