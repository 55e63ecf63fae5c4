#pragma once

#include "mathematics/QRTMathPoint.h"
#include "viewpoints/QRTViewpoint.h"

namespace QRTInternal {

/// What a view moves to its middle by looking at this pixel stands that far from the lower right corner of the part of a
/// window of that size that `shown` fills.
inline QRTMathPoint2Df GetCornerPixel(float windowWidth, const QRTViewpoint& shown, int x, int y)
{
    int left, bottom, width, height;
    shown.GetGLViewport(left, bottom, width, height);
    if (width <= 0 || height <= 0)
        return QRTMathPoint2Df(x, y);
    return QRTMathPoint2Df(x + windowWidth - left - width, y + bottom);
}

} // namespace QRTInternal
