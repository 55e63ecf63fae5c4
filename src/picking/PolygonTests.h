#pragma once

#include "mathematics/QRTMathPoint.h"

#include <span>

namespace QRTInternal {

/// Whether a closed polygon, x, y, x, y …, goes round the point. Where it goes round twice, or backwards, it does so too.
inline bool WindsAround(std::span<const float> polygon, const QRTMathPoint2Df& point)
{
    int turns = 0;
    const std::size_t count = polygon.size() / 2;
    for (std::size_t i = 0; i < count; ++i) {
        const QRTMathPoint2Df a(&polygon[2 * i]), b(&polygon[2 * ((i + 1) % count)]);
        const float side = (b.x - a.x) * (point.y - a.y) - (point.x - a.x) * (b.y - a.y);
        if (a.y <= point.y && point.y < b.y && side > 0)
            ++turns;
        else if (b.y <= point.y && point.y < a.y && side < 0)
            --turns;
    }
    return turns != 0;
}

} // namespace QRTInternal
