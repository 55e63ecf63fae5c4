#pragma once

class QRTDevice;
class QRTManipulator;
class QRTNotification;

/// How the host shows contextual menus where the user asks for them in a viewer. Its window hears of that as
/// QRTWindowMessage::ContextMenu; it then calls QRTMouseDevice::InterpretContextEvent with any notification and 1, and with 0
/// once the menu is closed. The father of the manipulator hears a QRTContext and a QRTEndContext where these pass it on.
class QRTVizContextualMenuHandler
{
public:
    virtual ~QRTVizContextualMenuHandler() = default;

    /// Asked by Context of the manipulator: manipulator->Send(new QRTContext(notification, nullptr));
    virtual void HandleSendContext(QRTManipulator* manipulator, QRTNotification* notification) = 0;
    /// The user asks for the menu: manipulator->Context(device->GetCurrentEvent(), nullptr);
    virtual void HandleContext(QRTManipulator* manipulator, QRTDevice* device) = 0;
    /// It is closed: manipulator->EndContext(device->GetCurrentEvent(), nullptr);
    virtual void HandleEndContext(QRTManipulator* manipulator, QRTDevice* device) = 0;
};
