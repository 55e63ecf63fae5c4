#pragma once

#include "system/QRTCallbackManager.h"

class QRTManipulator;
class QRTViewerEvent;
class QRTViewpointEditor;
class QRTVizViewer;

enum DeviceLockState : std::int32_t {};
enum DeviceUseState : std::int32_t {}; ///< 1 while a manipulation or a navigation is under way

/// Turns the input that a graphic window reports into actions on one viewer. It owns nothing that it points to.
class QRTDevice : public QRTCallbackManager
{
    QRTDeclareClass(QRTDevice, QRTCallbackManager)
public:
    QRTDevice(QRTVizViewer* viewer, QRTViewerEvent* event); ///< the event is told its viewer and its device

    virtual int InterpretDeviceEvent(QRTNotification* event, void* data); ///< the base answers 0
    virtual void SetViewpointEditor(QRTViewpointEditor* editor) { _editor = editor; }
    virtual void SetPlugedManip(QRTManipulator* manipulator) { _driven = manipulator; }
    virtual QRTManipulator* GetPlugedManip() const { return _driven; } ///< the manipulator that it drives
    virtual void SetPointedManip(QRTManipulator* manipulator) { _pointed = manipulator; }
    virtual QRTManipulator* GetPointedManip() const { return _pointed; } ///< the manipulator under the cursor
    virtual void SetLockState(DeviceLockState state);
    virtual DeviceLockState IsLocked();
    virtual void SetUseState(DeviceUseState state);
    virtual DeviceUseState IsUsed();
    virtual QRTViewerEvent* GetCurrentEvent() { return _event; }
    virtual int MoveToNextPickPath() { return 0; } ///< 1: it moved to a further path
    virtual void InitPickPathList() {}
    virtual void OnCurrentViewerChange() {}

    int IsControlPanelEditable() const { return 0; }

protected:
    QRTViewpointEditor* _editor = nullptr;
    QRTManipulator *_driven = nullptr, *_pointed = nullptr;
    QRTViewerEvent* const _event;
    QRTVizViewer* const _viewer;

private:
    std::int32_t _lock = 0, _use = 0; // two bits each, signed
};
