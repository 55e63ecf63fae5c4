#include "opengl/batches/Painter.h"

#include "opengl/meshes/Symbols.h"
#include "opengl/shaders/LineDepths.h"
#include "opengl/shaders/ShaderTexts.h"
#include "opengl/targets/Picture.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace QRTInternal {

Painter::Painter()
{
    glGenBuffers(1, &_viewBuffer);
    glGenTextures(TableCount, _tables);
    glGenQueries(1, &_bodyLinePixels);
    glBeginQuery(GL_SAMPLES_PASSED, _bodyLinePixels); // none yet
    glEndQuery(GL_SAMPLES_PASSED);
    glEnable(GL_PROGRAM_POINT_SIZE);
    glDisable(GL_DITHER); // colours arrive as they are
}

Painter::~Painter()
{
    glDeleteBuffers(1, &_viewBuffer);
    glDeleteQueries(1, &_bodyLinePixels);
    glDeleteTextures(TableCount, _tables);
    glDeleteTextures(1, &_cutTable);
    glDeleteBuffers(1, &_cutBuffer);
    glDeleteTextures(static_cast<GLsizei>(_oldTextures.size()), _oldTextures.data());
}

// ---- what holds for all that is drawn

void Painter::SetView(const View& view)
{
    if (view == _view)
        return;
    Flush();
    _view = view;
    _viewChanged = true;
}

void Painter::SetCuts(std::vector<View::Four> table)
{
    if (table == _cuts)
        return;
    Flush();
    _cuts = std::move(table);
    if (_cuts.empty())
        return;
    glActiveTexture(GL_TEXTURE0 + CutTextureUnit); // nothing else is bound there
    SendTable(_cutTable, _cutBuffer, _cuts);
    glActiveTexture(GL_TEXTURE0 + PictureUnit);
}

/// What was gathered is drawn in the former manner.
template <class Value>
void Painter::Change(Value& manner, Value value)
{
    if (value == manner)
        return;
    Flush();
    manner = value;
}

void Painter::ShowInstead(std::uint32_t kind)
{
    Change(_manner.shownInstead, kind);
}

void Painter::ShowColours(bool on)
{
    Change(_manner.showsColours, on);
}

/// Of several samples a copy holds the first one.
static void FindDepthPlace(CallDrawer::Manner& manner)
{
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    float place[2] = {0.5f, 0.5f};
    if (samples > 1)
        glGetMultisamplefv(GL_SAMPLE_POSITION, 0, place);
    for (int i = 0; i < 2; ++i)
        manner.depthPlace[i] = place[i] - 0.5f;
}

void Painter::ShowFaceDepths(GLuint depths, bool isBehind)
{
    UseFaceDepths(depths,
                  !depths    ? 0
                  : isBehind ? ProgramKind::FaceDepths | ProgramKind::BehindFaces
                             : ProgramKind::FaceDepths,
                  0, depths && !isBehind);
    if (depths)
        FindDepthPlace(_manner);
    SetLinesApart(false);
}

void Painter::HideUnderFaces(GLuint depths, bool areAmongEdges, bool haveCaps, bool areLinesApart, bool isBehind)
{
    UseFaceDepths(depths, depths && areAmongEdges ? std::uint32_t{ProgramKind::FaceDepths} : 0,
                  !depths    ? 0
                  : isBehind ? ProgramKind::UnderFaces | ProgramKind::BehindFaces
                             : std::uint32_t{ProgramKind::UnderFaces},
                  depths != 0 && !isBehind);
    FindDepthPlace(_manner);
    _manner.haveCaps = haveCaps;
    SetLinesApart(areLinesApart);
}

void Painter::SetLinesApart(bool on)
{
    if (_areLinesApart == on)
        return;
    _areLinesApart = on;
    _viewChanged = true;
}

void Painter::BindGlass(GLuint depths)
{
    glActiveTexture(GL_TEXTURE0 + GlassDepthUnit); // nothing else is bound there
    glBindTexture(GL_TEXTURE_2D, depths);
    glActiveTexture(GL_TEXTURE0 + PictureUnit);
}

void Painter::StandOnFaces(GLuint depths)
{
    UseFaceDepths(depths, _manner.outlineKind, depths ? std::uint32_t{ProgramKind::OnFaces} : 0, depths != 0);
    FindDepthPlace(_manner);
}

void Painter::UseFaceDepths(GLuint depths, std::uint32_t outlineKind, std::uint32_t lineKind, bool areUnderMarks)
{
    const std::uint32_t markKind = areUnderMarks ? std::uint32_t{ProgramKind::OnFaces} : 0;
    if (outlineKind == _manner.outlineKind && lineKind == _manner.lineKind && markKind == _manner.markKind)
        return;
    Flush();
    _manner.outlineKind = outlineKind;
    _manner.lineKind = lineKind;
    _manner.markKind = markKind;
    BindFaceDepths(depths);
}

void Painter::BindFaceDepths(GLuint depths) const
{
    glActiveTexture(GL_TEXTURE0 + DepthTextureUnit); // nothing else is bound there
    glBindTexture(GL_TEXTURE_2D, depths);
    glActiveTexture(GL_TEXTURE0 + PlaneTextureUnit);
    glBindTexture(GL_TEXTURE_2D, depths && _whole ? _whole->GetPlainPlanes() : 0);
    glActiveTexture(GL_TEXTURE0 + PictureUnit);
}

void Painter::KeepOrder(bool keep)
{
    if (keep == _calls.KeepsOrder())
        return;
    Flush();
    _calls.KeepOrder(keep);
}

void Painter::SetPolygonOffset(float factor, float units)
{
    if (factor == _manner.offsetFactor && units == _manner.offsetUnits)
        return;
    Flush();
    _manner.offsetFactor = factor;
    _manner.offsetUnits = units;
}

std::optional<std::array<float, 3>> Painter::GetFacePlace() const
{
    if (!(_manner.lineKind & ProgramKind::UnderFaces))
        return {};
    return _manner.GetFacePlace();
}

void Painter::SetSurfaces(CallDrawer::Surfaces surfaces)
{
    Change(_manner.surfaces, surfaces);
}

void Painter::SetFilling(GLenum filling)
{
    Change(_manner.filling, filling);
}

void Painter::SetWireWidth(float pixels)
{
    Change(_manner.wireWidth, pixels);
}

void Painter::PutWiresOnFaces(bool on)
{
    Change(_manner.areWiresOnFaces, on);
}

void Painter::PutHighlightsLast(bool on)
{
    Change(_manner.putsHighlightsLast, on);
}

void Painter::JoinLines(bool on)
{
    Change(_manner.joinsLines, on);
}

void Painter::ShadeSurfaces(int shadows)
{
    Change(_manner.light.shadows, shadows);
}

void Painter::StayBehindRods(GLuint colours, GLuint depths)
{
    if (!colours && !_manner.light.passesRods)
        return;
    Change(_manner.light.passesRods, colours != 0);
    glActiveTexture(GL_TEXTURE0 + RodTextureUnit); // nothing else is bound there
    glBindTexture(GL_TEXTURE_2D, colours);
    glActiveTexture(GL_TEXTURE0 + RodDepthUnit);
    glBindTexture(GL_TEXTURE_2D, depths);
    glActiveTexture(GL_TEXTURE0 + PictureUnit);
}

void Painter::SeeThrough(bool on)
{
    Change(_manner.isSeenThrough, on);
}

void Painter::HideByPictures(CallDrawer::Pictures pictures, bool tellsPlane)
{
    Change(_manner.pictures, pictures);
    Change(_doPicturesTellPlanes, tellsPlane);
}

void Painter::ShowSide(std::uint32_t side)
{
    Change(_side, side);
}

void Painter::ShowPicturesAlone(bool on)
{
    Change(_manner.pictures, on ? CallDrawer::Pictures::OpaqueAlone : CallDrawer::Pictures::Whole);
}

void Painter::KeepMarksOnTop(bool on)
{
    Change(_manner.areMarksOnTop, on);
}

void Painter::ShowMarks(CallDrawer::Marks marks)
{
    Change(_manner.marks, marks);
}

void Painter::TellFaces(bool on)
{
    Change(_manner.tellsFaces, on);
}

void Painter::MarkFadingEdges(float width, const CallDrawer::Pixels& pixels)
{
    Change(_manner.fadingWidth, width);
    _manner.pixels = pixels;
}

void Painter::StandOnGlass(GLuint depths)
{
    if (!depths && !_knowsGlass)
        return;
    Flush();
    _knowsGlass = depths != 0;
    _viewChanged = true;
    BindGlass(depths);
}

void Painter::CoverBlurredLines(bool on)
{
    Change(_manner.coversBlurred, on);
}

std::uint32_t Painter::GetViewKind() const
{
    std::uint32_t kind = 0;
    if (_view.clipPlaneCount > 0 || _view.cutNodeCount > 0)
        kind |= ProgramKind::Cut;
    if (_view.fencePointCount > 0)
        kind |= ProgramKind::Fenced;
    if (kind && _view.sampleCount > 0)
        kind |= ProgramKind::SmoothCut;
    return kind;
}

void Painter::UploadView()
{
    glBindBufferBase(GL_UNIFORM_BUFFER, 0, _viewBuffer);
    if (!std::exchange(_viewChanged, false))
        return;
    View view = _view;
    view.pixelDepth = LineDepths::GetPixel(view);
    view.highlightOffset = view.isNearer ? LineDepths::GetHair(view) : 0;
    view.isGlassKnown = _knowsGlass;
    view.areLinesApart = _areLinesApart && !_knowsGlass;
    if (_isInTruePlace) {
        const LineDepths::Step step = LineDepths::GetStepOfGlass(view);
        LineDepths::BringNearer(view, {-step.ofDepth, -step.ofPixel});
    }
    for (float* row = view.projection; _shift != std::array{0.f, 0.f} && row < std::end(view.projection); row += 4)
        for (int i = 0; i < 2; ++i)
            row[i] += 2 * _shift[i] / view.size[i] * row[3];
    glBufferData(GL_UNIFORM_BUFFER, sizeof view, &view, GL_STREAM_DRAW);
}

void Painter::DrawNext(const Shape& shape, std::uint32_t look, const Instance& instance)
{
    if (!_stage.Join(_calls.GetLast(look, instance), shape))
        Draw(_stage.AddShape(nullptr, shape), look, instance);
}

// ---- rounds

void Painter::MakeRoom()
{
    if (_wantsCapLines != _showsCapLines) { // not for solids of the same kind, between which it came and went
        if (_manner.isCapping)
            Flush();
        _showsCapLines = _wantsCapLines;
    }
    if (KeepsOrder()) // what was gathered comes before what is drawn now
        Gather();
    if (_stage.IsFull(_calls.GetMostTexels()))
        Flush();
}

void Painter::Gather()
{
    const std::function<void()> gatherer = std::exchange(_gatherer, nullptr);
    if (!gatherer)
        return;
    const bool wantsCapLines = std::exchange(_wantsCapLines, _showsCapLines); // what it adds came before that
    gatherer();
    _wantsCapLines = wantsCapLines;
}

void Painter::Flush()
{
    Gather();
    if (!_calls.IsEmpty()) {
        _calls.Sort();
        UploadView();
        _manner.viewKind = GetViewKind();
        _manner.light.isOne = _view.HasOneLight();
        const CallDrawer::Staged staged = Send();
        _manner.mostOffset = LineDepths::GetMostOffset(_view);
        _drawer.Begin(_manner, staged);
        if (_manner.isCapping) {
            DrawForCap();
        } else if (_manner.pictures == CallDrawer::Pictures::OpaqueAlone ||
                   _manner.pictures == CallDrawer::Pictures::Borders) {
            DrawCalls(ProgramKind::Parted);
        } else if (_manner.pictures == CallDrawer::Pictures::First) {
            _hasGlass |= HasGlass();
            DrawOpaquePixels(staged);
        } else if (_manner.pictures == CallDrawer::Pictures::Hiding) {
            HideByTexels(staged);
        } else if (KeepsOrder()) {
            DrawInOrder(staged);
        } else {
            DrawCalls(0, &staged);
            if (_manner.putsHighlightsLast)
                DrawHighlightsAgain(staged);
        }
        _drawer.End();
        if (_buffers.AreMany())
            _buffers.Done();
    }
    if (!_oldTextures.empty()) {
        glDeleteTextures(static_cast<GLsizei>(_oldTextures.size()), _oldTextures.data());
        _oldTextures.clear();
    }
    EndRound();
}

/// Where the order shows, one sees the inside of lit surfaces through their outside: `side` is drawn alone.
void Painter::DrawCalls(std::uint32_t side, const CallDrawer::Staged* staged)
{
    bool areFacesKnown = !staged || !_picture;
    for (const auto& [order, number] : _calls.GetOrder()) {
        if (_drawer.IsInterrupted())
            break;
        if (!areFacesKnown && _drawer.IsBodyLine(_calls[number])) { // all faces of the flush are there
            areFacesKnown = true;
            HideBodyLines(*staged);
        }
        _drawer.Draw(_calls[number], side);
    }
    if (std::exchange(_countsBodyLines, false))
        glEndQuery(GL_SAMPLES_PASSED);
    if (!std::exchange(_areRodsFading, false))
        return;
    _drawer.Forget();
    _picture->FadeRods(*_crowds, static_cast<int>(std::max(std::round(_view.symbolSize / SymbolSize), 1.f)));
}

/// Some of what it draws.
bool Painter::MayBeHighlighted(const Call& call) const
{
    const std::uint32_t highlight = _view.GetHighlight();
    const auto hasIt = [=](const Instance& instance) { return View::IsSame(instance.colour, highlight); };
    switch (call.kind) {
    case Call::Instances:
        return std::ranges::any_of(call.instances, hasIt);
    case Call::Kept:
        return call.places.mayBeHighlighted;
    case Call::Cut:
        return call.cut.empty() ? call.pieces.mayBeHighlighted : std::ranges::any_of(call.cut, hasIt, &Piece::instance);
    default:
        return true;
    }
}

/// Where the last line is seen it is a highlighted one.
void Painter::DrawHighlightsAgain(const CallDrawer::Staged& staged)
{
    CallDrawer::Manner manner = _manner;
    manner.areHighlightsAlone = true;
    bool hasBegun = false;
    for (const auto& [order, number] : _calls.GetOrder()) {
        if (!_drawer.IsLine(_calls[number]) || !MayBeHighlighted(_calls[number]) || _drawer.IsInterrupted())
            continue;
        if (!std::exchange(hasBegun, true))
            _drawer.Begin(manner, staged);
        _drawer.Draw(_calls[number], 0);
    }
}

/// Those that come now, by the planes of faces.
void Painter::HideBodyLines(const CallDrawer::Staged& staged)
{
    _drawer.Forget();
    const GLuint depths = _picture->CopyDepths(*_quad);
    if (!depths)
        return;
    BindFaceDepths(depths);
    CallDrawer::Manner manner = _manner;
    manner.lineKind = ProgramKind::UnderFaces;
    manner.haveCaps = false;
    FindDepthPlace(manner);
    manner.sortsBodyLines = SortBodyLines(depths);
    _areRodsFading = _crowds && _picture->CopyColours() && _crowds->BeginRods();
    manner.tellsWidths = _areRodsFading;
    glBeginQuery(GL_SAMPLES_PASSED, _bodyLinePixels);
    _countsBodyLines = true;
    _drawer.Begin(manner, staged);
}

/// Where they take many pixels it pays to find those that lie well before all faces.
bool Painter::SortBodyLines(GLuint depths)
{
    const int width = _picture->GetWidth(), height = _picture->GetHeight(), many = width * height / 4;
    GLint isKnown = 0, pixels = 0;
    glGetQueryObjectiv(_bodyLinePixels, GL_QUERY_RESULT_AVAILABLE, &isKnown);
    if (isKnown)
        glGetQueryObjectiv(_bodyLinePixels, GL_QUERY_RESULT, &pixels);
    if (pixels < many || _manner.viewKind || _manner.joinsLines)
        return false;
    const GLuint nearest = _nearestDepths.Find(depths, width, height);
    glActiveTexture(GL_TEXTURE0 + SumTextureUnit); // caps bind their own
    glBindTexture(GL_TEXTURE_2D, nearest);
    glActiveTexture(GL_TEXTURE0 + PictureUnit);
    return true;
}

/// Before all that blends. They hide from their true place, so that edges lie on them as on faces; then they cover faces in the same
/// place as glass does.
void Painter::DrawOpaquePixels(const CallDrawer::Staged& staged)
{
    if (!HasPictures())
        return;
    CallDrawer::Manner inPlace = _manner;
    inPlace.pictures = CallDrawer::Pictures::Parted;
    CallDrawer::Manner manner = inPlace;
    manner.surfaces = _doPicturesTellPlanes ? CallDrawer::Surfaces::TellPlanes : CallDrawer::Surfaces::Offset;
    HideInTruePlace(true);
    _drawer.Begin(manner, staged);
    DrawCalls(ProgramKind::Parted);
    HideInTruePlace(false);
    _drawer.Begin(inPlace, staged);
    DrawCalls(ProgramKind::Parted);
    _drawer.Begin(_manner, staged);
}

bool Painter::HasPictures()
{
    return !_manner.shownInstead &&
           std::ranges::any_of(_calls.GetAll(), [this](const Call& call) { return _drawer.IsParted(call); });
}

bool Painter::HasGlass()
{
    return std::ranges::any_of(_calls.GetAll(),
                               [this](const Call& call) { return _drawer.IsSurface(call) && !_drawer.IsParted(call); });
}

bool Painter::AwaitsBorders()
{
    Flush();
    if (!std::exchange(_awaitsBorders, false))
        return false;
    TakeColours();
    return true;
}

bool Painter::AwaitsHiding()
{
    Flush();
    return std::exchange(_awaitsHiding, false);
}

void Painter::TakeColours()
{
    const GLuint colours = _whole->CopyColours();
    glActiveTexture(GL_TEXTURE0 + SumTextureUnit); // caps bind their own
    glBindTexture(GL_TEXTURE_2D, colours);
    glActiveTexture(GL_TEXTURE0 + PictureUnit);
}

/// Glass covers the borders of opaque pixels as it covers these, wherever it comes in the order: they are drawn last, in the colours
/// that it left of them.
void Painter::DrawInOrder(const CallDrawer::Staged& staged)
{
    using enum CallDrawer::Pictures;
    if (_manner.pictures == Parted)
        DrawOpaquePixels(staged);
    CallDrawer::Manner manner = _manner;
    manner.hasBorders = _manner.pictures != Whole && HasPictures() && (_side == 0 ? HasGlass() : _hasGlass);
    _drawer.Begin(manner, staged);
    for (const std::uint32_t side : {ProgramKind::Backs, ProgramKind::Fronts})
        if (_side == 0 || _side == side)
            DrawCalls(side);
    _awaitsBorders |= manner.hasBorders;
    _awaitsHiding |= _manner.pictures != Whole && HasPictures();
    if (_side != 0)
        return;
    if (std::exchange(_awaitsBorders, false)) {
        TakeColours();
        manner.pictures = Borders;
        _drawer.Begin(manner, staged);
        DrawCalls(ProgramKind::Parted);
    }
    if (std::exchange(_awaitsHiding, false))
        HideByTexels(staged);
}

/// From afar most pixels of a tree are half clear, though few of its texels are: after all that blends they hide lines as they do
/// faces.
void Painter::HideByTexels(const CallDrawer::Staged& staged)
{
    CallDrawer::Manner manner = _manner;
    manner.pictures = CallDrawer::Pictures::Hiding;
    manner.surfaces = _doPicturesTellPlanes ? CallDrawer::Surfaces::TellPlanes : CallDrawer::Surfaces::Offset;
    manner.showsColours = false;
    HideInTruePlace(true);
    glColorMaski(0, GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    _drawer.Begin(manner, staged);
    DrawCalls(ProgramKind::Parted);
    glColorMaski(0, GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    HideInTruePlace(false);
}

/// What comes now.
void Painter::HideInTruePlace(bool on)
{
    _isInTruePlace = on;
    _viewChanged = true;
    UploadView();
    glDepthMask(on);
    if (_doPicturesTellPlanes)
        Picture::RecordPlanes(on);
}

void Painter::Forget()
{
    _gatherer = nullptr;
    _drawer.SetInterruption(nullptr);
    _viewChanged |= std::exchange(_shift, {0, 0}) != std::array{0.f, 0.f};
    EndRound();
}

void Painter::EndRound()
{
    _calls.Clear();
    _stage.Clear();
    ++_round;
}

void Painter::Rest()
{
    Flush();
    _buffers.Done();
}

void Painter::GiveBack()
{
    Rest();
    _buffers.GiveBack();
    _capPainter.GiveBack();
}

template <class Row>
GLuint Painter::Fill(const std::vector<Row>& rows)
{
    return rows.empty() ? 0 : _buffers.Fill(rows.data(), rows.size() * sizeof(Row));
}

/// All that the calls read and that isn't there yet.
CallDrawer::Staged Painter::Send()
{
    _store.Send();
    _instances.clear();
    _pieces.clear();
    bool areStagedCut = false;
    for (Call& call : _calls.GetAll()) {
        if (call.kind == Call::Instances) {
            call.places = {.first = static_cast<std::uint32_t>(_instances.size()),
                           .count = static_cast<std::uint32_t>(call.instances.size()),
                           .leaves = _tables[Leaves],
                           .frames = _tables[Frames],
                           .order = _tables[Order]};
            _instances.insert(_instances.end(), call.instances.begin(), call.instances.end());
        } else if (call.kind == Call::Cut && !call.pieces.list) {
            Pieces& pieces = call.pieces;
            const std::size_t first = _pieces.size();
            _pieces.insert(_pieces.end(), call.cut.begin(), call.cut.end());
            pieces.cornerCount = Piece::Balance(_pieces, first);
            pieces.first = static_cast<std::uint32_t>(first);
            pieces.count = static_cast<std::uint32_t>(_pieces.size() - first);
            pieces.list = _tables[PieceList];
            pieces.leaves = _tables[Leaves];
            pieces.frames = _tables[Frames];
            pieces.order = _tables[Order];
            areStagedCut |= !pieces.pointPage || !pieces.cornerPage;
        }
    }

    const CallDrawer::Staged staged{Fill(_stage.GetPoints()), Fill(_stage.GetCorners()), Fill(_stage.GetTints()),
                                    _tables[Points], _tables[Corners]};
    if (_instances.empty() && _pieces.empty())
        return staged;
    ShowBuffer(_tables[Leaves], GL_RGBA32F, Fill(_stage.GetLeaves()));
    ShowBuffer(_tables[Frames], GL_RGBA32F, Fill(_stage.GetFrames()));
    if (_manner.TellsSolids())
        ShowBuffer(_tables[Order], GL_R32UI, Fill(_stage.GetOrder()));
    if (const GLuint instances = Fill(_instances))
        for (Call& call : _calls.GetAll())
            if (call.kind == Call::Instances)
                call.places.instances = instances;
    if (!_pieces.empty())
        ShowBuffer(_tables[PieceList], GL_RGBA32UI, Fill(_pieces));
    if (areStagedCut) {
        ShowBuffer(_tables[Points], GL_RGBA32F, staged.points);
        ShowBuffer(_tables[Corners], GL_R32UI, staged.corners);
    }
    return staged;
}

} // namespace QRTInternal
