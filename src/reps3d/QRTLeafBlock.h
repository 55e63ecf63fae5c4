#pragma once

#include "foundation/QRT4x4Matrix.h"
#include "foundation/QRTLeafContent.h"
#include "foundation/QRTRep.h"

#include <atomic>
#include <span>
#include <vector>

class QRT3DBagRep;

/// The simple leaves of a bag, packed side by side, so that a frame culls and records them without visiting each. It never
/// changes: what changes below the bag makes a new one. Frames that read it hold it.
///
/// A leaf is simple when its look follows from itself alone: a leaf rep that tells its content, or a plain bag that places
/// one such rep and may lend it colours and line looks. Hidden children are left out.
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
    };
    /// What a bag lends to the rep that it places. 0: nothing.
    struct Look
    {
        int inheritance;
        QRTGraphicAttributeSet attributes;
    };
    /// What a stream ends with when all leaves are drawn.
    struct Last
    {
        std::uint32_t stream, leaf;
        const QRTLeafPiece* piece;
    };
    static constexpr std::uint32_t NoLook = 0xFFFFFFFF;

    static QRTLeafBlock* Create(const QRT3DBagRep& bag); ///< with one reference
    QRTLeafBlock(const QRTLeafBlock&) = delete;
    QRTLeafBlock& operator=(const QRTLeafBlock&) = delete;

    void AddRef() const { ++_references; }
    void Release() const
    {
        if (--_references == 0)
            delete this;
    }
    std::uint32_t GetCount() const { return static_cast<std::uint32_t>(matrices.size()); }

    /// The piece that a stream ends with, and its leaf; null: none goes there. `chosen` empty: all leaves.
    const QRTLeafPiece* FindLastPiece(std::uint32_t stream, std::span<const std::uint32_t> chosen,
                                      std::uint32_t& leaf) const;

    const std::uint64_t number; ///< that no other block ever has

    // Of each leaf. Spheres stand in the frame of the bag's children; their arrays are padded to whole groups of four.
    std::vector<float> x, y, z, radius;
    std::vector<QRT4x4Matrix> matrices;
    std::vector<std::uint32_t> contents, looks; ///< numbers of the lists below
    std::vector<std::uint32_t> places;          ///< among the children, ascending

    std::vector<Content> sharedContents;
    std::vector<Look> sharedLooks;
    std::uint64_t streams = 0;         ///< that the contents go into, a bit each
    std::vector<Last> lasts;           ///< one for each of them
    std::uint32_t mostPieces = 0;      ///< of one leaf
    bool areAllPlaced = true;          ///< no matrix is the identity
    std::vector<std::uint32_t> others; ///< places of the children that need a visit of their own, ascending

    // Round all leaves
    QRTMathPointf center;
    float outerRadius = 0, smallestRadius = 0;

private:
    class Builder;

    QRTLeafBlock();
    ~QRTLeafBlock() = default;

    mutable std::atomic<int> _references = 1;
};
