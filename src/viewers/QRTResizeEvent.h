#pragma once

#include "foundation/QRTTimeStampedEvent.h"

/// A graphic window has another size.
class QRTResizeEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTResizeEvent, QRTTimeStampedEvent)
};
