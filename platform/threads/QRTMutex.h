#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

/// A recursive lock: some callers run callbacks, foreign destructors or a whole drawing under it, and those lock again.
/// New code calls nobody under a lock. Constant-initialised, so it serves static initialisers in any order.
/// Hold it through std::lock_guard.
class QRTMutex
{
public:
    constexpr QRTMutex() = default;
    QRTMutex(const QRTMutex&) = delete;
    QRTMutex& operator=(const QRTMutex&) = delete;

    void Lock();
    void Unlock(); ///< by the thread that locked, as often as it locked

    void lock() { Lock(); }
    void unlock() { Unlock(); }

private:
    std::mutex _mutex;
    std::atomic<std::uint32_t> _owner = 0; // the thread that holds the mutex
    std::uint32_t _depth = 0;              // touched by the owner alone
};
