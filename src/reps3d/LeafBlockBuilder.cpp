/*
 * Packs the leaves below a run of children into one new block, and lists the children that must be
 * visited between those leaves. Build reads each child through Child and lets AddLeaves append its
 * leaves. A child that can't be packed, or is marked, goes to others under its place. Contents are
 * gathered in _kinds, which is given away at the end, so a Builder makes one block only.
 */
#include "reps3d/LeafBlockBuilder.h"

#include "basics/GrowHeapAtOnce.h"
#include "reps3d/LeafBlockMeasure.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafContents.h"
#include "system/QRTRef.h"

#include <algorithm>
#include <numeric>
#include <utility>

using namespace QRTInternal;

QRTLeafBlock* QRTLeafPacker::Builder::Build(std::span<QRTRep* const> children, std::uint32_t mostOfChild)
{
    GrowHeapAtOnce();
    auto held = QRTRef<QRTLeafBlock>::Take(new QRTLeafBlock); // memory may end before it is whole
    QRTLeafBlock* const block = held.Get();
    std::uint32_t place = 0;
    _kinds->mostOfChild = mostOfChild;
    for (QRTRep* rep : children) {
        const Child child(*rep, _form, _kinds->layers, _room, mostOfChild);
        if (block->count == 0 && !child.leaves.empty())
            Reserve(*block, children.size() - place);
        const bool isPacked = AddLeaves(*block, place, child);
        // A marked child is packed and listed: its leaves hold their numbers but are absent, and
        // the visit draws it. One that isn't packed is listed unless there is nothing to draw.
        if (isPacked ? child.state == Child::Marked : !child.DrawsNothing())
            block->others.push_back(Editor::GetOther(place, child));
        ++place;
    }
    block->matrices = _matrices.Finish();
    _kinds->contents.shrink_to_fit();
    _kinds->places.shrink_to_fit();
    FindEnds();
    // FindEnds must come before this, as _kinds is moved away here. The spheres must be placed
    // too, since SetKinds asks which leaves are absent.
    SetKinds(*block, std::move(_kinds));
    Editor::PlaceOthers(*block);
    Measure(*block);
    return held.Detach();
}

void QRTLeafPacker::Builder::FindEnds()
{
    const std::vector<std::uint32_t>& places = _kinds->places;
    // Without ends, leaf i belongs to child i. Places ascend, so this holds if none comes twice
    // and the last is the count less one.
    if (places.empty() || (places.back() + 1 == places.size() && std::ranges::adjacent_find(places) == places.end()))
        return;
    _kinds->ends.resize(places.back() + 1);
    for (const std::uint32_t place : places)
        ++_kinds->ends[place];
    // Places 0, 0, 2 give the counts 2, 0, 1 and then the ends 2, 2, 3: child 1 has no leaves, as
    // its end is that of child 0.
    std::partial_sum(_kinds->ends.begin(), _kinds->ends.end(), _kinds->ends.begin());
}

/// For the case that each child is a leaf.
void QRTLeafPacker::Builder::Reserve(QRTLeafBlock& block, std::size_t count)
{
    _kinds->contents.reserve(count);
    _kinds->places.reserve(count);
    _matrices.Reserve(count);
    block.spheres.Reserve(count);
}

/// False: some of them need a visit.
bool QRTLeafPacker::Builder::AddLeaves(QRTLeafBlock& block, std::uint32_t place, const Child& child)
{
    const std::size_t first = _kinds->contents.size();
    for (const Child::Leaf& placed : child.leaves) {
        // All contents are found before anything else of the block grows, so a leaf without one
        // costs no more than cutting the numbers back.
        const std::uint32_t content = GetContent(placed, child.GetForm(placed));
        if (content == NoContent) {
            _kinds->contents.resize(first);
            return false;
        }
        _kinds->contents.push_back(content);
    }
    for (const Child::Leaf& placed : child.leaves) {
        _kinds->places.push_back(place);
        const std::uint32_t leaf = block.count++;
        _matrices.Add(child.GetMatrix(placed));
        block.spheres.Resize(block.count);
        if (!block.looks.empty())
            block.looks.emplace_back();
        if (!block.materials.empty())
            block.materials.push_back(nullptr);
        block.SetLook(leaf, child.GetLook(placed));
        block.SetMaterial(leaf, placed.material);
        Editor::Place(block, leaf, child, placed);
    }
    const bool isPacked = !child.leaves.empty();
    if (isPacked && child.state != Child::Marked) // else it is visited
        for (QRTLeafPacker* const packer : _room.packers)
            packer->Rest();
    return isPacked;
}

std::uint32_t QRTLeafPacker::Builder::GetContent(const Child::Leaf& leaf, const QRTLeafForm& form)
{
    LeafContents::Content content = LeafContents::Get(*leaf.rep, form, leaf.material);
    if (!content)
        return NoContent;
    // An address can serve as key because sharedContents keeps each numbered content alive: no
    // later one can get the same address.
    std::uint32_t& number = _contents[reinterpret_cast<std::uintptr_t>(content.get())];
    if (number != NumberTable::Absent)
        return number;
    number = static_cast<std::uint32_t>(_kinds->sharedContents.size());
    _kinds->sharedContents.push_back(std::move(content));
    return number;
}
