/*
 * Moves a 3D viewpoint in its camera's own frame, either from the eye, in Jump, or about a
 * rotation centre, in JumpAround. The centre is stored as parts of the view and turned into a
 * pixel, a ray and at last a point at the target's depth. A locked horizon replaces the view's
 * gravity, and both jumps end by putting the eye back at the locked height. Changes stand between
 * BeginModification and EndModification, and these pairs may nest.
 */
#include "navigation/QRT3DViewpointEditor.h"

#include "geometry/QRTGeometricPredicates.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTTolerance.h"
#include "navigation/CameraFrame.h"
#include "navigation/QRTViewpointDefinitionIndicator.h"
#include "navigation/ViewpointFlight.h"
#include "picking/QRTPickPath.h"
#include "reps3d/QRT3DRep.h"
#include "viewers/QRTVizViewer.h"
#include "viewers/ViewPixels.h"
#include "viewers/ZoomTarget.h"

#include <cmath>
#include <numbers>

// The editor itself, and the moves that all others are made of.

float QRT3DViewpointEditor::_mouseRotCoef = static_cast<float>(QRTPI / 1200);
// As a factor in an exponent it doubles per 100 units: exp(100 * ln2 / 100) = 2.
float QRT3DViewpointEditor::_frontExpCoef = static_cast<float>(std::numbers::ln2 / 100);

QRT3DViewpointEditor::QRT3DViewpointEditor(const QRTString& name, QRT3DViewpoint& viewpoint)
    : QRTViewpointEditor(name, &viewpoint),
      _viewpoint3D(&viewpoint),
      _flight(std::make_unique<Flight>()),
      _target(viewpoint.GetTarget())
{
    // Both factors are static, so making one editor resets them for all editors.
    _mouseRotCoef = static_cast<float>(QRTPI / 1200);
    _frontExpCoef = static_cast<float>(std::numbers::ln2 / 100);
    UsesGlider();
}

/// View and viewer may have ended before: the reps leave whatever still shows them.
QRT3DViewpointEditor::~QRT3DViewpointEditor()
{
    for (QRT3DRep* rep : {_focusRep, _targetRep})
        if (rep)
            rep->Destroy();
    if (_flight->target)
        _flight->target->Destroy();
    CleanFly();
    // The viewpoint is held by a raw pointer, so its life is checked before the animation is
    // stopped on it.
    if (_flight->subscription && !_flight->viewpointLife.expired())
        _viewpoint3D->StopAnimation(this);
    QRTCommandDeletion(_definition);
}

void QRT3DViewpointEditor::Activate(QRTNotification* event)
{
    QRTViewpointEditor::Activate(event);
}

void QRT3DViewpointEditor::BreakOff()
{
    // Clears the member before the deletion, so the destructor does not delete the same definition
    // again.
    QRTCommandDeletion(std::exchange(_definition, nullptr));
    QRTViewpointEditor::BreakOff();
}

int QRT3DViewpointEditor::GetMousePosition(QRTMouseEvent& event, QRTMathPoint2Df& position) const
{
    position = event.position;
    return 1;
}

// --- The rotation centre ---------------------------------------------------------------------------------------------

void QRT3DViewpointEditor::SetRotationCenterDirection(float x, float y)
{
    _centerX = x;
    _centerY = y;
}

// The exact comparison works because 0.5 has an exact float value. The centre then lies on the
// line of sight, and no ray is needed.
bool QRT3DViewpointEditor::HasUsualCenter() const
{
    return _centerX == 0.5f && _centerY == 0.5f && !_viewpoint3D->IsProjectionDirection();
}

/// In a part of the window the height counts from its bottom, as that of the part does.
bool QRT3DViewpointEditor::GetRotationCenterPixel(QRTMathPoint2Df& pixel) const
{
    if (!_vizViewer)
        return false;
    float windowWidth, windowHeight;
    _vizViewer->GetGraphicSize(&windowWidth, &windowHeight);
    int x, y, width, height;
    _viewpoint3D->GetGLViewport(x, y, width, height);
    // In a window 600 high, a part with y = 0 and height 300 has its middle at 600 - 150 = 450
    // from the top. Without a viewport of its own the view fills the window.
    if (width > 0 && height > 0)
        pixel = {width * _centerX + x, windowHeight - (height * _centerY + y)};
    else
        pixel = {windowWidth * _centerX, windowHeight * _centerY};
    return true;
}

// Leaves x and y as they were when there is no viewer, so a caller can preset a fallback.
void QRT3DViewpointEditor::GetRotationCenterPixelCoordinates(int& x, int& y) const
{
    QRTMathPoint2Df pixel;
    if (GetRotationCenterPixel(pixel)) {
        x = static_cast<int>(pixel.x);
        y = static_cast<int>(pixel.y);
    }
}

/// From the eye to where the ray through its pixel is as far ahead as the target.
QRTMathVectorf QRT3DViewpointEditor::GetWayToCenter() const
{
    const QRT3DViewpoint& view = *_viewpoint3D;
    QRTMathPoint2Df pixel;
    // Without a viewer this falls back to the line of sight, so the viewer is not null in the ray
    // call below.
    if (HasUsualCenter() || !GetRotationCenterPixel(pixel))
        return view.GetSightDirection() * view.GetFocusDistance();
    return GetWayAhead(view, QRTInternal::GetRay(*_vizViewer, view, pixel), view.GetFocusDistance());
}

QRTMathPoint QRT3DViewpointEditor::GetExactCenter() const
{
    // Adds the short way to the eye in double precision, which keeps the centre accurate far from
    // the origin.
    return _viewpoint3D->GetExactOrigin() + QRTMathVector(GetWayToCenter());
}

QRTMathPointf QRT3DViewpointEditor::GetRotationCenter() const
{
    return _vizViewer ? QRTMathPointf(GetExactCenter()) : QRTMathPointf();
}

QRTMathDirectionf QRT3DViewpointEditor::GetDirectionToCenter() const
{
    if (HasUsualCenter())
        return _viewpoint3D->GetSightDirection();
    return QRTMathDirectionf(GetWayToCenter());
}

void QRT3DViewpointEditor::SetRotateAxis(QRTMathLine axis)
{
    _rotateAxis = axis;
}

// --- The horizon -----------------------------------------------------------------------------------------------------

void QRT3DViewpointEditor::LockHorizontal()
{
    // Locking again takes a new up and eye but must not save the gravity, which by then is the one
    // set below; unlocking would restore the wrong one.
    if (!_horizon.isOn)
        _horizon.formerGravity = _viewpoint3D->GetGravityDirection();
    _horizon.isOn = true;
    _horizon.up = _viewpoint3D->GetUpDirection();
    _horizon.eye = _viewpoint3D->GetOrigin();
    _viewpoint3D->SetGravityDirection(_horizon.up);
}

void QRT3DViewpointEditor::UnlockHorizontal()
{
    if (!_horizon.isOn)
        return;
    _horizon.isOn = false;
    _viewpoint3D->SetGravityDirection(_horizon.formerGravity);
}

int QRT3DViewpointEditor::IsHorizontalLocked() const
{
    return _horizon.isOn;
}

QRTMathDirectionf QRT3DViewpointEditor::GetLastGravity() const
{
    return _horizon.formerGravity;
}

void QRT3DViewpointEditor::KeepHeight()
{
    if (!_horizon.isOn)
        return;
    // Corrects just the part along the locked up: an eye locked at height 10 that has come to 12
    // moves by -2, and its sideways motion stays.
    _viewpoint3D->Move(_horizon.up * ((_horizon.eye - _viewpoint3D->GetOrigin()) * _horizon.up));
}

// --- Moves in the camera's frame -------------------------------------------------------------------------------------

void QRT3DViewpointEditor::Jump(const QRTMathVectorf& translation, const QRTMathVectorf& rotation)
{
    QRT3DViewpoint& view = *_viewpoint3D;
    view.BeginModification();
    view.Move(view.GetMatrix() * translation);
    // In a parallel view a step along the sight does not change the size of things, so it goes
    // into the zoom: z = 10 at a focus distance of 100 multiplies it by 0.9.
    if (view.GetProjectionType() == QRTParallelProjection)
        view.SetZoom(view.GetZoom() * (1 - translation.z / view.GetFocusDistance()));
    // Reads the origin after the move, so the camera turns about its new place.
    view.Rotate(rotation, view.GetOrigin());
    KeepHeight();
    view.EndModification(1);
}

/// Before a zoom: where the eye of a parallel view has come far from what is seen, this lies there again.
void QRT3DViewpointEditor::BringTargetToCenter()
{
    if (QRTMathPoint2Df pixel; GetRotationCenterPixel(pixel))
        QRTInternal::BringTargetUnder(*_vizViewer, *_viewpoint3D, pixel);
}

void QRT3DViewpointEditor::JumpAround(const QRTMathVectorf& translation, const QRTMathVectorf& rotation)
{
    QRT3DViewpoint& view = *_viewpoint3D;
    view.BeginModification();
    if (translation != QRTMathVectorf()) {
        if (translation.z < 0)
            BringTargetToCenter();
        view.Move(view.GetMatrix() * translation);
        // Keeps the focus distance in step with the move: z = -10 turns 100 into 90. The rotation
        // below needs this, as it turns about the target.
        view.SetFocus(view.GetFocusDistance() + translation.z);
    }
    RotateAround(view, rotation, view.GetGravityDirection());
    KeepHeight();
    view.EndModification(1);
}

namespace {

/// What is left of a pitch when the camera may not turn over: its up stays within a right angle of the vertical.
float LimitPitch(const QRT3DViewpoint& view, const QRTMathDirectionf& vertical, float pitch)
{
    const double former = Value_angle(view.GetUpDirection(), vertical, view.GetRightDirection());
    double angle = former + pitch;
    if (angle < 0)
        angle += QRT2PI;
    if (angle > QRT2PI)
        angle -= QRT2PI;
    // Angles past a quarter turn go back to the nearer limit, 90 or 270 degrees. From 80 degrees a
    // pitch of 30 would reach 110, is held at 90, and leaves 10.
    if (QRTPI / 2 < angle && angle <= QRTPI)
        angle = QRTPI / 2;
    else if (QRTPI < angle && angle <= 1.5 * QRTPI)
        angle = 1.5 * QRTPI;
    // Takes the short way round: from 10 degrees a pitch of -20 wraps to 350, and the difference
    // of 340 comes back as -20.
    return static_cast<float>(std::remainder(angle - former, QRT2PI));
}

} // namespace

void QRT3DViewpointEditor::RotateAround(QRT3DViewpoint& view, const QRTMathVectorf& rotation,
                                        const QRTMathDirectionf& gravity)
{
    const float angle = rotation.Length();
    // Ends here for NaN and infinity as well as for turns too small to matter.
    if (!(std::isfinite(angle) && angle > QRTGetDefaultTolerance().rotation))
        return;
    const QRTMathPoint target = GetExactTarget(view);
    const QRTViewpointGravityMode mode = view.GetGravityMode();
    // A working copy: the view itself is not changed until both turns are done.
    CameraFrame camera(view);
    if (mode == QRTGravityOff) {
        camera.Turn(view.GetMatrix() * rotation, target);
    } else {
        const bool isUpright = mode == QRTGravityUpright;
        // With up at a right angle to gravity or beyond, left and right are swapped on the screen,
        // so the turn about gravity is reversed.
        const bool isOnItsHead = !isUpright && gravity * camera.up <= 0;
        const float pitch = isUpright ? LimitPitch(view, gravity, rotation.x) : rotation.x;
        // Pitches about the camera's right, then turns about gravity, both through the target.
        // With gravity on, rotation.z has no effect.
        camera.Turn((camera.sight ^ camera.up) * pitch, target);
        camera.Turn(gravity * (isOnItsHead ? -rotation.y : rotation.y), target);
    }
    view.BeginModification();
    view.SetExactly(camera.eye, camera.sight, camera.up);
    if (mode != QRTGravityOff)
        view.SetVertical(gravity);
    view.EndModification(1);
}
