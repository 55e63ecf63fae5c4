#pragma once

#include "opengl/gl/PixelRectangle.h"
#include "opengl/shaders/View.h"

#include <array>

class QRT2DViewpoint;
class QRT3DViewpoint;

namespace QRTInternal {

/// Where a view lies, and how its points come there.
struct ViewPlace
{
    PixelRectangle whole;                ///< what the projection covers
    PixelRectangle shown;                ///< of the picture: some of that, perhaps
    std::array<float, 2> shift = {0, 0}; ///< pixels that a sample moves it by
    WayToEye sceneToEye;
    std::array<float, 16> projection = {}; ///< takes points as rows

    void See(const QRT3DViewpoint& view, float pixelRatio);
    /// Of a support that has so many pixels it has a part.
    void See(const QRT2DViewpoint& view, const PixelRectangle& part, float width, float height,
             float pixelsPerMillimetre, float pixelRatio);
    void CutToShown(); ///< where the view is larger than the card can draw
    void Move(const std::array<float, 2>& pixels);
    void Shrink(int pixel); ///< into larger ones
};

} // namespace QRTInternal
