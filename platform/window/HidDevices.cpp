/*
 * Looks through the kernel's hidraw class folder for multi-axis controllers. For each numbered
 * entry, List reads the model from its uevent file and the usage from the first bytes of its
 * report descriptor, then asks whether the user may read the node in the device folder. An entry
 * that fails one of these tests is left out, so an empty list is a normal result.
 */
#include "window/HidDevices.h"

#include "system/QRTFiles.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>

namespace QRTInternal {

namespace {

/// Of HID_ID=0003:0000256F:0000C635: bus, vendor, product.
bool ReadModel(const std::string& path, QRTRawDevice& device)
{
    std::ifstream file(path);
    for (std::string line; QRTReadLine(file, line);)
        if (std::sscanf(line.c_str(), "HID_ID=%*x:%x:%x", &device.vendor, &device.product) == 2)
            return true;
    return false;
}

/// A descriptor begins with its usage: 05 page, 09 usage.
bool IsMultiAxisController(const std::string& path)
{
    constexpr char Beginning[] = {0x05, QRTRawDevice::MultiAxisPage, 0x09, QRTRawDevice::MultiAxisUsage};
    // A file that can't be opened leaves zeros, which never equal a beginning of 05.
    char bytes[sizeof Beginning] = {};
    std::ifstream(path, std::ios::binary).read(bytes, sizeof bytes);
    return std::equal(std::begin(bytes), std::end(bytes), Beginning);
}

} // namespace

std::vector<HidDevices::Device> HidDevices::List()
{
    std::vector<std::string> names;
    QRTReadDirectory(classes.c_str(), names);
    std::vector<Device> found;
    for (const std::string& name : names) {
        const std::string folder = classes + "/" + name + "/device/";
        if (name.find_first_of("0123456789") == std::string::npos)
            continue;
        Device device{{}, devices + "/" + name};
        constexpr int MayRead = 4;
        if (!ReadModel(folder + "uevent", device.facts) || !IsMultiAxisController(folder + "report_descriptor") ||
            QRTFileAccess(device.path.c_str(), MayRead) != 0)
            continue;
        // hidraw0 becomes 2 and hidraw3 becomes 5, so none takes the number 1.
        device.facts.handle = FirstHandle + std::strtoul(name.c_str() + name.find_first_of("0123456789"), nullptr, 10);
        device.facts.usagePage = QRTRawDevice::MultiAxisPage;
        device.facts.usage = QRTRawDevice::MultiAxisUsage;
        found.push_back(device);
    }
    return found;
}

} // namespace QRTInternal
