#pragma once

#include "viewpoints/QRT3DViewpoint.h"

/// Eye, sight and up of a camera on their way to another place. Turns take what they turn relative to their centre: far
/// from the origin a matrix would lose it.
struct CameraFrame
{
    QRTMathPoint eye;
    QRTMathDirectionf sight, up;

    explicit CameraFrame(const QRT3DViewpoint& view)
        : eye(view.GetExactOrigin()), sight(view.GetSightDirection()), up(view.GetUpDirection())
    {}

    void Turn(const QRTMathVectorf& rotation, const QRTMathPoint& center)
    {
        const QRT4x4Matrix turn(rotation, QRTMathPointf());
        eye = center + QRTMathVector(turn * QRTMathVectorf(eye - center));
        sight = turn * sight;
        up = turn * up;
    }
};

inline QRTMathPoint GetExactTarget(const QRT3DViewpoint& view)
{
    return view.GetExactOrigin() + QRTMathVector(view.GetSightDirection() * view.GetFocusDistance());
}

/// The way from the eye to where a ray through the view is so far ahead, along the sight; straight ahead when it runs beside.
inline QRTMathVectorf GetWayAhead(const QRT3DViewpoint& view, const QRT3DViewpoint::Ray& ray, float distance)
{
    const bool beginsInEye = view.GetProjectionType() == QRTPerspectiveProjection;
    const QRTMathVectorf toStart = beginsInEye ? QRTMathVectorf() : ray.toNear, way = ray.toFar - toStart;
    const QRTMathDirectionf& sight = view.GetSightDirection();
    const float depth = way * sight;
    return depth > 0 ? toStart + way * ((distance - toStart * sight) / depth) : QRTMathVectorf(sight * distance);
}

inline QRTMathPointf GetPointAhead(const QRT3DViewpoint& view, const QRT3DViewpoint::Ray& ray, float distance)
{
    return QRTMathPointf(view.GetExactOrigin() + QRTMathVector(GetWayAhead(view, ray, distance)));
}
