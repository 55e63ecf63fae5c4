#include "renders/QRTDisplayList.h"
#include "reps3d/QRTLeafBlock.h"

#include <algorithm>
#include <bit>
#include <iterator>

// Leaves by the block. One entry stands for them; written out, a stream holds what a visit of each leaf would record.

void QRTDisplayList::EndBlocks()
{
    for (const QRTLeafBlock* block : _blocks)
        block->Release();
    _blocks.clear();
}

// --- Recording ---------------------------------------------------------------------------------------------------------

void QRTDisplayList::AddAllLeaves(const QRTLeafBlock& block)
{
    AddLeaves(block, nullptr, block.GetCount());
}

void QRTDisplayList::AddLeaves(const QRTLeafBlock& block, std::span<const std::uint32_t> chosen)
{
    if (chosen.empty())
        return;
    auto* const copy = static_cast<std::uint32_t*>(_arena.Allocate(chosen.size_bytes()));
    std::copy(chosen.begin(), chosen.end(), copy);
    AddLeaves(block, copy, static_cast<std::uint32_t>(chosen.size()));
}

void QRTDisplayList::AddLeaves(const QRTLeafBlock& block, const std::uint32_t* chosen, std::uint32_t count)
{
    if (_blocks.empty() || _blocks.back() != &block) {
        block.AddRef();
        _blocks.push_back(&block);
    }
    const int inherited = block.sharedLooks.empty() ? 0 : GetOpenInheritance();
    const std::uint64_t value = AsValue(_arena.Make<Leaves>(Leaves{&block, chosen, count, inherited}));
    for (Streams left = block.streams; left; left &= left - 1) {
        const int stream = std::countr_zero(left);
        std::uint32_t last;
        const QRTLeafPiece* const piece =
            block.FindLastPiece(stream, chosen ? std::span(chosen, count) : std::span<const std::uint32_t>(), last);
        if (!piece)
            continue;
        Stream& s = _streams[stream];
        if (s.stateSerial != _serial)
            UpdateBrackets(s, Only(stream));
        s.entries.Add(value, QRTLeaves);
        s.geometry = _dialogState;
        s.hasLeaves = true;
        s.material = nullptr;
        s.written.Set(s.material);
        s.written.Set(piece->look); // with which the stream goes on
        const std::uint32_t look = block.looks[last];
        if (look != QRTLeafBlock::NoLook && block.sharedLooks[look].inheritance & ~inherited)
            s.written.isAttributeKnown = false;
    }
}

// --- Reading -----------------------------------------------------------------------------------------------------------

const QRTLeafBlock& QRTDisplayList::GetLeaves(std::uint64_t value, std::span<const std::uint32_t>& chosen)
{
    const auto& leaves = *reinterpret_cast<const Leaves*>(static_cast<std::uintptr_t>(value));
    chosen = leaves.chosen ? std::span(leaves.chosen, leaves.count) : std::span<const std::uint32_t>();
    return *leaves.block;
}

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
        WriteLeaves(s.full, written, value, stream);
    }
    return s.full;
}

QRTDisplayList::WrittenLeaves::WrittenLeaves(std::uint64_t value, int stream)
{
    Written nothing;
    WriteLeaves(_entries, nothing, value, stream);
}

void QRTDisplayList::WriteLeaves(Entries& entries, Written& written, std::uint64_t value, int stream)
{
    const auto& leaves = *reinterpret_cast<const Leaves*>(static_cast<std::uintptr_t>(value));
    constexpr std::size_t EntriesOfMatrix = 2, EntriesOfPiece = 3, EntriesOfLook = 24, Material = 1;
    const std::size_t ofLeaf = EntriesOfMatrix + EntriesOfPiece * leaves.block->mostPieces +
                               (leaves.block->sharedLooks.empty() ? 0 : EntriesOfLook);
    entries.Reserve(ofLeaf * leaves.count + Material);
    for (std::uint32_t leaf = 0; leaf < leaves.count; ++leaf)
        WriteLeaf(entries, written, leaves, leaves.chosen ? leaves.chosen[leaf] : leaf, stream);
}

void QRTDisplayList::WriteLeaf(Entries& entries, Written& written, const Leaves& leaves, std::uint32_t leaf, int stream)
{
    const QRTLeafBlock& block = *leaves.block;
    const QRTLeafBlock::Content& content = block.sharedContents[block.contents[leaf]];
    std::uint32_t piece = 0, end = 0;
    for (const QRTLeafBlock::Content::Run& run : content.runs) {
        piece = end;
        end = run.end;
        if (run.stream == static_cast<std::uint32_t>(stream))
            break;
        piece = end;
    }
    if (piece == end)
        return;

    // Of the looks that several reps lend, those of the outermost one count.
    const QRTLeafBlock::Look* const look =
        block.looks[leaf] == QRTLeafBlock::NoLook ? nullptr : &block.sharedLooks[block.looks[leaf]];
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
    for (; piece < end; ++piece) {
        const QRTLeafPiece& p = content.pieces[piece];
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
