/*
 * Keeps size, shape and mode beside the primitive, so that Modify needs only a new position and
 * can build the rest anew.
 */
#pragma once

#include "primitives2d/QRT2DSymbolGP.h"
#include "reps2d/QRT2DLeafRep.h"

/// A shape around a point of a drawing.
class QRT2DSymbolRep : public QRT2DLeafRep<QRT2DSymbolGP, QRTAreaRule>
{
    QRTDeclareClass(QRT2DSymbolRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DSymbolRep() = default;
    QRT2DSymbolRep(const QRTMathPoint2Df& position, float size, QRTSymbolType symbol, int mode)
        : _symbol(symbol), _size(size), _mode(mode)
    {
        // Reads the members, so they have to be initialized before this call.
        Modify(position);
    }

    void Modify(const QRTMathPoint2Df& position);

private:
    QRTSymbolType _symbol{};
    float _size = 0;
    std::int32_t _mode = 0;
};
