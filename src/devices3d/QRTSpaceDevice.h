#pragma once

#include "viewers/QRTDevice.h"

/// Sees the 3D mouse for a viewer.
class QRTSpaceDevice : public QRTDevice
{
    QRTDeclareClass(QRTSpaceDevice, QRTDevice)
public:
    using QRTDevice::QRTDevice;
};
