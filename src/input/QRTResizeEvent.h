#pragma once

#include "basics/QRTTimeStampedEvent.h"

/// A graphic window has another size.
class QRTResizeEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTResizeEvent, QRTTimeStampedEvent)
};
