#pragma once

class QRTGraphicWindow;
class QRTNotification;
class QRTVizViewer;

// How viewers that need no host hand the events of their window on.

namespace QRTInternal {

/// To the device that the event names. Long presses are the host's.
void RouteDeviceEvent(QRTVizViewer& viewer, QRTNotification* event);
void RouteKeybdEvent(QRTVizViewer& viewer, QRTNotification* event); ///< to the father of the viewer

} // namespace QRTInternal
