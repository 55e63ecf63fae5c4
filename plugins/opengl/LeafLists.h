#pragma once

#include "opengl/card/LeafStore.h"
#include "opengl/card/NumberTable.h"
#include "opengl/card/Painter.h"
#include "reps3d/QRTLeafBlock.h"

#include <map>
#include <vector>

class QRTVisGPUStorageManager;

namespace QRTInternal {

/// Draws the leaves of blocks: all that share a shape with one call. Their matrices stay on the card, and so do the lists
/// of what is seen, as long as the same is seen: a scene that turns costs the calls alone.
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

    /// False: these leaves have to be drawn one by one. Else they are drawn by the next Draw.
    bool Add(const QRTLeafBlock& block, std::span<const std::uint32_t> chosen, std::uint32_t stream,
             const Affine& toEye, Drawer& drawer);
    bool HasAny() const { return !_steps.empty(); }
    void Draw(Drawer& drawer);

private:
    struct Entry // of a leaf: where it is listed, in which colour
    {
        std::uint32_t group, colour;
    };
    struct Stream
    {
        std::uint32_t number;
        std::vector<std::uint32_t> ends; // of each leaf's entries
        std::vector<Entry> entries;
        bool isPossible;
    };
    struct Block
    {
        std::uint64_t number;
        std::uint32_t first, count, lastPass;
        std::vector<Stream> streams;
    };
    struct Group // pieces that are drawn at the same places in the same colour
    {
        std::vector<QRTLeafPiece> pieces;
        QRTLeafBlock::Look lent; // as far as it concerns lines
    };
    struct Step
    {
        std::uint32_t block, first, frame, chosenEnd, stream;
        std::uint64_t number;
        bool operator==(const Step&) const = default;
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
        GLuint instances = 0, frames = 0;
        std::size_t capacity = 0;
        std::uint64_t lastDrawn = 0;
    };

    std::uint32_t FindBlock(const QRTLeafBlock& block);
    const Stream& GetStream(Block& known, const QRTLeafBlock& block, std::uint32_t stream, Drawer& drawer);
    bool AddEntries(Stream& stream, const QRTLeafBlock& block, std::uint32_t leaf, Drawer& drawer);
    std::uint32_t GetGroup(std::span<const QRTLeafPiece> pieces, const QRTLeafBlock::Look* lent);
    void ForgetOldBlocks();
    List& GetList();
    void Fill(List& list);
    static Instance* MapInstances(List& list, std::size_t count);
    template <class Visit>
    void ForEachEntry(Visit visit) const;

    Painter& _painter;
    QRTVisGPUStorageManager& _manager;
    LeafStore _store;
    std::vector<Block> _blocks;
    NumberTable _blockPlaces;
    std::vector<Group> _groups;
    std::multimap<std::uint64_t, std::uint32_t> _groupNumbers;
    std::vector<List> _lists;
    std::uint64_t _colours = 0, _drawn = 0;
    std::uint32_t _pass = 0;

    // What the next Draw is asked for
    std::vector<Step> _steps;
    std::vector<std::uint32_t> _chosen;
    std::vector<Affine> _frames;
};

} // namespace QRTInternal
