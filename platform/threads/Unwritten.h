#pragma once

#include "system/LargeArrays.h"

#include <cstddef>
#include <cstdlib>
#include <memory>
#include <span>
#include <type_traits>

namespace QRTInternal {

/// Plain values that threads write first, so that none of them is made twice, and nobody waits for the memory.
template <class Value>
class Unwritten
{
public:
    Unwritten() = default;
    explicit Unwritten(std::size_t count) : _memory(ArrayAllocator<Value>().allocate(count)), _count(count) {}

    std::size_t size() const { return _count; }
    Value* begin() const { return _memory.get(); }
    Value* end() const { return begin() + _count; }
    Value& operator[](std::size_t i) const { return begin()[i]; }
    operator std::span<const Value>() const { return {begin(), _count}; }

private:
    static_assert(std::is_trivially_destructible_v<Value> && std::is_trivially_copyable_v<Value>);
    struct Free
    {
        void operator()(Value* memory) const { std::free(memory); }
    };
    std::unique_ptr<Value, Free> _memory;
    std::size_t _count = 0;
};

} // namespace QRTInternal
