#include "renders/QRTDisplayList.h"
#include "reps3d/QRTLeafBlock.h"

#include <bit>
#include <iterator>

// Leaves by the block: what a visit of each would record, written straight into the streams.

void QRTDisplayList::EndBlocks()
{
    for (const QRTLeafBlock* block : _blocks)
        block->Release();
    _blocks.clear();
}

/// Makes room for all that follows.
void QRTDisplayList::BeginLeaves(const QRTLeafBlock& block, std::size_t count)
{
    if (_blocks.empty() || _blocks.back() != &block) {
        block.AddRef();
        _blocks.push_back(&block);
    }
    _inheritedByLeaves = block.sharedLooks.empty() ? 0 : GetOpenInheritance();
    constexpr std::size_t EntriesOfMatrix = 2, EntriesOfPiece = 3, EntriesOfLook = 24, Material = 1;
    const std::size_t ofLeaf =
        EntriesOfMatrix + EntriesOfPiece * block.mostPieces + (block.sharedLooks.empty() ? 0 : EntriesOfLook);
    _roomOfLeaves = ofLeaf * count + Material;
    for (Streams left = block.streams; left; left &= left - 1)
        _streams[std::countr_zero(left)].entries.Reserve(_roomOfLeaves);
}

void QRTDisplayList::AddLeaf(const QRTLeafBlock& block, std::uint32_t leaf)
{
    const QRTLeafBlock::Content& content = block.sharedContents[block.contents[leaf]];
    const QRT4x4Matrix& matrix = block.matrices[leaf];
    const bool isPlaced = block.areAllPlaced || !matrix.IsIdentity();
    const QRTLeafBlock::Look* const look =
        block.looks[leaf] == QRTLeafBlock::NoLook ? nullptr : &block.sharedLooks[block.looks[leaf]];
    const int inheritance = look ? look->inheritance & ~_inheritedByLeaves : 0; // the outermost rep decides
    std::uint32_t piece = 0;
    for (const QRTLeafBlock::Content::Run& run : content.runs) {
        Stream& s = _streams[run.stream];
        Entries& entries = s.entries;
        if (s.stateSerial != _serial) {
            UpdateBrackets(s, Only(run.stream));
            entries.Reserve(_roomOfLeaves);
        }
        s.geometry = _dialogState;
        const auto inherit = [&](int kind) {
            entries.AddWithin(look->attributes.GetColorWord(), QRTColorWord);
            entries.AddWithin(look->attributes.GetLookWord(), QRTInheritedLookWord);
            entries.AddWithin(static_cast<std::uint32_t>(kind), QRTInheritance);
            s.isAttributeWritten = false;
        };
        if (inheritance)
            for (const int kind : QRTInheritanceOrder)
                if (inheritance & kind)
                    inherit(kind);
        if (isPlaced)
            entries.AddWithin(AsValue(&matrix), QRTPushMatrix4);
        if (!s.isMaterialWritten || s.writtenMaterial) { // they have none
            entries.AddWithin(0, QRTMaterial);
            s.isMaterialWritten = true;
            s.material = s.writtenMaterial = nullptr;
        }
        for (; piece < run.end; ++piece) {
            const QRTLeafPiece& p = content.pieces[piece];
            if (!s.isAttributeWritten || !(p.look == s.writtenAttribute)) {
                entries.AddWithin(p.look.GetColorWord(), QRTColorWord);
                entries.AddWithin(p.look.GetLookWord(), QRTLookWord);
                s.writtenAttribute = p.look;
                s.isAttributeWritten = true;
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
}

void QRTDisplayList::AddLeaves(const QRTLeafBlock& block, std::span<const std::uint32_t> chosen)
{
    if (chosen.empty())
        return;
    BeginLeaves(block, chosen.size());
    for (const std::uint32_t leaf : chosen)
        AddLeaf(block, leaf);
}

void QRTDisplayList::AddAllLeaves(const QRTLeafBlock& block)
{
    BeginLeaves(block, block.GetCount());
    for (std::uint32_t leaf = 0; leaf < block.GetCount(); ++leaf)
        AddLeaf(block, leaf);
}
