/*
 * Finds by picking how deep in the scene lies what the user points at or frames, and brings the
 * target of a parallel view to that depth when it is very far off. FindSeen does the picking for
 * one pixel; the depth searches and BringTargetUnder build on it. Depths are measured along the
 * sight from the origin of the view.
 */
#include "viewers/ZoomTarget.h"

#include "picking/QRTPickPath.h"
#include "picking/QRTPickPathList.h"
#include "viewers/QRTVizViewer.h"
#include "viewers/ViewPixels.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace QRTInternal {
namespace {

constexpr float UnderPixel = 0.5f;
// Larger than any real depth: std::min passes over a miss, while std::max lets one miss void a
// whole pair.
constexpr float Nowhere = std::numeric_limits<float>::infinity();

/// Along the sight.
float GetDepth(const QRT3DViewpoint& view, const QRTMathPointf& point)
{
    return QRTMathVectorf(QRTMathPoint(point) - view.GetExactOrigin()) * view.GetSightDirection();
}

float FindDepth(QRTVizViewer& viewer, const QRT3DViewpoint& shown, QRTMathPoint2Df pixel, float halfWindow)
{
    const std::optional<QRTMathPointf> seen = FindSeen(viewer, shown, pixel, halfWindow);
    return seen ? GetDepth(shown, *seen) : Nowhere;
}

} // namespace

std::optional<QRTMathPointf> FindSeen(QRTVizViewer& viewer, const QRT3DViewpoint& shown, QRTMathPoint2Df pixel,
                                      float halfWindow)
{
    QRTPickPathList hits;
    viewer.Pick(QRTPickSimple, pixel.x, pixel.y, halfWindow, halfWindow, hits);
    for (const QRTPickPath* const hit : *hits.GetPickPathList()) {
        if (!hit)
            return {};
        // Hits in other views, such as an overlay, are passed over; the first one in the shown
        // view counts.
        if (hit->GetViewpoint() == &shown && hit->Size() > 0) // an empty path is the background
            return hit->GetGlobalIntersection();
    }
    return {};
}

/// Who frames a ring means the ring, not what is seen through it: of two places opposite each other the farther one counts,
/// so that a ground, which is near on one side and far on the other, is taken in its middle.
std::optional<float> FindFramedDepth(QRTVizViewer& viewer, const QRT3DViewpoint& shown, QRTMathPoint2Df from,
                                     QRTMathPoint2Df to)
{
    constexpr int Steps = 2; // from the middle to a side
    // Five places on each axis, a fifth of the frame apart: in a frame 500 pixels wide they lie at
    // -200, -100, 0, 100 and 200 from the middle.
    constexpr int Places = 2 * Steps + 1;
    const QRTMathPoint2Df middle((from.x + to.x) / 2, (from.y + to.y) / 2);
    const QRTMathVector2Df step((to.x - from.x) / Places, (to.y - from.y) / Places);
    const auto look = [&](int right, int down, float halfWindow) {
        return FindDepth(viewer, shown, {middle.x + right * step.x, middle.y + down * step.y}, halfWindow);
    };
    float framed = look(0, 0, viewer.GetPickWindowSize() / 2.0f), nearest = framed;
    for (int down = 0; down <= Steps; ++down)
        for (int right = down > 0 ? -Steps : 1; right <= Steps; ++right) {
            const float here = look(right, down, UnderPixel), opposite = look(-right, -down, UnderPixel);
            // A ring at depth 10 with a wall at 50 behind its hole gives min(50, max(10, 10)) =
            // 10. A ground at 10 below and 30 above gives 30 for that pair, so its middle at 20
            // wins.
            framed = std::min(framed, std::max(here, opposite));
            nearest = std::min({nearest, here, opposite});
        }
    // Where the middle and every pair missed something, the nearest single hit has to do.
    framed = framed < Nowhere ? framed : nearest;
    return framed < Nowhere ? std::optional(framed) : std::nullopt;
}

void BringTargetUnder(QRTVizViewer& viewer, QRT3DViewpoint& view, QRTMathPoint2Df pixel)
{
    if (view.GetProjectionType() != QRTParallelProjection)
        return;
    constexpr float Far = 1 << 20; // pixels
    const QRT3DViewpoint& shown = *viewer.GetMain3DViewpoint();
    float width, height;
    viewer.GetGraphicSize(&width, &height);
    // The same distance in model units, as the height of the window shows 2 / zoom of them: zoom
    // 0.5 and 1024 pixels give 2097152 / 512 = 4096.
    const float far = Far * 2 / (view.GetZoom() * height);
    const QRT3DBoundingSphere scene = shown.GetBoundingSphere();
    // Nothing in the scene's sphere can then be farther than that from the target, so the pick is
    // spared.
    if (view.GetTarget().DistanceTo(scene.GetCenter()) + scene.GetRadius() < far)
        return;
    const std::optional<QRTMathPointf> seen = FindSeen(viewer, shown, pixel, UnderPixel);
    if (!seen)
        return;
    const float behind = GetDepth(view, *seen) - view.GetFocusDistance();
    // A move along the sight doesn't shift a parallel picture; it only takes the target to the
    // depth of what was seen.
    if (std::abs(behind) > far)
        view.Move(view.GetSightDirection() * behind);
}

QRTMathVectorf GetWayBeside(const QRTVizViewer& viewer, QRT3DViewpoint& view, QRTMathPoint2Df pixel)
{
    // Changes the planes of the caller's view and doesn't set them back.
    view.SetModelNearAndFarPlanes(0, view.GetFocusDistance());
    view.SetBoundedNear(0);
    const QRTMathVectorf way = GetRay(viewer, view, pixel).toNear, sight = view.GetSightDirection();
    // Takes away the part along the sight, which must have length 1: way (3, 0, 4) and sight (0,
    // 0, 1) leave (3, 0, 0).
    return way - sight * (way * sight);
}

} // namespace QRTInternal
