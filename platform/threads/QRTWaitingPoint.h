#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

class QRTMutex;

/// A latch: open or closed, closed when new. A signal sent before anybody waits is not lost.
/// Who waits in a loop resets after each wait and then looks at the state it waits for. To wait under a lock: reset,
/// look at the state, Wait(mutex), look again.
/// Destroying one on which a thread still waits hangs: stop and join the threads first.
class QRTWaitingPoint
{
public:
    void Broadcast();                      ///< opens it, wakes all; it stays open
    void Reset();                          ///< closes it
    void Wait();                           ///< returns at once when open; closes nothing
    bool Wait(std::uint32_t milliseconds); ///< false: the time ran out; 0 only looks
    void Wait(QRTMutex& held);             ///< lets go of the mutex while waiting; it is held once

private:
    std::mutex _mutex;
    std::condition_variable _opened;
    bool _open = false;
};
