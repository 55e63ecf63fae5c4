#include "opengl/card/CrowdedEdges.h"

#include "opengl/card/CallDrawer.h"

#include <string>
#include <utility>

namespace QRTInternal {

namespace {

constexpr int CellSize = 8, CellsInTile = 4; // pixels of a screen; in each row of it

const char* const CrowdText = R"(
#ifdef Samples
uniform usampler2DMS marks;
#else
uniform usampler2D marks;
#endif
uniform int pixel;                       // of a screen, in those of the picture

bool IsEdge(ivec2 at, int number)
{
    return (texelFetch(marks, at, number).r & FadingEdge) != 0u;
}

/// Which part of the pixels around shows edges. Each of up to eight patterns has one pixel in each row, column and diagonal: it counts
/// lines, however they run. They reach so far that the few lines of a thin part are no crowd.
/// `sides`: the part of those to the left, to the right, below and above.
float FindCrowd(ivec2 middle, ivec2 last, int patterns, out vec4 sides)
{
    sides = vec4(0);
    const int Reach = 8, Side = 2 * Reach + 1;
    int count = 0;
    for (int i = 0; i < patterns * Side; ++i) {
        int x = i % Side, y = (2 + i / Side) * x % Side;
        ivec2 off = ivec2(x, y) - Side * ivec2(greaterThan(ivec2(x, y), ivec2(Reach)));
#ifdef Samples
        int number = i % Samples; // in one alone thin lines may have twice their width, or none
#else
        const int number = 0;
#endif
        if (IsEdge(clamp(middle + pixel * off, ivec2(0), last), number)) {
            ++count;
            sides += vec4(off.x < 0, off.x > 0, off.y < 0, off.y > 0);
        }
    }
    sides /= float(max(patterns, 1) * Reach);
    return float(count) / float(max(patterns, 1) * Side);
}
)";

const char* const CountText = R"(
uniform ivec2 last;                      // pixel
out float crowd;
void main()
{
    const int Patterns = 4;              // a cell stands for many pixels
    vec4 sides;
    crowd = FindCrowd(ivec2(gl_FragCoord.xy * CellSize) * pixel, last, Patterns, sides);
}
)";

/// Covers the tiles of the picture in which edges may crowd: most have none.
const char* const TileText = R"(
uniform sampler2D crowds;
uniform int pixel;
void main()
{
    const float Least = 0.13;            // beside a crowd
    const ivec2 Corners[6] = ivec2[6](ivec2(0, 0), ivec2(1, 0), ivec2(0, 1), ivec2(0, 1), ivec2(1, 0), ivec2(1, 1));
    ivec2 cells = textureSize(crowds, 0);
    int columns = (cells.x + CellsInTile - 1) / CellsInTile, tile = gl_VertexID / 6;
    ivec2 at = ivec2(tile % columns, tile / columns);
    float most = 0;
    for (int i = 0; i < (CellsInTile + 2) * (CellsInTile + 2); ++i) {
        ivec2 cell = at * CellsInTile + ivec2(i % (CellsInTile + 2), i / (CellsInTile + 2)) - 1;
        most = max(most, texelFetch(crowds, clamp(cell, ivec2(0), cells - 1), 0).r);
    }
    vec2 place = vec2((at + Corners[gl_VertexID % 6]) * CellsInTile) / vec2(cells);
    gl_Position = most > Least ? vec4(place * 2 - 1, 0, 1) : vec4(2, 2, 2, 1);
}
)";

const char* const FadeText = R"(
uniform sampler2D below;                 // the picture without edges
out vec4 result;
void main()
{
    const float Most = 0.3;              // of the light is lost, however many edges there are: crowds are an even grey
    ivec2 here = ivec2(gl_FragCoord.xy);
    bool isEdge = IsEdge(here, 0);
#ifdef Samples
    int edges = int(isEdge);
    for (int i = 1; i < Samples; ++i)
        edges |= int(IsEdge(here, i)) << i;
    gl_SampleMask[0] = edges;
    isEdge = edges != 0;
#endif
    const int Patterns = 2;
    vec4 sides;
    float crowd = FindCrowd(here, textureSize(below, 0) - 1, isEdge ? Patterns : 0, sides); // software renderers leave out what no pixel asks for
    if (crowd <= Most)
        discard;
    // Near its rim, and beside what lies before it, a crowd is as dense as on the side where it goes on. An outline has no edges on the other.
    const float OfOutline = 0.02, OfCrowd = 0.2; // on the side with fewer edges
    vec2 denser = max(sides.xz, sides.yw), inside = smoothstep(OfOutline, OfCrowd, min(sides.xz, sides.yw));
    float whole = max(crowd, max(denser.x * inside.x, denser.y * inside.y));
    const float Dense = 0.4;             // the few lines of a thin part are less, and stay
    crowd = mix(crowd, whole, smoothstep(Most, Dense, crowd));
    result = vec4(texelFetch(below, here, 0).rgb, 1 - Most / crowd);
}
)";

} // namespace

CrowdedEdges::~CrowdedEdges()
{
    glDeleteVertexArrays(1, &_arrays);
    glDeleteFramebuffers(1, &_frame);
    glDeleteTextures(1, &_crowds);
}

void CrowdedEdges::Make(Programs& programs, int samples)
{
    const std::string start =
        "#version 330 core\n" +
        (samples > 0 ? "#extension GL_ARB_sample_shading : enable\n#define Samples " + std::to_string(samples) + '\n'
                     : std::string()) +
        "#define FadingEdge " + std::to_string(CallDrawer::FadingEdge) + "u\n#define CellSize " +
        std::to_string(CellSize) + "\n#define CellsInTile " + std::to_string(CellsInTile) + '\n';
    programs.count = Program(OverViewText, "", start + CrowdText + CountText);
    programs.fade = Program(start + TileText, "", start + CrowdText + FadeText);
    glUseProgram(programs.fade.GetName());
    glUniform1i(programs.fade.GetPlace("below"), 1);
    glUniform1i(programs.fade.GetPlace("crowds"), 2);
    programs.last = programs.count.GetPlace("last");
    programs.pixelOfCount = programs.count.GetPlace("pixel");
    programs.pixelOfFade = programs.fade.GetPlace("pixel");
    if (!_arrays) {
        glGenVertexArrays(1, &_arrays);
        glGenFramebuffers(1, &_frame);
        glGenTextures(1, &_crowds);
    }
}

void CrowdedEdges::Fade(GLuint marks, GLuint below, int width, int height, int samples, int pixel, GLuint frame)
{
    Programs& programs = _programs[samples > 0];
    if (!programs.count.GetName())
        Make(programs, samples);
    const int cell = CellSize * pixel;
    const std::array size = {(width + cell - 1) / cell, (height + cell - 1) / cell};
    GLint viewport[4];
    glGetIntegerv(GL_VIEWPORT, viewport);
    const GLenum layout = samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    glBindVertexArray(_arrays);
    glBindFramebuffer(GL_FRAMEBUFFER, _frame);
    glActiveTexture(GL_TEXTURE2);
    glBindTexture(GL_TEXTURE_2D, _crowds);
    if (std::exchange(_size, size) != size) {
        glTexImage2D(GL_TEXTURE_2D, 0, GL_R8, size[0], size[1], 0, GL_RED, GL_FLOAT, nullptr);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _crowds, 0);
    }
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(GL_TEXTURE_2D, below);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(layout, marks);
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_STENCIL_INDEX);

    glDisable(GL_SCISSOR_TEST);
    glViewport(0, 0, size[0], size[1]);
    glUseProgram(programs.count.GetName());
    glUniform1i(programs.pixelOfCount, pixel);
    glUniform2i(programs.last, width - 1, height - 1);
    glDrawArrays(GL_TRIANGLES, 0, 3);

    glBindFramebuffer(GL_FRAMEBUFFER, frame);
    glEnable(GL_SCISSOR_TEST);                      // the view may be a part of the picture
    const GLboolean blends = glIsEnabled(GL_BLEND); // where all elements are in depth
    glEnable(GL_BLEND);
    glViewport(0, 0, size[0] * cell, size[1] * cell);
    glUseProgram(programs.fade.GetName());
    glUniform1i(programs.pixelOfFade, pixel);
    const auto countTiles = [](int cells) { return (cells + CellsInTile - 1) / CellsInTile; };
    glDrawArrays(GL_TRIANGLES, 0, 6 * countTiles(size[0]) * countTiles(size[1]));
    if (!blends)
        glDisable(GL_BLEND);
    glViewport(viewport[0], viewport[1], viewport[2], viewport[3]);

    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_DEPTH_COMPONENT);
    glBindTexture(layout, 0);
    glBindVertexArray(0);
}

} // namespace QRTInternal
