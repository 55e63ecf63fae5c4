#pragma once

#include "primitives3d/QRT3DLineGP.h"

/// A line through its points, one after the other.
class QRT3DPolylineGP : public QRT3DLineGP
{
    QRTDeclareClass(QRT3DPolylineGP, QRT3DLineGP)
    friend class QRTDmuAccess;

public:
    using QRT3DLineGP::IsAKindOf;

    QRT3DPolylineGP() = default;
    QRT3DPolylineGP(const float* points, int count, int copy) : QRT3DLineGP(points, count, copy, Polyline) {}
};
