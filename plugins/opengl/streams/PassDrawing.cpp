#include "opengl/streams/PassDrawing.h"

#include "opengl/gl/DrawState.h"
#include "opengl/meshes/Symbols.h"
#include "opengl/shaders/LineDepths.h"
#include "opengl/streams/QRTGLStateMachine.h"
#include "opengl/targets/KeptScene.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace QRTInternal {

void PassDrawing::BeginView(const WayToEye& sceneToEye, const float projection[16], const PixelRectangle& whole,
                            const PixelRectangle& shown, const std::array<float, 2>& shift, float pixelScale)
{
    _state.SetDepthFunc(GL_LEQUAL); // some passes play streams without their brackets
    _painter.Flush();
    _painter.ForgetFound();
    _painter.ShowColours(true);
    _painter.SetWireWidth(std::max(std::round(pixelScale), 1.f));
    _scene.Begin(sceneToEye, projection, whole, shift, pixelScale);
    _cuts.Clear();
    _cutLevels.clear();
    _sections->BeginView();
    _isSilent = _isClosing = _isNearer = _hasPlanes = _hasCuts = _hasOwnDepths = _areMarksDrawn = false;
    CardState::Modify([&](DrawState& state) {
        state.view = whole;
        state.part = shown;
        state.isKeptToPart = true;
    });
}

void PassDrawing::EndView()
{
    _painter.Rest();
    CardState::Modify([](DrawState& state) { state.isKeptToPart = false; });
}

void PassDrawing::BeginStream(int stream, bool allInDepth, Picture& picture, ScreenQuad& quad)
{
    _painter.Flush();
    _stream = stream;
    _sections->BeginStream(stream);
    _knowsFaces = false;
    const StreamState& rule = GetStreamState(stream);
    _isLit = rule.isLit;
    const bool isHighlight = stream == QRTHighlightedInDepth || stream == QRTFurtiveInDepth;
    _painter.SetSurfaces(isHighlight || (_tellsPlanes && stream == QRTTransparent) ? CallDrawer::Surfaces::Ahead
                                                                                   : CallDrawer::Surfaces::Offset);
    _painter.KeepOrder(rule.keepsOrder);
    if (!_isPlayedForPasses)
        _painter.SetPasses({});
    _painter.ShadeSurfaces(stream <= QRTTransparent ? _shadowsOnSurfaces : 0);
    _painter.SetPicture(picture);
    _painter.CoverBlurredLines((stream == QRTFurtiveInDepth || stream == QRTFurtive) && picture.IsMean());
    _state.SetDepthTest(1);
    _state.SetDepthFunc(rule.depthTest);
    UseDepth(rule.testsDepth);
    _state.DepthMask(rule.writesDepth);
    const bool isOverScene = QRTDefaultIn2DMode <= stream && stream <= QRTLastPriority && !allInDepth;
    CardState::Modify([isOverScene](DrawState& state) { state.depth.farthest = isOverScene ? 0 : 1; });
    _painter.KeepMarksOnTop(isOverScene);
    SetBlend(rule.blends);
    _state.BlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    BringNearer(rule.coversSame);
    BeginDashesTogether(stream == QRTHiddenEdges && _marksHiddenEdges);
    if (allInDepth)
        SetAllInDepth(true);
    if (ShowsLinesAlone() && stream == QRTInDepth)
        _faceDepths = picture.CopyDepths(quad);
    const bool showsFaces = ShowsLinesAlone() && (stream == QRTInDepth || stream == QRTHiddenEdges);
    _painter.ShowFaceDepths(isHighlight ? picture.GetFaces() : showsFaces ? _faceDepths : 0, stream == QRTHiddenEdges);
    _painter.StandOnGlass(isHighlight ? picture.GetFacesAndGlass() : 0);
    if (DrawsMarksAlone())
        return;
    _areFacesKept = stream == QRTInDepth && std::exchange(_areMarksDrawn, false);
}

/// Where the scene's origin is seen, so that they go with the scene.
void PassDrawing::BeginDashesTogether(bool on)
{
    View& view = _scene.Change();
    Vec2 start = {0, 0};
    const std::array<float, 3> origin = GetSceneToEye()(0, 0, 0);
    const auto project = [&](int i) {
        const float* const column = view.projection + i;
        return origin[0] * column[0] + origin[1] * column[4] + origin[2] * column[8] + column[12];
    };
    constexpr float Farthest = 1e5f; // beyond it pixels are rounded away
    for (int i = 0; on && i < 2 && project(3) > 0; ++i) {
        const float pixel = (project(i) / project(3) * 0.5f + 0.5f) * view.size[i];
        start[i] = std::abs(pixel) < Farthest ? pixel : 0;
    }
    const bool haveChanged = view.haveDashesOneStart != on || view.dashStart != start;
    view.haveDashesOneStart = on;
    view.dashStart = start;
    if (haveChanged)
        UpdateView();
}

void PassDrawing::ForgetDepths()
{
    constexpr GLfloat Farthest = 1;
    _hasOwnDepths = true;
    _painter.Flush();
    _state.DepthMask(1);
    glClearBufferfv(GL_DEPTH, 0, &Farthest);
    _state.DepthMask(GetStreamState(_stream).writesDepth);
}

void PassDrawing::HideUnderFaces(Picture& picture, ScreenQuad& quad, bool areAmongEdges)
{
    if (!std::exchange(_knowsFaces, true))
        _painter.HideUnderFaces(_areFacesKept                                                ? picture.GetFaces()
                                : _stream == QRTInDepth && (_hasPlanes || ShowsLinesAlone()) ? _faceDepths
                                                                                             : picture.CopyDepths(quad),
                                areAmongEdges, _hasCuts && _hasPlanes, picture.AreLinesApart());
}

void PassDrawing::ShowUnderFaces(Picture& picture)
{
    const GLuint faces = picture.GetFaces();
    if (!faces)
        return;
    _painter.HideUnderFaces(faces, false, _hasCuts, false, true);
    _state.SetDepthFunc(GL_ALWAYS);
}

void PassDrawing::CoverWideLines(Picture& picture, ScreenQuad& quad)
{
    if (!std::exchange(_knowsFaces, true))
        _painter.StandOnFaces(_areFacesKept ? picture.GetFaces() : picture.CopyDepths(quad));
}

void PassDrawing::PutMarksOnFaces(Picture& picture, ScreenQuad& quad)
{
    if (!ShowsLinesAlone() && !_areFacesKept) // else they stand there already
        CoverWideLines(picture, quad);
}

void PassDrawing::BeginPlanes(Picture& picture, ScreenQuad& quad, CrowdedRods& rods, bool isOverOthers)
{
    _painter.HideBodyLines(_tellsPlanes ? &picture : nullptr, &quad, _widthOfFading > 0 ? &rods : nullptr);
    if (!_tellsPlanes || _recordsPlanes)
        return;
    _painter.Flush();
    CountOwnEdges(); // rods use all of the stencil
    if (!_hasPlanes)
        _tellsPlanes = _hasPlanes = picture.BeginPlanes(quad, isOverOthers);
    if (!_tellsPlanes)
        return _painter.SetSurfaces(CallDrawer::Surfaces::Offset);
    Picture::RecordPlanes(true);
    _recordsPlanes = true;
    _painter.SetSurfaces(CallDrawer::Surfaces::TellPlanes);
}

void PassDrawing::DrawKept(KeptScene& scene, Picture& picture, ScreenQuad& quad)
{
    if (_tellsPlanes && scene.HasPlanes() && !_hasPlanes)
        _hasPlanes = picture.BeginPlanes(quad);
    if (_hasPlanes)
        Picture::RecordPlanes(true);
    scene.Draw(picture);
    _hasCuts = true; // perhaps
    if (_hasPlanes)
        Picture::RecordPlanes(false);
}

void PassDrawing::BeginLines(Picture& picture, ScreenQuad& quad, bool forEdges)
{
    _painter.Flush();
    if (_hasOwnDepths && !_hasPlanes) // those of others may wait longer
        return;
    if (const GLuint depths = picture.BeginLines(quad, forEdges && _stream == QRTInDepth))
        _faceDepths = depths;
    if (_stream == QRTInDepth)
        _painter.SetSurfaces(CallDrawer::Surfaces::Offset);
}

void PassDrawing::Play(std::vector<Pass> passes, const std::function<void()>& play)
{
    _painter.SetPassesOfPlay(std::move(passes));
    _isPlayedForPasses = true;
    play();
    _painter.Flush();
    _isPlayedForPasses = false;
}

/// They know how near the glass is, to stand on it as on faces. Where both lie in one place they come first, as lines do.
void PassDrawing::DrawMarksUnderGlass(Picture& picture, ScreenQuad& quad, const std::function<void()>& drawGlass,
                                      const std::function<void()>& drawMarks)
{
    using enum Target;
    _painter.Flush();
    const GLuint glass = picture.FindDepths(quad, [&] {
        _painter.ShowColours(false);
        _state.ColorMask(0, 0, 0, 0);
        _state.DepthMask(1);
        Play({{.drawn = Pass::Drawn::AllButMarks, .writes = {Depth}}}, drawGlass);
        _painter.ShowColours(true);
        _state.ColorMask(1, 1, 1, 1);
    });
    if (glass)
        Play({{.drawn = Pass::Drawn::Marks,
               .reads = {FaceDepth, FacePlane, GlassDepth},
               .writes = {Colour, Depth, Plane}}},
             [&] {
                 BeginStream(QRTInDepth, false, picture, quad);
                 _painter.StandOnFaces(picture.CopyDepths(quad, true));
                 _painter.StandOnGlass(glass);
                 if (_hasPlanes) { // faces behind them go on telling theirs
                     Picture::RecordPlanes(true);
                     _recordsPlanes = true;
                     _painter.SetSurfaces(CallDrawer::Surfaces::TellPlanes);
                 }
                 drawMarks();
                 EndStream();
                 picture.KeepFaces();
                 picture.EndStream(quad);
             });
    _areMarksDrawn = glass != 0;
    BeginStream(QRTTransparent, false, picture, quad);
}

/// It comes once more where they are. Their lines show through it as others do.
void PassDrawing::DrawHighlightsUnderGlass(Picture& picture, ScreenQuad& quad,
                                           const std::function<void()>& drawHighlights,
                                           const std::function<void()>& drawGlass)
{
    constexpr GLint UnderGlass = CallDrawer::UnderGlass, AllBits = CallDrawer::AllBits, None = 0;
    _painter.Flush();
    _state.StencilMask(UnderGlass);
    glClearBufferiv(GL_STENCIL, 0, &None);
    _state.StencilFunc(GL_ALWAYS, AllBits, AllBits);
    _state.StencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
    _state.SetStencilTest(1);
    _painter.TellFaces(true);
    drawHighlights();
    _painter.TellFaces(false);
    _state.StencilFunc(GL_ALWAYS, AllBits - UnderGlass, AllBits);
    EndStream(); // with the borders of their cuts

    _state.StencilMask(0);
    _state.StencilFunc(GL_EQUAL, UnderGlass, UnderGlass);
    BeginStream(QRTTransparent, false, picture, quad);
    drawGlass();
    _painter.Flush();
    _state.SetStencilTest(0);
    _state.StencilMask(~0u);
}

void PassDrawing::DrawEachPass(std::span<const Pass> passes, const std::function<void()>& play, bool hasLeaves)
{
    const auto isOpaque = [](const Pass& pass) { return pass.pixels == Pass::Pixels::Opaque; };
    const auto glass = std::ranges::find_if_not(passes, isOpaque);
    if (glass != passes.begin()) // in one: their order doesn't show
        Play({passes.begin(), glass}, play);
    if (hasLeaves) // which have no pictures
        _painter.ExpectGlass();
    for (const Pass& pass : std::span(glass, passes.end())) {
        if (!_painter.IsNeeded(pass))
            continue;
        if (pass.drawn != Pass::Drawn::Cutouts)
            _sections->ForgetStream();
        Play({pass}, play);
    }
}

void PassDrawing::FadeEdges(Picture& picture)
{
    const bool isBitTaken = (_pixels.tested & CallDrawer::FadingEdge) != 0; // by one of many mirrors
    if (_areEdgesFading || _widthOfFading == 0 || _stream != QRTInDepth || isBitTaken)
        return;
    _painter.Flush();
    if (!picture.CopyColours())
        return;
    _areEdgesFading = true;
    _painter.MarkFadingEdges(_widthOfFading);
    CountOwnEdges();
    _areEdgesMarked = true;
    MarkPixels(CallDrawer::FadingEdge);
}

/// And none of the views before.
void PassDrawing::CountOwnEdges()
{
    constexpr GLint None = 0;
    if (!std::exchange(_areEdgesMarked, false))
        return;
    _state.StencilMask(CallDrawer::FadingEdge);
    glClearBufferiv(GL_STENCIL, 0, &None);
    MarkPixels(0);
}

void PassDrawing::KeepToPixels(const Pixels& pixels)
{
    _pixels = pixels;
    MarkPixels(0);
}

void PassDrawing::MarkPixels(GLuint more)
{
    const GLuint marked = _pixels.marked | more;
    const bool isAsked = (marked | _pixels.tested) != 0;
    _state.StencilMask(isAsked ? marked : ~0u);
    _state.StencilFunc(_pixels.test, _pixels.mark, _pixels.tested);
    _state.StencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
    _state.SetStencilTest(isAsked);
}

void PassDrawing::BeginGlass(Picture& picture, ScreenQuad& quad)
{
    _painter.Flush();
    if (_tellsPlanes && !_hasPlanes) { // there are no other surfaces
        _hasPlanes = picture.BeginPlanes(quad);
    }
    const Picture::Rods rods = picture.OpenRods(quad);
    _painter.StayBehindRods(rods.colours, rods.depths);
}

void PassDrawing::EndFading(Picture& picture, CrowdedEdges& edges)
{
    if (!std::exchange(_areEdgesFading, false))
        return;
    _painter.MarkFadingEdges(0);
    MarkPixels(0);
    picture.FadeEdges(edges, static_cast<int>(std::max(std::round(_scene.Get().symbolSize / SymbolSize), 1.f)),
                      LineDepths::GetPixels(_scene.Get()));
}

void PassDrawing::StandOnFaces(Picture& picture, ScreenQuad& quad)
{
    if ((_stream != QRTHighlightedInDepth && _stream != QRTFurtiveInDepth) || std::exchange(_knowsFaces, true))
        return;
    const GLuint faces = picture.GetFaces();
    _painter.StandOnFaces(faces ? faces : picture.CopyDepths(quad));
}

void PassDrawing::BeginList(const StreamPlan& plan, Picture& picture, ScreenQuad& quad, CrowdedRods& rods)
{
    if (!_isPlayedForPasses)
        _painter.SetPasses(plan.passes);
    _painter.SetFilling(GL_FILL);
    _painter.PutWiresOnFaces(plan.areWiresOnFaces);
    for (int i = 0; i < static_cast<int>(StreamStep::Count); ++i)
        if (const auto step = static_cast<StreamStep>(i); plan.Has(step))
            Do(step, picture, quad, rods);
    if (plan.clampsDepth)
        CardState::Modify([](DrawState& state) { state.depth.isClamped = true; });
}

void PassDrawing::Do(StreamStep step, Picture& picture, ScreenQuad& quad, CrowdedRods& rods)
{
    using enum StreamStep;
    switch (step) {
    case RecordPlanes:
    case RecordOwnPlanes:
        return BeginPlanes(picture, quad, rods, step == RecordOwnPlanes);
    case CopyFaces:
    case SeparateLines:
        return BeginLines(picture, quad, step == SeparateLines);
    case ClearDepth:
        return ForgetDepths();
    case TestLines:
    case TestLinesAmongEdges:
        return HideUnderFaces(picture, quad, step == TestLinesAmongEdges);
    case TakeFaces:
        return CoverWideLines(picture, quad);
    case TestMarks:
        return PutMarksOnFaces(picture, quad);
    case KeepFaces:
        if (!_areFacesKept)
            picture.KeepFaces();
        return;
    case TestHiddenLines:
        return ShowUnderFaces(picture);
    case FadeCrowds:
        return FadeEdges(picture);
    case FreezeDepth:
        _state.DepthMask(0);
        return;
    case TestOverlay:
        return StandOnFaces(picture, quad);
    case TestThinHighlights: {
        const GLuint kept = picture.GetFaces();
        if (const GLuint faces = kept ? kept : picture.GetPlanes() ? picture.CopyDepths(quad) : 0)
            _painter.HideUnderFaces(faces, true, false, false);
        return;
    }
    case Count:
        return;
    }
}

void PassDrawing::EndList(const StreamPlan& plan)
{
    _painter.Flush();
    if (plan.clampsDepth)
        CardState::Modify([](DrawState& state) { state.depth.isClamped = false; });
}

void PassDrawing::EndStream()
{
    _painter.Flush();
    if (!_isPlayedForPasses)
        _painter.SetPasses({});
    _painter.HideBodyLines(nullptr, nullptr, nullptr);
    _painter.StayBehindRods(0, 0);
    BringNearer(false);
    CardState::Modify([](DrawState& state) { state.depth.farthest = 1; });
    _painter.KeepMarksOnTop(false);
    if (std::exchange(_recordsPlanes, false))
        Picture::RecordPlanes(false);
}

void PassDrawing::SetBlend(bool on)
{
    _state.SetBlend(on);
    _painter.SeeThrough(on);
    constexpr float All = 2;
    const float leastOpacity = _keepsAlpha && !on, limited = _keepsGlare ? static_cast<float>(on) : All;
    View& view = _scene.Change();
    const bool isSame = view.minOpacity == leastOpacity && view.glareOpacity == limited;
    view.minOpacity = leastOpacity;
    view.glareOpacity = limited;
    if (!isSame)
        UpdateView();
}

void PassDrawing::BringNearer(bool on)
{
    if (std::exchange(_isNearer, on) != on)
        UpdateView(); // what stays on the card is drawn without asking for the painter
}

/// Without a test depths are not written either, so the test stays on and lets all pass.
void PassDrawing::UseDepth(bool on)
{
    if (!on)
        _state.SetDepthFunc(GL_ALWAYS);
}

void PassDrawing::SetAllInDepth(bool on)
{
    if (_stream < QRTDefaultIn2DMode || _stream > QRTLastPriority)
        return;
    _painter.Flush();
    _state.SetDepthFunc(on ? GL_LEQUAL : GL_ALWAYS);
    _state.DepthMask(on);
}

void PassDrawing::SetHalfTransparent(bool on)
{
    _painter.Flush();
    SetBlend(on || GetStreamState(_stream).blends);
}

void PassDrawing::DrawOpaqueAmongGlass(const std::function<void()>& draw)
{
    _painter.Flush();
    const std::vector<Pass> passes = _painter.GetPasses();
    _painter.SetPassesOfPlay({{.drawn = Pass::Drawn::Backs}, {.drawn = Pass::Drawn::Fronts}});
    _state.DepthMask(1);
    draw();
    _painter.Flush();
    _state.DepthMask(0);
    _painter.SetPassesOfPlay(passes);
}

void PassDrawing::PushFence(const Affine& toPolygon, const float* points, int count)
{
    _scene.PushFence(toPolygon, points, count);
    UpdateView(); // as for cuts
}

void PassDrawing::PopFence()
{
    _scene.PopFence();
    UpdateView();
}

bool PassDrawing::HavePlanesChanged() const
{
    return _planeChanges != _state.GetPlaneChanges();
}

void PassDrawing::UpdateView()
{
    _planeChanges = _state.GetPlaneChanges();
    _scene.Update(_state.GetPlanes());
    View& shared = _scene.Change();
    const bool isUncut = IsClosing(); // cut faces were cut before
    shared.cutNodeCount = isUncut ? 0 : static_cast<int>(_cuts.GetNodes().size());
    const RoundCut round = isUncut ? RoundCut() : _cuts.GetRoundCut();
    shared.roundCutPlace = round.place;
    shared.roundCutAxis = round.axis;
    shared.roundCutInner = round.inner;
    shared.roundCutOuter = round.outer;
    shared.roundCutNode = round.node;
    std::vector<View::Four> table;
    for (const CutNode& node : _cuts.GetNodes())
        table.insert(table.end(), {node.plane, node.ways});
    _painter.SetCuts(std::move(table));
    View view = shared;
    view.areLinesAlone = _areLinesAlone;
    view.areLinesOnFaces = !_areLinesAlone && _borders == CutBorders::OnFaces;
    constexpr float OfHalf = LineDepths::OfHalf;
    const float hair = OfHalf * LineDepths::GetHair(view), hairOfLines = OfHalf * LineDepths::GetHairOfLines(view);
    const bool isNearer = _isNearer && !isUncut;
    if (isNearer)
        LineDepths::BringNearer(view, _stream == QRTTransparent ? LineDepths::GetStepOfGlass(view)
                                                                : LineDepths::GetStepOfHighlights(view));
    if (isNearer && _stream != QRTTransparent)
        view.highlightedFaceOffset = OfHalf * LineDepths::GetStepBackOfHighlights(shared);
    const bool isFine = isNearer && _stream != QRTTransparent && view.IsPerspective();
    view.isAllHighlighted = isFine;
    const float ofLines = isNearer && !isFine && !isUncut ? 0 : LineDepths::OfLines;
    view.lineOffset = ofLines * hair;
    view.lineOffsetByPixel = ofLines * hairOfLines;
    view.isNearer = isNearer;
    view.outlineOffset = isNearer ? OfHalf * LineDepths::GetHairOfOutlines(shared) : 0;
    view.areOutlinesExact = isNearer && _areOutlinesExact;
    _painter.SetView(view);
}

} // namespace QRTInternal
