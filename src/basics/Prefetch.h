#pragma once

#include <cstddef>

namespace QRTInternal {

/// Asks for memory that lies anywhere, so that it is near once it is read. Null, and what is free by now, do no harm.
inline void Prefetch(const void* memory, std::size_t size)
{
    constexpr std::size_t CacheLine = 64;
    for (std::size_t i = 0; i < size; i += CacheLine)
        __builtin_prefetch(static_cast<const char*>(memory) + i);
}

} // namespace QRTInternal
