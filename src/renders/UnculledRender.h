#pragma once

#include "foundation/QRTRepRender.h"

/// A render that draws nothing, but looks at all there is: nothing is out of sight or too small for it, and of levels of
/// detail it gets the finest.
class UnculledRender : public QRTRepRender
{
public:
    using QRTRepRender::IsDrawable;

    int IsDrawable(int) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, QRTGraphicMaterial*) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRTRep&, QRTGraphicMaterial*) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, int) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, int, int) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT3DBoundingSphere&, const QRTRep&,
                   QRTGraphicMaterial*) override
    {
        return 1;
    }
    int IsDrawable(const QRTGraphicAttributeSet&, const float*, float, int) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT2DBoundingBox&, int) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT2DBoundingBox&, const QRTRep&) override { return 1; }
    int IsSeen(const float*, const float*) override { return 1; }
    int Get3DLODNumber(const QRT3DBoundingSphere&, int, const float*) override { return 0; }

protected:
    explicit UnculledRender(const QRTSupport& support) : QRTRepRender(support) {}
    explicit UnculledRender(const QRTRepRender& walk) : QRTRepRender(walk) {}
};
