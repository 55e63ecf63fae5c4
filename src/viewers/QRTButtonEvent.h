#pragma once

#include "basics/QRTTimeStampedEvent.h"

class QRTDevice;

/// What press, release and their like have in common. Buttons of a mouse are 1 left, 2 middle, 3 right and 4 the first
/// extra one, those of a keyboard device are a QRTDeviceKey. Positions are pixels of the window.
class QRTButtonEvent : public QRTTimeStampedEvent
{
public:
    QRTDevice* device = nullptr;
    int button = 0;
    int x = -1, y = -1;
};
