#include "devices3d/QRTSpaceDetection.h"

#include "system/QRTEnvironment.h"
#include "window/QRTMessageLoop.h"
#include "window/QRTRawInput.h"

#include <algorithm>
#include <vector>

/// The second maker's products are all 3D mice, but for keyboards, which have another usage.
bool QRTSpaceIsSupported(const QRTRawDevice& device)
{
    const bool isModel =
        (device.vendor == 0x046D && device.product >= 0xC603 && device.product <= 0xC62B) || device.vendor == 0x256F;
    return isModel && device.usagePage == QRTRawDevice::MultiAxisPage && device.usage == QRTRawDevice::MultiAxisUsage;
}

HWND QRTSpaceGetDriverWindow()
{
    return QRTMessageLoop::FindWindow("MAGELLAN_3D_CONTROLLER");
}

int QRTSpaceIs3DMouseAttached()
{
    const QRTRawInputSource& source = QRTGetRawInputSource();
    std::vector<QRTRawDevice> devices(std::max(source.list(nullptr, 0), 0));
    const int count = devices.empty() ? 0 : source.list(devices.data(), static_cast<int>(devices.size()));
    devices.resize(std::clamp<int>(count, 0, devices.size()));
    return std::any_of(devices.begin(), devices.end(), QRTSpaceIsSupported);
}

int QRTSpaceIsDriverInstalled(void*)
{
    enum RawInput { Automatic = 0, WithoutDriver = 2 };
    if (QRTGetEnv("QRTVRStartSpaceDaemon"))
        return 1;
    if (QRTGetEnv("QRTVRDoNotStartSpaceDaemon"))
        return 0;
    const int rawInput = QRTGetEnvNumber("Vis_SpaceDevice_RawInput");
    if (rawInput == WithoutDriver)
        return 0;
    return QRTSpaceGetDriverWindow() || (rawInput == Automatic && QRTSpaceIs3DMouseAttached());
}
