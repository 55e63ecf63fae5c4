#pragma once

#include "input/QRTButtonEvent.h"

/// A mouse button goes down.
class QRTPressEvent : public QRTButtonEvent
{
    QRTDeclareClass(QRTPressEvent, QRTTimeStampedEvent)
};
