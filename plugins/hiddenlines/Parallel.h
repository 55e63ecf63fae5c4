#pragma once

#include "threads/ForAll.h"
#include "threads/Unwritten.h"

#include <atomic>
#include <chrono>
#include <cstddef>

namespace HiddenLines {

using QRTInternal::ForAll;
using QRTInternal::ForAllStretches;
using QRTInternal::Unwritten;

/// When nobody waits for the lines any more. It may come nearer while threads look at it.
using Deadline = std::atomic<std::chrono::steady_clock::time_point>;

inline bool IsOver(const Deadline& deadline)
{
    return std::chrono::steady_clock::now() > deadline.load(std::memory_order_relaxed);
}

/// In a loop, of which this is the number: reading a clock takes time itself.
inline bool IsOver(const Deadline& deadline, std::size_t i)
{
    constexpr std::size_t Often = 64;
    return i % Often == 0 && IsOver(deadline);
}

} // namespace HiddenLines
