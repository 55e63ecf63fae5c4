#pragma once

#include <atomic>

// This program's own new and delete count, and give no more than they may.

inline constexpr int Plenty = -1;
extern int allocationsLeft;
extern std::atomic<int> allocationCount;
