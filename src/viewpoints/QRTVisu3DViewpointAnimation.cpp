/*
 * Leads a camera from a start view to an end view. The constructor settles how the up direction
 * behaves: fixed to a common vertical, turned by itself, or carried along by the sight. It tries
 * these in that order on sample poses from GetPose. MoveTo then asks the same GetPose for each
 * part of the way and writes the result into the camera, so what was tested is what is shown.
 * StartAnimation and StopAnimation enclose the object's life.
 */
#include "viewpoints/QRTVisu3DViewpointAnimation.h"

#include "mathematics/QRTTolerance.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cmath>

namespace {

// Shared by all animations, but each copies it into _turnsSight when it is made, so a change
// leaves running ones alone.
int animationMode = 0;

bool TurnsSight()
{
    // Where the variable is set, it wins over SetAnimationMode(0), because each new animation
    // comes through here and sets the mode to 1 again.
    if (QRTGetEnv("QRTVisNonLinearAnimation"))
        animationMode = 1;
    return animationMode;
}

const QRT3DViewpoint& As3D(const QRTRef<QRTViewpoint>& viewpoint)
{
    return static_cast<const QRT3DViewpoint&>(*viewpoint);
}

template <class Value>
Value Between(const Value& a, const Value& b, float part)
{
    return a + (b - a) * part;
}

bool HaveSameWay(const QRTMathDirectionf& a, const QRTMathDirectionf& b)
{
    // Opposite directions count as parallel too; the sign of the product tells them apart.
    return a.IsParallel(b) && a * b > 0;
}

QRTMathDirectionf TurnAbout(const QRTMathVectorf& axis, double angle, const QRTMathDirectionf& direction)
{
    const auto clockwise = static_cast<float>(-angle); // as matrices turn
    // The vector's direction is the axis and its length the angle. The axis is normalized first,
    // so callers may pass a cross product of any length but zero.
    const QRT4x4Matrix turn(QRTMathDirectionf(axis) * clockwise, QRTMathPointf());
    return turn * direction;
}

void ReframeInViewer(QRT3DViewpoint& camera)
{
    QRTVizViewer* const viewer = camera.GetVizViewer();
    const QRTSupport* const support = viewer ? viewer->GetSupport() : nullptr;
    if (!support)
        return;
    float width, height;
    viewer->GetGraphicSize(&width, &height);
    camera.Reframe(width, height, support->GetMMInSupportUnit(), support->GetRatioWH());
}

} // namespace

struct QRTVisu3DViewpointAnimation::Pose
{
    // The sight is a vector because it may be zero, and because its length is the distance to the
    // target when the eye goes straight.
    QRTMathPoint eye;
    QRTMathPointf target;
    QRTMathVectorf sight;
    QRTMathDirectionf up, projection;
    float angle;
};

void QRTVisu3DViewpointAnimation::SetAnimationMode(int mode)
{
    animationMode = mode;
}

QRTVisu3DViewpointAnimation::QRTVisu3DViewpointAnimation(float seconds, QRT3DViewpoint* viewpoint,
                                                         const QRT3DViewpoint* target)
    : ViewpointAnimation(seconds, viewpoint, target), _turnsSight(TurnsSight())
{
    if (viewpoint && target) {
        _vertical = FindVertical();
        // The second test runs with _vertical empty and _rolls still false, so it judges the up
        // direction that turns by itself. Only if that one meets the sight too does the up
        // direction follow the sight.
        if (DoesUpPassSight()) {
            _vertical.reset();
            _rolls = DoesUpPassSight();
        }
    }
    if (viewpoint)
        viewpoint->StartAnimation(nullptr);
}

QRTVisu3DViewpointAnimation::~QRTVisu3DViewpointAnimation()
{
    if (_viewpoint)
        _viewpoint->StopAnimation(nullptr);
}

const QRT3DViewpoint* QRTVisu3DViewpointAnimation::GetTarget() const
{
    return static_cast<const QRT3DViewpoint*>(_end.Get());
}

void QRTVisu3DViewpointAnimation::MoveTo(float part)
{
    auto& camera = static_cast<QRT3DViewpoint&>(*_viewpoint);
    const QRT3DViewpoint& end = As3D(_end);
    // From 1 on, the end's own values are taken, so that no rounding of the interpolation is left
    // in the final view.
    const Pose place = part < 1 ? GetPose(part) : Pose{end.GetExactOrigin(),         end.GetTarget(),
                                                       end.GetSightDirection(),      end.GetUpDirection(),
                                                       end.GetProjectionDirection(), end.GetAngle()};
    // A zero vector gives no direction, so the camera keeps its last pose for this step. With the
    // target at 0, an eye that goes from 10 to -10 on a line is there at part 0.5.
    if (place.sight == QRTMathVectorf()) { // the eye passes through what it looks at
        ReframeInViewer(camera);
        return;
    }
    camera.BeginModification();
    camera.SetExactly(place.eye, QRTMathDirectionf(place.sight), place.up);
    camera.SetTarget(place.target);
    if (part >= 1)
        camera.SetFocus(end.GetFocusDistance()); // far from the origin the target itself is rough
    camera.SetAngle(place.angle);
    // Lens and projection type have no values in between: they are those of the end from the first
    // step on.
    camera.SetLensAs(end);
    camera.SetProjectionType(end.GetProjectionType());
    if (end.IsProjectionDirection())
        camera.SetProjectionDirectionAs(place.projection);
    else if (camera.IsProjectionDirection())
        camera.ResetProjectionDirection();
    camera.EndModification(1);
}

QRTInternal::ViewpointAnimation::Place QRTVisu3DViewpointAnimation::GetPlace(const QRTViewpoint& viewpoint) const
{
    const auto& camera = static_cast<const QRT3DViewpoint&>(viewpoint);
    // Angle, lens and projection aren't part of the place.
    const QRTMathPoint eye = camera.GetExactOrigin();
    const QRTMathDirectionf &sight = camera.GetSightDirection(), &up = camera.GetUpDirection();
    return {eye.x, eye.y, eye.z, sight.x, sight.y, sight.z, up.x, up.y, up.z, camera.GetFocusDistance()};
}

QRTVisu3DViewpointAnimation::Pose QRTVisu3DViewpointAnimation::GetPose(float part) const
{
    const QRT3DViewpoint &start = As3D(_start), &end = As3D(_end);
    Pose place;
    place.eye = Between(start.GetExactOrigin(), end.GetExactOrigin(), part);
    place.target = Between(start.GetTarget(), end.GetTarget(), part);
    place.up = _vertical ? *_vertical : Turn(start.GetUpDirection(), end.GetUpDirection(), part);
    place.projection = Turn(start.GetProjectionDirection(), end.GetProjectionDirection(), part);
    place.angle = Between(start.GetAngle(), end.GetAngle(), part);
    if (_turnsSight) {
        place.sight = Turn(start.GetSightDirection(), end.GetSightDirection(), part);
        // Replaces the straight way of the eye: it stands behind the moving target, against the
        // sight. With distances of 10 and 20, it is 15 away at part 0.5.
        place.eye =
            QRTMathPoint(place.target - place.sight * Between(start.GetFocusDistance(), end.GetFocusDistance(), part));
    } else {
        place.sight = QRTMathVectorf(QRTMathPoint(place.target) - place.eye);
    }
    // Comes last, as it needs the final sight, and replaces the up direction chosen above.
    if (_rolls && place.sight != QRTMathVectorf())
        place.up = Roll(QRTMathDirectionf(place.sight), part);
    return place;
}

/// Up in both views, where their horizons are level: it stays so on the way, which a hand may end anywhere.
std::optional<QRTMathDirectionf> QRTVisu3DViewpointAnimation::FindVertical() const
{
    const QRT3DViewpoint &start = As3D(_start), &end = As3D(_end);
    const QRTMathDirectionf& gravity = start.GetGravityDirection();
    // Gravity may point either way along the vertical; the sign is chosen so that the start view's
    // up direction lies on its side.
    const QRTMathDirectionf vertical = gravity * start.GetUpDirection() > 0 ? gravity : -gravity;
    const auto isLevel = [&](const QRT3DViewpoint& view) {
        constexpr float Level = 1e-3f;
        // The right direction may leave the horizontal by about 0.06 degrees. A view that is
        // upside down against the start, or looks straight along the vertical, fails the second
        // condition.
        return std::abs(view.GetRightDirection() * vertical) < Level && view.GetUpDirection() * vertical > 0;
    };
    return isLevel(start) && isLevel(end) ? std::optional(vertical) : std::nullopt;
}

/// Where up and sight meet on their ways, the picture would turn over from one frame to the next.
bool QRTVisu3DViewpointAnimation::DoesUpPassSight() const
{
    constexpr int Steps = 32;
    constexpr float Near = 0.8f; // the cosine
    for (int i = 1; i < Steps; ++i) {
        const Pose place = GetPose(static_cast<float>(i) / Steps);
        // The sight isn't normalized, so its length goes into the limit: for a length of 10 the
        // product must exceed 8, which means less than about 37 degrees between the two lines. A
        // zero sight doesn't count, since 0 isn't greater than 0.
        if (std::abs(place.up * place.sight) > Near * place.sight.Length())
            return true;
    }
    return false;
}

/// The sight takes the up direction along. What is then left to turn about the sight is spread over the whole way.
QRTMathDirectionf QRTVisu3DViewpointAnimation::Roll(const QRTMathDirectionf& sight, float part) const
{
    const QRT3DViewpoint &start = As3D(_start), &end = As3D(_end);
    const QRTMathDirectionf &from = start.GetSightDirection(), &to = end.GetSightDirection();
    const QRTMathVectorf axis = GetAxis(from, to);
    const auto takeAlong = [&](const QRTMathDirectionf& direction) {
        // The sight stays in the plane of its first and last direction, so its angle from the
        // first one is enough to tell how far to take the up direction along.
        return TurnAbout(axis, from.AngleTo(direction), start.GetUpDirection());
    };
    // At the end of the way, the up direction that was taken along may still differ from the
    // wanted one by a turn about the sight. If that is 90 degrees, half the way adds 45.
    const double left = takeAlong(to).AngleTo(end.GetUpDirection(), to);
    return TurnAbout(sight, left * part, takeAlong(sight));
}

/// Opposite directions have no plane to turn in. Where the sight turns, they go round the camera's own axes; elsewhere the
/// first one stays until the end.
QRTMathDirectionf QRTVisu3DViewpointAnimation::Turn(const QRTMathDirectionf& from, const QRTMathDirectionf& to,
                                                    float part) const
{
    const double angle = from.AngleTo(to);
    // Where the sight turns, only equal directions end here; opposite ones, about 180 degrees
    // apart, go on to GetAxis. Otherwise both kinds return the first direction.
    if (from.IsParallel(to) && (!_turnsSight || angle < QRTGetDefaultTolerance().angle))
        return from;
    return TurnAbout(GetAxis(from, to), angle * part, from);
}

QRTMathVectorf QRTVisu3DViewpointAnimation::GetAxis(const QRTMathDirectionf& from, const QRTMathDirectionf& to) const
{
    if (!from.IsParallel(to))
        return from ^ to;
    const QRT3DViewpoint &start = As3D(_start), &end = As3D(_end);
    const bool keepsUp = HaveSameWay(start.GetUpDirection(), end.GetUpDirection());
    // If the sight reverses and up stays, the camera swings round its up direction, as one looks
    // back. If both reverse, half a turn about the right direction brings both to their ends.
    return keepsUp && HaveSameWay(from, start.GetSightDirection()) ? start.GetUpDirection() : start.GetRightDirection();
}
