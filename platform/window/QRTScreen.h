#pragma once

#include <cstdint>

// What the screen and the machine say of themselves.

/// The size and density of the screen. Without a display the answer is false and all are 0: callers keep 1 unit a millimetre. A
/// density is 0 when the screen doesn't tell.
bool QRTGetScreenMeasures(int& width, int& height, int& dpiX, int& dpiY);
int QRTGetMouseButtonCount(); ///< 0 without a display

struct QRTDisplayAdapter
{
    char name[128];
    std::uint32_t vendor, device;
    char driverVersion[64];
    char release[64];
    std::uint64_t memoryBytes;
};
bool QRTGetDisplayAdapter(QRTDisplayAdapter& out); ///< false is normal: there is no card, or it says nothing
