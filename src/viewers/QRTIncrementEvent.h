#pragma once

#include "foundation/QRT4x4Matrix.h"
#include "foundation/QRTTimeStampedEvent.h"

class QRTDevice;

/// A step of the 3D mouse.
class QRTIncrementEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTIncrementEvent, QRTTimeStampedEvent)
public:
    QRTDevice* device = nullptr;
    QRT4x4Matrix motion;
};
