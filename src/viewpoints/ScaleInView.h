#pragma once

#include "viewpoints/QRT3DViewpoint.h"

namespace QRTInternal {

/// The model length of a pixel, as GetScaleFactor tells it for a view that fills the window of this size. A part of the
/// window shows what the window would, in fewer pixels.
inline float GetScaleInView(const QRTViewpoint& view, float width, float height, float pixelsPerMillimetre, float ratio)
{
    int x, y, partWidth, partHeight;
    view.GetGLViewport(x, y, partWidth, partHeight);
    const float scale = view.GetScaleFactor(width, height, pixelsPerMillimetre, ratio);
    return partWidth > 0 && partHeight > 0 ? scale * height / static_cast<float>(partHeight) : scale;
}

/// Below groups that scale unevenly: the length that grows most, in parts of the mean.
inline float GetLargestStretch(const QRT3DViewpoint* view)
{
    return view ? view->GetMatrix().GetLargestScaling() / view->GetMatrix().GetScaling() : 1;
}

} // namespace QRTInternal
