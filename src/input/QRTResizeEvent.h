#pragma once

#include "basics/QRTTimeStampedEvent.h"

/// Tells that a graphic window has another size now.
class QRTResizeEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTResizeEvent, QRTTimeStampedEvent)
};
