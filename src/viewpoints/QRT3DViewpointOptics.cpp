/*
 * Keeps the lens part of the camera: focus distance, half angle with its tangent, projection and
 * clipping distances. Angle and tangent describe the same opening, so they change together,
 * through SetAngleTo or SetTangentTo. Those two leave out Modify, which SetAngle and SetZoom call
 * if the tangent has changed. The near and far values stored here are raw: GetNearPlane and
 * GetFarPlane combine them with the clipping mode.
 */
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTTolerance.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>

// What the camera's lens does: focus, angle, projection, and the planes before and behind which nothing is seen.

float QRT3DViewpoint::GetFocusDistance() const
{
    return _camera.focus;
}

void QRT3DViewpoint::SetFocus(float distance)
{
    if (!std::isfinite(distance))
        return;
    // Zero, negative and tiny distances keep the former focus, as zoom and frustum sizes are
    // multiplied by it.
    if (distance > QRTGetDefaultTolerance().length)
        _camera.focus = distance;
    Modify();
}

QRTMathPointf QRT3DViewpoint::GetTarget() const
{
    return _camera.eye + _camera.sight * _camera.focus;
}

void QRT3DViewpoint::SetTarget(const QRTMathPointf& target)
{
    // Only the depth along the sight counts. Eye and sight stay, so for a point aside GetTarget
    // answers another one, on the sight.
    SetFocus((target - _camera.eye) * _camera.sight);
}

float QRT3DViewpoint::GetAngle() const
{
    return _camera.angle;
}

void QRT3DViewpoint::SetAngleTo(float degrees)
{
    _camera.angle = _camera.lens = degrees;
    _camera.tangent = static_cast<float>(std::tan(degrees * QRTDegreeToRadian));
}

void QRT3DViewpoint::SetTangentTo(float tangent)
{
    _camera.tangent = tangent;
    _camera.angle = static_cast<float>(std::atan(tangent) / QRTDegreeToRadian);
    // Zooming a parallel view changes the angle but not the lens, from which Reframe restores the
    // angle.
    if (_camera.projection == QRTPerspectiveProjection)
        _camera.lens = _camera.angle;
}

void QRT3DViewpoint::SetAngle(float degrees)
{
    if (!std::isfinite(degrees))
        return;
    const float former = _camera.tangent;
    SetAngleTo(degrees);
    if (_camera.tangent != former)
        Modify();
}

void QRT3DViewpoint::SetLensAs(const QRT3DViewpoint& other)
{
    _camera.lens = other._camera.lens;
}

float QRT3DViewpoint::GetZoom() const
{
    // Half the height seen at the focus: focus 100 and tangent 0.25 give 25, so the zoom is 0.04.
    // SetZoom goes back by 1 / (0.04 * 100) = 0.25.
    const float size = _camera.focus * _camera.tangent;
    return size != 0 ? 1 / size : 1;
}

void QRT3DViewpoint::SetZoom(const float& zoom)
{
    if (!std::isfinite(zoom))
        return;
    const float size = std::clamp(zoom, GetMinimumZoomBound(), GetMaximumZoomBound()) * _camera.focus;
    const float former = _camera.tangent;
    SetTangentTo(size != 0 ? 1 / size : 1);
    if (_camera.tangent != former)
        Modify();
}

QRTProjectionType QRT3DViewpoint::GetProjectionType() const
{
    return _camera.projection;
}

void QRT3DViewpoint::SetProjectionType(QRTProjectionType type)
{
    if (_camera.isProjectionLocked || type == _camera.projection)
        return;
    // A parallel view may begin behind the eye, at negative distances, but a perspective one
    // divides by its near distance. So 1 serves until SetNearFar measures the scene.
    if (type == QRTPerspectiveProjection)
        _camera.modelNear = _camera.boundedNear = 1;
    _camera.projection = type;
    _camera.clippingMode = 0;
    Modify();
}

void QRT3DViewpoint::LockProjectionType(int on)
{
    _camera.isProjectionLocked = on;
}

int QRT3DViewpoint::IsProjectionTypeLocked() const
{
    return _camera.isProjectionLocked;
}

const QRTMathDirectionf& QRT3DViewpoint::GetProjectionDirection() const
{
    return _camera.projectionDirection;
}

void QRT3DViewpoint::SetProjectionDirection(const QRTMathDirectionf& direction)
{
    _camera.isOblique = true;
    // The former sight becomes the projection, so it has to be kept before the next line replaces
    // it.
    _camera.projectionDirection = _camera.sight;
    _camera.sight = direction;
    Modify();
}

void QRT3DViewpoint::SetProjectionDirectionAs(const QRTMathDirectionf& direction)
{
    _camera.isOblique = true;
    _camera.projectionDirection = direction;
    Modify();
}

void QRT3DViewpoint::ResetProjectionDirection()
{
    _camera.isOblique = false;
    // ComputeFrustum adds the shift to perspective views without asking isOblique.
    _camera.shift = {};
    _camera.projectionDirection = _camera.sight;
    Modify();
}

int QRT3DViewpoint::IsProjectionDirection() const
{
    return _camera.isOblique;
}

int QRT3DViewpoint::GetClippingMode() const
{
    return _camera.clippingMode;
}

void QRT3DViewpoint::SetClippingMode(int mode)
{
    _camera.clippingMode = mode;
}

void QRT3DViewpoint::GetClippingValue(float* nearDistance, float* farDistance) const
{
    *nearDistance = _camera.clippingNear;
    *farDistance = _camera.clippingFar;
}

void QRT3DViewpoint::SetClippingValue(float nearDistance, float farDistance)
{
    _camera.clippingNear = nearDistance;
    _camera.clippingFar = farDistance;
}

void QRT3DViewpoint::GetModelNearAndFarPlanes(float* nearDistance, float* farDistance) const
{
    *nearDistance = _camera.modelNear;
    *farDistance = _camera.modelFar;
}

void QRT3DViewpoint::SetModelNearAndFarPlanes(float nearDistance, float farDistance)
{
    _camera.modelNear = nearDistance;
    _camera.modelFar = farDistance;
}

float QRT3DViewpoint::GetBoundedNear() const
{
    return _camera.boundedNear;
}

void QRT3DViewpoint::SetBoundedNear(float distance)
{
    _camera.boundedNear = distance;
}
