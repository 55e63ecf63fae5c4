#pragma once

#include "frames/QRTPass.h"

/// Shows the textures of a frame in place of the scene: each in a square, as large as all find room.
class QRTPassDrawMap : public QRTPass
{
public:
    QRTPassDrawMap(QRTSupport* support, const char* name);
    void Execute(QRTFrameData* frame) override;
};
