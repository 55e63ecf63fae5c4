#pragma once

#include <cstddef>

namespace QRTInternal {

/// Memory for small objects that are made by the thousand and mostly end together, such as the hits of a rectangle. They lie side
/// by side in large chunks, and a chunk is free once the last object in it has ended.
class BulkHeap
{
public:
    /// While one lives, objects that its thread makes by New go there, from the thousandth on.
    class Use
    {
    public:
        Use();
        Use(const Use&) = delete;
        Use& operator=(const Use&) = delete;
        ~Use();
    };

    // For operators of classes whose objects need no more than 8 bytes of alignment
    static void* New(std::size_t size);
    static void Delete(void* object) noexcept; ///< on any thread
};

} // namespace QRTInternal
