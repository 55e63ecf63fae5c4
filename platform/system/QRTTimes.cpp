/*
 * Keeps the start moments of running timers in one map under a mutex, so timers can be started,
 * read and released from several threads. QRTResetTimes hands out the identifier that the other
 * two need; reading doesn't stop a timer, and its entry stays until QRTReleaseTimes.
 */
#include "system/QRTTimes.h"
#include "system/QRTResult.h"

#include <cstdint>
#include <ctime>
#include <map>
#include <mutex>

namespace {

struct Moment
{
    std::uint64_t cpu, elapsed;
};

std::uint64_t ReadClock(clockid_t clock)
{
    timespec time{};
    clock_gettime(clock, &time);
    // Whole milliseconds, cut off: 2 s and 345,678,900 ns give 2000 + 345 = 2345.
    return static_cast<std::uint64_t>(time.tv_sec) * 1000 + static_cast<std::uint64_t>(time.tv_nsec) / 1'000'000;
}

Moment GetMoment()
{
    return {ReadClock(CLOCK_PROCESS_CPUTIME_ID), ReadClock(CLOCK_MONOTONIC)};
}

struct Timers
{
    std::mutex mutex;
    std::map<unsigned, Moment> starts;
    unsigned last = 0;
};

Timers& GetTimers()
{
    // Never deleted, so timers still work while static objects are destroyed at exit.
    static Timers& timers = *new Timers;
    return timers;
}

} // namespace

int QRTResetTimes(unsigned& identifier, const char*)
{
    constexpr unsigned None = 0xFFFFFFFF; // what callers keep while they have no timer
    Timers& timers = GetTimers();
    const std::lock_guard lock(timers.mutex);
    // The counter starts at 1 and wraps around in the end, so identifiers of timers still running
    // must be skipped.
    do
        ++timers.last;
    while (timers.last == None || timers.starts.contains(timers.last));
    identifier = timers.last;
    timers.starts[identifier] = GetMoment();
    return S_OK;
}

int QRTGetTimes(unsigned identifier, unsigned& cpu, unsigned& elapsed)
{
    cpu = elapsed = 0;
    Timers& timers = GetTimers();
    const std::lock_guard lock(timers.mutex);
    const auto start = timers.starts.find(identifier);
    if (start == timers.starts.end())
        return E_FAIL;
    const Moment now = GetMoment();
    // The difference is taken in 64 bits and then cut to 32, so it starts again from 0 after 2^32
    // ms, about 49.7 days.
    cpu = static_cast<unsigned>(now.cpu - start->second.cpu);
    elapsed = static_cast<unsigned>(now.elapsed - start->second.elapsed);
    return S_OK;
}

int QRTReleaseTimes(unsigned identifier)
{
    Timers& timers = GetTimers();
    const std::lock_guard lock(timers.mutex);
    return timers.starts.erase(identifier) ? S_OK : E_FAIL;
}

int QRTMakeStartPoint(const void*, const char*, int)
{
    return 0;
}

int QRTMakeStopPoint(const void*, const char*, int)
{
    return 0;
}
