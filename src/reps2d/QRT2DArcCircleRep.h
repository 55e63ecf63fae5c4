#pragma once

#include "primitives2d/QRT2DArcCircleGP.h"
#include "reps2d/QRT2DArcEllipseRep.h"

/// An arc of a circle in a drawing, or the area that it bounds. Its sides follow the settings for accuracy, not the zoom: for
/// small holes that users look at closely ask for a fine one, which has 400 a turn.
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

    void Modify(const float centre[2], float radius) ///< the box stays
    {
        if (!_primitive)
            return;
        _primitive->Modify(centre, radius, radius);
        LookChanged();
    }
};
