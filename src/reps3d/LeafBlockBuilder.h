#pragma once

#include "basics/NumberTable.h"
#include "reps3d/LeafChild.h"
#include "reps3d/QRTLeafBlock.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

/// Makes a block from some children of a bag.
class QRTLeafPacker::Builder
{
public:
    /// `similar` shows the same children in another form; null: none does.
    explicit Builder(const QRTLeafForm& form, const QRTLeafBlock* similar = nullptr)
        : _form(form), _matrices(similar ? &similar->matrices : nullptr)
    {}
    /// Children with more than `mostOfChild` leaves get blocks of their own.
    QRTLeafBlock* Build(std::span<QRTRep* const> children, std::uint32_t mostOfChild);

private:
    static constexpr std::uint32_t NoContent = 0xFFFFFFFF;

    bool AddLeaves(QRTLeafBlock& block, std::uint32_t place, const Child& child);
    void Reserve(QRTLeafBlock& block, std::size_t count);
    void FindEnds();
    std::uint32_t GetContent(const Child::Leaf& leaf, const QRTLeafForm& form);

    const QRTLeafForm& _form;
    std::shared_ptr<QRTLeafBlock::Kinds> _kinds = std::make_shared<QRTLeafBlock::Kinds>();
    QRTInternal::NumberTable _contents; // their numbers, by their address
    QRTLeafMatrices::Maker _matrices;
    Child::Room _room;
};

/// Changes a block in place, child by child. Where it can't, a new block must be made.
class QRTLeafPacker::Editor
{
public:
    /// `since` is the time up to which the block has taken all changes over.
    Editor(QRTLeafBlock& block, const QRTLeafForm& form, std::uint32_t since)
        : _block(block), _form(form), _since(since)
    {}

    /// Places the sphere of the leaf.
    static void Place(QRTLeafBlock& block, std::uint32_t leaf, const Child& child, const Child::Leaf& placed);
    static QRTLeafBlock::Other GetOther(std::uint32_t place, const Child& child);
    static void PlaceOthers(QRTLeafBlock& block);

    /// Takes over how the child has changed. False: it has more leaves now, or fewer.
    bool Take(QRTRep& child, std::uint32_t place, bool isLook, bool hasMoved);
    /// Ends the changes. False: some leaves are on layers that the block doesn't know.
    bool Finish();
    // What has changed since the editor was made
    /// The places of children that have no leaves in the block.
    const std::vector<std::uint32_t>& GetChangedOthers() const { return _changedOthers; }
    bool HaveOthersMoved() const { return _areOthersMoved; } ///< true: some of these came or went

private:
    static void PlaceOther(QRTLeafBlock& block, std::size_t i);
    bool KeepOther(const QRTRep& changed, std::uint32_t place, bool isLook);
    bool Move(const QRTRep& changed, std::uint32_t place);
    bool MoveBelow(const QRT3DBagRep& bag, const QRT4x4Matrix* matrix, bool isPlacedAnew, int depth);
    bool MoveLeaf(std::uint32_t leaf, const QRT3DRep& rep, const QRT4x4Matrix& matrix);
    bool TakeLook(std::uint32_t first, const Child& child);
    bool TakePlaces(std::uint32_t first, const Child& child, bool mayHaveMoved);
    void TakeOther(std::uint32_t place, const Child& child, bool isVisited);
    void ExchangeContents();

    QRTLeafBlock& _block;
    const QRTLeafForm& _form;
    const std::uint32_t _since;
    QRTLayerSet _layers;
    std::size_t _next = 0; // the leaf after the one that was changed last: often many change in their order
    std::size_t _end = 0;  // the end of the leaves of the child that moves
    Child::Room _room;
    std::vector<std::uint32_t> _changedOthers;
    struct NewContent
    {
        std::uint32_t leaf;
        std::shared_ptr<const QRTLeafBlock::Content> content;
    };
    std::vector<NewContent> _newContents;
    bool _areLinesNew = false; // some leaves are lent other lines than before
    bool _areOthersMoved = false, _areSameHere = true, _isWithin = true;
};
