#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <type_traits>
#include <utility>
#include <vector>

namespace QRTInternal {

/// Memory for what lives until the frame was played. What is made in it never moves and needs no destructor; the blocks
/// serve the next frame again.
class FrameArena
{
public:
    void* Allocate(std::size_t size)
    {
        size = (size + Alignment - 1) / Alignment * Alignment;
        while (_block < _blocks.size() && _used + size > _blocks[_block].size) {
            ++_block;
            _used = 0;
        }
        if (_block == _blocks.size())
            AddBlock(size);
        void* const place = _blocks[_block].memory.get() + _used;
        _used += size;
        return place;
    }
    template <class T, class... Arguments>
    T* Make(Arguments&&... arguments)
    {
        return new (Allocate(sizeof(T))) T(std::forward<Arguments>(arguments)...);
    }
    /// Gives back the end of what was allocated last.
    void GiveBack(std::size_t size) { _used -= size / Alignment * Alignment; }
    /// Gives back all that was made from this place on. What stands in an earlier block stays.
    void GiveBackFrom(const void* place)
    {
        if (_block >= _blocks.size())
            return;
        const std::size_t offset =
            reinterpret_cast<std::uintptr_t>(place) - reinterpret_cast<std::uintptr_t>(_blocks[_block].memory.get());
        if (offset < _used)
            _used = offset;
    }
    void Reset() { _block = _used = 0; }
    std::size_t GetCapacity() const
    {
        std::size_t sum = 0;
        for (const Block& block : _blocks)
            sum += block.size;
        return sum;
    }

private:
    static constexpr std::size_t Alignment = alignof(std::max_align_t), UsualBlock = 64 * 1024;

    struct Block
    {
        std::unique_ptr<std::byte[]> memory;
        std::size_t size;
    };

    void AddBlock(std::size_t least)
    {
        const std::size_t size = std::max(least, UsualBlock << std::min<std::size_t>(_blocks.size(), 8));
        _blocks.push_back({std::make_unique_for_overwrite<std::byte[]>(size), size});
        _used = 0;
    }

    std::vector<Block> _blocks;
    std::size_t _block = 0, _used = 0;
};

} // namespace QRTInternal
