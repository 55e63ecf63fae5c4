#include "basics/BulkHeap.h"

#include "system/Lasting.h"
#include "threads/QRTMemoryPools.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <mutex>
#include <new>
#include <sys/mman.h>

namespace QRTInternal {

namespace {

constexpr std::size_t ChunkSize = 2 << 20; // a large page

/// Objects of the general heap begin at multiples of 16, and those in chunks between these: so Delete knows them.
constexpr std::size_t Unit = 16, Between = 8;

struct Chunk
{
    static constexpr std::uint32_t Filling = 1 << 30; // counts for who puts objects in

    std::atomic<std::uint32_t> users = Filling;

    static Chunk& Of(void* object)
    {
        return *reinterpret_cast<Chunk*>(reinterpret_cast<std::uintptr_t>(object) & ~(ChunkSize - 1));
    }
    void Leave(std::uint32_t count);
};

/// Chunks that were free lately, since the first touch of new pages may take longer than all that is written there. The system
/// takes these pages where it has no others.
class FreeChunks
{
public:
    void* Take()
    {
        {
            const std::lock_guard guard(_lock);
            if (_count > 0)
                return _chunks[--_count];
        }
        void* const chunk = std::aligned_alloc(ChunkSize, ChunkSize);
        if (chunk)
            madvise(chunk, ChunkSize, MADV_HUGEPAGE);
        return chunk;
    }
    void Add(void* chunk)
    {
        madvise(chunk, ChunkSize, MADV_FREE);
        const std::lock_guard guard(_lock);
        if (_count < _chunks.size())
            _chunks[_count++] = chunk;
        else
            std::free(chunk);
    }

private:
    std::mutex _lock;
    std::array<void*, 128> _chunks;
    std::size_t _count = 0;
};
Lasting<FreeChunks> freeChunks;

void Chunk::Leave(std::uint32_t count)
{
    if ((users -= count) == 0)
        (*freeChunks).Add(this);
}

/// Of this thread.
struct Filled
{
    static constexpr std::uint32_t Few = 1000; // a chunk isn't worth it

    int uses = 0;
    std::uint32_t objects = 0; // since the first use
    Chunk* chunk = nullptr;
    std::uint32_t inChunk = 0;
    std::size_t size = 0; // of the chunk, so far

    void LeaveChunk()
    {
        if (chunk)
            chunk->Leave(Chunk::Filling - inChunk);
        chunk = nullptr;
    }
    void* Add(std::size_t bytes)
    {
        bytes = (bytes + Unit - 1) / Unit * Unit;
        if (!chunk || size + bytes > ChunkSize) {
            LeaveChunk();
            void* const room = (*freeChunks).Take();
            if (!room)
                return nullptr;
            chunk = new (room) Chunk;
            inChunk = 0;
            size = Between;
        }
        ++inChunk;
        return reinterpret_cast<std::byte*>(chunk) + (size += bytes) - bytes;
    }
};
constinit thread_local Filled filled;

} // namespace

BulkHeap::Use::Use()
{
    ++filled.uses;
}

BulkHeap::Use::~Use()
{
    if (--filled.uses > 0)
        return;
    filled.LeaveChunk();
    filled.objects = 0;
}

void* BulkHeap::New(std::size_t size)
{
    const bool isOne = filled.uses == 0 || ++filled.objects < Filled::Few;
    return NeedBlock(isOne ? QRTSpecializedNew(size) : filled.Add(size));
}

void BulkHeap::Delete(void* object) noexcept
{
    if (reinterpret_cast<std::uintptr_t>(object) % Unit == Between)
        Chunk::Of(object).Leave(1);
    else
        QRTSpecializedDelete(object);
}

} // namespace QRTInternal
