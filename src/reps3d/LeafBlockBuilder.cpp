#include "reps3d/LeafBlockBuilder.h"

#include "looks/QRTDisplayListEntry.h"
#include "reps3d/LeafBlockMeasure.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafContents.h"
#include "system/QRTRef.h"

#include <algorithm>
#include <atomic>
#include <utility>

using namespace QRTInternal;

QRTLeafBlock* QRTLeafPacker::Builder::Build(std::span<QRTRep* const> children)
{
    static std::atomic<std::uint64_t> lastBlock = 0;
    auto held = QRTRef<QRTLeafBlock>::Take(new QRTLeafBlock); // memory may end before it is whole
    QRTLeafBlock* const block = held.Get();
    std::uint32_t place = 0;
    for (QRTRep* rep : children) {
        const Child child(*rep, _form, _kinds->layers);
        const bool isPacked = AddLeaves(*block, place, child);
        if (isPacked ? child.state == Child::Marked : !child.DrawsNothing())
            block->others.push_back(Editor::GetOther(place, child));
        ++place;
    }
    block->number = _kinds->number = ++lastBlock;
    block->kinds = std::move(_kinds);
    block->thicknesses |= block->kinds->thicknesses;
    block->areAlike = std::ranges::all_of(block->kinds->sharedContents, [&](const LeafContents::Content& c) {
        return c->streams == block->kinds->streams;
    });
    block->matrices.shrink_to_fit();
    Editor::PlaceOthers(*block);
    FindStreams(*block);
    Measure(*block);
    return held.Detach();
}

/// False: some of them need a visit.
bool QRTLeafPacker::Builder::AddLeaves(QRTLeafBlock& block, std::uint32_t place, const Child& child)
{
    std::uint32_t contents[Child::Leaves::Most];
    for (std::size_t i = 0; i < child.leaves.GetSize(); ++i)
        if ((contents[i] = GetContent(*child.leaves[i].rep, child.leaves[i].material)) == NoContent)
            return false;
    if (child.leaves.GetSize() == 0)
        return false;
    const QRTLeafBlock::Look look = child.GetLook();
    for (std::size_t i = 0; i < child.leaves.GetSize(); ++i) {
        _kinds->contents.push_back(contents[i]);
        _kinds->places.push_back(place);
        const std::uint32_t leaf = block.count++;
        block.matrices.emplace_back();
        block.spheres.Resize(block.count);
        if (!block.looks.empty())
            block.looks.emplace_back();
        if (!block.materials.empty())
            block.materials.push_back(nullptr);
        block.SetLook(leaf, look);
        block.SetMaterial(leaf, child.leaves[i].material);
        Editor::Place(block, leaf, child, *child.leaves[i].rep);
    }
    return true;
}

std::uint32_t QRTLeafPacker::Builder::GetContent(const QRTRep& rep, const QRTGraphicMaterial* material)
{
    const LeafContents::Content content = LeafContents::Get(rep, _form, material);
    if (!content)
        return NoContent;
    const auto [known, isNew] =
        _contents.emplace(content.get(), static_cast<std::uint32_t>(_kinds->sharedContents.size()));
    if (!isNew)
        return known->second;
    _kinds->streams |= content->streams;
    for (const QRTLeafPiece& piece : content->GetPieces(QRTInDepth))
        _kinds->thicknesses |= std::uint64_t{1} << piece.look.GetThickness();
    _kinds->hasMarkers |= std::ranges::count(content->pieces, QRTDrawMarker3D, &QRTLeafPiece::opcode) > 0;
    _kinds->hasLevels |= content->levels != nullptr;
    _kinds->mostPieces = std::max(_kinds->mostPieces, static_cast<std::uint32_t>(content->pieces.size()));
    _kinds->sharedContents.push_back(content);
    return known->second;
}
