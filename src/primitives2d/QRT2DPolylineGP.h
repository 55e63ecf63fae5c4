/*
 * Passes the kind Polyline to the line primitive and adds no state or overrides, so storage,
 * drawing and streaming come from the base classes.
 */
#pragma once

#include "primitives2d/QRT2DLineGP.h"

/// Points in a plane, one joined to the next.
class QRT2DPolylineGP : public QRT2DLineGP
{
    QRTDeclareClass(QRT2DPolylineGP, QRT2DLineGP)
    friend class QRTDmuAccess;

public:
    using QRT2DLineGP::IsAKindOf;

    QRT2DPolylineGP() = default;
    QRT2DPolylineGP(const float* points, int count, int copy) : QRT2DLineGP(points, count, copy, Polyline) {}
    QRT2DPolylineGP(const QRTMathPoint2Df* points, int count, int copy) : QRT2DLineGP(points, count, copy, Polyline) {}
};
