#pragma once

#include "frames/QRTPass.h"

/// Gives the display lists of a frame back, where its drawing leaves them.
class QRTPassResetDL : public QRTPass
{
public:
    QRTPassResetDL(QRTSupport* support, const char* name);
    void Execute(QRTFrameData* frame) override;
};
