#pragma once

#include <cstdint>

/// How far each effect on the picture may be reduced while something moves.
struct QRTVisDynamicRenderingQualityData
{
    std::uint32_t mirror = 0x7C, plane = 0x3, glowOnScene = 0x3E, glowOnBackground = 0x3E, ambientOcclusion = 0xA4;
};
