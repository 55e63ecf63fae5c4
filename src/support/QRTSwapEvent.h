#pragma once

#include "support/QRTFrameEvent.h"

/// A window shows a whole new frame.
class QRTSwapEvent : public QRTFrameEvent
{
    QRTDeclareClass(QRTSwapEvent, QRTTimeStampedEvent)
};
