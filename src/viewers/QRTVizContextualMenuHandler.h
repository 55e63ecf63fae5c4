#pragma once

class QRTDevice;
class QRTManipulator;
class QRTNotification;

/// Lets the host show a contextual menu where the user asks for one in a viewer.
///
/// The window of the host gets QRTWindowMessage::ContextMenu. It then calls QRTMouseDevice::InterpretContextEvent with any
/// notification and 1, and once more with 0 when the menu is closed. Where the functions below do what their comments show, the
/// father of the manipulator hears a QRTContext and a QRTEndContext.
class QRTVizContextualMenuHandler
{
public:
    virtual ~QRTVizContextualMenuHandler() = default;

    /// Context of the manipulator calls it: manipulator->Send(new QRTContext(notification, nullptr));
    virtual void HandleSendContext(QRTManipulator* manipulator, QRTNotification* notification) = 0;
    /// Called when the user asks for the menu: manipulator->Context(device->GetCurrentEvent(), nullptr);
    virtual void HandleContext(QRTManipulator* manipulator, QRTDevice* device) = 0;
    /// Called when the menu is closed: manipulator->EndContext(device->GetCurrentEvent(), nullptr);
    virtual void HandleEndContext(QRTManipulator* manipulator, QRTDevice* device) = 0;
};
