#pragma once

#include "opengl/LeafGroups.h"
#include "opengl/LeafMaterials.h"
#include "opengl/card/LeafStore.h"
#include "opengl/card/NumberTable.h"
#include "opengl/card/Painter.h"
#include "reps3d/QRTLeafBlock.h"

#include <vector>

class QRTVisGPUStorageManager;
class QRTWholeBag;

namespace QRTInternal {

/// Draws the leaves of blocks: all that share a shape with one call. Their matrices and colours stay on the card, and so do
/// the lists of what is seen, as long as the same is seen: a scene that turns costs the calls alone. Leaves that move or
/// change their colour send that, and leave the lists as they are. An absent leaf stands on the card where nobody sees it.
///
/// A bag that comes again as a whole, at the same place of a list, is skipped there with all that it holds.
class LeafLists
{
public:
    LeafLists(Painter& painter, QRTVisGPUStorageManager& manager)
        : _painter(painter), _manager(manager), _groups(painter, _levels)
    {}
    ~LeafLists();

    /// `colours`: any number that changes when the same attributes get other colours.
    void BeginPass(std::uint64_t colours);

    /// Answers how many it takes, from the first on: the next one has to be drawn leaf by leaf. They are drawn by the next
    /// Draw; up to then the caller holds the blocks.
    std::size_t Add(std::span<const QRTLeafRun> leaves, std::uint32_t stream, const Frame& frame, LeafDrawer& drawer);
    /// True: it was added, as it was the last time. Else its leaves have to be, and then EndBag to be called.
    bool AddAgain(const QRTWholeBag& bag, std::uint32_t stream, const Frame& frame, LeafDrawer& drawer);
    void EndBag(const QRTWholeBag& bag, bool isComplete); ///< false: not all of its leaves were added
    bool HasAny() const { return !_steps.empty() || _path.list; }
    void Draw(std::uint32_t stream, bool inOrder, LeafDrawer& drawer);
    void Finish();                          ///< what wasn't drawn is forgotten
    bool CanCut() const { return _canCut; } ///< what is drawn in order is cut, or costs a call for each leaf

private:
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
        std::vector<std::uint32_t> materials; // empty: none has one
        std::vector<View::Four> places;       // for levels of detail: see LevelFrame. Empty: none has any
        View::Four around = {};               // all of them: a sphere
    };
    struct Step // leaves of one block in one frame
    {
        std::uint64_t number;
        std::uint32_t block, frame;
        std::uint32_t first, count; // of the leaves, or of their numbers
        bool isRun;

        bool operator==(const Step& other) const
        {
            return number == other.number && frame == other.frame && first == other.first && count == other.count &&
                   isRun == other.isRun;
        }
    };
    struct Range
    {
        std::uint32_t group, first, count;
        std::uint32_t levels; // of the list: the first of the group's
    };
    struct Level // leaves of a group stand by the finest one that they may show
    {
        std::uint32_t first, coarsest; // that any of them may show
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
    /// What a bag added to a list when it was played last.
    struct KeptBag
    {
        struct Node
        {
            Affine own;
            std::uint32_t parent; // None: the bag's own frame
        };
        static constexpr std::uint32_t None = ~0u;

        std::uint64_t number;
        std::uint64_t streams; // in which it adds the same, a bit each
        std::uint32_t version;
        std::uint64_t updates;                   // of blocks, when their versions were looked at last
        std::size_t firstStep, endStep;          //
        std::size_t firstFrame, endFrame;        // the first one may be that of the leaves before
        std::vector<Node> nodes;                 // its matrices, parents first
        std::vector<std::uint32_t> nodeOfFrames; //
        Frame frame;                             // that it stood in
        std::uint64_t frameChanges;              // of the list, when its frames were looked at last
    };
    struct List
    {
        std::vector<Step> steps;
        std::vector<std::uint32_t> chosen;
        std::vector<Frame> frames;
        std::vector<KeptBag> bags; // by their first step, the outer ones first
        std::uint64_t frameChanges = 1;
        bool areFramesSent = false;
        bool isSorted = false;               // into the ranges, and what is rare
        std::vector<Range> ranges;           // leaves of a group: one call for each of its pieces
        std::vector<Level> levels;           //
        bool hasLevels = false;              // of detail
        std::vector<LevelFrame> levelFrames; // as they were when it was made
        double drift = 0;                    // … of all leaves
        std::uint64_t lastHeld = 0;          // changes of frames, when the levels were looked at last
        View::Four lastRule = {};            //
        std::uint32_t resizes = 0;           //
        std::vector<std::uint8_t> rare;      // groups whose leaves are drawn by pieces. Empty: none
        std::vector<CutList> cut;
        Room places, frameRoom;
        GLuint frameTable = 0;
        std::uint64_t streams = 0;   // that it can be drawn for, a bit each
        std::uint64_t lastRound = 0; // in which it was drawn
        std::uint32_t painterRound = 0;
        std::uint32_t lastPass = 0;
        GLsync isRead = nullptr; // since
    };

    /// A list that was drawn before, and how far the same comes again.
    struct Path
    {
        List* list = nullptr;
        std::size_t step = 0;
        std::uint32_t leaves = 0; // of this step
        std::size_t frames = 0;
    };
    struct OpenBag // is being played
    {
        std::uint64_t number;
        std::size_t step, frames;
        std::uint32_t leaves; // of this step before it
        Frame frame;
    };
    struct Update // of a block on the card
    {
        std::uint64_t number;
        std::uint32_t version;
        bool operator==(const Update&) const = default;
    };

    void EnterFrame(const Frame& frame);
    std::size_t CountFrames() const { return _path.list ? _path.frames : _frames.size(); }
    std::size_t CountSteps() const { return _path.list ? _path.step : _steps.size(); }
    template <class Begins>
    bool FindPath(std::uint32_t stream, Begins begins);
    std::size_t Follow(std::span<const QRTLeafRun> leaves, std::uint32_t stream, const Frame& frame,
                       LeafDrawer& drawer);
    bool IsNext(const QRTLeafRun& leaves, LeafDrawer& drawer);
    void LeavePath();
    bool BringUpToDate(KeptBag& kept, const QRTWholeBag& bag, LeafDrawer& drawer);
    bool PlaceFrames(KeptBag& kept, const Frame& frame);
    static void AddNodes(KeptBag& kept, const QRTWholeBag& bag, int stream, std::uint32_t parent,
                         std::vector<std::uint32_t>& used);
    bool AddRun(const QRTLeafRun& leaves, std::uint32_t stream, LeafDrawer& drawer);
    std::uint32_t FindBlock(const QRTLeafBlock& block, LeafDrawer& drawer);
    std::uint32_t AddBlock(const QRTLeafBlock& block, LeafDrawer& drawer);
    bool UpdateBlock(std::uint32_t place, const QRTLeafBlock& block, LeafDrawer& drawer);
    void SendPlaces(std::uint32_t first, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end);
    void SendColours(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end,
                     LeafDrawer& drawer);
    void ChangeGroup(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t leaf, LeafDrawer& drawer);
    void PlaceLevels(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end);
    bool HaveLevelsMoved(List& list) const;
    void ChooseLevels(List& list);
    void LeaveBlock(std::size_t place);
    void DropBlock(std::size_t place);
    static void LeaveCard(const List& list);
    void NoteEndedBlocks();
    void ForgetOldBlocks();
    void ForgetOldShapes();
    void AddStep(const QRTLeafRun& leaves, std::uint32_t block);
    List& TakeList(std::uint32_t stream);
    List& GetList();
    void SendFrames(List& list);
    void Sort(List& list);
    void DrawOneByOne(List& list, std::uint32_t stream, LeafDrawer& drawer);
    void DrawPieces(std::uint32_t group, std::uint32_t stream, Places& places, std::span<const Level> levels,
                    LeafDrawer& drawer);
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
    LeafLevels _levels;
    double _drift = 0;          // how far leaves with levels of detail moved at most, summed up
    std::uint32_t _resizes = 0; // how often one changed its size
    LeafGroups _groups;
    LeafMaterials _materials;
    std::vector<List> _lists;
    std::uint64_t _colours = 0, _round = 1, _firstRound = 1; // of this pass
    std::uint32_t _pass = 0;
    std::uint64_t _lastChange = 0; // of what is kept on the card
    std::uint64_t _lastEnded = 0;  // of the blocks

    // What the next Draw is asked for
    Path _path; // as long as it is followed, nothing else is noted
    std::vector<Step> _steps;
    std::vector<std::uint32_t> _chosen;
    std::vector<Frame> _frames;
    std::vector<KeptBag> _bags;
    std::vector<OpenBag> _openBags;
    std::uint32_t _stream = 0; // for which all this is

    std::vector<Update> _updates;   // the latest ones
    std::uint64_t _updateCount = 0; // of all
    std::uint32_t _materialPass = 0;
    std::vector<Affine> _sent;
    std::vector<LeafColours> _sentColours;
    std::vector<Affine> _nodes; // of a bag, while its frames are placed
    // While a list is sorted
    std::vector<std::uint32_t> _firstLevels, _next; // of each group; the place of the next leaf of each level
    std::vector<std::uint32_t> _coarsest;           // of each level
    std::vector<std::uint8_t> _finest;              // of each leaf that has levels
    struct Listed                                   // pieces of one kind, while they are listed
    {
        std::uint32_t kind;
        std::vector<Piece> pieces;
    };
    std::vector<Listed> _listed; // the vectors keep their room
    bool _canCut = true;         // there was room for shapes on the card
};

} // namespace QRTInternal
