#pragma once

#include "mathematics/QRTMathVector.h"

namespace QRTInternal {

class BoxOfSpheres;

/// How thick a solid is: its volume, or that of a cube two thirds as wide if it is less. A shaft has less of it than its wheel and a
/// bolt less than its nut, however long they are, and so has a bent pole than the clip round it, a pane than its frame, and a vessel
/// than the liquid in it.
class SolidGirth
{
public:
    static float Get(const BoxOfSpheres& box);
    /// By the two longer sides of the box round it.
    static float GetOfBar(double length, double width, double volume);
    static float GetOfRod(double radius, double volume); ///< straight or bent

    /// A triangle of its surface, as seen from a place that is the same for all. Its area, as a vector, points outwards and is
    /// twice as large.
    void Add(const QRTMathVector& a, const QRTMathVector& b, const QRTMathVector& c, const QRTMathVector& area);
    float Get() const;

private:
    static float Get(double width, double volume);

    QRTMathVector _inside, _spread[3]; // sums over the volume
    double _volume = 0, _surface = 0;  // 6 times the one, twice the other
};

} // namespace QRTInternal
