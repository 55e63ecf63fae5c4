#include "opengl/targets/CrowdedEdges.h"

#include "opengl/batches/CallDrawer.h"
#include "opengl/gl/DrawState.h"
#include "opengl/gl/Fences.h"

#include <algorithm>
#include <string>
#include <utility>

namespace QRTInternal {

namespace {

constexpr int CellSize = 4; // pixels of a screen

const char* const WayText = R"(
#ifdef Samples
uniform sampler2DMS depths;
#else
uniform sampler2D depths;
#endif
uniform int pixel;                       // of a screen, in those of the picture
uniform vec2 hair;                       // as deep as a pixel is wide, where depths begin, and by how much less where they end

/// How far a pixel lies in the picture, in widths of pixels.
float GetWay(ivec2 at, int number)
{
    float depth = texelFetch(depths, at, number).r;
    return hair.y > 0 ? -log(1 - hair.y / hair.x * depth) / hair.y : depth / hair.x;
}
)";

/// Each cell tells which part of its pixels shows edges, and this times how far they lie, times the square of that, and times itself.
/// Coarser levels of the texture have the means of these.
const char* const CellText = R"(
#ifdef Samples
uniform usampler2DMS marks;
#else
uniform usampler2D marks;
const int Samples = 1;
#endif
uniform ivec2 last;                      // pixel
out vec4 cell;
void main()
{
    const int Count = CellSize * CellSize;
    ivec2 first = ivec2(gl_FragCoord.xy) * CellSize * pixel, edges[2];
    int count = 0;
    for (int i = 0; i < Count; ++i) {
        ivec2 at = min(first + pixel * ivec2(i % CellSize, i / CellSize), last);
        if ((texelFetch(marks, at, i % Samples).r & FadingEdge) != 0u) {
            edges[min(count++, 1)] = at;
        }
    }
    vec2 ways = vec2(0);                 // of the first and the last edge: they stand for all
    for (int i = 0; i < min(count, 2); ++i) // software renderers leave out what no pixel of a group asks for
        ways = vec2(ways.y, GetWay(edges[i], 0));
    ways.x = count > 1 ? ways.x : ways.y;
    float part = float(count) / float(Count);
    cell = vec4(1, (ways.x + ways.y) / 2, dot(ways, ways) / 2, part) * part;
}
)";

const char* const FadeText = R"(
uniform sampler2D cells;
uniform sampler2D below;                 // the picture without edges
#ifdef Samples
uniform int sampleNumber;
#else
const int sampleNumber = 0;
#endif
out vec4 result;

void main()
{
    const float Most = 0.3;              // of the light is lost, however many edges there are: crowds are an even grey
    ivec2 here = ivec2(gl_FragCoord.xy);
    vec2 place = gl_FragCoord.xy / (vec2(textureSize(cells, 0)) * float(CellSize * pixel));
    vec4 around = textureLod(cells, place, 2);
    // At its rim a crowd has half as many around, and is as dense where it has some. A thin part has fewer lines, which stay.
    const float Thin = 0.2;
    float crowd = mix(around.r, around.a / around.r, smoothstep(Thin, Most, around.r));
    // A deck that is seen flat is but a few pixels high, and its lines fill them. A thin part has fewer, also where two cross.
    float narrow = textureLod(cells, place, 1).r;
    crowd = max(crowd, narrow * smoothstep(4. / 7, 5. / 7, narrow));
    // What stands well before the others, by the measure in which these differ, is none of them.
    const float Alike = 6;               // pixels
    float mean = around.g / around.r, spread = sqrt(max(around.b / around.r - mean * mean, Alike * Alike));
    crowd *= 1 - smoothstep(1.5, 2, (mean - GetWay(here, sampleNumber)) / spread);
    if (crowd <= Most)
        discard;
    result = vec4(texelFetch(below, here, 0).rgb, 1 - Most / crowd);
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
    glDeleteFramebuffers(1, &_frame);
    glDeleteTextures(1, &_cells);
    _frame = _cells = 0;
    _size = {};
}

const CrowdedEdges::Programs& CrowdedEdges::Get(int samples)
{
    Programs& programs = _programs[samples > 0];
    if (programs.fade.GetName())
        return programs;
    const std::string start = "#version 330 core\n" +
                              (samples > 0 ? "#define Samples " + std::to_string(samples) + '\n' : std::string()) +
                              "#define FadingEdge " + std::to_string(CallDrawer::FadingEdge) + "u\n#define CellSize " +
                              std::to_string(CellSize) + '\n' + WayText;
    programs.count = Program(OverViewText, "", start + CellText);
    programs.fade = Program(OverViewText, "", start + FadeText);
    for (const Program* const program : {&programs.count, &programs.fade}) {
        glUseProgram(program->GetName());
        if (program->GetName()) {
            glUniform1i(program->GetPlace("marks"), 1);
            glUniform1i(program->GetPlace("below"), 1);
            glUniform1i(program->GetPlace("cells"), 2);
        }
    }
    if (!_arrays)
        glGenVertexArrays(1, &_arrays);
    return programs;
}

void CrowdedEdges::Count(const Program& program, const Lines& edges)
{
    const int cell = CellSize * edges.pixel;
    const std::array size = {(edges.width + cell - 1) / cell, (edges.height + cell - 1) / cell};
    const GLenum layout = edges.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    DrawState state;
    state.view = {0, 0, size[0], size[1]};
    const DrawnIn drawnIn(state);
    glActiveTexture(GL_TEXTURE2);
    if (!_cells) {
        glGenTextures(1, &_cells);
        glGenFramebuffers(1, &_frame);
    }
    glBindTexture(GL_TEXTURE_2D, _cells);
    BindFrame(GL_FRAMEBUFFER, _frame);
    if (std::exchange(_size, size) != size) {
        constexpr int Levels = 3;
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA32F, size[0], size[1], 0, GL_RGBA, GL_FLOAT, nullptr);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, Levels - 1);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _cells, 0);
    }
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(layout, edges.marks);
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_STENCIL_INDEX);
    glUseProgram(program.GetName());
    glUniform2i(program.GetPlace("last"), edges.width - 1, edges.height - 1);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_DEPTH_COMPONENT);
    glBindTexture(layout, 0);
    glActiveTexture(GL_TEXTURE2);
    glGenerateMipmap(GL_TEXTURE_2D);
}

void CrowdedEdges::Fade(const Lines& edges, GLuint below, const std::array<float, 2>& hair)
{
    constexpr GLint Marked = CallDrawer::FadingEdge;
    const Programs& programs = Get(edges.samples);
    const GLenum layout = edges.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    glBindVertexArray(_arrays);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(layout, edges.depths);
    for (const Program* const program : {&programs.count, &programs.fade}) {
        glUseProgram(program->GetName());
        glUniform1i(program->GetPlace("pixel"), edges.pixel);
        glUniform2fv(program->GetPlace("hair"), 1, hair.data());
    }
    Count(programs.count, edges);
    BindFrame(GL_FRAMEBUFFER, edges.frame);
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(GL_TEXTURE_2D, below);
    DrawState state = CardState::GetPlain();
    state.view = {0, 0, edges.width, edges.height};
    state.isKeptToPart = true; // the view may be a part of the picture
    state.stencil = {.isTested = true, .test = GL_EQUAL, .mark = Marked, .asked = Marked, .written = 0};
    state.BlendOver();
    const DrawnIn drawnIn(state);
    glUseProgram(programs.fade.GetName());
    for (int i = 0; i < std::max(edges.samples, 1); ++i) {
        state.samples = edges.samples > 0 ? 1u << i : ~0u;
        CardState::Set(state);
        glUniform1i(programs.fade.GetPlace("sampleNumber"), i);
        glDrawArrays(GL_TRIANGLES, 0, 3);
    }
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(layout, 0);
    glBindVertexArray(0);
}

} // namespace QRTInternal
