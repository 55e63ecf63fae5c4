/*
 * Tells what space a binary tree of planes keeps, for points, spheres and polygons. The walk
 * starts at node 0; a link is either the index of the next node or, if negative, the answer
 * itself. What measures above 0 goes above, and points on a plane go below. An empty tree keeps
 * everything. Of and MoveTo bring the normals to unit length, because distances and radii are
 * compared with the measures.
 */
#include "clipping/QRTSectionTree.h"

#include "clipping/PolygonCuts.h"
#include "clipping/QRTVisClippingPlanes.h"
#include "geometry/QRT4x4Matrix.h"
#include "geometry/QRTFourSpheres.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

double Measure(const QRTSectionTree::Node& node, const QRTMathPoint& point)
{
    const double* const plane = node.plane;
    return plane[0] * point.x + plane[1] * point.y + plane[2] * point.z + plane[3];
}

/// The node with a unit normal; false: it has none.
bool Normalize(QRTSectionTree::Node& node)
{
    const double length = std::hypot(node.plane[0], node.plane[1], node.plane[2]);
    // The negated test also turns away a length that isn't a number.
    if (!(length > 0) || !std::isfinite(length))
        return false;
    // The offset shrinks along with the normal, so the plane stays in place: (0, 0, 2) with -6
    // becomes (0, 0, 1) with -3.
    for (double& value : node.plane)
        value /= length;
    return true;
}

QRTInternal::HalfSpace GetBelow(const QRTSectionTree::Node& node)
{
    return {{node.plane[0], node.plane[1], node.plane[2]}, node.plane[3]};
}

/// The part of a polygon or segment in the half space.
std::vector<QRTMathPoint> GetPart(const std::vector<QRTMathPoint>& polygon, const QRTInternal::HalfSpace& space)
{
    std::vector<QRTMathPoint> part = polygon;
    QRTInternal::Clip(part, space);
    if (polygon.size() == 2)
        QRTInternal::RemoveDuplicates(part); // the way back is cut at the same place
    return part;
}

} // namespace

/// What lies on a plane is kept, so removed space is above.
QRTSectionTree QRTSectionTree::Of(const QRTVisClippingPlanes& planes)
{
    QRTSectionTree tree;
    for (int i = 0; i < std::clamp(planes.count, 0, QRTVisClippingPlanes::Most); ++i) {
        const float *const n = planes.normals[i], *const p = planes.points[i];
        // The normal is reversed, as it points to what is kept. With normal (1, 0, 0) at x = 2 the
        // point x = 0 measures 2 and is removed, x = 5 measures -3 and is kept.
        Node node{{-double{n[0]}, -double{n[1]}, -double{n[2]},
                   double{n[0]} * p[0] + double{n[1]} * p[1] + double{n[2]} * p[2]},
                  Removed,
                  Kept};
        if (!Normalize(node))
            continue;
        // Links the former node to the one about to be pushed. A point has to lie below all planes
        // of this chain to be kept.
        if (!tree.nodes.empty())
            tree.nodes.back().below = static_cast<std::int32_t>(tree.nodes.size());
        tree.nodes.push_back(node);
    }
    return tree;
}

void QRTSectionTree::MoveTo(const QRT4x4Matrix& toHere, QRTSectionTree& moved) const
{
    const float* const m = toHere.GetMatrix();
    // The work is done on a copy, so moved may be this very tree.
    std::vector<Node> result = nodes;
    for (Node& node : result) {
        // Copied first, since the loop below overwrites the values that along needs. The matrix
        // leads from the new frame to this one, so planes are carried back by it: rows 0 to 2 are
        // the axes, row 3 is the origin.
        const double a = node.plane[0], b = node.plane[1], c = node.plane[2];
        const auto along = [&](int row) { return a * m[4 * row] + b * m[4 * row + 1] + c * m[4 * row + 2]; };
        node.plane[3] += along(3);
        for (int i = 0; i < 3; ++i)
            node.plane[i] = along(i);
        Normalize(node); // a frame without volume has points on one side alone: the offset decides
    }
    moved.nodes = std::move(result);
}

double QRTSectionTree::GetDistance(const QRTMathPoint& point) const
{
    // Planes count in full, even where they divide nothing. So within this distance of the point
    // the answer can't change; for an empty tree it is infinite.
    double nearest = std::numeric_limits<double>::infinity();
    for (const Node& node : nodes)
        nearest = std::min(nearest, std::abs(Measure(node, point)));
    return nearest;
}

QRTSectionTree::Answer QRTSectionTree::Ask(const QRTMathPoint& point) const
{
    std::int32_t next = nodes.empty() ? std::int32_t{Kept} : 0;
    while (next >= 0)
        next = Measure(nodes[next], point) > 0 ? nodes[next].above : nodes[next].below;
    return static_cast<Answer>(next);
}

QRTSectionTree::Answer QRTSectionTree::Ask(const QRTMathPoint& center, double radius) const
{
    return nodes.empty() ? Kept : AskBelow(0, center, radius);
}

QRTSectionTree::Answer QRTSectionTree::AskBelow(std::int32_t node, const QRTMathPoint& center, double radius) const
{
    while (node >= 0) {
        const double distance = Measure(nodes[node], center);
        // The limits differ because points on a plane go below: a sphere that touches it from
        // below is all below, one that touches it from above is not all above. With radius 0 this
        // agrees with the question for a point.
        if (distance > radius) {
            node = nodes[node].above;
        } else if (distance <= -radius) {
            node = nodes[node].below;
        } else {
            // A plane between two halves with the same answer cuts nothing. The sphere isn't
            // narrowed to each half, so Cut may also come for one that only gets near a removed
            // cell.
            const Answer above = AskBelow(nodes[node].above, center, radius);
            return above != Cut && AskBelow(nodes[node].below, center, radius) == above ? above : Cut;
        }
    }
    return static_cast<Answer>(node);
}

/// As long as all four lie on one side they go down together.
void QRTSectionTree::Ask(const QRTFourSpheres& spheres, Answer answers[4]) const
{
    std::int32_t next = nodes.empty() ? std::int32_t{Kept} : 0;
    while (next >= 0) {
        const double* const plane = nodes[next].plane;
        const QRTFourSpheres::Row distances = spheres.x * static_cast<float>(plane[0]) +
                                              spheres.y * static_cast<float>(plane[1]) +
                                              spheres.z * static_cast<float>(plane[2]) + static_cast<float>(plane[3]);
        // Both tests are strict, so a sphere that touches the plane ends the common way and is
        // left to AskBelow.
        const auto areAbove = distances > spheres.radius, areBelow = distances < -spheres.radius;
        if (areAbove[0] && areAbove[1] && areAbove[2] && areAbove[3])
            next = nodes[next].above;
        else if (areBelow[0] && areBelow[1] && areBelow[2] && areBelow[3])
            next = nodes[next].below;
        else
            break;
    }
    // The common way is not repeated: each sphere goes on alone from the node where they parted.
    for (int i = 0; i < 4; ++i)
        answers[i] = next < 0 ? static_cast<Answer>(next)
                              : AskBelow(next, {spheres.x[i], spheres.y[i], spheres.z[i]}, spheres.radius[i]);
}

void QRTSectionTree::Keep(std::span<const QRTMathPoint> polygon, std::vector<std::vector<QRTMathPoint>>& pieces) const
{
    // The list may already hold pieces of other polygons, which must stay.
    const std::size_t first = pieces.size();
    const std::vector<QRTMathPoint> whole(polygon.begin(), polygon.end());
    // If nothing was removed, the planes have divided the polygon for no reason, and the whole one
    // replaces its pieces.
    if (!whole.empty() && KeepBelow(nodes.empty() ? std::int32_t{Kept} : 0, whole, pieces) &&
        pieces.size() > first + 1) {
        pieces.resize(first);
        pieces.push_back(whole);
    }
}

/// True: nothing went.
bool QRTSectionTree::KeepBelow(std::int32_t node, std::vector<QRTMathPoint> polygon,
                               std::vector<std::vector<QRTMathPoint>>& pieces) const
{
    while (node >= 0) {
        const auto isAbove = [&](const QRTMathPoint& point) { return Measure(nodes[node], point) > 0; };
        const auto isBelow = [&](const QRTMathPoint& point) { return Measure(nodes[node], point) < 0; };
        if (std::ranges::none_of(polygon, isAbove)) {
            node = nodes[node].below;
        } else if (std::ranges::none_of(polygon, isBelow)) {
            // Points on the plane don't matter here, so a polygon that stands on it with an edge
            // goes above undivided, without a flat piece below.
            node = nodes[node].above;
        } else {
            const QRTInternal::HalfSpace below = GetBelow(nodes[node]);
            // Asked before the return: if it stood first in the && there, a loss above would skip
            // the lower half and its pieces.
            const bool isAboveWhole = KeepBelow(nodes[node].above, GetPart(polygon, below.GetOther()), pieces);
            return KeepBelow(nodes[node].below, GetPart(polygon, below), pieces) && isAboveWhole;
        }
    }
    if (node == Kept)
        pieces.push_back(std::move(polygon));
    return node == Kept;
}
