#pragma once

#include "threads/ForAll.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstddef>
#include <memory>
#include <span>
#include <type_traits>

namespace HiddenLines {

using QRTInternal::ForAll;

/// Plain values that threads write first, so that none of them is made twice, and nobody waits for the memory.
template <class Value>
class Unwritten
{
public:
    Unwritten() = default;
    explicit Unwritten(std::size_t count)
        : _memory(std::make_unique_for_overwrite<std::byte[]>(count * sizeof(Value))), _count(count)
    {}

    std::size_t size() const { return _count; }
    Value* begin() const { return reinterpret_cast<Value*>(_memory.get()); }
    Value* end() const { return begin() + _count; }
    Value& operator[](std::size_t i) const { return begin()[i]; }
    operator std::span<const Value>() const { return {begin(), _count}; }

private:
    static_assert(std::is_trivially_destructible_v<Value> && std::is_trivially_copyable_v<Value>);
    std::unique_ptr<std::byte[]> _memory;
    std::size_t _count = 0;
};

/// When nobody waits for the lines any more. It may come nearer while threads look at it.
using Deadline = std::atomic<std::chrono::steady_clock::time_point>;

inline bool IsOver(const Deadline& deadline)
{
    return std::chrono::steady_clock::now() > deadline.load(std::memory_order_relaxed);
}

/// In a loop, of which this is the number: reading a clock takes time itself.
inline bool IsOver(const Deadline& deadline, std::size_t i)
{
    constexpr std::size_t Often = 64;
    return i % Often == 0 && IsOver(deadline);
}

/// work(begin, end) for stretches of the numbers below the count.
template <class Work>
void ForAllStretches(std::size_t count, Work work)
{
    constexpr std::size_t Stretch = 8192;
    ForAll((count + Stretch - 1) / Stretch,
           [&](std::size_t i) { work(i * Stretch, std::min(count, (i + 1) * Stretch)); });
}

} // namespace HiddenLines
