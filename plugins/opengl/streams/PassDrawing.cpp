#include "opengl/streams/PassDrawing.h"
#include "opengl/shaders/ShaderTexts.h"

#include "clipping/CutOrder.h"
#include "mathematics/QRTMathVector.h"
#include "opengl/meshes/Symbols.h"
#include "opengl/sections/CutEdges.h"
#include "opengl/shaders/LineDepths.h"
#include "opengl/sheets/PlaceOnView.h"
#include "opengl/streams/QRTGLStateMachine.h"
#include "opengl/targets/KeptScene.h"
#include "primitives3d/QRT3DBoundingGP.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <span>
#include <utility>

namespace QRTInternal {

namespace {

View::Four Normalised(const std::array<float, 3>& vector, float last)
{
    const float size = std::hypot(vector[0], vector[1], vector[2]);
    const float factor = size > 0 ? 1 / size : 0;
    return {vector[0] * factor, vector[1] * factor, vector[2] * factor, last};
}

/// Moves all sides of a polygon outwards.
void Widen(std::span<View::Four> points, float step)
{
    const auto getWay = [&](std::size_t from, std::size_t to) {
        return QRTMathVector2Df(points[to][0] - points[from][0], points[to][1] - points[from][1]);
    };
    std::vector<QRTMathVector2Df> sides; // from each corner to the next one, of length 1
    float area = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const std::size_t next = (i + 1) % points.size();
        const QRTMathVector2Df side = getWay(i, next);
        const float length = std::hypot(side.x, side.y);
        area += getWay(0, i) ^ getWay(0, next);
        sides.push_back(length > 0 ? side / length : sides.empty() ? QRTMathVector2Df() : sides.back());
    }
    constexpr float Sharpest = 0.1f;
    const float outwards = area < 0 ? -step : step;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const QRTMathVector2Df &last = sides[(i + points.size() - 1) % points.size()], &next = sides[i];
        const QRTMathVector2Df along = (last + next) * (outwards / std::max(1 + last * next, Sharpest));
        points[i][0] += along.y;
        points[i][1] -= along.x;
    }
}

/// A small part of a pixel, in the polygon's own units: lines that run on a fence lie within.
float GetHairOfFence(const View& view, const Affine& toPolygon)
{
    constexpr float Part = 0.05f;
    const auto& [x, y, height] = toPolygon.columns;
    const float away = view.IsPerspective() ? std::abs(height[3]) / std::hypot(height[0], height[1], height[2]) : 1;
    const float pixels = std::hypot(view.projection[0] * view.size[0], view.projection[1] * view.size[1]) / 2;
    const float hair = Part * away / pixels * std::hypot(x[0], x[1], x[2]);
    return std::isfinite(hair) ? hair : 0;
}

/// Round the middle of a polygon's corners: one that lies within, and one around. See View.
View::Four GetCircles(std::span<const View::Four> points)
{
    constexpr float Margin = 1e-3f;
    float x = 0, y = 0;
    for (const View::Four& point : points) {
        x += point[0] / static_cast<float>(points.size());
        y += point[1] / static_cast<float>(points.size());
    }
    float nearest = std::numeric_limits<float>::infinity(), farthest = 0;
    bool isInside = false;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const View::Four &a = points[i], &b = points[(i + 1) % points.size()];
        const float toX = x - a[0], toY = y - a[1], wayX = b[0] - a[0], wayY = b[1] - a[1];
        const float length = wayX * wayX + wayY * wayY;
        const float place = length > 0 ? std::clamp((toX * wayX + toY * wayY) / length, 0.f, 1.f) : 0;
        nearest = std::min(nearest, std::hypot(toX - place * wayX, toY - place * wayY));
        farthest = std::max(farthest, std::hypot(toX, toY));
        isInside ^= (a[1] > y) != (b[1] > y) && x < a[0] + wayX * (y - a[1]) / wayY;
    }
    const float within = isInside ? nearest * (1 - Margin) : 0, around = farthest * (1 + Margin);
    return {x, y, within * within, around * around};
}

} // namespace

void PassDrawing::BeginView(const WayToEye& sceneToEye, const float projection[16], const PixelRectangle& whole,
                            const PixelRectangle& shown, const std::array<float, 2>& shift, float pixelScale)
{
    _state.SetDepthFunc(GL_LEQUAL); // some passes play streams without their brackets
    _painter.Flush();
    _painter.ForgetCapOutlines();
    _painter.ExpectGlass(false);
    _painter.ShowColours(true);
    _painter.SetWireWidth(std::max(std::round(pixelScale), 1.f));
    _sceneToEye = sceneToEye;
    std::memcpy(_view.projection, projection, sizeof _view.projection);
    _view.size = {static_cast<float>(whole.width), static_cast<float>(whole.height)};
    _view.origin = {static_cast<float>(whole.x), static_cast<float>(whole.y)};
    _view.sampleShift = shift;
    _view.symbolSize = std::round(SymbolSize * pixelScale);
    _view.minOpacity = 0;
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    _view.sampleCount = samples <= View::MaxSamples ? samples : 0;
    for (int i = 0; i < _view.sampleCount; ++i) {
        float place[2];
        glGetMultisamplefv(GL_SAMPLE_POSITION, static_cast<GLuint>(i), place);
        _view.samples[i] = {place[0] - 0.5f, place[1] - 0.5f};
    }
    _lights.clear();
    _framePlanes.clear();
    _cuts.Clear();
    _cutLevels.clear();
    _sections->BeginView();
    _caps.clear();
    _closedCuts.clear();
    _fences.clear();
    _isSilent = _isNearer = _hasPlanes = _hasCaps = _hasOwnDepths = _areMarksDrawn = false;
    _painter.ShowMarks(CallDrawer::Marks::WithAll);
    _viewChanged = true;
    glViewport(whole.x, whole.y, whole.width, whole.height);
    glScissor(shown.x, shown.y, shown.width, shown.height);
    glEnable(GL_SCISSOR_TEST);
}

void PassDrawing::EndView()
{
    _painter.Rest();
    glDisable(GL_SCISSOR_TEST);
}

void PassDrawing::SetGlow(float ofShine, float ofItself)
{
    _view.glowOfShine = ofShine;
    _view.glowOfColour = ofItself;
    _viewChanged = true;
}

void PassDrawing::SetMirror(const Vec3& normal, float offset)
{
    _view.mirrorNormal = normal;
    _view.mirrorOffset = offset;
    _viewChanged = true;
}

/// The eye that chose the levels may be another one: that of the scene, while a light looks at it.
void PassDrawing::SetLeafView(const QRTLeafView& view)
{
    const QRTMathVectorf& sight = view.sight;
    const double plane[] = {sight.x, sight.y, sight.z, -(sight * QRTMathVectorf(view.eye))};
    View::Four depth = GetPlaneInEye(plane);
    const std::array<float, 3> ahead = _sceneToEye.Turn(sight.x, sight.y, sight.z);
    const float unit = depth[0] * ahead[0] + depth[1] * ahead[1] + depth[2] * ahead[2];
    if (unit > 0)
        for (float& value : depth)
            value /= unit;
    const float* const column = _sceneToEye.fromCenter.columns[0];
    const float scale = 1 / std::hypot(column[0], column[1], column[2]);
    if (depth == _view.levelPlane && view.sagAhead == _view.levelTolerance && view.ofRadius == _view.levelRadiusShare &&
        scale == _view.levelScale)
        return;
    _view.levelPlane = depth;
    _view.levelTolerance = view.sagAhead;
    _view.levelRadiusShare = view.ofRadius;
    _view.levelScale = scale;
    _viewChanged = true;
}

void PassDrawing::SetAmbientLight(float red, float green, float blue)
{
    _ambientLight = {red, green, blue};
    _viewChanged = true;
}

void PassDrawing::AddLight(const PassLight& light)
{
    if (_lights.size() == View::MaxLights) {
        const auto lastOfScene = std::ranges::find(_lights.rbegin(), _lights.rend(), false, &PassLight::isOfView);
        if (!light.isOfView || lastOfScene == _lights.rend())
            return;
        _lights.erase(std::prev(lastOfScene.base()));
    }
    _lights.push_back(light);
    _viewChanged = true;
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
    _painter.PutHighlightsLast(stream == QRTHiddenEdges);
    _painter.HideByPictures(stream == QRTTransparent ? _pictures : CallDrawer::Pictures::Whole, _hasPlanes);
    _painter.ShadeSurfaces(stream <= QRTTransparent ? _shadowsOnSurfaces : 0);
    _painter.SetPicture(picture);
    _painter.CoverBlurredLines((stream == QRTFurtiveInDepth || stream == QRTFurtive) && picture.IsMean());
    _state.SetDepthTest(1);
    _state.SetDepthFunc(rule.depthTest);
    UseDepth(rule.testsDepth);
    _state.DepthMask(rule.writesDepth);
    const bool isOverScene = QRTDefaultIn2DMode <= stream && stream <= QRTLastPriority && !allInDepth;
    glDepthRange(0, isOverScene ? 0 : 1);
    _painter.KeepMarksOnTop(isOverScene);
    SetBlend(rule.blends);
    _state.BlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    BringNearer(rule.coversSame);
    BeginDashesTogether(stream == QRTHiddenEdges && _marksHiddenCaps);
    if (allInDepth)
        SetAllInDepth(true);
    if (ShowsLinesAlone() && stream == QRTInDepth)
        _faceDepths = picture.CopyDepths(quad);
    const bool showsFaces = ShowsLinesAlone() && (stream == QRTInDepth || stream == QRTHiddenEdges);
    _painter.ShowFaceDepths(isHighlight ? picture.GetFaces() : showsFaces ? _faceDepths : 0, stream == QRTHiddenEdges);
    _painter.StandOnGlass(isHighlight ? picture.GetFacesAndGlass() : 0);
    if (_painter.ShowsMarksAlone())
        return;
    _areFacesKept = stream == QRTInDepth && std::exchange(_areMarksDrawn, false);
    _painter.ShowMarks(_areFacesKept ? CallDrawer::Marks::LeftOut : CallDrawer::Marks::WithAll);
    if (stream == QRTInDepth)
        _painter.TellCapOutlines();
    if (_painter.HasCapOutlines() && (stream == QRTInDepth || (stream == QRTHiddenEdges && _marksHiddenCaps))) {
        FadeEdges(picture);
        BeginLines(picture, quad, stream == QRTInDepth);
        UpdateView();
        if (stream == QRTInDepth)
            _painter.HideUnderFaces(_faceDepths ? _faceDepths : picture.CopyDepths(quad), false, _hasCaps, false);
        _painter.DrawCapOutlines(stream == QRTHiddenEdges, AreCapLinesBlack());
    }
}

/// Where the scene's origin is seen, so that they go with the scene.
void PassDrawing::BeginDashesTogether(bool on)
{
    Vec2 start = {0, 0};
    const std::array<float, 3> origin = _sceneToEye(0, 0, 0);
    const auto project = [&](int i) {
        const float* const column = _view.projection + i;
        return origin[0] * column[0] + origin[1] * column[4] + origin[2] * column[8] + column[12];
    };
    constexpr float Farthest = 1e5f; // beyond it pixels are rounded away
    for (int i = 0; on && i < 2 && project(3) > 0; ++i) {
        const float pixel = (project(i) / project(3) * 0.5f + 0.5f) * _view.size[i];
        start[i] = std::abs(pixel) < Farthest ? pixel : 0;
    }
    const bool haveChanged = _view.haveDashesOneStart != on || _view.dashStart != start;
    _view.haveDashesOneStart = on;
    _view.dashStart = start;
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

void PassDrawing::LeaveDepths()
{
    _painter.PutHighlightsLast(true);
    _state.DepthMask(0);
}

void PassDrawing::HideUnderFaces(Picture& picture, ScreenQuad& quad, bool areAmongEdges)
{
    if (!std::exchange(_knowsFaces, true))
        _painter.HideUnderFaces(_areFacesKept                                                ? picture.GetFaces()
                                : _stream == QRTInDepth && (_hasPlanes || ShowsLinesAlone()) ? _faceDepths
                                                                                             : picture.CopyDepths(quad),
                                areAmongEdges, _hasCaps && _hasPlanes, picture.AreLinesApart());
}

void PassDrawing::ShowUnderFaces(Picture& picture)
{
    const GLuint faces = picture.GetFaces();
    if (!faces)
        return;
    _painter.HideUnderFaces(faces, false, _hasCaps, false, true);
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

void PassDrawing::BeginPlanes(Picture& picture, ScreenQuad& quad, CrowdedEdges& edges, bool isOverOthers)
{
    _painter.HideBodyLines(_tellsPlanes ? &picture : nullptr, &quad, _widthOfFading > 0 ? &edges : nullptr);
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
    _hasCaps = true; // perhaps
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

/// They know how near the glass is, to stand on it as on faces. Where both lie in one place they come first, as lines do.
void PassDrawing::DrawMarksUnderGlass(Picture& picture, ScreenQuad& quad, const std::function<void()>& drawGlass,
                                      const std::function<void()>& drawMarks)
{
    _painter.Flush();
    const GLuint glass = picture.FindDepths(quad, [&] {
        _painter.ShowMarks(CallDrawer::Marks::LeftOut);
        _painter.ShowColours(false);
        _state.ColorMask(0, 0, 0, 0);
        _painter.HideByPictures(CallDrawer::Pictures::Whole, false);
        _state.DepthMask(1);
        drawGlass();
        _painter.ShowColours(true);
        _state.ColorMask(1, 1, 1, 1);
    });
    if (glass) {
        _painter.ShowMarks(CallDrawer::Marks::Alone);
        BeginStream(QRTInDepth, false, picture, quad);
        _painter.StandOnFaces(picture.CopyDepths(quad));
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
        _painter.ShowMarks(CallDrawer::Marks::WithAll);
    }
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
    _painter.ForgetCapOutlines(); // these show already
    _state.SetStencilTest(0);
    _state.StencilMask(~0u);
}

/// The steps of Painter::Flush, each for all that it draws.
void PassDrawing::DrawGlassAsOne(const std::function<void()>& drawGlass, bool hasLeaves)
{
    if (_pictures == CallDrawer::Pictures::Parted) {
        _painter.HideByPictures(CallDrawer::Pictures::First, _hasPlanes);
        drawGlass();
        _painter.HideByPictures(CallDrawer::Pictures::Rest, _hasPlanes);
    }
    if (hasLeaves) // which have no pictures
        _painter.ExpectGlass(true);
    for (const std::uint32_t side : {ProgramKind::Backs, ProgramKind::Fronts}) {
        _painter.ShowSide(side);
        _sections->ForgetStream();
        drawGlass();
    }
    _painter.ShowSide(0);
    if (_painter.AwaitsBorders()) {
        _painter.HideByPictures(CallDrawer::Pictures::Borders, _hasPlanes);
        drawGlass();
    }
    if (_painter.AwaitsHiding()) {
        _painter.HideByPictures(CallDrawer::Pictures::Hiding, _hasPlanes);
        drawGlass();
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
    _painter.MarkFadingEdges(_widthOfFading, _pixels);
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

void PassDrawing::KeepToPixels(const CallDrawer::Pixels& pixels)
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
        _painter.HideByPictures(_pictures, _hasPlanes);
    }
    const Picture::Rods rods = picture.OpenRods(quad);
    _painter.StayBehindRods(rods.colours, rods.depths);
}

void PassDrawing::EndFading(Picture& picture, CrowdedEdges& edges)
{
    if (!std::exchange(_areEdgesFading, false))
        return;
    _painter.MarkFadingEdges(0, {});
    MarkPixels(0);
    picture.FadeEdges(edges, static_cast<int>(std::max(std::round(_view.symbolSize / SymbolSize), 1.f)),
                      LineDepths::GetPixels(_view));
}

void PassDrawing::StandOnFaces(Picture& picture, ScreenQuad& quad)
{
    if ((_stream != QRTHighlightedInDepth && _stream != QRTFurtiveInDepth) || std::exchange(_knowsFaces, true))
        return;
    const GLuint faces = picture.GetFaces();
    _painter.StandOnFaces(faces ? faces : picture.CopyDepths(quad));
}

void PassDrawing::ShowPicturesAlone(bool on)
{
    _painter.ShowPicturesAlone(on);
    _state.DepthMask(on);
}

void PassDrawing::BeginList(const StreamPlan& plan, Picture& picture, ScreenQuad& quad, CrowdedEdges& edges)
{
    if (plan.showsPicturesAlone)
        ShowPicturesAlone(true);
    _painter.SetFilling(GL_FILL);
    _painter.PutWiresOnFaces(plan.areWiresOnFaces);
    for (int i = 0; i < static_cast<int>(StreamStep::Count); ++i)
        if (const auto step = static_cast<StreamStep>(i); plan.Has(step))
            Do(step, picture, quad, edges);
    if (plan.clampsDepth)
        glEnable(GL_DEPTH_CLAMP);
}

void PassDrawing::Do(StreamStep step, Picture& picture, ScreenQuad& quad, CrowdedEdges& edges)
{
    using enum StreamStep;
    switch (step) {
    case RecordPlanes:
    case RecordOwnPlanes:
        return BeginPlanes(picture, quad, edges, step == RecordOwnPlanes);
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
        return LeaveDepths();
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
        glDisable(GL_DEPTH_CLAMP);
    if (plan.showsPicturesAlone)
        ShowPicturesAlone(false);
}

void PassDrawing::EndStream()
{
    _painter.Flush();
    _painter.HideByPictures(CallDrawer::Pictures::Whole, false);
    _painter.HideBodyLines(nullptr, nullptr, nullptr);
    _painter.StayBehindRods(0, 0);
    BringNearer(false);
    glDepthRange(0, 1);
    _painter.KeepMarksOnTop(false);
    if (std::exchange(_hasOwnCapLines, false)) {
        _painter.DrawCapOutlines(false, false); // before those of glass, which are as near
        _painter.ForgetCapOutlines();
    }
    if (std::exchange(_recordsPlanes, false))
        Picture::RecordPlanes(false);
}

void PassDrawing::SetBlend(bool on)
{
    _state.SetBlend(on);
    _painter.SeeThrough(on);
    constexpr float All = 2;
    const float leastOpacity = _keepsAlpha && !on, limited = _keepsGlare ? static_cast<float>(on) : All;
    const bool isSame = _view.minOpacity == leastOpacity && _view.glareOpacity == limited;
    _view.minOpacity = leastOpacity;
    _view.glareOpacity = limited;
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

void PassDrawing::SetFramePlanes(Planes planes)
{
    _framePlanes = std::move(planes);
    _viewChanged = true;
}

void PassDrawing::OpenCut(const QRTSectionTree& tree, const WayToEye& toEye, const QRTSectionTree& inScene)
{
    _painter.Flush();
    _cutLevels.push_back({!_isSilent, _isSilent});
    if (!_isSilent)
        _cuts.Push(tree, toEye, inScene);
    _isSilent |= HasSections() && IsClosing(); // it has closed its own before
    UpdateView();                              // what stays on the card is drawn without asking for the painter
}

Painter::CapLines PassDrawing::GetCapLines() const
{
    const bool areLeftOut = _hasCapLinesOfHighlightsAlone && _stream != QRTHighlightedInDepth;
    return areLeftOut ? Painter::CapLines::Later : _capLines;
}

void PassDrawing::DrawOpaqueAmongGlass(const std::function<void()>& draw)
{
    _painter.Flush();
    _painter.ShowSide(0);
    _state.DepthMask(1);
    draw();
    _painter.Flush();
    _state.DepthMask(0);
    _painter.ShowSide(ProgramKind::Backs);
}

/// Solids are drawn in stream 3, transparent ones in 5, highlighted ones in 42, furtive ones in 44. Among drawn lines open surfaces
/// end in one too.
void PassDrawing::BeginClosing()
{
    _painter.Flush();
    // A cut within one that is being closed has closed its own before
    _isSilent |= !_caps.empty() || _painter.ShowsPicturesAlone() || (_painter.ShowsBacksAlone() && !HasSections()) ||
                 !_painter.ShowsMarksWithAll();
    if (_isSilent)
        return;
    constexpr int WithSolids[] = {QRTSolids, QRTTransparent, QRTHighlightedInDepth, QRTFurtiveInDepth};
    if (HasSections()) {
        const bool areSheets = _stream == QRTSurfaces && HasCapLines();
        _isSilent = !areSheets && !std::ranges::count(WithSolids, _stream);
        if (_isSilent)
            return;
        _caps.emplace_back();
        const bool isHighlight = _stream == QRTHighlightedInDepth || _stream == QRTFurtiveInDepth;
        _sections->BeginSolids(_cuts.GetNodes(), areSheets     ? KeptSections::Sheets
                                                 : isHighlight ? KeptSections::Highlighted
                                                               : KeptSections::Solids);
        UpdateView();
        return;
    }
    const bool hasLines = (QRTSolids <= _stream && _stream <= QRTTransparent) || _stream == QRTHighlightedInDepth;
    if (_stream == QRTHighlightedInDepth && !std::exchange(_hasOwnCapLines, true))
        _painter.ForgetCapOutlines();
    _painter.SetCapLines(hasLines ? GetCapLines() : Painter::CapLines::None, AreCapLinesBlack());
    _cuts.BeginClosing();
    _faces = FindFaces(_cuts.GetPlanes(), _cuts.GetNodes(), _view.projection);
    if (std::ranges::count(WithSolids, _stream))
        FindCaps();
    if (_painter.OutlinesCaps())
        _caps.emplace_back().place = _view.GetPlace();
    if (_stream == QRTHighlightedInDepth)
        std::ranges::reverse(_caps); // it begins with the last one of solids, which may lie on top
    if (_caps.empty())
        _isSilent = true;
    else
        BeginCap();
}

/// The last one comes first: so the farthest layer does.
void PassDrawing::FindCaps()
{
    std::vector<CutStack::Cap> found;
    for (CutStack::Cap& cap : _cuts.GetCaps(_view, _faces, _stream == QRTTransparent)) {
        int layers = 1;
        if (cap.hasLayers) {
            _caps = {cap};
            FindClosed();
            UpdateView();
            layers = _painter.CountCapLayers(GetCapFaces());
        }
        for (cap.layer = layers; cap.layer-- > 0;)
            found.push_back(cap);
    }
    _caps = std::move(found);
}

CapPainter::Faces PassDrawing::GetCapFaces() const
{
    const CutStack::Cap& cap = _caps.back();
    return {cap.place, cap.planes.size() > 1 ? static_cast<int>(cap.corners.size()) : 0, cap.layer};
}

/// Highlighted ones have the lowest numbers: they cover themselves.
constexpr std::uint32_t NumbersOfHighlights = CutOrder::Prime / 4;

/// The same one has the same number whenever the content comes again. Among glass, highlighted ones come with all others.
void PassDrawing::BeginSolid(std::uint32_t key, bool isHighlighted)
{
    if (HasSections() && IsClosing())
        _sections->BeginSolid(key);
    if (IsClosing())
        _cutOrder = CutOrder::AddNumber(
            key, CountSolids(1) - (isHighlighted && _stream == QRTTransparent ? NumbersOfHighlights : 0));
    else if (HasEdgesAtCuts())
        _cutOrder = key;
    _cutColour.reset();
    _cutPicture.reset();
    _walls = nullptr;
    _skipsFaces = false;
}

std::uint32_t PassDrawing::GetCutColour(std::uint32_t ofFace)
{
    if (!_cutColour)
        _cutColour = ofFace;
    return *_cutColour;
}

std::uint32_t PassDrawing::GetCutPicture(std::uint32_t ofFace)
{
    if (!_cutPicture)
        _cutPicture = ofFace;
    return *_cutPicture;
}

void PassDrawing::CountSolidsAnew()
{
    _solidCount = _stream == QRTHighlightedInDepth ? 0 : NumbersOfHighlights;
}

/// Of other cuts than the last one highlighted parts and glass ask what lies on top.
void PassDrawing::ExpectOnCaps(bool highlights, bool glass)
{
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    const PixelRectangle part = GetDrawnPart();
    const float pixels = static_cast<float>(part.x + part.width) * static_cast<float>(part.y + part.height);
    const int most = CapLayers::GetMostCaps(pixels * static_cast<float>(std::max(samples, 1)));
    _mostClosedCuts = highlights || glass ? most : 1;
    _areCapsHighlighted = highlights;
}

/// Solids may lie on top of glass that the same cut ends, and of highlighted ones, where they show already. These cover glass, which
/// therefore has a place of its own.
CapPainter::Former PassDrawing::FindFormer(const ClosedCut& now) const
{
    using enum CapPainter::Former::Kind;
    const bool isHighlight = now.stream == QRTHighlightedInDepth, isGlass = now.stream == QRTTransparent;
    const int count = static_cast<int>(_closedCuts.size());
    int solids = count; // none
    for (int place = 0; place < count && solids != _lastClosed; ++place) {
        const ClosedCut& known = _closedCuts[place];
        if (known.nodes != now.nodes || known.planes != now.planes || known.layer != now.layer)
            continue;
        if (isHighlight && known.stream != QRTTransparent)
            return {known.stream != now.stream ? Drawn : Same, place};
        if (isGlass && known.stream != QRTTransparent)
            solids = place;
        else if (!isHighlight && (place == _lastClosed || known.stream == now.stream))
            return {place == _lastClosed ? Same : Other, place};
    }
    if (solids < count)
        return {Drawn, _areCapsHighlighted && count < _mostClosedCuts ? count : solids, solids};
    return {Other, std::min(count, _mostClosedCuts - 1)};
}

void PassDrawing::BeginCap()
{
    _expected = {};
    CountSolidsAnew();
    FindClosed();
    UpdateView();
    if (_view.capPlaneCount + _view.capEdgeCount == 0) { // rims alone: what lies on top stays known
        _painter.BeginCap({}, GetCapFaces());
        return;
    }
    ClosedCut now{_cuts.GetNodes(), _caps.back().planes, _caps.back().layer, _stream};
    const CapPainter::Former former = FindFormer(now);
    _painter.BeginCap(former, GetCapFaces());
    _lastClosed = former.place;
    _closedCuts.resize(std::max<std::size_t>(_closedCuts.size(), _lastClosed + 1));
    _closedCuts[_lastClosed] = std::move(now);
    _hasCaps = true;
}

CutLeaves PassDrawing::FindCutLeaves(const WayToEye& toEye) const
{
    if (_caps.empty() || HasSections())
        return {_cuts.GetPlanes(), toEye.GetMatrix()};
    const CutStack::Cap& cap = _caps.back();
    const std::span rims = std::span(_closed).first(2 * static_cast<std::size_t>(_view.capRimCount));
    return {_cuts.GetPlanes(), cap.planes.empty() ? rims : cap.rims, _closedEdges, GetBeside(_view, cap.place),
            toEye.GetMatrix()};
}

/// In which solids or their borders end.
std::vector<View::Four> PassDrawing::GetClosedPlanes() const
{
    if (!_caps.back().planes.empty())
        return _caps.back().planes;
    std::vector<View::Four> planes;
    for (std::size_t i = 0; i < static_cast<std::size_t>(_view.capRimCount); ++i)
        planes.push_back(_closed[2 * i]);
    for (const CutEdge& edge : _closedEdges)
        planes.push_back(edge.first);
    return planes;
}

/// Faces of one solid share their points.
bool PassDrawing::ExpectInCap(QRT3DBoundingGP& surface, const WayToEye& toEye)
{
    if (!IsClosing() || HasSections())
        return false;
    const void* const buffer = surface.GetVertexBuffer();
    const std::pair now(buffer ? buffer : &surface, toEye);
    if (_expected == now)
        return true;
    int allocated = 0, count = 0;
    float* points = nullptr;
    surface.GetVertices(&allocated, &points, &count);
    const bool isKnown = points && count > 0;
    if (isKnown) {
        const Affine matrix = toEye.GetMatrix();
        const std::span<const float> all(points, static_cast<std::size_t>(count));
        _painter.ExpectInCap(PlaceOnView(_view, matrix).Find(FindSlices(GetClosedPlanes(), all, matrix)));
        _expected = now;
    }
    surface.ClearVertices(&allocated, &points, &count);
    return isKnown;
}

/// As a rule many of them lie where others do. Large ones may be long, and cut across.
void PassDrawing::ExpectInCap(const QRTLeafRun& leaves, const WayToEye& toEye)
{
    constexpr int Large = 1 << 16; // pixels
    const PlaceOnView places(_view, toEye.GetMatrix());
    const PixelRectangle known = _painter.GetCapPlace();
    const QRTLeafBounds& bounds = leaves.block->bounds;
    const PixelRectangle all = places.Find(bounds.center, bounds.outerRadius);
    if ((all | known) == known)
        return;
    PixelRectangle place;
    const QRTSphereArray& spheres = leaves.block->spheres;
    for (std::uint32_t i = 0; i < leaves.chosen.count; ++i) {
        const std::uint32_t leaf = leaves.chosen[i];
        PixelRectangle part = places.Find(spheres.GetCenter(leaf), spheres.GetRadius(leaf));
        if (std::int64_t{part.width} * part.height > Large && (place | part) != place) {
            const Affine leafToEye = Affine::FromRows(leaves.block->matrices[leaf].GetMatrix()) * toEye.GetMatrix();
            const std::vector<std::span<const float>> surfaces = GetSurfacePoints(leaves.block->GetContent(leaf));
            PixelRectangle slices;
            for (const std::span<const float> points : surfaces)
                slices = slices | places.Find(FindSlices(GetClosedPlanes(), points, leafToEye));
            part = surfaces.empty() ? part : part & slices;
        }
        place = place | part;
    }
    _painter.ExpectInCap(place & all);
}

bool PassDrawing::HasEdgesAtCuts() const
{
    return _stream >= QRTInDepth && !_cuts.GetNodes().empty();
}

bool PassDrawing::GoOnClosing()
{
    if (_isSilent || _caps.empty())
        return false;
    if (HasSections()) {
        if (!_sections->AreTold()) {
            _sections->Find();
            _hasCaps = true;
            return true;
        }
        _painter.Flush();
        _caps.clear();
        return false;
    }
    CountSolidsAnew();
    if (!_painter.EndCap())
        return true;
    _caps.pop_back();
    if (_caps.empty())
        return false;
    BeginCap();
    return true;
}

void PassDrawing::CloseCut()
{
    if (_cutLevels.empty())
        return;
    _painter.Flush();
    if (_cutLevels.back().isOpen)
        _cuts.Pop();
    _isSilent = _cutLevels.back().wasSilent;
    _cutLevels.pop_back();
    UpdateView();
}

void PassDrawing::PushFence(const Affine& toPolygon, const float* points, int count)
{
    Fence fence{toPolygon, {}};
    for (int i = 0; i < count; ++i)
        fence.points.push_back({points[2 * i], points[2 * i + 1]});
    _fences.push_back(std::move(fence));
    UpdateView(); // as for cuts
}

void PassDrawing::PopFence()
{
    if (!_fences.empty())
        _fences.pop_back();
    UpdateView();
}

bool PassDrawing::HavePlanesChanged() const
{
    return _planeChanges != _state.GetPlaneChanges();
}

/// A plane of the scene by its equation; kept is where that is positive.
View::Four PassDrawing::GetPlaneInEye(const double* plane) const
{
    const double size = plane[0] * plane[0] + plane[1] * plane[1] + plane[2] * plane[2];
    float point[3], normal[3];
    for (int i = 0; i < 3; ++i) {
        normal[i] = static_cast<float>(plane[i]);
        point[i] = static_cast<float>(size > 0 ? -plane[i] * plane[3] / size : 0);
    }
    return _sceneToEye.TurnPlane(point, normal);
}

/// Which planes and edges the card needs for it.
void PassDrawing::FindClosed()
{
    _closed.clear();
    _closedEdges.clear();
    _closedNodes = _cuts.GetNodes().size();
    if (const CutStack::Cap& cap = _caps.back(); !cap.planes.empty()) {
        if (cap.planes.size() > 1)
            _closed.push_back(cap.front);
        _closed.insert(_closed.end(), cap.planes.begin(), cap.planes.end());
        _view.capPlaneCount = static_cast<int>(_closed.size());
        _view.capRimCount = _view.capEdgeCount = 0;
        if (_painter.OutlinesCaps()) { // their rims too, as far as solids on top leave them
            _closed.insert(_closed.end(), cap.rims.begin(), cap.rims.end());
            _view.capRimCount = static_cast<int>(cap.planes.size());
        }
        if (cap.planes.size() > 1)
            _closed.insert(_closed.end(), cap.corners.begin(), cap.corners.end());
        return;
    }
    const std::vector<CutPlane>& planes = _cuts.GetPlanes();
    const bool isOpen = _stream == QRTSurfaces;
    for (std::size_t i = 0; i < planes.size(); ++i)
        if (!_faces[i].faces.empty() &&
            (isOpen || !CutStack::HasCap(_faces[i], _view.IsPerspective(), _stream == QRTTransparent)))
            _closed.insert(_closed.end(), {planes[i].plane, _faces[i].FindStrip()});
    if (!isOpen)
        _closedEdges = FindEdges(planes, _faces, _view.projection);
    _view.capPlaneCount = 0;
    _view.capRimCount = static_cast<int>(_closed.size() / 2);
    _view.capEdgeCount = static_cast<int>(_closedEdges.size());
    for (const CutEdge& edge : _closedEdges)
        _closed.insert(_closed.end(), {edge.from, edge.to, edge.first, edge.second});
}

void PassDrawing::UpdateView()
{
    _viewChanged = false;
    _planeChanges = _state.GetPlaneChanges();
    std::vector<PassLight> lights = _lights;
    if (lights.empty()) {             // white, from the eye, and as strong as full surfaces allow
        constexpr float Shine = 0.3f; // surfaces that face the eye keep their colour
        PassLight light = {{0, 0, 1}, {}, {}};
        for (int i = 0; i < 3; ++i) {
            light.colour[i] = std::max(1 - _ambientLight[i], 0.5f);
            light.shine[i] = Shine * light.colour[i];
        }
        lights.push_back(light);
    }
    const auto isDemanding = [](const PassLight& light) {
        return !light.isDirectional || light.cone >= -1 || light.fades[3] > 0 ||
               light.shine != std::array<float, 3>{0, 0, 0};
    };
    _view.shiningLightCount =
        static_cast<int>(std::ranges::stable_partition(lights, isDemanding).begin() - lights.begin());
    const auto four = [](const std::array<float, 3>& three, float last) {
        return View::Four{three[0], three[1], three[2], last};
    };
    _view.lightCount = static_cast<int>(lights.size());
    _view.ambientLight = _ambientLight;
    for (std::size_t i = 0; i < lights.size(); ++i) {
        const PassLight& light = lights[i];
        _view.lightPlaces[i] = light.isDirectional ? Normalised(light.place, 0) : four(light.place, 1);
        _view.lightColours[i] = four(light.colour, static_cast<float>(light.shadow));
        _view.lightShines[i] = four(light.shine, 0);
        _view.lightCones[i] = Normalised(light.axis, light.cone);
        _view.lightFades[i] = light.fades;
        for (int k = 0; k < 3; ++k)
            _view.ambientLight[k] += light.ambient[k];
    }

    std::size_t planes = 0;
    for (const View::Four& plane : _framePlanes)
        if (planes < View::MaxPlanes)
            _view.clipPlanes[planes++] = plane;
    for (const double* const plane : _state.GetPlanes())
        if (planes < View::MaxPlanes)
            _view.clipPlanes[planes++] = GetPlaneInEye(plane);
    _view.clipPlaneCount = static_cast<int>(planes);

    std::size_t points = 0;
    for (std::size_t i = 0; i < std::min<std::size_t>(_fences.size(), View::MaxFences); ++i) {
        const Fence& fence = _fences[i];
        for (int column = 0; column < 2; ++column)
            std::copy_n(fence.toPolygon.columns[column], 4, _view.fences[2 * i + column].begin());
        if (fence.points.empty())
            continue;
        if (points == View::MaxFencePoints)
            break;
        const std::size_t first = points, step = (fence.points.size() - 1) / (View::MaxFencePoints - points) + 1;
        for (std::size_t k = 0; k < fence.points.size(); k += step) // of a very fine circle some do
            _view.fencePoints[points++] = {fence.points[k][0], fence.points[k][1], static_cast<float>(i), 0};
        for (std::size_t k = first; k < points; ++k)
            _view.fencePoints[k][3] = static_cast<float>(points);
        const std::span<View::Four> polygon(_view.fencePoints.data() + first, points - first);
        Widen(polygon, GetHairOfFence(_view, fence.toPolygon));
        _view.fenceCircles[i] = GetCircles(polygon);
    }
    _view.fencePointCount = static_cast<int>(points);
    const bool isUncut = HasSections() && IsClosing(); // cut faces were cut before
    _view.cutNodeCount = isUncut ? 0 : static_cast<int>(_cuts.GetNodes().size());
    const RoundCut round = isUncut ? RoundCut() : _cuts.GetRoundCut();
    _view.roundCutPlace = round.place;
    _view.roundCutAxis = round.axis;
    _view.roundCutInner = round.inner;
    _view.roundCutOuter = round.outer;
    _view.roundCutNode = round.node;
    std::vector<View::Four> table;
    for (const CutNode& node : _cuts.GetNodes())
        table.insert(table.end(), {node.plane, node.ways});
    if (_caps.empty()) {
        _view.capPlaneCount = _view.capRimCount = _view.capEdgeCount = _view.innerCutNode = 0;
    } else {
        table.insert(table.end(), _closed.begin(), _closed.end());
        _view.innerCutNode = static_cast<int>(_cuts.GetNodes().size() > _closedNodes ? _closedNodes : 0);
    }
    _painter.SetCuts(std::move(table));
    View view = _view;
    view.areLinesAlone = _areLinesAlone;
    view.areLinesOnFaces = !_areLinesAlone && _capLines == Painter::CapLines::OnFaces;
    constexpr float OfHalf = LineDepths::OfHalf;
    const float hair = OfHalf * LineDepths::GetHair(view), hairOfLines = OfHalf * LineDepths::GetHairOfLines(view);
    const bool isNearer = _isNearer && !isUncut;
    if (isNearer)
        LineDepths::BringNearer(view, _stream == QRTTransparent ? LineDepths::GetStepOfGlass(view)
                                                                : LineDepths::GetStepOfHighlights(view));
    if (isNearer && _stream != QRTTransparent)
        view.highlightedFaceOffset = OfHalf * LineDepths::GetStepBackOfHighlights(_view);
    const bool isFine = isNearer && _stream != QRTTransparent && view.IsPerspective();
    view.isAllHighlighted = isFine;
    if (IsClosing() && ShowsLinesAlone() && _painter.OutlinesCaps())
        view.minOpacity = 1; // what has no colour is told by its opacity
    const float ofLines = isNearer && !isFine && !IsClosing() ? 0 : LineDepths::OfLines;
    view.lineOffset = ofLines * hair;
    view.lineOffsetByPixel = ofLines * hairOfLines;
    view.isNearer = isNearer;
    view.outlineOffset = isNearer ? OfHalf * LineDepths::GetHairOfOutlines(_view) : 0;
    view.areOutlinesExact = isNearer && _areOutlinesExact;
    _painter.SetView(view);
}

} // namespace QRTInternal
