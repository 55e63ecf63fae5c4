#pragma once

#include "basics/QRTTimeStampedEvent.h"

class QRTDevice;

/// What press, release and their like have in common. Buttons of a keyboard device are a QRTDeviceKey. Positions are pixels
/// of the window.
class QRTButtonEvent : public QRTTimeStampedEvent
{
public:
    enum MouseButton { NoButton = 0, LeftButton = 1, MiddleButton = 2, RightButton = 3, FirstExtraButton = 4 };

    QRTDevice* device = nullptr;
    int button = 0;
    int x = -1, y = -1;
};
