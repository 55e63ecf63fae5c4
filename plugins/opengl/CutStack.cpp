#include "opengl/CutStack.h"

#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace QRTInternal {

namespace {

View::Four Turn(const View::Four& plane)
{
    return {-plane[0], -plane[1], -plane[2], -plane[3]};
}

} // namespace

void CutStack::Push(const QRTSectionTree& tree, const Affine& toEye)
{
    std::vector<CutNode>& cut = _cuts.emplace_back();
    for (const QRTSectionTree::Node& node : tree.nodes) {
        float normal[3], point[3];
        for (int i = 0; i < 3; ++i) {
            normal[i] = static_cast<float>(node.plane[i]);
            point[i] = static_cast<float>(-node.plane[3] * node.plane[i]);
        }
        View::Four plane = toEye.TurnPlane(point, normal);
        const float size = std::hypot(plane[0], plane[1], plane[2]);
        for (float& value : plane)
            value = size > 0 ? value / size : 0;
        cut.push_back({plane, {static_cast<float>(node.above), static_cast<float>(node.below), 0, 0}});
    }
    Join();
}

void CutStack::Pop()
{
    if (!_cuts.empty())
        _cuts.pop_back();
    Join();
}

void CutStack::Clear()
{
    _cuts.clear();
    _nodes.clear();
    _planes.clear();
}

void CutStack::Join()
{
    _nodes.clear();
    for (const std::vector<CutNode>& cut : _cuts) {
        const auto first = static_cast<float>(_nodes.size());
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
    FindPlanes();
}

/// As long as all on one side of them goes, planes lie around what is kept. So they do when other cuts take more.
void CutStack::FindPlanes()
{
    constexpr float Same = 1e-5f;
    _planes.clear();
    const auto add = [&](const View::Four& added, bool isAround) {
        const auto isSame = [&](const CutPlane& known) {
            float difference = 0, sum = 0;
            for (int i = 0; i < 4; ++i) {
                const float scale = i == 3 ? 1 + std::abs(added[3]) : 1;
                difference = std::max(difference, std::abs(known.plane[i] - added[i]) / scale);
                sum = std::max(sum, std::abs(known.plane[i] + added[i]) / scale);
            }
            return difference < Same || (sum < Same && !isAround);
        };
        if (std::ranges::none_of(_planes, isSame))
            _planes.push_back({added, isAround});
    };
    const auto isGone = [](float way) { return way == float{QRTSectionTree::Removed}; };
    for (const std::vector<CutNode>& cut : _cuts)
        for (float next = cut.empty() ? -1 : 0; next >= 0;) {
            const auto& [plane, ways] = cut[static_cast<std::size_t>(next)];
            if (!isGone(ways[0]) && !isGone(ways[1]))
                break;
            add(isGone(ways[0]) ? plane : Turn(plane), true);
            next = isGone(ways[0]) ? ways[1] : ways[0];
        }
    for (const CutNode& node : _nodes)
        add(node.plane, false);
}

RoundCut CutStack::GetRoundCut() const
{
    constexpr std::size_t Few = 8;
    constexpr float Gone = QRTSectionTree::Removed;
    std::vector<QRTMathVector> normals; // towards what is kept
    std::vector<double> offsets;
    QRTMathVector axis;
    float next = 0;
    while (next >= 0 && static_cast<std::size_t>(next) < _nodes.size()) {
        constexpr double Across = 1e-4;
        const auto& [plane, ways] = _nodes[static_cast<std::size_t>(next)];
        if ((ways[0] == Gone) == (ways[1] == Gone))
            break;
        const double side = ways[1] == Gone ? 1 : -1;
        const QRTMathVector normal = QRTMathVector(plane[0], plane[1], plane[2]) * side;
        if (normals.size() == 1) {
            axis = normals[0] ^ normal;
            if (axis.Length() < Across)
                break;
            axis.Normalize();
        }
        if (std::abs(axis * normal) > Across)
            break;
        normals.push_back(normal);
        offsets.push_back(side * plane[3]);
        next = ways[side > 0 ? 0 : 1];
    }
    if (normals.size() < Few)
        return {};

    QRTMathVector middle; // of a regular polygon; others have less room within
    for (std::size_t i = 0; i < normals.size(); ++i)
        middle -= normals[i] * (2 * offsets[i] / static_cast<double>(normals.size()));
    double within = std::numeric_limits<double>::infinity(), around = 0;
    std::vector<std::pair<double, double>> planes; // by their angle, with the distance
    for (std::size_t i = 0; i < normals.size(); ++i) {
        const double distance = normals[i] * middle + offsets[i];
        within = std::min(within, distance);
        planes.emplace_back(std::atan2((normals[0] ^ normals[i]) * axis, normals[0] * normals[i]), distance);
    }
    if (within <= 0)
        return {};
    std::ranges::sort(planes);
    for (std::size_t i = 0; i < planes.size(); ++i) { // the corner between two neighbours
        const auto [angle, distance] = planes[i];
        const auto [nextAngle, nextDistance] = planes[(i + 1) % planes.size()];
        const double turn = nextAngle - angle + (i + 1 == planes.size() ? 2 * std::numbers::pi : 0);
        if (turn > 3) // it is open there
            return {};
        if (turn > 1e-6)
            around =
                std::max(around, std::hypot(distance, (nextDistance - distance * std::cos(turn)) / std::sin(turn)));
    }
    constexpr double Margin = 1e-3;
    const auto round = [](const QRTMathVector& v) {
        return View::Four{static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z), 0};
    };
    return {round(middle),
            round(axis),
            {static_cast<float>(within * (1 - Margin)), static_cast<float>(around * (1 + Margin)), next, 0}};
}

/// On which the eye is.
float CutStack::GetSide(const CutPlane& plane, bool isPerspective)
{
    return plane.plane[isPerspective ? 3 : 2];
}

bool CutStack::HasCap(const CutPlane& plane, bool isPerspective)
{
    constexpr float Along = 1e-4f; // planes that the eye looks along show no face
    const float side = GetSide(plane, isPerspective);
    return side > Along || (!plane.isAround && -side > Along);
}

std::vector<CutStack::Cap> CutStack::GetCaps(bool isPerspective) const
{
    std::vector<Cap> caps(1); // the first one of all planes around what is kept
    for (const CutPlane& cut : _planes) {
        if (!HasCap(cut, isPerspective))
            continue;
        if (cut.isAround)
            caps.front().push_back(cut.plane);
        else
            caps.push_back({GetSide(cut, isPerspective) > 0 ? cut.plane : Turn(cut.plane)});
    }
    if (caps.front().empty())
        caps.erase(caps.begin());
    return caps;
}

} // namespace QRTInternal
