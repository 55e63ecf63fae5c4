#include "system/LargeArrays.h"

#include <sys/mman.h>

namespace QRTInternal {

void* AllocateArray(std::size_t bytes)
{
    constexpr std::size_t LargePage = 2 << 20;
    if (bytes < 2 * LargePage)
        return std::malloc(bytes);
    const std::size_t size = (bytes + LargePage - 1) / LargePage * LargePage;
    void* const memory = std::aligned_alloc(LargePage, size);
    if (memory)
        madvise(memory, size, MADV_HUGEPAGE); // systems without them go on with small ones
    return memory;
}

} // namespace QRTInternal
