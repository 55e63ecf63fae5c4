#pragma once

#include "basics/list.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace QRTInternal {

/// Asks for memory that lies anywhere, so that it is near once it is read. Null, and what is free by now, do no harm.
inline void Prefetch(const void* memory, std::size_t size)
{
    constexpr std::uintptr_t CacheLine = 64;
    const auto begin = reinterpret_cast<std::uintptr_t>(memory);
    for (std::uintptr_t line = begin & ~(CacheLine - 1); line < begin + size; line += CacheLine)
        __builtin_prefetch(reinterpret_cast<const void*>(line));
}

/// Of what is visited next, each object of this size at least. Long lists aren't looked through for that.
template <class Object>
void PrefetchFirst(const QRTList<Object>& objects, std::size_t size)
{
    constexpr int Most = 64;
    std::for_each_n(objects.begin(), std::min(objects.Size(), Most),
                    [=](const Object* object) { Prefetch(object, size); });
}

} // namespace QRTInternal
