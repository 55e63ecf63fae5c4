#pragma once

#include "frames/QRTPass.h"

/// Draws what the ground of an ambiance reflects into a texture, which the mirrors of the frame keep.
class QRTPassMirroringTexture : public QRTPass
{
public:
    QRTPassMirroringTexture(QRTSupport* support, const char* name);

    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassMirroringTexture"; }
};
