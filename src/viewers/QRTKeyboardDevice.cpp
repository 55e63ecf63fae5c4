/*
 * Sorts the key presses and releases of a viewer's window. It writes them into the
 * QRTKeyboardEvent that the viewer event carries and passes that on by key: modifiers to
 * listeners, arrows to the viewer, page keys to the viewpoint editor, the rest to the pointed
 * manipulator or else the editor. Handlers may clear the members, so they are tested right before
 * use.
 */
#include "viewers/QRTKeyboardDevice.h"

#include "input/QRTDeviceKey.h"
#include "input/QRTKeyboardEvent.h"
#include "input/QRTPressEvent.h"
#include "input/QRTReleaseEvent.h"
#include "input/QRTViewerEvent.h"
#include "navigation/QRTViewpointEditor.h"
#include "system/QRTRef.h"
#include "viewers/QRTVizViewer.h"

int QRTKeyboardDevice::InterpretDeviceEvent(QRTNotification* event, void*)
{
    QRTDeviceEvent* const input = _event ? _event->GetDeviceEvent() : nullptr;
    if (!event || !input || !input->IsAKindOf(QRTKeyboardEvent::MetaObject()))
        return 0;
    const bool isPress = event->IsAKindOf(QRTPressEvent::MetaObject());
    if (!isPress && !event->IsAKindOf(QRTReleaseEvent::MetaObject()))
        return 0;
    const QRTRef<QRTVizViewer> viewer(_viewer); // owns this device, and may end on the way
    const auto& button = *static_cast<const QRTButtonEvent*>(event);
    auto& key = *static_cast<QRTKeyboardEvent*>(input);
    key.SetTimeStamp(button.GetTimeStamp());
    key.key = button.button;

    const auto tellModifier = [&](std::uint32_t modifier) {
        // A release clears its own bit alone: with Shift and Control held, letting go of Shift
        // leaves Control.
        key.modifiers = isPress ? key.modifiers | modifier : key.modifiers & ~modifier;
        // Control reaches the viewer before the listeners, so that the second button it stands for
        // in a navigation is set before the callback drives the editor.
        if (modifier == QRTDeviceEvent::Control && _viewer)
            _viewer->ReceiveKeyEvent(key);
        DispatchCallbacks(GENERAL_MODIFIERS_MODIFIED(), &key);
    };
    switch (static_cast<QRTDeviceKey>(key.key)) {
    case QRTDeviceKey::Shift:
        tellModifier(QRTDeviceEvent::Shift);
        break;
    case QRTDeviceKey::Control:
        tellModifier(QRTDeviceEvent::Control);
        break;
    case QRTDeviceKey::Left:
    case QRTDeviceKey::Right:
    case QRTDeviceKey::Up:
    case QRTDeviceKey::Down:
        if (isPress && _viewer)
            _viewer->ReceiveKeyEvent(key);
        break;
    case QRTDeviceKey::PageUp:
    case QRTDeviceKey::PageDown:
        if (isPress && _editor)
            _editor->Manipulate(&key);
        break;
    default:
        if (isPress && _pointed && _viewer)
            _viewer->Manipulate(_pointed, this);
        else if (isPress && _editor)
            _editor->Manipulate(&key);
    }
    return 0;
}
