#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

namespace QRTInternal {

constexpr double FullTurn = 2 * std::numbers::pi;

/// How many points an arc takes whose chords may lie `sag` away from it. 0: it has none.
inline int CountArcPoints(double radius, double sag, double sweep, bool isFine)
{
    constexpr double FineSegments = 400,
                     MostSegments = 1 << 16; // of a full turn; more than these nobody can tell apart
    const double angle = isFine ? 0 : std::acos(1 - std::min(sag, radius) / radius);
    const double segments =
        angle > 0 ? std::min(std::floor(std::numbers::pi / angle + 0.5), MostSegments) : FineSegments;
    const double wanted = segments * sweep / FullTurn + 2.5;
    return wanted >= 2 ? static_cast<int>(wanted) : 0;
}

/// Further round than this an arc meets itself.
inline double GetSweep(double startAngle, double endAngle)
{
    return std::min(endAngle - startAngle, FullTurn + 1e-6);
}

} // namespace QRTInternal
