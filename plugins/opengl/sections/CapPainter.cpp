/*
 * Finds pixel by pixel where cuts open solids, and draws caps and their outlines there. Begin
 * readies the layers for a sample and a cap, Expect opens them around each solid, and GetSteps
 * tells into which targets and with which programs solids are drawn, within the Drawing that Draw
 * returns. Once they are counted, FindCrowd gives further steps until there is none, and the
 * colours come after it. Close then draws the caps into the bound frame and edge lines into their
 * layer, which DrawOutlines shows later. The place, the crowd and the fold mark last from one
 * Begin to the next.
 */
#include "opengl/sections/CapPainter.h"
#include "opengl/shaders/Glsl.h"

#include "opengl/gl/Count.h"

#include <cmath>

namespace QRTInternal {

namespace {

// The list of textures in Use follows this order, and samplers are given these numbers, so all
// have to change together.
enum Unit { Sums, Tops, NearestBacks, LineColours, LineDepths, UnitCount }; // of textures

/// Only this part of what the view shows is drawn into.
DrawState GetStateOfPart(const PixelRectangle& part)
{
    DrawState state = CardState::Get();
    // A part that is already set still bounds the new one, so that nothing is drawn outside it.
    state.part = state.isKeptToPart ? part & state.part : part;
    state.isKeptToPart = true;
    return state;
}

} // namespace

CapPainter::~CapPainter()
{
    // If nothing was ever drawn this is 0, which OpenGL ignores.
    glDeleteVertexArrays(1, &_arrays);
}

/// Of a page that is drawn in tiles, the view is larger than the picture.
void CapPainter::Resize()
{
    const PixelRectangle part = CardState::Get().part;
    // Layers start at the origin, so that a pixel has the same place in them as in the picture: a
    // part at x = 100 that is 800 wide needs a width of 900.
    _layers.Resize(part.x + part.width, part.y + part.height);
}

int CapPainter::CountLayers(std::uint32_t viewKind, const Faces& faces)
{
    Resize();
    int count = 0;
    // Goes on until a layer stays empty: where three planes lie behind one another, layers 0 to 2
    // show something and layer 3 does not, which gives 3 after four drawings.
    while (DrawLayer(viewKind, faces, count, true))
        ++count;
    return count;
}

/// Which plane is the next one towards the eye, pixel by pixel. False: nobody asks, or there is none.
bool CapPainter::DrawLayer(std::uint32_t viewKind, const Faces& faces, int layer, bool isAsked)
{
    constexpr int Rounding = 2;
    const PixelRectangle part = faces.place.Widen(Rounding) & _layers.GetWhole();
    _layer = layer;
    // The layer drawn last becomes the one behind, which the shader reads to find the next. Layers
    // therefore have to be drawn in order, starting from 0, where nothing is behind.
    _layers.TurnPlanes();
    _layers.Forget(CapLayers::Planes);
    _layers.Open(CapLayers::Planes, part);
    bool isThere = false;
    {
        const CapLayers::Drawing drawing(_layers, CapLayers::Planes, part);
        const Program& program = Use(viewKind, Glsl::CapCorners, Glsl::CapPlanes);
        // Has to come after Use, which binds textures of its own and leaves unit 0 active.
        glActiveTexture(GL_TEXTURE0 + EdgeTextureUnit);
        glBindTexture(GL_TEXTURE_2D, layer > 0 ? _layers.GetColours(CapLayers::PlanesBehind) : 0);
        glUniform1i(program.GetPlace("isFarthest"), layer == 0);
        const auto draw = [&] { DrawPoints(GL_TRIANGLES, faces.corners); };
        if (isAsked)
            isThere = Count(GL_ANY_SAMPLES_PASSED, draw) > 0;
        else
            draw();
    }
    // Relies on EdgeTextureUnit still being active. The texture is bound only after the Drawing
    // has ended, since it was drawn into until then.
    glBindTexture(GL_TEXTURE_2D, _layers.GetColours(CapLayers::Planes));
    return isThere;
}

void CapPainter::Begin(std::uint32_t viewKind, const View& view, int sample, const Former& former, const Faces& faces)
{
    Resize();
    // Has to be found before the sample is overwritten. If layer 2 of this sample was drawn last
    // and layer 3 is wanted, one drawing is enough; otherwise layers 0 to 3 are all drawn again.
    const bool isNext = faces.layer == _layer + 1 && sample == _layers.GetSample();
    _layers.SetSample(sample);
    _layers.SetCap(former.place);
    _layers.Forget(CapLayers::Counts);
    _planes = view.capPlaneCount;
    _rims = view.capRimCount;
    _edges = view.capEdgeCount;
    _place = {};
    _crowd.reset();
    _areFolded = false;
    // Comes after SetCap, because CopyColours copies into the cap that is set. The mark goes with
    // the colours, as DrawCap judges by it.
    if (former.copied != former.place) {
        _layers.CopyColours(former.copied);
        _areSomeDrawn[former.place] = _areSomeDrawn[former.copied];
    }
    if (_planes + _edges > 0 && former.kind == Former::Other) {
        _layers.Forget(CapLayers::Colours);
        _areSomeDrawn[former.place] = false;
    } else if (former.kind == Former::Drawn) {
        // Depths of the solids drawn before remain while their colours are cleared. The mark tells
        // DrawCap that there may be pixels with a depth but no colour.
        _layers.ForgetColours();
        _areSomeDrawn[former.place] = true;
    }
    if (_edges > 0)
        DrawEdges(viewKind);
    for (int layer = isNext ? faces.layer : 0; faces.corners > 0 && layer <= faces.layer; ++layer)
        DrawLayer(viewKind, faces, layer, false);
}

/// Before cuts within this one take a part of them.
void CapPainter::DrawEdges(std::uint32_t viewKind)
{
    _layers.Forget(CapLayers::Edges);
    _layers.Open(CapLayers::Edges, _layers.GetWhole());
    {
        const CapLayers::Drawing drawing(_layers, CapLayers::Edges, _layers.GetWhole());
        Use(viewKind, Glsl::CapEdgeEnds, Glsl::CapEdges);
        DrawPoints(GL_LINES, 2 * _edges);
    }
    glActiveTexture(GL_TEXTURE0 + EdgeTextureUnit);
    glBindTexture(GL_TEXTURE_2D, _layers.GetDepths(CapLayers::Edges));
}

bool CapPainter::Expect(const PixelRectangle& place, bool haveFaces, bool haveLines)
{
    const PixelRectangle seen = place & _layers.GetWhole();
    if (seen.IsEmpty())
        return false;
    // Grows with each solid until the next Begin. Opening a layer that is open clears nothing, so
    // the counts of several solids add up.
    _place = _place | seen;
    if ((haveFaces && _planes > 0) || (haveLines && _edges > 0))
        _layers.Open(CapLayers::Counts, _place);
    if (_planes > 0 || (haveLines && _edges > 0)) // rims ask what lies on top, though that be nothing
        _layers.Open(CapLayers::Colours, _place);
    if (haveLines && _rims + _edges > 0)
        _layers.Open(CapLayers::Lines, _place);
    return true;
}

std::vector<CapPainter::Step> CapPainter::GetSteps() const
{
    std::vector<Step> steps;
    // FindCrowd sets this mark, so steps for the colours have to be asked for after it.
    const std::uint32_t colour = _areFolded ? ProgramKind::CapFolded : ProgramKind::CapColour;
    if (_planes > 0)
        steps = {{CapLayers::Counts, ProgramKind::CapCount}, {CapLayers::Colours, colour}};
    // Replaces the steps for planes instead of adding to them. In both, counts come first because
    // the Drawing of colours reads them.
    if (_edges > 0)
        steps = {{CapLayers::Counts, ProgramKind::CapCount | ProgramKind::AtEdges},
                 {CapLayers::Colours, colour | ProgramKind::Unlit | ProgramKind::AtEdges}};
    // Comes last, since the Drawing of lines reads the depths of the colours.
    if (_rims > 0)
        steps.push_back({CapLayers::Lines, ProgramKind::Rims, _rims});
    return steps;
}

/// Those of crowds are counted where all were.
CapLayers::Drawing CapPainter::Draw(const Step& step) const
{
    // A Drawing can be neither copied nor moved; it is built directly in the caller's variable and
    // ends with that.
    return {_layers, step.target, _place, step.target == CapLayers::Crowds ? CapLayers::Counts : step.target};
}

// ---- where solids are too many

std::optional<CapPainter::Step> CapPainter::FindCrowd()
{
    // The first call looks for pixels with too many solids and marks them; each later one settles
    // some bits of an order from the last count and asks for the next. The caller has to draw the
    // returned step before calling again, as the next call reads its counts.
    OrderBits next;
    if (!_layers.IsOpen(CapLayers::Counts))
        return {};
    if (!_crowd) {
        _areFolded = AreMany(true);
        if (!_areFolded || !AreMany())
            return {};
        MarkCrowds();
    } else if (_crowd->counted < 0) {
        return {};
    } else {
        next.known = _crowd->counted;
        // The number goes down by AtOnce and stops at 0. Once 0 is known, or no pixel has many
        // left, it becomes -1: this step is still drawn, and the call after it ends the search.
        next.counted = next.known > 0 && AreMany() ? std::max(next.known - OrderBits::AtOnce, 0) : -1;
        const CapLayers::Drawing drawing(_layers, CapLayers::Crowds, _place);
        DrawOrder(next.known, false);
    }
    // Not before this point, since AreMany still has to ask about the former bits.
    _crowd = next;
    const Step step{CapLayers::Crowds, ProgramKind::CapCrowd | (_edges > 0 ? std::uint32_t{ProgramKind::AtEdges} : 0),
                    0, next};
    const CapLayers::Drawing drawing = Draw(step);
    // Without blending, the old counts of marked pixels are replaced instead of added to, so that
    // the step starts afresh there. Other pixels fail the depth test and keep theirs.
    CardState::Modify([](DrawState& state) { state.blending = {}; });
    Use(0, Glsl::CapView, Glsl::CapNothing);
    DrawPoints(GL_TRIANGLES, 3);
    return step;
}

/// Whether there are any, as they were counted last. At first: or some that are folded.
bool CapPainter::AreMany(bool orFolded)
{
    // Draws into another layer than Counts, which the shader has to read. No channel is written,
    // as only the number of passing samples matters.
    const CapLayers::Drawing drawing(_layers, _crowd ? CapLayers::Crowds : CapLayers::Colours, _place);
    CardState::Modify([this](DrawState& state) {
        state.SetChannels(0);
        // At first there are no marks to test against. OpenGL writes no depths while the test is
        // off, so those of the colours stay as they are.
        state.depth.isTested &= _crowd.has_value();
    });
    return Count(GL_ANY_SAMPLES_PASSED, [this, orFolded] {
               if (_crowd) {
                   DrawOrder(_crowd->counted, true);
               } else {
                   DrawCrowds(orFolded);
               }
           }) > 0;
}

void CapPainter::MarkCrowds()
{
    _layers.Forget(CapLayers::Crowds);
    _layers.Open(CapLayers::Crowds, _place);
    const CapLayers::Drawing drawing(_layers, CapLayers::Crowds, _place);
    CardState::Modify([](DrawState& state) {
        state.WriteDepths(GL_ALWAYS);
        // Squeezes all depths to 0, whatever the triangle has, while Open has just cleared the
        // rest to 1. That difference is the mark for which the state of Crowds tests.
        state.depth.farthest = 0;
        state.SetChannels(0);
    });
    DrawCrowds();
}

void CapPainter::DrawCrowds(bool orFolded)
{
    glUniform1i(Use(0, Glsl::CapView, Glsl::CapCrowds).GetPlace("orFolded"), orFolded);
    DrawPoints(GL_TRIANGLES, 3);
}

void CapPainter::DrawOrder(int counted, bool areMany)
{
    const Program& program = Use(0, Glsl::CapView, Glsl::CapOrder);
    glUniform1i(program.GetPlace("counted"), counted);
    glUniform1i(program.GetPlace("areMany"), areMany);
    DrawPoints(GL_TRIANGLES, 3);
}

// ---- what is made of them

void CapPainter::Close(std::uint32_t viewKind, const View& view, const Surface& surface)
{
    // Expect opens the counts only for solids that are seen and cut, so otherwise there is nothing
    // to draw.
    if (!_layers.IsOpen(CapLayers::Counts))
        return;
    if (_planes > 0)
        DrawCap(viewKind, view, surface);
    if (_edges > 0)
        DrawEdgeLines(surface);
}

void CapPainter::HideByOpaque(std::uint32_t viewKind, const View& view, const Surface& surface)
{
    if (!_layers.IsOpen(CapLayers::Counts) || _planes == 0)
        return;
    constexpr float Opaque = 0.99f;
    DrawState state = GetStateOfPart(_place);
    // Colours stay untouched, so that only depths can come from the parts that are opaque enough.
    state.channels[0] = 0;
    const DrawnIn drawnIn(state);
    glUniform1f(UseCap(viewKind, view, surface).GetPlace("leastOpacity"), Opaque);
    DrawSample();
}

const Program& CapPainter::UseCap(std::uint32_t viewKind, const View& view, const Surface& surface)
{
    // With a single plane and no other cut the cap cannot be cut further, so a simpler program
    // will do.
    if (_planes == 1 && view.cutNodeCount == 1 && view.clipPlaneCount + view.fencePointCount == 0)
        viewKind &= ~std::uint32_t{ProgramKind::Cut}; // nothing else takes a part of it
    const Program& program = Use(viewKind, Glsl::CapView, Glsl::Cap);
    glUniform1i(program.GetPlace("tellsPlane"), surface.tellsPlane);
    glUniform1i(program.GetPlace("isGlass"), surface.isGlass);
    return program;
}

void CapPainter::DrawCap(std::uint32_t viewKind, const View& view, const Surface& surface)
{
    // In eight bits this is 255 / 512 = 0.498 of a step, so anything less rounds to 0.
    constexpr float Any = 1 / 512.f;
    DrawState state = GetStateOfPart(_place);
    const DrawnIn drawnIn(state);
    const GLint leastOpacity = UseCap(viewKind, view, surface).GetPlace("leastOpacity");
    glUniform1f(leastOpacity, _areSomeDrawn[_layers.GetCap()] && !surface.hasGaps ? Any : 0);
    if (!surface.hasGaps)
        return DrawSample();
    // With gaps it takes two passes: the first takes any opacity but writes no colours, the second
    // writes colours from the least opacity on. Gaps can thus leave depths without a colour.
    for (const std::uint8_t written : {std::uint8_t{0}, DrawState::AllChannels}) {
        state.channels[0] = written;
        CardState::Set(state);
        if (written)
            glUniform1f(leastOpacity, Any);
        DrawSample();
    }
}

void CapPainter::DrawEdgeLines(const Surface& surface)
{
    const CapLayers::Drawing drawing(_layers, CapLayers::Lines, _place);
    const Program& program = Use(0, Glsl::CapEdgeEnds, Glsl::CapEdgeLines);
    glUniform1i(program.GetPlace("areOnFaces"), surface.hasLines);
    // Has to follow Use, which binds these very textures.
    for (const Unit unit : {LineColours, LineDepths}) { // which are drawn into
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(GL_TEXTURE_2D, 0);
    }
    CardState::Modify([&](DrawState& state) { state.lineWidth = surface.lineWidth; });
    DrawPoints(GL_LINES, 2 * _edges);
}

void CapPainter::TellOutlines()
{
    // Lines are kept for each sample, and here those of the first one stand for all.
    _layers.SetSample(0);
    glActiveTexture(GL_TEXTURE0 + EdgeTextureUnit);
    glBindTexture(GL_TEXTURE_2D, HasOutlines() ? _layers.GetColours(CapLayers::Lines) : 0);
    glActiveTexture(GL_TEXTURE0);
}

void CapPainter::DrawOutlines(int dash, bool areOnFaces, Widths widths)
{
    for (int sample = 0; sample < _layers.CountLines(); ++sample) {
        // Has to come before Use, which binds the lines of the sample that is set.
        _layers.SetSample(sample);
        const Program& program = Use(0, Glsl::CapView, Glsl::CapLines);
        glUniform1i(program.GetPlace("dash"), dash);
        glUniform1i(program.GetPlace("areOnFaces"), areOnFaces);
        glActiveTexture(GL_TEXTURE0 + DepthTextureUnit);
        // Whatever the caller has bound to this unit decides: with 0 the shader is told that it
        // knows no faces.
        GLint faces = 0;
        glGetIntegerv(GL_TEXTURE_BINDING_2D, &faces);
        glActiveTexture(GL_TEXTURE0);
        glUniform1i(program.GetPlace("knowsFaces"), faces != 0);
        glUniform1i(program.GetPlace("faceDepths"), DepthTextureUnit);
        glUniform1i(program.GetPlace("facePlanes"), PlaneTextureUnit);
        glUniform1i(program.GetPlace("widths"), widths);
        const DrawnIn drawnIn(GetStateOfPart(_layers.GetUsed(CapLayers::Lines)));
        DrawSample();
    }
}

const Program& CapPainter::Use(std::uint32_t viewKind, const char* vertexText, const char* fragmentText)
{
    // The vertex text is not part of the key, so a fragment text has to come with the same vertex
    // text each time it is used with a kind.
    const Program& program = _programs.Get({viewKind, fragmentText}, [&] {
        const std::string start = GetShaderStart(viewKind);
        Program program(start + vertexText, {}, start + Glsl::NormalPacking + Glsl::Cut + Glsl::CapSums + fragmentText);
        // A program that failed is kept as well, without any of the settings below.
        if (!program.GetName())
            return program;
        // Uniforms are set in the program in use, so this has to come first.
        glUseProgram(program.GetName());
        glUniformBlockBinding(program.GetName(), glGetUniformBlockIndex(program.GetName(), "View"), 0);
        glUniform1i(program.GetPlace("cuts"), CutTextureUnit);
        glUniform1i(program.GetPlace("sums"), Sums);
        glUniform1i(program.GetPlace("tops"), Tops);
        glUniform1i(program.GetPlace("colours"), NearestBacks);
        glUniform1i(program.GetPlace("lines"), LineColours);
        glUniform1i(program.GetPlace("depths"), LineDepths);
        // Both samplers share a unit: DrawEdges binds depths there and DrawLayer planes, and the
        // one bound last is what a shader reads.
        glUniform1i(program.GetPlace("edgeDepths"), EdgeTextureUnit);
        glUniform1i(program.GetPlace("capPlanes"), EdgeTextureUnit);
        return program;
    });
    glUseProgram(program.GetName());
    const GLuint textures[UnitCount] = {_layers.GetColours(CapLayers::Counts), _layers.GetDepths(CapLayers::Colours),
                                        _layers.GetColours(CapLayers::Colours), _layers.GetColours(CapLayers::Lines),
                                        _layers.GetDepths(CapLayers::Lines)};
    // Counts down so that unit 0 is the active one afterwards.
    for (int unit = UnitCount; unit-- > 0;) {
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(unit == Sums ? GL_TEXTURE_2D_ARRAY : GL_TEXTURE_2D, textures[unit]);
    }
    return program;
}

void CapPainter::DrawPoints(GLenum mode, int count)
{
    // The core profile draws nothing without a vertex array, even an empty one. As it has no
    // attributes, shaders have to derive points from the number of the vertex.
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
    DrawState state = CardState::Get();
    // Confines the triangle to one sample, so sample 3 gives the mask 8. SetSample allows at most
    // 31, which still fits into 32 bits.
    if (samples > 1)
        state.samples = 1u << _layers.GetSample();
    const DrawnIn drawnIn(state);
    DrawPoints(GL_TRIANGLES, 3);
}

} // namespace QRTInternal
