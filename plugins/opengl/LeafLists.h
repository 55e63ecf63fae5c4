#pragma once

#include "opengl/LeafGroups.h"
#include "opengl/card/LeafStore.h"
#include "opengl/card/NumberTable.h"
#include "opengl/card/Painter.h"
#include "reps3d/QRTLeafBlock.h"

#include <vector>

class QRTVisGPUStorageManager;

namespace QRTInternal {

/// Draws the leaves of blocks: all that share a shape with one call. Their matrices and colours stay on the card, and so do
/// the lists of what is seen, as long as the same is seen: a scene that turns costs the calls alone. Leaves that move send
/// their matrices and leave the lists as they are. An absent leaf stands on the card where nobody sees it.
class LeafLists
{
public:
    LeafLists(Painter& painter, QRTVisGPUStorageManager& manager)
        : _painter(painter), _manager(manager), _groups(painter)
    {}
    ~LeafLists();

    /// `colours`: any number that changes when the same attributes get other colours.
    void BeginPass(std::uint64_t colours);

    /// Answers how many it takes, from the first on: the next one has to be drawn leaf by leaf. They are drawn by the next
    /// Draw; up to then the caller holds the blocks.
    std::size_t Add(std::span<const QRTLeafRun> leaves, std::uint32_t stream, const Affine& toEye, LeafDrawer& drawer);
    bool HasAny() const { return !_steps.empty() || _path.list; }
    void Draw(std::uint32_t stream, bool inOrder, LeafDrawer& drawer);
    bool CanCut() const { return _canCut; } ///< what is drawn in order is cut, or costs a call for each leaf

private:
    struct Block
    {
        std::uint64_t number;
        std::uint64_t known = 0, possible = 0; // streams, a bit each
        std::uint32_t version, first, count, lastPass;
        std::uint64_t lastRound = 0; // in which it was asked for
    };
    struct Looks // of a block's leaves
    {
        std::vector<std::uint32_t> groups;
        std::vector<LeafColours> colours;
    };
    struct Step // leaves of one block in one frame
    {
        std::uint64_t number;
        std::uint32_t block, frame;
        std::uint32_t first, count; // of the leaves, or of their numbers
        bool isRun;
        std::uint32_t version; // that its matrices had when they were looked at last

        bool operator==(const Step& other) const
        {
            return number == other.number && frame == other.frame && first == other.first && count == other.count &&
                   isRun == other.isRun;
        }
    };
    struct Range
    {
        std::uint32_t group, first, count;
    };
    struct Room // on the card
    {
        GLuint buffer = 0;
        std::size_t capacity = 0; // in bytes
    };
    struct CutList // the pieces of one stream
    {
        struct Part
        {
            std::uint32_t kind; // that the groups know
            Pieces pieces;
        };
        std::uint32_t stream;
        bool isListed = false, isAll = false; // and not only what is rare
        Room room = {};
        GLuint texture = 0;
        std::vector<Part> parts = {};
    };
    struct List
    {
        std::vector<Step> steps;
        std::vector<std::uint32_t> chosen;
        bool isSorted = false;          // into the ranges, and what is rare
        std::vector<Range> ranges;      // leaves of a group: one call for each of its pieces
        std::vector<std::uint8_t> rare; // groups whose leaves are drawn by pieces. Empty: none
        std::vector<CutList> cut;
        Room places;
        GLuint frames = 0;
        std::uint64_t streams = 0;   // that it can be drawn for, a bit each
        std::uint64_t lastRound = 0; // in which it was drawn
        std::uint32_t lastPass = 0;
        GLsync isRead = nullptr; // since
    };

    /// A list that was drawn before, and how far the same comes again.
    struct Path
    {
        List* list = nullptr;
        std::size_t step = 0;
        std::uint32_t leaves = 0; // of this step
    };

    std::size_t Follow(std::span<const QRTLeafRun> leaves, std::uint32_t stream);
    bool IsNext(const QRTLeafRun& leaves);
    void LeavePath();
    bool AddRun(const QRTLeafRun& leaves, std::uint32_t stream, LeafDrawer& drawer);
    std::uint32_t FindBlock(const QRTLeafBlock& block);
    std::uint32_t AddBlock(const QRTLeafBlock& block);
    bool UpdatePlaces(Block& known, const QRTLeafBlock& block);
    void SendPlaces(std::uint32_t first, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end);
    void AddStream(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t stream, LeafDrawer& drawer);
    void ForgetOldBlocks();
    void ForgetOldShapes();
    void AddStep(const QRTLeafRun& leaves, std::uint32_t block);
    List& TakeList(std::uint32_t stream);
    List& GetList();
    void Finish();
    void Sort(List& list);
    void DrawOneByOne(List& list, std::uint32_t stream, LeafDrawer& drawer);
    void DrawPieces(std::uint32_t group, std::uint32_t stream, Places& places, LeafDrawer& drawer);
    void DrawRanges(const List& list, std::uint32_t stream, LeafDrawer& drawer);
    bool DrawCut(List& list, std::uint32_t stream, bool isAll, LeafDrawer& drawer);
    bool Cut(const List& list, CutList& cut, bool isAll, LeafDrawer& drawer);
    void* Map(const List& list, Room& room, std::size_t size);
    template <class Visit>
    void ForEachLeaf(const List& list, Visit visit) const;

    Painter& _painter;
    QRTVisGPUStorageManager& _manager;
    LeafStore _store;
    std::vector<Block> _blocks;
    std::vector<Looks> _looks; // one for each of them
    NumberTable _blockPlaces;
    LeafGroups _groups;
    std::vector<List> _lists;
    std::uint64_t _colours = 0, _round = 1, _firstRound = 1; // of this pass
    std::uint32_t _pass = 0;
    std::uint64_t _lastChange = 0; // of what is kept on the card

    // What the next Draw is asked for
    Path _path; // as long as it is followed, nothing else is noted
    std::vector<Step> _steps;
    std::vector<std::uint32_t> _chosen;
    std::vector<Affine> _frames;

    std::vector<Affine> _sent;
    std::vector<std::uint32_t> _next; // place of the next leaf of each group, while a list is sorted
    struct Listed                     // pieces of one kind, while they are listed
    {
        std::uint32_t kind;
        std::vector<Piece> pieces;
    };
    std::vector<Listed> _listed; // the vectors keep their room
    bool _canCut = true;         // there was room for shapes on the card
};

} // namespace QRTInternal
