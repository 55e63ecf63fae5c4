#pragma once

#include <atomic>
#include <cstdint>

// How every counted object counts its references.

inline std::uint32_t QRTAddReference(std::atomic<std::uint32_t>& references) ///< the new count
{
    return references.fetch_add(1, std::memory_order_relaxed) + 1;
}

/// The new count; at 0 the object is deleted.
template <class Object>
std::uint32_t QRTDropReference(std::atomic<std::uint32_t>& references, Object* object)
{
    const std::uint32_t left = references.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (left == 0) {
        references = 1; // who holds the object for a moment while it ends does not end it again
        delete object;
    }
    return left;
}
