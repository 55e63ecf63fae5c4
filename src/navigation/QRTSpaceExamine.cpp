/*
 * Turns the deflection of a 3D mouse into camera motion, one step for each update of the viewer.
 * StartSpaceExamine subscribes to the updates, and each one calls ComputeNextStep, which scales
 * the last data by the time gone by and passes them to Move or, with fast zoom, to ZoomToCursor.
 * The data stay in force until SetData replaces them. EndSpaceExamine cancels the subscription,
 * whose number also tells whether motion is under way.
 */
#include "navigation/QRTSpaceExamine.h"

#include "basics/GetTimeInMilliseconds.h"
#include "navigation/QRTBasic3DViewpointEditor.h"
#include "system/As.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>

using QRTInternal::As;

namespace {

// Shared by all instances.
int fastZoom = 0;

constexpr float MotionTime = 40; // milliseconds that one report of the device stands for
// After a long pause between two frames the view moves by 500 / 40 = 12.5 steps at most, instead
// of leaping.
constexpr std::uint64_t LongestStep = 500;

/// Of a point as the camera sees it.
struct PlaceInView
{
    float ahead, high, right;

    PlaceInView(const QRT3DViewpoint& view, const QRTMathPointf& point)
    {
        const QRTMathVectorf toPoint = point - view.GetOrigin();
        ahead = toPoint * view.GetSightDirection();
        high = toPoint * view.GetUpDirection();
        right = toPoint * view.GetRightDirection();
    }
};

/// Brings the up into the plane of sight and vertical, on the side where it is.
void Level(QRT3DViewpoint& view)
{
    const QRTMathDirectionf &vertical = view.GetGravityDirection(), &sight = view.GetSightDirection();
    const float upright = view.GetUpDirection() * vertical;
    // With the sight along the vertical there is no upright direction to find, and with the up
    // level it is undecided on which side it belongs. Both cases leave the up alone.
    if (std::abs(sight * vertical) >= 0.999f || std::abs(upright) <= 0.001f)
        return;
    // The order of the factors keeps a camera that hangs upside down as it is, rather than
    // flipping it over.
    const QRTMathVectorf side = upright > 0 ? sight ^ vertical : vertical ^ sight;
    view.SetUpDirection(QRTMathDirectionf(side ^ sight));
}

} // namespace

QRTSpaceExamine::QRTSpaceExamine(QRT3DViewpoint* viewpoint, QRTVizViewer* viewer, QRT3DViewpointEditor* editor)
    : _viewpoint(viewpoint), _viewer(viewer), _editor(editor)
{}

// Viewpoint and viewer are held as plain pointers; if motion is still under way, the viewpoint
// must exist here, since its animation is stopped.
QRTSpaceExamine::~QRTSpaceExamine()
{
    if (_subscription)
        EndSpaceExamine();
}

void QRTSpaceExamine::SetData(const QRTMathVectorf& translation, const QRTMathVectorf& rotation)
{
    _translation = translation;
    _rotation = rotation;
}

void QRTSpaceExamine::StartSpaceExamine()
{
    // A second start does nothing, so StartAnimation and StopAnimation stay paired.
    if (_subscription || !_viewpoint || !_viewer)
        return;
    _viewpoint->StartAnimation(this);
    _subscription = AddCallback(_viewer, QRTVizViewer::VIEWER_UPDATE(), &QRTSpaceExamine::ComputeNextStep);
    // Makes the first step count as one report, whatever time has passed since the last motion.
    _lastStepTime = 0;
    _viewer->GenerateUpdateEvent();
}

void QRTSpaceExamine::EndSpaceExamine()
{
    if (!_subscription)
        return;
    RemoveCallback(_subscription);
    _subscription = 0;
    _viewpoint->StopAnimation(this);
}

int QRTSpaceExamine::GetFastZoom()
{
    return fastZoom;
}

void QRTSpaceExamine::SetFastZoom(int on)
{
    fastZoom = on;
}

/// The same hand moves the view equally far at any frame rate.
void QRTSpaceExamine::ComputeNextStep(const char*, void*, QRTNotification* notification, void*, int)
{
    if (!_viewpoint || !notification || !_editor || !_viewer)
        return;
    const std::uint64_t now = GetTimeInMilliseconds();
    // 80 milliseconds since the last frame make 2 steps.
    const float steps = _lastStepTime ? static_cast<float>(std::min(now - _lastStepTime, LongestStep)) / MotionTime : 1;
    _lastStepTime = now;

    const float focus = _viewpoint->GetFocusDistance();
    // Both grow with the focus distance, so the motion gets finer close to the target. At a focus
    // of 128 approach is -1, and a motion.z of 2 brings the camera 2 nearer.
    const float pan = -focus / 256 / 13.5f * _viewpoint->GetAngle(), approach = -focus / 128;
    const QRTMathVectorf motion = _translation * steps;
    _viewpoint->BeginModification();
    // Only the z part of the translation counts here, at three times the usual pace; panning and
    // rotation are ignored.
    if (fastZoom)
        ZoomToCursor(3 * approach * motion.z);
    else
        Move({pan * motion.x, pan * motion.y, approach * motion.z}, _rotation * steps);
    _viewpoint->EndModification(1);
}

/// Pans, approaches, and turns about the editor's target, which keeps its place in the view.
void QRTSpaceExamine::Move(QRTMathVectorf translation, QRTMathVectorf rotation)
{
    QRT3DViewpoint& view = *_viewpoint;
    const bool isOblique = view.IsProjectionDirection();
    // Kept in the camera's frame, so that it can be brought back with the new matrix after the
    // turn.
    const QRTMathVectorf projection = view.GetInverseMatrix() * QRTMathVectorf(view.GetProjectionDirection());
    view.Move(view.GetMatrix() * translation);

    const QRTMathPointf target = _editor->_target;
    // Measured after the pan, so that the correction below undoes only what the turn does to the
    // target.
    const PlaceInView before(view, target);
    const QRTMathPointf origin;
    QRT4x4Matrix turn;
    const bool hasGravity = view.GetGravityMode() != QRTGravityOff;
    if (hasGravity) {
        const QRTMathVectorf vertical = view.GetGravityDirection();
        // Under gravity the rotation is made up of its part about the vertical and its part about
        // the camera's x axis, which keeps the horizon from tilting.
        turn = QRT4x4Matrix(vertical * (vertical * (view.GetMatrix() * rotation)), origin);
        turn *= QRT4x4Matrix(view.GetMatrix() * QRTMathVectorf(rotation.x, 0, 0), origin);
    } else {
        turn = QRT4x4Matrix(view.GetMatrix() * rotation, origin);
    }
    // Both are worked out before either is set, as they have to come from the same former frame.
    const QRTMathDirectionf sight = turn * view.GetSightDirection(), up = turn * view.GetUpDirection();
    if (isOblique)
        view.SetProjectionDirection(sight);
    else
        view.SetSightDirection(sight);
    view.SetUpDirection(up);
    if (hasGravity)
        Level(view);

    const PlaceInView after(view, target);
    // If the target was 3 ahead and is 5 ahead after the turn, the camera goes 2 forward, and
    // likewise for height and side.
    view.Move(view.GetSightDirection() * (after.ahead - before.ahead) +
              view.GetUpDirection() * (after.high - before.high) +
              view.GetRightDirection() * (after.right - before.right));

    const auto* const basic = As<QRTBasic3DViewpointEditor>(_editor);
    // The focus follows the approach, for translation.z is negative on the way in; while head or
    // hand is tracked it is left alone.
    if (!basic || (!basic->GetHeadTrackingMode() && !basic->GetHandTrackingMode()))
        view.SetFocus(view.GetFocusDistance() + translation.z);
    if (isOblique)
        view.SetSightDirection(QRTMathDirectionf(view.GetMatrix() * projection));
}

/// What lies under the cursor stays there.
void QRTSpaceExamine::ZoomToCursor(float step)
{
    QRT3DViewpoint& view = *_viewpoint;
    int x = 0, y = 0;
    // Read once, so that both near points belong to the same pixel even if the mouse moves
    // meanwhile.
    _viewer->GetMousePosition(&x, &y);
    const auto getNearPoint = [&] {
        QRTMathPointf nearPoint, farPoint;
        _viewer->GetViewpointCoordinatesFromPixel(nearPoint, farPoint, view, static_cast<float>(x),
                                                  static_cast<float>(y));
        return nearPoint;
    };
    const QRTMathPointf eye = view.GetOrigin(), former = getNearPoint();
    const float focus = view.GetFocusDistance();
    if (view.GetProjectionType() == QRTPerspectiveProjection) {
        // A negative step leads from the eye toward the point under the cursor. The eye stays on
        // that line of sight, so the point keeps its pixel.
        const QRTMathVectorf way = QRTMathDirectionf(eye - former) * step;
        view.SetOrigin(eye + way);
        // The way may be slanted, so the focus changes only by its part along the camera's z axis.
        view.SetFocus(focus + (view.GetInverseMatrix() * way).z);
    } else {
        view.SetOrigin(eye + view.GetMatrix() * QRTMathVectorf(0, 0, step));
        view.SetFocus(focus + step);
        // The near point is asked for again because the view has changed by now. The camera then
        // follows the drift across the view only; its part in depth is left out.
        const QRTMathVectorf drift = former - getNearPoint();
        const QRTMathVectorf &right = view.GetRightDirection(), &up = view.GetUpDirection();
        view.SetOrigin(view.GetOrigin() + right * (drift * right) + up * (drift * up));
    }
}
