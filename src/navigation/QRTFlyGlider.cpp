#include "navigation/QRTFlyGlider.h"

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

void QRTFlyGlider::SetAbsoluteMode(int on)
{
    _isAbsolute = on;
}

void QRTFlyGlider::UpdateFromViewpoint(QRT3DViewpoint&) {}

void QRTFlyGlider::UpdateViewpoint(QRT3DViewpoint&) const {}

void QRTFlyGlider::UpdateSpeed(unsigned) {}

void QRTFlyGlider::UpdatePosition(unsigned) {}

QRTMathPointf QRTFlyGlider::GetNextPosition(unsigned) const
{
    return _position;
}
