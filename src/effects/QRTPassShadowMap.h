#pragma once

#include "frames/QRTPass.h"

class QRT3DBagRepWithBox;
class QRT3DViewpoint;
class QRTDataShadowMapping;

/// Draws what a light sees, and keeps its depths: what lies behind them is in its shadow.
class QRTPassShadowMap : public QRTPass
{
public:
    QRTPassShadowMap(QRTSupport* support, const char* name, int light); ///< by its place in the frame's list
    void Execute(QRTFrameData* frame) override;

private:
    bool DrawMap(QRTFrameData& frame, QRT3DViewpoint& view, QRTDataShadowMapping& shadow);

    const int _light;
};
