#include "FaceGrid.h"

#include "Parallel.h"

#include <utility>

namespace HiddenLines {

FaceGrid::FaceGrid(const Cells& cells, double tolerance)
    : _cells(cells),
      _tolerance(tolerance),
      _covers(cells.GetCount(), std::numeric_limits<float>::infinity()),
      _ends(cells.GetCount() + 1)
{}

static float GetNearest(const Corners& corners)
{
    return -std::max({corners[0].z, corners[1].z, corners[2].z});
}

void FaceGrid::Cover(int x, int y, float depth)
{
    const std::atomic_ref cover(_covers[_cells.GetNumber(x, y)]);
    for (float former = cover; depth < former && !cover.compare_exchange_weak(former, depth);)
        ;
}

bool FaceGrid::IsCovered(const Corners& corners) const
{
    const float nearest = GetNearest(corners);
    bool isCovered = true;
    _cells.ForEachBelow(corners, [&](int x, int y) { isCovered &= nearest > _covers[_cells.GetNumber(x, y)]; });
    return isCovered;
}

void FaceGrid::SetFaces(std::vector<Face> faces)
{
    _faces = std::move(faces);
    std::vector<std::uint32_t> counts(_cells.GetCount(), 0);
    const auto forEachEntry = [&](auto use) {
        ForAllStretches(_faces.size(), [&](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i) {
                const float nearest = GetNearest(_faces[i].corners);
                _cells.ForEachBelow(_faces[i].corners, [&](int x, int y) {
                    const std::size_t cell = _cells.GetNumber(x, y);
                    if (nearest <= _covers[cell])
                        use(cell, std::atomic_ref(counts[cell]).fetch_add(1, std::memory_order_relaxed),
                            Entry{nearest, static_cast<std::uint32_t>(i)});
                });
            }
        });
    };
    forEachEntry([](std::size_t, std::uint32_t, const Entry&) {});
    for (std::size_t i = 0; i < counts.size(); ++i)
        _ends[i + 1] = _ends[i] + std::exchange(counts[i], 0);
    _entries.resize(_ends.back());
    forEachEntry(
        [&](std::size_t cell, std::uint32_t place, const Entry& entry) { _entries[_ends[cell] + place] = entry; });
    ForAllStretches(counts.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i)
            std::sort(_entries.begin() + _ends[i], _entries.begin() + _ends[i + 1], [](const Entry& a, const Entry& b) {
                return a.depth < b.depth || (a.depth == b.depth && a.face < b.face);
            });
    });
}

// --- Stretches -------------------------------------------------------------------------------------------------------

void FaceGrid::FindHidden(const Stretch& stretch, std::vector<Interval>& hidden) const
{
    const Projection& projection = _cells.GetProjection();
    const auto getPlaceInSpace = [&](double onPicture) {
        return projection.GetPlaceInSpace(stretch.from, stretch.to, onPicture);
    };
    constexpr double Overlap = 1e-9;
    _cells.ForEachAlong(
        projection.Project(stretch.from), projection.Project(stretch.to), [&](int x, int y, double from, double to) {
            FindInCell(_cells.GetNumber(x, y), stretch,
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
    if (nearest > _covers[cell]) {
        hidden.push_back(within);
        return;
    }
    Interval open = within; // what lies outside of it is hidden
    for (std::uint32_t i = _ends[cell]; i < _ends[cell + 1] && _entries[i].depth < farthest; ++i) {
        Interval found = open;
        if (!Hides(_faces[_entries[i].face], stretch, found))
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
    const std::array corners{QRTMathVector(face.corners[0]), QRTMathVector(face.corners[1]),
                             QRTMathVector(face.corners[2])};
    const auto& [a, b, c] = corners;
    const Projection& projection = _cells.GetProjection();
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
    const double tolerance = _tolerance + (face.part == stretch.part ? 0 : face.sag + stretch.sag);
    const double start = (a - stretch.from) * normal - tolerance, end = (a - stretch.to) * normal - tolerance;
    return (start > 0 || end > 0) && Narrow(within, start, end);
}

} // namespace HiddenLines
