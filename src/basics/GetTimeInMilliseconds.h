/*
 * Hands on the reading of `QRTGetClock` unchanged, as 64 unsigned bits.
 */
#pragma once

#include "threads/QRTClock.h"

inline std::uint64_t GetTimeInMilliseconds() ///< since 1970, UTC
{
    return QRTGetClock();
}
