/*
 * Fades edges and rods where they crowd, so that they take only a limited part of the light.
 * FadeEdges does so for edges in one call. For rods, BeginRods turns the stencil into a counter
 * before they are drawn, and EndRods fades them afterwards and puts the view's mark back. Both
 * ways share FindCrowds, which counts lines into _cells and judges these into _crowds, and Draw,
 * which covers the crowded tiles. The vertex array and the crowds stay bound from FindCrowds on,
 * as Draw needs them; _markOfView leads from BeginRods to EndRods.
 */
#include "opengl/targets/CrowdedLines.h"

#include "opengl/batches/CallDrawer.h"
#include "opengl/gl/Fences.h"

#include <algorithm>
#include <string>

namespace QRTInternal {

namespace {

constexpr int CellSize = 4;     // pixels of a screen. Each level has twice as many in a row
// A texel there stands for 8 by 8 cells, 32 by 32 pixels of a screen.
constexpr int LevelOfTiles = 3; // that are covered where lines crowd
// A texel there is the mean of 4 by 4 cells, 16 by 16 pixels of a screen.
constexpr int LevelOfRods =
    2; // whose mean they take: nets behind each other have more wires in one place and fewer in the next

const char* const CommonText = R"(
#ifdef AreRods
const int Level = LevelOfRods;
#else
const int Level = 0;
#endif
#ifdef Samples
#define Texture(kind) kind##MS
#else
#define Texture(kind) kind
const int Samples = 1;
#endif
uniform Texture(sampler2D) depths, colours;
uniform Texture(usampler2D) marks;
uniform uint mark;                       // bits that mark edges, or count rods
const float Most = 0.3;                  // of the light is lost, however many edges there are: crowds are an even grey
uniform int pixel;                       // of a screen, in those of the picture
uniform vec2 hair;                       // as deep as a pixel is wide, where depths begin, and by how much less where they end

/// How far a depth lies in the picture, in widths of pixels; and back.
float GetWay(float depth)
{
    return hair.y > 0 ? -log(1 - hair.y / hair.x * depth) / hair.y : depth / hair.x;
}
float GetDepth(float way)
{
    return hair.y > 0 ? (1 - exp(-way * hair.y)) * hair.x / hair.y : way * hair.x;
}
)";

/// Each cell tells which part of its pixels shows lines, and this times how far they lie, times the square of that, and times the part of
/// a pixel that they really cover.
const char* const CellText = R"(
uniform ivec2 corner;                    // the last pixel

out vec4 cell;

vec2 GetPlace(int i)                     // a pixel of the cell. Software renderers wait for all rows at once if these follow each other
{
    return float(pixel) * ((gl_FragCoord.xy - 0.5) * float(CellSize) + vec2(i / CellSize, i % CellSize));
}
#ifdef Samples
#define Fetch(picture, i) texelFetch(picture, min(ivec2(GetPlace(i)), corner), i % Samples)
#else                                    // software renderers look for the level of each pixel where they fetch it by its number
#define Fetch(picture, i) textureLod(picture, (GetPlace(i) + 0.5) / vec2(corner + 1), 0.0)
#endif

void main()
{
    const int Count = CellSize * CellSize;
    int count = 0, first = 0, last = 0;
    for (int i = 0; i < Count; ++i) {
        bool isLine = (Fetch(marks, i).r & mark) != 0u;
        last = isLine ? i : last;
        first = count == 0 ? last : first;
        count += int(isLine);
    }
    vec2 ways = count == 0 ? vec2(0) : vec2(GetWay(Fetch(depths, first).r), GetWay(Fetch(depths, last).r)); // they stand for all
    float covered = 0;
#ifdef AreRods                           // edges cover nothing
    for (int i = 0; i < Count; ++i) {
        float root = Fetch(colours, i).a;
        covered += min(root * root * float(Fetch(marks, i).r & mark), 1);
    }
#endif
    cell = vec4(vec3(1, (ways.x + ways.y) / 2, dot(ways, ways) / 2) * float(count), covered) / float(Count);
}
)";

/// What lines lose there: how much more of the light than they may they would take, up to which depth one stands alone before them, from
/// where on it is one of them, and how much they may take.
const char* const JudgeText = R"(
uniform sampler2D cells;
out vec4 crowd;
void main()
{
    vec2 one = 1 / vec2(textureSize(cells, 0));
    float own = textureLod(cells, gl_FragCoord.xy * one, float(Level)).r;
    vec4 sum = vec4(0);
    vec2 squares = vec2(0);
    for (int i = 0; i < (2 * own > Most ? 16 : 0); ++i) { // the mean of four cells each: they overlap, so that it matters little where one begins
        vec4 there = textureLod(cells, (gl_FragCoord.xy + float(1 << Level) * (vec2(i % 4, i / 4) - 1.5)) * one, float(Level));
        sum += there;
        squares += there.r * there.ra;
    }
    // The more lines are in a place, the more it counts: so a crowd is as dense at its rim. Few beside one are no part of it.
    float all = max(sum.r, 1e-3);
    float part = min(squares.x / all, 2 * own), kept = max(squares.y / all, Most);
    // What stands well before the others, by the measure in which these differ, is none of them.
    const float Alike = 6;               // pixels
    float mean = sum.g / all, spread = sqrt(max(sum.b / all - mean * mean, Alike * Alike));
    const float Dense = 0.5;             // lines with some pixels between them stay
    float more = max(part - kept, 0) * smoothstep(Most, Dense, part);
    crowd = vec4(more > kept / 255 ? more : 0, GetDepth(mean - 2.5 * spread), GetDepth(mean - 1.5 * spread), kept);
}
)";

/// Covers the tiles of the picture in which lines crowd: most have none.
const char* const TileText = R"(
uniform sampler2D crowds;
uniform vec2 size;                       // of the picture, in cells
void main()
{
    const int Level = LevelOfTiles, Side = 1 << Level;
    const ivec2 Corners[6] = ivec2[6](ivec2(0, 0), ivec2(1, 0), ivec2(0, 1), ivec2(0, 1), ivec2(1, 0), ivec2(1, 1));
    ivec2 tiles = textureSize(crowds, Level), here = ivec2(gl_VertexID / 6 % tiles.x, gl_VertexID / 6 / tiles.x);
    float sum = 0;
    for (int i = 0; i < 9; ++i)          // cells reach into the next ones
        sum += texelFetch(crowds, clamp(here + ivec2(i % 3, i / 3) - 1, ivec2(0), tiles - 1), Level).r;
    ivec2 corner = Corners[gl_VertexID % 6], at = here + corner;
    vec2 place = mix(vec2(at * Side), size, equal(at, tiles));
    gl_Position = sum > 0 ? vec4(place / size * 2 - 1, 0, 1) : vec4(2, 2, 2, 1);
}
)";

// What remains of lines is what the crowd may take: if they fill 0.8 of a place and 0.4 is
// allowed, crowd.r is 0.4, the lost part 0.4 / (0.4 + 0.4) = 0.5, and 0.8 * 0.5 = 0.4. The divisor
// can't be 0, as JudgeText allows at least Most. Where crowd.r is 0, nothing is lost.
const char* const LostText = R"(
uniform sampler2D crowds;
uniform sampler2D below;                 // the picture without lines, or its depths
layout(location = 0) out vec4 result;

float GetLost(float depth)               // part of the line there
{
    vec4 crowd = textureLod(crowds, gl_FragCoord.xy / (vec2(textureSize(crowds, 0)) * float(CellSize * pixel)), 0);
    float more = crowd.r * smoothstep(crowd.g, crowd.b, depth);
    return more / (more + crowd.a);
}
)";

// The lost part becomes the opacity of what lies below. Each sample is judged by its own depth.
const char* const FadeText = R"(
uniform int sampleNumber;
void main()
{
    ivec2 here = ivec2(gl_FragCoord.xy);
    result = vec4(texelFetch(below, here, 0).rgb, GetLost(texelFetch(depths, here, sampleNumber).r));
}
)";

// Keep and Uncover write one depth for a whole pixel, so they judge it by its nearest sample. They
// ask Clear from opposite sides: up to 0.4 Keep notes which samples have rods, and Uncover leaves
// the pixel alone; above it Keep notes 0, and Uncover puts the face's depth in their place.
const char* const RodText = R"(
const float Clear = 0.4;                 // rods that lose more don't hide what comes later: edges, shadows
layout(location = 1) out vec4 later;     // as faces tell it, see NormalPackingText; or see Picture::OpenRods

float GetNearest()
{
    float nearest = 1;
    for (int i = 0; i < Samples; ++i)
        nearest = min(nearest, texelFetch(depths, ivec2(gl_FragCoord.xy), i).r);
    return nearest;
}
)";

// Adds up the samples that have rods, with colours multiplied by what is left: 2 of 4 samples and
// a lost part of 0.25 give an opacity of 2 * 0.75 / 4 = 0.375, and samples 0 and 1 become the bits
// 3 in `later`. Pixels that lose nothing are discarded. `below` holds depths here, not colours.
const char* const KeepText = R"(
void main()
{
    ivec2 here = ivec2(gl_FragCoord.xy);
    float nearest = GetNearest(), lost = GetLost(nearest);
    int rods = 0;
    result = vec4(0);
    for (int i = 0; i < Samples; ++i)
        if ((texelFetch(marks, here, i).r & mark) != 0u) {
            result += vec4(texelFetch(colours, here, i).rgb, 1);
            rods |= 1 << i;
        }
    if (rods == 0 || lost == 0)
        discard;
    result *= (1 - lost) / float(Samples);
    later = vec4(texelFetch(below, here, 0).r, lost > Clear ? 0 : rods, 0, 1);
    gl_FragDepth = nearest;
}
)";

// Replaces the depth of rods that have become faint by that of what lies behind them. The shader
// gives one depth for the pixel, but the stencil test set by EndRods lets it reach only samples
// with rods.
const char* const UncoverText = R"(
layout(location = 2) out uint facePlane;
void main()
{
    if (GetLost(GetNearest()) <= Clear)
        discard;
    float face = texelFetch(below, ivec2(gl_FragCoord.xy), 0).r;
    gl_FragDepth = face;
    later = vec4(0, 0, face, 1);
    facePlane = 0u;
}
)";

GLenum GetLayout(const CrowdedLines::Lines& lines)
{
    // Even a single sample means a multisampled texture, with a target and a sampler type of its
    // own; 0 means a plain one.
    return lines.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
}

// The values are the numbers of texture units, for Bind as well as for the samplers in Begin.
// Cells and crowds can share one: Judge reads the former, later steps the latter.
enum Unit { Depths, Marks, CellUnit, Colours, Below };

// Its unit stays active for calls that follow. The mode belongs to the texture and outlasts the
// binding, so whoever wants the other part of it has to set it again.
void Bind(Unit unit, GLenum layout, GLuint texture, GLint mode = 0) ///< of depths that have a stencil
{
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(layout, texture);
    if (mode)
        glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, mode);
}

} // namespace

CrowdedLines::~CrowdedLines()
{
    GiveBack();
    glDeleteVertexArrays(1, &_arrays);
}

// Cleared cells make Bind create new ones, and OpenGL ignores names of 0, so a second call is
// harmless.
void CrowdedLines::GiveBack()
{
    for (Cells* const cells : {&_cells, &_crowds}) {
        glDeleteFramebuffers(1, &cells->frame);
        glDeleteTextures(1, &cells->texture);
        *cells = {};
    }
    _size = {};
}

/// With a program that is made when it is first asked for.
void CrowdedLines::Begin(Step step, const Lines& lines)
{
    // A reference, so that the program made below is kept for later calls.
    Program& program = GetProgram(step, lines);
    if (!program.GetName()) {
        // Step is the index, so the order has to be the same. The last three share GetLost, as
        // they read the crowds.
        static const std::string texts[StepCount] = {CellText, JudgeText, std::string(LostText) + FadeText,
                                                     std::string(LostText) + RodText + KeepText,
                                                     std::string(LostText) + RodText + UncoverText};
        const auto define = [](const char* name, int value) {
            return std::string("#define ") + name + ' ' + std::to_string(value) + '\n';
        };
        const std::string start = "#version 330 core\n" + define("CellSize", CellSize) +
                                  define("LevelOfTiles", LevelOfTiles) + define("LevelOfRods", LevelOfRods);
        // Count and Judge fill their small textures as a whole, while later steps draw only tiles.
        program = Program(step < Fade ? OverViewText : start + TileText, "",
                          start + (lines.samples > 0 ? define("Samples", lines.samples) : "") +
                              (lines.areRods ? define("AreRods", 1) : "") + CommonText + texts[step]);
        program.SetUnits({{"depths", Depths},
                          {"marks", Marks},
                          {"cells", CellUnit},
                          {"crowds", CellUnit},
                          {"colours", Colours},
                          {"below", Below}});
    }
    const float cell = static_cast<float>(CellSize * lines.pixel);
    glUseProgram(program.GetName());
    // Set at each call, as a program outlives the lines for which it was made.
    glUniform1i(program.GetPlace("pixel"), lines.pixel);
    glUniform1ui(program.GetPlace("mark"), lines.mark);
    glUniform2fv(program.GetPlace("hair"), 1, lines.hair.data());
    glUniform2i(program.GetPlace("corner"), lines.width - 1, lines.height - 1);
    // Not rounded up as _size is: 1002 pixels with cells of 8 are 125.25 cells, and TileText ends
    // the last tiles there.
    glUniform2f(program.GetPlace("size"), static_cast<float>(lines.width) / cell,
                static_cast<float>(lines.height) / cell);
}

/// What follows is drawn into them.
void CrowdedLines::Bind(Cells& cells) const
{
    // FindCrowds has given back textures of another size, so this one fits.
    if (cells.texture)
        return BindFrame(GL_FRAMEBUFFER, cells.frame);
    glGenTextures(1, &cells.texture);
    glGenFramebuffers(1, &cells.frame);
    BindFrame(GL_FRAMEBUFFER, cells.frame);
    glBindTexture(GL_TEXTURE_2D, cells.texture);
    // The squares of ways need whole floats: 1000 widths make a million, and half floats end at
    // 65504.
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA32F, _size[0], _size[1], 0, GL_RGBA, GL_FLOAT, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, LevelOfTiles);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glGenerateMipmap(GL_TEXTURE_2D); // without all of its levels nobody can read it
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, cells.texture, 0);
}

/// Textures of lines and crowds stay bound.
void CrowdedLines::FindCrowds(const Lines& lines)
{
    const int cell = CellSize * lines.pixel;
    // Rounded up, so that the rest of a row gets a cell too: 1002 pixels with cells of 8 give 126.
    const std::array size = {(lines.width + cell - 1) / cell, (lines.height + cell - 1) / cell};
    if (size != _size)
        GiveBack();
    _size = size;
    if (!_arrays)
        glGenVertexArrays(1, &_arrays);
    glBindVertexArray(_arrays);
    const GLenum layout = GetLayout(lines);
    // Count reads depths and stencil in the same draw, and a texture gives only one of them at a
    // time: so these have to be two textures.
    QRTInternal::Bind(Depths, layout, lines.depths, GL_DEPTH_COMPONENT);
    QRTInternal::Bind(Marks, layout, lines.marks, GL_STENCIL_INDEX);
    // CellText reads colours only for rods, whose alpha goes into how much of a pixel they cover.
    QRTInternal::Bind(Colours, layout, lines.areRods ? lines.colours : 0);
    // Bind and the glBindTexture calls below act on the active unit. In the end the crowds are
    // bound to it, where Draw needs them.
    glActiveTexture(GL_TEXTURE0 + CellUnit);
    DrawState state;
    state.view = {0, 0, size[0], size[1]};
    const DrawnIn drawnIn(state);
    for (const Step step : {Count, Judge}) { // the second one reads what the first one has told
        Cells& cells = step == Count ? _cells : _crowds;
        Bind(cells);
        glBindTexture(GL_TEXTURE_2D, _cells.texture);
        // Rods are judged by level 2 of the cells, edges by level 0, for which no other level has
        // to be up to date.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, lines.areRods ? GL_LINEAR_MIPMAP_NEAREST : GL_LINEAR);
        Begin(step, lines);
        glDrawArrays(GL_TRIANGLES, 0, 3);
        glBindTexture(GL_TEXTURE_2D, cells.texture);
        // Crowds need their levels in either case: TileText looks at level 3, where more than 0
        // means that some cell of the tile is crowded.
        if (step == Judge || lines.areRods)
            glGenerateMipmap(GL_TEXTURE_2D);
    }
}

/// Over the tiles in which lines crowd. Of `below` comes what lies there without them.
void CrowdedLines::Draw(Step step, const Lines& lines, GLuint below, DrawState state)
{
    QRTInternal::Bind(Below, GL_TEXTURE_2D, below);
    Begin(step, lines);
    const GLint number = GetProgram(step, lines).GetPlace("sampleNumber");
    // Has to agree with textureSize in TileText: 126 cells make 15 tiles in a row, the last one
    // stretched to the rim. Tiles with no crowd in or beside them are moved out of the view.
    const int tiles = std::max(_size[0] >> LevelOfTiles, 1) * std::max(_size[1] >> LevelOfTiles, 1);
    // Fade treats each sample by itself: for 4 of them the masks are 1, 2, 4 and 8. Keep and
    // Uncover go through the samples in their shaders, so one draw is enough.
    const bool areSamplesApart = step == Fade && lines.samples > 0;
    for (int i = 0; i < (areSamplesApart ? lines.samples : 1); ++i) {
        state.samples = areSamplesApart ? 1u << i : ~0u;
        CardState::Set(state);
        glUniform1i(number, i);
        glDrawArrays(GL_TRIANGLES, 0, 6 * tiles);
    }
}

/// Of the picture, where the view is, and where lines are.
DrawState CrowdedLines::GetState(const Lines& lines)
{
    DrawState state = CardState::GetPlain();
    state.view = {0, 0, lines.width, lines.height};
    state.isKeptToPart = true;
    // Only bits of lines.mark are compared. None is written, as later steps of EndRods ask the
    // same counts again.
    state.stencil = {.isTested = true, .test = GL_NOTEQUAL, .asked = lines.mark, .written = 0};
    return state;
}

void CrowdedLines::FadeLines(const Lines& lines, GLuint below)
{
    BindFrame(GL_FRAMEBUFFER, lines.frame);
    // Only Count and Keep read these two. They are unbound before the picture changes, since a
    // texture must not be read while it is drawn into.
    QRTInternal::Bind(Marks, GetLayout(lines), 0);
    QRTInternal::Bind(Colours, GetLayout(lines), 0);
    DrawState state = GetState(lines);
    state.BlendOver();
    // The first target alone is blended; the other two keep what they have.
    state.channels = {DrawState::AllChannels, 0, 0};
    Draw(Fade, lines, below, state);
}

void CrowdedLines::FadeEdges(Lines edges, GLuint below)
{
    edges.mark = CallDrawer::FadingEdge;
    const DrawnIn drawnIn(CardState::Get());
    FindCrowds(edges);
    FadeLines(edges, below);
    End(edges);
}

// Counting needs the stencil for itself: if its test already decides what is drawn, this returns
// false and leaves `stencil` as it was. Otherwise the rods have to be drawn with the changed one
// before EndRods, which relies on _markOfView.
bool CrowdedLines::BeginRods(DrawState::Stencil& stencil)
{
    if (stencil.isTested && stencil.test != GL_ALWAYS)
        return false;
    // The bits that drawing would have set: a mark of 0x80 with all bits written gives 0x80. They
    // are kept out of the count, and EndRods writes them in its last step.
    _markOfView = stencil.isTested ? static_cast<GLuint>(stencil.mark) & stencil.written : 0;
    // If 0x80 is kept out, the lower seven bits of an eight-bit stencil are left to count.
    stencil = {.isTested = true,
               .written = ~_markOfView,
               .whereDepthFails = GL_INCR, // also those behind others
               .whereDrawn = GL_INCR};
    return true;
}

void CrowdedLines::EndRods(Lines lines, GLuint below, const Rods& rods)
{
    constexpr std::uint8_t All = DrawState::AllChannels, Alpha = DrawState::AlphaAlone;
    // Whatever bit isn't the view's belongs to the count that BeginRods has prepared.
    lines.mark = ~_markOfView;
    lines.areRods = true;
    const DrawnIn drawnIn(CardState::Get());
    FindCrowds(lines);
    // Has to come before FadeLines, which changes the colours and unbinds them and the marks:
    // KeepText reads both.
    if (rods.kept) {
        BindFrame(GL_FRAMEBUFFER, rods.kept);
        DrawState keeping = GetState(lines);
        // KeepText looks at the marks of each sample itself, so the stencil test isn't needed.
        keeping.stencil = {};
        keeping.WriteDepths(GL_LEQUAL);
        Draw(Keep, lines, rods.depthsBelow, keeping);
    }
    FadeLines(lines, below);

    // The texture of the marks has depths as well, and from here on its stencil is no longer read
    // in a shader, so its mode can change.
    QRTInternal::Bind(Depths, GetLayout(lines), lines.marks, GL_DEPTH_COMPONENT); // those of the picture change now
    BindFrame(GL_FRAMEBUFFER, rods.frame);
    DrawState state = GetState(lines);
    // What lies behind the rods is farther away, so a usual comparison would refuse its depth.
    state.WriteDepths(GL_ALWAYS);
    state.channels = {0, All, All};
    Draw(Uncover, lines, rods.depthsBelow, state);

    if (!_opaque.GetName())
        _opaque = Program(OverViewText, "", WhiteText); // rods are so, whatever their opacity has told
    state = GetState(lines);
    // Serves twice: it replaces the count, and it is compared in the test. There only bits outside
    // _markOfView matter, in which it is 0, so samples with a count still pass.
    state.stencil.mark = static_cast<GLint>(_markOfView);
    // GetState lets no bit be written; here the count has to vanish as well as the view's mark
    // return.
    state.stencil.written = ~0u;
    state.stencil.whereDrawn = GL_REPLACE;
    state.channels = {Alpha, 0, 0};
    CardState::Set(state);
    glUseProgram(_opaque.GetName());
    glDrawArrays(GL_TRIANGLES, 0, 3);
    End(lines);
}

// Belongs after the last draw that follows FindCrowds, as it unbinds the vertex array and the
// depths that those draws use.
void CrowdedLines::End(const Lines& lines)
{
    QRTInternal::Bind(Depths, GetLayout(lines), 0);
    glBindVertexArray(0);
}

} // namespace QRTInternal
