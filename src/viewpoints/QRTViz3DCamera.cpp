/*
 * Keeps the direction and the zenith square to each other whichever of them is set, and holds the
 * target as a direction and a distance from the eye, so that turning the eye also moves the
 * target.
 */
#include "viewpoints/QRTViz3DCamera.h"

#include "mathematics/QRTMathConstants.h"

#include <cmath>

QRTViz3DCamera::QRTViz3DCamera(QRTUnicodeString name) : QRTVizCamera(std::move(name), QRTViewpointCamera) {}

QRTViz3DCamera::QRTViz3DCamera(QRTUnicodeString name, QRTMathPoint origin, QRTMathDirection direction,
                               QRTMathDirection zenith)
    : QRTVizCamera(std::move(name), QRTViewpointCamera),
      _origin(origin),
      _direction(direction),
      _zenith(VerifyDirection(direction, zenith))
{}

/// What of the other one is square to the kept one; the first axis when that is nothing.
QRTMathDirection QRTViz3DCamera::VerifyDirection(const QRTMathDirection& kept, const QRTMathDirection& other)
{
    // With (1, 0, 0) kept and (1, 0, 1) as the other one, the first product is (0, -1, 0) and the
    // result (0, 0, 1).
    return QRTMathDirection((kept ^ other) ^ kept);
}

void QRTViz3DCamera::SetType(QRTCameraType type)
{
    if (type == _type)
        return;
    // Both formulas rest on zoom = 1 / (tan(angle) * distance): 13.5 degrees at a distance of 4.2
    // make a zoom of about 0.99. A new camera is a QRTViewpointCamera, so its first change of type
    // converts too.
    if (type == QRTPerspectiveCamera)
        _viewAngle = std::atan(1 / (_zoom * _targetDistance)) / QRTDegreeToRadian;
    else if (type == QRTParallelCamera)
        _zoom = 1 / (std::tan(_viewAngle * QRTDegreeToRadian) * _targetDistance);
    _type = type;
}

void QRTViz3DCamera::SetDirection(QRTMathDirection direction)
{
    _direction = direction;
    _zenith = VerifyDirection(_direction, _zenith);
}

void QRTViz3DCamera::SetZenith(QRTMathDirection zenith)
{
    _zenith = zenith;
    _direction = VerifyDirection(_zenith, _direction);
}

void QRTViz3DCamera::SetTarget(QRTMathPoint target)
{
    const QRTMathVector toTarget = target - _origin;
    _targetDistance = toTarget.Length();
    SetDirection(QRTMathDirection(toTarget));
}
