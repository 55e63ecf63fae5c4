#include "threads/QRTResourceLock.h"

#include "threads/QRTThreads.h"

void QRTResourceLock::LockRead()
{
    if (_writer.load(std::memory_order_relaxed) == QRTGetThreadId()) {
        ++_depth;
        return;
    }
    int state = _state.load();
    for (;;) {
        if (state == Writing) {
            _state.wait(state);
            state = _state.load();
        } else if (_state.compare_exchange_weak(state, state + 1))
            return;
    }
}

void QRTResourceLock::LockWrite()
{
    const std::uint32_t self = QRTGetThreadId();
    if (_writer.load(std::memory_order_relaxed) != self) {
        for (int state = 0; !_state.compare_exchange_weak(state, Writing); state = 0)
            if (state != 0)
                _state.wait(state);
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
        _state.store(0);
    } else if (_state.fetch_sub(1) > 1)
        return; // others still read
    _state.notify_all();
}
