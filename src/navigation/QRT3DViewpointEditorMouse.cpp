/*
 * Turns mouse drags into camera moves: turning on a virtual ball or about an axis, panning,
 * zooming, rolling and tilting. StartRotate sets the ball's radius and side and notes whether the
 * cursor met it; DriveRotate then turns upright, rolls or turns the ball by that state, and
 * StopRotate ends the gesture. FindOnBall gives the point under a pixel, and GetRotation makes a
 * rotation vector from two such points for a CameraFrame to apply. Motions are measured from
 * _lastPosition, so a handler that uses one also stores the new position.
 */
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTTolerance.h"
#include "navigation/CameraFrame.h"
#include "navigation/ViewpointFlight.h"
#include "picking/QRTPickPath.h"
#include "reps3d/QRT3DRep.h"
#include "viewers/QRTVizViewer.h"
#include "viewers/ViewPixels.h"

#include <algorithm>
#include <cmath>

// Turning, panning, zooming, rolling and tilting with the mouse.

void QRT3DViewpointEditor::CorrectStretch(QRTMouseEvent& event) const
{
    // The negated comparison also turns away a ratio that is not a number, so the division below
    // is defined.
    const float ratio = _viewpoint3D->GetRatioWH();
    if (!_viewpoint3D->IsStretched() || !_vizViewer || !(ratio > 0))
        return;
    // Scales x about the middle of the window: with a width of 1000 and a ratio of 2, 900 becomes
    // 400 / 2 + 500 = 700. The event itself is changed, so a second call would scale it again.
    float width, height;
    _vizViewer->GetGraphicSize(&width, &height);
    event.position.x = (event.position.x - width / 2) / ratio + width / 2;
}

/// A projection direction keeps its place in the view.
void QRT3DViewpointEditor::MoveCamera(const CameraFrame& camera)
{
    QRT3DViewpoint& view = *_viewpoint3D;
    const QRTMathVectorf projection = view.GetProjectionDirection();
    // Taken before SetExactly changes the matrix; the new matrix then brings the same camera-frame
    // direction back to the world.
    const QRTMathVectorf inView = view.GetInverseMatrix() * projection;
    view.BeginModification();
    view.SetExactly(camera.eye, camera.sight, camera.up);
    if (view.IsProjectionDirection())
        view.SetSightDirection(QRTMathDirectionf(view.GetMatrix() * inView));
    view.EndModification(1);
}

// --- The ball --------------------------------------------------------------------------------------------------------

float QRT3DViewpointEditor::GetBallRadius() const
{
    constexpr float PartOfView = 0.9f;
    // A zoom of 0.01 gives a radius of 0.9 / 0.01 = 90.
    if (_viewpoint3D->GetProjectionType() == QRTParallelProjection)
        return PartOfView / _viewpoint3D->GetZoom();
    // The sine and not the tangent, because a sphere at distance d that touches a cone of half
    // angle a about the sight line has the radius d * sin(a). A focus of 100 and an angle of 30
    // degrees give 0.9 * 100 * 0.5 = 45.
    const double angle = _viewpoint3D->GetAngle() * QRTDegreeToRadian;
    return PartOfView * _viewpoint3D->GetFocusDistance() * static_cast<float>(std::sin(angle));
}

// The radius and the side must be set before GripBall, which reads both through FindOnBall; side
// -1 picks the crossing nearer to the viewer. The gravity sign is taken once here, so the sense of
// left and right in TurnUpright stays the same for the whole drag, even if the camera goes over
// the top.
void QRT3DViewpointEditor::StartRotate(QRTMouseEvent& event)
{
    QRT3DViewpoint& view = *_viewpoint3D;
    CorrectStretch(event);
    _ball.radius = GetBallRadius();
    view.StartAnimation(this);
    _lastPosition = event.position;
    _ball.side = -1;
    _ball.isMissed = !GripBall(event.position, GetWayToCenter());
    _ball.gravitySign = view.GetGravityDirection() * view.GetUpDirection() > 0 ? 1 : -1;
    if (_ball.isMissed)
        _ball.savedCursor = SetCursor(QRTVizCursor::Hand);
    ShowFocusPoint(_rotateAxis ? MakeAxis(*_rotateAxis) : UpdateBall(), 1);
}

// A drag that starts off the ball rolls until the cursor first meets it, then turns for the rest
// of the gesture, since only StartRotate sets isMissed again.
void QRT3DViewpointEditor::DriveRotate(QRTMouseEvent& event)
{
    if (GetTransformationsEventsLocks() & LockRotation || !_vizViewer)
        return;
    CorrectStretch(event);
    if (_viewpoint3D->GetGravityMode() == QRTGravityNearest) {
        TurnUpright(event);
    } else if (_ball.isMissed) {
        Roll(event);
        if (GripBall(event.position, _viewpoint3D->GetSightDirection() * _viewpoint3D->GetFocusDistance())) {
            SetCursor(_ball.savedCursor); // the rest of the drag turns
            _ball.isMissed = false;
        }
    } else {
        // Both grips are computed with the present camera and the same centre. The grip of the
        // last event would not do, since the camera has moved since then.
        const QRTMathVectorf toCenter = GetWayToCenter();
        const QRTMathVectorf rotation =
            GetRotation(GetGrip(_lastPosition, toCenter), GetGrip(event.position, toCenter));
        if (rotation == QRTMathVectorf())
            return; // small motions add up
        CameraFrame camera(*_viewpoint3D);
        camera.Turn(rotation, camera.eye + QRTMathVector(toCenter));
        MoveCamera(camera);
    }
    _lastPosition = event.position;
    ShowFocusPoint(UpdateBall(), 0);
    _vizViewer->Draw();
}

void QRT3DViewpointEditor::StopRotate(QRTMouseEvent&)
{
    HideFocusPoint();
    _ball.cross = nullptr;
    _viewpoint3D->StopAnimation(this);
}

// Turns about the given axis only. It needs the ball radius from StartRotate, and when the
// rotation is null it leaves _lastPosition alone, so that small motions add up here too.
void QRT3DViewpointEditor::DriveAxisRotate(QRTMouseEvent& event)
{
    if (!_rotateAxis || !_vizViewer)
        return;
    CorrectStretch(event);
    const QRTMathVectorf toTarget = _viewpoint3D->GetSightDirection() * _viewpoint3D->GetFocusDistance();
    const QRTMathVectorf from = GetGrip(_lastPosition, toTarget), to = GetGrip(event.position, toTarget);
    const QRTMathVectorf axis(_rotateAxis->GetDirection());
    // The double cross product leaves the part of a grip that is across the axis: for the axis (0,
    // 0, 1), the grip (3, 4, 5) becomes (3, 4, 0). The rotation between two such parts lies along
    // the axis.
    const QRTMathVectorf rotation = GetRotation(axis ^ (from ^ axis), axis ^ (to ^ axis));
    if (rotation == QRTMathVectorf())
        return;
    CameraFrame camera(*_viewpoint3D);
    const QRTMathPoint grip = camera.eye + QRTMathVector(toTarget + to);
    camera.Turn(rotation, _rotateAxis->EvalPoint(_rotateAxis->Project(grip)));
    _viewpoint3D->SetExactly(camera.eye, camera.sight, camera.up);
    _lastPosition = event.position;
    _vizViewer->Draw();
}

/// From the centre to the place of the ball under a pixel.
QRTMathVectorf QRT3DViewpointEditor::GetGrip(const QRTMathPoint2Df& pixel, const QRTMathVectorf& toCenter) const
{
    // Whether the ball was met is ignored: a miss still gives a point wrapped round the ball, so a
    // drag that leaves the ball goes on turning.
    QRTMathVectorf grip;
    FindOnBall(pixel, toCenter, grip);
    return grip;
}

/// What turns one grip into the other; null when they are too near each other, or to the centre.
QRTMathVectorf QRT3DViewpointEditor::GetRotation(const QRTMathVectorf& from, const QRTMathVectorf& to)
{
    // The result points along the axis and is as long as the angle in radians. Grips 30 degrees
    // apart have the sine 0.5 and give a length of 0.524. The grips should be at most a quarter
    // turn apart, since the arc sine gives no larger angle. The minimum guards against a sine that
    // rounding has put just above 1, for which asin has no value.
    const QRTTolerance& tolerance = QRTGetDefaultTolerance();
    const float fromLength = from.Length(), toLength = to.Length();
    if (!(fromLength >= tolerance.length && toLength >= tolerance.length))
        return {};
    const QRTMathVectorf normal = (from / fromLength) ^ (to / toLength);
    const float sine = normal.Length();
    if (!(sine >= tolerance.angle))
        return {};
    return normal * (std::asin(std::min(sine, 1.0f)) / sine);
}

// Stores the grip in world coordinates, on a miss as well, so the marker always has a place.
bool QRT3DViewpointEditor::GripBall(const QRTMathPoint2Df& pixel, const QRTMathVectorf& toCenter)
{
    QRTMathVectorf grip;
    const bool isMet = FindOnBall(pixel, toCenter, grip);
    _ball.grip = QRTMathPointf(_viewpoint3D->GetExactOrigin() + QRTMathVector(toCenter + grip));
    return isMet;
}

/// Whether the ray under the cursor meets the ball. A ray that passes by is wrapped round it: the farther it passes, the
/// farther beyond the rim.
bool QRT3DViewpointEditor::FindOnBall(const QRTMathPoint2Df& pixel, const QRTMathVectorf& toCenter,
                                      QRTMathVectorf& fromCenter) const
{
    // Stays null when there is no viewer or no radius, and GetRotation then answers with no turn.
    fromCenter = {};
    const float radius = _ball.radius;
    if (!_vizViewer || !(radius > 0))
        return false;
    const QRT3DViewpoint::Ray ray = QRTInternal::GetRay(*_vizViewer, *_viewpoint3D, pixel);
    const bool beginsInEye = _viewpoint3D->GetProjectionType() == QRTPerspectiveProjection;
    // In perspective the ray starts in the eye, which is the origin of these vectors; in parallel
    // projection it starts at its near point.
    const QRTMathVectorf toStart = beginsInEye ? QRTMathVectorf() : ray.toNear, start = toStart - toCenter;
    const QRTMathDirectionf way(ray.toFar - toStart);

    // The point on the ray one radius ahead of where it passes nearest the centre. Starting there
    // keeps the numbers in the quadratic near the ball's size, however far away the eye is. For a
    // radius of 5 and a ray passing at 3, b is -10, the discriminant 100 - 4 * (34 - 25) = 64 and
    // the step (-8 + 10) / 2 = 1, which leaves a point 4 ahead of the nearest one and 5 from the
    // centre.
    const QRTMathVectorf before = start - way * (start * way + radius);
    const float b = 2 * (way * before);
    const float discriminant = b * b - 4 * (before * before - radius * radius);
    const float root = discriminant > 0 ? std::sqrt(discriminant) * _ball.side : 0;
    fromCenter = before + way * ((root - b) / 2);
    if (discriminant >= 0)
        return true;

    // On a miss the root is 0, so fromCenter is where the ray passes nearest. With a radius of 5
    // and a distance of 10 the angle is 1 radian past the rim, towards the far side for side -1.
    // At the rim it is 0, so the grip does not jump as the cursor crosses the edge.
    const QRTMathDirectionf towardsRim(fromCenter);
    const float beyond = (fromCenter.Length() - radius) / radius * (_ball.side < 0 ? -1 : 1);
    fromCenter = (towardsRim * std::cos(beyond) - way * std::sin(beyond)) * radius;
    return false;
}

/// As on a turntable: up and down about the side, left and right about the vertical.
void QRT3DViewpointEditor::TurnUpright(const QRTMouseEvent& event)
{
    const QRT3DViewpoint& view = *_viewpoint3D;
    const QRTMathDirectionf sight = view.GetSightDirection(), up = view.GetUpDirection();
    const auto meetFront = [&](const QRTMathPoint2Df& pixel) {
        return GetWayAhead(view, QRTInternal::GetRay(*_vizViewer, view, pixel), view.GetFocusDistance() - _ball.radius);
    };
    if (!(_ball.radius > 0))
        return;
    // A way along the front of the ball divided by its radius is an angle in radians: 25 on a
    // radius of 50 turns by 0.5. The check above keeps the divisor positive.
    const QRTMathVectorf motion = (meetFront(event.position) - meetFront(_lastPosition)) / _ball.radius;

    const QRTMathVectorf side = sight ^ up;
    const QRTMathDirectionf vertical = view.GetGravityDirection();
    // The side and the target are taken before either turn, so the second turn does not depend on
    // the first.
    const QRTMathPoint target = GetExactTarget(view);
    CameraFrame camera(view);
    camera.Turn(side * -(up * motion), GetExactCenter());
    camera.Turn(vertical * (side * motion * _ball.gravitySign), target);
    // The outer pair encloses MoveCamera and SetVertical, so that the turn and its vertical belong
    // to one modification.
    _viewpoint3D->BeginModification();
    MoveCamera(camera);
    _viewpoint3D->SetVertical(vertical);
    _viewpoint3D->EndModification(1);
}

/// By the angle that the cursor goes round the rotation centre.
void QRT3DViewpointEditor::Roll(const QRTMouseEvent& event)
{
    QRTMathPoint2Df center;
    if (!GetRotationCenterPixel(center))
        return;
    const QRTMathVector2Df from = _lastPosition - center, to = event.position - center;
    // From (10, 0) to (0, 10) the angle is 0 - 90 = -90 degrees, and up becomes the old left.
    // Where atan2 wraps, the difference is off by a full turn, which changes neither sine nor
    // cosine.
    const float angle = std::atan2(from.y, from.x) - std::atan2(to.y, to.x);
    CameraFrame camera(*_viewpoint3D);
    // With the usual centre only the up direction has to change; eye and sight stay. Another
    // centre needs a real turn about it, which can move the eye.
    if (HasUsualCenter())
        camera.up =
            QRTMathDirectionf(_viewpoint3D->GetRightDirection() * std::sin(angle) + camera.up * std::cos(angle));
    else
        camera.Turn(camera.sight * -angle, GetExactCenter());
    MoveCamera(camera);
}

// --- The other moves -------------------------------------------------------------------------------------------------

/// What is as far away as the target stays under the cursor.
void QRT3DViewpointEditor::MouseTranslate(QRTMouseEvent& event)
{
    if (GetTransformationsEventsLocks() & LockTranslation)
        return;
    QRTMathVector2Df motion = event.position - _lastPosition;
    if (_viewpoint3D->IsStretched())
        motion.x *= _viewpoint3D->GetRatioWH();
    // Stored before the height is checked, so a motion that cannot be converted is dropped and not
    // added to the next one.
    _lastPosition = event.position;
    float width = 0, height = 0;
    if (_vizViewer)
        _vizViewer->GetGraphicSize(&width, &height);
    // A viewport that is set replaces the window's height, since the view then fills only that
    // part.
    int x, y, partWidth, partHeight;
    _viewpoint3D->GetGLViewport(x, y, partWidth, partHeight);
    if (partWidth > 0 && partHeight > 0)
        height = static_cast<float>(partHeight);
    if (!(height > 0))
        return;

    // A zoom of 0.01 and a height of 1000 give 2 / 10 = 0.2 units per pixel, so a motion of 30
    // pixels to the right moves the eye 6 to the left.
    const float unitsPerPixel = 2 / (_viewpoint3D->GetZoom() * height);
    // The lock is off only during Jump. The new height must be read after it, from the moved
    // origin.
    const bool isLocked = _horizon.isOn; // a pan sets a new height
    _horizon.isOn = false;
    Jump(QRTMathVectorf(-motion.x, motion.y, 0) * unitsPerPixel, {});
    _horizon.isOn = isLocked;
    if (isLocked)
        _horizon.eye = _viewpoint3D->GetOrigin();
}

/// Towards the rotation centre and away from it: 100 pixels halve or double the distance.
void QRT3DViewpointEditor::DriveZoom(QRTMouseEvent& event)
{
    if (GetTransformationsEventsLocks() & LockZoom)
        return;
    // An exponential of 0.5 gives the step 0.5, half the focus distance towards the centre; one of
    // 2 gives -1, a whole focus distance away. Exponentials of successive motions multiply to that
    // of their sum.
    const float step = 1 - std::exp(_frontExpCoef * (event.position.y - _lastPosition.y));
    const QRTMathVectorf way = _viewpoint3D->GetInverseMatrix() * QRTMathVectorf(GetDirectionToCenter());
    JumpAround(way * (_viewpoint3D->GetFocusDistance() * step), {});
    _lastPosition = event.position;
}

void QRT3DViewpointEditor::DriveZoomAndTurn(QRTMouseEvent& event)
{
    constexpr float DeadZone = 10;
    // Until the cursor is 10 pixels to the side of its start, the drag only zooms. _lastPosition
    // advances meanwhile, so the turn begins without a jump.
    QRTMathVector2Df motion = event.position - _lastPosition;
    if (std::abs(event.position.x - _startPosition.x) < DeadZone)
        motion.x = 0;
    // The sign is opposite to DriveZoom because this step runs along the camera's z axis, which
    // points backwards.
    const float step = std::exp(_frontExpCoef * motion.y) - 1;
    JumpAround({0, 0, _viewpoint3D->GetFocusDistance() * step}, {0, _mouseRotCoef * motion.x, 0});
    _lastPosition = event.position;
}

// A locked horizon allows no roll.
void QRT3DViewpointEditor::DriveRoll(QRTMouseEvent& event)
{
    if (_horizon.isOn)
        return;
    Roll(event);
    _lastPosition = event.position;
}

// The rolled up direction becomes the gravity direction, which TurnUpright takes as its vertical
// from then on.
void QRT3DViewpointEditor::StopRoll(QRTMouseEvent& event)
{
    _viewpoint3D->SetGravityDirection(_viewpoint3D->GetUpDirection());
    StopAndHideTarget(event);
}

// The move is null, so the drag only turns: vertical motion about the camera's x axis, horizontal
// motion about its y axis.
void QRT3DViewpointEditor::DriveTilt(QRTMouseEvent& event)
{
    const QRTMathVector2Df motion = event.position - _lastPosition;
    Jump({}, {_mouseRotCoef * motion.y, _mouseRotCoef * motion.x, 0});
    _lastPosition = event.position;
}
