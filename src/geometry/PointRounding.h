#pragma once

#include <cmath>
#include <span>

namespace QRTInternal {

/// How far points of a body that are meant to be one may have been rounded apart. Circles that go round by 3.14159 end as far from
/// their start.
inline float GetRoundingOfPoints(std::span<const float> coordinates)
{
    constexpr float Share = 6e-6f; // of the farthest one
    float farthest = 0;
    for (const float coordinate : coordinates)
        if (const float distance = std::abs(coordinate); distance > farthest && distance < HUGE_VALF)
            farthest = distance;
    return Share * farthest;
}

} // namespace QRTInternal
