#pragma once

#include "frames/QRTPass.h"

/// Draws what QRTPassOcclusionCulling recorded into the occlusion maps, so that the culling that follows leaves out what
/// is hidden there.
class QRTPassOcclusionDrawing : public QRTPass
{
public:
    QRTPassOcclusionDrawing(QRTSupport* support, const char* name);

    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassOcclusionDrawing"; }
};
