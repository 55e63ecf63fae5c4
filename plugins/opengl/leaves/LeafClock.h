#pragma once

#include <cstdint>

namespace QRTInternal {

/// Tells what is old: passes, and within them rounds, each of which draws one list.
struct LeafClock
{
    std::uint32_t pass = 0;
    std::uint64_t round = 1, firstRound = 1; ///< of this pass
};

} // namespace QRTInternal
