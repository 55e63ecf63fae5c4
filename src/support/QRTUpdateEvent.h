#pragma once

#include "support/QRTFrameEvent.h"

/// The frame of a window has advanced.
class QRTUpdateEvent : public QRTFrameEvent
{
    QRTDeclareClass(QRTUpdateEvent, QRTTimeStampedEvent)
public:
    std::int32_t indicators[2] = {-1, -1}; // both 1 for the first window of a draw job, else -1
};
