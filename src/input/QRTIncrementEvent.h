#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "input/QRTDeviceEvent.h"

class QRTDevice;

/// Tells of a step of the 3D mouse.
class QRTIncrementEvent : public QRTDeviceEvent
{
    QRTDeclareClass(QRTIncrementEvent, QRTDeviceEvent)
public:
    QRTDevice* device = nullptr;
    QRT4x4Matrix motion;
};
