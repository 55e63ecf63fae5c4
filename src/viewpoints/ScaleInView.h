#pragma once

#include "viewpoints/QRTViewpoint.h"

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

} // namespace QRTInternal
