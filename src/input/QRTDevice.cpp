/*
 * Ties a device to its viewer and its event, which may be null, and stores the lock and use states
 * cut down to two signed bits.
 */
#include "input/QRTDevice.h"

#include "input/QRTViewerEvent.h"

namespace {

/// The two lowest bits, as a signed number.
std::int32_t KeepTwoBits(std::int32_t value)
{
    // 1 stays 1, 2 becomes -2, 3 becomes -1, and 5 becomes 1.
    value &= 3;
    return value & 2 ? value - 4 : value;
}

} // namespace

QRTDevice::QRTDevice(QRTVizViewer* viewer, QRTViewerEvent* event) : _event(event), _viewer(viewer)
{
    if (!event)
        return;
    event->SetVizViewer(viewer);
    event->SetDevice(this);
}

int QRTDevice::InterpretDeviceEvent(QRTNotification*, void*)
{
    return 0;
}

void QRTDevice::SetLockState(DeviceLockState state)
{
    _lock = KeepTwoBits(state);
}

DeviceLockState QRTDevice::IsLocked()
{
    return static_cast<DeviceLockState>(_lock);
}

void QRTDevice::SetUseState(DeviceUseState state)
{
    _use = KeepTwoBits(state);
}

DeviceUseState QRTDevice::IsUsed()
{
    return static_cast<DeviceUseState>(_use);
}
