#pragma once

#include "geometry/QRT4x4Matrix.h"

#include <cstdint>
#include <vector>

class QRT3DViewpoint;

/// Where the eye is, as leaves must know it to choose their level of detail.
struct QRTLeafView
{
    QRTLeafView() = default;
    QRTLeafView(const QRT3DViewpoint& viewpoint, float sagAhead, float sagPrecision);

    /// The greatest deviation that nobody sees there, as QRTRender::Get3DModelSag answers it.
    float GetSag(const QRTMathPointf& center, float radius) const
    {
        return ((center - eye) * sight + ofRadius * radius) * sagAhead;
    }
    QRTLeafView GetBelow(const QRT4x4Matrix& matrix) const; ///< the view in the frame of what the matrix places

    QRTMathPointf eye;
    QRTMathVectorf sight;
    bool isPerspective = true;
    float sagAhead = 0; ///< the greatest deviation that nobody sees straight ahead of the eye
    float ofRadius = 0; ///< the share of its radius by which a sphere counts as farther away
};

/// The levels of detail of a leaf, the finest first.
struct QRTLeafLevels
{
    QRTMathPointf center; ///< the middle of the sphere for which a level is chosen
    float radius;
    std::vector<float> sags; ///< the deviation of each level, none smaller than the one before

    std::uint32_t Choose(float sag) const ///< the coarsest level that deviates no more than this
    {
        std::uint32_t level = 0;
        while (sag > 0 && level + 1 < sags.size() && sags[level + 1] <= sag)
            ++level;
        return level;
    }
    bool operator==(const QRTLeafLevels& other) const
    {
        return center == other.center && radius == other.radius && sags == other.sags;
    }
};
