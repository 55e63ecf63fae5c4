#pragma once

#include <atomic>
#include <cstddef>

// This program's own new and delete count, and give no more than they may.

inline constexpr int Plenty = -1;
extern int allocationsLeft;
extern std::size_t smallestLimited; ///< smaller blocks are always given
extern std::atomic<int> allocationCount;
