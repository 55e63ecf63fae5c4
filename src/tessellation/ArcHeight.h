#pragma once

#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <cmath>

// Chords stand for cubic curves. These are as high as an arc that turns as much.

namespace QRTInternal {

/// From one end of a chord to the other; tangents may run either way.
inline double GetCosineOfTurn(const QRTMathVector& way, const QRTMathVector& atFirst, const QRTMathVector& atLast)
{
    const double cosine = atFirst * atLast;
    return (way * atFirst) * (way * atLast) < 0 ? -cosine : cosine;
}

/// How much farther than a third of the chord, seen along the tangent, the control points lie from its ends.
inline double GetStretchOfArc(double cosineOfTurn)
{
    constexpr double MostTurned = -0.5;
    const double squared = (1 + std::max(cosineOfTurn, MostTurned)) / 2; // of the cosine of half of the turn
    return 2 / (std::sqrt(squared) + squared);
}

} // namespace QRTInternal
