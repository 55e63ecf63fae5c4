#pragma once

#include <chrono>
#include <utility>

namespace QRTInternal {

/// Lets what is prepared at first use, and takes long, be prepared little by little. Whoever can wait, such as a cursor that
/// hovers, opens a slice, tries, and comes back when something was left over. Without a slice all is done at once.
class WorkSlice
{
public:
    explicit WorkSlice(std::chrono::milliseconds most)
        : _end(std::chrono::steady_clock::now() + most), _outer(std::exchange(current, this))
    {}
    WorkSlice(const WorkSlice&) = delete;
    WorkSlice& operator=(const WorkSlice&) = delete;
    ~WorkSlice() { current = _outer; }

    bool IsWorkLeft() const { return _isWorkLeft; }

    static bool HasTime() { return !current || std::chrono::steady_clock::now() < current->_end; }

    /// Asked now and then by those who work, after some of it. True: they leave the rest for the next time.
    static bool IsOver()
    {
        if (HasTime())
            return false;
        current->_isWorkLeft = true;
        return true;
    }

private:
    static inline thread_local WorkSlice* current = nullptr;

    const std::chrono::steady_clock::time_point _end;
    WorkSlice* const _outer;
    bool _isWorkLeft = false;
};

} // namespace QRTInternal
