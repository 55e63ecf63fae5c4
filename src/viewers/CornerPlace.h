#pragma once

#include "mathematics/QRTMathPoint.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRTViewpoint.h"

namespace QRTInternal {

/// What a view moves to its middle by looking at this pixel stands that far from the lower right corner of the part of the
/// window that `shown` fills.
inline QRTMathPoint2Df GetCornerPixel(const QRTSupport& window, const QRTViewpoint& shown, int x, int y)
{
    int left, bottom, width, height;
    shown.GetGLViewport(left, bottom, width, height);
    if (width <= 0 || height <= 0)
        return QRTMathPoint2Df(x, y);
    float windowWidth, windowHeight;
    window.GetWidthAndHeight(windowWidth, windowHeight);
    return QRTMathPoint2Df(x + windowWidth - left - width, y + bottom);
}

/// Reframes a view for a window.
inline void ReframeFor(const QRTSupport& window, QRTViewpoint& viewpoint)
{
    float width, height;
    window.GetWidthAndHeight(width, height);
    viewpoint.Reframe(width, height, window.GetMMInSupportUnit(), window.GetRatioWH());
}

} // namespace QRTInternal
