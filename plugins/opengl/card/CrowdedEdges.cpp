/*
 * Thins out lines that crowd together by blending the picture without them over the pixels where
 * they are too dense. Count first draws a small texture, one texel for each cell of screen pixels,
 * with the share of marked pixels around it. DrawTiles then covers the tiles in which that share
 * is high enough, and the shader it is given decides for each pixel how much of `below` comes
 * through. Edges need one call of Fade. Rods are drawn between BeginRods, which makes the stencil
 * count them, and EndRods, which uses the stencil settings and the mark of the view that BeginRods
 * has stored.
 */
#include "opengl/card/CrowdedEdges.h"

#include "opengl/card/CallDrawer.h"
#include "opengl/card/KeptState.h"

#include <string>
#include <utility>

namespace QRTInternal {

namespace {

// Make hands both to the shaders as #defines, so C++ and GLSL agree on the grid. With two picture
// pixels to a screen pixel, a cell is 16 picture pixels wide: a picture of 1000 has 63 cells in a
// row, and these lie in 16 tiles. FindCrowd reaches 8 screen pixels from the middle of a cell,
// which is the cell and half of the next one on each side. A larger CellSize without a larger
// Reach would leave pixels that no cell looks at.
constexpr int CellSize = 8, CellsInTile = 4; // pixels of a screen; in each row of it

// Shared by the counting pass and the fading of edges. The offsets of FindCrowd wrap round at 17:
// for i = 20, x is 3 and y is 3 * 3 = 9, which becomes -8. If the first 17 pixels show no mark,
// the loop ends there. With no patterns at all it returns 0, and max(patterns, 1) keeps the
// divisions valid. `covered` is a global that adds up and is then divided, so FindCrowd may run
// but once in each pixel. GetWhole raises a crowd of 0.4 with sides of 0.2 and 0.6 to 0.6, but
// leaves it at 0.4 if one side is empty.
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
float covered = 0;

float GetCover(ivec2 at, int number)     // the part of the pixel that rods have
{
    float root = texelFetch(widths, at, number).a;
    return min(root * root * float(texelFetch(marks, at, number).r & Mark), 1);
}
#endif

/// Which part of the pixels around shows edges. Each of up to eight patterns has one pixel in each row, column and diagonal: it counts
/// lines, however they run. They reach so far that the few lines of a thin part are no crowd.
/// `sides`: the part of those to the left, to the right, below and above.
float FindCrowd(ivec2 middle, ivec2 last, int patterns, out vec4 sides)
{
    sides = vec4(0);
    const int Reach = 8, Side = 2 * Reach + 1;
    int count = 0;
    for (int i = 0; i < patterns * Side && (i < Side || count > 0); ++i) { // most cells have none
        int x = i % Side, y = (2 + i / Side) * x % Side;
        ivec2 off = ivec2(x, y) - Side * ivec2(greaterThan(ivec2(x, y), ivec2(Reach)));
#ifdef Samples
        int number = i % Samples; // in one alone thin lines may have twice their width, or none
#else
        const int number = 0;
#endif
        ivec2 at = clamp(middle + pixel * off, ivec2(0), last);
        if (IsEdge(at, number)) {
            ++count;
#ifdef Rods
            covered += GetCover(at, number);
#endif
            sides += vec4(off.x < 0, off.x > 0, off.y < 0, off.y > 0);
        }
    }
#ifdef Rods
    covered /= float(max(patterns, 1) * Side);
#endif
    sides /= float(max(patterns, 1) * Reach);
    return float(count) / float(max(patterns, 1) * Side);
}

const float Most = 0.3;                  // of the light is lost, however many edges there are: crowds are an even grey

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

// Each fragment is one cell. Column 3 has gl_FragCoord.x = 3.5, so its middle is screen pixel 28,
// or 56 in a picture with two pixels to each of the screen. Red is the share of marked pixels,
// which TileText compares with its threshold. For rods, green is the share that they really cover
// and blue the crowd as GetWhole sees it, and GetShare in RodText reads all three. For edges,
// green and blue stay 0, because FadeText counts anew in each pixel.
const char* const CountText = R"(
uniform ivec2 last;                      // pixel
out vec3 crowd;                          // the part of the pixels that rods really have; and the whole crowd
void main()
{
    const int Patterns = 4;              // a cell stands for many pixels
    vec4 sides;
    crowd = vec3(FindCrowd(ivec2(gl_FragCoord.xy * CellSize) * pixel, last, Patterns, sides), 0, 0);
#ifdef Rods
    crowd.yz = vec2(covered, GetWhole(crowd.x, sides));
#endif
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

// Pixels without an edge ask FindCrowd for 0 patterns, get 0 and are discarded, so faces between
// the lines stay as they are. With several samples, gl_SampleMask confines the blending to the
// samples that an edge covers. The alpha leaves a constant part of the lines: for a whole crowd of
// 0.6 it is 1 - 0.3 / 0.6 = 0.5, and half of 0.6 is the 0.3 of Most again. GetWhole returns no
// less than `crowd`, which is above Most here, so the alpha is above 0.
const char* const FadeText = R"(
uniform sampler2D below;                 // the picture without edges
out vec4 result;
void main()
{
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
    result = vec4(texelFetch(below, here, 0).rgb, 1 - Most / GetWhole(crowd, sides));
}
)";

const char* const RodText = R"(
uniform sampler2D crowds, below;         // without rods: the picture, or its depths
uniform int pixel;
uniform vec3 offset;                     // see Painter::SetPolygonOffset, and the most
layout(location = 0) out vec4 result;
layout(location = 1) out vec4 later;     // as faces tell it: see NormalPackingText

/// What rods leave of themselves.
float GetShare()
{
    const float Most = 0.3;              // as of edges, though they cover less
    vec3 around = texture(crowds, gl_FragCoord.xy / (vec2(textureSize(crowds, 0)) * float(CellSize * pixel))).rgb;
    return min(max(Most / max(around.b, Most), around.g / max(around.r, Most)), 1);
}

void main()
{
    ivec2 here = ivec2(gl_FragCoord.xy);
    float share = GetShare();
#ifdef Uncover                           // what lets most through doesn't hide what comes later: edges, glass, shadows
    const float Clear = 0.6;
    if (share > Clear)
        discard;
    ivec2 end = textureSize(below, 0) - 1;
    float face = texelFetch(below, here, 0).r, rise = 0;
    for (int i = 0; i < 2; ++i) {        // a face goes on at one side at least
        ivec2 way = ivec2(1 - i, i);
        float before = texelFetch(below, max(here - way, ivec2(0)), 0).r, after = texelFetch(below, min(here + way, end), 0).r;
        rise = max(rise, min(abs(face - before), abs(after - face)));
    }
    gl_FragDepth = face;
    later = vec4(face < 1 ? min(offset.x * rise + offset.y, offset.z) : 0, 0, face, 1);
#else
    if (share >= 1)
        discard;
    result = vec4(texelFetch(below, here, 0).rgb, 1 - share);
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

// The context in which the names were made has to be current. If nothing was ever counted they are
// still 0, which OpenGL ignores when it deletes.
CrowdedEdges::~CrowdedEdges()
{
    glDeleteVertexArrays(1, &_arrays);
    glDeleteFramebuffers(1, &_frame);
    glDeleteTextures(1, &_crowds);
}

// Compiles the programs of one slot of _programs. The number of samples becomes a constant of
// their text, so they hold for the number with which they were made. Leaves the texture units of
// the samplers set in the programs, which remember them, so that later draws needn't set them
// again.
void CrowdedEdges::Make(Programs& programs, int samples, bool areRods)
{
    // #version has to be the first thing in a shader and #extension has to precede the code, so
    // each text below is put behind this start. Samples is defined just for textures with several
    // samples: its presence selects the multisample samplers, and its value is the divisor that
    // spreads the reads of FindCrowd over the samples.
    const std::string start =
        "#version 330 core\n" +
        (samples > 0 ? "#extension GL_ARB_sample_shading : enable\n#define Samples " + std::to_string(samples) + '\n'
                     : std::string()) +
        "#define FadingEdge " + std::to_string(CallDrawer::FadingEdge) + "u\n#define CellSize " +
        std::to_string(CellSize) + "\n#define CellsInTile " + std::to_string(CellsInTile) + '\n' +
        (areRods ? "#define Rods\n" : "");
    // Draws one triangle over the whole target, see glDrawArrays in Count. CrowdText comes before
    // CountText because GLSL needs functions declared before they are called.
    programs.count = Program(OverViewText, "", start + CrowdText + CountText);
    // RodText gets no CrowdText: it reads the finished counts rather than the marks, and declares
    // `pixel` and Most itself.
    programs.fade = Program(start + TileText, "", start + (areRods ? RodText : std::string(CrowdText) + FadeText));
    if (areRods)
        programs.uncover = Program(start + TileText, "", start + "#define Uncover\n" + RodText);
    // It depends neither on samples nor on the slot, so both slots of rods share one. OpaqueText
    // has a #version of its own, hence no `start`.
    if (areRods && !_opaque.GetName())
        _opaque = Program(OverViewText, "", OpaqueText);
    // glUniform acts on the program in use, so each one is made current before its samplers are
    // set. `marks` isn't set anywhere: samplers begin at unit 0, where Count binds that texture.
    glUseProgram(programs.count.GetName());
    glUniform1i(programs.count.GetPlace("widths"), 1);
    // Unit 1 serves `widths` while counting and `below` while drawing tiles; unit 2 keeps the
    // counts for both. Edges have no `uncover`, whose name is then 0, and setting uniforms without
    // a program would be an error.
    for (const Program* const program : {&programs.fade, &programs.uncover}) {
        glUseProgram(program->GetName());
        if (program->GetName()) {
            glUniform1i(program->GetPlace("below"), 1);
            glUniform1i(program->GetPlace("crowds"), 2);
        }
    }
    // All slots share these names, so just the first call of Make creates them. The texture gets
    // its storage in Count, once the size is known.
    if (!_arrays) {
        glGenVertexArrays(1, &_arrays);
        glGenFramebuffers(1, &_frame);
        glGenTextures(1, &_crowds);
    }
}

// Fills _crowds for these lines and returns the programs that go on with it. The callers build on
// what it leaves behind: _crowds on unit 2, `marks` on unit 0 with its stencil as the part that is
// read, unit 0 active, and _size as the grid that DrawTiles uses. They have to set the texture of
// the marks back to its depth and unbind it themselves.
CrowdedEdges::Programs& CrowdedEdges::Count(const Lines& lines, bool areRods)
{
    // The first index tells rods from edges, the second several samples from one. A slot without a
    // counting program hasn't been made yet.
    Programs& programs = _programs[areRods][lines.samples > 0];
    if (!programs.count.GetName())
        Make(programs, lines.samples, areRods);
    // In pixels of the picture, while CellSize is in those of the screen.
    const int cell = CellSize * lines.pixel;
    // Rounded up, so that a last, partial cell still covers the right and the upper border: 1000
    // pixels in cells of 16 give 63 cells, which reach to 1008.
    const std::array size = {(lines.width + cell - 1) / cell, (lines.height + cell - 1) / cell};
    const GLenum layout = lines.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    const KeptState state;
    glBindVertexArray(_arrays);
    glBindFramebuffer(GL_FRAMEBUFFER, _frame);
    glActiveTexture(GL_TEXTURE2);
    glBindTexture(GL_TEXTURE_2D, _crowds);
    // std::exchange stores the new size and returns the old one, so storage is made anew just when
    // the grid changes. _size begins as 0 by 0, which makes the first picture allocate it.
    if (std::exchange(_size, size) != size) {
        // Eight bits for each share are steps of 1/255, fine enough for thresholds such as 0.13
        // and 0.3. The contents are undefined until the draw below, which covers every cell.
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB8, size[0], size[1], 0, GL_RGB, GL_FLOAT, nullptr);
        // The default filter asks for mipmaps, which this texture doesn't have: it would be
        // incomplete, and reads of it would give no counts. Linear filtering also lets GetShare
        // change smoothly from cell to cell rather than in blocks.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        // The attachment belongs to _frame and the name of the texture stays the same, so it
        // needn't be repeated in each frame.
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _crowds, 0);
    }
    // For rods, GetCover reads the alpha of these colours as the root of the part of a pixel that
    // one rod covers: 0.5 with a count of 3 gives 0.25 * 3 = 0.75. The programs for edges don't
    // read them.
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(layout, lines.colours);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(layout, lines.marks);
    // A texture with depth and stencil gives its depth unless told otherwise, and the unsigned
    // sampler `marks` needs the stencil. This is a setting of the texture itself, not of the unit,
    // so it lasts until the caller sets it back.
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_STENCIL_INDEX);
    // One pixel of the target for each cell.
    glViewport(0, 0, size[0], size[1]);
    glUseProgram(programs.count.GetName());
    glUniform1i(programs.count.GetPlace("pixel"), lines.pixel);
    // Rods are counted in the bits of the stencil that the view doesn't use. Without this mask,
    // the mark of the view would make each of its pixels look like one with rods. Edges have a
    // constant Mark instead.
    if (areRods)
        glUniform1ui(programs.count.GetPlace("Mark"), ~_markOfView);
    // FindCrowd clamps its places to this pixel, so a cell at the border, or one whose middle lies
    // beyond it, reads the outermost pixels again rather than outside the texture.
    glUniform2i(programs.count.GetPlace("last"), lines.width - 1, lines.height - 1);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    // DrawTiles binds `below` to this unit as GL_TEXTURE_2D, which wouldn't displace a multisample
    // texture: each target of a unit has a binding of its own.
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(layout, 0);
    glActiveTexture(GL_TEXTURE0);
    return programs;
}

/// In which lines may crowd.
void CrowdedEdges::DrawTiles(const Program& program, const Lines& lines, GLuint below)
{
    // Has to round as `columns` in TileText does, since the shader finds the tile from gl_VertexID
    // alone. With 63 by 40 cells there are 16 by 10 tiles; vertex 500 belongs to tile 83, which is
    // column 3 of row 5, and is its corner 2.
    const auto countTiles = [](int cells) { return (cells + CellsInTile - 1) / CellsInTile; };
    const int cell = CellSize * lines.pixel;
    glActiveTexture(GL_TEXTURE1);
    // What `below` means depends on the program: the picture without the lines, or, for `uncover`,
    // its depths.
    glBindTexture(GL_TEXTURE_2D, below);
    glActiveTexture(GL_TEXTURE0);
    // As large as all cells together, which may be more than the picture: 63 cells of 16 pixels
    // are 1008 for a width of 1000. So the corners of tiles fall on whole cells, and gl_FragCoord
    // still counts pixels of the picture.
    glViewport(0, 0, _size[0] * cell, _size[1] * cell);
    glUseProgram(program.GetName());
    glUniform1i(program.GetPlace("pixel"), lines.pixel);
    // There are no vertex buffers: TileText makes two triangles for each tile from the number of
    // the vertex. It looks at the cells of the tile and at one more on each side, and puts all six
    // corners outside the clip volume if none of them is above 0.13. Such a tile costs no pixels.
    // The limit is below the 0.3 of the pixel shaders, as a cell is the mean of a wider area and
    // may miss a denser spot.
    glDrawArrays(GL_TRIANGLES, 0, 6 * countTiles(_size[0]) * countTiles(_size[1]));
}

// Needs the picture with its edges in `edges.frame` and the same without them in `below`. The
// marks stay readable throughout, since FadeText asks for them again in each pixel.
void CrowdedEdges::Fade(const Lines& edges, GLuint below)
{
    // Has to come first: it fills the counts from which DrawTiles chooses its tiles, and binds the
    // marks that FadeText reads.
    const Programs& programs = Count(edges, false);
    const GLenum layout = edges.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    {
        const KeptState state;
        glBindFramebuffer(GL_FRAMEBUFFER, edges.frame);
        glEnable(GL_SCISSOR_TEST); // the view may be a part of the picture
        // The alpha of FadeText is the weight of `below`. The blend function isn't set here, so
        // the one in force has to weigh by the alpha of the source.
        glEnable(GL_BLEND);
        DrawTiles(programs.fade, edges, below);
    }
    // Undoes what Count has set, before the texture is unbound: whoever samples it next gets
    // depths again. Both lines act on unit 0, which DrawTiles has left active.
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_DEPTH_COMPONENT);
    glBindTexture(layout, 0);
    glBindVertexArray(0);
}

// Makes the stencil count the rods that are drawn from now on, until EndRods. Returns false, with
// the state of OpenGL unchanged, if the stencil already decides which pixels are drawn: counting
// needs a test that lets everything pass. EndRods may follow only if this returned true, since it
// restores what is stored here.
bool CrowdedEdges::BeginRods()
{
    // The order gives the indices into _stencil that are used below and in EndRods: 0 is the
    // function, 1 the reference, 2 its mask, 3 to 5 the operations, and 6 the mask for writing.
    constexpr GLenum Known[] = {GL_STENCIL_FUNC,
                                GL_STENCIL_REF,
                                GL_STENCIL_VALUE_MASK,
                                GL_STENCIL_FAIL,
                                GL_STENCIL_PASS_DEPTH_FAIL,
                                GL_STENCIL_PASS_DEPTH_PASS,
                                GL_STENCIL_WRITEMASK};
    for (std::size_t i = 0; i < std::size(Known); ++i)
        glGetIntegerv(Known[i], &_stencil[i]);
    _isStencilUsed = glIsEnabled(GL_STENCIL_TEST);
    if (_isStencilUsed && _stencil[0] != GL_ALWAYS)
        return false;
    // The bits that the view itself writes. If its reference and its write mask are both 0x80, the
    // mark is 0x80 and rods are counted in the lower seven bits. Without a stencil test all bits
    // are free.
    _markOfView = _isStencilUsed ? static_cast<GLuint>(_stencil[1] & _stencil[6]) : 0;
    glEnable(GL_STENCIL_TEST);
    // Keeps the increments away from the mark of the view. EndRods relies on this mask too when it
    // clears the counts.
    glStencilMask(~_markOfView);
    glStencilFunc(GL_ALWAYS, 0, ~0u);
    // GL_INCR stops at the largest value rather than going back to 0, so without a mark of the
    // view a pixel with very many rods doesn't come to look like one with none.
    glStencilOp(GL_KEEP, GL_INCR, GL_INCR); // also those behind others
    return true;
}

// Ends what BeginRods began, in four steps: count the crowds, blend `below` over the colours of
// crowded rods, give the densest of them the depth and step of the face behind, and at last make
// the alpha of all rods 1 and clear their counts. The order matters: Count needs that alpha as the
// rods have left it, and all steps need the counts in the stencil. `frame` has two colour
// attachments, the picture and what the shaders call `later`.
void CrowdedEdges::EndRods(const Lines& rods, GLuint below, GLuint depths, const std::array<float, 3>& offset,
                           GLuint frame)
{
    // From here on nothing adds to the counts any more.
    glDisable(GL_STENCIL_TEST);
    const Programs& programs = Count(rods, true);
    const GLenum layout = rods.samples > 0 ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    // Unlike in Fade, the marks can be released before the tiles are drawn: RodText reads the
    // texture of counts alone, and the stencil test finds the pixels that have rods.
    glTexParameteri(layout, GL_DEPTH_STENCIL_TEXTURE_MODE, GL_DEPTH_COMPONENT);
    glBindTexture(layout, 0);
    GLint test;
    // Changed below for the depths of faces, and set back by hand at the end.
    glGetIntegerv(GL_DEPTH_FUNC, &test);
    {
        const KeptState state;
        glBindFramebuffer(GL_FRAMEBUFFER, frame);
        glEnable(GL_SCISSOR_TEST);
        glEnable(GL_STENCIL_TEST);
        // Passes where the count isn't 0: the mask takes the mark out of both sides. With a mark
        // of 0x80, a stencil of 0x83 compares 0 with 3 and passes, while 0x80 compares 0 with 0
        // and fails. The reference is still the mark because GL_REPLACE writes it further down.
        glStencilFunc(GL_NOTEQUAL, static_cast<GLint>(_markOfView), ~_markOfView);
        glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
        glEnablei(GL_BLEND, 0);
        // This variant gives `later` no value, so whatever arrived there would be undefined.
        glColorMaski(1, GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        DrawTiles(programs.fade, rods, below);

        // Depths and steps aren't colours: `later` has to arrive as it is written, not mixed with
        // what was there.
        glDisable(GL_BLEND);
        glEnable(GL_DEPTH_TEST); // or no depth is written
        // The face lies behind the rods that are in the depth buffer now, so an ordinary test
        // would reject just the depth that has to replace theirs.
        glDepthFunc(GL_ALWAYS);
        // The reverse of the pass before: Uncover writes `later` and the depth, but no `result`,
        // and the colours are finished.
        glColorMaski(0, GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        glColorMaski(1, GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glUseProgram(programs.uncover.GetName());
        // Set before DrawTiles, which selects the same program again; its uniforms stay. They are
        // the factor for the slope, the constant part and the upper limit of the step.
        glUniform3fv(programs.uncover.GetPlace("offset"), 1, offset.data());
        DrawTiles(programs.uncover, rods, depths);

        // DrawTiles has left a viewport of whole cells, which may be larger than the picture. This
        // last triangle covers every pixel, as rods outside crowds have to become opaque too.
        glViewport(0, 0, rods.width, rods.height);
        glDisable(GL_DEPTH_TEST);
        // With the depth test off, a pixel counts as having passed it, so the third operation
        // applies. It writes the reference, the mark of the view, through a write mask that leaves
        // that mark out: the bits of the count become 0, and 0x83 becomes 0x80 again.
        glStencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
        // Alpha alone: it held what GetCover needed, and the colours have to stay as they were
        // blended.
        glColorMaski(0, GL_FALSE, GL_FALSE, GL_FALSE, GL_TRUE);
        glColorMaski(1, GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        glUseProgram(_opaque.GetName());
        glDrawArrays(GL_TRIANGLES, 0, 3);
        glBindVertexArray(0);
    }
    // Restores what was in force before the rods. The write mask has to wait until here, since the
    // clearing of the counts depends on the one from BeginRods.
    glDepthFunc(static_cast<GLenum>(test));
    glStencilFunc(static_cast<GLenum>(_stencil[0]), _stencil[1], static_cast<GLuint>(_stencil[2]));
    glStencilOp(static_cast<GLenum>(_stencil[3]), static_cast<GLenum>(_stencil[4]), static_cast<GLenum>(_stencil[5]));
    glStencilMask(static_cast<GLuint>(_stencil[6]));
    // EndRods turned the test off at its start, so it is turned on again just for a view that had
    // it.
    if (_isStencilUsed)
        glEnable(GL_STENCIL_TEST);
}

} // namespace QRTInternal
