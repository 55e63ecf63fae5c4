#pragma once

#include "input/QRTDevice.h"

/// Handles the keys of a viewer's window. It knows which modifiers are held, and hands other keys to the mouse device, to the
/// editor that moves the view, or to the manipulator under the cursor.
class QRTKeyboardDevice : public QRTDevice
{
    QRTDeclareClass(QRTKeyboardDevice, QRTDevice)
public:
    QRTDeclareEvent(QRTKeyboardDevice, GENERAL_MODIFIERS_MODIFIED) ///< listeners get its QRTKeyboardEvent

    using QRTDevice::QRTDevice;

    int InterpretDeviceEvent(QRTNotification* event, void* data) override; ///< 0
};
