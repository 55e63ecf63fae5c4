#pragma once

#include "viewpoints/QRT3DViewpoint.h"

/// Eye, sight and up of a camera on their way to another place. Turns take what they turn relative to their centre: far
/// from the origin a matrix would lose it.
struct CameraFrame
{
    QRTMathPointf eye;
    QRTMathDirectionf sight, up;

    explicit CameraFrame(const QRT3DViewpoint& view)
        : eye(view.GetOrigin()), sight(view.GetSightDirection()), up(view.GetUpDirection())
    {}

    void Turn(const QRTMathVectorf& rotation, const QRTMathPointf& center)
    {
        const QRT4x4Matrix turn(rotation, QRTMathPointf());
        eye = center + turn * (eye - center);
        sight = turn * sight;
        up = turn * up;
    }
};

/// Where a ray through the view is so far ahead of the eye, along the sight; straight ahead when it runs beside.
inline QRTMathPointf GetPointAhead(const QRT3DViewpoint& view, const QRTMathPointf& nearPoint,
                                   const QRTMathPointf& farPoint, float distance)
{
    const QRTMathVectorf ray = farPoint - nearPoint;
    const QRTMathDirectionf& sight = view.GetSightDirection();
    const float depth = ray * sight;
    if (!(depth > 0))
        return view.GetOrigin() + sight * distance;
    return nearPoint + ray * ((distance - (nearPoint - view.GetOrigin()) * sight) / depth);
}
