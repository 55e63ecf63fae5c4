/*
 * Makes a circular arc of the elliptical one by passing the same radius twice, so bounds, changes
 * and drawing come from the base class. The inherited Modify functions still take two radii; it
 * stays a circle only when both are equal.
 */
#pragma once

#include "reps3d/QRT3DArcEllipseRep.h"

/// An arc of a circle in the scene.
class QRT3DArcCircleRep : public QRT3DArcEllipseRep
{
    QRTDeclareClass(QRT3DArcCircleRep, QRT3DArcEllipseRep)
    friend class QRTDmuAccess;

public:
    QRT3DArcCircleRep(const QRTMathPointf& centre, const QRTMathVectorf& normal, float radius,
                      const QRTMathVectorf& axis, float startAngle, float endAngle, int fine)
        : QRT3DArcEllipseRep(centre, normal, radius, radius, axis, startAngle, endAngle, fine)
    {}
    static QRT3DArcCircleRep* CreateRep(const QRTMathPointf& centre, const QRTMathVectorf& normal, float radius,
                                        const QRTMathVectorf& axis, float startAngle, float endAngle, int fine)
    {
        return new QRT3DArcCircleRep(centre, normal, radius, axis, startAngle, endAngle, fine);
    }

protected:
    QRT3DArcCircleRep() = default;
};
