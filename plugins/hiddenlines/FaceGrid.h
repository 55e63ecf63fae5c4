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

    /// Where the stretch is hidden: parts of 0 to 1 in any order, which may overlap.
    void FindHidden(const Stretch& stretch, std::vector<Interval>& hidden) const;

private:
    void FindInCell(std::size_t cell, const Stretch& stretch, const Interval& within,
                    std::vector<Interval>& hidden) const;
    bool Hides(const Face& face, const Stretch& stretch, Interval& within) const;

    const Covers& _covers;
    const std::span<const View> _views;
    const double _tolerance;
    CellLists<Face> _below; // the nearest ones first
};

} // namespace HiddenLines
