#include "opengl/targets/CrowdedEdges.h"

#include "opengl/batches/CallDrawer.h"
#include "opengl/gl/DrawState.h"
#include "opengl/gl/Fences.h"

#include <string>
#include <utility>

namespace QRTInternal {

namespace {

constexpr int CellSize = 8, CellsInTile = 4; // pixels of a screen; in each row of it

const char* const LimitText = R"(
const float Most = 0.3;                  // of the light is lost, however many edges there are: crowds are an even grey
const float Few = 0.15;                  // rods are no crowd, nor are they part of one beside them
const float Clear = 0.4;                 // rods that lose more don't hide what comes later: edges, shadows
)";

const char* const CrowdText = R"(
#ifdef Samples
uniform usampler2DMS marks;
#else
uniform usampler2D marks;
#endif
uniform int pixel;                       // of a screen, in those of the picture

#ifdef Rods                              // the marks count them
uniform uint Mark;
#else
const uint Mark = FadingEdge;
#endif

bool IsEdge(ivec2 at, int number)
{
    return (texelFetch(marks, at, number).r & Mark) != 0u;
}

#ifdef Rods
#ifdef Samples
uniform sampler2DMS widths;
#else
uniform sampler2D widths;
#endif

float GetCover(ivec2 at, int number)     // the part of the pixel that rods have
{
    float root = texelFetch(widths, at, number).a;
    return min(root * root * float(texelFetch(marks, at, number).r & Mark), 1);
}
#endif

const int Reach = 8, Side = 2 * Reach + 1; // the few lines of a thin part are no crowd in there

/// Each of a few patterns has one pixel in each row, column and diagonal: it counts lines, however they run. Sides are prime.
ivec2 GetPlaceAround(int i, int reach)
{
    int side = 2 * reach + 1, x = i % side, y = (2 + i / side) * x % side;
    return ivec2(x, y) - side * ivec2(greaterThan(ivec2(x, y), ivec2(reach)));
}

int GetSample(int i)                     // in one alone thin lines may have twice their width, or none
{
#ifdef Samples
    return i % Samples;
#else
    return 0;
#endif
}

#ifdef Depths
uniform sampler2D depths;
uniform vec2 hair;                       // as deep as a pixel is wide, where depths begin, and by how much less where they end

/// How far what is there lies behind `here`: 1 is well behind. Faces may recede all the way, and are no farther for it: half-way they
/// are about half as far, since edges lie anywhere in their pixels. `isNext`: so close that it counts when half-way is between two.
float GetWayBehind(float here, ivec2 middle, ivec2 there, bool isNext)
{
    const float Pixels = 6;
    float near = Pixels * float(pixel) * (hair.x - hair.y * here), way = texelFetch(depths, there, 0).r - here;
    if (way > near) {
        ivec2 both = middle + there;
        float halfWay = texelFetch(depths, both / 2, 0).r;
        if (isNext)
            halfWay = (halfWay + texelFetch(depths, (both + 1) / 2, 0).r) / 2;
        way = min(way, 2 * abs(way - 2 * (halfWay - here)) - way);
    }
    return clamp(way / near - 1, 0, 1);
}
#endif

/// Which part of the pixels around shows edges. With depths none counts before which the middle, `here` deep, stands alone.
/// `sides`: the part of those to the left, to the right, below and above.
float FindCrowd(ivec2 middle, float here, ivec2 last, int reach, int patterns, out vec4 sides)
{
    sides = vec4(0);
    float count = 0;
    int side = 2 * reach + 1;
    for (int i = 0; i < patterns * side && (i < side || count > 0); ++i) { // most cells have none
        ivec2 off = GetPlaceAround(i, reach), there = clamp(middle + pixel * off, ivec2(0), last);
        if (IsEdge(there, GetSample(i))) {
            float part = 1;
#ifdef Depths
            part -= GetWayBehind(here, middle, there, reach < Reach);
#endif
            count += part;
            sides += part * vec4(off.x < 0, off.x > 0, off.y < 0, off.y > 0);
        }
    }
    sides /= float(max(patterns, 1) * reach);
    return count / float(max(patterns, 1) * side);
}

/// Near its rim, and beside what lies before it, a crowd is as dense as on the side where it goes on. An outline has no edges on the other.
float GetWhole(float crowd, vec4 sides)
{
    const float OfOutline = 0.02, OfCrowd = 0.2; // on the side with fewer edges
    vec2 denser = max(sides.xz, sides.yw), inside = smoothstep(OfOutline, OfCrowd, min(sides.xz, sides.yw));
    float whole = max(crowd, max(denser.x * inside.x, denser.y * inside.y));
    const float Dense = 0.4;             // the few lines of a thin part are less, and stay
    return mix(crowd, whole, smoothstep(Most, Dense, crowd));
}
)";

const char* const CountText = R"(
uniform ivec2 last;                      // pixel
out vec3 crowd;                          // of rods see SpreadText
void main()
{
#ifdef Rods
    const int Patterns = 2;              // the cells around help
#else
    const int Patterns = 4;              // a cell stands for many pixels
#endif
    vec4 sides;
    ivec2 middle = ivec2(gl_FragCoord.xy * CellSize) * pixel;
    crowd = vec3(FindCrowd(middle, 0, last, Reach, Patterns, sides), 0, 0);
#ifdef Rods
    float covered = 0;
    for (int i = 0; i < Patterns * Side && crowd.r > Few; ++i)
        covered += GetCover(clamp(middle + pixel * GetPlaceAround(i, Reach), ivec2(0), last), GetSample(i));
    crowd = vec3(crowd.r, covered / float(Patterns * Side), 1) * crowd.r;
#endif
}
)";

/// What rods lose of their colour. Nets behind each other have more wires in one cell and fewer in the next, but an even colour: it
/// follows the mean of the cells around. The more rods a cell has, the more it counts, so that a crowd is as dense at its rim.
const char* const SpreadText = R"(
uniform sampler2D crowds;                // the part of the pixels that shows rods, that they really cover, and 1: times the first
out float lost;
void main()
{
    const int Reach = 3, Side = 2 * Reach + 1;
    ivec2 here = ivec2(gl_FragCoord.xy), last = textureSize(crowds, 0) - 1;
    float most = texelFetch(crowds, here, 0).b * Most / Few;
    vec3 sum = vec3(0);
    for (int i = 0; i < Side * Side && most > Most; ++i) {
        ivec2 off = ivec2(i % Side, i / Side) - Reach, weight = Reach + 1 - abs(off);
        sum += float(weight.x * weight.y) * texelFetch(crowds, clamp(here + off, ivec2(0), last), 0).rgb;
    }
    vec2 mean = sum.rg / max(sum.b, 1e-3);
    lost = 1 - min(max(Most, mean.g) / max(min(mean.r, most), Most), 1);
}
)";

/// Covers the tiles of the picture in which edges may crowd: most have none.
const char* const TileText = R"(
uniform sampler2D crowds;
uniform int pixel;
uniform float least;                     // of what the cells tell
uniform int border;                      // of the tiles, in cells
void main()
{
    const ivec2 Corners[6] = ivec2[6](ivec2(0, 0), ivec2(1, 0), ivec2(0, 1), ivec2(0, 1), ivec2(1, 0), ivec2(1, 1));
    ivec2 cells = textureSize(crowds, 0);
    int columns = (cells.x + CellsInTile - 1) / CellsInTile, tile = gl_VertexID / 6;
    ivec2 at = ivec2(tile % columns, tile / columns), corner = Corners[gl_VertexID % 6];
    float most = 0;
    for (int i = 0; i < (CellsInTile + 2) * (CellsInTile + 2); ++i) {
        ivec2 cell = at * CellsInTile + ivec2(i % (CellsInTile + 2), i / (CellsInTile + 2)) - 1;
        most = max(most, texelFetch(crowds, clamp(cell, ivec2(0), cells - 1), 0).r);
    }
    vec2 place = vec2((at + corner) * CellsInTile + border * (2 * corner - 1)) / vec2(cells);
    gl_Position = most > least ? vec4(place * 2 - 1, 0, 1) : vec4(2, 2, 2, 1);
}
)";

/// Marks and depths of one texture can't be read at once.
const char* const DepthText = R"(
#ifdef Samples
uniform sampler2DMS samples;
#else
uniform sampler2D samples;
#endif
out vec4 result;                         // the nearest one, the farthest, and a bit for each sample closer to this
void main()
{
    ivec2 here = ivec2(gl_FragCoord.xy);
    float nearest = texelFetch(samples, here, 0).r, farthest = nearest;
    int behind = 0;
#ifdef Samples
    for (int i = 1; i < Samples; ++i) {
        float depth = texelFetch(samples, here, i).r;
        nearest = min(nearest, depth);
        farthest = max(farthest, depth);
    }
    for (int i = 0; i < Samples && nearest < farthest; ++i)
        behind |= int(2 * texelFetch(samples, here, i).r > nearest + farthest) << i;
#endif
    result = vec4(nearest, farthest, behind, 1);
}
)";

const char* const FadeText = R"(
uniform sampler2D below;                 // the picture without edges
out vec4 result;

float FindWhole(ivec2 middle, float here, bool isEdge)
{
    const int Patterns = 2, Near = 3;
    vec4 sides;
    ivec2 last = textureSize(below, 0) - 1;
    // Software renderers leave out what no pixel asks for.
    float crowd = FindCrowd(middle, here, last, Reach, isEdge ? Patterns : 0, sides);
    crowd = GetWhole(crowd, sides);
    // A deck that is seen flat is but a few pixels high, and its lines fill them. A thin part has fewer, also where two cross.
    const float OfThinPart = 4. / 7, OfFlatCrowd = 5. / 7;
    float flatCrowd = FindCrowd(middle, here, last, Near, isEdge && crowd < OfThinPart ? Patterns : 0, sides);
    return max(crowd, flatCrowd * smoothstep(OfThinPart, OfFlatCrowd, flatCrowd));
}

void main()
{
    ivec2 here = ivec2(gl_FragCoord.xy);
    bool isEdge = IsEdge(here, 0);
#ifdef Samples
    int edges = int(isEdge);
    for (int i = 1; i < Samples; ++i)
        edges |= int(IsEdge(here, i)) << i;
    KeepSamples(edges);
    isEdge = edges != 0;
#endif
    vec4 found = texelFetch(depths, here, 0);
    float crowd = FindWhole(here, found.r, isEdge);
#ifdef Samples
    edges &= int(found.b);               // what stands alone before a crowd may leave it a part of the pixel
    if (edges != 0 && crowd <= Most) {
        crowd = FindWhole(here, found.g, true);
        KeepSamples(edges);
    }
#endif
    if (crowd <= Most)
        discard;
    result = vec4(texelFetch(below, here, 0).rgb, 1 - Most / crowd);
}
)";

const char* const RodText = R"(
uniform sampler2D crowds, below;         // without rods: the picture, or its depths
uniform sampler2D depths;                // with them
layout(location = 0) out vec4 result;
layout(location = 2) out vec2 facePlane;
layout(location = 1) out vec4 later;     // as faces tell it, see NormalPackingText; or see Picture::OpenRods

void main()
{
    facePlane = vec2(0);
    ivec2 here = ivec2(gl_FragCoord.xy);
    float lost = texture(crowds, gl_FragCoord.xy / (vec2(textureSize(crowds, 0)) * float(CellSize * pixel))).r;
#ifdef Uncover
    if (lost <= Clear)
#else
    if (lost <= 0)
#endif
        discard;
#if defined(Keep)
    int rods = 0, i = 0;
    result = vec4(0);
    do {
        if (IsEdge(here, i)) {
            result += vec4(texelFetch(widths, here, i).rgb, 1);
            rods |= 1 << i;
        }
    } while (++i < SampleCount);
    if (rods == 0)
        discard;
    result *= (1 - lost) / float(SampleCount);
    later = vec4(texelFetch(below, here, 0).r, lost > Clear ? 0 : rods, 0, 1);
    gl_FragDepth = texelFetch(depths, here, 0).r;
#elif defined(Uncover)
    float face = texelFetch(below, here, 0).r;
    gl_FragDepth = face;
    later = vec4(0, 0, face, 1);
#else
    result = vec4(texelFetch(below, here, 0).rgb, lost);
#endif
}
)";

/// Rods are opaque, whatever their opacity has told.
const char* const OpaqueText = R"(#version 330 core
out vec4 result;
void main()
{
    result = vec4(1);
}
)";

} // namespace

CrowdedEdges::~CrowdedEdges()
{
    GiveBack();
    glDeleteVertexArrays(1, &_arrays);
}

void CrowdedEdges::GiveBack()
{
    glDeleteFramebuffers(2, _frames);
    glDeleteFramebuffers(1, &_depthFrame);
    glDeleteTextures(2, _crowds);
    glDeleteTextures(1, &_depths);
    _frames[0] = _frames[1] = _depthFrame = _crowds[0] = _crowds[1] = _depths = 0;
    _size = {};
    _depthSize = {};
}

void CrowdedEdges::Make(Programs& programs, int samples, bool areRods)
{
    const std::string start =
        "#version 330 core\n" +
        (samples > 0 ? std::string(SampleText) + "#define Samples " + std::to_string(samples) + '\n' : std::string()) +
        "#define SampleCount " + std::to_string(std::max(samples, 1)) + "\n#define FadingEdge " +
        std::to_string(CallDrawer::FadingEdge) + "u\n#define CellSize " + std::to_string(CellSize) +
        "\n#define CellsInTile " + std::to_string(CellsInTile) + '\n' + (areRods ? "#define Rods\n" : "") + LimitText;
    programs.count = Program(OverViewText, "", start + CrowdText + CountText);
    programs.fade = Program(start + TileText, "",
                            start + (areRods ? "" : "#define Depths\n") + CrowdText + (areRods ? RodText : FadeText));
    programs.copy = Program(start + TileText, "", start + DepthText);
    if (areRods) {
        programs.spread = Program(OverViewText, "", start + SpreadText);
        programs.keep = Program(start + TileText, "", start + "#define Keep\n" + CrowdText + RodText);
        programs.uncover = Program(start + TileText, "", start + "#define Uncover\n" + CrowdText + RodText);
    }
    if (areRods && !_opaque.GetName())
        _opaque = Program(OverViewText, "", OpaqueText);
    for (const Program* const program :
         {&programs.count, &programs.spread, &programs.fade, &programs.keep, &programs.uncover, &programs.copy}) {
        glUseProgram(program->GetName());
        if (program->GetName()) {
            glUniform1i(program->GetPlace("below"), 1);
            glUniform1i(program->GetPlace("crowds"), 2);
            glUniform1i(program->GetPlace("depths"), 3);
            glUniform1i(program->GetPlace("widths"), 4);
        }
    }
    if (!_arrays)
        glGenVertexArrays(1, &_arrays);
}

CrowdedEdges::Programs& CrowdedEdges::Count(const Lines& lines, bool areRods)
{
    Programs& programs = _programs[areRods][lines.samples > 0];
    if (!programs.count.GetName())
        Make(programs, lines.samples, areRods);
    const int cell = CellSize * lines.pixel;
    const std::array size = {(lines.width + cell - 1) / cell, (lines.height + cell - 1) / cell};
    const GLenum layout = lines.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    DrawState state;
    state.view = {0, 0, size[0], size[1]};
    const DrawnIn drawnIn(state);
    glBindVertexArray(_arrays);
    glActiveTexture(GL_TEXTURE2);
    if (!_crowds[0]) {
        glGenTextures(2, _crowds);
        glGenFramebuffers(2, _frames);
    }
    if (std::exchange(_size, size) != size)
        for (int i = 0; i < 2; ++i) {
            glBindTexture(GL_TEXTURE_2D, _crowds[i]);
            glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA16F, size[0], size[1], 0, GL_RGBA, GL_FLOAT, nullptr);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
            BindFrame(GL_FRAMEBUFFER, _frames[i]);
            glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _crowds[i], 0);
        }
    glBindTexture(GL_TEXTURE_2D, _crowds[0]);
    BindFrame(GL_FRAMEBUFFER, _frames[0]);
    glActiveTexture(GL_TEXTURE4);
    glBindTexture(layout, lines.colours);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(layout, lines.marks);
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_STENCIL_INDEX);
    glUseProgram(programs.count.GetName());
    glUniform1i(programs.count.GetPlace("pixel"), lines.pixel);
    if (areRods)
        glUniform1ui(programs.count.GetPlace("Mark"), ~_markOfView);
    glUniform2i(programs.count.GetPlace("last"), lines.width - 1, lines.height - 1);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    if (areRods) {
        BindFrame(GL_FRAMEBUFFER, _frames[1]);
        glUseProgram(programs.spread.GetName());
        glDrawArrays(GL_TRIANGLES, 0, 3);
        glActiveTexture(GL_TEXTURE2);
        glBindTexture(GL_TEXTURE_2D, _crowds[1]);
    }
    glActiveTexture(GL_TEXTURE0);
    return programs;
}

/// In which lines may crowd.
void CrowdedEdges::DrawTiles(const Program& program, const Lines& lines, GLuint below, float least)
{
    const auto countTiles = [](int cells) { return (cells + CellsInTile - 1) / CellsInTile; };
    const int cell = CellSize * lines.pixel;
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(GL_TEXTURE_2D, below);
    glActiveTexture(GL_TEXTURE0);
    DrawState state = CardState::Get();
    state.view = {0, 0, _size[0] * cell, _size[1] * cell};
    CardState::Set(state);
    glUseProgram(program.GetName());
    glUniform1i(program.GetPlace("pixel"), lines.pixel);
    glUniform1f(program.GetPlace("least"), least);
    glDrawArrays(GL_TRIANGLES, 0, 6 * countTiles(_size[0]) * countTiles(_size[1]));
}

/// Where edges may crowd, and as far round as these are counted.
void CrowdedEdges::CopyDepths(const Program& program, const Lines& edges, float least)
{
    const GLenum layout = edges.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    const std::array size = {edges.width, edges.height, edges.samples};
    if (!_depths) {
        glGenTextures(1, &_depths);
        glGenFramebuffers(1, &_depthFrame);
    }
    glActiveTexture(GL_TEXTURE3);
    glBindTexture(GL_TEXTURE_2D, _depths);
    BindFrame(GL_FRAMEBUFFER, _depthFrame);
    if (std::exchange(_depthSize, size) != size) {
        glTexImage2D(GL_TEXTURE_2D, 0, edges.samples > 0 ? GL_RGBA32F : GL_R32F, size[0], size[1], 0, GL_RED, GL_FLOAT,
                     nullptr);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _depths, 0);
    }
    glActiveTexture(GL_TEXTURE0);
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_DEPTH_COMPONENT);
    glUseProgram(program.GetName());
    glUniform1i(program.GetPlace("border"), 1);
    DrawTiles(program, edges, 0, least);
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_STENCIL_INDEX);
}

void CrowdedEdges::Fade(const Lines& edges, GLuint below, const std::array<float, 2>& hair)
{
    const Programs& programs = Count(edges, false);
    const GLenum layout = edges.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    {
        DrawState state = CardState::GetPlain();
        const DrawnIn drawnIn(state);
        constexpr float BesideCrowd = 0.13f;
        CopyDepths(programs.copy, edges, BesideCrowd);
        BindFrame(GL_FRAMEBUFFER, edges.frame);
        state.isKeptToPart = true; // the view may be a part of the picture
        state.BlendOver();
        CardState::Set(state);
        glUseProgram(programs.fade.GetName());
        glUniform2fv(programs.fade.GetPlace("hair"), 1, hair.data());
        DrawTiles(programs.fade, edges, below, BesideCrowd);
    }
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_DEPTH_COMPONENT);
    glBindTexture(layout, 0);
    glBindVertexArray(0);
}

bool CrowdedEdges::BeginRods(DrawState::Stencil& stencil)
{
    if (stencil.isTested && stencil.test != GL_ALWAYS)
        return false;
    _markOfView = stencil.isTested ? static_cast<GLuint>(stencil.mark) & stencil.written : 0;
    stencil = {.isTested = true,
               .written = ~_markOfView,
               .whereDepthFails = GL_INCR, // also those behind others
               .whereDrawn = GL_INCR};
    return true;
}

/// For glass behind them, see Picture::OpenRods.
void CrowdedEdges::KeepRods(const Programs& programs, const Lines& rods, GLuint depths, GLuint frame)
{
    CopyDepths(programs.copy, rods, 0);
    BindFrame(GL_FRAMEBUFFER, frame);
    DrawState state = CardState::Get();
    state.WriteDepths(GL_LEQUAL);
    const DrawnIn drawnIn(state);
    glUseProgram(programs.keep.GetName());
    glUniform1ui(programs.keep.GetPlace("Mark"), ~_markOfView);
    DrawTiles(programs.keep, rods, depths, 0);
}

void CrowdedEdges::EndRods(const Lines& rods, GLuint below, GLuint depths, GLuint frame, GLuint kept)
{
    constexpr std::uint8_t All = DrawState::AllChannels, Alpha = DrawState::AlphaAlone;
    const Programs& programs = Count(rods, true);
    const GLenum layout = rods.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    DrawState state = CardState::GetPlain();
    state.isKeptToPart = true;
    const DrawnIn drawnIn(state);
    if (kept)
        KeepRods(programs, rods, depths, kept);
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_DEPTH_COMPONENT);
    glBindTexture(layout, 0);
    BindFrame(GL_FRAMEBUFFER, frame);

    DrawState fading = state;
    fading.stencil = {
        .isTested = true, .test = GL_NOTEQUAL, .mark = static_cast<GLint>(_markOfView), .asked = ~_markOfView};
    fading.BlendOver();
    fading.channels = {All, 0, 0};
    CardState::Set(fading);
    DrawTiles(programs.fade, rods, below, 0);

    DrawState uncovering = fading;
    uncovering.blending = {};
    uncovering.WriteDepths(GL_ALWAYS);
    uncovering.channels = {0, All, All};
    CardState::Set(uncovering);
    glUseProgram(programs.uncover.GetName());
    DrawTiles(programs.uncover, rods, depths, 0);

    DrawState covering = uncovering;
    covering.view = {0, 0, rods.width, rods.height};
    covering.depth = {};
    covering.stencil.whereDrawn = GL_REPLACE;
    covering.channels = {Alpha, 0, 0};
    CardState::Set(covering);
    glUseProgram(_opaque.GetName());
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
}

} // namespace QRTInternal
