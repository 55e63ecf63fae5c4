/*
 * Finds the length of a millimetre: one ratio serves a whole 2D view or a missing viewport, while
 * other views are asked at the point itself, with z = 0.
 */
#include "primitives2d/PlaneSizes.h"

#include "foundation/QRTRender.h"
#include "mathematics/QRTMathPoint.h"
#include "viewpoints/QRT2DViewport.h"

bool QRTInternal::IsPlaneView(const QRTViewport& viewport)
{
    return viewport.IsAKindOf(QRT2DViewport::MetaObject());
}

float QRTInternal::GetMillimetre(const QRTRender& render, const QRTViewport* viewport, const QRTMathPoint2Df& at)
{
    return viewport && !IsPlaneView(*viewport) ? render.GetMMFromModelRatio(QRTMathPointf(at.x, at.y, 0))
                                               : render.GetMMFromModelRatio();
}
