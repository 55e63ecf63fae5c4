#pragma once

#include <cstddef>
#include <cstdlib>
#include <new>
#include <vector>

namespace QRTInternal {

/// As malloc gives it, but large arrays stand in large pages: the first touch of many small ones may take longer than all that is
/// worked out there.
void* AllocateArray(std::size_t bytes);

template <class Value>
struct ArrayAllocator
{
    using value_type = Value;

    ArrayAllocator() = default;
    template <class Other>
    ArrayAllocator(const ArrayAllocator<Other>&)
    {}
    Value* allocate(std::size_t count)
    {
        if (void* const memory = AllocateArray(count * sizeof(Value)))
            return static_cast<Value*>(memory);
        throw std::bad_alloc();
    }
    void deallocate(Value* memory, std::size_t) { std::free(memory); }
    bool operator==(const ArrayAllocator&) const = default;
};

/// A vector of values of which a body may need millions.
template <class Value>
using LargeVector = std::vector<Value, ArrayAllocator<Value>>;

} // namespace QRTInternal
