/*
 * Closes cut solids with caps and draws the lines of edges and rims, by means of sums per pixel in
 * pictures of its own. Begin sets the sample and marks old pictures, Expect widens the area and
 * clears them, and GetSteps names the passes to be drawn, each inside a Drawing. FindCrowd hands
 * out further passes until it returns nothing. Close turns sums and colours into caps in the bound
 * frame, and edges into lines, which DrawOutlines lays over the view at last. Sample, area and
 * crowd are shared by these methods, so their order matters.
 */
#include "opengl/card/CapPainter.h"

namespace QRTInternal {

namespace {

// The three vertices are (-1, -1), (3, -1) and (-1, 3), so the triangle covers the whole square
// from -1 to 1 without a seam. A projection with 0 at [2][3] is a parallel one: there each pixel
// has the same way. Otherwise the eye is the origin, and the way is the place on the front plane
// itself.
const char* const ViewText = R"(
flat out mat4 toEye;
out vec3 from, way;                      // from the front of the view into it, which may have no back

void main()                              // one triangle that covers the view
{
    gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4 - 1, 0, 1);
    toEye = inverse(projection);
    vec4 near = toEye * vec4(gl_Position.xy, -1, 1);
    from = near.xyz / near.w;
    way = projection[2][3] == 0 ? (toEye * vec4(0, 0, 1, 0)).xyz : from;
}
)";

// Follows the sight of each pixel to the cap that FindCap names and writes its depth. The
// derivatives are taken first, before a discard or a branch, where they are defined. The rays of
// the next pixels, met with the same plane, tell how steep the depth is; the step back grows with
// that as a polygon offset does, up to mostStep.x. With further cuts, a point just before and one
// just behind the plane are tested: if both are gone or both are there, no surface lies between
// them.
const char* const CapText = R"(
uniform sampler2DArray sums;
uniform sampler2D colours;
uniform vec2 stepBack;                   // as surfaces do, so that lines win
uniform int stepsLater;                  // surfaces do
uniform int isColour;                    // no more than that is wanted
uniform int isGlass;                     // through which caps are seen from within, too
in vec3 from, way;
layout(location = 0) out vec4 result;
layout(location = 1) out vec4 later;     // see StepsLater

float GetDepth(vec3 place)
{
    vec4 seen = projection * vec4(place, 1);
    return seen.z / seen.w * 0.5 + 0.5;
}

float GetDepth(vec4 plane, vec3 from, vec3 way)
{
    return GetDepth(from - way * (dot(plane, vec4(from, 1)) / dot(plane.xyz, way)));
}

void main()
{
    vec2 pixel = gl_FragCoord.xy;
    vec3 nextFrom = from + dFdx(from), nextWay = way + dFdx(way), upperFrom = from + dFdy(from), upperWay = way + dFdy(way);
    result = texelFetch(colours, ivec2(pixel), 0); // as the plane is lit there
    if (texelFetch(sums, ivec3(pixel, 0), 0).x <= 0 || (isColour != 0 && result.a == 0)) // so many solids hold the point
        discard;
    float part;
    vec4 plane = FindCap(from, way, part);
    vec3 place = from + way * part;
    float depth = GetDepth(place), before = 0;
    if (!(part >= 0 && depth <= 1))
        discard;
#if defined(Cut) || defined(Fenced)
    vec3 hair = plane.xyz * 2e-5 * (length(place) + length(from));
    bool isGoneBefore = IsCutOff(place + hair), isGoneBehind = IsCutOff(place - hair);
    if (isGoneBefore == isGoneBehind || (isGoneBehind && isGlass == 0))
        discard;
#endif
    if (stepBack != vec2(0)) {
        vec2 slope = abs(vec2(GetDepth(plane, nextFrom, nextWay), GetDepth(plane, upperFrom, upperWay)) - depth);
        depth += min(stepBack.x * max(slope.x, slope.y) + stepBack.y * FinestDepth, mostStep.x);
    }
    if (stepsLater != 0)                 // it covers the walls that end in it, which may reach a hair farther
        before = depth - GetDepth(place + way * (8e-6 * length(place) / dot(plane.xyz, way)));
    gl_FragDepth = clamp(depth - before, 0, 1);
    later = vec4(before, 0, 0, 1);
}
)";

/// Where solids are too many for their sums. Each cut asks, and hardly any needs the text below.
const char* const CrowdText = R"(
uniform sampler2DArray sums;

void main()
{
    if (texelFetch(sums, ivec3(gl_FragCoord.xy, 0), 0).x <= MostSolids)
        discard;
}
)";

/// Of them those that were counted by a part of their order; see OrderBits.
const char* const OrderText = R"(
uniform sampler2DArray sums;
uniform int counted;
uniform int areMany;                     // only where they still are
out vec2 lowest;                         // what becomes known: the order without its last bits, and these

int GetCount(int part)
{
    float both = texelFetch(sums, ivec3(gl_FragCoord.xy, part % 8 / 4), 0)[part % 4], later = round(both / CrowdCounts);
    return int(part < 8 ? both - later * CrowdCounts : later);
}

void main()
{
    int part = 0, count = GetCount(0);
    while (count <= 0 && part < 15)
        count = GetCount(++part);
    if (areMany != 0 && count <= MostSolids)
        discard;
    int order = part << counted;
    lowest = vec2(order >> CutOrderBits, order & ((1 << CutOrderBits) - 1));
}
)";

const char* const NothingText = R"(
layout(location = 0) out vec4 result;
layout(location = 1) out vec4 higherPowers;

void main()
{
    result = higherPowers = vec4(0);
}
)";

// Each edge has four rows in the table of cuts: two ends, then two planes. They follow the rows
// that counts.z and closing tell of. Vertex 5 belongs to the third edge, 5 / 2 * 4 = 8 rows on,
// and is its second end, row 9. Beside a round cut the line moves outwards by half a pixel: the
// square is 2 wide, so 1 / target.xy is half of one.
const char* const EdgeEndText = R"(
uniform samplerBuffer cuts;
out vec3 eye;
flat out vec4 first, second;             // the planes

void main()
{
    int edge = 2 * int(counts.z) + int(closing.x) + int(closing.y) + gl_VertexID / 2 * 4;
    eye = texelFetch(cuts, edge + gl_VertexID % 2).xyz;
    first = texelFetch(cuts, edge + 2);
    second = texelFetch(cuts, edge + 3);
    gl_Position = projection * vec4(eye, 1);
    if (texelFetch(cuts, edge).w > 0) {  // beside a round cut, which would cover half of it
        vec3 sight = projection[2][3] == 0 ? vec3(0, 0, -1) : eye, outwards = first.xyz + second.xyz;
        gl_Position.xy += normalize(outwards.xy * -sight.z + sight.xy * outwards.z) / target.xy * gl_Position.w;
    }
}
)";

// Up lies in the second plane and aside in the first, and the division by 1 - turn * turn makes
// each lead equally far from the other plane, however flat the angle. If x and y are gone,
// everything above is, so the surface runs on flat and there is no line. If x and w are gone, the
// parts lie across and the edge stays.
const char* const EdgeText = R"(
in vec3 eye;
flat in vec4 first, second;

bool Faces(vec4 plane)
{
    return (projection[2][3] == 0 ? plane.z : plane.w) > 0;
}

void main()
{
    // What is gone of the four parts into which the planes divide the space round the edge? It bends where that are one or three,
    // or two that lie across.
    float turn = dot(first.xyz, second.xyz), size = 4e-5 * length(eye) / (1 - turn * turn);
    vec3 up = (first.xyz - second.xyz * turn) * size, aside = (second.xyz - first.xyz * turn) * size;
    bvec4 gone = bvec4(IsCutOff(eye + up + aside), IsCutOff(eye + up - aside), IsCutOff(eye - up + aside), IsCutOff(eye - up - aside));
    int count = int(gone.x) + int(gone.y) + int(gone.z) + int(gone.w);
    if (count % 2 == 0 && (count != 2 || gone.x != gone.w))
        discard;
    // The sides of a round cut meet in a flat angle, and only its outline shows.
    const float Smooth = 0.98;
    bool isAlong = gone.x != gone.w;     // the part that differs from the others lies on the same side of both
    if (count != 2 && abs(turn) > Smooth && isAlong == (turn > 0) && Faces(first) == (Faces(second) == isAlong))
        discard;
}
)";

const char* const EdgeLineText = R"(
uniform sampler2DArray sums;
uniform sampler2D colours, edgeDepths;
uniform int areOnFaces;
flat in mat4 toEye;
out vec4 result;                         // as that of rims

float FindDirection(vec3 place)          // of the edge that runs there
{
    float nearest = 1e38, direction = 0;
    for (int i = 0; i < int(closing.z); ++i) {
        int edge = 2 * int(counts.z) + int(closing.x) + int(closing.y) + 4 * i;
        vec3 from = texelFetch(cuts, edge).xyz, along = texelFetch(cuts, edge + 1).xyz - from;
        vec3 aside = place - from - along * clamp(dot(place - from, along) / max(dot(along, along), 1e-30), 0, 1);
        if (dot(aside, aside) < nearest) {
            nearest = dot(aside, aside);
            direction = GetDirection(place, along);
        }
    }
    return direction;
}

void main()
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    if (texelFetch(sums, ivec3(pixel, 0), 0).x <= 0)
        discard;
    float depth = texelFetch(edgeDepths, pixel, 0).r;
    gl_FragDepth = depth + (areOnFaces != 0 ? EdgeOfCut : 0);
    vec4 place = toEye * vec4((gl_FragCoord.xy - corner.xy) / target.xy * 2 - 1, depth * 2 - 1, 1);
    result = vec4(texelFetch(colours, pixel, 0).rgb, 1 - FindDirection(place.xyz / place.w) / (2 * Directions));
}
)";

// Turns alpha back into the direction that was packed there, and that into a place along the line.
// With dash 4, places 0 to 3 are drawn and 4 to 7 left out. Depth 1 is what Clear leaves, so
// nothing was drawn there.
const char* const LineText = R"(
out vec4 result;
uniform sampler2D lines, depths;
uniform int dash;                        // in pixels; 0: the line is full
uniform int areOnFaces;                  // under the edges there

void main()
{
    const float OfOthers = 0.07;         // as much nearer as other lines come, to cover the edges of the same solid
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    float depth = texelFetch(depths, pixel, 0).r;
    vec4 line = texelFetch(lines, pixel, 0);
    if (depth == 1 || line.a < 0.4)      // a mark
        discard;
    float place = GetPlaceAlong(round((1 - line.a) * 2 * Directions), gl_FragCoord.xy);
    if (dash != 0 && (int(floor(place / dash)) & 1) != 0)
        discard;
    gl_FragDepth = clamp(depth + (areOnFaces != 0 ? FinestDepth / 2 : -OfOthers * highlight.w), 0, 1);
    result = vec4(line.rgb, 1);
}
)";

// The values serve both as numbers of units and as indexes of the array in Use, so the order there
// must be the same.
enum Unit { Sums, NearestBacks, LineColours, LineDepths, UnitCount }; // of textures

void SetScissor(const PixelRectangle& part)
{
    glScissor(part.x, part.y, part.width, part.height);
}

/// While it lives, only this part of what the view shows is drawn into.
class DrawnPart
{
public:
    explicit DrawnPart(const PixelRectangle& part) : _wasOn(glIsEnabled(GL_SCISSOR_TEST))
    {
        glGetIntegerv(GL_SCISSOR_BOX, _box);
        // Within a scissor that is on already, only the common part is drawn into. If it was off,
        // its box limits nothing and is merely kept for later.
        SetScissor(_wasOn ? part & PixelRectangle{_box[0], _box[1], _box[2], _box[3]} : part);
        glEnable(GL_SCISSOR_TEST);
    }
    // The box is put back even if the test was off, since others may turn it on and rely on it.
    ~DrawnPart()
    {
        glScissor(_box[0], _box[1], _box[2], _box[3]);
        (_wasOn ? glEnable : glDisable)(GL_SCISSOR_TEST);
    }
    DrawnPart(const DrawnPart&) = delete;
    DrawnPart& operator=(const DrawnPart&) = delete;

private:
    GLint _box[4];
    const GLboolean _wasOn;
};

} // namespace

CapPainter::~CapPainter()
{
    Delete();
    glDeleteVertexArrays(1, &_arrays);
}

void CapPainter::Delete()
{
    for (auto& samples : _layers)
        for (Layer& layer : samples) {
            // Layers are made when first needed, so most places may be empty. The frame's name
            // tells which are in use.
            if (!layer.frame)
                continue;
            glDeleteFramebuffers(1, &layer.frame);
            glDeleteTextures(1, &layer.colours);
            glDeleteTextures(1, &layer.depths);
            // This also forgets the names, so that Clear makes the layer anew, in the new size.
            layer = {};
        }
}

/// What is known of one sample has to wait for others: for the next cap in its plane, or for what hides its lines.
int CapPainter::GetPlace(Target target) const
{
    // With _sample 2, colours and lines stand in place 2, but sums in place 0: they are used up
    // before the next sample begins.
    return target == Colours || target == Lines ? _sample : 0;
}

// ---- drawing into pictures of its own

/// Those of crowds are counted where all were.
CapPainter::Drawing::Drawing(const CapPainter& painter, const Step& step) : Drawing(painter, step.target)
{
    // The frame of the sums has the depths of crowds attached, see MakeLayer, so the depth test
    // can pick the crowded pixels while sums are drawn.
    if (step.target == Crowds)
        glBindFramebuffer(GL_FRAMEBUFFER, painter.GetLayer(Counts).frame);
}

CapPainter::Drawing::Drawing(const CapPainter& painter, Target target)
{
    // What is bound now may be the view or another picture; the destructor returns to it, so these
    // objects can be nested if they end in reverse order.
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &_frame);
    glGetIntegerv(GL_DEPTH_FUNC, &_depthTest);
    glGetIntegerv(GL_SCISSOR_BOX, _scissor);
    glBindFramebuffer(GL_FRAMEBUFFER, painter.GetLayer(target).frame);
    glEnable(GL_SCISSOR_TEST);
    SetScissor(painter._place);
    // Each surface adds its share to the sums, so the order in which surfaces come doesn't matter.
    if (target == Counts || target == Crowds) {
        glEnable(GL_BLEND);
        glBlendFunc(GL_ONE, GL_ONE);
    }
    // Sums go without a depth test, as hidden surfaces count as much as seen ones.
    if (target != Counts) {
        glEnable(GL_DEPTH_TEST);
        // A depth above 0 passes where a crowd was marked with 0, and none is greater than the 1
        // elsewhere.
        glDepthFunc(target == Crowds ? GL_GREATER : GL_LEQUAL);
    }
    if (target == Crowds) // its depths are 0 where they are, and 1 elsewhere
        glDepthMask(GL_FALSE);
    if (target != Lines)
        glEnable(GL_DEPTH_CLAMP); // what lies behind all that is seen counts too
    // Each pass reads what an earlier one made: colours read the sums, lines the depths of caps,
    // and crowds the orders that are known.
    if (target == Colours || target == Lines || target == Crowds) {
        glActiveTexture(GL_TEXTURE0 + SumTextureUnit);
        if (target == Colours)
            glBindTexture(GL_TEXTURE_2D_ARRAY, painter.GetLayer(Counts).colours);
        else
            glBindTexture(GL_TEXTURE_2D,
                          target == Lines ? painter.GetLayer(Colours).depths : painter.GetLayer(Crowds).colours);
    }
}

CapPainter::Drawing::~Drawing()
{
    glDisable(GL_DEPTH_CLAMP);
    glDepthFunc(static_cast<GLenum>(_depthTest));
    glScissor(_scissor[0], _scissor[1], _scissor[2], _scissor[3]);
    glBindFramebuffer(GL_FRAMEBUFFER, static_cast<GLuint>(_frame));
}

// Call this before Expect for each sample. It only marks pictures as old; they are cleared once
// Expect finds that they are needed, so a cut that shows nothing costs no clearing.
void CapPainter::Begin(int width, int height, std::uint32_t viewKind, const View& view, int sample, bool isSame)
{
    // Pictures of another size are of no use. Their outlines go with them, so the bits of samples
    // must be dropped too.
    if (width != _width || height != _height) {
        Delete();
        _width = width;
        _height = height;
        _outlined = 0;
    }
    // Samples beyond the last place share it, so that the index stays inside the array of layers.
    _sample = std::min(sample, MostSamples - 1);
    _place = {};
    _crowd.reset();
    const auto [planes, rims, edges, within] = view.closing;
    GetLayer(Counts).isOld = true;
    // If isSame is set, the colours of this sample stay as they were and only the sums start
    // again.
    if (planes + edges > 0 && !isSame)
        GetLayer(Colours).isOld = true;
    if (edges > 0)
        DrawEdges(viewKind, static_cast<int>(edges));
}

/// Before cuts within this one take a part of them.
void CapPainter::DrawEdges(std::uint32_t viewKind, int count)
{
    // No area is known before Expect, so the edges are drawn in the whole picture.
    _place = {0, 0, _width, _height};
    Clear(Edges);
    {
        // The block ends before the depths are bound for reading: by then they are no longer part
        // of the frame that is drawn into.
        const Drawing drawing(*this, Edges);
        Use(viewKind, EdgeEndText, EdgeText, "Edges");
        DrawPoints(GL_LINES, 2 * count);
    }
    // Notes the whole picture for the next clearing and leaves the area empty, for Expect to build
    // up.
    GetLayer(Edges).used = std::exchange(_place, {});
    glActiveTexture(GL_TEXTURE0 + EdgeTextureUnit);
    glBindTexture(GL_TEXTURE_2D, GetLayer(Edges).depths);
}

void CapPainter::Expect(const PixelRectangle& place, const View& view, bool haveLines)
{
    const auto [planes, rims, edges, within] = view.closing;
    // Rims alone need no filling, only the picture of lines. Edges need both, but only if lines
    // are wanted.
    const bool isOutline = haveLines && rims + edges > 0, isFilled = planes > 0 || (haveLines && edges > 0);
    const std::uint32_t bit = 1u << _sample;
    // The area grows with each call and stays within the picture, so one cut may expect several
    // places.
    _place = _place | (place & PixelRectangle{0, 0, _width, _height});
    // Only the first call for a sample makes its lines old. Those of later cuts are added to them.
    if (isOutline && !(_outlined & bit)) {
        _outlined |= bit;
        GetLayer(Lines).isOld = true;
    }
    for (const Target target : {Counts, Colours, Lines}) {
        if (target == Lines ? !isOutline : !isFilled)
            continue;
        if (GetLayer(target).isOld)
            Clear(target);
        // What is drawn into now is what the next Clear has to wipe.
        GetLayer(target).used = GetLayer(target).used | _place;
    }
}

void CapPainter::Clear(Target target)
{
    // Made before the layer's frame is bound below, as Drawing would otherwise bind frame 0.
    if (!GetLayer(target).frame)
        MakeLayer(target);
    constexpr GLfloat Nothing[4] = {}, Far = 1;
    const Drawing drawing(*this, target);
    Layer& layer = GetLayer(target);
    // Only the part used since the last clearing is wiped. The exchange empties it, so that Expect
    // can note the new one.
    SetScissor(std::exchange(layer.used, {}));
    layer.isOld = false;
    if (target != Edges)
        glClearBufferfv(GL_COLOR, 0, Nothing);
    // Sums have a second picture of colours. The depths in their frame belong to crowds and must
    // not be wiped here.
    if (target == Counts)
        glClearBufferfv(GL_COLOR, 1, Nothing);
    else
        glClearBufferfv(GL_DEPTH, 0, &Far);
}

void CapPainter::MakeLayer(Target target)
{
    Layer& layer = GetLayer(target);
    // New textures hold nothing defined, so the first Clear has to cover them wholly.
    layer.used = {0, 0, _width, _height};
    glGenFramebuffers(1, &layer.frame);
    glGenTextures(1, &layer.colours);
    glGenTextures(1, &layer.depths);
    glActiveTexture(GL_TEXTURE0);
    const auto add = [&](GLuint texture, GLint storage, GLenum format, GLenum place) {
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexImage2D(GL_TEXTURE_2D, 0, storage, _width, _height, 0, format, GL_FLOAT, nullptr);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        glFramebufferTexture2D(GL_FRAMEBUFFER, place, GL_TEXTURE_2D, texture, 0);
    };
    // Binds the new frame, so that the textures below are attached to it and not to what was bound
    // before.
    const Drawing drawing(*this, target);
    if (target == Counts)
        AddSums(layer);
    else
        add(layer.depths, GL_DEPTH_COMPONENT32F, GL_DEPTH_COMPONENT, GL_DEPTH_ATTACHMENT);
    if (target == Colours || target == Lines)
        add(layer.colours, GL_RGBA8, GL_RGBA, GL_COLOR_ATTACHMENT0);
    if (target == Crowds) {
        add(layer.colours, GL_RG32F, GL_RG, GL_COLOR_ATTACHMENT0);
        // The same depths are attached to the frame of the sums, so that marks made in one limit
        // what is drawn in the other. That frame must therefore exist before this one is made.
        glBindFramebuffer(GL_FRAMEBUFFER, GetLayer(Counts).frame);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, layer.depths, 0);
    }
    if (target == Edges) {
        // This frame has depths only, so it is told that there is no colour to write or to read.
        glDrawBuffer(GL_NONE);
        glReadBuffer(GL_NONE);
    }
}

/// Four of them in each layer.
void CapPainter::AddSums(Layer& added)
{
    constexpr GLenum Places[] = {GL_COLOR_ATTACHMENT0, GL_COLOR_ATTACHMENT1};
    constexpr GLsizei Layers = std::size(Places);
    glBindTexture(GL_TEXTURE_2D_ARRAY, added.colours);
    // Two layers of four floats give eight sums for each pixel. Floats of 32 bits hold whole
    // numbers up to 16,777,216 exactly, which lets one sum carry two counts.
    glTexImage3D(GL_TEXTURE_2D_ARRAY, 0, GL_RGBA32F, _width, _height, Layers, 0, GL_RGBA, GL_FLOAT, nullptr);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    // Each layer is an attachment of its own, so one pass writes all eight sums.
    for (GLint layer = 0; layer < Layers; ++layer)
        glFramebufferTextureLayer(GL_FRAMEBUFFER, Places[layer], added.colours, 0, layer);
    glDrawBuffers(Layers, Places);
}

// The steps have to be drawn in this order: colours ask the sums, and lines ask the depths that
// come with the colours.
std::vector<CapPainter::Step> CapPainter::GetSteps(const View& view) const
{
    const auto [planes, rims, edges, within] = view.closing;
    std::vector<Step> steps;
    if (planes > 0)
        steps = {{Counts, ProgramKind::CapCount}, {Colours, ProgramKind::CapColour}};
    // These replace the steps for planes and aren't added to them, or everything would be counted
    // twice.
    if (edges > 0)
        steps = {{Counts, ProgramKind::CapCount | ProgramKind::AtEdges},
                 {Colours, ProgramKind::CapColour | ProgramKind::Unlit | ProgramKind::AtEdges}};
    // The last field is the first rim of a batch. Were RimsAtOnce 4, ten rims would take three
    // steps, from 0, 4 and 8.
    for (int rim = 0; rim < static_cast<int>(rims); rim += ProgramKind::RimsAtOnce)
        steps.push_back({Lines, ProgramKind::Rims, rim});
    return steps;
}

// ---- where solids are too many

/// Whether there are any, after they were counted like this.
bool CapPainter::AreMany(int counted)
{
    // Before crowds are marked there is no picture of theirs, so the frame of colours stands in.
    // The depth test is off then, which also keeps its depths from being written.
    const Drawing drawing(*this, _crowd ? Crowds : Colours);
    if (!_crowd)
        glDisable(GL_DEPTH_TEST);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    GLuint query, areAny = 0;
    glGenQueries(1, &query);
    glBeginQuery(GL_ANY_SAMPLES_PASSED, query);
    DrawCrowds(counted, true);
    glEndQuery(GL_ANY_SAMPLES_PASSED);
    // Asking for the result waits until the card has drawn, so each question costs time.
    glGetQueryObjectuiv(query, GL_QUERY_RESULT, &areAny);
    glDeleteQueries(1, &query);
    return areAny != 0;
}

void CapPainter::DrawCrowds(int counted, bool areMany)
{
    // Below 0 nothing was counted by order yet, and the plain sum of solids decides.
    if (counted < 0) {
        Use(0, ViewText, CrowdText, "Crowds");
    } else {
        // Eight sums with two counts each make 16 parts. Part 13 is the upper count in channel 1
        // of layer 1. The first part that holds a solid is shifted by counted: part 3 with counted
        // 4 gives order 48.
        const Program& program = Use(0, ViewText, OrderText, "Order");
        glUniform1i(program.GetPlace("counted"), counted);
        glUniform1i(program.GetPlace("areMany"), areMany);
    }
    DrawPoints(GL_TRIANGLES, 3);
}

void CapPainter::MarkCrowds()
{
    if (!GetLayer(Crowds).frame)
        MakeLayer(Crowds);
    const Drawing drawing(*this, Crowds);
    constexpr GLfloat Nothing[4] = {}, Far = 1;
    // Drawing keeps the depths of crowds from being written, but here they are cleared and marked.
    glDepthMask(GL_TRUE);
    glClearBufferfv(GL_COLOR, 0, Nothing);
    glClearBufferfv(GL_DEPTH, 0, &Far);
    glDepthFunc(GL_ALWAYS);
    // Whatever the shader doesn't discard gets depth 0, while the rest keeps the 1 of the
    // clearing. The range must be put back afterwards, as it holds for all later drawing.
    glDepthRange(0, 0);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    DrawCrowds(-1, true);
    glDepthRange(0, 1);
}

// To be called again after each step was drawn, until it returns nothing. Each round looks at
// lower bits of the order than the one before, and _crowd remembers how far that went.
std::optional<CapPainter::Step> CapPainter::FindCrowd(const View& view)
{
    OrderBits next;
    // Expect has cleared no sums, so there is nothing to ask them.
    if (GetLayer(Counts).isOld)
        return {};
    if (!_crowd) {
        if (!AreMany(-1))
            return {};
        MarkCrowds();
    } else if (_crowd->counted < 0) {
        // The step before was the last one, so the search ends.
        return {};
    } else {
        next.known = _crowd->counted;
        // Goes down by AtOnce bits while some pixels still hold too many, and never below 0. Were
        // AtOnce 4 and the known bits 10, it would count at 6, 2 and 0, and then give -1 for the
        // last step.
        next.counted = next.known > 0 && AreMany(next.known) ? std::max(next.known - OrderBits::AtOnce, 0) : -1;
        const Drawing drawing(*this, Crowds);
        DrawCrowds(next.known, false);
    }
    _crowd = next;
    const Step step{Crowds, ProgramKind::CapCrowd | (view.closing[2] > 0 ? std::uint32_t{ProgramKind::AtEdges} : 0), 0,
                    next};
    const Drawing drawing(*this, step);
    glDisable(GL_BLEND);
    Use(0, ViewText, NothingText, "Nothing");
    DrawPoints(GL_TRIANGLES, 3);
    return step;
}

// ---- what is made of them

const Program& CapPainter::Use(std::uint32_t viewKind, const char* vertexText, const char* fragmentText,
                               const char* name)
{
    // The texts aren't part of the key, so a name must always stand for the same two texts.
    const auto [found, isNew] = _programs.try_emplace({viewKind, name});
    Program& program = found->second;
    if (isNew) {
        const std::string start = GetShaderStart(viewKind);
        program = Program(start + vertexText, {}, start + GetCutText() + fragmentText);
        glUseProgram(program.GetName());
        glUniformBlockBinding(program.GetName(), glGetUniformBlockIndex(program.GetName(), "View"), 0);
        glUniform1i(program.GetPlace("cuts"), CutTextureUnit);
        glUniform1i(program.GetPlace("sums"), Sums);
        glUniform1i(program.GetPlace("colours"), NearestBacks);
        glUniform1i(program.GetPlace("lines"), LineColours);
        glUniform1i(program.GetPlace("depths"), LineDepths);
        glUniform1i(program.GetPlace("edgeDepths"), EdgeTextureUnit);
    }
    glUseProgram(program.GetName());
    const GLuint textures[UnitCount] = {GetLayer(Counts).colours, GetLayer(Colours).colours, GetLayer(Lines).colours,
                                        GetLayer(Lines).depths};
    // Bound with each use, as the pictures change with the sample and others use these units too.
    // Counting down leaves unit 0 active.
    for (int unit = UnitCount; unit-- > 0;) {
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(unit == Sums ? GL_TEXTURE_2D_ARRAY : GL_TEXTURE_2D, textures[unit]);
    }
    return program;
}

void CapPainter::DrawPoints(GLenum mode, int count)
{
    // The shaders need only gl_VertexID, but a core profile draws nothing without a vertex array.
    if (!_arrays)
        glGenVertexArrays(1, &_arrays);
    glBindVertexArray(_arrays);
    glDrawArrays(mode, 0, count);
    glBindVertexArray(0);
}

/// Into what is bound.
void CapPainter::DrawSample()
{
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    // Pictures of its own have one sample and need no mask. In a frame with more, sample 2 has the
    // mask 4, so the others keep what they hold.
    if (samples > 1) {
        glEnable(GL_SAMPLE_MASK);
        glSampleMaski(0, 1u << _sample);
    }
    DrawPoints(GL_TRIANGLES, 3);
    glDisable(GL_SAMPLE_MASK);
}

void CapPainter::Close(std::uint32_t viewKind, const View& view, const std::array<float, 2>& stepBack, bool stepsLater,
                       bool hasColours, bool areRimsOnFaces, bool isGlass)
{
    const auto [planes, rims, edges, within] = view.closing;
    // Nothing was expected for this cut, so the sums still belong to an earlier one.
    if (GetLayer(Counts).isOld)
        return;
    if (planes > 0) {
        const DrawnPart part(_place);
        if (planes == 1 && view.GetCutCount() == 1 && view.GetPlaneCount() == 0) // nothing else takes a part of it
            viewKind &= ~std::uint32_t{ProgramKind::Cut};
        const Program& program = Use(viewKind, ViewText, CapText, "Cap");
        glUniform2fv(program.GetPlace("stepBack"), 1, stepBack.data());
        glUniform1i(program.GetPlace("stepsLater"), stepsLater);
        glUniform1i(program.GetPlace("isColour"), 0);
        glUniform1i(program.GetPlace("isGlass"), isGlass);
        GLboolean former[4];
        glGetBooleanv(GL_COLOR_WRITEMASK, former);
        // With colours the cap is drawn twice. The first time gives depth to the whole cap, even
        // where its colour has alpha 0. The second time isColour makes the shader leave out those
        // pixels, so that only real colours are written.
        if (hasColours)
            glColorMaski(0, GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        DrawSample();
        if (hasColours) {
            glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
            glUniform1i(program.GetPlace("isColour"), 1);
            DrawSample();
            glColorMask(former[0], former[1], former[2], former[3]);
        }
    }
    if (edges > 0) {
        const Drawing drawing(*this, Lines);
        const Program& program = Use(0, ViewText, EdgeLineText, "EdgeLines");
        glUniform1i(program.GetPlace("areOnFaces"), areRimsOnFaces);
        // Use has just bound them for reading, and OpenGL leaves it undefined what comes of
        // reading a texture that is being drawn into.
        for (const Unit unit : {LineColours, LineDepths}) { // which are drawn into
            glActiveTexture(GL_TEXTURE0 + unit);
            glBindTexture(GL_TEXTURE_2D, 0);
        }
        DrawSample();
    }
}

void CapPainter::TellOutlines() const
{
    glActiveTexture(GL_TEXTURE0 + EdgeTextureUnit);
    // Without outlines 0 is bound, so that shaders don't meet lines from before. The first sample
    // stands for all.
    glBindTexture(GL_TEXTURE_2D, HasOutlines() ? _layers[Lines][0].colours : 0);
    glActiveTexture(GL_TEXTURE0);
}

void CapPainter::DrawOutlines(int dash, bool areOnFaces)
{
    // The member itself counts, because GetLayer and DrawSample go by it. With the bits 0111,
    // samples 0 to 2 are drawn; the first missing bit ends it, so samples must be outlined from 0
    // on without a gap.
    for (_sample = 0; _outlined >> _sample & 1; ++_sample) {
        const Program& program = Use(0, ViewText, LineText, "Lines");
        glUniform1i(program.GetPlace("dash"), dash);
        glUniform1i(program.GetPlace("areOnFaces"), areOnFaces);
        // Lines lie nowhere but in the part that Expect noted, so the rest needn't be looked at.
        const DrawnPart part(GetLayer(Lines).used);
        DrawSample();
    }
}

} // namespace QRTInternal
