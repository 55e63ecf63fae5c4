#pragma once

#include "mathematics/QRTMathPoint.h"
#include "viewpoints/QRTViewpoint.h"

namespace QRTInternal {

/// What a view moves to its middle by looking at this pixel stands that far from the lower right corner of the part of a
/// window of that size that `shown` fills.
inline QRTMathPoint2Df GetCornerPixel(float windowWidth, const QRTViewpoint& shown, const QRTMathPoint2Df& distance)
{
    int left, bottom, width, height;
    shown.GetGLViewport(left, bottom, width, height);
    if (width <= 0 || height <= 0)
        return distance;
    const auto right = static_cast<float>(left + width), low = static_cast<float>(bottom);
    return {distance.x + windowWidth - right, distance.y + low};
}

} // namespace QRTInternal
