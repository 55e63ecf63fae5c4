#pragma once

#include "mathematics/QRTMathPoint.h"
#include "opengl/shaders/View.h"

#include <array>
#include <span>

namespace QRTInternal {

/// Finds the pixels of the picture in which something may be seen.
class PlaceOnView
{
public:
    PlaceOnView(const View& view, const Affine& toEye); ///< from the frame of the spheres
    PixelRectangle Find(const QRTMathPointf& center, float radius) const;
    PixelRectangle Find(std::span<const std::array<float, 3>> corners) const; ///< of a convex body in the eye's frame

private:
    const View& _view;
    const Affine _toEye;
    float _reach[3]; ///< along the eye's axes, of a sphere with the radius 1
    PixelRectangle _whole;
};

} // namespace QRTInternal
