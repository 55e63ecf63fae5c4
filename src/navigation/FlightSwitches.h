#pragma once

#include <cstdint>

namespace QRTInternal {

/// What all flights of the process have in common: the settings when the last one began, and the time of its last step.
struct FlightSwitches
{
    static bool collides;
    static float sensitivity;
    static std::uint64_t lastStep; ///< milliseconds; 0: the next one is the first
};

} // namespace QRTInternal
