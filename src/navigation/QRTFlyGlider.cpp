/*
 * Moves a flying or walking eye by time steps and writes it to a camera. UpdateFromViewpoint takes
 * the frame over from the camera, UpdateSpeed changes velocity and heading, UpdatePosition moves
 * along that heading, and UpdateViewpoint hands the result back. Position and frame are the
 * glider's own copies, so a camera moved by others has to be read again first. GetNextPosition
 * shares Move with UpdatePosition and so foretells the same place without changing anything.
 */
#include "navigation/QRTFlyGlider.h"

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathConstants.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>

namespace {

/// Steps are measured in those of 30 milliseconds, and none is shorter.
float GetFactor(unsigned milliseconds)
{
    // 60 milliseconds give 2, while 10 or 0 still give 1.
    return std::max(milliseconds / 30.f, 1.f);
}

/// Turns two directions of a frame in their plane.
void TurnFrame(QRTMathDirectionf& a, QRTMathDirectionf& b, float angle)
{
    const float cosine = std::cos(angle), sine = std::sin(angle);
    a = QRTMathDirectionf(a * cosine + b * sine);
    b = QRTMathDirectionf(b * cosine - a * sine);
}

/// The turn that takes one direction to another, as a vector of its angle along its axis.
QRTMathVectorf GetTurn(const QRTMathDirectionf& from, const QRTMathDirectionf& to)
{
    constexpr float NoTurn = 1e-8f, HalfTurn = 3.1415f;
    const QRTMathVectorf axis = to ^ from; // matrices turn clockwise
    // Unlike an arc cosine, this stays exact for small angles, and it needs no division.
    const float angle = std::atan2(axis.Length(), from * to);
    if (angle <= NoTurn)
        return {};
    if (angle < HalfTurn)
        return QRTMathDirectionf(axis) * angle;
    // Opposite directions have no cross product to serve as axis, so any vector across the target
    // will do. The second form would vanish for a target along z, hence the first.
    const QRTMathVectorf across =
        to.x == 0 && to.y == 0 ? QRTMathVectorf(to.z, 0, -to.x) : QRTMathVectorf(to.y, -to.x, 0);
    return QRTMathDirectionf(across) * static_cast<float>(QRTPI);
}

} // namespace

void QRTFlyGlider::GetAngularSpeed(QRTMathVectorf& speed, QRTMathPointf& center) const
{
    speed = _angularSpeed;
    center = _angularCenter;
}

void QRTFlyGlider::SetAngularSpeed(const QRTMathVectorf& speed, const QRTMathPointf& center)
{
    _angularSpeed = speed;
    _angularCenter = center;
}

void QRTFlyGlider::GetAngles(float& turn, float& pull, float& bank) const
{
    turn = _turnAngle;
    pull = _pullAngle;
    bank = _bankAngle;
}

// Keeps the present frame as the one from which UpdateSpeed starts at each step while the mode is
// on; a heading set by SetCap is then overwritten by the next step.
void QRTFlyGlider::SetAbsoluteMode(int on)
{
    _isAbsolute = on;
    _referenceCap = _cap;
    _referenceUp = _up;
    _referenceLeft = _left;
    _turnAngle = _pullAngle = _bankAngle = 0;
}

void QRTFlyGlider::UpdateFromViewpoint(QRT3DViewpoint& viewpoint)
{
    _position = viewpoint.GetOrigin();
    _cap = viewpoint.GetSightDirection();
    _up = viewpoint.GetUpDirection();
    _left = QRTMathDirectionf(_up ^ _cap);
}

void QRTFlyGlider::UpdateSpeed(unsigned milliseconds)
{
    // The way is part of the factor, so going backward also reverses acceleration and turns.
    const float factor = GetFactor(milliseconds) * _way;
    _velocity += factor * _acceleration;
    if (_isAbsolute) {
        _cap = _referenceCap;
        _up = _referenceUp;
        _left = _referenceLeft;
    } else {
        // Without a reference the frame itself carries the former turns, so the angles hold this
        // step's alone. In absolute mode they add up.
        _turnAngle = _pullAngle = _bankAngle = 0;
    }
    _turnAngle += factor * _turnSpeed;
    _pullAngle += factor * _pullSpeed;
    _bankAngle += factor * _bankSpeed;
    // The order matters: the pull works on the heading that is already turned, and the bank on the
    // up that is already pulled.
    TurnFrame(_cap, _left, _turnAngle);
    TurnFrame(_cap, _up, _pullAngle);
    TurnFrame(_up, _left, _bankAngle);

    constexpr float SlowestTurn = 1e-5f;
    if (_angularSpeed.Length() > SlowestTurn) {
        // Turns the position too, so the glider circles round the center.
        const QRT4x4Matrix turn(_angularSpeed * factor, _angularCenter);
        _position = turn * _position;
        _cap = turn * _cap;
        _left = turn * _left;
        _up = turn * _up;
    }
}

/// It slows down while it turns.
QRTMathPointf QRTFlyGlider::Move(unsigned milliseconds, QRTMathVectorf& gravitySpeed) const
{
    const float factor = GetFactor(milliseconds);
    const float turn = 100 * _turnSpeed, pull = 100 * _pullSpeed;
    // A turn speed of 0.01 makes turn 1 and leaves exp(-1), about 37 %, of the velocity.
    QRTMathVectorf move = _cap * (std::exp(-turn * turn - pull * pull) * _velocity * factor * _way);
    // UpdatePosition passes _gravitySpeed itself, GetNextPosition a local one; all that follows
    // works on the parameter, which keeps the method const.
    gravitySpeed = _gravitySpeed;
    if (_gravityMode == 1) {
        if (_gravityAcceleration.Length() > 0) {
            const QRTMathDirectionf down(_gravityAcceleration);
            // Under gravity the heading moves the eye only across the pull; up and down are left
            // to the gravity speed.
            move -= down * (move * down);
        }
        // On the ground the speed gains nothing, but what it already has stays.
        gravitySpeed += _gravityAcceleration * (factor * (1 - _isOnTheGround));
        move += gravitySpeed;
    }
    return _position + move + _driftSpeed * factor;
}

void QRTFlyGlider::UpdatePosition(unsigned milliseconds)
{
    _position = Move(milliseconds, _gravitySpeed);
}

QRTMathPointf QRTFlyGlider::GetNextPosition(unsigned milliseconds) const
{
    QRTMathVectorf gravitySpeed;
    return Move(milliseconds, gravitySpeed);
}

/// A flight that got lost begins anew, in sight of the scene.
void QRTFlyGlider::Recover(QRT3DViewpoint& viewpoint)
{
    constexpr float SlowVelocity = 0.03f;
    if (QRTVizViewer* const viewer = viewpoint.GetVizViewer()) {
        viewer->Reframe();
        UpdateFromViewpoint(viewpoint);
    } else {
        _position = {};
    }
    // Velocity, drift and gravity speed flow into the next position, so a value among them that
    // isn't finite would spoil it again.
    _velocity = SlowVelocity;
    _acceleration = _turnSpeed = _pullSpeed = _bankSpeed = 0;
    _way = 1;
    _driftSpeed = _gravitySpeed = {};
}

void QRTFlyGlider::UpdateViewpoint(QRT3DViewpoint& viewpoint)
{
    // Tested before the camera is touched, so it never receives such a position.
    if (!std::isfinite(_position.x) || !std::isfinite(_position.y) || !std::isfinite(_position.z)) {
        Recover(viewpoint);
        return;
    }
    viewpoint.BeginModification();
    const bool isOblique = viewpoint.IsProjectionDirection();
    const QRTMathDirectionf projection = viewpoint.GetProjectionDirection();
    // Turn and projection direction have to be taken before the camera is set, since the turn
    // starts from its former sight.
    const QRT4x4Matrix turn(GetTurn(viewpoint.GetSightDirection(), _cap), QRTMathPointf());
    if (isOblique)
        viewpoint.ResetProjectionDirection();
    viewpoint.Set(_position, _cap, _up);
    if (isOblique) {
        viewpoint.SetProjectionDirection(_cap);
        viewpoint.SetSightDirection(turn * projection);
    }
    viewpoint.EndModification(1);
}
