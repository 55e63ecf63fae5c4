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

/// Of leaves that are culled together: a sphere round all, and the radii of the smallest and the largest.
struct QRTLeafBounds
{
    static constexpr float Large = 3e38f;

    QRTMathPointf center;
    float outerRadius = 0, smallestRadius = Large, largestRadius = 0; ///< of none

    void Add(const QRTLeafBounds& others, const QRT4x4Matrix* matrix); ///< null: they stand in the same frame
};

/// The simple leaves of a bag, packed side by side, so that a frame culls and records them without visiting each. Frames
/// that read it hold it, and what they hold never changes.
///
/// A leaf is simple when its look follows from itself alone: a rep that tells its content, by itself or in a plain bag that
/// places a few of them and may lend them a material, colours and line looks. While it is hidden, or lowlighted and so
/// visited by itself, it is absent: it keeps its place here, and its neighbours theirs.
///
/// Of leaves with levels of detail all are here: who draws them chooses, so that a view that turns changes nothing.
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
        std::vector<QRTLeafPiece> borders; ///< of a highlighted part whose faces don't show
        std::uint64_t streams = 0;         // of the runs, a bit each
        std::uint64_t thicknesses = 0;     // of lines in depth, a bit each
        bool hasMarkers = false;
        bool isPartial = false;      // the form leaves out some of what the rep holds, beside edges of its faces
        std::uint32_t colouring = 0; // see QRTLeafForm
        std::shared_ptr<const QRTLeafLevels> levels; // null: one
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
        std::span<const QRTLeafPiece> GetWalls() const { return borders.empty() ? pieces : borders; } ///< and others
    };
    /// What a bag lends to the reps that it places.
    struct Look
    {
        int inheritance = 0; ///< 0: nothing
        QRTGraphicAttributeSet attributes;

        bool operator==(const Look&) const = default;
        bool HasSameLines(const Look& other) const; ///< what is lent to lines beside a colour
    };

    /// What stays while leaves only move, come, go and change their colour.
    struct Kinds
    {
        ~Kinds();

        std::uint64_t number = 0;            ///< that no other kinds ever have
        std::vector<std::uint32_t> contents; ///< of each leaf: numbers of the list below
        std::vector<std::uint32_t> places;   ///< among the children, ascending; those of one bag share theirs
        std::vector<std::shared_ptr<const Content>> sharedContents; ///< with other blocks too
        QRTLayerSet layers;                                         ///< of all that was looked at
        std::uint64_t streams = 0;                                  ///< that the contents go into, a bit each
        std::uint64_t thicknesses = 0;                              ///< of lines, a bit each
        std::uint32_t mostPieces = 0;                               ///< of one leaf
        std::uint32_t mostOfChild = 0; ///< leaves: children that hold more have blocks of their own
        bool hasMarkers = false;
        bool hasLevels = false; ///< of detail
    };
    /// A child that stands between the leaves. A plain bag does nothing but place what it holds.
    struct Other
    {
        std::uint32_t place;
        QRT3DBagRep* plainBag = nullptr;      // null: it needs a visit of its own
        const QRT4x4Matrix* matrix = nullptr; // of the bag
        QRTLeafPacker* packer = nullptr;      // of its children
        bool isLarge = false;                 // whatever looks change below it, this block can't hold it

        bool IsPlaced() const { return matrix && !matrix->IsIdentity(); }
    };

    /// Adds the numbers of kinds that ended since this was asked last, for who keeps something of them; 0: of any. Answers the
    /// `since` of the next time; the first one is 0.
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
    const Look* GetLook(std::uint32_t leaf) const ///< null: nothing is lent
    {
        return looks.empty() || !looks[leaf].inheritance ? nullptr : &looks[leaf];
    }
    QRTGraphicMaterial* GetMaterial(std::uint32_t leaf) const ///< of its surfaces; null: none, or none is shown
    {
        return materials.empty() ? nullptr : materials[leaf];
    }
    void SetLook(std::uint32_t leaf, const Look& look);
    void SetMaterial(std::uint32_t leaf, QRTGraphicMaterial* material);

    std::uint32_t CountBefore(std::uint32_t place) const ///< leaves
    {
        return static_cast<std::uint32_t>(std::ranges::lower_bound(kinds->places, place) - kinds->places.begin());
    }
    bool Holds(std::uint32_t place) const ///< the child there has leaves here, and needs no visit
    {
        const std::uint32_t leaf = CountBefore(place);
        return leaf < count && kinds->places[leaf] == place &&
               !std::ranges::binary_search(others, place, {}, &Other::place);
    }
    /// That these leaves draw into, a bit each. None of those with numbers is absent.
    std::uint64_t GetStreams(const QRTChosenLeaves& chosen) const;

private:
    mutable std::atomic<int> _references = 1;

public:
    // What frames in which all is seen read stands first, so that it lies together.
    std::uint32_t count = 0;       ///< of leaves
    std::uint64_t number = 0;      ///< of the kinds
    std::uint32_t version = 0;     ///< of places and colours: the next one has the next number
    bool areAllPlaced = true;      ///< no matrix is the identity
    bool areAlike = false;         ///< each leaf draws into all of the streams
    std::uint64_t streams = 0;     ///< that the leaves draw into, a bit each
    std::uint64_t thicknesses = 0; ///< of lines that may be there, a bit each
    QRTLeafBounds bounds;
    std::vector<Other> others; ///< ascending

    std::shared_ptr<const Kinds> kinds;
    std::vector<std::uint32_t> moved;           ///< leaves that moved, came or went since the version before
    std::vector<std::uint32_t> recoloured;      ///< … that have another colour or material
    std::vector<Look> looks;                    ///< of each leaf; empty: nothing is lent to any
    std::vector<QRTGraphicMaterial*> materials; ///< the same
    QRTSphereArray spheres;                     ///< of each leaf, in the frame of the bag's children
    QRTLeafMatrices matrices;                   ///< of each leaf
    QRTSphereArray otherSpheres;                ///< of the plain bags; all that need a visit are everywhere

private:
    friend class QRTLeafPacker;

    QRTLeafBlock() = default;
    QRTLeafBlock(const QRTLeafBlock& other);
    ~QRTLeafBlock() = default;
};
