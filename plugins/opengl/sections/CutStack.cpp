/*
 * Keeps the open cuts as a stack of plane trees and joins them into one tree, once in the eye's
 * frame and once in the scene's. Push turns the planes to the eye, and each change of the stack
 * ends in Join, which rebuilds both trees and takes a new number. The two share their node
 * numbers, so a link found for one serves the other. GetRoundCut follows the joined nodes from the
 * first one, looks for a ring of planes round one axis, and bounds it by two radii.
 */
#include "opengl/sections/CutStack.h"

#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>
#include <numbers>
#include <span>

namespace QRTInternal {

View::Four Turn(const View::Four& plane)
{
    return {-plane[0], -plane[1], -plane[2], -plane[3]};
}

// The offset's tolerance grows with b alone: with b[3] at 999 the offsets may differ by nearly
// 0.01, parts of the normals by 0.00001. The negated test makes a NaN count as different.
bool AreSame(const View::Four& a, const View::Four& b)
{
    constexpr float Same = 1e-5f;
    const auto getScale = [&](int i) { return i == 3 ? 1 + std::abs(b[3]) : 1; };
    for (int i = 0; i < 4; ++i)
        if (!(std::abs(a[i] - b[i]) < Same * getScale(i)))
            return false;
    return true;
}

// Both trees need the same nodes in the same order, since Join gives the links of the one to the
// planes of the other.
void CutStack::Push(const QRTSectionTree& tree, const WayToEye& toEye, const QRTSectionTree& inScene)
{
    _inScene.push_back(inScene);
    std::vector<CutNode>& cut = _cuts.emplace_back();
    for (const QRTSectionTree::Node& node : tree.nodes) {
        // Large offsets cancel here in doubles, before anything becomes a float. For the plane x =
        // 1000 and a centre at x = 990 this gives -10, and the nearest point lies 10 along x from
        // the centre.
        double distance = node.plane[3]; // of the centre, whose nearest point on the plane is exact
        for (int i = 0; i < 3; ++i)
            distance += node.plane[i] * toEye.center[i];
        float normal[3], fromCenter[3];
        for (int i = 0; i < 3; ++i) {
            normal[i] = static_cast<float>(node.plane[i]);
            fromCenter[i] = static_cast<float>(-distance * node.plane[i]);
        }
        View::Four plane = toEye.fromCenter.TurnPlane(fromCenter, normal);
        // Dividing all four by the normal's length makes plane[3] a distance in the eye's frame,
        // as GetHair and GetRoundCut take it. A normal without length gives zeros.
        const float size = std::hypot(plane[0], plane[1], plane[2]);
        for (float& value : plane)
            value = size > 0 ? value / size : 0;
        cut.push_back({plane, {static_cast<float>(node.above), static_cast<float>(node.below), 0, 0}});
    }
    Join();
}

void CutStack::Pop()
{
    if (!_cuts.empty()) {
        _cuts.pop_back();
        _inScene.pop_back();
    }
    Join();
}

void CutStack::Clear()
{
    _cuts.clear();
    _inScene.clear();
    Join();
}

void CutStack::Join()
{
    _nodes.clear();
    for (const std::vector<CutNode>& cut : _cuts) {
        const auto first = static_cast<float>(_nodes.size());
        // What the cuts so far keep, the next one is asked for. Behind two nodes, Kept becomes 2,
        // and a link to node 1 of the new cut becomes 3. An empty cut has no node to go on at, so
        // Kept stays.
        for (CutNode& before : _nodes)
            for (int way : {0, 1})
                if (!cut.empty() && before.ways[way] == float{QRTSectionTree::Kept})
                    before.ways[way] = first;
        for (CutNode node : cut) {
            for (int way : {0, 1})
                if (node.ways[way] >= 0)
                    node.ways[way] += first;
            _nodes.push_back(node);
        }
    }
    _tree.nodes.clear();
    for (const QRTSectionTree& cut : _inScene)
        for (QRTSectionTree::Node node : cut.nodes) {
            const View::Four& ways = _nodes[_tree.nodes.size()].ways;
            node.above = static_cast<std::int32_t>(ways[0]);
            node.below = static_cast<std::int32_t>(ways[1]);
            _tree.nodes.push_back(node);
        }
    // All stacks share it, and it is atomic, so joins on different threads get different numbers.
    // The first is 1; 0 stays with a stack that was never joined.
    static std::atomic<std::uint64_t> last = 0;
    _number = ++last;
}

double CutStack::GetHair() const
{
    constexpr double Hair = 2e-5; // of the distance
    float farthest = 0;
    for (const CutNode& node : _nodes)
        farthest = std::max(farthest, std::abs(node.plane[3]));
    return Hair * farthest;
}

namespace {

/// The first planes of cuts, as far as they stand round one axis.
struct PlanesRoundAxis
{
    explicit PlanesRoundAxis(std::span<const CutNode> nodes);
    QRTMathVector GetMiddle() const; ///< of a regular polygon; others have less room within
    double GetRadiusAround(const QRTMathVector& middle) const;

    double GetDistance(std::size_t i, const QRTMathVector& from) const { return normals[i] * from + offsets[i]; }

    std::vector<QRTMathVector> normals; // towards what is kept
    std::vector<double> offsets;
    QRTMathVector axis;
    float next = 0; // the node behind them
};

PlanesRoundAxis::PlanesRoundAxis(std::span<const CutNode> nodes)
{
    constexpr float Gone = QRTSectionTree::Removed;
    constexpr double Across = 1e-4;
    while (next >= 0 && static_cast<std::size_t>(next) < nodes.size()) {
        const auto& [plane, ways] = nodes[static_cast<std::size_t>(next)];
        // A plane of the ring removes exactly one side. At any other node the walk stops, and next
        // still names that node.
        if ((ways[0] == Gone) == (ways[1] == Gone))
            return;
        const double side = ways[1] == Gone ? 1 : -1;
        const QRTMathVector normal = QRTMathVector(plane[0], plane[1], plane[2]) * side;
        if (normals.size() == 1) {
            axis = normals[0] ^ normal;
            if (axis.Length() < Across)
                return;
            axis.Normalize();
        }
        if (std::abs(axis * normal) > Across)
            return;
        normals.push_back(normal);
        offsets.push_back(side * plane[3]);
        // Goes on at the kept side. Below 0 it is an answer instead of a node, and ends the loop.
        next = ways[side > 0 ? 0 : 1];
    }
}

QRTMathVector PlanesRoundAxis::GetMiddle() const
{
    QRTMathVector middle;
    // Four planes at distance 1 round (3, 0) have offsets -2 and 4 along x and 1 and 1 along y;
    // the sum gives back (3, 0).
    for (std::size_t i = 0; i < normals.size(); ++i)
        middle -= normals[i] * (2 * offsets[i] / static_cast<double>(normals.size()));
    return middle;
}

/// To the farthest corner between two neighbours. Infinite: they leave a side open.
double PlanesRoundAxis::GetRadiusAround(const QRTMathVector& middle) const
{
    constexpr double LeastTurn = 1e-6, MostTurn = 3; // the same plane, and nearly half a circle
    std::vector<std::pair<double, double>> planes;   // by their angle, with the distance
    for (std::size_t i = 0; i < normals.size(); ++i)
        planes.emplace_back(std::atan2((normals[0] ^ normals[i]) * axis, normals[0] * normals[i]),
                            GetDistance(i, middle));
    std::ranges::sort(planes);
    // The first plane again, one full turn later, so that the gap between the last and the first
    // counts too.
    planes.emplace_back(planes[0].first + 2 * std::numbers::pi, planes[0].second);
    double radius = 0;
    for (std::size_t i = 1; i < planes.size(); ++i) {
        const auto [angle, distance] = planes[i - 1];
        const auto [nextAngle, nextDistance] = planes[i];
        const double turn = nextAngle - angle;
        if (turn > MostTurn)
            return std::numeric_limits<double>::infinity();
        // Two planes at distance 1 with a turn of 45 degrees meet 0.414 along the plane, so 1.082
        // from the middle. Nearly equal directions are left out, as the sine would be close to 0.
        if (turn > LeastTurn)
            radius =
                std::max(radius, std::hypot(distance, (nextDistance - distance * std::cos(turn)) / std::sin(turn)));
    }
    return radius;
}

} // namespace

RoundCut CutStack::GetRoundCut() const
{
    constexpr std::size_t Few = 8;
    constexpr double Margin = 1e-3;
    const PlanesRoundAxis planes(_nodes);
    if (planes.normals.size() < Few)
        return {};
    const QRTMathVector middle = planes.GetMiddle();
    double within = std::numeric_limits<double>::infinity();
    for (std::size_t i = 0; i < planes.normals.size(); ++i)
        within = std::min(within, planes.GetDistance(i, middle));
    const double around = planes.GetRadiusAround(middle);
    if (within <= 0 || std::isinf(around))
        return {};
    const auto round = [](const QRTMathVector& v) {
        return Vec3{static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z)};
    };
    // The inner radius shrinks and the outer one grows, so that rounding puts no point on the
    // wrong side: 10 becomes 9.99. Inside the inner one all planes of the ring keep, and the tree
    // goes on at next.
    return {round(middle), round(planes.axis), static_cast<float>(within * (1 - Margin)),
            static_cast<float>(around * (1 + Margin)), static_cast<int>(planes.next)};
}

} // namespace QRTInternal
