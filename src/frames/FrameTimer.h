#pragma once

#include "threads/QRTThreads.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <optional>

namespace QRTInternal {

/// Raises a flag while a frame takes longer than it may. Without a thread to be had none ever does.
class FrameTimer : private QRTThreads
{
public:
    explicit FrameTimer(std::atomic<int>& isLate); ///< the flag outlives the timer
    ~FrameTimer() override;

    void Start(std::chrono::milliseconds limit); ///< a frame begins; 0: it may take any time
    void Stop();                                 ///< it can't be late any more

private:
    using Clock = std::chrono::steady_clock;
    int Begin(void*) override;
    void Set(std::optional<Clock::time_point> deadline, bool isOver);

    std::atomic<int>& _isLate;
    std::mutex _mutex;
    std::condition_variable _changed;
    std::optional<Clock::time_point> _deadline; // none: no frame is timed
    bool _isOver = false;
};

} // namespace QRTInternal
