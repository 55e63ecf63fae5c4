#pragma once

#include "basics/QRTTimeStampedEvent.h"
#include "geometry/QRT4x4Matrix.h"

class QRTDevice;

/// A step of the 3D mouse.
class QRTIncrementEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTIncrementEvent, QRTTimeStampedEvent)
public:
    QRTDevice* device = nullptr;
    QRT4x4Matrix motion;
};
