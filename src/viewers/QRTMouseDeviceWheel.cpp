#include "picking/QRTPickPath.h"
#include "picking/QRTPickPathList.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "viewers/QRTMouseDevice.h"
#include "viewers/QRTViz2DViewer.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cmath>
#include <numbers>
#include <optional>

namespace {

/// By how much a notch brings the focus nearer, and takes it away. None: the wheel moves the drawing, not the scene.
struct ZoomStep
{
    float nearer, farther;
    bool movesFocus;

    static std::optional<ZoomStep> Get()
    {
        if (QRTGetEnv("QRT_Phase2_Local_Transfo_2"))
            return ZoomStep{0.9f, 1.1f, false};
        if (QRTGetEnv("QRT_Phase2_Local_Transfo"))
            return ZoomStep{1 / std::numbers::sqrt2_v<float>, std::numbers::sqrt2_v<float>, true};
        return {};
    }
};

/// A parallel view looks the same from anywhere along its sight. Where what is under the cursor lies so far from the target that
/// floats lose its pixels, the target comes there.
void BringTargetUnder(QRTVizViewer& viewer, QRT3DViewpoint& view, float x, float y, float height)
{
    constexpr float Far = 1 << 20, Beside = 0.5f; // pixels
    const float far = Far * 2 / (view.GetZoom() * height);
    const QRT3DBoundingSphere scene = viewer.GetMain3DViewpoint()->GetBoundingSphere();
    if (view.GetTarget().DistanceTo(scene.GetCenter()) + scene.GetRadius() < far)
        return;
    QRTPickPathList hits;
    viewer.Pick(QRTPickSimple, x, y, Beside, Beside, hits);
    if (hits.GetPathCount() == 0)
        return;
    const QRTMathPointf seen = (*hits.GetPickPathList())[0]->GetGlobalIntersection();
    const QRTMathVectorf sight(view.GetSightDirection());
    const float behind = QRTMathVectorf(QRTMathPoint(seen) - view.GetExactOrigin()) * sight - view.GetFocusDistance();
    if (std::abs(behind) > far)
        view.Move(sight * behind);
}

/// Forward, the eye goes towards what is under the cursor, which stays there; backwards, it goes along the sight. A notch
/// that comes while the view still moves goes on from where that leads.
void ZoomScene(QRTVizViewer& viewer, const ZoomStep& step, float notches)
{
    const QRTSupport* const support = viewer.GetSupport();
    if (!support)
        return;
    int x, y;
    float width, height;
    viewer.GetMousePosition(&x, &y);
    viewer.GetGraphicSize(&width, &height);
    QRT3DViewpoint view(viewer.GetAnimationTarget());
    const bool isPerspective = view.GetProjectionType() == QRTPerspectiveProjection;
    if (notches > 0 && !isPerspective) {
        BringTargetUnder(viewer, view, static_cast<float>(x), static_cast<float>(y), height);
        view.SetModelNearAndFarPlanes(0, view.GetFocusDistance()); // points on them are as fine as the eye
        view.SetBoundedNear(0);
    }
    const QRTMathPointf eye = view.GetOrigin();
    const QRTMathDirectionf sight = view.GetSightDirection();
    const float focus = view.GetFocusDistance();

    float change; // of the focus
    QRTMathVectorf move;
    if (notches > 0) {
        change = focus * (std::pow(step.nearer, notches) - 1);
        QRTMathPointf nearPoint, farPoint;
        view.ComputeModelFromPixel(static_cast<float>(x), static_cast<float>(y), nearPoint, farPoint, width, height,
                                   viewer.GetMMInSupportUnit(), support->GetRatioWH());
        if (isPerspective) {
            const QRTMathDirectionf towards(farPoint - eye); // the near one may be next to it
            move = towards * (towards * sight * change);
        } else { // what is seen shrinks with the focus, round the middle
            const QRTMathVectorf toPoint = nearPoint - eye, sideways = toPoint - sight * (toPoint * sight);
            move = sideways * (change / focus) + sight * change;
        }
    } else {
        change = -notches * focus * (step.farther - 1);
        move = sight * change;
    }
    if (step.movesFocus || !isPerspective) // without a perspective, the eye's way alone shows nothing
        view.SetFocus(focus + change);
    view.Move(-move);
    viewer.AnimateViewpoint(view);
}

void MoveDrawing(QRTVizViewer& viewer, float notches)
{
    const QRTSupport* const support = viewer.GetSupport();
    if (!support)
        return;
    constexpr float PartOfANotch = 0.1f;
    QRT2DViewpoint& view = *viewer.GetMain2DViewpoint();
    float width, height;
    viewer.GetGraphicSize(&width, &height);
    view.CreateViewportFrom(width / 2, height / 2, width / 2, height / 2, width, height, viewer.GetMMInSupportUnit(),
                            support->GetRatioWH());
    float xMin, xMax, yMin, yMax;
    static_cast<const QRT2DViewport&>(*view.GetViewport()).GetParameter(&xMin, &xMax, &yMin, &yMax);
    view.Move({0, (yMax - yMin) * notches * PartOfANotch});
}

} // namespace

void QRTMouseDevice::OnWheel(float notches)
{
    FollowModifiers();
    if (!_viewer)
        return;
    HoverSoon();
    const bool is3D = _viewer->IsAKindOf(QRTViz3DViewer::MetaObject());
    const std::optional<ZoomStep> step = ZoomStep::Get();
    if (is3D && step) {
        ZoomScene(*_viewer, *step, notches);
    } else if (is3D || _viewer->IsAKindOf(QRTViz2DViewer::MetaObject())) {
        if (_mouse.modifiers & QRTDeviceEvent::Control)
            _viewer->GetMain2DViewpoint()->SetZoom(_viewer->GetMain2DViewpoint()->GetZoom() * std::exp(notches / 10));
        else
            MoveDrawing(*_viewer, notches);
    }
}
