#pragma once

#include "input/QRTButtonEvent.h"

/// Tells of a double click. It comes in place of the second press.
class QRTDoubleClick : public QRTButtonEvent
{
    QRTDeclareClass(QRTDoubleClick, QRTTimeStampedEvent)
};
