#pragma once

#include "input/QRTButtonEvent.h"

/// Sent instead of the second press.
class QRTDoubleClick : public QRTButtonEvent
{
    QRTDeclareClass(QRTDoubleClick, QRTTimeStampedEvent)
};
