#pragma once

#include <cstddef>
#include <cstdlib>

namespace QRTInternal {

/// For threads that ask for much memory in small blocks: their heap grows page by page, with a call to the system for each,
/// unless somebody asks for many pages at once.
inline void GrowHeapAtOnce()
{
    constexpr std::size_t Much = 100 << 10; // where more is free it goes back
    void* volatile const room = std::malloc(Much);
    std::free(room);
}

} // namespace QRTInternal
