#pragma once

#include "CellLists.h"
#include "Covers.h"

#include <tuple>

namespace HiddenLines {

/// How far points may have been rounded apart, by how far from the eye they lie.
constexpr double RoundingShare = 1e-6;
inline double GetTolerance(const QRTMathVector& point)
{
    return RoundingShare * std::max({std::abs(point.x), std::abs(point.y), std::abs(point.z)});
}

/// A triangle that hides what lies behind it.
struct Face
{
    float depth; // of its nearest corner
    std::uint32_t part, triangle;
    Footprint footprint{}; // on the cell that lists it

    auto operator<=>(const Face& other) const
    {
        return std::tie(depth, part, triangle) <=> std::tie(other.depth, other.part, other.triangle);
    }
    bool operator==(const Face& other) const { return (*this <=> other) == 0; }
};

/// A straight stretch of a line in camera space.
struct Stretch
{
    QRTMathVector from, to;
    std::uint32_t part;
    std::array<std::uint32_t, 2> triangles; // of the part, that meet in it; None: there are none
    double sag;                             // the larger one of theirs
    std::uint64_t cutOrder = 0;             // of its part, where it is the border of a cut
    QRTMathVector2D outwards{};             // a hair on the picture, from the outline of a round surface
};

struct Interval
{
    double begin, end;
};

/// What hides lines, over a grid on the picture.
class FaceGrid
{
public:
    using Faces = std::vector<std::pair<std::uint32_t, Face>>; // each with a cell that it may touch

    /// Parts that lie less than a hair in others are flush with them.
    FaceGrid(const Covers& covers, std::span<const View> views, double tolerance, double hair,
             const std::vector<Faces>& faces);

private:
    friend class Search;

    const Covers& _covers;
    const std::span<const View> _views;
    const double _tolerance;   // the largest one
    const double _hair;        // at the depth 1 in perspective
    const double _underLabels; // labels lie so high on parts at most, and hide none of the lines round them. The same
    CellLists<Face> _below;    // the nearest ones first
};

/// Looks for what hides one line after the other. Lines that lie together meet the same faces, so it keeps some.
class Search
{
public:
    /// Lines at the back of their part are asked for too, or only those that nothing of a convex part hides.
    Search(const FaceGrid& grid, bool withBacks) : _grid(grid), _withBacks(withBacks), _shadows(KeptCount) {}

    /// Where the stretch is hidden: parts of 0 to 1 in any order, which may overlap.
    const std::vector<Interval>& FindHidden(const Stretch& stretch);

private:
    static constexpr std::uint32_t KeptCount = 2048;

    /// The room behind a triangle: between three planes through its sides and the eye, and behind its own.
    struct Shadow
    {
        std::uint32_t part = ~0u, triangle = 0;
        double tolerance, offset;
        Shape::Sag sag;       // above it is towards the eye
        QRTMathVector normal; // towards the eye
        std::array<QRTMathVector, 3> sides;
        std::array<double, 3> lengths; // of the sides: by how much their product grows with the distance from them
        QRTMathVector2D low, high;     // the ends of the triangle on the picture
        std::uint8_t borders;          // see Shape
        bool isOfLabel, isOfOpaqueLabel;
    };
    struct Line // between the rays on which its ends are seen
    {
        double GetDepth(double place) const { return place * (stretch.from.z - stretch.to.z) - stretch.from.z; }

        const Stretch& stretch;
        QRTMathVector from, to;
        QRTMathVector outerFrom, outerTo; // a hair further out, where it is the outline of a round surface
        double tolerance, hair;
        double beside; // how far from another part's outline it may lie, and is hidden
        double underLabel;
    };
    struct Way // of a line through a cell
    {
        Interval within;
        Footprint footprint{}; // whatever hides it there meets this one
    };

    /// How deep a line may lie behind a face that it touches in truth, but for a part of it where nothing is excused.
    struct Play
    {
        double atEnds, inMiddle;
        Interval except;
    };

    void LookAround(std::uint32_t part);
    bool FindNextAround();
    bool IsBeside(std::uint32_t other);
    bool MayHidePart(const Face& face);
    bool IsPartBehind(const Shadow& shadow, std::uint32_t part) const;
    bool IsPartBefore(const Shadow& shadow, std::uint32_t part) const;

    const Shadow& GetShadow(const Face& face);
    bool FindInCell(std::size_t cell, const Line& line, const Way& way);
    template <class GetNext>
    bool FindAmong(GetNext getNext, const Line& line, const Interval& within);
    bool Hides(const Shadow& shadow, const Line& line, Interval& within);
    bool NarrowToEnds(Interval& within, const Shadow& shadow, const Line& line, double beside) const;
    void FindFalseSteps(std::span<const Face> faces, const Line& line, const Way& way);
    Play GetPlay(const Shadow& shadow, const Line& line);
    Interval FindBelowLabel(const Shadow& shadow, const Line& line) const;
    bool NarrowBelow(Interval& within, double start, double end, const Play& play);
    bool RunsAlong(const Shadow& shadow, const Stretch& stretch) const;
    bool IsOnOtherSide(const Shadow& shadow, const Stretch& stretch);
    bool AreEndsIn(std::uint32_t part, const Line& line);
    bool IsIn(std::uint32_t part, const QRTMathVector& point, double depth, double beside);
    Interval FindBehindOutline(const Shadow& own, bool isAlongFace, const Stretch& stretch) const;

    const FaceGrid& _grid;
    const bool _withBacks;
    std::vector<Shadow> _shadows;

    // What may hide something of a small part is looked for once, and no farther than its lines ask
    std::uint32_t _part = None; // of the last line
    bool _isSmall = false;
    std::vector<Face> _around; // the nearest ones first
    std::vector<Shadow> _shadowsAround;
    std::vector<std::span<const Face>> _ahead; // what wasn't asked for yet, in each cell of the part
    float _farthest = 0;                       // of the part
    struct Neighbour
    {
        std::uint32_t part = None, of = None;
        bool isBeside;
    };
    std::array<Neighbour, 64> _neighbours;
    std::vector<Interval> _hidden;
    std::uint32_t _partAtEnds = None; // that was asked for last, for this stretch
    bool _areEndsIn = false;
    std::uint32_t _partAround = None; // the same, of which these may lie next to the stretch
    std::vector<std::uint32_t> _trianglesAround;
};

} // namespace HiddenLines
