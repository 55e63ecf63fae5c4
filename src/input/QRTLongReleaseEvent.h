#pragma once

#include "input/QRTButtonEvent.h"

/// Tells that the button of a long press was released.
class QRTLongReleaseEvent : public QRTButtonEvent
{
    QRTDeclareClass(QRTLongReleaseEvent, QRTTimeStampedEvent)
};
