#pragma once

#include "basics/QRTTimeStampedEvent.h"

class QRTDevice;

/// Base of the events for buttons that are pressed or released. Positions are pixels of the window. The buttons of a keyboard are
/// its keys, with the numbers of QRTDeviceKey.
class QRTButtonEvent : public QRTTimeStampedEvent
{
public:
    enum MouseButton { NoButton = 0, LeftButton = 1, MiddleButton = 2, RightButton = 3, FirstExtraButton = 4 };

    QRTDevice* device = nullptr;
    int button = 0;
    int x = -1, y = -1;
};
