#include "basics/QRTVizArrayPool.h"

#include "basics/QRTVizAllocator.h"
#include "threads/QRTMemoryPools.h"

#include <cstdint>
#include <cstdlib>
#include <new>

namespace {

constexpr std::size_t LargestPooled = 1000, LargestVolatile = 300; // bytes
constexpr std::uint32_t PermanentFlags = 0x400008, VolatileFlags = 0x400048;

} // namespace

void* QRTVizArrayPool::AllocateArray(std::size_t size)
{
    if (size == 0)
        return nullptr;
    return size <= LargestPooled ? QRTSpecializedNew(size, QRTVizAllocator::_permanentPool, nullptr, 0, PermanentFlags)
                                 : ::operator new(size, std::nothrow);
}

void QRTVizArrayPool::FreeArray(std::size_t size, void* array)
{
    if (size == 0)
        return;
    if (size <= LargestPooled)
        QRTSpecializedDelete(array, QRTVizAllocator::_permanentPool, PermanentFlags);
    else
        ::operator delete(array);
}

void* QRTVizArrayPool::AllocateVolatileArray(std::size_t size)
{
    return size <= LargestVolatile ? QRTSpecializedNew(size, QRTVizAllocator::_volatilePool, nullptr, 0, VolatileFlags)
                                   : std::malloc(size);
}

void QRTVizArrayPool::FreeVolatileArray(std::size_t size, void* array)
{
    if (size <= LargestVolatile)
        QRTSpecializedDelete(array, QRTVizAllocator::_volatilePool, VolatileFlags);
    else
        std::free(array);
}

void* QRTVizPooled::operator new(std::size_t size)
{
    if (void* const object = QRTVizArrayPool::AllocateArray(size))
        return object;
    throw std::bad_alloc();
}

void QRTVizPooled::operator delete(void* object, std::size_t size)
{
    QRTVizArrayPool::FreeArray(size, object);
}
