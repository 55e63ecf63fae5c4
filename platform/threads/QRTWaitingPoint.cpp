#include "threads/QRTWaitingPoint.h"

#include "threads/QRTMutex.h"

#include <chrono>

void QRTWaitingPoint::Broadcast()
{
    // Woken under the lock: a waiter that destroys the point on its return finds nobody inside.
    std::lock_guard lock(_mutex);
    _open = true;
    _opened.notify_all();
}

void QRTWaitingPoint::Reset()
{
    std::lock_guard lock(_mutex);
    _open = false;
}

void QRTWaitingPoint::Wait()
{
    std::unique_lock lock(_mutex);
    _opened.wait(lock, [this] { return _open; });
}

bool QRTWaitingPoint::Wait(std::uint32_t milliseconds)
{
    std::unique_lock lock(_mutex);
    return _opened.wait_for(lock, std::chrono::milliseconds(milliseconds), [this] { return _open; });
}

void QRTWaitingPoint::Wait(QRTMutex& held)
{
    held.Unlock(); // a broadcast from here on finds the point open or this thread waiting
    Wait();
    held.Lock();
}
