#pragma once

#include "primitives2d/QRT2DSymbolGP.h"

/// The head of an arrow in a drawing. Its tip lies at the position.
class QRT2DArrowSymbolGP : public QRT2DSymbolGP
{
    QRTDeclareClass(QRT2DArrowSymbolGP, QRT2DSymbolGP)
    friend class QRTDmuAccess;

public:
    using QRT2DSymbolGP::IsAKindOf;

    QRT2DArrowSymbolGP() = default;
    QRT2DArrowSymbolGP(const float* position, const float* direction, float size, float angle, QRTSymbolType symbol,
                       int mode) ///< `angle` is half of the angle at the tip, in radians
        : QRT2DSymbolGP(position, size, symbol, mode), _direction(direction), _angle(angle)
    {}

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    void Get(float** position, float** direction, float* size, float* angle, QRTSymbolType* symbol, int* mode);

private:
    void DrawShape(QRTRender& render, const QRTMathPoint2Df& tip, float size) const override;

    QRTMathVector2Df _direction{1, 0}; // of any length
    float _angle = 0;
};
