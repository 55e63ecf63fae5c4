#pragma once

#include <atomic>
#include <cstdint>

// How every counted object counts its references.

inline std::uint32_t QRTAddReference(std::atomic<std::uint32_t>& references) ///< the new count
{
    return references.fetch_add(1, std::memory_order_relaxed) + 1;
}

/// Stands for the count of an object that ends: who holds it for a moment meanwhile does not end it again.
inline constexpr std::uint32_t QRTEndingReferences = 1u << 31;

/// Adds a reference to an object that only others hold, maybe on other threads. False: its last reference has gone, and whoever
/// had it has done with the object.
inline bool QRTAddReferenceToLiving(std::atomic<std::uint32_t>& references)
{
    std::uint32_t count = references.load(std::memory_order_acquire);
    while (count != 0 && count < QRTEndingReferences)
        if (references.compare_exchange_weak(count, count + 1, std::memory_order_acquire))
            return true;
    return false;
}

/// Takes a reference back, unless it is the last one. False: it is, and the object's own Release must take it back.
inline bool QRTDropReferenceUnlessLast(std::atomic<std::uint32_t>& references)
{
    std::uint32_t count = references.load(std::memory_order_relaxed);
    while (count > 1)
        if (references.compare_exchange_weak(count, count - 1, std::memory_order_acq_rel))
            return true;
    return false;
}

/// Takes a reference back and answers the new count. At 0 the object is deleted.
template <class Object>
std::uint32_t QRTDropReference(std::atomic<std::uint32_t>& references, Object* object)
{
    const std::uint32_t left = references.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (left == 0) {
        references = QRTEndingReferences;
        delete object;
    }
    return left;
}
