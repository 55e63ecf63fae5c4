#pragma once

#include "foundation/QRT4x4Matrix.h"
#include "foundation/QRTLeafContent.h"
#include "foundation/QRTRep.h"
#include "reps3d/QRTChosenLeaves.h"

#include <atomic>
#include <memory>
#include <span>
#include <vector>

class QRT3DBagRep;

/// The simple leaves of a bag, packed side by side, so that a frame culls and records them without visiting each. Frames
/// that read it hold it, and what they hold never changes.
///
/// A leaf is simple when its look follows from itself alone: a leaf rep that tells its content, or a plain bag that places
/// one such rep and may lend it colours and line looks. While it is hidden, or highlighted and so visited by itself, it is
/// absent: it keeps its place here, and its neighbours theirs.
struct QRTLeafBlock
{
    /// What many leaves may have in common: the primitives of the rep that they place, stream by stream.
    struct Content
    {
        struct Run // of pieces that go into one stream
        {
            std::uint32_t stream, end;
        };
        std::vector<QRTLeafPiece> pieces;
        std::vector<Run> runs;
        std::uint64_t streams = 0; // of the runs, a bit each

        std::span<const QRTLeafPiece> GetPieces(std::uint32_t stream) const;
    };
    /// What a bag lends to the rep that it places.
    struct Look
    {
        int inheritance;
        QRTGraphicAttributeSet attributes;

        bool operator==(const Look&) const = default;
    };
    static constexpr std::uint32_t NoLook = 0xFFFFFFFF;

    /// What stays while leaves only move, come and go.
    struct Kinds
    {
        std::vector<std::uint32_t> contents, looks; ///< of each leaf: numbers of the lists below
        std::vector<std::uint32_t> places;          ///< of each leaf among the children, ascending
        std::vector<Content> sharedContents;
        std::vector<Look> sharedLooks;
        std::uint64_t streams = 0;    ///< that the contents go into, a bit each
        std::uint32_t mostPieces = 0; ///< of one leaf
    };
    /// What a stream ends with when all leaves are drawn.
    struct Last
    {
        std::uint32_t stream, leaf;
        const QRTLeafPiece* piece;
    };

    void AddRef() const { ++_references; }
    void Release() const
    {
        if (--_references == 0)
            delete this;
    }
    bool IsShared() const { return _references > 1; }

    std::uint32_t GetCount() const { return static_cast<std::uint32_t>(matrices.size()); }
    QRTChosenLeaves GetAll() const { return {nullptr, 0, GetCount()}; }
    bool IsAbsent(std::uint32_t leaf) const { return radius[leaf] < 0; }
    const Content& GetContent(std::uint32_t leaf) const { return kinds->sharedContents[kinds->contents[leaf]]; }
    const Look* GetLook(std::uint32_t leaf) const ///< null: nothing is lent
    {
        const std::uint32_t look = kinds->looks[leaf];
        return look == NoLook ? nullptr : &kinds->sharedLooks[look];
    }

    /// The piece that a stream ends with, and its leaf; null: none goes there.
    const QRTLeafPiece* FindLastPiece(std::uint32_t stream, const QRTChosenLeaves& chosen, std::uint32_t& leaf) const;

    std::uint64_t number = 0; ///< that no other kinds ever have
    std::shared_ptr<const Kinds> kinds;
    std::uint32_t version = 0;          ///< of the places: the next one has the next number
    std::vector<std::uint32_t> changed; ///< leaves that moved, came or went since the version before

    // Of each leaf. Spheres stand in the frame of the bag's children; their arrays are padded to whole groups of four.
    std::vector<float> x, y, z, radius;
    std::vector<QRT4x4Matrix> matrices;

    std::vector<Last> lasts;  ///< one for each stream that has some
    bool areAllPlaced = true; ///< no matrix is the identity
    /// Children that stand between the leaves, ascending. A plain bag does nothing but place what it holds.
    struct Other
    {
        std::uint32_t place;
        QRT3DBagRep* plainBag; // null: it needs a visit of its own
    };
    std::vector<Other> others;

    // Round all leaves
    QRTMathPointf center;
    float outerRadius = 0, smallestRadius = 0;

private:
    friend class QRTLeafPacker;

    QRTLeafBlock() = default;
    QRTLeafBlock(const QRTLeafBlock& other);
    ~QRTLeafBlock() = default;

    mutable std::atomic<int> _references = 1;
};
