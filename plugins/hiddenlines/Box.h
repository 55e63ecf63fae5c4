#pragma once

#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <limits>

namespace HiddenLines {

struct Box
{
    static constexpr float Infinity = std::numeric_limits<float>::infinity();

    void Add(const QRTMathVectorf& point)
    {
        for (int i = 0; i < 3; ++i) {
            low[i] = std::min(low[i], point[i]);
            high[i] = std::max(high[i], point[i]);
        }
    }

    bool Contains(const Box& other) const
    {
        for (int i = 0; i < 3; ++i)
            if (other.low[i] < low[i] || other.high[i] > high[i])
                return false;
        return true;
    }
    bool Touches(const Box& other) const
    {
        for (int i = 0; i < 3; ++i)
            if (other.high[i] < low[i] || other.low[i] > high[i])
                return false;
        return true;
    }

    QRTMathVectorf low{Infinity, Infinity, Infinity}, high{-Infinity, -Infinity, -Infinity};
};

} // namespace HiddenLines
