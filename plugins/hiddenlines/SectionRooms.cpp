/*
 * Turns a tree of section planes into rooms bounded by walls, covering the space that the tree
 * keeps. The walk down the tree gathers the planes it passes as half-spaces, and a kept end hands
 * them to AddRoom. There the tree is asked what lies just behind each wall: removed space makes it
 * a cut, kept space a seam, and a mixed answer divides the room by the plane that parts it and
 * starts again with both halves. Seams also remember the lines in which cuts meet at an angle.
 * Comparisons allow for a hair, a millionth of the radius of the sphere round what is cut.
 */
#include "Cut.h"

#include "clipping/PolygonCuts.h"
#include "clipping/QRTSectionTree.h"
#include "geometry/QRT3DBoundingSphere.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace HiddenLines {
namespace {

using QRTInternal::HalfSpace;

/// What sections keep, in rooms that stand face to face: each wall is a cut or a seam all over.
class SectionRooms
{
public:
    // The tree is held by reference and has to outlive the object. _hair is computed from _reach,
    // which works because members are initialised in the order in which they are declared below.
    SectionRooms(const QRTSectionTree& tree, const QRT3DBoundingSphere& cut)
        : _tree(tree), _middle(cut.GetCenter()), _reach(cut.GetRadius()), _hair(Hair * _reach)
    {}

    // To be called once, as the rooms are moved out at the end. The walk begins at node 0, so the
    // tree needs a root there.
    std::vector<Room> Get()
    {
        std::vector<HalfSpace> walls;
        AddBelow(0, walls);
        return std::move(_rooms);
    }

private:
    using Line = std::array<QRTMathPoint, 2>;

    // The normal points out of the lower half, so a point above the plane measures positive in it.
    HalfSpace GetWall(std::int32_t node, bool isAbove) const
    {
        const double* const plane = _tree.nodes[node].plane;
        const HalfSpace below{{plane[0], plane[1], plane[2]}, plane[3]};
        return isAbove ? below.GetOther() : below;
    }

    /// The kept ends of the tree below a node, to which these walls lead.
    void AddBelow(std::int32_t node, std::vector<HalfSpace>& walls)
    {
        // Negative numbers are answers, not nodes. An answer other than Kept ends the branch
        // without a room.
        if (node < 0) {
            if (node == QRTSectionTree::Kept)
                AddRoom(walls);
            return;
        }
        for (const bool isAbove : {false, true}) {
            const HalfSpace wall = GetWall(node, isAbove);
            const auto isWall = [&](const HalfSpace& space) {
                return std::ranges::any_of(walls, [&](const HalfSpace& known) { return AreSame(known, space); });
            };
            if (isWall(wall.GetOther())) // all lies on the other side
                continue;
            // A plane met again is followed but not stacked twice. What was pushed here is popped
            // after the descent, so the caller finds its walls unchanged.
            const bool isNew = !isWall(wall);
            if (isNew)
                walls.push_back(wall);
            AddBelow(isAbove ? _tree.nodes[node].above : _tree.nodes[node].below, walls);
            if (isNew)
                walls.pop_back();
        }
    }

    /// Several filters may cut along one plane.
    bool AreSame(const HalfSpace& a, const HalfSpace& b) const
    {
        // The turn of the normals counts by what it moves at the edge of the sphere. With a reach
        // of 100 a hair is 1e-4: normals 1e-6 apart give 1e-4, an offset of 5e-5 makes it 1.5e-4,
        // and that is within two hairs.
        return (a.outwards - b.outwards).Length() * _reach + std::abs(a.Measure(_middle) - b.Measure(_middle)) <=
               2 * _hair;
    }

    /// Where a wall is partly a cut and partly a seam the room becomes two, and where cuts meet in a part of its border alone.
    void AddRoom(std::vector<HalfSpace>& walls)
    {
        Room room;
        // Both halves work out their walls anew, so the room begun here is dropped. As push_back
        // may move the walls, the loop's reference to one is no longer valid afterwards: whoever
        // divides has to return at once.
        const auto divide = [&](std::int32_t node) {
            for (const bool isAbove : {false, true}) {
                walls.push_back(GetWall(node, isAbove));
                AddRoom(walls);
                walls.pop_back();
            }
        };
        for (const HalfSpace& wall : walls) {
            // Of the walls x <= 1 and x <= 5 the second has nothing left after clipping and is
            // skipped. Without the wide look it could not be told from a wall that merely lies
            // outside the sphere.
            if (GetSide(walls, wall, Far * _reach).empty())
                continue; // others end the room before it
            const QRTInternal::Polygon side = GetSide(walls, wall, _reach);
            // A wall out of the sphere's reach counts as a cut. AskBeyond must not get an empty
            // side: its sum would stay 0 and lead below at every node.
            const std::int32_t beyond = side.empty() ? QRTSectionTree::Removed : AskBeyond(side, wall);
            if (beyond >= 0)
                return divide(beyond);
            // The normal is reversed and points into the room.
            CutPlane& cut =
                room.emplace_back(QRTMathPlane(GetOrigin(wall), -wall.outwards), beyond == QRTSectionTree::Kept);
            // Cuts skip this loop. The polygon is closed: of four corners the last line runs from
            // 3 back to 0.
            for (std::size_t i = 0; cut.isSeam && i < side.size(); ++i) {
                const Line line{side[i], side[(i + 1) % side.size()]};
                if (const std::int32_t end = FindEndOfCorner(line); end >= 0)
                    return divide(end);
                if (IsCorner(line))
                    cut.corners.push_back(line);
            }
        }
        if (!room.empty() || walls.empty()) // else nothing lies between them
            _rooms.push_back(std::move(room));
    }

    // The foot of the perpendicular from the sphere's middle. A square that extends one reach to
    // each side of it covers all that the sphere has of the wall.
    QRTMathPoint GetOrigin(const HalfSpace& wall) const { return _middle - wall.outwards * wall.Measure(_middle); }

    /// What a room has of a wall, so far from its origin.
    QRTInternal::Polygon GetSide(const std::vector<HalfSpace>& walls, const HalfSpace& wall, double reach) const
    {
        // The wall is recognised by its address, so it must be an element of walls: a copy would
        // be clipped against its own plane.
        const QRTMathPoint origin = GetOrigin(wall);
        const QRTMathPlane plane(origin, wall.outwards);
        const QRTMathVector u = QRTMathVector(plane.GetFirstDirection()) * reach,
                            v = QRTMathVector(plane.GetSecondDirection()) * reach;
        QRTInternal::Polygon side{origin - u - v, origin + u - v, origin + u + v, origin - u + v};
        for (const HalfSpace& other : walls)
            if (&other != &wall)
                QRTInternal::Clip(side, other);
        QRTMathVector size;
        double length = 0;
        for (std::size_t i = 2; i < side.size(); ++i) {
            size += (side[i - 1] - side[0]) ^ (side[i] - side[0]);
            length = std::max({length, side[i - 1].DistanceTo(side[0]), side[i].DistanceTo(side[0])});
        }
        // size is twice the area, so this drops slivers. With a hair of 1e-6 a strip 2 long and
        // 1e-7 wide has 4e-7 against 2e-6 and goes. Fewer than three corners leave 0 and go as
        // well.
        return size.Length() > _hair * length ? side : QRTInternal::Polygon();
    }

    /// An answer of the tree, or the node that parts what lies there.
    std::int32_t AskBeyond(const QRTInternal::Polygon& side, const HalfSpace& wall) const
    {
        std::int32_t node = 0;
        while (node >= 0) {
            const HalfSpace below = GetWall(node, false);
            double low = 0, high = 0, sum = 0;
            for (const QRTMathPoint& corner : side) {
                // The step of one hair across the wall gives the corners a clear sign at the
                // wall's own plane, where they would otherwise measure about 0.
                const double height = below.Measure(corner + wall.outwards * _hair);
                low = std::min(low, height);
                high = std::max(high, height);
                sum += height;
            }
            // Both sides have to be exceeded by two hairs, or rounding at a border that merely
            // touches the plane would divide the room.
            if (low < -2 * _hair && high > 2 * _hair)
                break;
            node = sum > 0 ? _tree.nodes[node].above : _tree.nodes[node].below;
        }
        return node;
    }

    /// The node behind which a line is a corner no more, or begins to be one.
    std::int32_t FindEndOfCorner(const Line& line) const
    {
        struct Crossing
        {
            double place;
            std::int32_t node;
        };
        std::vector<Crossing> crossings;
        int along = 0; // planes in which it lies
        for (std::int32_t node = 0; node < static_cast<std::int32_t>(_tree.nodes.size()); ++node) {
            const HalfSpace below = GetWall(node, false);
            const double from = below.Measure(line[0]), to = below.Measure(line[1]);
            along += std::max(std::abs(from), std::abs(to)) <= 2 * _hair;
            // Crossings next to an end are ignored, as they would split off next to nothing.
            // Heights of -1 and 3 cross at -1 / (-1 - 3) = 0.25 of the line.
            if (from * to < 0 && std::min(std::abs(from), std::abs(to)) > 2 * _hair)
                crossings.push_back({from / (from - to), node});
        }
        // Kept is negative and here means that no node ends the corner. Two planes have to share
        // the line before cuts can meet in it.
        if (along < 2 || crossings.empty())
            return QRTSectionTree::Kept;
        std::ranges::sort(crossings, {}, &Crossing::place);
        crossings.push_back({1, QRTSectionTree::Kept});
        const QRTMathVector way = line[1] - line[0];
        const auto isCorner = [&](double from, double to) {
            return IsCorner({line[0] + way * from, line[0] + way * to});
        };
        const bool isFirst = isCorner(0, crossings[0].place);
        // The stretch before the first crossing sets the measure. The node returned is the one at
        // which the first differing stretch begins, and stretches of up to 50 hairs are too short
        // to ask about.
        for (std::size_t i = 1; i < crossings.size(); ++i)
            if (const auto [from, node] = crossings[i - 1]; (crossings[i].place - from) * way.Length() > Aside * _hair)
                if (isCorner(from, crossings[i].place) != isFirst)
                    return node;
        return QRTSectionTree::Kept;
    }

    /// The cuts that meet in the line turn there.
    bool IsCorner(const Line& line) const
    {
        const QRTMathVector along = line[1] - line[0];
        const QRTMathPoint middle = line[0] + along * 0.5;
        const auto isKept = [&](const QRTMathPoint& point) { return _tree.Ask(point) == QRTSectionTree::Kept; };
        std::vector<QRTMathVector> cuts; // what points out of them
        for (std::int32_t node = 0; node < static_cast<std::int32_t>(_tree.nodes.size()); ++node) {
            const HalfSpace below = GetWall(node, false);
            if (std::ranges::any_of(line, [&](const auto& end) { return std::abs(below.Measure(end)) > 2 * _hair; }))
                continue;
            // The tree is asked just below and just above the plane, 50 hairs to either side of
            // the line. So far out, other planes through the line are well over a hair away unless
            // they are nearly parallel.
            const QRTMathVector out = below.outwards * _hair,
                                aside = (below.outwards ^ along) * (Aside * _hair / along.Length());
            for (const QRTMathPoint& beside : {middle + aside, middle - aside})
                if (const bool isBelowKept = isKept(beside - out); isBelowKept != isKept(beside + out))
                    cuts.push_back(isBelowKept ? below.outwards : -below.outwards);
        }
        // The cuts are compared with the first one. Without any cut the predicate never runs, so
        // front is not called on an empty list.
        return std::ranges::any_of(cuts, [&](const auto& cut) { return cut * cuts.front() <= SmoothTurn; });
    }

    static constexpr double Far = 1e3, Hair = 1e-6; // in reaches
    static constexpr double Aside = 50;             // in hairs

    const QRTSectionTree& _tree;
    const QRTMathPoint _middle;
    const double _reach, _hair; // of the sphere round what is cut
    std::vector<Room> _rooms;
};

} // namespace

std::vector<Room> GetRooms(const QRTSectionTree& tree, const QRT3DBoundingSphere& cut)
{
    return SectionRooms(tree, cut).Get();
}

} // namespace HiddenLines
