/*
 * Builds a binary tree of planes by divide and conquer. One border of a cell is chosen, its plane
 * becomes a node, the other borders are parted by it, and each side is built the same way until no
 * borders are left. Nodes and places grow in step under one index.
 */
#include "clipping/sections/BorderTree.h"

#include <algorithm>

namespace QRTInternal {

namespace {

QRTMathPoint GetMiddle(const Polygon& polygon)
{
    QRTMathVector sum;
    for (const QRTMathPoint& point : polygon)
        sum += QRTMathVector(point);
    return QRTMathPoint() + sum * (1.0 / static_cast<double>(polygon.size()));
}

} // namespace

std::int32_t BorderTree::Add(std::vector<Border> borders, std::int32_t ifNone)
{
    if (borders.empty())
        return ifNone;
    // Copied, since the erasing below moves the borders about. With every border of this plane
    // gone, each level has one plane fewer, which ends the recursion.
    const Border chosen = *Choose(borders);
    std::erase_if(borders, [&](const Border& border) { return border.plane == chosen.plane; });
    std::vector<Border> above, below;
    Part(std::move(borders), _planes[chosen.plane], above, below);

    // What lies on the plane is kept, so removed space is above.
    const HalfSpace& plane = _planes[chosen.plane];
    const double sign = chosen.isRemovedAbove ? 1 : -1;
    const std::int32_t node =
        Add({{sign * plane.outwards.x, sign * plane.outwards.y, sign * plane.outwards.z, sign * plane.offset}, 0, 0});
    _places[node] = GetMiddle(chosen.polygon);
    // The node's normal was turned round where removed space lies below, so the two sides change
    // places with it.
    if (!chosen.isRemovedAbove)
        std::swap(above, below);
    const std::int32_t removed = Add(std::move(above), QRTSectionTree::Removed);
    // The ways can be set only now: subtrees are added after their node, and indices, unlike
    // references, stay good while the vectors grow.
    SetWays(node, removed, Add(std::move(below), QRTSectionTree::Kept));
    return node;
}

std::int32_t BorderTree::Add(const QRTSectionTree::Node& node)
{
    _tree.nodes.push_back(node);
    _places.emplace_back();
    return static_cast<std::int32_t>(_tree.nodes.size() - 1);
}

void BorderTree::SetWays(std::int32_t node, std::int32_t above, std::int32_t below)
{
    _tree.nodes[node].above = above;
    _tree.nodes[node].below = below;
}

void BorderTree::Part(std::vector<Border> borders, const HalfSpace& plane, std::vector<Border>& above,
                      std::vector<Border>& below) const
{
    for (Border& border : borders)
        switch (GetSide(border.polygon, plane)) {
        case 1:
            above.push_back(std::move(border));
            break;
        case 2:
            below.push_back(std::move(border));
            break;
        case 3: {
            // Copied before the clipping, which changes a polygon in place; a border that crosses
            // the plane goes on in both lists.
            Border upper = border;
            Clip(upper.polygon, plane.GetOther());
            Clip(border.polygon, plane);
            above.push_back(std::move(upper));
            below.push_back(std::move(border));
            break;
        }
        default:
            break;
        }
}

/// Of some that lie apart, the one whose plane leaves the least to do.
const BorderTree::Border* BorderTree::Choose(const std::vector<Border>& borders) const
{
    constexpr std::size_t Most = 9;
    const Border* best = nullptr;
    std::size_t least = 0;
    const std::size_t tries = std::min(borders.size(), Most);
    for (std::size_t i = 0; i < tries; ++i) {
        // Samples are spread evenly over the list: of 20 borders the first tried is at 1 and the
        // last at 18. Up to 9 borders are all tried.
        const Border& border = borders[(2 * i + 1) * borders.size() / (2 * tries)];
        std::size_t above = 0, below = 0;
        for (const Border& other : borders) {
            const int side = other.plane == border.plane ? 0 : GetSide(other.polygon, _planes[border.plane]);
            above += side & 1;
            below += side >> 1;
        }
        // The bigger side counts double, so balance wins: 3 and 3 cost 9, 5 and 1 cost 11. A
        // border that crosses is in both counts, so 4 and 3 cost 11 as well.
        const std::size_t work = 2 * std::max(above, below) + std::min(above, below);
        if (!best || work < least) {
            best = &border;
            least = work;
        }
    }
    return best;
}

/// 1: it reaches above, 2: below.
int BorderTree::GetSide(const Polygon& polygon, const HalfSpace& plane) const
{
    int side = 0;
    for (const QRTMathPoint& point : polygon) {
        const double distance = plane.Measure(point);
        side |= distance > _tolerance ? 1 : distance < -_tolerance ? 2 : 0;
    }
    return side;
}

} // namespace QRTInternal
