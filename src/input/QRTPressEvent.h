#pragma once

#include "input/QRTButtonEvent.h"

class QRTPressEvent : public QRTButtonEvent
{
    QRTDeclareClass(QRTPressEvent, QRTTimeStampedEvent)
};
