/*
 * Turns a viewpoint into the few values that GetSag needs, and moves eye and sight into the frame
 * of what a matrix places.
 */
#include "reps3d/QRTLeafLevels.h"

#include "viewpoints/QRT3DViewpoint.h"

QRTLeafView::QRTLeafView(const QRT3DViewpoint& viewpoint, float sagAhead, float sagPrecision)
    : eye(viewpoint.GetOrigin()),
      sight(viewpoint.GetSightDirection()),
      isPerspective(viewpoint.GetProjectionType() == QRTPerspectiveProjection),
      sagAhead(sagAhead),
      ofRadius(sagPrecision * 0.5f - 1)
{}

QRTLeafView QRTLeafView::GetBelow(const QRT4x4Matrix& matrix) const
{
    QRT4x4Matrix inverse;
    matrix.GetInvertedMatrix(inverse);
    QRTLeafView below = *this;
    below.eye = inverse * eye;
    below.sight = inverse * sight;
    // GetSag measures depth along a unit vector, which scaling would spoil.
    const float length = below.sight.Length();
    if (length > 0)
        below.sight = below.sight / length;
    return below;
}
