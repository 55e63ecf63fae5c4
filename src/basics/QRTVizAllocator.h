#pragma once

#include <cstddef>

/// The two memory pools of the library: one for arrays that stay, one for those that soon go again.
class QRTVizAllocator
{
public:
    static void* GetPermanentPool() { return _permanentPool; }
    static void* GetVolatilePool() { return _volatilePool; }

    static void* VolatileAllocate(std::size_t size); ///< null: no memory
    static void VolatileDeallocate(void* block);     ///< null is ignored

    static void MakePools(); ///< once, when the library is loaded

    static void *_permanentPool, *_volatilePool;
};
