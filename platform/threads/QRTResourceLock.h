#pragma once

#include <atomic>
#include <cstdint>

/// Many readers or one writer. The writer may lock again, for reading and for writing; a reader may read again, also
/// while a writer waits. A reader cannot become the writer: it unlocks, locks for writing and looks again.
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
    static constexpr int Writing = -1;

    std::atomic<int> _state = 0;            // how many read, or Writing
    std::atomic<std::uint32_t> _writer = 0; // the thread that writes
    std::uint32_t _depth = 0;               // locks of the writer, touched by it alone
};
