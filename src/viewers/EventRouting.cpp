/*
 * Passes window events on from a viewer: device events to the device they carry, keyboard events
 * to the viewer's father. An event of another type, or one without a device, is dropped.
 */
#include "viewers/EventRouting.h"

#include "devices3d/QRTSpaceDevice.h"
#include "input/QRTDevice.h"
#include "input/QRTDoubleClick.h"
#include "input/QRTIncrementEvent.h"
#include "input/QRTMotionEvent.h"
#include "input/QRTPressEvent.h"
#include "input/QRTReleaseEvent.h"
#include "input/QRTWheelEvent.h"
#include "system/As.h"
#include "system/QRTRef.h"
#include "viewers/QRTVizViewer.h"

namespace QRTInternal {

namespace {

template <class... Events>
QRTDevice* FindDeviceIn(QRTNotification& event)
{
    QRTDevice* device = nullptr;
    // Called once for each listed type, with null where the event is not of that type, so device
    // stays null if none fits.
    const auto look = [&]<class Event>(Event* found) {
        if (found)
            device = found->device;
    };
    (look(As<Events>(&event)), ...);
    return device;
}

} // namespace

void RouteDeviceEvent(QRTVizViewer& viewer, QRTNotification* event)
{
    if (!event)
        return;
    const QRTRef<QRTDevice> device(
        FindDeviceIn<QRTPressEvent, QRTReleaseEvent, QRTDoubleClick, QRTWheelEvent, QRTMotionEvent, QRTIncrementEvent>(
            *event));
    if (!device)
        return;
    // The space device hears of input from any other device before that device interprets its
    // event.
    if (device != viewer.GetSpaceDevice())
        viewer.GetSpaceDevice()->OnOtherInput();
    device->InterpretDeviceEvent(event, &viewer); // it stays until it has answered, also when that ends the viewer
}

void RouteKeybdEvent(QRTVizViewer& viewer, QRTNotification* event)
{
    viewer.SendNotification(viewer.GetFather(), event);
}

} // namespace QRTInternal
