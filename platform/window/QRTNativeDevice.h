#pragma once

#include <cstdint>

/// Where a rendering context draws; owned by its window.
struct QRTNativeDevice
{
    void* display = nullptr;  ///< X display for drawing, null without one
    std::uint64_t window = 0; ///< X window; 0: the window exists only in the process
};

using HDC = QRTNativeDevice*; ///< what signatures of the library call a device context
