/*
 * Puts together the source text of the vertex and fragment shader that draw the records of a
 * sheet: lines, triangles, marks, letters and images. A record is two texels of a buffer, and four
 * vertices fetch it by their number alone; the vertex shader reads it, fills the Point block and
 * leaves the corner to the function for its kind. The fragment shader gets the same block and
 * drops pixels that the shape doesn't cover, so the corners need only enclose it. GetStart writes
 * C++ constants into both texts as macros, which keeps bits and table sizes the same on both
 * sides. GLSL knows a name only after its declaration, so the order of the texts matters.
 */
#include "opengl/card/SheetShaders.h"

#include "fonts/StepsWithoutGaps.h"
#include "opengl/card/ShaderTexts.h"
#include "opengl/card/Symbols.h"
#include "reps2d/QRTSheetRecord.h"

namespace QRTInternal {

namespace {

/// What the corners of a record hand on.
const char* const PointText = R"(
const float NoLead = -1e9;
uniform samplerBuffer shapes;            // of letters: box, bands and edges, see LetterShapes
#ifdef GL_ARB_gpu_shader5                // a smooth pixel asks for each of its samples whether it lies in a letter
#define OfSample sample
#else
#define OfSample
#endif
#ifdef Vertex
#define Hand out
#else
#define Hand in
#endif
Hand Point
{
    vec3 eye;
    flat vec4 colour;
    flat uvec4 look;                     // colour, width, pattern and its ratio
    flat vec4 middle;                    // line: both ends in pixels. Mark: its middle, and the number of its symbol. Image: its
                                         // corner on the screen, then in its texture. Letter: the width of its strokes, and where
                                         // it is too small to be read what they had in print, else 0
    flat vec4 neighbours;                // line that one sees through: where the one before it begins, and the next one ends.
                                         // Image in place: columns of the matrix from the screen into its texture. In space: 0
    flat vec2 lead;                      // … which take pixels though these lie so much nearer to this line. NoLead: there is none.
                                         // Image in place: its size in its texture
    flat float before;                   // line: pixels of its polyline that come before it. Letter: its first texel
    OfSample vec2 place;                 // letter: in units of its font. Image in space: in its pixels
    flat uint kind;
} point;

float Cross(vec2 a, vec2 b)
{
    return a.x * b.y - a.y * b.x;
}
)";

// Vertex 13 belongs to record 13 >> 2 = 3, whose texels are 6 and 7, and is its corner 13 & 3 = 1.
// Before any Put function runs, main has to fill `own` and `outer`, which GetEye reads, and give
// each member of `point` a default, since the functions set only what their kind needs. What shall
// not be seen gets (2, 2, 2, 1), outside the clip volume, at all of its corners. Flat members
// reach a pixel from one corner only, so each corner has to compute the same value for them.
const char* const VertexText = R"(
uniform usamplerBuffer records;          // see QRTSheetRecord: two texels each
uniform usamplerBuffer looks;
uniform samplerBuffer frames;            // three columns of the record's own matrix, three into the eye's frame
uniform samplerBuffer groups;            // of pages: axes and origin of the bag's matrix, its size, and its millimetres
uniform samplerBuffer styles;            // of letters: the matrix; height of the text, when it is drawn
uniform float smallestReadable;          // height of letters, in pixels
uniform float textHeights[ScreenSizes];  // of texts in letters of the screen: from which on these have each size
uniform vec4 page;                       // frame and first look of all records, smallest size, a millimetre. Below 0: none
invariant gl_Position;

vec4 own[3], outer[3];                   // of the record: see SheetFrame

vec3 GetEye(vec2 place)
{
    // Far from the origin of the scene a drawing keeps its shape: large numbers are summed apart from small ones.
    vec3 turned = vec3(dot(own[0].xy, place), dot(own[1].xy, place), dot(own[2].xy, place)), eye;
    vec4 origin = vec4(own[0].w, own[1].w, own[2].w, 1);
    for (int i = 0; i < 3; ++i)
        eye[i] = dot(outer[i].xyz, turned) + dot(outer[i], origin);
    return eye;
}

vec2 GetPixel(vec4 clip)
{
    return (clip.xy / clip.w * 0.5 + 0.5) * view.size;
}

void PutAt(vec2 pixel, vec4 clip)
{
    gl_Position = vec4((pixel / view.size * 2 - 1) * clip.w, clip.zw);
}

/// What has its size in pixels.
void PutBeside(vec2 pixel, vec4 clip)
{
    PutAt(pixel, clip);
#if defined(Fenced) && !defined(Cut)     // a fence cuts it where it runs, planes leave it whole or take all of it
    point.eye.xy += (gl_Position.xy - clip.xy) / vec2(view.projection[0][0], view.projection[1][1]);
#endif
}

/// A sheet that fills the view has its frame on the very edge, and half of a line there is no pixel.
vec2 KeepInView(vec2 pixel)
{
    const float Step = 0.05;
    return pixel + Step * (vec2(lessThan(abs(pixel), vec2(Step))) - vec2(lessThan(abs(pixel - view.size), vec2(Step))));
}

/// Where lines of a polyline overlap only the nearest one is drawn, or one would see their joints. Of equally near ones the
/// first one wins.
void FindNeighbours(int record, uint joints, int round)
{
    const float Hair = 0.001;
    int previous = record + 2 * (round > 0 ? round : -1), next = record + 2 * (round < 0 ? round : 1);
    if ((joints & HasPrevious) != 0u) {
        vec4 start = view.projection * vec4(GetEye(uintBitsToFloat(texelFetch(records, previous)).xy), 1);
        point.neighbours.xy = KeepInView(GetPixel(start));
        if (start.z + start.w > 0)
            point.lead.x = round > 0 ? -Hair : Hair;
    }
    if ((joints & HasNext) != 0u) {
        vec4 end = view.projection * vec4(GetEye(uintBitsToFloat(texelFetch(records, next)).zw), 1);
        point.neighbours.zw = KeepInView(GetPixel(end));
        if (end.z + end.w > 0)
            point.lead.y = round < 0 ? Hair : -Hair;
    }
}

/// Thin lines that step on along the same axis share no pixel, or a curve would have two of them side by side at its joints.
bool StepsOn(vec2 before, vec2 joint, vec2 after)
{
    vec2 first = joint - before, second = after - joint;
    bool isFlat = IsFlat(first);
    return isFlat == IsFlat(second) && (isFlat ? first.x * second.x : first.y * second.y) > 0;
}

vec3 GetWay(vec2 way)
{
    vec3 turned = vec3(dot(own[0].xy, way), dot(own[1].xy, way), dot(own[2].xy, way));
    return vec3(dot(outer[0].xyz, turned), dot(outer[1].xyz, turned), dot(outer[2].xyz, turned));
}

/// Lengths in the plane have the same number of pixels everywhere, whatever their direction.
bool IsParallelToScreen()
{
    const float Hair = 1e-4;
    vec2 x = (view.projection * vec4(GetWay(vec2(1, 0)), 0)).xy * view.size, y = (view.projection * vec4(GetWay(vec2(0, 1)), 0)).xy * view.size;
    float size = dot(x, x);
    return view.projection[2][3] == 0 && abs(dot(x, y)) < Hair * size && abs(dot(y, y) - size) < Hair * size;
}

/// Pixels of its polyline before a line: the sum of what each line before it has. Of a very long one the later parts begin at the
/// same few lines.
float GetPixelsBefore(int record, float scale)
{
    const int LongestPart = 256;
    vec2 more = uintBitsToFloat(texelFetch(records, record + 1).xy);
    if (point.look.z == 65535u || IsParallelToScreen())
        return more.x * scale;
    float sum = 0;
    for (int steps = 0; (texelFetch(records, record + 1).z >> KindShift & HasPrevious) != 0u && more.y <= 0; ++steps) {
        if (steps >= LongestPart && record / 2 % LongestPart == 0)
            return sum + more.x * scale;
        record -= 2;
        more = uintBitsToFloat(texelFetch(records, record + 1).xy);
        vec4 ends = uintBitsToFloat(texelFetch(records, record));
        vec3 firstEye = GetEye(ends.xy), secondEye = GetEye(ends.zw);
        vec4 first = view.projection * vec4(firstEye, 1), second = view.projection * vec4(secondEye, 1);
        if (!EndBeforeEye(first, firstEye, second, secondEye))
            break;
        float far = distance(GetPixel(first), GetPixel(second));
        scale = far / max(distance(ends.xy, ends.zw), 1e-30);
        sum += far;
    }
    return sum;
}

void PutLine(int record, vec4 ends, int vertex)
{
    vec3 firstEye = GetEye(ends.xy), secondEye = GetEye(ends.zw);
    vec4 first = view.projection * vec4(firstEye, 1), second = view.projection * vec4(secondEye, 1);
    float length0 = distance(ends.xy, ends.zw);
    if (!EndBeforeEye(first, firstEye, second, secondEye)) {
        gl_Position = vec4(2, 2, 2, 1);
        return;
    }

    vec2 from = KeepInView(GetPixel(first)), to = KeepInView(GetPixel(second)), way = to - from;
    float width = uintBitsToFloat(point.look.y), far = length(way);
    bool atStart = vertex < 2;
    vec2 along = far > 0 ? way / far : vec2(1, 0), across = GetSideOfLine(along, width), over;
    if (width < 1.5) {
        over = along / max(max(abs(along.x), abs(along.y)), 1e-6) * 0.5;
        bvec2 stepsOn = bvec2(point.lead.x != NoLead && StepsOn(point.neighbours.xy, from, to),
                              point.lead.y != NoLead && StepsOn(from, to, point.neighbours.zw));
        if (atStart ? stepsOn.x : stepsOn.y)
            over = vec2(0);
        point.lead = point.colour.a < 1 ? mix(point.lead, vec2(NoLead), stepsOn) : vec2(NoLead);
    } else {
        bool isSolid = point.look.z == 65535u;
        over = along * width * (isSolid ? 0.5 : 0.06);             // bands of a curve close up
    }
    vec2 pixel = RoundAsCard(atStart ? from - over : to + over) + ((vertex & 1) == 0 ? across : -across);
    point.eye = atStart ? firstEye : secondEye;
    if (width < 1.5)                     // one that runs on a fence stays whole
        PutAt(pixel, atStart ? first : second);
    else
        PutBeside(pixel, atStart ? first : second);
    point.middle = vec4(from, to);
    point.before = length0 > 0 ? GetPixelsBefore(record, far / length0) : 0;
}

/// Where a bar is narrower than a pixel, a line in its middle stands for it, or it would have holes or vanish.
void PutTriangle(vec2 corners[3], uint bits, int vertex)
{
    const float Whole = 0.999;
    point.eye = GetEye(corners[min(vertex, 2)]);
    gl_Position = view.projection * vec4(point.eye, 1);
    uint side = (bits & BarSides) / BarSide;
    if (side == 0u)
        return;
    vec3 firstEye = GetEye(corners[side - 1u]), secondEye = GetEye(corners[side % 3u]);
    vec4 first = view.projection * vec4(firstEye, 1), second = view.projection * vec4(secondEye, 1),
         last = view.projection * vec4(GetEye(corners[(side + 1u) % 3u]), 1);
    if (min(min(first.w, second.w), last.w) <= 0)
        return;
    vec2 from = GetPixel(first), to = GetPixel(second), way = to - from;
    float area = Cross(way, GetPixel(last) - from), far = IsFlat(way) ? way.x : -way.y;
    if (abs(area) >= Whole * abs(far) && far != 0)
        return;
    if ((bits & IsSpare) != 0u) {
        gl_Position = vec4(2, 2, 2, 1);
        return;
    }

    vec2 across = IsFlat(way) ? vec2(0, 1) : vec2(1, 0), along = far == 0 ? vec2(1, 0) : way / abs(far);
    vec2 over = along * max(0.5 - abs(far) * 0.5, 0), aside = far == 0 ? vec2(0) : across * area / far * 0.5;
    bool atStart = vertex < 2;
    point.eye = atStart ? firstEye : secondEye;
    vec2 end = KeepInView(aside + (atStart ? from : to)) + (atStart ? -over : over);
    PutAt(RoundAsCard(end) + across * ((vertex & 1) - 0.5), atStart ? first : second);
}

void PutLetter(vec2 origin, int start, int style, int vertex)
{
    const float PenOfPrint = 0.1;        // in parts of a text's height
    vec4 box = texelFetch(shapes, start), m = texelFetch(styles, 2 * style);
    vec2 text = texelFetch(styles, 2 * style + 1).xy;
    mat2 toPlane = mat2(m.xz, m.yw);
    vec4 foot = view.projection * vec4(GetEye(origin), 1);
    vec2 up = GetPixel(view.projection * vec4(GetEye(origin + vec2(0, text.x)), 1)) - GetPixel(foot);
    vec2 right = GetPixel(view.projection * vec4(GetEye(origin + vec2(text.x, 0)), 1)) - GetPixel(foot);
    bool isSmall = length(up) < smallestReadable;
    if ((text.y == 1 && isSmall) || (text.y == 2 && !isSmall) || foot.z + foot.w < 0) {
        gl_Position = vec4(2, 2, 2, 1);
        return;
    }
    vec2 size = max(box.zw - box.xy, vec2(1)), pixels;  // a pixel more on each side, or its edges are cut off
    for (int i = 0; i < 2; ++i) {
        vec2 side = vec2(i == 0 ? size.x : 0, i == 1 ? size.y : 0);
        pixels[i] = distance(GetPixel(foot), GetPixel(view.projection * vec4(GetEye(origin + toPlane * side), 1)));
    }
    float width = text.y == 0 ? max(uintBitsToFloat(point.look.y), 1) : 1;       // of strokes that stand for themselves
    float height = abs(Cross(right, up)) / max(max(length(right), length(up)), 1e-6);  // less where one sees it from the side
    bool isReadable = height >= smallestReadable;
    if (!isReadable)
        point.middle.y = mix(PenOfPrint * height, width, max(2 * height / smallestReadable - 1, 0));
    vec2 margin = (isReadable ? width * 0.5 + 1 : 0.75) * size / max(pixels, vec2(1e-6));
    point.place = mix(box.xy - margin, box.zw + margin, vec2(vertex & 1, vertex >> 1));
    point.eye = GetEye(origin + toPlane * point.place);
    gl_Position = view.projection * vec4(point.eye, 1);
    point.before = float(start);
    point.middle.x = width;
}

/// Upright, a pixel for each of its font's. In a group of another size the height grows twice over, as where it is drawn alone.
void PutScreenLetter(vec4 letter, int steps, vec4 axes, int vertex)
{
    int size = 0, start = int(letter.z);
    if (letter.w != 0) {
        const float Rounding = 1e-5;
        float area = axes.xy == vec2(0) ? 1 : abs(axes.x * axes.w - axes.y * axes.z);
        float height = abs(area - 1) < Rounding ? letter.w : letter.w * area;
        size = ScreenSizes;              // none: a part of a bar
        for (int i = 1; i < ScreenSizes; ++i)
            if (textHeights[i] <= height)
                size = i;
    }
    vec4 box = vec4(0, 0, 1, ScreenBarHeight), two = texelFetch(styles, 2 * steps + size / 2);
    point.before = -1;
    if (size < ScreenSizes) {
        box = texelFetch(shapes, start + 2 * size);
        point.before = float(start) + texelFetch(shapes, start + 2 * size + 1).x;
    }
    point.eye = GetEye(letter.xy);
    vec4 clip = view.projection * vec4(point.eye, 1);
    vec2 low = floor(GetPixel(clip) - view.sampleShift + 0.5) + (size % 2 == 0 ? two.xy : two.zw) + box.xy;
    PutBeside(low + box.zw * vec2(vertex & 1, vertex >> 1), clip);
    point.middle = vec4(low, box.zw);
}

void PutImage(vec4 at, uvec2 where, int vertex)
{
    point.eye = GetEye(at.xy);
    vec4 clip = view.projection * vec4(point.eye, 1);
    vec2 low = floor(GetPixel(clip) - view.sampleShift + 0.5) + at.zw, size = vec2(where.y & 65535u, where.y >> 16);
    PutBeside(low + size * vec2(vertex & 1, vertex >> 1), clip);
    point.middle = vec4(low, where.x & 65535u, where.x >> 16);
}

/// Where a border runs through the middles of pixels it stays on one side.
vec2 RoundBorder(vec2 pixel)
{
    return floor(pixel + 0.51);
}

/// Of an image, along an axis of the screen: a pixel at least.
vec2 GetWholeSide(vec2 from, vec2 to)
{
    vec2 side = to - from, whole = RoundBorder(to) - RoundBorder(from);
    return mix(whole, sign(side), equal(whole, vec2(0))) * vec2(greaterThan(abs(side), abs(side.yx)));
}

/// Along the axes of its group. Where these are those of the screen, each of its borders is rounded to whole pixels there: images
/// that adjoin have no gap between them.
void PutImageInPlace(vec4 at, uvec2 where, int vertex)
{
    const float Aligned = 0.01;
    point.eye = GetEye(at.xy);
    vec4 clip = view.projection * vec4(point.eye, 1);
    vec2 low = GetPixel(clip), size = vec2(where.y & 65535u, where.y >> 16);
    vec2 right = GetPixel(view.projection * vec4(GetEye(at.zy), 1)) - low;
    vec2 up = GetPixel(view.projection * vec4(GetEye(at.xw), 1)) - low;
    if (max(min(abs(right.x), abs(right.y)), min(abs(up.x), abs(up.y))) < Aligned) {
        low -= view.sampleShift;
        right = GetWholeSide(low, low + right);
        up = GetWholeSide(low, low + up);
        low = RoundBorder(low);
    }
    PutBeside(low + right * (vertex & 1) + up * (vertex >> 1), clip);
    point.middle = vec4(low, where.x & 65535u, where.x >> 16);
    if (right == vec2(size.x, 0) && up == vec2(0, size.y))
        point.kind = Image;              // pixel for pixel
    mat2 toTexture = inverse(mat2(right / size.x, up / size.y));
    point.neighbours = vec4(toTexture[0], toTexture[1]);
    point.lead = size;
}

void PutImageInSpace(vec4 at, uvec2 where, int vertex)
{
    vec2 part = vec2(vertex & 1, vertex >> 1);
    point.eye = GetEye(mix(at.xy, at.zw, part));
    gl_Position = view.projection * vec4(point.eye, 1);
    point.lead = vec2(where.y & 65535u, where.y >> 16);
    point.place = part * point.lead;
    point.middle.zw = vec2(where.x & 65535u, where.x >> 16);
}

/// A mark faces the eye. Where its plane comes nearer beside it, it does too, or what lies in that plane would cover it.
float GetRise(vec4 clip, vec2 aside)
{
    const float Most = 0.5;              // of planes that one sees from their edge
    vec4 right = view.projection * vec4(GetWay(vec2(1, 0)), 0), up = view.projection * vec4(GetWay(vec2(0, 1)), 0);
    vec3 x = right.xyz * clip.w - clip.xyz * right.w, y = up.xyz * clip.w - clip.xyz * up.w;
    vec2 way = aside / view.size * 2;
    float area = x.x * y.y - x.y * y.x;
    return area == 0 ? 0 : clamp((x.z * (way.x * y.y - way.y * y.x) + y.z * (way.y * x.x - way.x * x.y)) / area, -Most, 0);
}

void main()
{
    int record = 2 * (gl_VertexID >> 2), vertex = gl_VertexID & 3;
    uvec4 where = texelFetch(records, record), what = texelFetch(records, record + 1);
    vec4 at = uintBitsToFloat(where);
    vec2 more = uintBitsToFloat(what.xy);
    uint look = what.z & (1u << KindShift) - 1u;
    bool isOfPage = page.x >= 0, isTooSmall = false;
    int frame = 6 * int(isOfPage ? uint(page.x) : what.w);
    vec4 axes = vec4(0), rest = vec4(0);
    if (isOfPage) {
        look += uint(int(page.y));
        axes = texelFetch(groups, 2 * int(what.w));
        rest = texelFetch(groups, 2 * int(what.w) + 1);
        float seen = rest.z + rest.w * page.w;
        isTooSmall = seen != 0 && seen < page.z;
    }
    bool isPlaced = axes.xy != vec2(0);
    for (int i = 0; i < 3; ++i) {
        own[i] = texelFetch(frames, frame + i);
        outer[i] = texelFetch(frames, frame + (isPlaced ? 9 : 3) + i);
    }
    uint bits = what.z >> KindShift;
    if (isPlaced) {
        if ((bits & InMillimetres) != 0u)
            axes *= page.w;
        own[0] = vec4(axes.xz, 0, rest.x);
        own[1] = vec4(axes.yw, 0, rest.y);
        own[2] = vec4(0, 0, 1, 0);
    }
    point.kind = bits & KindMask;
    point.look = texelFetch(looks, int(look));
    uint bytes = point.look.x;
    point.colour = vec4(bytes & 255u, bytes >> 8 & 255u, bytes >> 16 & 255u, bytes >> 24) / 255.0;
    point.middle = vec4(0);
    point.neighbours = vec4(0);
    point.lead = vec2(NoLead);
    point.before = 0;
    point.place = vec2(0);
    point.eye = vec3(0);

    if (isTooSmall) {
        gl_Position = vec4(2, 2, 2, 1);
    } else if (point.kind == Line) {
        if ((bits & NeverDashed) != 0u)
            point.look.z = 65535u;
        if (point.colour.a < 1 || uintBitsToFloat(point.look.y) < 1.5)
            FindNeighbours(record, bits, int(more.y));
        PutLine(record, at, vertex);
    } else if (point.kind == Triangle) {
        PutTriangle(vec2[](at.xy, at.zw, more), bits, vertex);
    } else if (point.kind == ScreenLetter) {
        PutScreenLetter(at, int(more.x), axes, vertex);
    } else if (point.kind == Image) {
        PutImage(at, what.xy, vertex);
    } else if (point.kind == ImageInPlace && (bits & InSpace) != 0u) {
        PutImageInSpace(at, what.xy, vertex);
    } else if (point.kind == ImageInPlace) {
        PutImageInPlace(at, what.xy, vertex);
    } else if (point.kind >= Letter) {
        PutLetter(at.xy, int(at.z), int(more.x), vertex);
    } else {                             // a mark stands on whole pixels, also in samples
        point.eye = GetEye(at.xy);
        vec4 clip = view.projection * vec4(point.eye, 1);
        float rest = fract(view.symbolSize * 0.5); // of an odd size a pixel is in the middle
        vec2 middle = floor(GetPixel(clip) - view.sampleShift + 0.5 - rest) + rest;
        vec2 aside = (vec2(vertex & 1, vertex >> 1) - 0.5) * view.symbolSize;
        PutBeside(middle + aside, clip);
        gl_Position.z += GetRise(clip, aside) * clip.w;
        if (clip.z + clip.w < 0)
            gl_Position = vec4(2, 2, 2, 1);
        point.middle = vec4(middle, more);
    }
}
)";

// The derivatives come first in main, before any discard, because they compare neighbouring
// pixels. IsOfStrokes runs ahead of IsCutOff, which needs its `aside`. Letters too small to be
// read return early with the ink they leave in the pixel; all other kinds pass one test of their
// shape and then take their colour. GetDistance gives NotOfLine where a line's band misses the
// pixel, so that a neighbour can't claim a pixel which it will not draw itself. Colours of images
// are summed times their opacity and divided by it at the end, or transparent texels would tint
// the edges.
const char* const FragmentText = R"(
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
    } else if (isSolid && width > 2.5 && result > width * 0.5 + 0.2) {
        return NotOfLine;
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
    if (IsBehindFace(gl_FragCoord.z) || (liesInPlane && IsUnderFace(0.05))) // or it would shine through thin sheets
        discard;
#endif
#ifdef AwaitsSteps
    gl_FragDepth = ComeBeforeSteps(gl_FragCoord.z);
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
)";

// The common head of both shaders. The macros stand after the text of GetShaderStart and before
// all others, so each later use of a word such as Line, Image or Letter is replaced by its number:
// no variable or function in those texts can bear one of these names. Longer names such as PutLine
// are tokens of their own and stay as they are.
std::string GetStart(std::uint32_t viewKind)
{
    // VertexText uses `view`, IsFlat, GetSideOfLine, RoundAsCard and EndBeforeEye without
    // declaring them, and nothing but this text precedes it that could: they have to come from
    // here, for each kind of view.
    std::string text = GetShaderStart(viewKind);
    // GLSL wants #version before everything else and #extension before the first real code, so the
    // line goes right behind the first newline. This relies on the text having one there. With
    // `enable` a driver that lacks the extension only warns; GL_ARB_gpu_shader5 is then undefined,
    // and PointText leaves out the `sample` qualifier.
    text.insert(text.find('\n') + 1, "#extension GL_ARB_gpu_shader5 : enable\n");
    // The unit is "u" for what the shaders combine with unsigned bits or compare with a kind, as
    // GLSL doesn't turn an unsigned operand into an int. It is empty for shifts, sizes of arrays
    // and numbers that are used along with int or float.
    const auto define = [&](const char* name, std::uint32_t value, const char* unit) {
        // A name Sample with the value 3 and the unit "u" would give the line "#define Sample 3u".
        // The newline ends the directive; without it the next one would become part of this macro.
        text += std::string("#define ") + name + ' ' + std::to_string(value) + unit + '\n';
    };
    // The third number of a record's second texel holds two things: the number of its look below
    // this bit, kind and flags from it on. With a shift of 20, for instance, the look is what
    // remains under the mask 1048575. The flags defined here are tested after shifting down, in
    // main as well as in GetPixelsBefore, so their values count from the bottom of the upper part.
    // For records of a page the look is relative, and main adds page.y to it.
    define("KindShift", QRTSheetRecord::KindShift, "");
    // Kinds are numbers and not flags: one compares them after masking. Their order counts too.
    // The vertex shader takes whatever is at least Letter, and wasn't caught by an earlier branch,
    // as a letter, and the rest as a mark. The fragment shader treats kinds below ScreenLetter,
    // other than Mark, as lying in the plane of the sheet. A new kind has to fit into both tests.
    define("KindMask", QRTSheetRecord::KindMask, "u");
    // Sets the pattern to 65535, all sixteen bits, which means solid throughout. The line then has
    // round ends that reach half its width beyond it, and GetPixelsBefore needn't walk back.
    // Otherwise a pixel looks up a bit of the pattern: 37 pixels along the polyline at a ratio of
    // 4 give floor(9.25) = 9, so bit 9 decides. The mask 15 starts the pattern again after sixteen
    // steps, and also keeps places just before the start in range.
    define("NeverDashed", QRTSheetRecord::NeverDashed, "u");
    // The line before is the preceding record, except at the first line of a closed polyline,
    // where more.y tells how many records ahead the last one is. With five lines the first holds 4
    // and the last -4. That positive number also ends the walk in GetPixelsBefore, which would
    // otherwise run past the beginning. The lead is +0.001 towards an earlier line and -0.001
    // towards a later one, so of two equally near lines the earlier one keeps the pixel, also
    // where the ring closes.
    define("HasPrevious", QRTSheetRecord::HasPrevious, "u");
    // As HasPrevious, for the following line. A neighbour whose far end lies before the near plane
    // gets no lead, as its place on the screen means nothing. PutLine needs the result of
    // FindNeighbours: a thin line reaches half a pixel over its ends, but not at a joint where
    // both lines step on along the same axis. Steps of 10 and 10 in x do, as their product is
    // above 0; 10 and -10 turn back and don't. There the lead is dropped too, since the lines
    // share no pixel.
    define("HasNext", QRTSheetRecord::HasNext, "u");
    // The lowest bit of the field that BarSides masks, so dividing by it gives the number of a
    // side: 0 for a plain triangle, else 1 to 3. Side 3 runs from corner 2 to corner 3 % 3 = 0,
    // and the corner opposite is 4 % 3 = 1.
    define("BarSide", QRTSheetRecord::BarSide, "u");
    // For a triangle that is half of a bar, PutTriangle measures how wide the bar is across its
    // flatter axis. A side of (10, 0) with the third corner at (4, 0.4) has the area 4, and 4 / 10
    // = 0.4 pixels is below 0.999: a line one pixel wide takes its place, moved by 0.2 into the
    // middle of the bar. Steep sides use -way.y, which gives the offset the right sign. A bar
    // shorter than a pixel is also lengthened to a whole one. With a corner behind the eye the
    // triangle stays as it is.
    define("BarSides", QRTSheetRecord::BarSides, "u");
    // Of the two triangles of a bar this one vanishes where a line stands for the bar, since the
    // other one already draws that line. Drawn twice, a transparent bar would look darker. Where
    // the bar is wide enough the flag has no effect.
    define("IsSpare", QRTSheetRecord::IsSpare, "u");
    // FindNeighbours has to run before PutLine, which reads the neighbours and may clear the lead.
    // It is skipped for opaque lines of 1.5 pixels and more, where overlapping does no harm. In
    // GetPixelsBefore a perspective or tilted view has another scale for each line, so the lengths
    // on the screen are added up going backwards. After 256 steps it stops at the next record
    // whose number is a multiple of 256 and takes the stored length from there, which keeps the
    // pattern the same for all later lines.
    define("Line", QRTSheetRecord::Line, "u");
    // Its three corners fill all six numbers, `at` and `more`, so nothing else fits into the
    // record but look and flags. The fourth vertex repeats the third, which makes the four corners
    // a triangle. The fragment shader has no test of its shape.
    define("Triangle", QRTSheetRecord::Triangle, "u");
    // Marks are what is left after all other branches of the vertex shader, which never names this
    // kind. The middle falls on a pixel's middle for odd sizes and on a border for even ones: with
    // a shift of 0, the place 20.3 becomes 20.5 for size 7 and 20 for size 8. GetRise moves a
    // corner only towards the eye, by at most 0.5 in depth, so that the mark's own plane doesn't
    // hide part of it.
    define("Mark", QRTSheetRecord::Mark, "u");
    // IsOfLetter counts the edges to the right of the pixel, up as 1 and down as -1; it is inside
    // where the sum isn't 0. Comparing both ends by the same `>` counts a corner shared by two
    // edges once and skips level edges, which also keeps the division from meeting 0. Letters
    // lower than 32 pixels look at the next pixel as well. In the styles, 1 means drawn only where
    // the text is large enough to be read, 2 only where it isn't, 0 at both sizes.
    define("Letter", QRTSheetRecord::Letter, "u");
    // Its edges are the middles of strokes, not borders. When too small to be read it adds up
    // length times width of the strokes in the pixel, while an outline adds signed areas: an edge
    // going up at x = 0.25 gives 0.75, the one going down at -0.25 takes off 0.25, and the half
    // pixel between them remains. The width blends from print to pen: for a height of 6 where 8 is
    // readable, the weight is 2 * 6 / 8 - 1 = 0.5, halfway between 0.6 and the pen's width.
    define("StrokeLetter", QRTSheetRecord::StrokeLetter, "u");
    // Scales the axes of a placed group but not its origin, and has to come before `own` is filled
    // from them. It has no effect where the axes are 0, as then the record keeps the matrix of its
    // frame. A group is left out when its size is below page.z: 5 millimetres of 2 each make 10,
    // too small against 12. A size of 0 means that it is never left out.
    define("InMillimetres", QRTSheetRecord::InMillimetres, "u");
    // The pixel grid of the font is kept, so the origin is rounded to a whole pixel before the
    // offset from the styles and the box are added. The offsets stand two to a texel: size 3 takes
    // the second texel's zw. Only the anchor follows the sheet; the letter neither turns nor
    // stretches with it.
    define("ScreenLetter", QRTSheetRecord::ScreenLetter, "u");
    // Two numbers of 16 bits share one value: width below and height above, so 300 by 200 is 200 *
    // 65536 + 300 = 13107500. The corner in the texture is packed in the same way. at.zw shifts
    // the image on the screen, and each pixel reads exactly one texel, without any blending.
    define("Image", QRTSheetRecord::Image, "u");
    // Two opposite corners lie in the sheet. Where its sides follow the screen each border is
    // rounded by itself, not the size: an image from 10.2 to 20.4 ends at 20, where the next one
    // begins. The added 0.51 instead of 0.5 keeps borders near a pixel's middle from falling to
    // both sides. A side that would round to nothing gets one pixel. If the result is as large as
    // the texture's part, the kind becomes Image, which is cheaper and sharper. Else four texels
    // are blended, kept within the image, as others may adjoin it in the texture.
    define("ImageInPlace", QRTSheetRecord::ImageInPlace, "u");
    // Read only along with ImageInPlace, and main has to ask for it first, since both have the
    // same kind. The corners follow the perspective, so no single matrix leads back into the
    // texture: `neighbours` stays 0, and by that the fragment shader chooses GetColourInSpace. It
    // takes the mean of a grid over the pixel. Sides of 3.2 and 1.5 texels give 4 by 2 samples; at
    // 8 by 8 it stops, which bounds the cost of images seen from far away.
    define("InSpace", QRTSheetRecord::InSpace, "u");
    // A letter's table begins with its box, followed by LetterBands / 2 texels for bands by height
    // and as many for bands by width, then one for all edges and the filled triangles. Each texel
    // holds two bands, so the number has to be even. With 8 bands a place of 0.7 falls into band
    // 5, the zw of the third texel. It tells the first edge, counted from the letter's start, and
    // how many there are. The clamp puts the upper border, 1, into the last band.
    define("LetterBands", LetterBands, "");
    // Decides when IsBetweenStrokes has work to do. With a value of 16, for instance, strokes
    // would close up by themselves while a unit of the font is smaller than a sixteenth of a
    // pixel, and the loop over the triangles is spared. Larger letters are filled between their
    // strokes. A triangle takes two texels, and both senses of rotation are accepted.
    define("StepsWithoutGaps", StepsWithoutGaps, "");
    // Bits of a screen letter are packed into the numbers of `shapes`, which are floats: a float
    // of 32 bits holds whole numbers exactly only up to 24 bits, so this can't be larger. With 24,
    // cell (3, 5) of a letter 10 wide is bit 53, which is bit 5 of number 2, the z of the first
    // texel. Cells outside the box are refused before that, as their bits would belong to another
    // row.
    define("BitsOfNumber", BitsOfNumber, "");
    // The last size whose least height is reached wins, so textHeights has to rise. If not even
    // size 1 is reached the value stays ScreenSizes, one past the last, and the letter becomes
    // part of a bar. A height of 0 in the record means size 0 whatever the scale. Size 0 is never
    // chosen by height: the loop begins at 1.
    define("ScreenSizes", ScreenSizes, "");
    // Where the text is too small for letters, each one is a box one pixel wide and this high.
    // There are no bits to look up then: `before` is -1, and IsOfScreenLetter fills the whole box.
    define("ScreenBarHeight", ScreenBarHeight, "");
    // Sizes the uniform array of symbols and bounds the number that a mark brings along. With 10
    // symbols a mark that asks for number 12 gets number 9, and reading never leaves the array.
    // SymbolNumbers and SymbolSize are not defined here, so a text ahead of FragmentText has to do
    // it.
    define("SymbolCount", SymbolCount, "");
    return text;
}

} // namespace

// Goes with GetSheetFragmentShader for the same kind of view: both take the Point block from one
// text, and its members have to match in name, type and order for the two to link.
std::string GetSheetVertexShader(std::uint32_t viewKind)
{
    // `Vertex` has to be defined before PointText, where it turns Hand into `out`. GetStart
    // returns a std::string and stands first, as two plain character pointers can't be added.
    return GetStart(viewKind) + "#define Vertex\n" + PointText + VertexText;
}

// Leaves `Vertex` undefined, so the same block is declared as `in`. The values that the vertex
// shader wrote arrive here, flat or interpolated as PointText says.
std::string GetSheetFragmentShader(std::uint32_t viewKind)
{
    // The texts for cutting, faces and symbols come between PointText and FragmentText, because
    // main there calls functions such as IsCutOff and IsOfSymbol that have to be declared before
    // it. They follow the macros of GetStart as well, so the ban on names like Line and Mark holds
    // for them too.
    return GetStart(viewKind) + PointText + GetCutText() + GetFaceText() + GetSymbolText() + FragmentText;
}

} // namespace QRTInternal
