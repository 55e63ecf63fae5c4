#pragma once

#include "Cells.h"

#include <cstdint>
#include <vector>

namespace HiddenLines {

/// A triangle that hides what lies behind it, in camera space.
struct Face
{
    Corners corners;
    float sag;
    std::uint32_t part;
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
    FaceGrid(const Cells& cells, double tolerance);

    const Cells& GetCells() const { return _cells; }

    /// All that lies deeper in this cell is hidden. Any thread may say so, before there are faces.
    void Cover(int x, int y, float depth);
    bool IsCovered(int x, int y, float nearest) const { return nearest > _covers[_cells.GetNumber(x, y)]; }
    bool IsCovered(const Corners& corners) const;
    void SetFaces(std::vector<Face> faces);

    /// Where the stretch is hidden: parts of 0 to 1 in any order, which may overlap.
    void FindHidden(const Stretch& stretch, std::vector<Interval>& hidden) const;

private:
    struct Entry
    {
        float depth; // of the nearest corner
        std::uint32_t face;
    };

    void FindInCell(std::size_t cell, const Stretch& stretch, const Interval& within,
                    std::vector<Interval>& hidden) const;
    bool Hides(const Face& face, const Stretch& stretch, Interval& within) const;

    const Cells _cells;
    const double _tolerance;
    std::vector<float> _covers; // for each cell
    std::vector<Face> _faces;
    std::vector<std::uint32_t> _ends; // of each cell's entries, the nearest ones first
    std::vector<Entry> _entries;
};

} // namespace HiddenLines
