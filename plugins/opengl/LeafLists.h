#pragma once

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
    /// Who knows how pieces look. `lent` is what a bag lends to the leaf, or null.
    class Drawer
    {
    public:
        virtual std::uint32_t GetColour(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent) = 0;
        virtual bool CanDraw(const QRTLeafPiece& piece) const = 0;
        virtual void Draw(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent) = 0; ///< by the painter

    protected:
        ~Drawer() = default;
    };

    LeafLists(Painter& painter, QRTVisGPUStorageManager& manager) : _painter(painter), _manager(manager) {}
    ~LeafLists();

    /// `colours`: any number that changes when the same attributes get other colours.
    void BeginPass(std::uint64_t colours);

    /// Answers how many it takes, from the first on: the next one has to be drawn leaf by leaf. They are drawn by the next
    /// Draw; up to then the caller holds the blocks.
    std::size_t Add(std::span<const QRTLeafRun> leaves, std::uint32_t stream, const Affine& toEye, Drawer& drawer);
    bool HasAny() const { return !_steps.empty() || _path.list; }
    void Draw(std::uint32_t stream, Drawer& drawer);

private:
    /// What leaves have in common that are drawn together: their pieces, and what a bag lends them. Lent colours lie with
    /// each leaf, unless there are too many.
    struct Group
    {
        std::vector<QRTLeafPiece> pieces;
        std::vector<std::uint32_t> colours; // of each piece: its number with the leaf. Empty: the look tells
        QRTLeafBlock::Look lent;            // inheritance 0: nothing

        bool operator==(const Group&) const = default;
    };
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
    struct List
    {
        std::vector<Step> steps;
        std::vector<std::uint32_t> chosen;
        std::vector<Range> ranges;
        GLuint places = 0, frames = 0;
        std::size_t capacity = 0;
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
    bool AddRun(const QRTLeafRun& leaves, std::uint32_t stream, Drawer& drawer);
    std::uint32_t FindBlock(const QRTLeafBlock& block);
    std::uint32_t AddBlock(const QRTLeafBlock& block);
    bool UpdatePlaces(Block& known, const QRTLeafBlock& block);
    void SendPlaces(std::uint32_t first, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end);
    void AddStream(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t stream, Drawer& drawer);
    std::vector<std::uint32_t> GetGroups(const QRTLeafBlock& block);
    std::uint32_t GetGroup(const QRTLeafBlock::Content& content, const QRTLeafBlock::Look* lent);
    void ForgetOldBlocks();
    void AddStep(const QRTLeafRun& leaves, std::uint32_t block);
    List& GetList();
    void Fill(List& list);
    LeafPlace* MapPlaces(List& list, std::size_t count);
    template <class Visit>
    void ForEachLeaf(Visit visit) const;

    Painter& _painter;
    QRTVisGPUStorageManager& _manager;
    LeafStore _store;
    std::vector<Block> _blocks;
    std::vector<Looks> _looks; // one for each of them
    NumberTable _blockPlaces;
    std::vector<Group> _groups;
    NumberTable _groupNumbers;
    std::vector<List> _lists;
    std::uint64_t _colours = 0, _round = 1, _firstRound = 1; // of this pass
    std::uint32_t _pass = 0;

    // What the next Draw is asked for
    Path _path; // as long as it is followed, nothing else is noted
    std::vector<Step> _steps;
    std::vector<std::uint32_t> _chosen;
    std::vector<Affine> _frames;

    std::vector<Affine> _sent;
    std::vector<std::uint32_t> _next; // place of the next leaf of each group, while a list is filled
};

} // namespace QRTInternal
