#include "opengl/CutStack.h"

#include <algorithm>
#include <cmath>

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
