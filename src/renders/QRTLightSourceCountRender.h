#pragma once

#include "foundation/QRTRepRender.h"

/// Switches the lights of a scene on, in the order in which it meets them, as long as the graphics card has some left.
/// Nothing is drawn, and nothing is too small or out of sight.
class QRTLightSourceCountRender : public QRTRepRender
{
    QRTDeclareClass(QRTLightSourceCountRender, QRTRepRender)
public:
    explicit QRTLightSourceCountRender(const QRTSupport& support);

    using QRTRepRender::DrawRepresentation;
    using QRTRepRender::IsDrawable;
    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep&, void*&) override { return 1; }
    QRTRender* PushMatrix(const QRT3x3Matrix&) override { return this; }
    QRTRender* PushMatrix(const QRT4x4Matrix&) override { return this; }
    void PopMatrix(QRTRender*) override {}

    int IsDrawable(const QRTGraphicAttributeSet&, const QRTRep&, QRTGraphicMaterial*) override { return 1; }
    int IsToSmall(const QRT2DBoundingBox&) override { return 0; }
    int IsToSmall(const QRT3DBoundingSphere&) override { return 0; }
};
