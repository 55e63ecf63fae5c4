#pragma once

#include "geometry/QRT4x4Matrix.h"

#include <cstdint>
#include <vector>

class QRT3DViewpoint;

/// The eye as leaves need it to know what they show: for who draws or writes many of them.
struct QRTLeafView
{
    QRTLeafView() = default;
    QRTLeafView(const QRT3DViewpoint& viewpoint, float sagAhead, float sagPrecision);

    float GetSag(const QRTMathPointf& center, float radius) const ///< see QRTRender::Get3DModelSag
    {
        return ((center - eye) * sight + ofRadius * radius) * sagAhead;
    }
    QRTLeafView GetBelow(const QRT4x4Matrix& matrix) const; ///< in the frame of what it places

    QRTMathPointf eye;
    QRTMathVectorf sight;
    bool isPerspective = true;
    float sagAhead = 0; ///< that nobody sees one before the eye
    float ofRadius = 0; ///< by which a sphere counts as farther away
};

/// The levels of detail of a leaf, the finest first.
struct QRTLeafLevels
{
    QRTMathPointf center; ///< of the sphere for which one is chosen
    float radius;
    std::vector<float> sags; ///< never falling

    std::uint32_t Choose(float sag) const ///< the coarsest that deviates no more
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
