/*
 * Finds what lies under a point, in a polygon or on a ray, by running a picking render that
 * gathers hits in a QRTPickPathList. The first Pick chooses the views under the point, maps and
 * mirrors it, lets the window's picking algorithm run the render and sorts the hits. For a simple
 * pick in 3D it may look a second time beside the cursor, and it picks again after loading a
 * coarse body. The second Pick draws through a copy of a viewpoint placed on the ray. Both set up
 * their render with MakeRender and Prepare, whose settings later calls may override.
 */
#include "command/QRTRecord.h"
#include "looks/ViewModes.h"
#include "picking/QRTDecodeFacesInSelectionTrapRender.h"
#include "picking/QRTPickPathList.h"
#include "picking/QRTPickingInsidePolygonRender.h"
#include "picking/QRTPickingInsideRender.h"
#include "picking/QRTPickingNoInsideRender.h"
#include "picking/QRTPickingNoOutsideRender.h"
#include "picking/QRTPickingNormalRender.h"
#include "picking/QRTPickingOutsideRender.h"
#include "picking/QRTVizPickOptions.h"
#include "picking/SeenHits.h"
#include "reps3d/QRT3DBagRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTEPickingAlgo.h"
#include "support/QRTGraphicWindow.h"
#include "system/As.h"
#include "system/RunsOutOfMemory.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

// What lies under a point of a window, or on a ray.

using namespace QRTInternal;

namespace {

// Given by its middle: {400, 300, 5, 5} reaches from 395 to 405 across and from 295 to 305 down.
struct PickWindow
{
    float x, y, halfWidth, halfHeight; // in pixels
};

template <class Render>
std::unique_ptr<QRTPickingRender> Make(const QRTSupport& support, const PickWindow& at, QRTPickPathList& hits)
{
    return std::make_unique<Render>(support, at.x, at.y, at.halfWidth, at.halfHeight, hits);
}

/// Null: the style has none.
std::unique_ptr<QRTPickingRender> MakeRender(QRTPickingStyle style, const QRTSupport& support, const PickWindow& at,
                                             QRTPickPathList& hits)
{
    // QRTPickInsidePolygon has no case, since Pick builds that render itself with the polygon's
    // points.
    switch (style) {
    case QRTPickSimple:
        return Make<QRTPickingRender>(support, at, hits);
    case QRTPickInside:
        return Make<QRTPickingInsideRender>(support, at, hits);
    case QRTPickNotOutside:
        return Make<QRTPickingNoOutsideRender>(support, at, hits);
    case QRTPickNormal:
        return Make<QRTPickingNormalRender>(support, at, hits);
    case QRTPickOutside:
        return Make<QRTPickingOutsideRender>(support, at, hits);
    case QRTPickNotInside:
        return Make<QRTPickingNoInsideRender>(support, at, hits);
    case QRTPickFacesInTrap:
        return Make<QRTDecodeFacesInSelectionTrapRender>(support, at, hits);
    default:
        return nullptr;
    }
}

// These styles get their hits sorted and may have the nearest body loaded; the others keep the
// hits as the render gathered them.
bool WantsBestHits(QRTPickingStyle style)
{
    return style == QRTPickSimple || style == QRTPickNormal;
}

/// Both kinds of picks see every semantic level, and some bits of the view mode may be the caller's.
void Prepare(QRTPickingRender& render, const QRTPickOptions& options, QRTPickingStyle style, int viewMode)
{
    // A mode from the caller replaces the window's form of view as a whole, so its bits are
    // cleared first. Bits outside FormOfView are dropped, and 0 keeps the window's own mode.
    if (viewMode) {
        render.SetViewMode(FormOfView, 0);
        render.SetViewMode(viewMode & FormOfView, 1);
    } else if (render.ViewMode(WithoutHidden)) { // faces that only hide lines are there too, and what they hide is not
        render.SetViewMode(WithoutHidden, 0);
        render.SetViewMode(HidingFaces, 1);
    }
    constexpr QRTVizSemanticLevel Everything = -1;
    render.SetSemanticLevel(Everything);
    if (!WantsBestHits(style))
        return;
    int subSubElements;
    options.GetSubSubElementsModeForSimplePick(subSubElements);
    render.SetSubSubElementsMode(subSubElements);
}

/// The views of a window in whose part of it a point lies. Where there is none, all are meant.
list<QRTViewpoint> FindViewsAt(const QRTSupport& window, float width, float height, float x, float y)
{
    list<QRTViewpoint> found;
    for (QRTViewpoint* const viewpoint : window.GetListOfViewpoint()) {
        int left, bottom, viewWidth, viewHeight;
        viewpoint->GetGLViewport(left, bottom, viewWidth, viewHeight);
        const float top = height - static_cast<float>(bottom + viewHeight);
        // A view without a size of its own counts as lying under every point.
        const bool isWhole = viewWidth <= 0 || viewHeight <= 0;
        // The borders belong to the view, so a point on the line between two views finds both: x =
        // 400 lies in one from 0 to 400 and in one from 400 to 800.
        if (isWhole || (left <= x && x <= left + viewWidth && top <= y && y <= top + viewHeight))
            found.Append(viewpoint);
    }
    return found.IsEmpty() || width <= 0 || height <= 0 ? window.GetListOfViewpoint() : found;
}

/// A body in its coarse light form has none of its elements yet. The nearest hit's one is loaded: true.
bool LoadNearest(QRTPickPathList& hits)
{
    if (hits.GetPathCount() == 0)
        return false;
    // The first hit is the nearest only if the hits have been sorted by depth before.
    QRTPickPath& path = *(*hits.GetPickPathList())[0];
    QRTRep* leaf = nullptr;
    path.InitToTopRep();
    // Walks down to the last rep of the path, which is where a coarse body stands.
    while (QRTRep* const next = path.NextChildRep())
        leaf = next;
    auto* const lightForm = As<QRTVizSurfacicRepProxy>(leaf);
    QRTRep* const body = lightForm && lightForm->IsCoarse() ? lightForm->SwitchToFull() : nullptr;
    // True just when there is another rep to pick now. Pick relies on this to end its recursion: a
    // switch that brings nothing new must give false.
    return body && body != leaf;
}

} // namespace

void QRTGraphicWindow::Pick(QRTPickingStyle style, float x, float y, float halfWidth, float halfHeight,
                            QRTPickPathList& hits, QRTRepPath* path, const float* polygon, int count, int viewMode)
{
    QRTEPickingAlgo* algorithm = nullptr;
    _pickOptions->GetPickingAlgo(algorithm);
    if (!algorithm || !algorithm->IsActive())
        return;
    // GetMousePosition then answers with the picked point while a recording is replayed.
    if (QRTRecord::IsReplay())
        SetReplayMousePosition(static_cast<int>(x), static_cast<int>(y));
    // Kept for the second pick below, as x and y are about to be mapped and mirrored and must not
    // go through that twice.
    const float givenX = x, givenY = y;
    // Hits the caller brought along must survive, so with them there is neither a look beside the
    // cursor nor a second pick.
    const bool isFirst = hits.GetPathCount() == 0;

    float width, height;
    GetWidthAndHeight(width, height);
    const bool isInPolygon = style == QRTPickInsidePolygon;
    const bool isAtPolygon = isInPolygon && polygon && count > 0;
    // Done with the point as given, before mapping and mirroring. A polygon is placed by its first
    // corner, whose y counts from the bottom: 100 in a window 600 high is 500 from the top.
    list<QRTViewpoint> viewpoints =
        FindViewsAt(*this, width, height, isAtPolygon ? polygon[0] : x, isAtPolygon ? height - polygon[1] : y);

    algorithm->MapPoint(x, y, &x, &y);
    enum Mirror { Across = 1, Upright = 2 };
    // In a window 800 wide, 100 becomes 700.
    if (GetMirror() & Across)
        x = width - x;
    if (GetMirror() & Upright)
        y = height - y;

    // The picking window of a polygon is the whole window; the polygon itself does the limiting.
    std::unique_ptr<QRTPickingRender> render =
        isInPolygon ? std::make_unique<QRTPickingInsidePolygonRender>(*this, width / 2, height / 2, width / 2,
                                                                      height / 2, polygon, count, hits)
                    : MakeRender(style, *this, {x, y, halfWidth, halfHeight}, hits);
    constexpr int FacesOfEdges = 2;
    const bool picksFacesOfEdges = QRTGetNewFacesSelectionForWireframeMode() == FacesOfEdges;
    const bool showsPictures = ViewMode(Shading) && ViewMode(Materials);
    if (render) {
        Prepare(*render, *_pickOptions, style, viewMode);
        if (WantsBestHits(style) && picksFacesOfEdges)
            render->UsePickingWindowSizeForFaces(1);
        if (style == QRTPickSimple && showsPictures)
            render->LookThroughPictures();
        constexpr float WidthOfLine = 1; // a smaller window may lie beside its middle
        if (style == QRTPickSimple && std::min(halfWidth, halfHeight) >= WidthOfLine)
            render->FindLinesOfRoundShapes();
    }
    const bool isWireframe = !ViewMode(Shading) && ViewMode(Edges);
    const auto sort = [&] {
        if (isWireframe && picksFacesOfEdges)
            hits.SelectFacesFromConnectedEdges();
        // Without shading the hits are ordered by dimension instead of depth.
        hits.SortGraphicAttributeSet(isWireframe ? QRTPickByDimension : QRTPickByDepth);
    };
    const auto pickBeside = [&](const PickWindow& at, QRTPickPathList& found) {
        // Not tested for null: this is reached for QRTPickSimple alone, for which MakeRender has a
        // render. Each call gets a fresh one, since place and list of hits are fixed when it is
        // made.
        const auto look = MakeRender(style, *this, at, found);
        Prepare(*look, *_pickOptions, style, viewMode);
        look->FindSurfacesBeside();
        look->FindLinesOfRoundShapes();
        if (showsPictures)
            look->LookThroughPictures();
        algorithm->Run(at.x, at.y, look.get(), path, &viewpoints);
    };
    const auto pickAt = [&](float atX, float atY, QRTPickPathList& there) {
        // Half the size, so the window is a tenth of a pixel wide.
        constexpr float Point = 0.05f;
        pickBeside({atX, atY, Point, Point}, there);
    };
    const bool doFacesHide = ViewMode(Shading | WithoutHidden | HidingFaces) && !ViewMode(Wireframe | SeeThrough);
    const auto isAnySeen = [&](bool isBesideCursor) {
        return PutMeantFirst(hits, {*this, x, y, isBesideCursor, doFacesHide, pickAt});
    };
    const auto run = [&] {
        algorithm->Run(x, y, render.get(), path, &viewpoints);
        if (!WantsBestHits(style))
            return;
        sort();
        const bool is3D =
            std::any_of(viewpoints.begin(), viewpoints.end(), [](const auto* view) { return view->Is3D(); });
        // The order matters: isAnySeen also puts the hits in order, which is wanted even if the
        // caller brought some, so it stands before isFirst.
        if (style != QRTPickSimple || !is3D || isAnySeen(false) || !isFirst)
            return;
        // Thin and smooth parts have no lines that could be met beside the cursor.
        hits.Reset();
        pickBeside({x, y, halfWidth, halfHeight}, hits);
        sort();
        isAnySeen(true);
    };
    if (RunsOutOfMemory(run)) {
        hits.Reset(); // half an answer is none
        return;
    }

    if (!WantsBestHits(style))
        return;
    // Each round has loaded one more body. If the nearest hit is then another coarse one, that is
    // loaded in turn.
    if (isFirst && LoadNearest(hits)) {
        hits.Reset();
        Pick(style, givenX, givenY, halfWidth, halfHeight, hits, path, polygon, count, viewMode);
    }
}

/// A camera at the origin of the ray sees what lies along it, in the middle of the window.
void QRTGraphicWindow::Pick(const QRT3DViewpoint& viewpoint, QRTPickingStyle style, const QRTMathPointf& origin,
                            const QRTMathDirectionf& direction, float nearDistance, float farDistance, float halfWidth,
                            float halfHeight, QRTPickPathList& hits, QRTRepPath* path, int viewMode, bool findsBeside)
{
    float width, height;
    GetWidthAndHeight(width, height);
    const std::unique_ptr<QRTPickingRender> render =
        MakeRender(style, *this, {width / 2, height / 2, halfWidth, halfHeight}, hits);
    // A search along a ray cannot be limited to a path; with one the hits stay as they came.
    if (!render || path)
        return;
    Prepare(*render, *_pickOptions, style, viewMode);
    render->SetViewMode(HiddenEdges, 0); // they would come once more, on top of all
    // Has to follow Prepare, which sets the level to Everything. The same holds for the
    // sub-element mode below.
    render->SetSemanticLevel(QRTVizSurfacicRepProxy::Measuring);
    render->FindAllFaces();
    if (findsBeside) {
        constexpr int Triangles = 4;
        render->FindSurfacesBeside();
        render->SetSubSubElementsMode(Triangles);
    }

    // The copy holds the bags, so none of the reps in them gets a new parent
    const auto copy = QRTRef<QRTViewpoint>::Take(const_cast<QRT3DViewpoint&>(viewpoint).FullClone());
    auto& camera = static_cast<QRT3DViewpoint&>(*copy);
    camera.ResetProjectionDirection();
    camera.Set(origin, direction, viewpoint.GetUpDirection());
    constexpr int NearAndFar = 3;
    // Written as a negation so that a NaN is caught too. With a far distance of 100 the near one
    // becomes 0.001, with 5000 it is held at 0.01.
    if (!(nearDistance > 0)) // a perspective never begins in the eye itself
        nearDistance = std::min(0.01f, farDistance * 1e-5f);
    camera.SetBoundedNear(nearDistance);
    camera.SetClippingMode(NearAndFar);
    // Limits the hits to the piece of the ray between the two distances.
    camera.SetClippingValue(nearDistance, farDistance);
    list<QRTViewpoint> viewpoints;
    viewpoints.Append(&camera);
    if (RunsOutOfMemory([&] { DrawWithRender(*render, viewpoints); }))
        hits.Reset();
    for (QRTPickPath* const hit : *hits.GetPickPathList()) {
        hit->SetViewpoint(nullptr); // it goes
        // The copy shares its bags with the viewpoint, so they can be taken out of the path by
        // asking the original for them.
        hit->RemoveRep(viewpoint.GetBag());
        hit->RemoveRep(viewpoint.GetBagFurtive());
    }
    if (WantsBestHits(style))
        hits.SortGraphicAttributeSet(QRTPickByDepth);
}
