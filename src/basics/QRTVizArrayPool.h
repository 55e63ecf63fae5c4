#pragma once

#include <cstddef>

/// Small arrays come from the library's memory pools, larger ones from the heap. Whoever gives an array back must tell its size
/// again, since nobody else knows it. Null: there is no memory.
class QRTVizArrayPool
{
public:
    static void* AllocateArray(std::size_t size); ///< null also for 0 bytes
    static void FreeArray(std::size_t size, void* array);
    static void* AllocateVolatileArray(std::size_t size); ///< for arrays that are given back soon
    static void FreeVolatileArray(std::size_t size, void* array);
};

/// Base of small objects of which there are very many: they live in the permanent pool.
class QRTVizPooled
{
public:
    static void* operator new(std::size_t size);
    static void operator delete(void* object, std::size_t size);
};
