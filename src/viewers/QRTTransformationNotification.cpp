/*
 * Keeps a rotation, as axis and angle, beside the transformation itself.
 */
#include "viewers/QRTTransformationNotification.h"

#include "mathematics/QRTTolerance.h"

#include <cmath>

void QRTTransformationNotification::SetRotation(const QRTMathLine& axis, const double& angle)
{
    _axis = axis;
    _angle = angle;
}

int QRTTransformationNotification::IsRotation(QRTMathLine& axis, double& angle) const
{
    // Both are filled in even when the answer is 0.
    axis = _axis;
    angle = _angle;
    return std::abs(_angle) > QRTGetDefaultTolerance().rotation;
}
