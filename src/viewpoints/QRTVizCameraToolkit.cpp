/*
 * Turns live viewpoints into cameras and sets viewpoints from cameras. Capturing picks the camera
 * class by the kind of viewpoint. Applying a camera to a viewer either sets up a copy of the main
 * viewpoint and animates towards it, or changes the viewpoint itself between BeginModification and
 * EndModification. Both ways set the position through QRTVizApplyCameraToViewpoint with reframe 0,
 * and fit the scene afterwards by themselves, since a reframe has to come after the camera's own
 * values.
 */
#include "viewpoints/QRTVizCameraToolkit.h"

#include "command/QRTCommand.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "system/As.h"
#include "system/QRTRef.h"
#include "viewers/QRTViz2DViewer.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRTVisu3DViewpointAnimation.h"
#include "viewpoints/QRTViz2DCamera.h"
#include "viewpoints/QRTViz3DCamera.h"

#include <algorithm>

using QRTInternal::As;

namespace {

// --- From viewpoint to camera ----------------------------------------------------------------------------------------

constexpr const char* CapturedName = "camera";

QRTVizCamera* Capture(const QRT2DViewpoint& view)
{
    return new QRTViz2DCamera(CapturedName, QRTMathPoint2D(view.GetOrigin()), view.GetZoom());
}

/// The target is taken in double precision: far from the origin a float one would turn the sight.
QRTVizCamera* Capture(const QRT3DViewpoint& view)
{
    const QRTMathPoint eye(view.GetOrigin());
    const QRTMathDirection sight(view.GetSightDirection());
    auto* const camera = new QRTViz3DCamera(CapturedName, eye, sight, QRTMathDirection(view.GetUpDirection()));
    // Besides the direction this stores the distance, which SetType needs for its conversion.
    camera->SetTarget(eye + sight * view.GetFocusDistance());
    // The type has to come before the angle and the zoom: SetType computes one of them from the
    // other, and the two setters below then put back what the view really has. The other way
    // round, one captured value would be lost.
    camera->SetType(view.GetProjectionType() == QRTPerspectiveProjection ? QRTPerspectiveCamera : QRTParallelCamera);
    camera->SetViewAngle(view.GetAngle());
    camera->SetZoom(view.GetZoom());
    return camera;
}

// --- From camera to viewpoint ----------------------------------------------------------------------------------------

struct DrawingArea
{
    float width = 0, height = 0, pixelsPerMillimetre = 1, ratio = 1;

    explicit DrawingArea(const QRTVizViewer& viewer)
    {
        viewer.GetGraphicSize(&width, &height);
        // Without a support both factors stay 1.
        if (const QRTSupport* const support = viewer.GetSupport()) {
            pixelsPerMillimetre = support->GetMMInSupportUnit();
            ratio = support->GetRatioWH();
        }
    }
};

void Reframe(QRT3DViewpoint& view, const QRTVizViewer& viewer, const QRT3DBoundingSphere& scene)
{
    const DrawingArea area(viewer);
    view.Reframe(area.width, area.height, area.pixelsPerMillimetre, area.ratio, scene);
}

void Apply(QRTViz3DCamera& camera, QRTCameraType type, QRT3DViewpoint& view)
{
    // The focus is kept at 1 or more, and the angle from 1 to 85 degrees: a target 0.2 away gives
    // a focus of 1, and an angle of 120 becomes 85.
    constexpr float LeastFocus = 1, LeastAngle = 1, LargestAngle = 85;
    view.ResetProjectionDirection();
    view.SetOrigin(QRTMathPointf(camera.GetOrigin()));
    view.SetSightDirection(QRTMathDirectionf(camera.GetDirection()));
    view.SetUpDirection(QRTMathDirectionf(camera.GetZenith()));
    view.SetFocus(std::max(LeastFocus, static_cast<float>(camera.GetOrigin().DistanceTo(camera.GetTarget()))));

    const float angle = std::clamp(static_cast<float>(camera.GetViewAngle()), LeastAngle, LargestAngle);
    const float zoom = static_cast<float>(camera.GetZoom());
    if (type == QRTPerspectiveCamera) {
        view.SetProjectionType(QRTPerspectiveProjection);
        view.SetAngle(angle);
    } else {
        view.SetProjectionType(QRTParallelProjection);
        // A zoom of 0 or less can't size a parallel view, so the angle stands in for it.
        if (zoom > 0)
            view.SetZoom(zoom);
        else
            view.SetAngle(angle);
    }
}

/// Of a scene: what the camera's box says. The upper bounds count from the lower ones.
struct PartOfScene
{
    float xMin = 0, xMax = 0, yMin = 0, yMax = 0;

    PartOfScene(const QRT2DBoundingBox& scene, QRTViz2DCamera& camera)
    {
        float fromX, toX, fromY, toY, left, right, bottom, top;
        camera.Get2DBoundingBox(fromX, toX, fromY, toY);
        scene.GetParameter(&left, &right, &bottom, &top);
        // For a scene from 0 to 200 and a box from 0.25 to 0.5, xMin is 50, and xMax is 50 + 150 *
        // 0.5 = 125, not 100.
        xMin = left + (right - left) * fromX;
        xMax = xMin + (right - xMin) * toX;
        yMin = bottom + (top - bottom) * fromY;
        yMax = yMin + (top - yMin) * toY;
    }
};

bool IsAnimated()
{
    // While a command is replayed or captured the view jumps at once, whatever the setting says.
    return QRTGetViewpointAnimationMode() && !QRTCommand::IsReplay() && !QRTCommand::IsCapture();
}

HRESULT ApplyToView(QRTVizViewer& viewer, QRT2DViewpoint& view, QRTVizCamera& camera)
{
    auto* const camera2D = As<QRTViz2DCamera>(&camera);
    // A camera of another class leaves this false, and QRTVizApplyCameraToViewpoint then refuses
    // it below.
    const bool reframes = camera.GetReframe() == 1 && camera2D;
    if (IsAnimated()) {
        // The copy takes the camera, so the live view stays untouched on failure and is still the
        // start of the animation.
        QRT2DViewpoint target(view);
        const HRESULT result = QRTVizApplyCameraToViewpoint(&target, &camera, 0);
        if (FAILED(result))
            return result;
        const QRT2DBoundingBox scene = view.GetBoundingBox();
        // A scene with no finite part has nothing to fit, so the camera's own origin and scale
        // remain the goal.
        if (reframes && scene.HasFinitePart()) {
            const PartOfScene part(scene, *camera2D);
            const DrawingArea area(viewer);
            target.ReframeOn(part.xMin, part.xMax, part.yMin, part.yMax, area.width, area.height,
                             area.pixelsPerMillimetre, area.ratio);
        }
        viewer.AnimateViewpoint(target);
        return result;
    }
    view.BeginModification();
    // No early return on failure here, because EndModification has to follow BeginModification in
    // either case.
    const HRESULT result = QRTVizApplyCameraToViewpoint(&view, &camera, 0);
    auto* const viewer2D = As<QRTViz2DViewer>(&viewer);
    if (SUCCEEDED(result) && reframes && viewer2D) {
        const PartOfScene part(viewer2D->GetGlobal2DBoundingBox(), *camera2D);
        viewer2D->ReframeOn(part.xMin, part.xMax, part.yMin, part.yMax);
    }
    view.EndModification(1);
    return result;
}

HRESULT ApplyToView(QRTVizViewer& viewer, QRT3DViewpoint& view, QRTVizCamera& camera)
{
    const bool reframes = camera.GetReframe() == 1;
    if (IsAnimated()) {
        QRT3DViewpoint target(view);
        const HRESULT result = QRTVizApplyCameraToViewpoint(&target, &camera, 0);
        if (FAILED(result))
            return result;
        if (reframes) // a copy shows nothing that it could be fitted to
            Reframe(target, viewer, view.GetSphereToFrame());
        // The mode is shared by the whole class, not held by one animation, so it goes back to 0
        // right after the call.
        QRTVisu3DViewpointAnimation::SetAnimationMode(1);
        viewer.AnimateViewpoint(target);
        QRTVisu3DViewpointAnimation::SetAnimationMode(0);
        return result;
    }
    view.BeginModification();
    const HRESULT result = QRTVizApplyCameraToViewpoint(&view, &camera, 0);
    // The fit runs while the modification is still open, so that the camera's position and the fit
    // end as one change.
    if (SUCCEEDED(result) && reframes)
        viewer.Reframe();
    view.EndModification(1);
    return result;
}

} // namespace

HRESULT QRTVizCreateCameraFromViewpoint(QRTViewpoint* viewpoint, QRTVizCamera*& camera)
{
    // Cleared first, so that the caller finds null after a failure.
    camera = nullptr;
    if (const auto* const view2D = As<QRT2DViewpoint>(viewpoint))
        camera = Capture(*view2D);
    else if (const auto* const view3D = As<QRT3DViewpoint>(viewpoint))
        camera = Capture(*view3D);
    return camera ? S_OK : E_FAIL;
}

HRESULT QRTVizCreateCameraFromViewer(QRTVizViewer* viewer, QRTVizCamera*& camera)
{
    camera = nullptr;
    if (!viewer || !viewer->GetMainViewpoint())
        return E_FAIL;
    // The 2D viewer is asked for its 2D viewpoint; a viewer that is neither 2D nor 3D gives
    // E_FAIL.
    if (As<QRTViz2DViewer>(viewer))
        return QRTVizCreateCameraFromViewpoint(viewer->GetMain2DViewpoint(), camera);
    return As<QRTViz3DViewer>(viewer) ? QRTVizCreateCameraFromViewpoint(viewer->GetMainViewpoint(), camera) : E_FAIL;
}

HRESULT QRTVizApplyCameraToViewpoint(QRTViewpoint* viewpoint, QRTVizCamera* camera, unsigned char reframe)
{
    if (!viewpoint || !camera)
        return E_FAIL;
    // For a 2D view the reframe argument has no effect; ApplyToView does the fitting where there
    // is a viewer.
    if (auto* const view2D = As<QRT2DViewpoint>(viewpoint)) {
        auto* const camera2D = As<QRTViz2DCamera>(camera);
        if (!camera2D || camera->GetType() != QRT2DCamera)
            return E_FAIL;
        view2D->SetOrigin(QRTMathPoint2Df(camera2D->GetOrigin()));
        view2D->SetZoom(static_cast<float>(camera2D->GetScale()));
        return S_OK;
    }

    auto* const view = As<QRT3DViewpoint>(viewpoint);
    auto* const camera3D = As<QRTViz3DCamera>(camera);
    QRTCameraType type = camera->GetType();
    // The type is checked as well as the class, because SetType of a 3D camera stores whatever
    // value it gets.
    if (!view || !camera3D || type < QRTPerspectiveCamera || type > QRTViewpointCamera)
        return E_FAIL;
    // Has to be settled before Apply, which takes everything but QRTPerspectiveCamera as parallel.
    // A parallel view thus stays parallel and takes the zoom.
    if (type == QRTViewpointCamera)
        type = view->GetProjectionType() == QRTPerspectiveProjection ? QRTPerspectiveCamera : QRTParallelCamera;
    Apply(*camera3D, type, *view);
    // The caller and the camera must both ask for it, and the view needs a viewer for its drawing
    // area. Without one the fit is left out, and the answer is still S_OK.
    if (reframe && camera->GetReframe() == 1 && view->GetVizViewer())
        Reframe(*view, *view->GetVizViewer(), view->GetSphereToFrame());
    return S_OK;
}

HRESULT QRTVizApplyCameraToViewer(QRTVizViewer* viewer, QRTVizCamera* camera)
{
    if (!viewer || !camera)
        return E_FAIL;
    QRTViewpoint* const viewpoint = viewer->GetMainViewpoint();
    // A camera that doesn't match the dimension of the viewpoint is turned away before anything
    // changes.
    const bool is2D = camera->GetType() == QRT2DCamera;
    if (auto* const view2D = As<QRT2DViewpoint>(viewpoint))
        return is2D ? ApplyToView(*viewer, *view2D, *camera) : E_FAIL;
    if (auto* const view3D = As<QRT3DViewpoint>(viewpoint))
        return is2D ? E_FAIL : ApplyToView(*viewer, *view3D, *camera);
    return E_FAIL;
}
