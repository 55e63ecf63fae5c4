#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathDirection.h"

class QRT3DViewpoint;
class QRTViz3DViewer;

/// The small cross that marks the point about which a camera turns. It is 50 pixels high, and its shorter arm points to the north.
class QRT3DTargetMarkerGP : public QRTDynamicGP
{
public:
    explicit QRT3DTargetMarkerGP(
        const QRTViz3DViewer* viewer); ///< whose ground tells vertical and north; null: z and y

    void SetScreenPosition(float x, float y); ///< in parts of the view
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

private:
    QRTMathPointf ComputeFocusPlanePoint(const QRTRender& render, const QRT3DViewpoint& viewpoint) const;

    QRTMathDirectionf _vertical{0, 0, 1}, _north{0, 1, 0};
    float _x = 0.5f, _y = 0.5f;
};
