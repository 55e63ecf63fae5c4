#include "viewers/QRTKeyboardDevice.h"

int QRTKeyboardDevice::InterpretDeviceEvent(QRTNotification*, void*)
{
    return 0;
}
