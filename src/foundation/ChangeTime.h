#pragma once

#include <atomic>
#include <cstdint>

namespace QRTInternal {

/// Scenes have a time that goes on when somebody looks at what changed, so that it need not be told of each change.
class ChangeTime
{
public:
    static std::uint32_t GetNow() ///< of a change
    {
        _isUsed.store(true, std::memory_order_relaxed);
        return _now.load(std::memory_order_relaxed);
    }
    static std::uint32_t EndNow() ///< all changes so far have this time or an earlier one, others will have a later one
    {
        if (_isUsed.exchange(false, std::memory_order_relaxed))
            ++_now;
        return _now.load(std::memory_order_relaxed) - 1;
    }

private:
    static inline std::atomic<std::uint32_t> _now = 1;
    static inline std::atomic<bool> _isUsed = false;
};

} // namespace QRTInternal
