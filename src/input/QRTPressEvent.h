#pragma once

#include "input/QRTButtonEvent.h"

/// Tells that a mouse button was pressed.
class QRTPressEvent : public QRTButtonEvent
{
    QRTDeclareClass(QRTPressEvent, QRTTimeStampedEvent)
};
