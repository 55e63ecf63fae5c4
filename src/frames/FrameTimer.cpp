/*
 * Runs a thread that sleeps until a deadline has passed and then raises the caller's flag. Start,
 * Stop and the destructor go through Set, which changes the deadline under the mutex and wakes the
 * thread to look again.
 */
#include "frames/FrameTimer.h"

using namespace QRTInternal;

FrameTimer::FrameTimer(std::atomic<int>& isLate) : QRTThreads("QRTSupport"), _isLate(isLate)
{
    Run();
}

FrameTimer::~FrameTimer()
{
    Set(std::nullopt, true);
    Join();
}

void FrameTimer::Set(std::optional<Clock::time_point> deadline, bool isOver)
{
    const std::lock_guard lock(_mutex);
    _deadline = deadline;
    _isOver = isOver;
    _changed.notify_all();
}

void FrameTimer::Start(std::chrono::milliseconds limit)
{
    Set(limit.count() > 0 ? std::optional(Clock::now() + limit) : std::nullopt, false);
}

void FrameTimer::Stop()
{
    Set(std::nullopt, false);
}

int FrameTimer::Begin(void*)
{
    std::unique_lock lock(_mutex);
    while (!_isOver) {
        if (!_deadline) {
            _changed.wait(lock);
        } else if (Clock::now() < *_deadline) {
            const Clock::time_point deadline = *_deadline; // it may change meanwhile
            _changed.wait_until(lock, deadline);
        } else {
            _isLate = 1;
            // With no deadline left the loop waits again, so each Start raises the flag at most
            // once.
            _deadline.reset();
        }
    }
    return 0;
}
