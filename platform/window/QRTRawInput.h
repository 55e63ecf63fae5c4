#pragma once

#include "window/QRTMessage.h"

// Devices that the window system doesn't turn into messages, such as a 3D mouse. They come from a table that a host or a
// test sets; while there is none, nothing is found and nothing fails.

struct QRTRawDevice
{
    static constexpr std::uint16_t MultiAxisPage = 1, MultiAxisUsage = 8;

    std::uint64_t handle;
    std::uint32_t vendor, product;
    std::uint16_t usagePage, usage;
};

struct QRTRawReport
{
    std::uint64_t device;
    std::uint32_t time; ///< when it arrived, the clock of GetTimeInMilliseconds
    std::uint32_t size; ///< of bytes in use; the first one is the report's number
    std::uint8_t bytes[64];
};

struct QRTRawInputSource
{
    int (*list)(QRTRawDevice* out, int capacity); ///< the number of devices; writes as many as fit
    /// Input messages for each report, with wParam 1 for those that another application in front is to have.
    bool (*start)(std::uint16_t usagePage, std::uint16_t usage, HWND target);
    void (*stop)(HWND target);
    bool (*read)(std::int64_t lParam, QRTRawReport& out); ///< the report of an Input message
};
void QRTSetRawInputSource(const QRTRawInputSource* source); ///< must outlive its use; null: none
const QRTRawInputSource& QRTGetRawInputSource();

/// The real one, which the first graphic window on a display sets. It asks the free daemon for 3D mice, and the kernel while no
/// daemon runs. Reports are those of the devices: number 1 has six signed 16-bit values, lowest byte first (x right, y
/// towards the user, z down, and the turns about them), number 3 the buttons, a bit each. Who moves a device is told again
/// and again, every 8 milliseconds.
const QRTRawInputSource* QRTGetSystemRawInput();
void QRTOfferSystemRawInput(); ///< sets it where the host has set no source yet, nor null
