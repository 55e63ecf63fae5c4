#pragma once

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <thread>
#include <vector>

namespace QRTInternal {

/// work(i) for all i below the count, on all processors.
template <class Work>
void ForAll(std::size_t count, Work work)
{
    std::atomic<std::size_t> next = 0;
    const auto run = [&] {
        for (std::size_t i; (i = next++) < count;)
            work(i);
    };
    const std::size_t helpers = std::min<std::size_t>(std::thread::hardware_concurrency(), count);
    std::vector<std::jthread> threads;
    for (std::size_t i = 1; i < helpers; ++i)
        threads.emplace_back(run);
    run();
}

} // namespace QRTInternal
