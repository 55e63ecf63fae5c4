#pragma once

#include "primitives2d/QRT2DArcCircleGP.h"
#include "reps2d/QRT2DArcEllipseRep.h"

/// An arc of a circle in a drawing, or the area within it. The settings for accuracy tell how many sides it has, whatever the zoom
/// is. For small holes at which users look closely, ask for a fine arc: a full circle has 400 sides then.
class QRT2DArcCircleRep : public QRT2DArcEllipseRep
{
    QRTDeclareClass(QRT2DArcCircleRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DArcCircleRep() = default;
    QRT2DArcCircleRep(const float centre[2], float radius, float startAngle, float endAngle, int filled, int fine)
        : QRT2DArcEllipseRep(new QRT2DArcCircleGP(QRTMathPoint2Df(centre), radius, startAngle, endAngle, filled, fine))
    {}
    QRT2DArcCircleRep(const double centre[2], double radius, double startAngle, double endAngle, int filled, int fine)
        : QRT2DArcEllipseRep(new QRT2DArcCircleGP(QRTMathPoint2D(centre), radius, startAngle, endAngle, filled, fine))
    {}

    void Modify(const float centre[2], float radius) ///< doesn't change the bounds
    {
        if (!_primitive)
            return;
        _primitive->Modify(centre, radius, radius);
        LookChanged();
    }
};
