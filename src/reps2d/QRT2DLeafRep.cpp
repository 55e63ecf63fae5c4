#include "reps2d/QRT2DLeafRep.h"

#include "foundation/QRTRender.h"
#include "reps3d/ShapeDrawing.h"

void QRTDrawLeaf(QRTRender& render, QRT2DRep& leaf, int inside, QRTGraphicPrimitive* primitive, const QRTLeafRule& rule)
{
    if (!primitive)
        return;
    const QRTGraphicAttributeSet& look = leaf.GetGraphicAttributeSet();
    if (inside && rule.trustsParent) {
        if (render.IsDrawable(look, leaf, nullptr))
            primitive->Draw(render);
        return;
    }
    const QRT2DBoundingBox& box = leaf.GetBoundingElement();
    if (!render.IsDrawable(look, box, leaf))
        return;
    const bool asksDetails =
        rule.asksDetails && QRTInternal::IsCutToBox(render) && !(rule.asksBoxFirst && render.IsInside(box));
    if (!asksDetails || primitive->DetailCulling(&render))
        primitive->Draw(render);
}

bool QRTGetLeafContent(const QRT2DRep&, const QRTGraphicPrimitive*, QRTLeafContent&)
{
    return false; // no bag makes pages yet
}
