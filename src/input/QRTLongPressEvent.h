#pragma once

#include "input/QRTButtonEvent.h"

/// Tells that a button was held for a while without moving the mouse. It comes in place of the press.
class QRTLongPressEvent : public QRTButtonEvent
{
    QRTDeclareClass(QRTLongPressEvent, QRTTimeStampedEvent)
};
