/*
 * Turns wheel notches into a change of the view. OnWheel sends them to ZoomScene if the viewer is
 * 3D and ZoomStep::Get yields a step; otherwise they scale the main 2D viewpoint while Control is
 * held, or shift it through MoveDrawing. ZoomScene works on its own copy of the viewpoint, which
 * reaches the viewer only through AnimateViewpoint at the end. A lock in the viewpoint editor
 * makes the matching action do nothing.
 */
#include "navigation/QRT2DViewpointEditor.h"
#include "navigation/QRT3DViewpointEditor.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "viewers/QRTMouseDevice.h"
#include "viewers/QRTViz2DViewer.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewers/ViewPixels.h"
#include "viewers/ZoomTarget.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cmath>
#include <numbers>
#include <optional>

using namespace QRTInternal;

namespace {

/// By how much a notch brings the focus nearer, and takes it away. None: the wheel moves the drawing, not the scene.
struct ZoomStep
{
    float nearer, farther;
    bool movesFocus;

    static std::optional<ZoomStep> Get(const QRTVizViewer& viewer)
    {
        if (QRTGetEnv("QRT_Phase2_Local_Transfo_2"))
            return ZoomStep{0.9f, 1.1f, false};
        const bool isMovedByUser = viewer.GetLocalTransformation() && viewer.GetMainViewpoint()->Is3D();
        // Two notches forward halve the focus, as 1/√2 · 1/√2 = 1/2, and two backwards double it.
        if (isMovedByUser || QRTGetEnv("QRT_Phase2_Local_Transfo"))
            return ZoomStep{1 / std::numbers::sqrt2_v<float>, std::numbers::sqrt2_v<float>, true};
        return {};
    }
};

/// Forward, the eye goes towards what is under the cursor, which stays there; backwards, it goes along the sight. A notch
/// that comes while the view still moves goes on from where that leads.
void ZoomScene(QRTVizViewer& viewer, const ZoomStep& step, float notches)
{
    if (!viewer.GetSupport())
        return;
    int x, y;
    viewer.GetMousePosition(&x, &y);
    QRT3DViewpoint view(viewer.GetAnimationTarget());
    const bool isPerspective = view.GetProjectionType() == QRTPerspectiveProjection;
    const QRTMathPoint2Df cursor(static_cast<float>(x), static_cast<float>(y));
    // Has to come before sight and focus are read, as it works on the same view.
    if (notches > 0)
        BringTargetUnder(viewer, view, cursor);
    const QRTMathDirectionf sight = view.GetSightDirection();
    const float focus = view.GetFocusDistance();

    float change; // of the focus
    QRTMathVectorf move;
    if (notches > 0) {
        // Negative, since nearer is below 1: with a focus of 100 and a factor of 0.9, one notch
        // gives −10 and two give 100 · (0.81 − 1) = −19.
        change = focus * (std::pow(step.nearer, notches) - 1);
        if (isPerspective) {
            const QRTMathDirectionf towards(GetRay(viewer, view, cursor).toFar);
            move = towards * (towards * sight * change);
        } else { // what is seen shrinks with the focus, round the middle
            // If the way beside is 50 and the focus shrinks by a tenth, the eye shifts by 5; the
            // 45 that remain fill the same share of the smaller picture, so the point stays under
            // the cursor.
            move = GetWayBeside(viewer, view, cursor) * (change / focus) + sight * change;
        }
    } else {
        // Zero notches also come here: the power is 1, the change 0, and the view stays.
        change = focus * (std::pow(step.farther, -notches) - 1);
        move = sight * change;
    }
    // Backwards, focus and eye change by the same length, so the target keeps its place: from 100
    // to 141, the eye retreats by 41. Where the focus is left alone, the target travels with the
    // eye.
    if (step.movesFocus || !isPerspective) // without a perspective, the eye's way alone shows nothing
        view.SetFocus(focus + change);
    // The sign turns here: a negative change carries the eye forward.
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
    // The viewport is made anew from the window's present size, so the bounds read below fit what
    // is shown now.
    view.CreateViewportFrom(width / 2, height / 2, width / 2, height / 2, width, height, viewer.GetMMInSupportUnit(),
                            support->GetRatioWH());
    float xMin, xMax, yMin, yMax;
    static_cast<const QRT2DViewport&>(*view.GetViewport()).GetParameter(&xMin, &xMax, &yMin, &yMax);
    // A tenth of the visible height per notch: with a height of 200, three notches shift the view
    // by 60.
    view.Move({0, (yMax - yMin) * notches * PartOfANotch});
}

bool HasLock(const QRTViewpointEditor* editor, QRTViewpointEditor::Lock lock)
{
    // Without an editor nothing is locked. The & binds before the &&, so the mask is tested by
    // itself.
    return editor && editor->GetTransformationsEventsLocks() & lock;
}

} // namespace

void QRTMouseDevice::OnWheel(float notches)
{
    FollowModifiers();
    if (!_viewer)
        return;
    HoverSoon();
    const bool is3D = _viewer->IsAKindOf(QRTViz3DViewer::MetaObject());
    const std::optional<ZoomStep> step = ZoomStep::Get(*_viewer);
    if (is3D && step) {
        // A locked zoom swallows the notch; it doesn't fall through to the drawing.
        if (!HasLock(_viewer->Get3DViewpointEditor(), QRTViewpointEditor::LockZoom))
            ZoomScene(*_viewer, *step, notches);
    } else if (is3D || _viewer->IsAKindOf(QRTViz2DViewer::MetaObject())) {
        const bool zooms = _mouse.modifiers & QRTDeviceEvent::Control;
        if (HasLock(_viewer->Get2DViewpointEditor(),
                    zooms ? QRTViewpointEditor::LockZoom : QRTViewpointEditor::LockTranslation))
            return;
        // The exponential makes opposite notches cancel: one forward multiplies by about 1.105,
        // one back divides by the same.
        if (zooms)
            _viewer->GetMain2DViewpoint()->SetZoom(_viewer->GetMain2DViewpoint()->GetZoom() * std::exp(notches / 10));
        else
            MoveDrawing(*_viewer, notches);
    }
}
