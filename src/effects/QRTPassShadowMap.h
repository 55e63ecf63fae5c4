#pragma once

#include "frames/QRTPass.h"
#include "renders/QRTDataShadowMapping.h"

#include <span>

class QRT3DViewpoint;

/// Draws what a light sees, and keeps its depths: what lies behind them is in its shadow.
class QRTPassShadowMap : public QRTPass
{
public:
    /// `light` is the place of the light in the frame's list.
    QRTPassShadowMap(QRTSupport* support, const char* name, int light);
    void Execute(QRTFrameData* frame) override;

private:
    enum class Reach { Seen, NearEye, Reflected };

    bool DrawMaps(QRTFrameData& frame, QRT3DViewpoint& view, QRTDataShadowMapping& shadow, int most, Reach reach);
    bool DrawMap(QRTFrameData& frame, const QRT3DViewpoint& view, std::span<const QRTRef<QRT3DViewpoint>> lightViews,
                 QRTDataShadowMapping::Map& map);

    const int _light;
};
