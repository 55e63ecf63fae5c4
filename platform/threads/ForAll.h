#pragma once

#include "threads/Helpers.h"

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <exception>

namespace QRTInternal {

/// work(i) for all i below the count, on all processors. What one of them throws ends the others, and comes to the caller.
template <class Work>
void ForAll(std::size_t count, Work work)
{
    std::atomic<std::size_t> next = 0;
    std::atomic_flag hasFailed;
    std::exception_ptr failure;
    const auto run = [&] {
        try {
            for (std::size_t i; (i = next++) < count;)
                work(i);
        } catch (...) {
            next = count;
            if (!hasFailed.test_and_set())
                failure = std::current_exception();
        }
    };
    WorkTogether(count > 1 ? std::min(CountProcessors(), count) - 1 : 0, run);
    if (failure)
        std::rethrow_exception(failure);
}

constexpr std::size_t LengthOfStretch = 8192;

/// work(begin, end) for stretches of the numbers below the count.
template <class Work>
void ForAllStretches(std::size_t count, Work work)
{
    ForAll((count + LengthOfStretch - 1) / LengthOfStretch,
           [&](std::size_t i) { work(i * LengthOfStretch, std::min(count, (i + 1) * LengthOfStretch)); });
}

} // namespace QRTInternal
