#pragma once

#include "input/QRTButtonEvent.h"

/// The end of a long press.
class QRTLongReleaseEvent : public QRTButtonEvent
{
    QRTDeclareClass(QRTLongReleaseEvent, QRTTimeStampedEvent)
};
