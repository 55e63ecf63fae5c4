#pragma once

#include "foundation/OwnPrimitive.h"
#include "foundation/QRT2DRep.h"
#include "primitives2d/QRT2DArcEllipseGP.h"

/// An arc of an ellipse in a drawing, or the area that it bounds. Its box is the square around the whole ellipse.
class QRT2DArcEllipseRep : public QRT2DRep
{
    QRTDeclareClass(QRT2DArcEllipseRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DArcEllipseRep() = default;
    QRT2DArcEllipseRep(const float centre[2], float firstRadius, float secondRadius, float startAngle, float endAngle,
                       float axisAngle, int filled, int fine);
    QRT2DArcEllipseRep(const double centre[2], double firstRadius, double secondRadius, double startAngle,
                       double endAngle, double axisAngle, int filled, int fine);

    void DrawShading(QRTRender& render, int inside) override;

protected:
    explicit QRT2DArcEllipseRep(QRT2DArcEllipseGP* arc); ///< takes it over

    QRTInternal::OwnPrimitive<QRT2DArcEllipseGP> _arc;
};
