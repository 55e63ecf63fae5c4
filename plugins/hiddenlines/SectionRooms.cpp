#include "Cut.h"

#include "clipping/PolygonCuts.h"
#include "hlr/QRTVisHLRClippingVolume.h"

#include <algorithm>
#include <utility>

namespace HiddenLines {
namespace {

using QRTInternal::HalfSpace;

/// What sections keep, in rooms that stand face to face: each wall is a cut or a seam all over.
class SectionRooms
{
public:
    explicit SectionRooms(const QRTVisHLRClippingVolumeBySections& volume)
        : _tree(volume.GetTree()),
          _middle(volume.GetBoundingSphere().GetCenter()),
          _reach(volume.GetBoundingSphere().GetRadius()),
          _hair(Hair * _reach)
    {}

    std::vector<Room> Get()
    {
        std::vector<HalfSpace> walls;
        AddBelow(0, walls);
        return std::move(_rooms);
    }

private:
    using Line = std::array<QRTMathPoint, 2>;

    HalfSpace GetWall(std::int32_t node, bool isAbove) const
    {
        const double* const plane = _tree.nodes[node].plane;
        const HalfSpace below{{plane[0], plane[1], plane[2]}, plane[3]};
        return isAbove ? below.GetOther() : below;
    }

    /// The kept ends of the tree below a node, to which these walls lead.
    void AddBelow(std::int32_t node, std::vector<HalfSpace>& walls)
    {
        if (node < 0) {
            if (node == QRTSectionTree::Kept)
                AddRoom(walls);
            return;
        }
        for (const bool isAbove : {false, true}) {
            walls.push_back(GetWall(node, isAbove));
            AddBelow(isAbove ? _tree.nodes[node].above : _tree.nodes[node].below, walls);
            walls.pop_back();
        }
    }

    /// Where a wall is partly a cut and partly a seam the room becomes two.
    void AddRoom(std::vector<HalfSpace>& walls)
    {
        Room room;
        for (const HalfSpace& wall : walls) {
            if (GetSide(walls, wall, Far * _reach).empty())
                continue; // others end the room before it
            const QRTInternal::Polygon side = GetSide(walls, wall, _reach);
            const std::int32_t beyond = side.empty() ? QRTSectionTree::Removed : AskBeyond(side, wall);
            if (beyond >= 0) {
                for (const bool isAbove : {false, true}) {
                    walls.push_back(GetWall(beyond, isAbove));
                    AddRoom(walls);
                    walls.pop_back();
                }
                return;
            }
            CutPlane& cut =
                room.emplace_back(QRTMathPlane(GetOrigin(wall), -wall.outwards), beyond == QRTSectionTree::Kept);
            for (std::size_t i = 0; cut.isSeam && i < side.size(); ++i)
                if (const Line line{side[i], side[(i + 1) % side.size()]}; IsCorner(line))
                    cut.corners.push_back(line);
        }
        _rooms.push_back(std::move(room));
    }

    QRTMathPoint GetOrigin(const HalfSpace& wall) const { return _middle - wall.outwards * wall.Measure(_middle); }

    /// What a room has of a wall, so far from its origin.
    QRTInternal::Polygon GetSide(const std::vector<HalfSpace>& walls, const HalfSpace& wall, double reach) const
    {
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
                const double height = below.Measure(corner + wall.outwards * _hair);
                low = std::min(low, height);
                high = std::max(high, height);
                sum += height;
            }
            if (low < -2 * _hair && high > 2 * _hair)
                break;
            node = sum > 0 ? _tree.nodes[node].above : _tree.nodes[node].below;
        }
        return node;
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
            const QRTMathVector out = below.outwards * _hair,
                                aside = (below.outwards ^ along) * (Aside * _hair / along.Length());
            for (const QRTMathPoint& beside : {middle + aside, middle - aside})
                if (const bool isBelowKept = isKept(beside - out); isBelowKept != isKept(beside + out))
                    cuts.push_back(isBelowKept ? below.outwards : -below.outwards);
        }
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

std::vector<Room> GetRooms(const QRTVisHLRClippingVolumeBySections& volume)
{
    return SectionRooms(volume).Get();
}

} // namespace HiddenLines
