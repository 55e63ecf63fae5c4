#pragma once

#include "frames/QRTFrameData.h"
#include "frames/QRTVizTimerInteraction.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTSwapEvent.h"
#include "support/QRTUpdateEvent.h"

/// What a window sends about its frames, and keeps of the last one.
struct QRTGraphicWindow::Frames
{
    QRTSwapEvent swap;
    QRTUpdateEvent update;
    QRTRef<QRTFrameData> last;
    QRTVizTimerInteraction sinceSwap;
    QRTVizDuration frameRate{"FrameRate"};
};
