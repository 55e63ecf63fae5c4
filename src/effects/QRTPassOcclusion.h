#pragma once

#include "frames/QRTPass.h"

/// Finds out in one step what large parts hide in a frame. Usual frames do it in two: QRTPassOcclusionCulling finds these
/// parts, and QRTPassOcclusionDrawing draws them.
class QRTPassOcclusion : public QRTPass
{
public:
    QRTPassOcclusion(QRTSupport* support, const char* name);

    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassOcclusion"; }
};
