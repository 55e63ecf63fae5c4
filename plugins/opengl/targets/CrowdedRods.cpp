/*
 * Lets crowded rods take only as much of the background's light as they really cover. BeginRods
 * sets up a stencil that counts rods while they are drawn; EndRods reads these counts and the
 * opacities, measures them in cells of the screen, and mixes the picture below into tiles where
 * rods crowd. Of the two cell textures the first has the counts, the second the share of colour
 * that is lost, which the later passes sample. They rely on the texture units and the vertex array
 * that Count leaves bound, so it has to run first.
 */
#include "opengl/targets/CrowdedRods.h"

#include "opengl/gl/DrawState.h"
#include "opengl/gl/Fences.h"

#include <string>
#include <utility>

namespace QRTInternal {

namespace {

// Make hands both to the shaders as #defines, so that these divide the picture as the C++ code
// does. With `pixel` 2 a cell has 16 of the picture's pixels in a row, and a tile 64.
constexpr int CellSize = 8, CellsInTile = 4; // pixels of a screen; in each row of it

// Without several samples the last argument of texelFetch is a mipmap level, so `number` has to be
// 0 there.
const char* const CrowdText = R"(
const float Most = 0.3;                  // of the light is lost, however many lines there are: crowds are an even grey
const float Few = 0.15;                  // rods are no crowd, nor are they part of one beside them
const float Clear = 0.4;                 // rods that lose more don't hide what comes later: edges, shadows

#ifdef Samples
uniform usampler2DMS marks;
uniform sampler2DMS widths;
#else
uniform usampler2D marks;
uniform sampler2D widths;
#endif
uniform int pixel;                       // of a screen, in those of the picture
uniform uint mark;                       // bits that count rods

bool IsRod(ivec2 at, int number)
{
    return (texelFetch(marks, at, number).r & mark) != 0u;
}
)";

// Looks at 34 pixels round the middle of a cell, 17 for each of two slopes: i = 5 gives (5, 10),
// which wraps to (5, -7). Six hits are 0.176 of them and exceed Few; five are 0.147 and don't, so
// their cover stays 0. An opacity of 0.5 means a quarter of a pixel, or half where two rods were
// counted. All is multiplied by the part, so that SpreadText can add up weighted cells and divide
// by the third channel.
const char* const CountText = R"(
uniform ivec2 last;                      // pixel
out vec3 crowd;                          // see SpreadText

const int Reach = 8, Side = 2 * Reach + 1;

/// Each of a few patterns has one pixel in each row, column and diagonal: it counts lines, however they run. The side is prime.
ivec2 GetPlaceAround(int i)
{
    int x = i % Side, y = (2 + i / Side) * x % Side;
    return ivec2(x, y) - Side * ivec2(greaterThan(ivec2(x, y), ivec2(Reach)));
}

int GetSample(int i)                     // in one alone thin lines may have twice their width, or none
{
#ifdef Samples
    return i % Samples;
#else
    return 0;
#endif
}

float GetCover(ivec2 at, int number)     // the part of the pixel that rods have
{
    float root = texelFetch(widths, at, number).a;
    return min(root * root * float(texelFetch(marks, at, number).r & mark), 1);
}

void main()
{
    const int Patterns = 2;
    ivec2 middle = ivec2(gl_FragCoord.xy * CellSize) * pixel;
    int count = 0;
    for (int i = 0; i < Patterns * Side && (i < Side || count > 0); ++i) // most cells have none
        count += int(IsRod(clamp(middle + pixel * GetPlaceAround(i), ivec2(0), last), GetSample(i)));
    float part = float(count) / float(Patterns * Side), covered = 0;
    for (int i = 0; i < Patterns * Side && part > Few; ++i)
        covered += GetCover(clamp(middle + pixel * GetPlaceAround(i), ivec2(0), last), GetSample(i));
    crowd = vec3(part, covered / float(Patterns * Side), 1) * part;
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

/// Covers the tiles of the picture in which rods crowd: most have none.
const char* const TileText = R"(
uniform sampler2D crowds;
uniform int pixel;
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
    gl_Position = most > 0 ? vec4(place * 2 - 1, 0, 1) : vec4(2, 2, 2, 1);
}
)";

/// Marks and depths of one texture can't be read at once. The nearest one of each pixel.
const char* const DepthText = R"(
#ifdef Samples
uniform sampler2DMS samples;
#else
uniform sampler2D samples;
#endif
out float nearest;
void main()
{
    nearest = 1;
    int i = 0;
    do {
        nearest = min(nearest, texelFetch(samples, ivec2(gl_FragCoord.xy), i).r);
    } while (++i < SampleCount);
}
)";

// One text for three passes. Keep adds up the samples that have rods: 2 of 4, losing half, get an
// opacity of 2 * 0.5 / 4 = 0.25. It also tells as bits which samples these are, or 0 where Uncover
// takes their depth away. Without either name it fades: the colour below, with `lost` as its
// opacity.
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
        if (IsRod(here, i)) {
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

} // namespace

// The OpenGL context has to be current here, as for GiveBack.
CrowdedRods::~CrowdedRods()
{
    GiveBack();
    glDeleteVertexArrays(1, &_arrays);
}

// glDelete ignores names that are 0, so this may come twice, or before anything was made. Programs
// and the vertex array stay, as they don't depend on the size.
void CrowdedRods::GiveBack()
{
    glDeleteFramebuffers(2, _frames);
    glDeleteFramebuffers(1, &_depthFrame);
    glDeleteTextures(2, _crowds);
    glDeleteTextures(1, &_depths);
    _frames[0] = _frames[1] = _depthFrame = _crowds[0] = _crowds[1] = _depths = 0;
    // Else Count would find its old size again and leave new textures without storage; the same
    // goes for CopyDepths.
    _size = {};
    _depthSize = {};
}

void CrowdedRods::Make(Programs& programs, int samples)
{
    // `#version` has to come before all else in a shader. SampleCount is at least 1, so that loops
    // over samples run once in a plain picture.
    const std::string start =
        "#version 330 core\n" +
        (samples > 0 ? std::string(SampleText) + "#define Samples " + std::to_string(samples) + '\n' : std::string()) +
        "#define SampleCount " + std::to_string(std::max(samples, 1)) + "\n#define CellSize " +
        std::to_string(CellSize) + "\n#define CellsInTile " + std::to_string(CellsInTile) + '\n';
    // TileText makes six corners for each tile from gl_VertexID. A tile goes out of sight if
    // nothing is lost in its cells and the ring of one cell around them; the ring matters because
    // linear filtering reaches into neighbours.
    const auto makeForTiles = [&](const char* names, const char* text) {
        return Program(start + TileText, "", start + names + CrowdText + text);
    };
    programs.count = Program(OverViewText, "", start + CrowdText + CountText);
    programs.spread = Program(OverViewText, "", start + CrowdText + SpreadText);
    programs.copy = makeForTiles("", DepthText);
    programs.fade = makeForTiles("", RodText);
    programs.keep = makeForTiles("#define Keep\n", RodText);
    programs.uncover = makeForTiles("#define Uncover\n", RodText);
    if (!_opaque.GetName())
        _opaque = Program(OverViewText, "", WhiteText); // rods are so, whatever their opacity has told
    // `marks` and `samples` aren't named here: samplers start at unit 0, where Count binds the
    // marks.
    for (const Program* const program :
         {&programs.count, &programs.spread, &programs.fade, &programs.keep, &programs.uncover, &programs.copy})
        program->SetUnits({{"below", 1}, {"crowds", 2}, {"depths", 3}, {"widths", 4}});
    // The core profile draws nothing without a vertex array, even if shaders read no attributes.
    if (!_arrays)
        glGenVertexArrays(1, &_arrays);
}

CrowdedRods::Programs& CrowdedRods::Count(const Lines& lines)
{
    Programs& programs = _programs[lines.samples > 0];
    if (!programs.count.GetName())
        Make(programs, lines.samples);
    const int cell = CellSize * lines.pixel;
    // Rounded up: 1001 pixels in cells of 8 make 126, the last of which reaches beyond the
    // picture. CountText clamps its places to `last` for that.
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
            // The default filter wants mipmaps, and there are none. A linear one lets the loss
            // change smoothly from cell to cell.
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
            // Else filtering would mix in the loss from the opposite edge of the picture.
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
    // The texture shows either depth or stencil to a shader; the counts are in the stencil.
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_STENCIL_INDEX);
    glUseProgram(programs.count.GetName());
    glUniform1i(programs.count.GetPlace("pixel"), lines.pixel);
    glUniform1ui(programs.count.GetPlace("mark"), ~_markOfView);
    glUniform2i(programs.count.GetPlace("last"), lines.width - 1, lines.height - 1);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    // From the first texture into the second. If all cells around have a part of 0.6 and a cover
    // of 0.2, 0.3 / 0.6 of the colour stays and `lost` is 0.5. A cell whose part is no more than
    // Few skips the sum and loses nothing.
    BindFrame(GL_FRAMEBUFFER, _frames[1]);
    glUseProgram(programs.spread.GetName());
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glActiveTexture(GL_TEXTURE2);
    glBindTexture(GL_TEXTURE_2D, _crowds[1]);
    glActiveTexture(GL_TEXTURE0);
    return programs;
}

/// In which rods crowd.
void CrowdedRods::DrawTiles(const Program& program, const Lines& lines, GLuint below)
{
    // Has to round as TileText does for its columns: 126 cells make 32 tiles in a row.
    const auto countTiles = [](int cells) { return (cells + CellsInTile - 1) / CellsInTile; };
    const int cell = CellSize * lines.pixel;
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(GL_TEXTURE_2D, below);
    glActiveTexture(GL_TEXTURE0);
    DrawState state = CardState::Get();
    // Spans whole cells, 1008 pixels for a width of 1001, or the tiles would be squeezed and miss
    // their cells.
    state.view = {0, 0, _size[0] * cell, _size[1] * cell};
    CardState::Set(state);
    glUseProgram(program.GetName());
    glUniform1i(program.GetPlace("pixel"), lines.pixel);
    glDrawArrays(GL_TRIANGLES, 0, 6 * countTiles(_size[0]) * countTiles(_size[1]));
}

// Nothing is cleared: outside of the tiles drawn now older depths remain, so read the copy only
// within them.
void CrowdedRods::CopyDepths(const Program& program, const Lines& rods)
{
    const GLenum layout = rods.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    const std::array size = {rods.width, rods.height};
    if (!_depths) {
        glGenTextures(1, &_depths);
        glGenFramebuffers(1, &_depthFrame);
    }
    glActiveTexture(GL_TEXTURE3);
    glBindTexture(GL_TEXTURE_2D, _depths);
    BindFrame(GL_FRAMEBUFFER, _depthFrame);
    if (std::exchange(_depthSize, size) != size) {
        glTexImage2D(GL_TEXTURE_2D, 0, GL_R32F, size[0], size[1], 0, GL_RED, GL_FLOAT, nullptr);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _depths, 0);
    }
    // The mode changes for what is bound to the active unit: the marks, which Count has left at 0.
    glActiveTexture(GL_TEXTURE0);
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_DEPTH_COMPONENT);
    glUseProgram(program.GetName());
    // Tiles grow by a cell on each side and overlap, which changes nothing in a copy. Those that
    // fade keep a border of 0, as blending twice would take too much.
    glUniform1i(program.GetPlace("border"), 1);
    DrawTiles(program, rods, 0);
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_STENCIL_INDEX);
}

bool CrowdedRods::BeginRods(DrawState::Stencil& stencil)
{
    if (stencil.isTested && stencil.test != GL_ALWAYS)
        return false;
    // If the view's mark is 0x80, two rods turn a marked pixel from 0x80 into 0x82, and
    // ~_markOfView leaves the 2.
    _markOfView = stencil.isTested ? static_cast<GLuint>(stencil.mark) & stencil.written : 0;
    // The stencil changes only while its test is on.
    stencil = {.isTested = true,
               .written = ~_markOfView,
               .whereDepthFails = GL_INCR, // also those behind others
               .whereDrawn = GL_INCR};
    return true;
}

/// For glass behind them, see Picture::OpenRods.
void CrowdedRods::KeepRods(const Programs& programs, const Lines& rods, GLuint depths, GLuint frame)
{
    CopyDepths(programs.copy, rods);
    BindFrame(GL_FRAMEBUFFER, frame);
    DrawState state = CardState::Get();
    // The frame may already hold rods: the nearer ones win.
    state.WriteDepths(GL_LEQUAL);
    const DrawnIn drawnIn(state);
    glUseProgram(programs.keep.GetName());
    glUniform1ui(programs.keep.GetPlace("mark"), ~_markOfView);
    DrawTiles(programs.keep, rods, depths);
}

void CrowdedRods::EndRods(const Lines& rods, GLuint below, GLuint depths, GLuint frame, GLuint kept)
{
    constexpr std::uint8_t All = DrawState::AllChannels, Alpha = DrawState::AlphaAlone;
    const Programs& programs = Count(rods);
    const GLenum layout = rods.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    DrawState state = CardState::GetPlain();
    state.isKeptToPart = true;
    const DrawnIn drawnIn(state);
    // Comes before the passes below, which overwrite the colours, depths and counts that it reads.
    if (kept)
        KeepRods(programs, rods, depths, kept);
    // The marks are unbound before the frame is drawn into, as a texture can't be read and drawn
    // into at once.
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_DEPTH_COMPONENT);
    glBindTexture(layout, 0);
    BindFrame(GL_FRAMEBUFFER, frame);

    DrawState fading = state;
    // Compares only the bits that count, which are 0 in the reference: it passes where at least
    // one rod was drawn.
    fading.stencil = {
        .isTested = true, .test = GL_NOTEQUAL, .mark = static_cast<GLint>(_markOfView), .asked = ~_markOfView};
    fading.BlendOver();
    fading.channels = {All, 0, 0};
    CardState::Set(fading);
    DrawTiles(programs.fade, rods, below);

    DrawState uncovering = fading;
    uncovering.blending = {};
    // The face lies behind the rod, so a test for nearer depths would refuse it.
    uncovering.WriteDepths(GL_ALWAYS);
    uncovering.channels = {0, All, All};
    CardState::Set(uncovering);
    DrawTiles(programs.uncover, rods, depths);

    // Covers the whole picture, since rods outside of crowds also have their width as opacity. The
    // reference has no counting bits, so GL_REPLACE takes the counts away, which the passes before
    // still needed.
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
