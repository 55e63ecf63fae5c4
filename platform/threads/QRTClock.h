#pragma once

#include <cstdint>

// The one clock of time stamps, animations, navigation steps and timers.
// 32-bit stamps are its low half; take their differences unsigned.

std::uint64_t QRTGetClock();                ///< milliseconds since 1970 UTC; never runs backwards
void QRTSetClock(std::uint64_t (*clock)()); ///< for tests; null: the real one
void QRTSleep(std::uint32_t milliseconds);  ///< really sleeps, whatever the clock says
