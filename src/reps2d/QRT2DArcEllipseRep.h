#pragma once

#include "primitives2d/QRT2DArcEllipseGP.h"
#include "reps2d/QRT2DLeafRep.h"

/// An arc of an ellipse in a drawing, or the area within it. Its bounds are the square round the whole ellipse.
class QRT2DArcEllipseRep : public QRT2DLeafRep<QRT2DArcEllipseGP, QRTAreaRule>
{
    QRTDeclareClass(QRT2DArcEllipseRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DArcEllipseRep() = default;
    QRT2DArcEllipseRep(const float centre[2], float firstRadius, float secondRadius, float startAngle, float endAngle,
                       float axisAngle, int filled, int fine);
    QRT2DArcEllipseRep(const double centre[2], double firstRadius, double secondRadius, double startAngle,
                       double endAngle, double axisAngle, int filled, int fine);

protected:
    explicit QRT2DArcEllipseRep(QRT2DArcEllipseGP* arc); ///< takes over the arc
};
