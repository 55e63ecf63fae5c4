/*
 * A button event with its own type and no added data.
 */
#pragma once

#include "viewers/QRTButtonEvent.h"

class QRTPressEvent : public QRTButtonEvent
{
    QRTDeclareClass(QRTPressEvent, QRTTimeStampedEvent)
};
