#include "renders/QRTDisplayList.h"
#include "reps3d/QRTLeafBlock.h"

#include <algorithm>
#include <iterator>

// Leaves by the block. One entry stands for them; written out, a stream holds what a visit of each leaf would record.

void QRTDisplayList::EndBlocks()
{
    constexpr std::size_t Ahead = 8; // blocks lie scattered in memory
    for (std::size_t i = 0; i < _leaves.size(); ++i) {
        if (i + Ahead < _leaves.size())
            __builtin_prefetch(_leaves[i + Ahead].block);
        _leaves[i].block->Release();
    }
    _leaves.clear();
}

// --- Recording ---------------------------------------------------------------------------------------------------------

void QRTDisplayList::AddLeaves(const QRTLeafBlock& block, QRTChosenLeaves chosen)
{
    if (chosen.count == 0)
        return;
    constexpr std::uint32_t None = ~0u;
    std::uint32_t number = None;
    const int inherited = block.lendsLooks ? GetOpenInheritance() : 0;
    for (const QRTLeafBlock::Last& ofAll : std::span(block.lasts, block.lastCount)) {
        QRTLeafBlock::Last found;
        const QRTLeafBlock::Last* const last = block.FindLast(ofAll.stream, chosen, found);
        if (!last)
            continue;
        if (number == None)
            number = Keep(block, chosen, inherited);
        Stream& s = _streams[last->stream];
        if (s.stateSerial != _serial)
            UpdateBrackets(s, Only(static_cast<int>(last->stream)));
        if (!s.entries.size || s.entries.types[s.entries.size - 1] != QRTLeaves || !ExtendRun(s.entries, number))
            s.entries.Add(std::uint64_t{1} << LeafCountShift | number, QRTLeaves);
        s.geometry = _dialogState;
        s.hasLeaves = true;
        s.material = nullptr;
        s.written.Set(s.material);
        s.written.Set(last->look); // with which the stream goes on
        if (last->lent & ~inherited)
            s.written.isAttributeKnown = false;
    }
}

/// Leaves that follow the last ones share their entry.
bool QRTDisplayList::ExtendRun(Entries& entries, std::uint32_t number)
{
    std::uint64_t& run = entries.values[entries.size - 1];
    if (static_cast<std::uint32_t>(run) + (run >> LeafCountShift) != number)
        return false;
    run += std::uint64_t{1} << LeafCountShift;
    return true;
}

/// Until Reset, with the block.
std::uint32_t QRTDisplayList::Keep(const QRTLeafBlock& block, QRTChosenLeaves chosen, int inherited)
{
    block.AddRef();
    if (chosen.numbers) {
        auto* const copy = static_cast<std::uint32_t*>(_arena.Allocate(chosen.count * sizeof(std::uint32_t)));
        std::copy_n(chosen.numbers, chosen.count, copy);
        chosen.numbers = copy;
    }
    _leaves.push_back({&block, block.number, block.version, static_cast<std::uint16_t>(inherited),
                       chosen.count == block.count, chosen});
    return static_cast<std::uint32_t>(_leaves.size() - 1);
}

// --- Reading -----------------------------------------------------------------------------------------------------------

void QRTDisplayList::Written::Follow(std::uint64_t value, std::uint32_t opcode)
{
    switch (opcode) {
    case QRTColorWord:
        attribute = QRTGraphicAttributeSet(attribute.GetLookWord(), static_cast<std::uint32_t>(value));
        isAttributeKnown = false; // until the look word follows
        break;
    case QRTLookWord:
        Set(QRTGraphicAttributeSet(static_cast<std::uint32_t>(value), attribute.GetColorWord()));
        break;
    case QRTInheritance:
        isAttributeKnown = false;
        break;
    case QRTMaterial:
        Set(reinterpret_cast<QRTGraphicMaterial*>(static_cast<std::uintptr_t>(value)));
        break;
    case QRTClippingPlanes:
    case QRTClippingSections:
    case QRTSubClippingSections:
        isAttributeKnown = isMaterialKnown = false;
        break;
    default:
        break;
    }
}

const QRTDisplayList::Entries& QRTDisplayList::WriteOut(const Stream& s) const
{
    if (s.isWrittenOut)
        return s.full;
    s.isWrittenOut = true;
    s.full.size = 0;
    const int stream = static_cast<int>(&s - _streams);
    Written written;
    for (std::size_t i = 0; i < s.entries.size; ++i) {
        const std::uint64_t value = s.entries.values[i];
        const std::uint32_t opcode = s.entries.types[i];
        if (opcode != QRTLeaves) {
            s.full.Add(value, opcode);
            written.Follow(value, opcode);
            continue;
        }
        for (const QRTLeafRun& leaves : GetRecorded(s.entries, _leaves.data()).GetLeaves(static_cast<int>(i)))
            WriteLeaves(s.full, written, leaves, stream);
    }
    return s.full;
}

QRTDisplayList::WrittenLeaves::WrittenLeaves(const QRTLeafRun& leaves, int stream)
{
    Written nothing;
    WriteLeaves(_entries, nothing, leaves, stream);
}

void QRTDisplayList::WriteLeaves(Entries& entries, Written& written, const QRTLeafRun& leaves, int stream)
{
    const QRTLeafBlock::Kinds& kinds = *leaves.block->kinds;
    constexpr std::size_t EntriesOfMatrix = 2, EntriesOfPiece = 3, EntriesOfLook = 24, Material = 1;
    const std::size_t ofLeaf =
        EntriesOfMatrix + EntriesOfPiece * kinds.mostPieces + (kinds.sharedLooks.empty() ? 0 : EntriesOfLook);
    entries.Reserve(ofLeaf * leaves.chosen.count + Material);
    for (std::uint32_t i = 0; i < leaves.chosen.count; ++i)
        if (const std::uint32_t leaf = leaves.chosen[i]; !leaves.block->IsAbsent(leaf))
            WriteLeaf(entries, written, leaves, leaf, stream);
}

void QRTDisplayList::WriteLeaf(Entries& entries, Written& written, const QRTLeafRun& leaves, std::uint32_t leaf,
                               int stream)
{
    const QRTLeafBlock& block = *leaves.block;
    const std::span<const QRTLeafPiece> pieces = block.GetContent(leaf).GetPieces(static_cast<std::uint32_t>(stream));
    if (pieces.empty())
        return;

    // Of the looks that several reps lend, those of the outermost one count.
    const QRTLeafBlock::Look* const look = block.GetLook(leaf);
    const int inheritance = look ? look->inheritance & ~leaves.inherited : 0;
    const auto inherit = [&](int kind) {
        entries.AddWithin(look->attributes.GetColorWord(), QRTColorWord);
        entries.AddWithin(look->attributes.GetLookWord(), QRTInheritedLookWord);
        entries.AddWithin(static_cast<std::uint32_t>(kind), QRTInheritance);
        written.isAttributeKnown = false;
    };
    if (inheritance)
        for (const int kind : QRTInheritanceOrder)
            if (inheritance & kind)
                inherit(kind);

    const QRT4x4Matrix& matrix = block.matrices[leaf];
    const bool isPlaced = block.areAllPlaced || !matrix.IsIdentity();
    if (isPlaced)
        entries.AddWithin(AsValue(&matrix), QRTPushMatrix4);
    constexpr QRTGraphicMaterial* NoMaterial = nullptr;
    if (!written.Has(NoMaterial)) {
        entries.AddWithin(0, QRTMaterial);
        written.Set(NoMaterial);
    }
    for (const QRTLeafPiece& p : pieces) {
        if (!written.Has(p.look)) {
            entries.AddWithin(p.look.GetColorWord(), QRTColorWord);
            entries.AddWithin(p.look.GetLookWord(), QRTLookWord);
            written.Set(p.look);
        }
        entries.AddWithin(AsValue(p.primitive), p.opcode);
    }
    if (isPlaced)
        entries.AddWithin(0, QRTPopMatrix);
    if (inheritance)
        for (auto kind = std::rbegin(QRTInheritanceOrder); kind != std::rend(QRTInheritanceOrder); ++kind)
            if (inheritance & *kind)
                inherit(2 * *kind);
}
