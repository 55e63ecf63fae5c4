#pragma once

#include "input/QRTButtonEvent.h"

/// A button held still for a while, in place of its press.
class QRTLongPressEvent : public QRTButtonEvent
{
    QRTDeclareClass(QRTLongPressEvent, QRTTimeStampedEvent)
};
