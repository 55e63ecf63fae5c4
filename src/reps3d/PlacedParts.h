#pragma once

#include "foundation/SemanticLevel.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafPacker.h"

#include <cstddef>
#include <type_traits>
#include <utility>
#include <vector>

namespace QRTInternal {

/// A group of parts, each of which stands where the matrices above it place it. Null: the rep is a part itself, as is a drawing on a
/// plane, or a plane that goes with the view.
const QRT3DBagRep* AsGroup(const QRT3DRep& rep);

/// That of its children.
inline QRT4x4Matrix GetMatrixInside(const QRT3DBagRep& group, const QRT4x4Matrix& outside)
{
    return group.GetMatrix() ? *group.GetMatrix() * outside : outside;
}

template <class Frame>
struct PlacedGroup
{
    const QRT3DBagRep* rep;
    Frame outside;
};

/// Calls add(rep, frame) for whatever hangs in the groups, until none is left: who wants to look into a group that comes adds it to
/// them. `Frame` is what one needs to know of a place, made of the frame outside and the group.
///
/// With `addBlock` what culling has packed comes by the block: addBlock(block, packer, frame, addLeaf) calls addLeaf(number) for
/// leaves that are to be looked at by themselves.
template <class Frame, class Add, class AddBlock = std::nullptr_t>
void ForEachPlaced(std::vector<PlacedGroup<Frame>>& groups, int isShowSpace, Add add,
                   [[maybe_unused]] AddBlock addBlock = {})
{
    constexpr bool ByTheBlock = !std::is_null_pointer_v<AddBlock>;
    const SemanticLevel level(SemanticLevel::AsItIs); // a look at parts reads no file
    while (!groups.empty()) {
        const PlacedGroup<Frame> group = groups.back();
        groups.pop_back();
        const Frame frame(group.outside, *group.rep);
        const QRTList<QRTRep>& children = *group.rep->GetChildren();
        const auto addChild = [&](std::size_t place) {
            QRTRep& child = *children[static_cast<int>(place)];
            if (!isShowSpace || !child.IsHidden())
                add(static_cast<QRT3DRep&>(child), frame);
        };
        if constexpr (ByTheBlock) {
            const auto addPacked = [&](QRTLeafPacker& page) {
                const QRTLeafBlock& block = page.GetBlock(*group.rep);
                std::uint32_t last = ~0u; // a child may have several leaves, one behind the other
                const auto addLeaf = [&](std::size_t leaf) {
                    const std::uint32_t place = block.kinds->places[leaf];
                    if (std::exchange(last, place) != place)
                        addChild(page.GetFirstChild() + place);
                };
                if (block.count > 0)
                    addBlock(block, page, frame, addLeaf);
                for (const QRTLeafBlock::Other& other : block.others)
                    addChild(page.GetFirstChild() + other.place);
            };
            if (QRTLeafPacker* const packer = isShowSpace ? QRTLeafPacker::FindMade(*group.rep) : nullptr) {
                std::size_t page = 0;
                while (QRTLeafPacker* const next = packer->GetPage(*group.rep, page)) {
                    addPacked(*next);
                    ++page;
                }
                if (page == 0)
                    addPacked(*packer);
                continue;
            }
        }
        for (int i = 0; i < children.Size(); ++i)
            addChild(i);
    }
}

} // namespace QRTInternal
