/*
 * Builds symbols and arrow symbols together with bounds that fit their size mode. A symbol keeps
 * its size, shape and mode for Modify; an arrow symbol hands its values straight to its primitive.
 */
#include "reps2d/QRT2DSymbolRep.h"

#include "reps2d/QRT2DArrowSymbolRep.h"

#include <cmath>

namespace {

// Size 3 at (10, 5) gives x 7 to 13, y 2 to 8, or in millimetres a reach that doesn't scale with
// the drawing.
QRT2DBoundingBox GetSymbolBox(const QRTMathPoint2Df& position, float size, int mode)
{
    if (mode == QRT2DSymbolGP::Millimetres)
        return {position.x, position.y, size};
    return {position.x - size, position.x + size, position.y - size, position.y + size};
}

/// How far it reaches from its tip, in its sizes.
float GetReach(QRTSymbolType symbol, float angle)
{
    if (symbol == QRTSymbolHalfCircles)
        return 1;
    const bool isDouble = symbol == QRTSymbolDoubleOpenHead || symbol == QRTSymbolDoubleFilledHead;
    // With an angle of 45 degrees a single head reaches 1.41 sizes, a double one 2.24.
    return std::hypot(isDouble ? 2.f : 1.f, std::tan(angle));
}

} // namespace

void QRT2DSymbolRep::Modify(const QRTMathPoint2Df& position)
{
    SetPrimitive(new QRT2DSymbolGP(position.Data(), _size, _symbol, _mode), GetSymbolBox(position, _size, _mode));
}

QRT2DArrowSymbolRep::QRT2DArrowSymbolRep(const float* position, const float* direction, float size, float angle,
                                         QRTSymbolType symbol, int mode)
{
    SetPrimitive(new QRT2DArrowSymbolGP(position, direction, size, angle, symbol, mode),
                 GetSymbolBox(QRTMathPoint2Df(position), size * GetReach(symbol, angle), mode));
}
