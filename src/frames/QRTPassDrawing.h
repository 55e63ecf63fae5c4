#pragma once

#include "frames/QRTPass.h"

/// Plays what the culling recorded, and gives its display lists back.
class QRTPassDrawing : public QRTPass
{
public:
    QRTPassDrawing(QRTSupport* support, const char* name);
    void Execute(QRTFrameData* frame) override;
};
