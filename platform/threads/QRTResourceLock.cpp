/*
 * Keeps readers, waiting writers and the active writer in one atomic word, on which threads sleep.
 * Each thread also lists the locks it reads, with a depth, so a nested read leaves that word alone
 * and passes a waiting writer. Unlock tells the two kinds of lock apart by the writer's number.
 */
#include "threads/QRTResourceLock.h"

#include "threads/QRTThreads.h"

namespace {

/// A lock that the calling thread reads.
struct Reading
{
    const QRTResourceLock* lock;
    std::uint32_t depth;
    Reading* next;
};
constinit thread_local Reading* readings = nullptr; // without a destructor: threads lock until their very end

// Gives the link that leads to the entry, or the null link at the end, so Unlock can take the
// entry out through it.
Reading** Find(const QRTResourceLock* lock)
{
    Reading** reading = &readings;
    while (*reading && (*reading)->lock != lock)
        reading = &(*reading)->next;
    return reading;
}

} // namespace

void QRTResourceLock::LockRead()
{
    if (_writer.load(std::memory_order_relaxed) == QRTGetThreadId()) {
        ++_depth;
        return;
    }
    if (Reading* const reading = *Find(this)) {
        ++reading->depth;
        return;
    }
    readings = new Reading{this, 1, readings};
    std::uint32_t state = _state.load();
    for (;;) {
        // A waiting writer alone makes the state 65536 or more, so new readers hold back. A failed
        // exchange has already loaded the new state for the next round.
        if (state >= WaitingWriter) {
            _state.wait(state);
            state = _state.load();
        } else if (_state.compare_exchange_weak(state, state + Reader))
            return;
    }
}

void QRTResourceLock::LockWrite()
{
    const std::uint32_t self = QRTGetThreadId();
    if (_writer.load(std::memory_order_relaxed) != self) {
        // Announced before waiting, which stops new readers. With two readers inside the state is
        // 65538; when both have left, 65536 is exchanged for Writing alone.
        std::uint32_t state = _state += WaitingWriter;
        for (;;) {
            if (state & (Readers | Writing)) {
                _state.wait(state);
                state = _state.load();
            } else if (_state.compare_exchange_weak(state, state - WaitingWriter + Writing))
                break;
        }
        _writer.store(self, std::memory_order_relaxed);
    }
    ++_depth;
}

void QRTResourceLock::Unlock()
{
    if (_writer.load(std::memory_order_relaxed) == QRTGetThreadId()) {
        if (--_depth > 0)
            return;
        _writer.store(0, std::memory_order_relaxed);
        _state -= Writing;
    } else {
        Reading** const link = Find(this);
        Reading* const reading = *link;
        if (--reading->depth > 0)
            return;
        *link = reading->next;
        delete reading;
        if ((_state -= Reader) & Readers)
            return; // others still read
    }
    _state.notify_all();
}
