#pragma once

#include <cstddef>
#include <cstdint>

// The general heap stands behind all pools: blocks are aligned to 16 bytes and may be freed on another thread. They are
// their own kind: only QRTSpecializedDelete takes them, and it takes no others.
// A class's operator new that hands on the result is declared noexcept, so that the compiler tests for null.

void* QRTSysCreatePool(std::uint32_t flags, std::size_t size, const char* name); ///< a handle, never null
void* QRTSpecializedNew(std::size_t size, void* pool = nullptr, void* = nullptr, int = 0,
                        std::uint32_t flags = 0) noexcept; ///< null: no memory
void QRTSpecializedDelete(void* block, void* pool = nullptr, std::uint32_t flags = 0) noexcept;
