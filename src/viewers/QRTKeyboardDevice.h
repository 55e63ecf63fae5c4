#pragma once

#include "viewers/QRTDevice.h"

/// Sees a window's navigation and modifier keys for a viewer.
class QRTKeyboardDevice : public QRTDevice
{
    QRTDeclareClass(QRTKeyboardDevice, QRTDevice)
public:
    using QRTDevice::QRTDevice;
};
