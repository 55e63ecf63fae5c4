#pragma once

#include "frames/QRTPass.h"

/// Empties the picture. One for two eyes empties itself.
class QRTPassClear : public QRTPass
{
public:
    QRTPassClear(QRTSupport* support, const char* name);
    void Execute(QRTFrameData* frame) override;
};
