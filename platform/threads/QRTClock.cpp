#include "threads/QRTClock.h"

#include <atomic>
#include <chrono>
#include <thread>

namespace {

using namespace std::chrono;

std::atomic<std::uint64_t (*)()> testClock = nullptr;

} // namespace

std::uint64_t QRTGetClock()
{
    if (const auto clock = testClock.load())
        return clock();
    // The wall clock once, then steady: setting the system's time makes no difference negative.
    static const auto offset = system_clock::now().time_since_epoch() - steady_clock::now().time_since_epoch();
    return duration_cast<milliseconds>(offset + steady_clock::now().time_since_epoch()).count();
}

void QRTSetClock(std::uint64_t (*clock)())
{
    testClock = clock;
}

void QRTSleep(std::uint32_t time)
{
    std::this_thread::sleep_for(milliseconds(time));
}
