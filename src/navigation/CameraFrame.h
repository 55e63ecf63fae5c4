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

    void Turn(const QRTMathVectorf& rotation, const QRTMathPointf& center)
    {
        const QRT4x4Matrix turn(rotation, QRTMathPointf());
        eye = QRTMathPoint(center) + QRTMathVector(turn * QRTMathVectorf(eye - QRTMathPoint(center)));
        sight = turn * sight;
        up = turn * up;
    }
};

/// The way from the eye to where a ray through the view is so far ahead, along the sight; straight ahead when it runs beside.
/// In perspective rays begin in the eye: the near end may lie next to it, where floats tell no direction.
inline QRTMathVectorf GetWayAhead(const QRT3DViewpoint& view, const QRTMathPointf& nearPoint,
                                  const QRTMathPointf& farPoint, float distance)
{
    const QRTMathPointf& eye = view.GetOrigin();
    const QRTMathPointf& start = view.GetProjectionType() == QRTPerspectiveProjection ? eye : nearPoint;
    const QRTMathVectorf ray = farPoint - start;
    const QRTMathDirectionf& sight = view.GetSightDirection();
    const float depth = ray * sight;
    if (!(depth > 0))
        return sight * distance;
    return (start - eye) + ray * ((distance - (start - eye) * sight) / depth);
}

inline QRTMathPointf GetPointAhead(const QRT3DViewpoint& view, const QRTMathPointf& nearPoint,
                                   const QRTMathPointf& farPoint, float distance)
{
    return view.GetOrigin() + GetWayAhead(view, nearPoint, farPoint, distance);
}
