#pragma once

#include "CellLists.h"
#include "Covers.h"

namespace HiddenLines {

/// A triangle that hides what lies behind it.
struct Face
{
    float depth; // of its nearest corner
    std::uint32_t part, triangle;
    auto operator<=>(const Face&) const = default;
};

/// A straight stretch of a line in camera space.
struct Stretch
{
    QRTMathVector from, to;
    double sag;
    std::uint32_t part;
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

    FaceGrid(const Covers& covers, std::span<const View> views, double tolerance, const std::vector<Faces>& faces);

private:
    friend class Search;

    const Covers& _covers;
    const std::span<const View> _views;
    const double _tolerance;
    CellLists<Face> _below; // the nearest ones first
};

/// Looks for what hides one line after the other. Lines that lie together meet the same faces, so it keeps some.
class Search
{
public:
    explicit Search(const FaceGrid& grid) : _grid(grid), _shadows(KeptCount) {}

    /// Where the stretch is hidden: parts of 0 to 1 in any order, which may overlap.
    const std::vector<Interval>& FindHidden(const Stretch& stretch);

private:
    static constexpr std::uint32_t KeptCount = 2048;

    /// The room behind a triangle: between three planes through its sides and the eye, and behind its own.
    struct Shadow
    {
        std::uint32_t part = ~0u, triangle = 0;
        double sag, offset;
        QRTMathVector normal; // towards the eye
        std::array<QRTMathVector, 3> sides;
    };
    struct Line // between the rays on which its ends are seen
    {
        const Stretch& stretch;
        QRTMathVector from, to;
    };

    const Shadow& GetShadow(const Face& face);
    void FindInCell(std::size_t cell, const Line& line, const Interval& within);
    bool Hides(const Shadow& shadow, const Line& line, Interval& within) const;

    const FaceGrid& _grid;
    std::vector<Shadow> _shadows;
    std::vector<Interval> _hidden;
};

} // namespace HiddenLines
