#pragma once

#include "primitives2d/QRT2DLineGP.h"
#include "reps2d/QRT2DLeafRep.h"

/// The corners of a square round a point of the window.
class QRT2DTargetRep : public QRT2DLeafRep<QRT2DLineGP, QRTLineRule>
{
public:
    QRT2DTargetRep(const float* point, int halfSize, int bracketLength);
};
