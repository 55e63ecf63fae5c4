/*
 * Turns clipping volumes into rooms: each room is a list of planes that bound one convex region,
 * and together the rooms cover what the clipping leaves. A profile becomes a Prism, whose end is
 * triangulated, merged into larger convex polygons and turned into one room per polygon; Combine
 * then intersects these with the rooms found so far. Planes and sections are also gathered in one
 * tree, which is used at the end if there is a section. Walls between two rooms of a prism are
 * marked as seams, since the profile has no side there.
 */
#include "Cut.h"

#include "hlr/QRTVisHLRClippingVolume.h"
#include "shared/Tessellation.h"

#include <cstdint>
#include <map>
#include <memory>

namespace HiddenLines {
namespace {

/// What the lines through a polygon sweep: it lies in a plane, and all lines run side by side or meet in one point.
class Prism
{
public:
    Prism(const float* vertices, int count) ///< so many near points, then as many far ones
        : _cornerCount(count)
    {
        for (int i = 0; i < count; ++i) {
            _near.emplace_back(QRTMathPointf(vertices + 3 * i));
            _far.emplace_back(QRTMathPointf(vertices + 3 * (i + count)));
        }
        // The near end is taken as a scaled copy of the far one. A far side (4, 0, 0) against a
        // near side (2, 0, 0) gives 8 / 16 = 0.5; parallel lines give 1, lines that meet at the
        // near end give 0. A first side without length leaves 1.
        const QRTMathVector side = _far[1 % count] - _far[0];
        if (const double length = side.SquaredLength(); length > 0)
            _scaling = (_near[1 % count] - _near[0]) * side / length;
    }

    std::vector<Room> GetRooms();

private:
    using Polygon = std::vector<std::int32_t>;                                  // corners, counter-clockwise
    using Sides = std::map<std::pair<std::int32_t, std::int32_t>, std::size_t>; // with the polygon to their left

    void Triangulate();
    // The slack grows with the lengths, so a straight run of corners passes in spite of rounding.
    // Needs _flat, which Triangulate fills.
    bool IsConvex(std::int32_t a, std::int32_t b, std::int32_t c) const
    {
        const QRTMathVector2D first = _flat[b] - _flat[a], second = _flat[c] - _flat[b];
        return (first ^ second) >= -1e-9 * (first.SquaredLength() + second.SquaredLength());
    }
    double GetArea(const Polygon& polygon) const ///< twice
    {
        double area = 0;
        for (std::size_t i = 2; i < polygon.size(); ++i)
            area += (_flat[polygon[i - 1]] - _flat[polygon[0]]) ^ (_flat[polygon[i]] - _flat[polygon[0]]);
        return area;
    }
    bool IsSharp(std::int32_t corner) const ///< the polygon turns there
    {
        const auto count = static_cast<std::int32_t>(_cornerCount);
        if (corner >= count) // it crosses itself
            return true;
        QRTMathVector2D to = _flat[corner] - _flat[(corner + count - 1) % count],
                        on = _flat[(corner + 1) % count] - _flat[corner];
        // Compares the cosine of the turn with SmoothTurn, multiplied out so that a side without
        // length causes no division by zero and counts as sharp.
        return to * on <= SmoothTurn * std::sqrt(to.SquaredLength() * on.SquaredLength());
    }
    void Merge(Sides& sides, std::pair<std::int32_t, std::int32_t> side);
    Room MakeRoom(const Polygon& polygon, const Sides& sides) const;

    std::vector<QRTMathPoint> _near, _far;
    std::vector<QRTMathVector2D> _flat; // the far ones in their plane
    std::size_t _cornerCount;           // of the polygon; others were added where it crosses itself
    double _scaling = 1;                // from the far end to the near one
    std::vector<Polygon> _polygons;     // that fill the prism's end
};

void Prism::Triangulate()
{
    QRTMathVector normal;
    for (std::size_t i = 1; i + 1 < _far.size(); ++i)
        normal += (_far[i] - _far[0]) ^ (_far[i + 1] - _far[0]);
    const QRTMathPlane plane(_far[0], normal);
    std::vector<float> points;
    for (const QRTMathPoint& corner : _far) {
        double u, v;
        plane.Project(corner, u, v);
        points.insert(points.end(), {static_cast<float>(u), static_cast<float>(v)});
    }
    const auto size = static_cast<std::int32_t>(_far.size());
    const QRTInternal::TriangulatedContours filled =
        QRTInternal::FillContours(points.data(), 1, &size, QRTInternal::FillRule::Odd);
    points.insert(points.end(), filled.newPoints.begin(), filled.newPoints.end());
    for (std::size_t i = 0; i < points.size(); i += 2) {
        _flat.emplace_back(points[i], points[i + 1]);
        // _far grows with each new point and keeps pace with i: with 4 corners, i = 8 adds number
        // 4 and i = 10 adds number 5.
        if (i / 2 < _far.size())
            continue;
        _far.push_back(plane.GetOrigin() + QRTMathVector(plane.GetFirstDirection()) * points[i] +
                       QRTMathVector(plane.GetSecondDirection()) * points[i + 1]);
        _near.push_back(_near[0] + (_far.back() - _far[0]) * _scaling);
    }
    double area = 0;
    for (std::size_t i = 0; i + 2 < filled.vertices.size(); i += 3) {
        // FillContours counts vertices from 1.
        _polygons.push_back({filled.vertices[i] - 1, filled.vertices[i + 1] - 1, filled.vertices[i + 2] - 1});
        area += GetArea(_polygons.back());
    }
    if (area < 0) // all turn the same way; those without an area join the sides of others
        for (Polygon& triangle : _polygons)
            std::swap(triangle[1], triangle[2]);
}

/// The polygons on both sides become one, if it is convex.
void Prism::Merge(Sides& sides, std::pair<std::int32_t, std::int32_t> side)
{
    const auto [from, to] = side;
    const auto own = sides.find({from, to}), twin = sides.find({to, from});
    // Once earlier merges have put both polygons together, the side has the same polygon on either
    // hand and there is nothing to join.
    if (own == sides.end() || twin == sides.end() || own->second == twin->second)
        return;
    Polygon &left = _polygons[own->second], &right = _polygons[twin->second];
    std::ranges::rotate(left, std::ranges::find(left, to));     // … from
    std::ranges::rotate(right, std::ranges::find(right, from)); // … to
    // Joining changes the angle at just two corners, the ends of the common side, so testing these
    // two keeps the result convex.
    if (!IsConvex(left[left.size() - 2], from, right[1]) || !IsConvex(right[right.size() - 2], to, left[1]))
        return;
    const std::size_t number = own->second;
    for (std::size_t i = 0; i + 1 < right.size(); ++i)
        sides[{right[i], right[i + 1]}] = number;
    sides.erase(own);
    sides.erase(twin);
    // Triangles 2, 3, 0 and 0, 1, 2 joined along 0-2 become 2, 3, 0, 1.
    left.insert(left.end(), right.begin() + 1, right.end() - 1);
    // Emptied but not removed, because sides refers to polygons by index.
    right.clear();
}

Room Prism::MakeRoom(const Polygon& polygon, const Sides& sides) const
{
    Room room;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const std::int32_t from = polygon[i], to = polygon[(i + 1) % polygon.size()];
        const QRTMathVector side = _far[to] - _far[from];
        QRTMathVector inwards = side ^ (_near[from] - _far[from]);
        if (inwards.SquaredLength() == 0)
            continue;
        // Seen from a side of a convex polygon, the corners lie on one hand, so the plain sum of
        // their offsets is enough to tell which way is inwards.
        QRTMathVector middle;
        for (const std::int32_t corner : polygon)
            middle += _far[corner] - _far[from];
        if (middle * inwards < 0)
            inwards = -inwards;
        // Merge has erased the sides it dissolved, so a twin still in the map means that another
        // polygon lies behind this side.
        CutPlane& cut = room.emplace_back(QRTMathPlane(_far[from], inwards), sides.contains({to, from}));
        if (cut.isSeam)
            for (const std::int32_t corner : {from, to})
                if (IsSharp(corner))
                    cut.corners.push_back({_near[corner], _far[corner]});
    }
    return room;
}

std::vector<Room> Prism::GetRooms()
{
    Triangulate();
    Sides sides;
    for (std::size_t i = 0; i < _polygons.size(); ++i)
        for (int k = 0; k < 3; ++k)
            sides[{_polygons[i][k], _polygons[i][(k + 1) % 3]}] = i;
    // Gathered beforehand, because Merge erases from the map. Taking only first < second lists
    // each inner side once.
    std::vector<std::pair<std::int32_t, std::int32_t>> inner;
    for (const auto& [side, polygon] : sides)
        if (side.first < side.second && sides.contains({side.second, side.first}))
            inner.push_back(side);
    for (const auto& side : inner)
        Merge(sides, side);
    std::vector<Room> rooms;
    for (const Polygon& polygon : _polygons)
        if (!polygon.empty() && GetArea(polygon) > 0)
            rooms.push_back(MakeRoom(polygon, sides));
    return rooms;
}

/// What both leave.
std::vector<Room> Combine(const std::vector<Room>& rooms, const std::vector<Room>& parts)
{
    // Joining the planes of two rooms intersects them, so 2 rooms and 3 parts give 6. A room
    // without planes changes nothing; an empty list on either hand leaves no room at all.
    std::vector<Room> both;
    for (const Room& part : parts)
        for (const Room& room : rooms) {
            both.push_back(room);
            both.back().insert(both.back().end(), part.begin(), part.end());
        }
    return both;
}

/// The tree keeps what both do.
void Join(QRTSectionTree& tree, const QRTSectionTree& next)
{
    // The next tree's nodes will start at this index. With 2 nodes here, kept branches lead to 2,
    // and a child 1 of the next tree becomes 3; negative values are outcomes, not nodes, and stay.
    const auto first = static_cast<std::int32_t>(tree.nodes.size());
    for (QRTSectionTree::Node& node : tree.nodes)
        for (std::int32_t* const way : {&node.above, &node.below})
            if (*way == QRTSectionTree::Kept)
                *way = first;
    for (QRTSectionTree::Node node : next.nodes) {
        for (std::int32_t* const way : {&node.above, &node.below})
            if (*way >= 0)
                *way += first;
        tree.nodes.push_back(node);
    }
}

QRTSectionTree GetTree(const QRTMathPlane& plane)
{
    // The equation is negated against the normal: the plane z = 2 with normal (0, 0, 1) becomes
    // (0, 0, -1, 2), which gives 2 at z = 0 and -3 at z = 5.
    const QRTMathVector kept(plane.GetNormal());
    QRTSectionTree tree;
    tree.nodes.push_back({{-kept.x, -kept.y, -kept.z, kept * QRTMathVector(plane.GetOrigin())},
                          QRTSectionTree::Removed,
                          QRTSectionTree::Kept});
    return tree;
}

} // namespace

/// Where sections and planes cut along the same plane no line shows between them: so all make one tree.
std::vector<Room> GetRooms(const QRTVizPtrList<QRTVisHLRClippingVolume>& volumes)
{
    // One room without planes stands for all of space, the start from which Combine can only cut
    // away.
    std::vector<Room> rooms(1);
    Room planes;
    QRTSectionTree tree;
    const QRTVisHLRClippingVolumeBySections* sections = nullptr;
    for (QRTVisHLRClippingVolume* const volume : volumes) {
        if (volume->IsAKindOf(QRTVisHLRClippingVolumeByPlanes::MetaObject())) {
            QRTVizPtrList<QRTMathPlane> list;
            QRT3DBoundingSphere sphere;
            const int* identifiers = nullptr;
            static_cast<QRTVisHLRClippingVolumeByPlanes*>(volume)->GetDefinition(list, sphere, identifiers);
            for (const QRTMathPlane* const plane : list) {
                planes.push_back({*plane});
                Join(tree, GetTree(*plane));
            }
        } else if (volume->IsAKindOf(QRTVisHLRClippingVolumeBy2DProfile::MetaObject())) {
            float* vertices = nullptr;
            int count = 0;
            static_cast<QRTVisHLRClippingVolumeBy2DProfile*>(volume)->ComputeVertex(vertices, count);
            // Takes over the array from ComputeVertex, so it is freed on the continue below too.
            const std::unique_ptr<float[]> kept(vertices);
            if (count < 3)
                continue;
            rooms = Combine(rooms, Prism(vertices, count).GetRooms());
        } else if (volume->IsAKindOf(QRTVisHLRClippingVolumeBySections::MetaObject())) {
            sections = static_cast<const QRTVisHLRClippingVolumeBySections*>(volume);
            Join(tree, sections->GetTree());
        }
    }
    // With a section, the tree holds the planes already; without one, they form a single room.
    return Combine(rooms, sections ? GetRooms(tree, sections->GetBoundingSphere()) : std::vector<Room>{planes});
}

} // namespace HiddenLines
