#pragma once

#include "foundation/QRTRender.h"
#include "mathematics/QRTMathPoint.h"
#include "viewpoints/QRT2DViewport.h"

namespace QRTInternal {

inline bool IsPlaneView(const QRTViewport& viewport)
{
    return viewport.IsAKindOf(QRT2DViewport::MetaObject());
}

/// The model length of a millimetre of the screen, where the point stands.
inline float GetMillimetre(const QRTRender& render, const QRTViewport* viewport, const QRTMathPoint2Df& at)
{
    return viewport && !IsPlaneView(*viewport) ? render.GetMMFromModelRatio(QRTMathPointf(at.x, at.y, 0))
                                               : render.GetMMFromModelRatio();
}

} // namespace QRTInternal
