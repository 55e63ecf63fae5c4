/*
 * Keeps a list of pointers in one block, with free slots before or behind them. Short lists are
 * walked and moved directly. A block of more than 255 slots can carry a `ListIndex`, made when a
 * search or a removal needs it; removals then leave gaps instead of moving elements. Gaps are
 * closed once positions are asked for often, or when the elements must lie side by side. If an
 * index gets no memory, the list drops it and walks.
 */
#include "basics/QRTPointerList.h"

#include "basics/ListIndex.h"
#include "system/RunsOutOfMemory.h"

#include <algorithm>
#include <bit>
#include <mutex>
#include <new>

using QRTInternal::ListGaps, QRTInternal::ListIndex, QRTInternal::RunsOutOfMemory;

namespace {

constexpr int ShortList = 255;       // elements that are searched and moved as fast as an index answers
constexpr int MovesInOneAnswer = 16; // slots whose gaps are closed while one position is found among gaps

/// For const operations that make an index or close gaps: several threads may read one list.
std::mutex& LockOf(const void* block)
{
    // Lists whose blocks fall on the same number share a lock, which costs only waiting as long as
    // nobody holds two at once.
    static constinit std::mutex locks[16];
    return locks[reinterpret_cast<std::uintptr_t>(block) / 64 % 16];
}

} // namespace

// ---- blocks

QRTPointerList::Block* QRTPointerList::NewBlock(int slots)
{
    const int size = std::bit_width(static_cast<unsigned>(slots));
    // Room for 2^n - 1 slots: 100 asked for give 127, and 256 give 511 plus one word for the
    // index. Since 255 is itself such a number, rounding up makes no short block long.
    const std::size_t words = (std::size_t(1) << size) - 1 + (slots > ShortList);
    Block* const block = new (::operator new(sizeof(Block) + words * sizeof(void*))) Block;
    block->size = static_cast<std::uint8_t>(size);
    // The new memory isn't filled, and `IndexOf` would read this word.
    if (IsLong(*block))
        SetIndex(*block, nullptr);
    return block;
}

bool QRTPointerList::IsLong(const Block& block)
{
    return block.SlotCount() > ShortList;
}

ListIndex* QRTPointerList::IndexOf(Block& block)
{
    return IsLong(block) ? static_cast<ListIndex*>(block.Slots()[block.SlotCount()]) : nullptr;
}

void QRTPointerList::SetIndex(Block& block, ListIndex* index)
{
    // Only for long blocks; in a short one this word lies behind the memory.
    block.Slots()[block.SlotCount()] = index;
}

/// The slot behind the last element.
int QRTPointerList::End(Block& block)
{
    const ListIndex* const index = IndexOf(block);
    return block.first + block.count + (index ? index->gaps.Count() : 0);
}

/// With the gaps. Takes no memory.
void QRTPointerList::ForgetIndex(Block& block)
{
    ListIndex* const index = IndexOf(block);
    if (!index)
        return;
    void** const slots = block.Slots();
    // `End` counts the gaps, so it is asked while the index still exists. The target is at or
    // below the source, so nothing is overwritten before it is read.
    for (int slot = block.first, next = block.first, end = End(block); slot < end; ++slot)
        if (!index->gaps.Has(slot))
            slots[next++] = slots[slot];
    SetIndex(block, nullptr);
    delete index;
    // Written last: a thread that reads false with acquire order also sees the elements in their
    // places.
    __atomic_store_n(&block.gaps, false, __ATOMIC_RELEASE);
}

/// Puts the elements side by side from the slot `first` on. The blocks may be the same if that moves them down.
void QRTPointerList::Move(Block& from, Block& to, int first)
{
    void** const source = from.Slots();
    void** const target = to.Slots();
    std::vector<std::int32_t> moved;
    const int begin = from.first, end = End(from);
    ListIndex* const index = IndexOf(from);
    // `moved` gets -1 for gaps: with elements in slots 2, 4 and 5 and `first` 0, slot 2 becomes 0,
    // 4 becomes 1 and 5 becomes 2.
    const bool keepsIndex = index && !RunsOutOfMemory([&] {
                                moved.resize(from.SlotCount(), -1);
                                for (int slot = begin, next = first; slot < end; ++slot)
                                    if (!index->gaps.Has(slot))
                                        moved[slot] = next++;
                                index->Renumber(moved, to.SlotCount());
                            });
    if (keepsIndex) {
        for (int slot = begin; slot < end; ++slot)
            if (moved[slot] >= 0)
                target[moved[slot]] = source[slot];
    } else {
        // Closes the gaps in the source, so that its elements can be copied in one run.
        ForgetIndex(from);
        std::copy_n(source + from.first, from.count, target + first);
    }
    to.first = first;
}

/// All room beyond what is asked for comes on the side that grows.
void QRTPointerList::MoveToNewBlock(int before, int after, bool growBefore)
{
    if (!_block) {
        _block = NewBlock(before + after);
        // No elements yet: all slots are free on the side that grows.
        _block->first = growBefore ? _block->SlotCount() : 0;
        return;
    }
    Block* const block = NewBlock(before + _block->count + after);
    // 255 elements that fill their block, with 255 slots asked for before them, get 511 slots and
    // begin at 256: the extra slot from rounding up also lies before them.
    Move(*_block, *block, growBefore ? block->SlotCount() - _block->count - after : before);
    block->count = _block->count;
    block->cursor = _block->cursor;
    // The index moves to the new block if that is long too. Otherwise it stays behind, and `Free`
    // deletes it with the old block.
    if (ListIndex* const index = IndexOf(*_block); index && IsLong(*block)) {
        SetIndex(*block, index);
        SetIndex(*_block, nullptr);
    }
    Free();
    _block = block;
}

void QRTPointerList::GrowFreeSlotsAfter()
{
    // Room grows with the count, so that appending seldom moves the elements: 7 in a full block of
    // 7 ask for 14 slots and get 15. Of the free slots before them, no more than the count are
    // asked for again.
    if (!_block)
        MoveToNewBlock(0, 1, false);
    else if (End(*_block) == _block->SlotCount())
        MoveToNewBlock(std::min(_block->first, _block->count), std::max(_block->count, 1), false);
}

void QRTPointerList::GrowFreeSlotsBefore()
{
    if (!_block)
        MoveToNewBlock(1, 0, true);
    else if (_block->first == 0)
        MoveToNewBlock(std::max(_block->count, 1), std::min(_block->SlotCount() - End(*_block), _block->count), true);
}

void QRTPointerList::Free()
{
    if (!_block)
        return;
    // First, because the pointer to the index lies in the block.
    delete IndexOf(*_block);
    ::operator delete(_block);
    _block = nullptr;
}

QRTPointerList::QRTPointerList(const QRTPointerList& other)
{
    if (other.Count() == 0)
        return;
    void* const* const elements = other.Elements();
    // The copy begins at slot 0 without an index, and makes its own when a search needs one.
    _block = NewBlock(other._block->count);
    _block->count = other._block->count;
    _block->cursor = other._block->cursor;
    std::copy_n(elements, _block->count, _block->Slots());
}

// ---- finding elements

/// Null: the list is short, or there is no memory. Walk it.
ListIndex* QRTPointerList::NeedIndex() const
{
    // The count decides, not the slots: a few elements in a long block are still walked. Without
    // an index there are no gaps, so the range given here holds elements only.
    if (!IndexOf(*_block) && _block->count > ShortList)
        RunsOutOfMemory([this] {
            SetIndex(*_block, new ListIndex(_block->Slots(), _block->first, End(*_block), _block->SlotCount()));
        });
    return IndexOf(*_block);
}

/// The last slot that holds this element; -1: absent.
int QRTPointerList::FindSlot(const void* element) const
{
    if (!_block)
        return -1;
    if (const ListIndex* const index = NeedIndex())
        return index->Find(_block->Slots(), element);
    // From the back, so that it finds the last occurrence, as the index does.
    int slot = _block->first + _block->count - 1;
    while (slot >= _block->first && _block->Slots()[slot] != element)
        --slot;
    return slot < _block->first ? -1 : slot;
}

int QRTPointerList::PositionOf(int slot) const
{
    // With `first` 10 and gaps at 12 and 15, slot 20 is position 8.
    return slot - _block->first - (_block->gaps ? IndexOf(*_block)->gaps.CountBelow(slot) : 0);
}

int QRTPointerList::Locate(const void* element) const
{
    // A short block gets neither index nor gaps, so reading it changes nothing and needs no lock.
    std::unique_lock lock(LockOf(_block), std::defer_lock);
    if (_block && IsLong(*_block))
        lock.lock();
    const int slot = FindSlot(element);
    return slot < 0 ? -1 : PositionOf(slot);
}

void* QRTPointerList::ElementAmongGaps(int position) const
{
    const std::lock_guard lock(LockOf(_block));
    // Asked again under the lock, as another thread may have closed the gaps meanwhile.
    if (_block->gaps) {
        if (position == 0) // none stand at the ends
            return _block->Slots()[_block->first];
        if (position == _block->count - 1)
            return _block->Slots()[End(*_block) - 1];
        ListIndex& index = *IndexOf(*_block);
        // With 511 slots, 30 answers come from the tree and the next one closes the gaps. `first`
        // is added because the slots before it are no gaps, and the tree counts them as elements.
        if (++index.positionsAsked < _block->SlotCount() / MovesInOneAnswer)
            return _block->Slots()[index.gaps.FindElement(_block->first + position)];
        CloseGapsNow();
    }
    return _block->Slots()[_block->first + position];
}

void QRTPointerList::CloseGaps() const
{
    const std::lock_guard lock(LockOf(_block));
    if (_block->gaps)
        CloseGapsNow();
}

void QRTPointerList::CloseGapsNow() const
{
    // Onto itself from the same first slot: elements only move down, and the index is renumbered
    // or, without memory, dropped.
    Move(*_block, *_block, _block->first);
    __atomic_store_n(&_block->gaps, false, __ATOMIC_RELEASE);
}

// ---- changes

void QRTPointerList::Append(const void* element)
{
    GrowFreeSlotsAfter();
    // When the index fails, the count hasn't changed yet, so the element can be entered again.
    // `End` is asked anew, since forgetting the index closes the gaps.
    if (RunsOutOfMemory([&] { Enter(End(*_block), element); })) {
        ForgetIndex(*_block);
        Enter(End(*_block), element);
    }
}

void QRTPointerList::InsertFirst(const void* element)
{
    GrowFreeSlotsBefore();
    if (RunsOutOfMemory([&] { Enter(_block->first - 1, element); })) {
        ForgetIndex(*_block);
        Enter(_block->first - 1, element);
    }
    // Only after the element is entered, so that `ForgetIndex` still sees the old beginning.
    --_block->first;
}

/// Nothing is entered where an index needs memory that isn't there.
void QRTPointerList::Enter(int slot, const void* element)
{
    _block->Slots()[slot] = const_cast<void*>(element);
    if (ListIndex* const index = IndexOf(*_block))
        index->Add(_block->Slots(), slot);
    ++_block->count;
}

void** QRTPointerList::Compact()
{
    if (!_block)
        return nullptr;
    // The caller can write through the result, which an index wouldn't notice.
    ForgetIndex(*_block);
    return _block->Slots() + _block->first;
}

void QRTPointerList::Replace(int position, const void* element)
{
    if (_block->gaps)
        CloseGapsNow();
    const int slot = _block->first + position;
    ListIndex* const index = IndexOf(*_block);
    // Before the slot is overwritten, because the index finds its cell by the pointer there.
    if (index)
        index->Remove(_block->Slots(), slot);
    _block->Slots()[slot] = const_cast<void*>(element);
    // The element is already in place; a failure costs only the index.
    if (index && RunsOutOfMemory([&] { index->Add(_block->Slots(), slot); }))
        ForgetIndex(*_block);
}

int QRTPointerList::RemoveItem(const void* element)
{
    const int slot = FindSlot(element);
    // An absent element is answered by the count, which is no valid position.
    if (slot < 0)
        return Count();
    const int position = PositionOf(slot);
    Leave(slot, position);
    return position;
}

void QRTPointerList::RemovePosition(int position)
{
    const int place = _block->first + position;
    // The tree counts the slots before `first` as elements, so the same sum serves with and
    // without gaps.
    Leave(_block->gaps ? IndexOf(*_block)->gaps.FindElement(place) : place, position);
}

void QRTPointerList::Leave(int slot, int position)
{
    Block& block = *_block;
    const bool isAtEnd = position == 0 || position == block.count - 1; // no other one moves
    // At either end no index is made, since it would save no moves; one that exists must still be
    // kept up to date.
    ListIndex* const index = isAtEnd ? IndexOf(block) : NeedIndex();
    void** const slots = block.Slots();
    // The cursor stays with its element: at 5, it becomes 4 when position 2 goes.
    if (position < block.cursor)
        --block.cursor;
    if (!index) {
        // In a long block the beginning just moves on. Otherwise those behind move down, before
        // the count changes, since `End` depends on it.
        if (position == 0 && IsLong(block))
            ++block.first;
        else
            std::copy(slots + slot + 1, slots + End(block), slots + slot);
        --block.count;
        ShrinkIfWide();
        return;
    }
    index->Remove(slots, slot);
    --block.count;
    ListGaps& gaps = index->gaps;
    // One element fewer and one gap more: `End` stays the same until the loops below trim it.
    gaps.Open(slot);
    // No gap may stand at either end; `End` and `ElementAmongGaps` rely on that. If slot 10 goes
    // and 11 is a gap already, both are closed and the list begins at 12.
    for (; gaps.Count() && gaps.Has(block.first); ++block.first)
        gaps.Close(block.first);
    while (gaps.Count() && gaps.Has(End(block) - 1))
        gaps.Close(End(block) - 1);
    block.gaps = gaps.Count() > 0;
    // Last, as it may free the block that `block` refers to.
    ShrinkIfWide();
}

void QRTPointerList::ShrinkIfWide()
{
    // With 511 slots this happens below 63 elements: 62 ask for 125 slots and get 127. Without
    // memory the list stays in its wide block.
    if (IsLong(*_block) && _block->count < _block->SlotCount() / 8)
        RunsOutOfMemory([this] { MoveToNewBlock(0, _block->count + 1, false); });
}
