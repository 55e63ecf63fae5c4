#pragma once

#include "basics/QRTTimeStampedEvent.h"

/// What a device knows of its last input. It belongs to the device.
class QRTDeviceEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTDeviceEvent, QRTTimeStampedEvent)
public:
    static constexpr std::uint32_t Shift = 1, Control = 4, Alt = 8;

    std::uint32_t modifiers = 0; ///< the keys that are held
};
