#pragma once

#include <atomic>
#include <cstdint>

/// Many readers or one writer. The writer may lock again, for reading and for writing; a reader may read again, also
/// while a writer waits, whom all others let pass. A reader cannot become the writer: it unlocks, locks for writing and
/// looks again.
class QRTResourceLock
{
public:
    constexpr QRTResourceLock() = default;
    QRTResourceLock(const QRTResourceLock&) = delete;
    QRTResourceLock& operator=(const QRTResourceLock&) = delete;

    void LockRead();
    void LockWrite();
    void Unlock(); ///< takes back the calling thread's last lock

private:
    // One word: the readers in its low half, then the writers that wait, and who writes on top.
    static constexpr std::uint32_t Reader = 1, WaitingWriter = 1u << 16, Writing = 1u << 31;
    static constexpr std::uint32_t Readers = WaitingWriter - 1;

    std::atomic<std::uint32_t> _state = 0;
    std::atomic<std::uint32_t> _writer = 0; // the thread that writes
    std::uint32_t _depth = 0;               // locks of the writer, touched by it alone
};
