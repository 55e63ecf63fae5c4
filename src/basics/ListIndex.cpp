/*
 * Keeps the books that let a long pointer list find, count and remove without walking its slots.
 * `ListGaps` combines a bit per slot with sums over words; `ListIndex` hashes pointers into a
 * table of slot numbers and links the slots of equal pointers in rings. The index stores no
 * pointers, so each call gets the slot array, and a slot must hold its element when it is added
 * and still hold it while it is removed.
 */
#include "basics/ListIndex.h"

#include <bit>

namespace QRTInternal {

// 300 slots need 5 words, rounded up to 8, with 9 sums of which the first stays unused.
// `FindElement` halves its steps and relies on the power of two.
ListGaps::ListGaps(int slots) : _bits(std::bit_ceil(std::size_t(slots) / 64 + 1)), _sums(_bits.size() + 1) {}

void ListGaps::Open(int slot)
{
    Change(slot, 1);
}

void ListGaps::Close(int slot)
{
    Change(slot, -1);
}

void ListGaps::Change(int slot, int difference)
{
    // Flips the bit, so `Open` needs a slot that is no gap and `Close` one that is.
    _bits[slot / 64] ^= std::uint64_t(1) << slot % 64;
    _count += difference;
    // For slot 130, in word 2, this changes the sums 3, 4 and 8: those whose range includes the
    // word.
    for (std::size_t i = slot / 64 + 1; i < _sums.size(); i += i & -i)
        _sums[i] += difference;
}

int ListGaps::CountBelow(int slot) const
{
    int count = std::popcount(_bits[slot / 64] & ((std::uint64_t(1) << slot % 64) - 1));
    // For word 3 it adds the sums 3 and 2, which together cover the words 0 to 2.
    for (std::size_t i = slot / 64; i; i &= i - 1)
        count += _sums[i];
    return count;
}

int ListGaps::FindElement(int number) const
{
    std::size_t word = 0;
    for (std::size_t step = _bits.size(); step; step /= 2) {
        if (word + step >= _sums.size())
            continue;
        // With 100 slots, gaps at 3 and 70 and number 68: two words hold 126 elements, too many;
        // the first holds 63, so word 1 is left with number 5. Dropping its five lowest elements
        // leads to slot 69.
        const int elements = static_cast<int>(64 * step) - _sums[word + step];
        if (elements <= number) {
            word += step;
            number -= elements;
        }
    }
    std::uint64_t elements = ~_bits[word];
    for (; number; --number)
        elements &= elements - 1;
    return static_cast<int>(64 * word) + std::countr_zero(elements);
}

// ---- the table

ListIndex::ListIndex(Slots slots, int first, int end, int slotCount)
    : gaps(slotCount), _table(std::bit_ceil(2 * std::size_t(end - first) + 2), Free), _slotCount(slotCount)
{
    for (int slot = first; slot < end; ++slot)
        Add(slots, slot);
}

/// Addresses are multiples of their objects' size: the high bits of the product depend on all of theirs.
std::size_t ListIndex::HomeOf(const void* element) const
{
    const auto address = reinterpret_cast<std::uintptr_t>(element);
    return (address * 0x9e3779b97f4a7c15u >> 32) & (_table.size() - 1);
}

/// The cell that knows this pointer, or the free one where it belongs.
std::size_t ListIndex::CellOf(Slots slots, const void* element) const
{
    std::size_t cell = HomeOf(element);
    // Ends because `Add` keeps at least half of the cells free.
    while (_table[cell] != Free && slots[_table[cell]] != element)
        cell = (cell + 1) & (_table.size() - 1);
    return cell;
}

int ListIndex::Find(Slots slots, const void* element) const
{
    return _table[CellOf(slots, element)];
}

void ListIndex::Add(Slots slots, int slot)
{
    // Must come before the cell is looked up, since growing moves the cells. It may grow even if
    // the pointer turns out to be known.
    if (2 * (_used + 1) > _table.size())
        GrowTable(slots);
    std::int32_t& last = _table[CellOf(slots, slots[slot])];
    if (last != Free) {
        AddToRing(slot, last);
        return;
    }
    last = slot;
    ++_used;
}

void ListIndex::AddToRing(int slot, std::int32_t& last)
{
    if (_rings.empty()) {
        _rings.resize(_slotCount);
        for (int i = 0; i < _slotCount; ++i)
            _rings[i] = {i, i};
    }
    // In a ring of 3, 7 and 12, slot 9 goes between 7 and 12. Slots 1 and 15 both go between 12
    // and 3, but only 15 becomes the last.
    int later = _rings[last].later; // the first one: a new last or first element comes between these two
    if (later < slot && slot < last)
        for (later = last; _rings[later].earlier > slot;)
            later = _rings[later].earlier;
    const int earlier = _rings[later].earlier;
    _rings[slot] = {earlier, later};
    _rings[earlier].later = _rings[later].earlier = slot;
    if (slot > last)
        last = slot;
}

void ListIndex::Remove(Slots slots, int slot)
{
    const std::size_t cell = CellOf(slots, slots[slot]);
    if (_rings.empty() || _rings[slot].earlier == slot) {
        EraseCell(slots, cell);
        return;
    }
    const auto [earlier, later] = _rings[slot];
    _rings[earlier].later = later;
    _rings[later].earlier = earlier;
    // Alone again, which is how a later `Remove` recognises a pointer that occurs once.
    _rings[slot] = {slot, slot};
    if (_table[cell] == slot)
        _table[cell] = earlier;
}

/// Entries behind the freed cell move up, as far as their home allows, so that no search stops before them.
void ListIndex::EraseCell(Slots slots, std::size_t cell)
{
    const std::size_t mask = _table.size() - 1;
    for (std::size_t next = (cell + 1) & mask; _table[next] != Free; next = (next + 1) & mask) {
        const std::size_t home = HomeOf(slots[_table[next]]);
        // With 8 cells and cell 6 freed, an entry in cell 0 whose home is 5 moves up; one whose
        // home is 7 stays, or a search from 7 would miss it.
        if (((next - home) & mask) >= ((next - cell) & mask)) {
            _table[cell] = _table[next];
            cell = next;
        }
    }
    _table[cell] = Free;
    --_used;
}

void ListIndex::GrowTable(Slots slots)
{
    // Allocated before anything changes, so a failure leaves the table whole.
    std::vector<std::int32_t> old(2 * _table.size(), Free);
    old.swap(_table);
    for (const std::int32_t slot : old)
        if (slot != Free)
            _table[CellOf(slots, slots[slot])] = slot;
}

void ListIndex::Renumber(const std::vector<std::int32_t>& moved, int slotCount)
{
    std::vector<Neighbours> rings(_rings.empty() ? 0 : slotCount);
    for (int i = 0; i < static_cast<int>(rings.size()); ++i)
        rings[i] = {i, i};
    for (std::size_t i = 0; i < _rings.size(); ++i)
        if (moved[i] != Free)
            rings[moved[i]] = {moved[_rings[i].earlier], moved[_rings[i].later]};
    // The last step that takes memory. If it or an earlier one fails, the index still describes
    // the old slots.
    gaps = ListGaps(slotCount);
    _rings.swap(rings);
    _slotCount = slotCount;
    positionsAsked = 0;
    // Cells stay where they are, as a home depends on the pointer and not on its slot.
    for (std::int32_t& slot : _table)
        if (slot != Free)
            slot = moved[slot];
}

} // namespace QRTInternal
