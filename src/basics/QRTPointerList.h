#pragma once

#include <cstdint>

namespace QRTInternal {
class ListIndex;
}

/// What `list` does, whatever its elements are. A list takes one pointer, which is null until something is added:
///
///     block:  | count, first, cursor, size, gaps | free … | elements … | free … | index |
///
/// Short blocks are searched from their end and have no index. A long list makes one with its first search: from then on
/// elements are found without a walk, and one that leaves the middle leaves a gap. Whoever asks for the array closes the gaps.
/// Only a list that grows needs memory: where there is none for an index, it does without.
class QRTPointerList
{
protected:
    QRTPointerList() = default;
    QRTPointerList(const QRTPointerList& other);
    QRTPointerList(QRTPointerList&& other) noexcept : _block(other._block) { other._block = nullptr; }
    QRTPointerList& operator=(const QRTPointerList& other) { return *this = QRTPointerList(other); }
    QRTPointerList& operator=(QRTPointerList&& other) noexcept
    {
        Swap(other);
        return *this;
    }
    ~QRTPointerList() { Free(); }

    void Swap(QRTPointerList& other) noexcept
    {
        Block* const block = other._block;
        other._block = _block;
        _block = block;
    }

    void Prefetch() const { __builtin_prefetch(_block); }
    int Count() const { return _block ? _block->count : 0; }
    void* Element(int position) const
    {
        return HasGaps() ? ElementAmongGaps(position) : _block->Slots()[_block->first + position];
    }
    void* const* Elements() const
    {
        if (!_block)
            return nullptr;
        if (HasGaps())
            CloseGaps();
        return _block->Slots() + _block->first;
    }
    int Locate(const void* element) const;
    int FindSlot(const void* element) const;

    void Append(const void* element);
    void InsertFirst(const void* element);
    void Replace(int position, const void* element);
    int RemoveItem(const void* element);
    void RemovePosition(int position);
    void Free();

    /// Closes the gaps, so that the elements stand side by side, and answers the first one. Needs no memory.
    void** Compact();
    void Truncate(int count) { _block->count = count; } ///< call Compact first

    void GrowFreeSlotsAfter();
    void GrowFreeSlotsBefore();

    int Cursor() const { return _block ? _block->cursor : 0; }
    void SetCursor(int position)
    {
        if (_block)
            _block->cursor = position;
    }

private:
    struct Block
    {
        std::int32_t count = 0;
        std::int32_t first = 0; // the first element's slot
        std::int32_t cursor = 0;
        std::uint8_t size = 0; // the block has 2^size - 1 slots, and fills with this head all that the heap gives
        // Some slots between the elements are free. Const operations close them, so other threads may be looking.
        bool gaps = false;

        void** Slots() { return reinterpret_cast<void**>(this + 1); }
        int SlotCount() const { return (1 << size) - 1; }
    };

    static Block* NewBlock(int slots);
    static bool IsLong(const Block& block);
    static QRTInternal::ListIndex* IndexOf(Block& block);
    static void SetIndex(Block& block, QRTInternal::ListIndex* index);
    static int End(Block& block);
    static void ForgetIndex(Block& block);
    static void Move(Block& from, Block& to, int first);

    bool HasGaps() const { return __atomic_load_n(&_block->gaps, __ATOMIC_ACQUIRE); }
    void CloseGaps() const;
    void CloseGapsNow() const;
    void* ElementAmongGaps(int position) const;
    QRTInternal::ListIndex* NeedIndex() const;
    int PositionOf(int slot) const;
    void Enter(int slot, const void* element);
    void Leave(int slot, int position);
    void ShrinkIfWide();
    void MoveToNewBlock(int before, int after, bool growBefore);

    Block* _block = nullptr;
};
