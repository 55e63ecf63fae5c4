#pragma once

#include <cstddef>
#include <cstdint>
#include <new>

// The general heap stands behind all pools: blocks are aligned to 16 bytes and may be freed on another thread. They are
// their own kind: only QRTSpecializedDelete takes them, and it takes no others.

void* QRTSysCreatePool(std::uint32_t flags, std::size_t size, const char* name); ///< a handle, never null
void* QRTSpecializedNew(std::size_t size, void* pool = nullptr, void* = nullptr, int = 0,
                        std::uint32_t flags = 0) noexcept; ///< null: no memory
void QRTSpecializedDelete(void* block, void* pool = nullptr, std::uint32_t flags = 0) noexcept;

namespace QRTInternal {

/// For a class's operator new, which throws where memory ends, as any other does.
inline void* NeedBlock(void* block)
{
    if (!block)
        throw std::bad_alloc();
    return block;
}

} // namespace QRTInternal
