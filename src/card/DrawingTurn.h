#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <thread>

namespace QRTInternal {

/// Drivers that draw on the processor look into the scenes of all contexts whenever they copy pixels, and crash where another
/// thread ends one of these meanwhile. So there a thread draws only while it has the turn. It may take it several times;
/// others get it in the order in which they came, and a window waits for one step of a picture at most.
class DrawingTurn
{
public:
    static DrawingTurn& Get(); ///< of the process

    // As a mutex
    void lock();
    bool try_lock(); ///< without waiting
    void unlock();

private:
    void ForgetOtherThreads(); ///< in a forked child there are none

    std::mutex _mutex;
    std::condition_variable _next;
    std::uint64_t _comers = 0, _served = 0; // equal: nobody has it
    std::thread::id _owner;
    int _depth = 0;
};

} // namespace QRTInternal
