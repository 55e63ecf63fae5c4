#pragma once

#include "viewers/QRTDevice.h"

/// Sees a window's mouse for a viewer.
class QRTMouseDevice : public QRTDevice
{
    QRTDeclareClass(QRTMouseDevice, QRTDevice)
public:
    using QRTDevice::QRTDevice;

    virtual void DoPick(int) {} ///< under the mouse; refreshes the pick path of its event

    static int _sModifier; ///< keys held at the last move of any window: 1 Shift, 4 Control
};
