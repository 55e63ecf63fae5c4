#pragma once

#include "opengl/CardRoom.h"
#include "opengl/LeafClock.h"
#include "opengl/LeafLevels.h"
#include "opengl/SeenLeaves.h"
#include "opengl/card/Piece.h"

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

namespace QRTInternal {

/// What was drawn together: leaves of blocks, in their order. As long as the same is seen it is drawn again as it is on the
/// card: the places of leaves that share a shape, and the pieces of those that are cut.
struct LeafList : SeenLeaves
{
    struct Range // leaves of a group: one call for each of its pieces
    {
        std::uint32_t group, first, count;
        std::uint32_t levels; // of the list: the first of the group's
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
        bool isListed = false, isAll = false; // and not only what is rare
        CardRoom room = {};
        std::vector<Part> parts = {};
    };

    bool IsRead(const LeafClock& clock) const;  ///< by the card: its rooms can be filled anew
    void Fence();                               ///< all that draws it has been told
    void Unsort();                              ///< its leaves are drawn in other groups now
    bool HasPieces(std::uint32_t stream) const; ///< of all that is rare, or nothing is

    std::uint64_t frameChanges = 1;
    bool areFramesSent = false;
    std::uint64_t streams = 0;   ///< that it can be drawn for, a bit each
    std::uint64_t lastRound = 0; ///< in which it was drawn
    std::uint32_t painterRound = 0, lastPass = 0;
    const void* window = nullptr; ///< that showed it last …
    std::uint32_t windowPass = 0; ///< … in this pass of its own

    // Once it is sorted
    bool isSorted = false;
    std::vector<Range> ranges;
    std::vector<Level> levels;
    std::vector<std::uint8_t> rare; ///< groups whose leaves are drawn by pieces. Empty: none
    std::vector<CutStream> cut;
    CardRoom places, frameTable;

    // Steps that came in place of others since then: they are drawn by a list of their own, and the blocks that they replaced
    // stand where nobody sees them.
    std::vector<std::uint32_t> late; ///< their numbers, ascending
    std::vector<std::uint32_t> hiddenBlocks;
    std::unique_ptr<LeafList> lateList; ///< null: never needed

    // Levels of detail
    bool hasLevels = false;
    std::vector<LevelFrame> levelFrames; ///< as they were when it was made
    double drift = 0;                    ///< … of all leaves
    std::uint64_t lastHeld = 0;          ///< changes of frames, when the levels were looked at last
    View::Four lastRule = {};            ///<
    std::uint32_t resizes = 0;           ///<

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
        ~Sync() { glDeleteSync(sync); }
        GLsync sync = nullptr;
    };
    Sync _isRead; // since it was drawn last
};

} // namespace QRTInternal
