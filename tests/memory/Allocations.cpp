/*
 * Replaces the global new and delete, and one allocation function of the library, with versions
 * that meet in a single place, where blocks are counted and can be refused. A test sets
 * allocationsLeft to the number of blocks it grants, and a negative number such as Plenty lifts
 * the limit. The noexcept forms answer a refusal with null, the others with std::bad_alloc.
 */
#include "Allocations.h"

#include "threads/QRTMemoryPools.h"

#include <cstdlib>
#include <new>

int allocationsLeft = Plenty;
std::size_t smallestLimited = 0;
std::atomic<int> allocationCount = 0;

namespace {

void* Allocate(std::size_t size)
{
    // Blocks below smallestLimited neither use up the budget nor fail. At 0 each block counts
    // against it.
    if (size >= smallestLimited) {
        if (allocationsLeft == 0)
            return nullptr;
        if (allocationsLeft > 0)
            --allocationsLeft;
    }
    // A refused request has returned by now and isn't counted.
    ++allocationCount;
    // malloc(0) may give null, which would look like a refusal.
    return std::malloc(size > 0 ? size : 1);
}

void* AllocateOrThrow(std::size_t size)
{
    if (void* const memory = Allocate(size))
        return memory;
    throw std::bad_alloc();
}

/// Not inline: the compiler would see new and free side by side and warn.
[[gnu::noinline]] void Free(void* memory)
{
    std::free(memory);
}

} // namespace

/// In place of the library's.
void* QRTSpecializedNew(std::size_t size, void*, void*, int, std::uint32_t) noexcept
{
    return Allocate(size);
}

// clang-format off
void* operator new(std::size_t size) { return AllocateOrThrow(size); }
void* operator new[](std::size_t size) { return AllocateOrThrow(size); }
void* operator new(std::size_t size, const std::nothrow_t&) noexcept { return Allocate(size); }
void* operator new[](std::size_t size, const std::nothrow_t&) noexcept { return Allocate(size); }
void operator delete(void* memory) noexcept { Free(memory); }
void operator delete[](void* memory) noexcept { Free(memory); }
void operator delete(void* memory, std::size_t) noexcept { Free(memory); }
void operator delete[](void* memory, std::size_t) noexcept { Free(memory); }
// clang-format on
