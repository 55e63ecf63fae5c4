#pragma once

#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"

#include <cstdint>

class QRT3DViewpoint;

/// The vehicle that flies and walks: an eye with a heading, which one step of some milliseconds after the other moves and
/// turns. Speeds are those of a step of 30 milliseconds.
class QRTFlyGlider
{
public:
    const QRTMathPointf& GetPosition() const { return _position; }
    void SetPosition(const QRTMathPointf& position) { _position = position; }
    const QRTMathDirectionf& GetCap() const { return _cap; } ///< where it heads for
    void SetCap(const QRTMathDirectionf& cap) { _cap = cap; }
    const QRTMathDirectionf& GetUp() const { return _up; }
    void SetUp(const QRTMathDirectionf& up) { _up = up; }
    const QRTMathDirectionf& GetLeft() const { return _left; }
    void SetLeft(const QRTMathDirectionf& left) { _left = left; }

    const QRTMathVectorf& GetDriftSpeed() const { return _driftSpeed; }
    void SetDriftSpeed(const QRTMathVectorf& speed) { _driftSpeed = speed; }
    int GetGravityMode() const { return _gravityMode; }
    void SetGravityMode(int on) { _gravityMode = on; }
    int IsOnTheGround() const { return _isOnTheGround; }
    void SetOnTheGround(int on) { _isOnTheGround = on; }
    const QRTMathVectorf& GetGravitySpeed() const { return _gravitySpeed; }
    void SetGravitySpeed(const QRTMathVectorf& speed) { _gravitySpeed = speed; }
    const QRTMathVectorf& GetGravityAccel() const { return _gravityAcceleration; }
    void SetGravityAccel(const QRTMathVectorf& acceleration) { _gravityAcceleration = acceleration; }
    void GetAngularSpeed(QRTMathVectorf& speed, QRTMathPointf& center) const;
    void SetAngularSpeed(const QRTMathVectorf& speed, const QRTMathPointf& center);
    void GetAngles(float& turn, float& pull, float& bank) const;

    float GetTurnSpeed() const { return _turnSpeed; }
    void Turn(float speed) { _turnSpeed = speed; }
    float GetPullSpeed() const { return _pullSpeed; }
    void Pull(float speed) { _pullSpeed = speed; }
    float GetBankSpeed() const { return _bankSpeed; }
    void Bank(float speed) { _bankSpeed = speed; }
    float GetVelocity() const { return _velocity; }
    void SetVelocity(float velocity) { _velocity = velocity; }
    void Accelerate(float acceleration) { _acceleration = acceleration; }
    void MultiplySpeed(float factor) { _velocity *= factor; }
    void RevertWay() { _way = -_way; }
    int GetAbsoluteMode() const { return _isAbsolute; }
    void SetAbsoluteMode(int on); ///< 1: angles count from the present frame

    void UpdateFromViewpoint(QRT3DViewpoint& viewpoint);
    /// If the position isn't a number, the glider begins again at a place from which one sees the scene.
    void UpdateViewpoint(QRT3DViewpoint& viewpoint);
    void UpdateSpeed(unsigned milliseconds); ///< brings the speed up to date, and the heading
    void UpdatePosition(unsigned milliseconds);
    QRTMathPointf GetNextPosition(unsigned milliseconds) const;

private:
    QRTMathPointf Move(unsigned milliseconds, QRTMathVectorf& gravitySpeed) const;
    void Recover(QRT3DViewpoint& viewpoint);

    QRTMathPointf _position;
    QRTMathDirectionf _cap, _up, _left;
    QRTMathVectorf _driftSpeed;
    std::int32_t _gravityMode = 0, _isOnTheGround = 0;
    QRTMathVectorf _gravitySpeed, _gravityAcceleration;
    QRTMathVectorf _angularSpeed;
    QRTMathPointf _angularCenter;
    QRTMathDirectionf _referenceCap, _referenceUp, _referenceLeft;
    float _turnAngle = 0, _pullAngle = 0, _bankAngle = 0;
    float _velocity = 1, _acceleration = 0;
    float _turnSpeed = 0, _pullSpeed = 0, _bankSpeed = 0;
    float _way = 1; // −1: backward
    std::int32_t _isAbsolute = 0;
};
