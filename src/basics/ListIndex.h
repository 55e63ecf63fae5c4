#pragma once

#include <cstdint>
#include <vector>

namespace QRTInternal {

/// Which slots of a long list are gaps, and how many of them lie below a slot: a bit for each slot, and a tree of sums
/// over their words (a Fenwick tree), so that no question walks.
class ListGaps
{
public:
    explicit ListGaps(int slots);

    int Count() const { return _count; }
    bool Has(int slot) const { return _bits[slot / 64] >> slot % 64 & 1; }
    void Open(int slot);
    void Close(int slot);
    int CountBelow(int slot) const;
    int FindElement(int number) const; ///< the slot that has this many slots without a gap below it

private:
    void Change(int slot, int difference);

    std::vector<std::uint64_t> _bits;
    std::vector<std::int32_t> _sums; // [n]: the gaps in the words from n without its lowest bit up to n - 1
    int _count = 0;
};

/// Finds the slots of a long list's elements by their pointers. Pointers that occur several times are linked in a ring in
/// the order of their slots; the table knows the last.
class ListIndex
{
public:
    using Slots = void* const*;

    ListIndex(Slots slots, int first, int end, int slotCount);

    int Find(Slots slots, const void* element) const; ///< its last slot; -1: absent
    void Add(Slots slots, int slot);
    void Remove(Slots slots, int slot);
    /// The elements have moved: `moved` says for each old slot which one it is now.
    void Renumber(const std::vector<std::int32_t>& moved, int slotCount);

    ListGaps gaps;
    int positionsAsked = 0; // since there are gaps

private:
    struct Neighbours
    {
        std::int32_t earlier, later;
    };
    static constexpr std::int32_t Free = -1;

    std::size_t HomeOf(const void* element) const;
    std::size_t CellOf(Slots slots, const void* element) const;
    void EraseCell(Slots slots, std::size_t cell);
    void GrowTable(Slots slots);
    void AddToRing(int slot, std::int32_t& last);

    std::vector<std::int32_t> _table; // slots, each in its pointer's cell or in the next free one; a power of two
    std::size_t _used = 0;
    int _slotCount;
    std::vector<Neighbours> _rings; // by slot; empty until a pointer occurs twice
};

} // namespace QRTInternal
