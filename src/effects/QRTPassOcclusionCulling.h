#pragma once

#include "frames/QRTPass.h"

/// Records the parts that are large for their distance, from the first main 3D view of the frame.
class QRTPassOcclusionCulling : public QRTPass
{
public:
    QRTPassOcclusionCulling(QRTSupport* support, const char* name);

    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassOcclusionCulling"; }
};
