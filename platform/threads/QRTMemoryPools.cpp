#include "threads/QRTMemoryPools.h"

#include <algorithm>
#include <cstdlib>

void* QRTSysCreatePool(std::uint32_t, std::size_t, const char*)
{
    static char heap; // every pool is the general heap, and its handle is never looked into
    return &heap;
}

void* QRTSpecializedNew(std::size_t size, void*, void*, int, std::uint32_t) noexcept
{
    static_assert(alignof(std::max_align_t) == 16);
    return std::malloc(std::max<std::size_t>(size, 1));
}

void QRTSpecializedDelete(void* block, void*, std::uint32_t) noexcept
{
    std::free(block);
}
