#pragma once

#include "basics/QRTTimeStampedEvent.h"

class QRTDevice;

/// The mouse wheel turns.
class QRTWheelEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTWheelEvent, QRTTimeStampedEvent)
public:
    QRTDevice* device = nullptr;
    float delta = 0; ///< notches, away from the user positive
};
