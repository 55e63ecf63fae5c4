#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

#include <array>
#include <limits>

namespace QRTInternal {

/// A range of distances from the eye. A new one holds all that there is.
struct DepthRange
{
    static constexpr float Endless = std::numeric_limits<float>::infinity();

    QRTMathPointf eye;
    QRTMathVectorf ahead; ///< the vector along which depth grows by 1. 0: everything has the same depth
    float nearest = -Endless, farthest = Endless;
    /// The opacity of lines in the range: what holds everywhere, and what is added where the depth is 1. The second part shrinks
    /// as the depth grows.
    std::array<float, 2> opacity = {1, 0};

    static DepthRange MakeEmpty() { return {{}, {}, Endless, Endless}; }
    bool IsEmpty() const { return !(nearest < farthest); }
    float GetDepth(const QRTMathPointf& place) const { return (place - eye) * ahead; }
    bool Holds(const QRTMathPointf& place) const
    {
        const float depth = GetDepth(place);
        return nearest <= depth && depth < farthest;
    }
    bool IsOpaque(const QRTMathPointf& place) const
    {
        return opacity[0] + opacity[1] / (ahead * ahead > 0 ? GetDepth(place) : 1) >= 1;
    }

    /// Shortens a line to its part in the range. False: no part of it is there.
    bool Cut(std::array<QRTMathPointf, 2>& ends) const
    {
        const std::array<float, 2> depths = {GetDepth(ends[0]), GetDepth(ends[1])};
        const int near = depths[1] < depths[0], far = 1 - near;
        if (!(depths[near] < farthest && nearest <= depths[far]))
            return false;
        const QRTMathPointf start = ends[near];
        const QRTMathVectorf way = ends[far] - start;
        const float length = depths[far] - depths[near];
        if (depths[near] < nearest)
            ends[near] = start + way * ((nearest - depths[near]) / length);
        if (depths[far] > farthest)
            ends[far] = start + way * ((farthest - depths[near]) / length);
        return true;
    }
};

} // namespace QRTInternal
