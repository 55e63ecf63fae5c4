#pragma once

#include "mathematics/QRTMathPoint.h"

#include <span>

namespace QRTInternal {

/// The side of a plane that stays: there normal · p + offset is 0 or more.
struct KeptSide
{
    QRTMathVectorf normal;
    float offset;

    float GetHeight(const QRTMathPointf& point) const { return normal * QRTMathVectorf(point) + offset; }
};

/// Shortens the segment to the part that lies on all of these sides. If there is no such part, both ends become one point.
inline void QRTClipSegmentByPlanes(QRTMathPointf& near, QRTMathPointf& far, std::span<const KeptSide> sides)
{
    for (const KeptSide& side : sides) {
        const float nearHeight = side.GetHeight(near), farHeight = side.GetHeight(far);
        if (nearHeight < 0 && farHeight <= 0)
            near = far;
        else if (nearHeight < 0)
            near = near + (far - near) * (nearHeight / (nearHeight - farHeight));
        else if (farHeight < 0)
            far = near + (far - near) * (nearHeight / (nearHeight - farHeight));
    }
}

} // namespace QRTInternal
