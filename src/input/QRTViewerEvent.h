#pragma once

#include "basics/QRTTimeStampedEvent.h"

class QRTDevice;
class QRTDeviceEvent;
class QRTPickPath;
class QRTViewer;
class QRTVizViewer;

/// Tells what the user does in a viewer: with which device, and what lies under the cursor. All of this is valid only during the
/// event, so listeners don't keep it.
class QRTViewerEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTViewerEvent, QRTTimeStampedEvent)
public:
    explicit QRTViewerEvent(QRTDeviceEvent* event = nullptr, QRTPickPath* path = nullptr);
    QRTViewerEvent(const QRTViewerEvent&) = default;
    QRTViewerEvent& operator=(const QRTViewerEvent& other); ///< copies all but the time

    QRTViewer* GetViewer() const { return _viewer; }
    void SetViewer(QRTViewer* viewer) { _viewer = viewer; }
    QRTVizViewer* GetVizViewer() const { return _vizViewer; } ///< the viewer in which it happened
    void SetVizViewer(QRTVizViewer* viewer);                  ///< also sets the QRTViewer of that viewer
    QRTDeviceEvent* GetDeviceEvent() const { return _deviceEvent; }
    void SetDevice(QRTDevice* device) { _device = device; }

    QRTPickPath* GetPickPath() const { return _path; }
    void SetPickPath(QRTPickPath* path) { _path = path; }
    QRTPickPath* GetPickPathUnder() const; ///< what lies under the cursor. For the mouse this picks first
    void SetPickPathUnder(QRTPickPath* path) { _pathUnder = path; }

    void InitPickPathList();  ///< goes back to the first path
    int MoveToNextPickPath(); ///< 1: there is a further path

private:
    QRTViewer* _viewer = nullptr;
    QRTVizViewer* _vizViewer = nullptr;
    QRTPickPath *_path, *_pathUnder;
    QRTDevice* _device = nullptr;
    QRTDeviceEvent* _deviceEvent;
};
