#include "viewers/QRTMouseDevice.h"

int QRTMouseDevice::_sModifier = 0;

QRTMouseDevice::QRTMouseDevice(QRTVizViewer* viewer, QRTViewerEvent* event, QRTKeyboardDevice*)
    : QRTDevice(viewer, event)
{}

QRTMouseDevice::~QRTMouseDevice() = default;

int QRTMouseDevice::InterpretDeviceEvent(QRTNotification*, void*)
{
    return 0;
}

int QRTMouseDevice::MoveToNextPickPath()
{
    return 0;
}

void QRTMouseDevice::InitPickPathList() {}

void QRTMouseDevice::ElectionManipulator(int) {}

void QRTMouseDevice::ElectionManipulator(QRTPickPathList*, int) {}

void QRTMouseDevice::DoPick(int) {}

int QRTMouseDevice::StickToNextObject()
{
    return 0;
}

void QRTMouseDevice::ReceiveKeyEvent(QRTKeyboardEvent&) {}

void QRTMouseDevice::StartDrill() {}

void QRTMouseDevice::InterpretContextEvent(QRTCommand*, QRTNotification*, void*, int) {}

void QRTMouseDevice::DragAndDropInformation(QRTCommand*, QRTNotification*, void*) {}

QRTManipulator* QRTMouseDevice::FindDraggedOverAgent(QRTNotification*, int)
{
    return nullptr;
}

QRTManipulator* QRTMouseDevice::GetDraggedOverManipulator() const
{
    return nullptr;
}

void QRTMouseDevice::SetBusy(int) {}

void QRTMouseDevice::SetPressedButton(int) {}

void QRTMouseDevice::SetState(MouseDeviceState) {}

MouseDeviceState QRTMouseDevice::GetState() const
{
    return QRTMouseIdle;
}

void QRTMouseDevice::SetCurrentEventMousePoint(float, float) {}

void QRTMouseDevice::GeneralModifiersModified(const char*, void*, QRTNotification*, void*, int) {}
