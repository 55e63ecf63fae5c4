#pragma once

#include "mathematics/QRTMathPoint.h"

#include <span>

namespace QRTInternal {

/// What stays of space: normal · p + offset is 0 there, or more.
struct KeptSide
{
    QRTMathVectorf normal;
    float offset;

    float GetHeight(const QRTMathPointf& point) const { return normal * QRTMathVectorf(point) + offset; }
};

/// Trims the segment to what lies on all of these sides. Where nothing does, both ends come to one point.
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
