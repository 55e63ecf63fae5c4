#pragma once

#include "window/QRTRawInput.h"

#include <string>
#include <vector>

namespace QRTInternal {

/// The kernel's devices, without a daemon. The folders are others in tests.
struct HidDevices
{
    struct Device
    {
        QRTRawDevice facts;
        std::string path;
    };
    static constexpr std::uint64_t FirstHandle = 2; // the daemon's device is 1
    static std::vector<Device> List();              ///< multi-axis controllers that this user may read

    static inline std::string devices = "/dev";
    static inline std::string classes = "/sys/class/hidraw";
};

} // namespace QRTInternal
