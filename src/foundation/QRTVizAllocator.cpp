/*
 * Makes a permanent and a volatile memory pool, and hands out blocks from the volatile one. Both
 * pool pointers are null until MakePools has run.
 */
#include "foundation/QRTVizAllocator.h"
#include "threads/QRTMemoryPools.h"

namespace {

// What the system's allocator is told about the pools and the blocks in them.
constexpr std::uint32_t permanentPoolFlags = 0x400048, volatilePoolFlags = 0x400040, blockFlags = 0x400008;

} // namespace

void *QRTVizAllocator::_permanentPool = nullptr, *QRTVizAllocator::_volatilePool = nullptr;

void QRTVizAllocator::MakePools()
{
    _permanentPool = QRTSysCreatePool(permanentPoolFlags, 0, "QRTVizAllocatorPermanent");
    _volatilePool = QRTSysCreatePool(volatilePoolFlags, 0, "QRTVizAllocatorVolatile");
}

void* QRTVizAllocator::VolatileAllocate(std::size_t size)
{
    return QRTSpecializedNew(size, _volatilePool, nullptr, 0, blockFlags);
}

void QRTVizAllocator::VolatileDeallocate(void* block)
{
    // Pool and flags match those in VolatileAllocate, so only blocks from there belong here.
    QRTSpecializedDelete(block, _volatilePool, blockFlags);
}
