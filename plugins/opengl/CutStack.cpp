#include "opengl/CutStack.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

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
}

std::vector<View::Four> CutStack::GetPlanes(bool isPerspective) const
{
    constexpr float Along = 1e-4f, Same = 1e-5f;
    std::vector<View::Four> planes;
    for (const CutNode& node : _nodes) {
        View::Four plane = node.plane;
        const float side = isPerspective ? plane[3] : plane[2];
        if (std::abs(side) < Along)
            continue;
        if (side < 0)
            for (float& value : plane)
                value = -value;
        const auto isSame = [&](const View::Four& other) {
            return std::abs(other[0] - plane[0]) < Same && std::abs(other[1] - plane[1]) < Same &&
                   std::abs(other[2] - plane[2]) < Same &&
                   std::abs(other[3] - plane[3]) <= Same * (1 + std::abs(plane[3]));
        };
        if (std::ranges::none_of(planes, isSame))
            planes.push_back(plane);
    }
    return planes;
}

} // namespace QRTInternal
