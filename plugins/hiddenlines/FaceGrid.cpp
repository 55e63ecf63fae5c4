#include "FaceGrid.h"

namespace HiddenLines {

FaceGrid::FaceGrid(const Covers& covers, std::span<const View> views, double tolerance, const std::vector<Faces>& faces)
    : _covers(covers), _views(views), _tolerance(tolerance), _below(covers.GetCells().GetCount())
{
    _below.Fill([&](auto use) {
        ForAll(faces.size(), [&](std::size_t i) {
            for (const auto& [cell, face] : faces[i])
                use(cell, face);
        });
    });
}

// --- Stretches -------------------------------------------------------------------------------------------------------

void FaceGrid::FindHidden(const Stretch& stretch, std::vector<Interval>& hidden) const
{
    const Cells& cells = _covers.GetCells();
    const Projection& projection = cells.GetProjection();
    const auto getPlaceInSpace = [&](double onPicture) {
        return projection.GetPlaceInSpace(stretch.from, stretch.to, onPicture);
    };
    constexpr double Overlap = 1e-9;
    cells.ForEachAlong(
        projection.Project(stretch.from), projection.Project(stretch.to), [&](int x, int y, double from, double to) {
            FindInCell(cells.GetNumber(x, y), stretch,
                       {std::max(getPlaceInSpace(from) - Overlap, 0.0), std::min(getPlaceInSpace(to) + Overlap, 1.0)},
                       hidden);
        });
}

void FaceGrid::FindInCell(std::size_t cell, const Stretch& stretch, const Interval& within,
                          std::vector<Interval>& hidden) const
{
    const double startDepth = -stretch.from.z, change = stretch.from.z - stretch.to.z;
    const auto [nearest, farthest] =
        std::minmax({startDepth + within.begin * change, startDepth + within.end * change});
    if (_covers.Hide(cell, static_cast<float>(nearest))) {
        hidden.push_back(within);
        return;
    }
    Interval open = within; // what lies outside of it is hidden
    for (const Face& face : _below[cell]) {
        if (face.depth >= farthest)
            return;
        Interval found = open;
        if (!Hides(face, stretch, found))
            continue;
        hidden.push_back(found);
        if (found.begin <= open.begin)
            open.begin = found.end;
        else if (found.end >= open.end)
            open.end = found.begin;
        if (open.begin >= open.end)
            return;
    }
}

/// Keeps the part of an interval in which a linear value is above 0, or 0. The values are those at 0 and 1.
static bool Narrow(Interval& interval, double start, double end)
{
    if (start < 0 && end < 0)
        return false;
    if (start < 0)
        interval.begin = std::max(interval.begin, start / (start - end));
    else if (end < 0)
        interval.end = std::min(interval.end, start / (start - end));
    return interval.begin < interval.end;
}

/// The shadow of a triangle lies between three planes through its sides and the eye, behind its own plane.
bool FaceGrid::Hides(const Face& face, const Stretch& stretch, Interval& within) const
{
    const View& view = _views[face.part];
    const Corners rounded = view.GetCorners(face.triangle);
    const std::array corners{QRTMathVector(rounded[0]), QRTMathVector(rounded[1]), QRTMathVector(rounded[2])};
    const auto& [a, b, c] = corners;
    const Projection& projection = _covers.GetCells().GetProjection();
    QRTMathVector normal = (b - a) ^ (c - a);
    const double facing = projection.GetFacing(normal, a);
    const double turn = facing < 0 ? -1 : 1;
    if (facing == 0)
        return false;
    for (int i = 0; i < 3; ++i) {
        // Neighbours get the same numbers with the other sign, so nothing shines through between them
        const QRTMathVector &from = corners[i], &to = corners[(i + 1) % 3];
        double start, end;
        if (projection.isPerspective) {
            const QRTMathVector plane = to ^ from;
            start = plane * stretch.from;
            end = plane * stretch.to;
        } else {
            const double x = from.y - to.y, y = to.x - from.x, offset = from.x * to.y - from.y * to.x;
            start = x * stretch.from.x + y * stretch.from.y + offset;
            end = x * stretch.to.x + y * stretch.to.y + offset;
        }
        if (!Narrow(within, turn * start, turn * end))
            return false;
    }
    normal *= turn / normal.Length();
    const double tolerance =
        _tolerance +
        (face.part == stretch.part ? 0 : view.GetShape().sags[face.triangle] * view.GetScaling() + stretch.sag);
    const double start = (a - stretch.from) * normal - tolerance, end = (a - stretch.to) * normal - tolerance;
    return (start > 0 || end > 0) && Narrow(within, start, end);
}

} // namespace HiddenLines
