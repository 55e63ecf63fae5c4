/*
 * Carries the viewer, device and pick paths of one user action, and leaves picking and stepping
 * through paths to the device.
 */
#include "input/QRTViewerEvent.h"

#include "viewers/QRTMouseDevice.h"
#include "viewers/QRTVizViewer.h"

QRTViewerEvent::QRTViewerEvent(QRTDeviceEvent* event, QRTPickPath* path)
    : _path(path), _pathUnder(path), _deviceEvent(event)
{}

QRTViewerEvent& QRTViewerEvent::operator=(const QRTViewerEvent& other)
{
    // The base class isn't assigned, so this event keeps its own time.
    _viewer = other._viewer;
    _vizViewer = other._vizViewer;
    _path = other._path;
    _pathUnder = other._pathUnder;
    _device = other._device;
    _deviceEvent = other._deviceEvent;
    return *this;
}

void QRTViewerEvent::SetVizViewer(QRTVizViewer* viewer)
{
    _vizViewer = viewer;
    // A null viewer leaves `_viewer` as it was.
    if (viewer)
        _viewer = viewer->GetQRTViewer();
}

QRTPickPath* QRTViewerEvent::GetPickPathUnder() const
{
    // Must come before `_pathUnder` is read, so that a path stored here during the pick is the one
    // returned.
    if (_device && _device->IsAKindOf(QRTMouseDevice::MetaObject()))
        static_cast<QRTMouseDevice*>(_device)->DoPick(0);
    return _pathUnder;
}

void QRTViewerEvent::InitPickPathList()
{
    if (_device)
        _device->InitPickPathList();
}

int QRTViewerEvent::MoveToNextPickPath()
{
    return _device ? _device->MoveToNextPickPath() : 0;
}
