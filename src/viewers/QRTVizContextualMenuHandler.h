#pragma once

class QRTDevice;
class QRTManipulator;
class QRTNotification;

/// How the host shows contextual menus where the user asks for them in a viewer. Its window hears of that as
/// QRTWindowMessage::ContextMenu; it then calls QRTMouseDevice::InterpretContextEvent with any notification and 1, and with 0
/// once the menu is closed.
class QRTVizContextualMenuHandler
{
public:
    virtual ~QRTVizContextualMenuHandler() = default;

    virtual void HandleSendContext(QRTManipulator* manipulator, QRTNotification* notification) = 0;
    virtual void HandleContext(QRTManipulator* manipulator, QRTDevice* device) = 0;
    virtual void HandleEndContext(QRTManipulator* manipulator, QRTDevice* device) = 0;
};
