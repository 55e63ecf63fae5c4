const float NoNormal = 1e-20;            // cards still tell its sign once they have divided it by distances and pixels
const float Nowhere = -1e9;

vec3 GetSight(vec3 place)                // the way on which one sees it
{
    return view.projection[2][3] == 0 ? vec3(0, 0, -1) : normalize(place);
}

float GetPixelSize(float w)              // where the division by w comes later
{
    return 2 * w / (abs(view.projection[0][0]) * view.size.x);
}

/// How far cut faces stand before their place. Where the eye is far from a small part that is no more than a pixel, or one would see
/// through it.
float GetHairOfCut(vec3 place)
{
    return min(HairOfCuts * length(place), GetPixelSize(view.projection[2][3] == 0 ? 1 : -place.z));
}

int GetPixelOfScreen()                   // in those of the picture, which may be enlarged
{
    return max(int(view.symbolSize / float(SymbolSize) + 0.5), 1);
}

/// By which a mark comes before a face that rises so much within a pixel.
float GetHairOfRise(vec2 rise)
{
    return 2 * float(GetPixelOfScreen()) * max(abs(rise.x), abs(rise.y)) + 1e-6;
}

/// What the depth of a face rises within a pixel, to the right and upwards: as floats of 16 bits, with 5 for the exponent. Scaled down
/// none needs more. Rather too little: else the rims of thin walls have gaps.
const float SmallRise = 3.944304526105059e-31; // 2^-101: then the finest depth has the least exponent
uint PackRise(vec2 rise)
{
    uvec2 bits = floatBitsToUint(rise * SmallRise);
    return bits.x >> 13 & 0x7fffu | bits.x >> 16 & 0x8000u | bits.y << 3 & 0x7fff0000u | bits.y & 0x80000000u;
}
vec2 UnpackRise(uint told)
{
    uvec2 both = uvec2(told << 16, told);
    return uintBitsToFloat(both >> 3 & 0xfffe000u | both & 0x80000000u) / SmallRise;
}

/// Cards move corners to a grid, and other lines than edges don't keep to the triangles of a face: by parts of what it rises within a pixel.
float GetSag(bool isEdge)
{
    return isEdge ? 0.08 : 0.1;
}

float GetReachOfSamples()                // from the middle of their pixel
{
    return view.sampleCount > 0 ? 0.5 : 0;
}

bool IsHighlight(vec3 colour)
{
    return view.isAllHighlighted || all(lessThan(abs(colour - view.highlightColour), vec3(0.5 / 255)));
}

/// Of lines in one place the same one wins in every view, see LinePrecedence and LineDepths.
float GetPrecedence(vec3 colour)
{
    return IsHighlight(colour) || view.haveDashesOneStart ? HighlightPrecedence
                                                : ForegroundPrecedence * (1 - dot(abs(colour - view.foregroundColour), PrecedenceWeights));
}

/// How much nearer lines come, before the division by w: as a pixel is wide, as far as depths are as fine, see LineDepths.
/// Along a line it is straight, also where that begins behind the eye.
float GetHair(float w)
{
    const float Least = 0.1;             // of the most
    float fine = view.lineOffsetByPixel + Least * view.lineOffset * w;
    return w > 0 ? min(fine, view.lineOffset * w) : fine;
}

float GetStepOfPixels(float count)       // as deep as they are wide, before the division by w
{
    return 2 * count * (view.projection[2][3] == 0 ? view.pixelDepth : abs(view.projection[3][2] / view.projection[0][0]) / view.size.x);
}

/// Labels lie a little above their part. Where lines are all that shows the border of a white one would wipe out the dark edges below
/// it: what stands out comes as much nearer. What faces hide is asked in its true place.
float GetStepOverLabels(float precedence)
{
    const float Faint = 0.25, Clear = 0.35;
    return view.areLinesAlone ? GetStepOfPixels(PixelsUnderPrints) * smoothstep(Faint, Clear, precedence) : 0;
}

/// Of the edges of parts that touch that of a highlighted one shows whole, though they lie a hair apart. What faces hide is asked in its
/// true place.
float GetStepOverEdges(vec3 colour)
{
    return IsHighlight(colour) ? GetStepOfPixels(PixelsOverEdges) : 0;
}

float GetHair(float w, vec3 colour)      // of a line that has it
{
    float precedence = GetPrecedence(colour);
    return precedence * GetHair(w) + GetStepOverLabels(precedence);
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

bool IsFlat(vec2 way)
{
    return abs(way.x) * 1.001 >= abs(way.y);
}

/// Cards round places to parts of a pixel, and would round the sides of a line apart.
vec2 RoundAsCard(vec2 pixel)
{
    const float Steps = 256;
    return floor(pixel * Steps + 0.5) / Steps;
}

/// From the middle of a line to its side. Thin ones have exactly one pixel for each step along the longer axis, and no hole. At 45
/// degrees a line lies alike in all rows of pixels: had it no whole number in each, the next one of a hatching would get one more.
vec2 GetSideOfLine(vec2 along, float width)
{
    vec2 across = vec2(-along.y, along.x), off = abs(along);
    if (width < 1.5)
        return 0.5 * sign(across) * (IsFlat(along) ? vec2(0, 1) : vec2(1, 0));
    float longer = max(off.x, off.y), slope = min(off.x, off.y) / longer;
    return RoundAsCard(across * longer * mix(width, floor(width * sqrt(2) + 0.5), slope * slope) * 0.5);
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
