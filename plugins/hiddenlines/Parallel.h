#pragma once

#include "threads/ForAll.h"

#include <algorithm>
#include <chrono>
#include <cstddef>

namespace HiddenLines {

using QRTInternal::ForAll;

/// When nobody waits for the lines any more.
using Deadline = std::chrono::steady_clock::time_point;

inline bool IsOver(Deadline deadline)
{
    return std::chrono::steady_clock::now() > deadline;
}

/// work(begin, end) for stretches of the numbers below the count.
template <class Work>
void ForAllStretches(std::size_t count, Work work)
{
    constexpr std::size_t Stretch = 8192;
    ForAll((count + Stretch - 1) / Stretch,
           [&](std::size_t i) { work(i * Stretch, std::min(count, (i + 1) * Stretch)); });
}

} // namespace HiddenLines
