#pragma once

#include "viewpoints/QRT3DViewpoint.h"

class QRTVizViewer;

namespace QRTInternal {

/// The part of a window that a view covers, in pixels from its upper left corner.
struct ViewArea
{
    ViewArea() = default;
    ViewArea(const QRTVizViewer& viewer, const QRTViewpoint& viewpoint);

    bool IsEmpty() const { return !(right - left >= 1 && bottom - top >= 1); }
    bool Contains(const QRTMathPoint2Df& pixel) const; ///< the border is outside
    QRTMathPoint2Df Clamp(const QRTMathPoint2Df& pixel) const;

    float left = 0, top = 0, right = 0, bottom = 0;
};

/// The first view that covers the pixel; null: none.
QRTViewpoint* FindViewUnder(const QRTVizViewer& viewer, const QRTMathPoint2Df& pixel);

/// Where the viewer shows a point; 0, 0 for what lies beside or behind the eye.
QRTMathPoint2Df GetPixel(const QRTVizViewer& viewer, const QRTViewpoint& viewpoint, const QRTMathPointf& point);
QRT3DViewpoint::Ray GetRay(const QRTVizViewer& viewer, const QRT3DViewpoint& view, const QRTMathPoint2Df& pixel);

} // namespace QRTInternal
