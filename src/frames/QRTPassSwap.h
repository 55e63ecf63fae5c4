/*
 * Cleans up a frame, then swaps its support unless told otherwise.
 */
#pragma once

#include "frames/QRTPass.h"

/// Shows the picture.
class QRTPassSwap : public QRTPass
{
public:
    QRTPassSwap(QRTSupport* support, const char* name);
    void Execute(QRTFrameData* frame) override;
};
