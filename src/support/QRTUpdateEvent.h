#pragma once

#include "support/QRTFrameEvent.h"

/// Tells that a window has drawn a further step of its frame.
class QRTUpdateEvent : public QRTFrameEvent
{
    QRTDeclareClass(QRTUpdateEvent, QRTTimeStampedEvent)
public:
    std::int32_t indicators[2] = {-1, -1}; // both 1 for the first window of a draw job, else -1
};
