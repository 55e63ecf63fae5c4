/*
 * Shows an arrow head as a leaf of a drawing; an empty one, without position or symbol, can be
 * made only by derived classes and friends.
 */
#pragma once

#include "primitives2d/QRT2DArrowSymbolGP.h"
#include "reps2d/QRT2DLeafRep.h"

/// The head of an arrow in a drawing.
class QRT2DArrowSymbolRep : public QRT2DLeafRep<QRT2DArrowSymbolGP, QRTArrowRule>
{
    QRTDeclareClass(QRT2DArrowSymbolRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DArrowSymbolRep(const float* position, const float* direction, float size, float angle, QRTSymbolType symbol,
                        int mode);

protected:
    QRT2DArrowSymbolRep() = default;
};
