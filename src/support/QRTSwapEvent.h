#pragma once

#include "support/QRTFrameEvent.h"

/// Tells that a window shows a new frame.
class QRTSwapEvent : public QRTFrameEvent
{
    QRTDeclareClass(QRTSwapEvent, QRTTimeStampedEvent)
};
