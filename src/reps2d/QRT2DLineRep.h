#pragma once

#include "mathematics/QRTMathPoint.h"
#include "primitives2d/QRT2DLineGP.h"
#include "reps2d/QRT2DLeafRep.h"

/// A segment or a polyline of a drawing.
class QRT2DLineRep : public QRT2DLeafRep<QRT2DLineGP, QRTLineRule>
{
    QRTDeclareClass(QRT2DLineRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DLineRep() = default;
    QRT2DLineRep(const QRTMathPoint2Df& p1, const QRTMathPoint2Df& p2) { BuildLine(p1, p2); }
    explicit QRT2DLineRep(const float xy[4]) { Modify(xy); }
    QRT2DLineRep(const float* points, int count, int copy, int kind,
                 TessFlag status); ///< the status tells whether it counts as unbounded, whatever its length is

    void Modify(const QRTMathPoint2Df& p1, const QRTMathPoint2Df& p2) { BuildLine(p1, p2); }
    void Modify(const float xy[4]) { BuildLine(QRTMathPoint2Df(xy), QRTMathPoint2Df(xy + 2)); }
    virtual void ReverseLineRoute();

protected:
    void BuildLine(const QRTMathPoint2Df& p1, const QRTMathPoint2Df& p2);
    void TakeLine(QRT2DLineGP* line, TessFlag status);
};
