/*
 * Makes a large RGB picture from slow colour ramps, different in each channel, plus pseudo-random
 * grain that is the same in each run.
 */
#pragma once

#include "images/QRTPixelImage.h"

#include <cstdint>

constexpr int Width = 12500, Height = 8000; // 100 megapixels

/// Soft shapes with some grain, as a photograph has them.
inline QRTRef<QRTPixelImage> MakePhotograph()
{
    auto picture = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    unsigned char* pixel = picture->GetPixelsToModify();
    std::uint32_t grain = 1;
    for (int y = 0; y < Height; ++y)
        for (int x = 0; x < Width; ++x)
            for (int channel = 0; channel < 3; ++channel) {
                // The top four bits add at most 15 to a ramp of at most 239, so the byte can't
                // overflow.
                grain = grain * 1664525 + 1013904223;
                *pixel++ = static_cast<unsigned char>((x * (channel + 1) + y * 2) / 120 % 240 + (grain >> 28));
            }
    return picture;
}
