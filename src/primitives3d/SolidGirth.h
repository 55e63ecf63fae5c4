#pragma once

#include "mathematics/QRTMathVector.h"

namespace QRTInternal {

class BoxOfSpheres;

/// How thick a solid is: its volume, or that of a cube as wide if it is less. The width is the second longest side. A shaft has less
/// of it than its wheel and a bolt less than its nut, however long they are; a ring or a bent wire has less volume than what it
/// stands in, however wide it is.
class SolidGirth
{
public:
    static float Get(double width, double volume);
    static float Get(const BoxOfSpheres& box);

    /// A triangle of its surface, as seen from a place that is the same for all. Its area, as a vector, points outwards and is
    /// twice as large.
    void Add(const QRTMathVector& a, const QRTMathVector& b, const QRTMathVector& c, const QRTMathVector& area);
    float Get() const;

private:
    double GetWidth() const;

    QRTMathVector _inside, _spread[3]; // sums over the volume
    double _volume = 0;                // 6 times that
};

} // namespace QRTInternal
