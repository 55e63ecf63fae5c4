/*
 * Finds the places where marked edges fill much of the picture, and blends the picture without
 * edges over them there. Fade is the entry: it gives uniforms to three programs, lets FindCrowds
 * shrink the picture into _cells and judge these into _crowds, and then covers the crowded tiles
 * sample by sample. It goes on with what FindCrowds leaves behind: the crowds bound to unit 2, and
 * unit 1 active. Programs are made at the first call; the two textures last until the size in
 * cells changes or GiveBack is called.
 */
#include "opengl/targets/CrowdedEdges.h"

#include "opengl/batches/CallDrawer.h"
#include "opengl/gl/DrawState.h"
#include "opengl/gl/Fences.h"

#include <algorithm>
#include <string>
#include <utility>

namespace QRTInternal {

namespace {

// A texel of level 3 stands for 8 by 8 cells, so a tile has 32 by 32 pixels of a screen. Get
// writes both numbers into the shaders, too.
constexpr int CellSize = 4, LevelOfTiles = 3; // pixels of a screen; each has twice the cells of the one before

// GetWay and GetDepth undo each other: with hair = (0.002, 0.001) a depth of 1 lies -log(0.5) /
// 0.001 = 693 widths away, and GetDepth(693) is 1 again. With hair.y = 0 depths grow evenly, and
// 0.5 lies 250 widths away. Means and spreads are taken of ways, since equal steps of depth aren't
// equally long where hair.y is above 0.
const char* const WayText = R"(
#ifdef Samples
uniform sampler2DMS depths;
#define Fetch(picture, at, number) texelFetch(picture, at, number)
#else                                    // software renderers look for the level of each pixel where they fetch it by its number
uniform sampler2D depths;
#define Fetch(picture, at, number) textureLod(picture, (vec2(at) + 0.5) / vec2(textureSize(picture, 0)), 0.0)
#endif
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

/// Each cell tells which part of its pixels shows edges, and this times how far they lie, and times the square of that.
const char* const CellText = R"(
#ifdef Samples
uniform usampler2DMS marks;
#else
uniform usampler2D marks;
const int Samples = 1;
#endif
uniform ivec2 last;                      // pixel
out vec3 cell;
void main()
{
    const int Count = CellSize * CellSize;
    ivec2 first = ivec2(gl_FragCoord.xy) * CellSize * pixel, edges[2];
    int count = 0;
    for (int i = 0; i < Count; ++i) {
        ivec2 at = min(first + pixel * ivec2(i % CellSize, i / CellSize), last);
        if ((Fetch(marks, at, i % Samples).r & FadingEdge) != 0u)
            edges[min(count++, 1)] = at;
    }
    vec2 ways = vec2(0);                 // of the first and the last edge: they stand for all
    for (int i = 0; i < min(count, 2); ++i) // software renderers leave out what no pixel of a group asks for
        ways = vec2(ways.y, GetWay(Fetch(depths, edges[i], 0).r));
    ways.x = count > 1 ? ways.x : ways.y;
    cell = vec3(1, (ways.x + ways.y) / 2, dot(ways, ways) / 2) * float(count) / float(Count);
}
)";

/// What edges lose there: how much more of the light than Most they would take, up to which depth a line stands alone before them, and
/// from where on it is one of them.
const char* const JudgeText = R"(
uniform sampler2D cells;
out vec3 crowd;
void main()
{
    vec2 count = vec2(textureSize(cells, 0));
    vec3 sum = vec3(0);
    float squares = 0;
    for (int i = 0; i < 16; ++i) {       // the mean of four cells each: they overlap, so that it matters little where one begins
        vec3 there = textureLod(cells, (gl_FragCoord.xy + vec2(i % 4, i / 4) - 1.5) / count, 0).rgb;
        sum += there;
        squares += there.r * there.r;
    }
    // The more edges are in a place, the more it counts: so a crowd is as dense at its rim.
    float all = max(sum.r, 1e-3), part = squares / all;
    // What stands well before the others, by the measure in which these differ, is none of them.
    const float Alike = 6;               // pixels
    float mean = sum.g / all, spread = sqrt(max(sum.b / all - mean * mean, Alike * Alike));
    const float Dense = 0.5;             // lines with some pixels between them stay
    crowd = vec3((part - Most) * smoothstep(Most, Dense, part), GetDepth(mean - 2.5 * spread), GetDepth(mean - 1.5 * spread));
}
)";

/// Covers the tiles of the picture in which edges crowd: most have none.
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

// What an edge loses leaves just Most of the light lost: edges in 0.6 of the pixels have crowd.r =
// 0.3, lose 0.3 / (0.3 + 0.3) = 0.5, and 0.6 * 0.5 = 0.3 remains. Edges before crowd.g lose
// nothing, as smoothstep is 0 there.
const char* const FadeText = R"(
uniform sampler2D crowds;
uniform sampler2D below;                 // the picture without edges
#ifdef Samples
uniform int sampleNumber;
#else
const int sampleNumber = 0;
#endif
out vec4 result;
void main()
{
    ivec2 here = ivec2(gl_FragCoord.xy);
    vec3 crowd = textureLod(crowds, gl_FragCoord.xy / (vec2(textureSize(crowds, 0)) * float(CellSize * pixel)), 0).rgb;
    float more = crowd.r * smoothstep(crowd.g, crowd.b, texelFetch(depths, here, sampleNumber).r);
    result = vec4(texelFetch(below, here, 0).rgb, more / (more + Most));
}
)";

} // namespace

CrowdedEdges::~CrowdedEdges()
{
    GiveBack();
    glDeleteVertexArrays(1, &_arrays);
}

// Can be called repeatedly: OpenGL ignores names of 0, and cleared cells make Bind create new
// ones.
void CrowdedEdges::GiveBack()
{
    for (Cells* const cells : {&_cells, &_crowds}) {
        glDeleteFramebuffers(1, &cells->frame);
        glDeleteTextures(1, &cells->texture);
        *cells = {};
    }
    _size = {};
}

const CrowdedEdges::Programs& CrowdedEdges::Get(int samples)
{
    Programs& programs = _programs[samples > 0];
    // The last one to be made, so its name tells of all three.
    if (programs.fade.GetName())
        return programs;
    // The version has to come first, and definitions before the texts that use them. FadingEdge
    // gets a u because marks are unsigned, and GLSL doesn't mix them with signed numbers in &.
    const std::string start = "#version 330 core\n" +
                              (samples > 0 ? "#define Samples " + std::to_string(samples) + '\n' : std::string()) +
                              "#define FadingEdge " + std::to_string(CallDrawer::FadingEdge) + "u\n#define CellSize " +
                              std::to_string(CellSize) + '\n' + WayText;
    programs.count = Program(OverViewText, "", start + CellText);
    programs.judge = Program(OverViewText, "", start + JudgeText);
    programs.fade = Program("#version 330 core\n#define LevelOfTiles " + std::to_string(LevelOfTiles) + '\n' + TileText,
                            "", start + FadeText);
    // No program reads both samplers of a pair that shares a unit. `depths` isn't listed: samplers
    // start with unit 0, where Fade binds it.
    for (const Program* const program : {&programs.count, &programs.judge, &programs.fade})
        program->SetUnits({{"marks", 1}, {"below", 1}, {"cells", 2}, {"crowds", 2}});
    if (!_arrays)
        glGenVertexArrays(1, &_arrays);
    return programs;
}

/// What follows is drawn into it.
void CrowdedEdges::Bind(Cells& cells) const
{
    if (cells.texture)
        return BindFrame(GL_FRAMEBUFFER, cells.frame);
    glGenTextures(1, &cells.texture);
    glGenFramebuffers(1, &cells.frame);
    BindFrame(GL_FRAMEBUFFER, cells.frame);
    glBindTexture(GL_TEXTURE_2D, cells.texture);
    // Half floats end at 65504, but an edge 1000 widths away already puts a million into the
    // squares.
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA32F, _size[0], _size[1], 0, GL_RGBA, GL_FLOAT, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, LevelOfTiles);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
    // JudgeText reaches two cells beyond the rim; a repeated texture would bring in edges from the
    // other side.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, cells.texture, 0);
}

/// The second texture stays bound to the card's third unit.
void CrowdedEdges::FindCrowds(const Programs& programs, const Lines& edges)
{
    const int cell = CellSize * edges.pixel;
    // Rounded up: 1001 pixels with cells of 4 give 251. The last cell hangs over, and CellText
    // moves its pixels back to `last`.
    const std::array size = {(edges.width + cell - 1) / cell, (edges.height + cell - 1) / cell};
    if (size != _size)
        GiveBack();
    _size = size;
    const GLenum layout = edges.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    DrawState state;
    state.view = {0, 0, size[0], size[1]};
    const DrawnIn drawnIn(state);
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(layout, edges.marks);
    // A texture gives either its depths or its stencil, and CellText reads both: so `depths` and
    // `marks` have to be two textures.
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_STENCIL_INDEX);
    glActiveTexture(GL_TEXTURE2);
    // The first pass has _cells bound while it draws into them, but CellText doesn't read them.
    // Mipmaps follow the draw, as they are made of its result.
    const auto fill = [this](Cells& cells, const Program& program) { // the second one reads the first ones
        Bind(cells);
        glBindTexture(GL_TEXTURE_2D, _cells.texture);
        glUseProgram(program.GetName());
        glDrawArrays(GL_TRIANGLES, 0, 3);
        glBindTexture(GL_TEXTURE_2D, cells.texture);
        glGenerateMipmap(GL_TEXTURE_2D);
    };
    fill(_cells, programs.count);
    // JudgeText reads at corners between cells, where linear filtering gives the mean of four: for
    // cell 10 at 9, 10, 11 and 12, which takes in cells 8 to 12.
    fill(_crowds, programs.judge);
    glActiveTexture(GL_TEXTURE1);
    // The mode belongs to the texture and not to the unit, so it would stay for whoever reads its
    // depths next.
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_DEPTH_COMPONENT);
    glBindTexture(layout, 0);
}

void CrowdedEdges::Fade(const Lines& edges, GLuint below, const std::array<float, 2>& hair)
{
    constexpr GLint Marked = CallDrawer::FadingEdge;
    const Programs& programs = Get(edges.samples);
    const GLenum layout = edges.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    glBindVertexArray(_arrays);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(layout, edges.depths);
    for (const Program* const program : {&programs.count, &programs.judge, &programs.fade}) {
        glUseProgram(program->GetName());
        glUniform1i(program->GetPlace("pixel"), edges.pixel);
        glUniform2fv(program->GetPlace("hair"), 1, hair.data());
        glUniform2i(program->GetPlace("last"), edges.width - 1, edges.height - 1);
    }
    const float cell = static_cast<float>(CellSize * edges.pixel);
    // Not rounded, unlike _size: 1001 pixels are 250.25 cells. TileText ends the last tiles there,
    // at the rim of the picture.
    glUniform2f(programs.fade.GetPlace("size"), static_cast<float>(edges.width) / cell,
                static_cast<float>(edges.height) / cell);
    FindCrowds(programs, edges);

    BindFrame(GL_FRAMEBUFFER, edges.frame);
    // FindCrowds has left unit 1 active, which is the one of `below`.
    glBindTexture(GL_TEXTURE_2D, below);
    DrawState state = CardState::GetPlain();
    state.view = {0, 0, edges.width, edges.height};
    state.isKeptToPart = true; // the view may be a part of the picture
    // Samples without the edge's bit stay untouched, and the marks outlast the draw as no bit is
    // written.
    state.stencil = {.isTested = true, .test = GL_EQUAL, .mark = Marked, .asked = Marked, .written = 0};
    state.BlendOver();
    const DrawnIn drawnIn(state);
    glUseProgram(programs.fade.GetName());
    // Has to agree with textureSize in TileText: levels are halved and rounded down, so 251 cells
    // make 31 tiles in a row, and the last one is stretched to the rim. Each has two triangles;
    // those with no crowd in or beside them are moved out of the view.
    const int tiles = std::max(_size[0] >> LevelOfTiles, 1) * std::max(_size[1] >> LevelOfTiles, 1);
    // Samples of a pixel differ in depth and mark, so each is faded by itself: for 4 samples the
    // masks are 1, 2, 4 and 8.
    for (int i = 0; i < std::max(edges.samples, 1); ++i) {
        state.samples = edges.samples > 0 ? 1u << i : ~0u;
        CardState::Set(state);
        glUniform1i(programs.fade.GetPlace("sampleNumber"), i);
        glDrawArrays(GL_TRIANGLES, 0, 6 * tiles);
    }
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(layout, 0);
    glBindVertexArray(0);
}

} // namespace QRTInternal
