/*
 * Answers which card draws and what it offers by combining the driver's texts with the machine's
 * adapter record. The driver is asked at most once and its answer kept; the adapter record is
 * requested again in each function that needs it. A vendor recognised from the driver wins over
 * the adapter, and the adapter fills in where the driver named none. Driver version, release and
 * memory size come from the adapter alone.
 */
#include "card/QRTGraphicsCard.h"

#include "card/QRTDriver.h"
#include "system/QRTEnvironment.h"
#include "window/QRTScreen.h"

#include <algorithm>
#include <cstdio>
#include <limits>
#include <string>
#include <string_view>

// Two sources answer: the graphics driver, for cards whose vendors it names, and the machine's own record of its first
// display adapter. QRT_DISABLE_OPTIMUS_SUPPORT leaves the driver out.

namespace {

constexpr std::size_t LongestText = 255;

// The buffer must hold 256 bytes: a text of 300 characters is cut to 255, and the ending zero
// takes the last place.
void Write(unsigned char* to, std::string_view text)
{
    text = text.substr(0, LongestText);
    *std::copy(text.begin(), text.end(), to) = 0;
}

/// The card on which the driver draws, as far as its texts and the machine tell. Asked once.
struct GraphicCardInfo
{
    EVendorID vendor = UnknownVendor;
    unsigned deviceID = 0;
    std::string name;
};

GraphicCardInfo QueryGraphicCardInfo()
{
    constexpr struct
    {
        const char* text;
        EVendorID vendor;
    } makers[] = {{"NVIDIA", NVIDIAVendor}, {"AMD", AMDVendor}, {"ATI", AMDVendor}, {"Intel", IntelVendor}};
    const char *vendor = nullptr, *renderer = nullptr;
    GetOpenGLVendorAndRenderer(&vendor, &renderer);
    // A null vendor becomes an empty text, which contains none of the makers and so leads to the
    // unknown card.
    const std::string_view named = vendor ? vendor : "";
    // The search respects case and takes the first entry found anywhere in the text. Order counts:
    // "NVIDIA CORPORATION" also contains "ATI", but the entry for NVIDIA stands earlier.
    const auto maker = std::ranges::find_if(makers, [&](const auto& m) { return named.find(m.text) != named.npos; });
    GraphicCardInfo card;
    if (maker == std::end(makers))
        return card;
    card.vendor = maker->vendor;
    card.name = renderer ? renderer : "";
    QRTDisplayAdapter adapter;
    if (QRTGetDisplayAdapter(adapter) && adapter.vendor == static_cast<unsigned>(card.vendor))
        card.deviceID = adapter.device; // else it is another card of the machine than the first one
    return card;
}

/// Nothing is known of it where the driver isn't to be asked.
const GraphicCardInfo& GetGraphicCardInfo()
{
    static const GraphicCardInfo unknown;
    // The variable is looked up on each call and before the second static, so the driver stays
    // unasked as long as it is set.
    if (QRTGetEnv("QRT_DISABLE_OPTIMUS_SUPPORT"))
        return unknown;
    static const GraphicCardInfo card = QueryGraphicCardInfo();
    return card;
}

} // namespace

void QRTGetGraphicCardName(unsigned char* name)
{
    if (!name)
        return;
    QRTDisplayAdapter adapter;
    if (!GetGraphicCardInfo().name.empty())
        Write(name, GetGraphicCardInfo().name);
    else if (QRTGetDisplayAdapter(adapter) && adapter.name[0])
        Write(name, adapter.name);
    else
        Write(name, "Unknown");
}

void QRTGetGraphicCardVendorAndDeviceID(unsigned* vendor, unsigned* device)
{
    if (!vendor || !device)
        return;
    // Both numbers come from the same source. With an NVIDIA driver and an Intel first adapter the
    // answer is 0x10de and device 0, not a mixture of two cards.
    const GraphicCardInfo& card = GetGraphicCardInfo();
    *vendor = static_cast<unsigned>(card.vendor);
    *device = card.deviceID;
    QRTDisplayAdapter adapter;
    if (card.vendor == UnknownVendor && QRTGetDisplayAdapter(adapter)) {
        *vendor = adapter.vendor;
        *device = adapter.device;
    }
}

void QRTGetGraphicCardVendorID(EVendorID& vendor)
{
    unsigned number, device;
    QRTGetGraphicCardVendorAndDeviceID(&number, &device);
    // Vendors outside the enumeration end as UnknownVendor, though
    // QRTGetGraphicCardVendorAndDeviceID hands out their number.
    vendor = UnknownVendor;
    for (const EVendorID known : {AMDVendor, NVIDIAVendor, IntelVendor})
        if (number == static_cast<unsigned>(known))
            vendor = known;
}

void QRTGetGraphicCardDriver(unsigned char* version)
{
    if (!version)
        return;
    QRTDisplayAdapter adapter;
    Write(version, QRTGetDisplayAdapter(adapter) && adapter.driverVersion[0] ? adapter.driverVersion : "0.0.0.0");
}

void QRTGetGraphicCardDriver(unsigned short version[4])
{
    unsigned char text[LongestText + 1];
    QRTGetGraphicCardDriver(text);
    // Scanning stops at the first part that is no number and leaves the rest at 0, so "31.0.15"
    // gives 31, 0, 15, 0.
    int numbers[4] = {};
    std::sscanf(reinterpret_cast<const char*>(text), "%d.%d.%d.%d", &numbers[0], &numbers[1], &numbers[2], &numbers[3]);
    std::transform(numbers, numbers + 4, version, [](int number) { return static_cast<unsigned short>(number); });
}

void QRTGetGraphicCardDriverPackage(unsigned char* release)
{
    if (!release)
        return;
    QRTDisplayAdapter adapter;
    Write(release, QRTGetDisplayAdapter(adapter) && adapter.release[0] ? adapter.release : "Unknown");
}

unsigned QRTGetVideoMemorySize()
{
    constexpr unsigned Guess = 32 << 20;
    QRTDisplayAdapter adapter;
    if (!QRTGetDisplayAdapter(adapter) || adapter.memoryBytes == 0)
        return Guess;
    // Larger cards are reported as the highest value an unsigned holds; a plain cast of exactly 4
    // GiB would give 0.
    constexpr std::uint64_t Most = std::numeric_limits<unsigned>::max();
    return static_cast<unsigned>(std::min(adapter.memoryBytes, Most));
}
