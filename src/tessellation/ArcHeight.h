#pragma once

#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <cmath>

// Chords stand for cubic curves. These are as high as an arc that turns as much.

namespace QRTInternal {

/// A curve has no tangent at its corners: beside them it is as round as at the other end of the chord.
inline void FillTangentsAtCorners(const QRTMathVector& way, QRTMathVector& atFirst, QRTMathVector& atLast)
{
    const auto fill = [&](QRTMathVector& tangent, const QRTMathVector& other) {
        if (tangent.SquaredLength() == 0 && way.SquaredLength() > 0)
            tangent = 2 * (way * other) / way.SquaredLength() * way - other;
    };
    fill(atFirst, atLast);
    fill(atLast, atFirst);
}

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
