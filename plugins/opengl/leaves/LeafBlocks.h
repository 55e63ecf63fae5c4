#pragma once

#include "basics/NumberTable.h"
#include "opengl/leaves/LeafChanges.h"
#include "opengl/leaves/LeafClock.h"
#include "opengl/leaves/LeafGroups.h"
#include "opengl/leaves/LeafLevels.h"
#include "opengl/leaves/LeafList.h"
#include "opengl/leaves/LeafMaterials.h"
#include "opengl/leaves/LeafStore.h"
#include "reps3d/QRTLeafBlock.h"

#include <cstdint>
#include <span>
#include <unordered_set>
#include <vector>

class QRTVisGPUStorageManager;

namespace QRTInternal {

/// The leaves of blocks on the card: their places, colours and materials, and the groups in which they are drawn. Leaves that
/// move or change their colour send that alone. An absent leaf stands where nobody sees it.
class LeafBlocks
{
public:
    static constexpr std::uint32_t None = NumberTable::Absent;
    static constexpr float Far = 1e18f;
    static constexpr Affine Nowhere = {{{0, 0, 0, Far}, {0, 0, 0, Far}, {0, 0, 0, Far}}}; ///< a point beyond all views
    struct Block
    {
        std::uint64_t number;
        std::uint64_t possible = 0; // streams, a bit each
        std::uint32_t version, first, count, lastPass;
        std::uint64_t lastRound = 0; // in which it was asked for
        bool hasEnded = false;       // nobody will ask for it any more
    };
    struct Looks // of a block's leaves
    {
        std::vector<std::uint32_t> groups;
        std::vector<std::uint32_t> materials;   // empty: none has one
        std::vector<View::Four> places;         // for levels of detail: see LevelFrame. Empty: none has any
        View::Four around = {};                 // all of them: a sphere
        double drift = 0;                       // how far one of them moved at most, summed up
        std::uint32_t resizes = 0;              // how often one changed its size
        std::vector<std::uint32_t> highlighted; // leaves that have the colour of highlights, ascending
        std::vector<std::uint32_t> areCut;      // 1 for leaves through which a plane goes; empty: there is none
    };

    LeafBlocks(Painter& painter, QRTVisGPUStorageManager& manager, const LeafClock& clock)
        : _clock(clock), _store(manager), _groups(painter, _levels)
    {}

    std::size_t GetSize() const { return _blocks.size(); }
    const Block& operator[](std::uint32_t place) const { return _blocks[place]; }
    const Looks& GetLooks(std::uint32_t place) const { return _looks[place]; }
    std::uint32_t Find(std::uint64_t number) const { return _places.Find(number); } ///< None: it isn't there

    /// Its place, in this version; most likely `likely`. None: there is no room, another version waits to be drawn, or some
    /// of it can't be drawn in the stream from here.
    std::uint32_t Take(const QRTLeafRun& leaves, std::uint32_t stream, std::uint32_t likely, LeafDrawer& drawer);
    /// False: another version waits to be drawn.
    bool BringUpToDate(std::uint32_t place, const QRTLeafRun& leaves, LeafDrawer& drawer)
    {
        const Block& block = _blocks[place];
        return block.version == leaves.version || Update(place, *leaves.block, drawer);
    }

    /// Through which leaves of the block a plane goes.
    void TellCut(const QRTLeafRun& leaves, std::span<const std::uint32_t> cut);

    std::uint64_t GetRound() const { return _clock.round; }
    const LeafChanges& GetChanges() const { return _changes; }
    bool HasHighlighted() const { return _counts.highlighted > 0; } ///< any leaf, see Looks

    void Clear();
    void NoteEnded();                                                            ///< whose scenes are gone
    bool NeedRoom() const { return _isFull || 2 * _counts.ended > _counts.all; } ///< it is time for ForgetOld
    void MarkUsed(std::span<const LeafList> lists); ///< whose blocks nobody looks at while the same is seen
    /// Those that ended before the last `patience` passes, and what rests longest where that is more than the card shall
    /// keep. Answers the new place of each, or None; no places: all stay.
    std::vector<std::uint32_t> ForgetOld(std::uint32_t patience);

    /// Calls visit(leaf's number on the card, row, group, where it stands for its levels or null) for all that is seen.
    template <class Visit>
    void ForEachLeaf(const LeafLayer& layer, Visit visit) const
    {
        for (std::uint32_t row = 0; row < layer.rows.size(); ++row)
            ForEachLeaf(layer, row, visit);
    }
    template <class Visit>
    void ForEachLeaf(const LeafLayer& layer, std::uint32_t row, Visit&& visit) const ///< of that row
    {
        const LeafLayer::Row& known = layer.rows[row];
        if (known.frame != LeafLayer::Gone)
            for (std::uint32_t step = known.firstStep; step < known.endStep; ++step)
                ForEachLeaf(layer, layer.steps[step], row, visit);
    }

    // What they refer to
    LeafGroups& GetGroups() { return _groups; }
    const LeafStore& GetStore() const { return _store; }
    LeafLevels& GetLevels() { return _levels; }
    LeafMaterials& GetMaterials() { return _materials; }

private:
    template <class Visit>
    void ForEachLeaf(const LeafLayer& layer, const SeenLeaves::Step& step, std::uint32_t row, Visit& visit) const
    {
        const std::uint32_t* const groups = _looks[step.block].groups.data();
        const std::uint32_t first = _blocks[step.block].first;
        const std::vector<View::Four>& places = _looks[step.block].places;
        const auto visitLeaf = [&](std::uint32_t leaf) {
            visit(first + leaf, row, groups[leaf], places.empty() ? nullptr : &places[leaf]);
        };
        if (step.isRun)
            for (std::uint32_t leaf = step.first; leaf < step.first + step.count; ++leaf)
                visitLeaf(leaf);
        else
            for (std::uint32_t i = step.first; i < step.first + step.count; ++i)
                visitLeaf(layer.chosen[i]);
    }

    struct Counts // of leaves
    {
        std::size_t all = 0, ended = 0, highlighted = 0;
    };

    std::uint32_t Add(const QRTLeafBlock& block, LeafDrawer& drawer);
    bool Update(std::uint32_t place, const QRTLeafBlock& block, LeafDrawer& drawer);
    void SendPlaces(std::uint32_t first, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end);
    void SendColours(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end,
                     LeafDrawer& drawer);
    void NoteHighlighted(Looks& looks, std::uint32_t leaf, std::uint32_t end, const LeafDrawer& drawer);
    void ChangeGroup(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t leaf, LeafDrawer& drawer);
    void PlaceLevels(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end);
    std::uint32_t FindOldest() const;
    void Leave(std::size_t place);

    const LeafClock& _clock;
    LeafStore _store;
    std::vector<Block> _blocks;
    std::vector<Looks> _looks; // one for each of them
    NumberTable _places;
    std::unordered_set<std::uint64_t> _cutBlocks; // by their numbers
    LeafLevels _levels;
    LeafGroups _groups;
    LeafMaterials _materials;
    LeafChanges _changes;
    Counts _counts;
    std::uint64_t _lastEnded = 0; // see NoteEnded
    bool _isFull = false;         // some found no room
    struct
    {
        std::vector<Affine> places;
        std::vector<LeafColours> colours;
    } _sent; // they keep their room from one block to the next
};

} // namespace QRTInternal
