#pragma once

#include "foundation/OwnPrimitive.h"
#include "primitives3d/QRT3DArcEllipseGP.h"
#include "reps3d/QRT3DRep.h"

/// An arc of an ellipse in the scene. Its arguments are those of a QRT3DArcEllipseGP.
class QRT3DArcEllipseRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DArcEllipseRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRT3DArcEllipseRep(const QRTMathPointf& centre, const QRTMathVectorf& normal, float firstRadius, float secondRadius,
                       const QRTMathVectorf& axis, float startAngle, float endAngle, int fine);
    static QRT3DArcEllipseRep* CreateRep(const QRTMathPointf& centre, const QRTMathVectorf& normal, float firstRadius,
                                         float secondRadius, const QRTMathVectorf& axis, float startAngle,
                                         float endAngle, int fine);

    void Modify(const QRTMathPointf& centre, const QRTMathVectorf& normal,
                const QRTMathVectorf& axis); ///< doesn't change the bounds
    void Modify(const QRTMathPointf& centre, const QRTMathVectorf& normal, float firstRadius, float secondRadius,
                const QRTMathVectorf& axis, float startAngle, float endAngle, int fine);
    void Modify(const QRTMathPointf& centre, float firstRadius, float secondRadius, float startAngle, float endAngle);
    virtual void FixArc(int fixed); ///< 1: the radii are millimetres of the screen

    void DrawShading(QRTRender& render, int inside) override;

protected:
    QRT3DArcEllipseRep() = default; ///< has no arc yet

private:
    void SetBounds(const QRTMathPointf& centre, float firstRadius, float secondRadius);

    QRTInternal::OwnPrimitive<QRT3DArcEllipseGP> _arc;
};
