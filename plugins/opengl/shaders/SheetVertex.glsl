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
        point.middle = vec4(middle, more);
    }
}
