/*
 * Lists the leaves of a block that are still to be shown when some layers are hidden. The
 * constructor goes through the block child by child, and Add descends each child's tree while it
 * counts leaves in step with the block's numbering. IsFor compares block number, edit count and
 * layers, to tell whether the list still holds.
 */
#include "reps3d/ShownLeaves.h"

#include "reps3d/QRTLeafBlock.h"

namespace QRTInternal {

bool IsOnOneOf(const QRTLayerSet& layers, const QRTRep& rep)
{
    // As an unsigned number -1 becomes the largest there is, and fails the test of the size.
    const auto layer = static_cast<std::size_t>(rep.GetLayerNumber()); // -1: none
    return layer < layers.size() && layers[layer];
}

ShownLeaves::ShownLeaves(const QRTLeafBlock& block, std::uint32_t editCount, std::span<QRTRep* const> children,
                         const QRTLayerSet& hidden)
    : _number(block.number), _editCount(editCount), _hidden(hidden)
{
    for (std::uint32_t leaf = 0; leaf < block.count;) {
        const std::uint32_t place = block.kinds->places[leaf], end = block.CountBefore(place + 1);
        if (place < children.size())
            Add(block, *children[place], leaf, true);
        leaf = end;
    }
}

bool ShownLeaves::IsFor(const QRTLeafBlock& block, std::uint32_t editCount, const QRTLayerSet& hidden) const
{
    return _number == block.number && _editCount == editCount && _hidden == hidden;
}

/// A child of the bag has its leaves in the order in which they hang below it.
void ShownLeaves::Add(const QRTLeafBlock& block, const QRTRep& rep, std::uint32_t& next, bool isShown)
{
    // A hidden parent hides all below it, yet the descent goes on, since its leaves still take
    // numbers.
    isShown = isShown && !IsOnOneOf(_hidden, rep);
    if (const list<QRTRep>* const children = rep.GetChildren()) {
        for (const QRTRep* const child : *children)
            Add(block, *child, next, isShown);
        return;
    }
    if (next < block.count && isShown && !block.IsAbsent(next))
        _leaves.push_back(next);
    ++next;
}

} // namespace QRTInternal
