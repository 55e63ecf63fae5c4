#include "basics/QRTVizAllocator.h"
#include "threads/QRTMemoryPools.h"

namespace {

// What the system's allocator is told about the pools and the blocks in them.
constexpr std::uint32_t PermanentPoolFlags = 0x400048, VolatilePoolFlags = 0x400040, BlockFlags = 0x400008;

} // namespace

void *QRTVizAllocator::_permanentPool = nullptr, *QRTVizAllocator::_volatilePool = nullptr;

void QRTVizAllocator::MakePools()
{
    _permanentPool = QRTSysCreatePool(PermanentPoolFlags, 0, "QRTVizAllocatorPermanent");
    _volatilePool = QRTSysCreatePool(VolatilePoolFlags, 0, "QRTVizAllocatorVolatile");
}

void* QRTVizAllocator::VolatileAllocate(std::size_t size)
{
    return QRTSpecializedNew(size, _volatilePool, nullptr, 0, BlockFlags);
}

void QRTVizAllocator::VolatileDeallocate(void* block)
{
    QRTSpecializedDelete(block, _volatilePool, BlockFlags);
}
