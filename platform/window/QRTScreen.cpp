/*
 * Reports the screen's measures and mouse buttons from XDisplay, and the graphics card from the
 * kernel's files under /sys. What can't be read isn't an error here: it becomes 0, an empty text
 * or a result of false, and callers have to expect that.
 */
#include "window/QRTScreen.h"

#include "system/QRTFiles.h"
#include "window/XDisplay.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include <sys/utsname.h>

namespace {

// Dots per inch, rounded to the nearest: 1920 pixels on 509 mm are 95.8, which gives 96. The test
// also keeps a size of 0 mm from dividing by zero.
int GetDensity(int pixels, int millimetres)
{
    constexpr double MillimetresPerInch = 25.4;
    return millimetres > 0 ? static_cast<int>(pixels * MillimetresPerInch / millimetres + 0.5) : 0;
}

std::string ReadFirstLine(const std::string& path)
{
    std::ifstream file(path);
    std::string line;
    return QRTReadLine(file, line) ? line : std::string();
}

// Cuts what doesn't fit and ends the text with a null in either case. The size must be at least 1,
// since size - 1 would wrap round at 0.
void Copy(const std::string& text, char* out, std::size_t size)
{
    const std::size_t length = std::min(text.size(), size - 1);
    std::memcpy(out, text.data(), length);
    out[length] = '\0';
}

} // namespace

bool QRTGetScreenMeasures(int& width, int& height, int& dpiX, int& dpiY)
{
    width = height = dpiX = dpiY = 0;
    const QRTInternal::XDisplay* const display = QRTInternal::XDisplay::Get();
    if (!display)
        return false;
    int widthMM, heightMM;
    display->GetMeasures(width, height, widthMM, heightMM);
    dpiX = GetDensity(width, widthMM);
    dpiY = GetDensity(height, heightMM);
    return true;
}

int QRTGetMouseButtonCount()
{
    const QRTInternal::XDisplay* const display = QRTInternal::XDisplay::Get();
    return display ? display->CountButtons() : 0;
}

bool QRTGetDisplayAdapter(QRTDisplayAdapter& out)
{
    const std::string cards = "/sys/class/drm";
    std::vector<std::string> names;
    QRTReadDirectory(cards.c_str(), names);
    for (const std::string& name : names) {
        const std::string device = cards + "/" + name + "/device/";
        const std::string vendor = ReadFirstLine(device + "vendor"), model = ReadFirstLine(device + "device");
        if (vendor.empty() || model.empty())
            continue; // a connector, not a card
        std::error_code error;
        // The link's target ends in the driver's name. With the error code a missing link gives an
        // empty name and no exception.
        const std::string driver = std::filesystem::read_symlink(device + "driver", error).filename();
        utsname system = {};
        uname(&system);
        const std::string version = ReadFirstLine("/sys/module/" + driver + "/version");

        out = {};
        Copy(driver, out.name, sizeof out.name);
        // The files hold hexadecimal text, and base 16 accepts a leading 0x: "0x10" gives 16.
        out.vendor = std::strtoul(vendor.c_str(), nullptr, 16);
        out.device = std::strtoul(model.c_str(), nullptr, 16);
        Copy(version.empty() ? system.release : version, out.driverVersion, sizeof out.driverVersion);
        Copy(system.release, out.release, sizeof out.release);
        // Without this file the text is empty and the number 0.
        out.memoryBytes = std::strtoull(ReadFirstLine(device + "mem_info_vram_total").c_str(), nullptr, 10);
        return true;
    }
    return false;
}
