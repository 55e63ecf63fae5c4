#pragma once

#include "mathematics/QRTMathPoint.h"
#include "opengl/card/View.h"

namespace QRTInternal {

/// Finds the pixels of the picture in which spheres may be seen.
class PlaceOnView
{
public:
    PlaceOnView(const View& view, const Affine& toEye); ///< from the frame of the spheres
    PixelRectangle Find(const QRTMathPointf& center, float radius) const;

private:
    const View& _view;
    const Affine _toEye;
    float _reach[3]; ///< along the eye's axes, of a sphere with the radius 1
    PixelRectangle _whole;
};

} // namespace QRTInternal
