#include "opengl/batches/Painter.h"
#include "opengl/gl/Count.h"
#include "opengl/shaders/LineDepths.h"
#include "opengl/targets/Picture.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Solids that planes cut are closed there. Their content is drawn several times for it: see CapPainter.

namespace QRTInternal {

int Painter::CountCapLayers(const CapPainter::Faces& faces)
{
    Flush();
    UploadView();
    return _capPainter.CountLayers(GetViewKind(), faces);
}

void Painter::BeginCap(const CapPainter::Former& former, const CapPainter::Faces& faces)
{
    Flush();
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    _cap = {};
    _cap.samples = std::max(samples, 1);
    _cap.former = former;
    _cap.faces = faces;
    BeginCapSample();
}

/// Seen so that the sample lies in the middle of its pixel.
void Painter::BeginCapSample()
{
    if (_cap.samples > 1) {
        float place[2];
        glGetMultisamplefv(GL_SAMPLE_POSITION, static_cast<GLuint>(_cap.sample), place);
        _shift = {0.5f - place[0], 0.5f - place[1]};
        _viewChanged = true;
    }
    UploadView();
    _capPainter.Begin(GetViewKind(), _view, _cap.sample, _cap.former, _cap.faces);
    _manner.isCapping = true;
    _cap.target = CapLayers::Counts;
    _cap.crowd.reset();
    _cap.isWhole = _cap.isBegun = _cap.hasGaps = _cap.hasPictures = false;
}

/// What is drawn into one target asks for the whole content of the one before. As a rule all of it is still here; but each sample
/// wants it anew.
bool Painter::EndCap()
{
    Gather();
    _cap.isWhole = !std::exchange(_cap.isBegun, false);
    Flush();
    _cap.isBegun = false;
    if (!_cap.isWhole && _cap.target <= CapLayers::Crowds && (_cap.crowd = _capPainter.FindCrowd())) {
        _cap.target = CapLayers::Crowds;
        return false;
    }
    for (const CapPainter::Step& step : _capPainter.GetSteps())
        if (!_cap.isWhole && step.target > _cap.target) {
            _cap.target = step.target;
            return false;
        }
    _manner.isCapping = false;
    UploadView();
    // Of glass too, on those of solids, once it is known where these lie on top
    const bool isOnSolids = _cap.former.kind == CapPainter::Former::Drawn && _manner.AreSurfacesAhead();
    CapPainter::Surface surface{.tellsPlane = _manner.surfaces == CallDrawer::Surfaces::TellPlanes || isOnSolids,
                                .hasGaps = _cap.hasGaps,
                                .isGlass = _manner.isSeenThrough,
                                .hasLines = _capLines == CapLines::OnFaces,
                                .lineWidth = _cap.lineWidth};
    _capPainter.Close(GetViewKind(), _view, surface);
    if (_cap.hasPictures) {
        surface.tellsPlane = _whole && _whole->GetPlanes() != 0;
        DrawState state = CardState::Get();
        state.depth.isWritten = true;
        const DrawnIn drawnIn(state);
        HideInTruePlace(true, surface.tellsPlane);
        _capPainter.HideByOpaque(GetViewKind(), _view, surface);
        HideInTruePlace(false, surface.tellsPlane);
    }
    glActiveTexture(GL_TEXTURE0 + PictureUnit);
    if (_cap.samples == 1)
        return true;
    if (++_cap.sample < _cap.samples) {
        BeginCapSample();
        return false;
    }
    _shift = {0, 0};
    _viewChanged = true;
    return true;
}

/// Hidden ones are dashed as other lines are.
void Painter::DrawCapOutlines(bool areHidden, bool areOnFaces)
{
    constexpr float Dash = 8;
    UploadView();
    const int dash = areHidden ? static_cast<int>(Dash * _manner.wireWidth) : 0;
    if (_manner.fadingWidth == 0) {
        _capPainter.DrawOutlines(dash, areOnFaces, CapPainter::AllWidths);
        return;
    }
    {
        DrawState state = CardState::Get();
        state.stencil.mark |= CallDrawer::FadingEdge;
        const DrawnIn drawnIn(state);
        _capPainter.DrawOutlines(dash, areOnFaces, CapPainter::ThinAlone);
    }
    if (_widestCapOutline > _manner.fadingWidth)
        _capPainter.DrawOutlines(dash, areOnFaces, CapPainter::WideAlone);
}

void Painter::DrawForCap()
{
    _cap.isBegun = true;
    if (std::ranges::none_of(_calls.GetAll(), [this](const Call& call) { return _drawer.IsSurface(call); }))
        return; // lines alone, as those of a highlighted part
    _cap.hasGaps |= _manner.showsColours == (_capLines == CapLines::Alone); // unlike most of that view
    _cap.hasPictures |=
        std::ranges::any_of(_passes, [](const Pass& pass) { return pass.pixels != Pass::Pixels::All; }) &&
        !_manner.shownInstead &&
        std::ranges::any_of(_calls.GetAll(), [this](const Call& call) { return _drawer.IsParted(call); });
    _drawer.Forget();
    if (OutlinesCaps())
        _cap.lineWidth = std::max(_cap.lineWidth, FindCapLineWidth());
    _widestCapOutline = std::max(_widestCapOutline, _cap.lineWidth);
    _cap.haveFaces = std::ranges::any_of(_calls.GetAll(), [this](const Call& call) {
        return _drawer.IsSurface(call) && !_stage.GetLook(call.look).isBorderAlone;
    });
    if (!_capPainter.Expect(FindCapPlace(), _cap.haveFaces, _showsCapLines))
        return;
    if (_cap.crowd)
        DrawCrowds();
    for (std::size_t i = 0; i < _capPainter.GetSteps().size(); ++i) {
        const CapPainter::Step step = _capPainter.GetSteps()[i]; // goes by what the ones before it found
        if (step.target != _cap.target && !(_cap.isWhole && step.target > _cap.target))
            continue;
        DrawForCap(step);
        if (step.target == CapLayers::Counts && _cap.isWhole && (_cap.crowd = FindCrowd()))
            DrawCrowds();
    }
}

/// Of all that was drawn so far, with its lines.
PixelRectangle Painter::FindCapPlace() const
{
    constexpr int Rounding = 2;
    const int border = Rounding + (OutlinesCaps() ? static_cast<int>(std::ceil(_cap.lineWidth)) : 0);
    const PixelRectangle faces = _cap.faces.place.Widen(border);
    return _cap.isAnywhere ? faces : faces & _cap.place.Widen(border);
}

/// Of the widest ones.
float Painter::FindCapLineWidth()
{
    float width = _capLineWidth;
    for (const Call& call : _calls.GetAll())
        if (call.kind != Call::Other)
            width = std::max(width, _stage.GetLook(call.look).width);
    return width;
}

void Painter::DrawForCap(const CapPainter::Step& step)
{
    const bool isOfLines = step.target == CapLayers::Lines || step.kind & ProgramKind::AtEdges;
    if (!(isOfLines ? _showsCapLines : _cap.haveFaces))
        return;
    const CapLayers::Drawing drawing = _capPainter.Draw(step);
    DrawState state = CardState::Get();
    if (step.target == CapLayers::Colours && !_manner.showsColours && !(step.kind & ProgramKind::AtEdges))
        state.Blend(GL_ZERO, GL_ZERO); // it covers the colours of others
    _drawer.DrawIn(state);
    const bool isColoured = _capLines == CapLines::Alone && _manner.showsColours;
    _drawer.SetOrder(step.order);
    const auto drawAll = [&] { DrawCalls(step.kind, [](const Call&) { return true; }); };
    GLuint areMore = 1;
    for (int rim = 0; areMore > 0;
         rim += ProgramKind::RimsAtOnce) { // of each triangle, which hardly any has after the first ones
        _drawer.Forget();
        _drawer.SetRims({rim, _capLines == CapLines::OnFaces, _areCapLinesBlack || isColoured, _capLineWidth});
        const bool mayBeMore = step.rims > rim + ProgramKind::RimsAtOnce;
        if (mayBeMore)
            areMore = Count(GL_PRIMITIVES_GENERATED, drawAll);
        else
            drawAll();
        areMore = areMore && mayBeMore;
    }
}

/// Step by step, as long as all of the content is here.
void Painter::DrawCrowds()
{
    do
        DrawForCap(*_cap.crowd);
    while (_cap.isWhole && (_cap.crowd = FindCrowd()));
}

std::optional<CapPainter::Step> Painter::FindCrowd()
{
    _drawer.Forget();
    return _capPainter.FindCrowd();
}

} // namespace QRTInternal
