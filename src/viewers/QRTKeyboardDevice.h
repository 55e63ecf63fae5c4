#pragma once

#include "input/QRTDevice.h"

/// Sees a window's navigation and modifier keys for a viewer: keeps which modifiers are held, and hands the other keys to
/// the mouse device, the editor or the manipulator under the cursor.
class QRTKeyboardDevice : public QRTDevice
{
    QRTDeclareClass(QRTKeyboardDevice, QRTDevice)
public:
    QRTDeclareEvent(QRTKeyboardDevice, GENERAL_MODIFIERS_MODIFIED) ///< with its QRTKeyboardEvent

    using QRTDevice::QRTDevice;

    int InterpretDeviceEvent(QRTNotification* event, void* data) override; ///< 0
};
