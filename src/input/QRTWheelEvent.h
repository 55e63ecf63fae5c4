#pragma once

#include "basics/QRTTimeStampedEvent.h"

class QRTDevice;

/// Tells that the wheel of the mouse was turned.
class QRTWheelEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTWheelEvent, QRTTimeStampedEvent)
public:
    QRTDevice* device = nullptr;
    float delta = 0; ///< by how many notches; positive: away from the user
};
