/*
 * A recursive lock that serves threads by numbers: a newcomer draws one from _comers and sleeps
 * until _served reaches it. The final unlock raises _served, which passes the turn on.
 */
#include "card/DrawingTurn.h"

#include <new>

#include <pthread.h>

namespace QRTInternal {

DrawingTurn& DrawingTurn::Get()
{
    static DrawingTurn& turn = *[] {
        pthread_atfork(nullptr, nullptr, [] { Get().ForgetOtherThreads(); });
        return new DrawingTurn; // threads may draw until the very end
    }();
    return turn;
}

void DrawingTurn::lock()
{
    const std::thread::id here = std::this_thread::get_id();
    std::unique_lock lock(_mutex);
    if (_owner != here) {
        const std::uint64_t number = _comers++;
        _next.wait(lock, [&] { return _served == number; });
        _owner = here;
    }
    ++_depth;
}

bool DrawingTurn::try_lock()
{
    const std::thread::id here = std::this_thread::get_id();
    const std::lock_guard lock(_mutex);
    if (_owner != here) {
        // Unequal counts mean that the turn is taken or already promised to a waiting thread.
        if (_comers != _served)
            return false;
        ++_comers;
        _owner = here;
    }
    ++_depth;
    return true;
}

void DrawingTurn::unlock()
{
    {
        const std::lock_guard lock(_mutex);
        if (--_depth > 0)
            return;
        _owner = {};
        ++_served;
    }
    // Each waiter expects a different number, so waking just one could miss the thread whose turn
    // it is.
    _next.notify_all();
}

void DrawingTurn::ForgetOtherThreads()
{
    const bool isMine = _owner == std::this_thread::get_id();
    const int depth = _depth;
    // The old mutex may be held by a thread that the child lacks, so it is overwritten, and the
    // caller's own depth is taken again.
    new (this) DrawingTurn; // a lock that was held stays so for ever
    for (int i = 0; isMine && i < depth; ++i)
        lock();
}

} // namespace QRTInternal
