#pragma once

#include "primitives2d/QRT2DPolygonGP.h"
#include "reps2d/QRT2DLeafRep.h"

/// An area of a drawing, or its outline.
class QRT2DPolygonRep : public QRT2DLeafRep<QRT2DPolygonGP, QRTAreaRule>
{
    QRTDeclareClass(QRT2DPolygonRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DPolygonRep() = default;
    QRT2DPolygonRep(const float* points, int count, int fill);
};
