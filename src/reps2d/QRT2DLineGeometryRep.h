#pragma once

#include "reps2d/QRT2DLineRep.h"

/// A line of a drawing that knows its directions at both ends.
class QRT2DLineGeometryRep : public QRT2DLineRep
{
    QRTDeclareClass(QRT2DLineGeometryRep, QRT2DLineRep)
    friend class QRTDmuAccess;

public:
    QRT2DLineGeometryRep() = default;
    QRT2DLineGeometryRep(const float* points, int count, const float* tangents, int copy, int kind, TessFlag status);
};
