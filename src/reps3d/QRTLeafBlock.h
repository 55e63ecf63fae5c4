#pragma once

#include "foundation/QRTLayerTable.h"
#include "foundation/QRTLeafContent.h"
#include "foundation/QRTRep.h"
#include "geometry/QRT4x4Matrix.h"
#include "geometry/QRTFourSpheres.h"
#include "primitives3d/SolidWalls.h"
#include "reps3d/QRTLeafLevels.h"
#include "reps3d/QRTLeafMatrices.h"
#include "reps3d/QRTLeafRun.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <span>
#include <vector>

class QRT3DBagRep;
class QRTGraphicMaterial;
class QRTLeafPacker;

/// The bounds of leaves that are culled together: a sphere round all of them, and the radii of the smallest and the largest one.
struct QRTLeafBounds
{
    static constexpr float Large = 3e38f;

    QRTMathPointf center;
    float outerRadius = 0, smallestRadius = Large, largestRadius = 0; ///< at first these are the bounds of no leaf

    void Add(const QRTLeafBounds& others, const QRT4x4Matrix* matrix); ///< null: the others stand in the same frame
};

/// The simple leaves of a bag, packed side by side, so that a frame culls and records them without visiting each. Frames
/// that read it hold it, and what they hold never changes.
///
/// A leaf is simple when its look follows from itself alone: a rep that tells its content, by itself or in a plain bag that
/// places a few of them and may lend them a material, colours and line looks. While it is hidden, or lowlighted and so
/// visited by itself, it is absent: it keeps its place here, and its neighbours theirs.
///
/// A leaf with levels of detail has all of them here. Whoever draws it chooses one, so that the block stays as it is while the
/// view turns.
struct QRTLeafBlock
{
    /// What many leaves may have in common: the primitives of the rep that they place, stream by stream.
    struct Content
    {
        struct Run // pieces that go into the same stream of a display list
        {
            std::uint32_t stream, end;
        };
        std::vector<QRTLeafPiece> pieces;
        std::vector<Run> runs;
        std::vector<QRTLeafPiece> borders; ///< the borders of a highlighted part whose faces don't show
        std::uint64_t streams = 0;         // the streams into which the runs go, a bit for each
        std::uint64_t thicknesses = 0;     // the thicknesses of lines that are tested in depth, a bit for each
        bool hasMarkers = false;
        bool isPartial = false;      // the form leaves out some of what the rep holds, beside edges of its faces
        std::uint32_t colouring = 0; // as QRTLeafForm::GetColouring answered it
        std::shared_ptr<const QRTLeafLevels> levels; // null: there is one level alone
        QRTInternal::SolidWalls walls;               // among the pieces

        bool DrawsTheSame(const Content& other) const
        {
            return colouring == other.colouring && isPartial == other.isPartial && pieces == other.pieces &&
                   borders == other.borders &&
                   (levels && other.levels ? *levels == *other.levels : levels == other.levels);
        }
        std::span<const QRTLeafPiece> GetPieces(std::uint32_t stream) const;
        std::span<const QRTLeafPiece> GetBorders(std::uint32_t stream) const
        {
            return std::span(borders).first(borders.empty() || borders.front().stream != stream ? 0 : borders.size());
        }
        /// Pieces that contain the walls, and others.
        std::span<const QRTLeafPiece> GetWalls() const { return borders.empty() ? pieces : borders; }
    };
    /// What a bag lends to the reps that it places.
    struct Look
    {
        int inheritance = 0; ///< 0: the bag lends nothing
        QRTGraphicAttributeSet attributes;

        bool operator==(const Look&) const = default;
        bool HasSameLines(const Look& other) const; ///< true: both lend the same to lines, beside a colour
    };

    /// What stays the same as long as leaves only move, come, go and change their colour.
    struct Kinds
    {
        ~Kinds();

        std::uint64_t number = 0;            ///< no other kinds ever have this number
        std::vector<std::uint32_t> contents; ///< the content of each leaf, as its place in the list below
        /// The place of each leaf's child in the bag, ascending. Leaves of the same child have the same place.
        std::vector<std::uint32_t> places;
        /// For each place up to the last one, the number of leaves that end there. Empty: each child is a leaf.
        std::vector<std::uint32_t> ends;
        std::vector<std::shared_ptr<const Content>> sharedContents; ///< other blocks may share them, too
        QRTLayerSet layers;                                         ///< the layers of all that was looked at
        std::uint64_t streams = 0;     ///< the streams into which the contents go, a bit for each
        std::uint64_t thicknesses = 0; ///< the thicknesses of lines, a bit for each
        std::uint32_t mostPieces = 0;  ///< the largest number of pieces in one leaf
        std::uint32_t mostOfChild = 0; ///< children with more leaves than this have blocks of their own
        bool hasMarkers = false;
        bool hasLevels = false; ///< some leaves have levels of detail
    };
    /// A child that has no leaves in the block. A plain bag does nothing but place what it holds.
    struct Other
    {
        std::uint32_t place;
        QRT3DBagRep* plainBag = nullptr;      // null: the child needs a visit of its own
        const QRT4x4Matrix* matrix = nullptr; // the matrix of the bag
        QRTLeafPacker* packer = nullptr;      // the packer of the bag's own children
        bool isLarge = false;                 // it has too many leaves for this block, whatever changes below it

        bool IsPlaced() const { return matrix && !matrix->IsIdentity(); }
    };

    /// Adds the numbers of all kinds that have ended since the last call, for callers that keep something of them; 0 stands for
    /// any number. The answer is `since` for the next call; begin with 0.
    static std::uint64_t GetEnded(std::uint64_t since, std::vector<std::uint64_t>& numbers);

    void AddRef() const { ++_references; }
    void Release() const
    {
        if (--_references == 0)
            delete this;
    }
    bool IsShared() const { return _references > 1; }

    std::uint32_t GetCount() const { return count; }
    QRTChosenLeaves GetAll() const { return {nullptr, 0, count}; }
    bool IsAbsent(std::uint32_t leaf) const { return spheres.GetRadius(leaf) < 0; }
    const Content& GetContent(std::uint32_t leaf) const { return *kinds->sharedContents[kinds->contents[leaf]]; }
    const Look* GetLook(std::uint32_t leaf) const ///< the look that is lent to the leaf; null: none
    {
        return looks.empty() || !looks[leaf].inheritance ? nullptr : &looks[leaf];
    }
    /// The material of its surfaces; null: there is none, or it isn't shown.
    QRTGraphicMaterial* GetMaterial(std::uint32_t leaf) const { return materials.empty() ? nullptr : materials[leaf]; }
    void SetLook(std::uint32_t leaf, const Look& look);
    void SetMaterial(std::uint32_t leaf, QRTGraphicMaterial* material);

    std::uint32_t CountBefore(std::uint32_t place) const ///< the number of leaves whose child stands before this place
    {
        const std::vector<std::uint32_t>& ends = kinds->ends;
        return place == 0 ? 0 : ends.empty() ? std::min(place, count) : place <= ends.size() ? ends[place - 1] : count;
    }
    bool Holds(std::uint32_t place) const ///< true: the child in this place has leaves here, and needs no visit
    {
        const std::uint32_t leaf = CountBefore(place);
        return leaf < count && kinds->places[leaf] == place &&
               !std::ranges::binary_search(others, place, {}, &Other::place);
    }
    /// The streams into which these leaves draw, a bit for each. If they are chosen by their numbers, none of them may be absent.
    std::uint64_t GetStreams(const QRTChosenLeaves& chosen) const;

private:
    mutable std::atomic<int> _references = 1;

public:
    // What a frame reads in which all is seen comes first, so that it lies together.
    std::uint32_t count = 0;       ///< the number of leaves
    std::uint64_t number = 0;      ///< the number of the kinds
    std::uint32_t version = 0;     ///< grows by 1 when leaves have moved, or have other colours
    bool areAllPlaced = true;      ///< no leaf stands at the identity
    bool areAlike = false;         ///< each leaf draws into all of the streams
    std::uint64_t streams = 0;     ///< the streams into which the leaves draw, a bit for each
    std::uint64_t thicknesses = 0; ///< the thicknesses of lines that may be there, a bit for each
    QRTLeafBounds bounds;
    std::vector<Other> others; ///< sorted by their places

    std::shared_ptr<const Kinds> kinds;
    std::vector<std::uint32_t> moved;           ///< leaves that moved, came or went since the version before
    std::vector<std::uint32_t> recoloured;      ///< leaves that got another colour or material since then
    std::vector<Look> looks;                    ///< the look that is lent to each leaf; empty: no leaf has one
    std::vector<QRTGraphicMaterial*> materials; ///< the material of each leaf; empty: no leaf has one
    QRTSphereArray spheres;                     ///< the sphere of each leaf, in the frame of the bag's children
    QRTLeafMatrices matrices;                   ///< the matrix of each leaf
    QRTSphereArray otherSpheres; ///< the spheres of the plain bags. Children that need a visit have endless ones

private:
    friend class QRTLeafPacker;

    QRTLeafBlock() = default;
    QRTLeafBlock(const QRTLeafBlock& other);
    ~QRTLeafBlock() = default;
};
