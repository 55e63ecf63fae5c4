#pragma once

#include "basics/QRTTimeStampedEvent.h"

class QRTDevice;
class QRTDeviceEvent;
class QRTPickPath;
class QRTViewer;
class QRTVizViewer;

/// What a device tells manipulators and the application: the viewer, the input that led to it, and what lies under the
/// cursor. Nothing of that is the event's own, nor may receivers keep it.
class QRTViewerEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTViewerEvent, QRTTimeStampedEvent)
public:
    explicit QRTViewerEvent(QRTDeviceEvent* event = nullptr, QRTPickPath* path = nullptr);
    QRTViewerEvent(const QRTViewerEvent&) = default;
    QRTViewerEvent& operator=(const QRTViewerEvent& other); ///< the time stays

    QRTViewer* GetViewer() const { return _viewer; }
    void SetViewer(QRTViewer* viewer) { _viewer = viewer; }
    QRTVizViewer* GetVizViewer() const { return _vizViewer; } ///< of several views the one that was clicked
    void SetVizViewer(QRTVizViewer* viewer);                  ///< and its own QRTViewer
    QRTDeviceEvent* GetDeviceEvent() const { return _deviceEvent; }
    void SetDevice(QRTDevice* device) { _device = device; }

    QRTPickPath* GetPickPath() const { return _path; }
    void SetPickPath(QRTPickPath* path) { _path = path; }
    QRTPickPath* GetPickPathUnder() const; ///< a mouse device picks first
    void SetPickPathUnder(QRTPickPath* path) { _pathUnder = path; }

    void InitPickPathList();  ///< back to the first path
    int MoveToNextPickPath(); ///< 1: there was a further one

private:
    QRTViewer* _viewer = nullptr;
    QRTVizViewer* _vizViewer = nullptr;
    QRTPickPath *_path, *_pathUnder;
    QRTDevice* _device = nullptr;
    QRTDeviceEvent* _deviceEvent;
};
