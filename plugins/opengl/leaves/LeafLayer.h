#pragma once

#include "opengl/batches/Piece.h"
#include "opengl/gl/CardRoom.h"
#include "opengl/gl/Fences.h"
#include "opengl/leaves/LeafClock.h"
#include "opengl/leaves/LeafLevels.h"
#include "opengl/leaves/SeenLeaves.h"

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

namespace QRTInternal {

/// Leaves of a list as they lie on the card, sorted once: the places of those that share a shape, and the pieces of those
/// that are cut. What isn't seen any more keeps its place for a while, and stands where nobody sees it.
struct LeafLayer
{
    static constexpr std::uint32_t Gone = ~0u;
    /// Steps that follow each other in one frame: they come and go together.
    struct Row
    {
        std::uint32_t firstStep, endStep; ///< of the layer
        std::uint32_t leaves;
        std::uint32_t place;       ///< of its first step in the list
        std::uint32_t frame;       ///< of the list, or Gone
        std::uint32_t resizes = 0; ///< of its blocks, when it was sorted …
        double drift = 0;          ///< … and how far these had moved
        bool isOld = false;        ///< it can't come again
    };
    struct Range // leaves of a group: one call for each of its pieces
    {
        std::uint32_t group, first, count;
        std::uint32_t levels; // of the layer: the first of the group's
        bool isSeen = true;   // some of its leaves: else what they show may have ended
    };
    struct Level // leaves of a group stand by the finest one that they may show
    {
        std::uint32_t first, coarsest; // that any of them may show
    };
    struct CutStream // the pieces of one stream
    {
        struct Part
        {
            std::uint32_t kind; // that the groups know
            Pieces pieces;
        };
        std::uint32_t stream;
        bool isListed = false;
        CardRoom room = {};
        std::vector<Part> parts = {};
    };

    bool IsRead(const LeafClock& clock) const; ///< by the card: its rooms can be filled anew
    void Fence();                              ///< all that draws it has been told
    void ForgetGone();                         ///< before it is sorted or listed anew, without them
    void Empty();                              ///< its rooms stay

    // What stands here
    std::vector<SeenLeaves::Step> steps;
    std::vector<std::uint32_t> chosen;
    std::vector<Row> rows;
    std::size_t leaves = 0, seenLeaves = 0;
    bool isOfParts = false; ///< of blocks, at the border of the picture: the next one holds others

    // Once it is sorted
    bool isSorted = false;
    std::vector<Range> ranges;
    std::vector<Level> levels;
    std::vector<std::uint32_t> rare; ///< groups whose leaves are drawn by pieces, ascending
    std::vector<CutStream> cut;
    CardRoom places, frameTable;
    std::uint64_t sentFrames = 0; ///< changes of the list's frames, when they were sent
    std::uint64_t lastRound = 0;  ///< in which it was drawn

    // Levels of detail
    std::vector<LevelFrame> levelFrames; ///< of each row. Empty: no leaf has levels
    std::uint64_t heldFrames = 0;        ///< changes of the list's frames, when the levels were looked at last
    Vec3 heldRule = {};                  ///<
    double heldDrift = 0;                ///<

private:
    struct Sync
    {
        Sync() = default;
        Sync(Sync&& other) noexcept { *this = std::move(other); }
        Sync& operator=(Sync&& other) noexcept
        {
            std::swap(sync, other.sync);
            return *this;
        }
        ~Sync() { EndFence(sync); }
        GLsync sync = nullptr;
    };
    Sync _isRead; // since it was drawn last
};

} // namespace QRTInternal
