/*
 * Maps 64-bit keys to 32-bit numbers by open addressing in a table whose size is a power of two. A
 * slot counts as filled only if its round is the current one, so `Clear` just begins another
 * round. `operator[]` enters missing keys and grows the table before it is more than half full, so
 * that searches end at a free slot.
 */
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace QRTInternal {

/// Numbers by their keys. It is emptied at no cost.
class NumberTable
{
public:
    static constexpr std::uint32_t Absent = ~0u;

    std::uint32_t Find(std::uint64_t key) const
    {
        const Slot& slot = _slots[GetPlace(key)];
        return slot.round == _round ? slot.number : Absent;
    }
    // The reference holds until the next call of this operator, which may move the slots.
    std::uint32_t& operator[](std::uint64_t key) ///< Absent at first
    {
        // With 128 keys in 256 slots, the next call makes it 512.
        if (2 * _count >= _slots.size())
            Grow();
        Slot& slot = _slots[GetPlace(key)];
        if (slot.round != _round) {
            slot = {key, Absent, _round};
            ++_count;
        }
        return slot.number;
    }
    void Clear()
    {
        ++_round;
        _count = 0;
    }

private:
    struct Slot
    {
        std::uint64_t key;
        std::uint32_t number, round;
    };

    /// Where the key stands, or would.
    std::size_t GetPlace(std::uint64_t key) const
    {
        const std::size_t last = _slots.size() - 1;
        constexpr std::uint64_t Spread = 0x9e3779b97f4a7c15;
        std::size_t place = (key ^ key >> 32) * Spread >> 32 & last; // all bits of the key count
        while (_slots[place].round == _round && _slots[place].key != key)
            place = (place + 1) & last;
        return place;
    }
    void Grow()
    {
        std::vector<Slot> former(2 * _slots.size());
        former.swap(_slots);
        for (const Slot& slot : former)
            if (slot.round == _round)
                _slots[GetPlace(slot.key)] = slot;
    }

    std::vector<Slot> _slots = std::vector<Slot>(256);
    std::size_t _count = 0;
    // New slots have round 0 and so are empty from the start.
    std::uint32_t _round = 1;
};

} // namespace QRTInternal
