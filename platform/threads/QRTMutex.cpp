/*
 * Makes a plain mutex recursive: its owner's thread number lets nested locks past it, and the
 * outermost Unlock gives it up.
 */
#include "threads/QRTMutex.h"

#include "threads/QRTThreads.h"

void QRTMutex::Lock()
{
    const std::uint32_t self = QRTGetThreadId();
    if (_owner.load(std::memory_order_relaxed) != self) { // only this thread can write its own number
        _mutex.lock();
        _owner.store(self, std::memory_order_relaxed);
    }
    ++_depth;
}

void QRTMutex::Unlock()
{
    if (--_depth > 0)
        return;
    // Cleared while still locked, or it could wipe out the next owner's number.
    _owner.store(0, std::memory_order_relaxed);
    _mutex.unlock();
}
