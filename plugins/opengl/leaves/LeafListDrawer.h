#pragma once

#include "opengl/leaves/LeafArranger.h"
#include "opengl/leaves/LeafBlocks.h"
#include "opengl/leaves/LeafClock.h"
#include "opengl/leaves/LeafList.h"
#include "opengl/leaves/PieceLists.h"

#include <cstdint>
#include <span>
#include <vector>

class QRTVisGPUStorageManager;

namespace QRTInternal {

/// Puts the leaves of a list together by what they share, sends that to the card, and draws it: all that share a shape with
/// one call, and the pieces of rare shapes together.
class LeafListDrawer
{
public:
    LeafListDrawer(Painter& painter, QRTVisGPUStorageManager& manager, LeafBlocks& blocks, const LeafClock& clock)
        : _painter(painter), _manager(manager), _blocks(blocks), _clock(clock), _arranger(blocks, clock)
    {}

    bool CanCut() const { return _canCut; } ///< there was room for shapes on the card
    void TryToCut() { _canCut = true; }     ///< some left it
    void Draw(LeafList& list, std::uint32_t stream, bool inOrder, LeafDrawer& drawer);
    void Forget(LeafList& list); ///< its layers: its leaves are others now, or are drawn in other groups
    void ForgetRooms() { _arranger.ForgetOld(); }

private:
    void* Map(const LeafLayer& layer, CardRoom& room, std::size_t size) const
    {
        return room.Map(size, layer.IsRead(_clock), _manager);
    }
    void Prepare(LeafList& list, bool inOrder);
    void FindSeen(LeafLayer& layer);
    void SendFrames(const LeafList& list, LeafLayer& layer) const;
    void FindHighlighted(const LeafList& list, const LeafDrawer& drawer);
    bool MayBeHighlighted(std::uint32_t group) const;

    // By groups
    void Sort(LeafLayer& layer);
    void CountLeaves(LeafLayer& layer);
    std::size_t CountLevels(const LeafLayer& layer, std::uint32_t group) const;
    void DrawRanges(const LeafLayer& layer, std::uint32_t stream, LeafDrawer& drawer);
    void DrawOneByOne(LeafLayer& layer, std::uint32_t stream, LeafDrawer& drawer);
    void DrawPieces(std::uint32_t group, std::uint32_t stream, Places& places, std::span<const LeafLayer::Level> levels,
                    LeafDrawer& drawer);
    Places GetPlaces(const LeafLayer& layer, std::uint32_t first, std::uint32_t count) const;

    // By pieces
    bool DrawCut(LeafLayer& layer, std::uint32_t stream, bool isAll, LeafDrawer& drawer);
    bool Cut(LeafLayer& layer, LeafLayer::CutStream& cut, bool isAll, LeafDrawer& drawer);
    bool ListPieces(LeafLayer& layer, std::uint32_t stream, bool isAll, LeafDrawer& drawer);

    Painter& _painter;
    QRTVisGPUStorageManager& _manager;
    LeafBlocks& _blocks;
    const LeafClock& _clock;
    LeafArranger _arranger;
    bool _canCut = true;
    // Of the list that is drawn, where highlights come last
    std::vector<std::uint32_t> _highlighted; // groups with such leaves, ascending
    bool _areAllHighlighted = false;         // they may be

    std::vector<LeafLayer::Range*> _ranges; // of each group there is, while FindSeen looks for its leaves

    struct // leaves of the layer that is sorted
    {
        std::vector<std::uint32_t> groups;      // that are there
        std::vector<std::uint32_t> firstLevels; // of each group there is; None: it isn't here
        std::vector<std::uint32_t> next;        // the place of the next leaf of each level; None: it is rare
        std::vector<std::uint32_t> coarsest;    // of each level
        std::vector<std::uint8_t> finest;       // of each leaf that has levels
    } _sorted;
    std::vector<std::uint8_t> _isRare; // of each group there is, while pieces are listed
    PieceLists _listed;
};

} // namespace QRTInternal
