#include "opengl/sections/CutStack.h"

#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>
#include <numbers>
#include <span>

namespace QRTInternal {

void CutStack::Push(const QRTSectionTree& tree, const WayToEye& toEye, const QRTSectionTree& inScene)
{
    _inScene.push_back(inScene);
    std::vector<CutNode>& cut = _cuts.emplace_back();
    for (const QRTSectionTree::Node& node : tree.nodes) {
        double distance = node.plane[3]; // of the centre, whose nearest point on the plane is exact
        for (int i = 0; i < 3; ++i)
            distance += node.plane[i] * toEye.center[i];
        float normal[3], fromCenter[3];
        for (int i = 0; i < 3; ++i) {
            normal[i] = static_cast<float>(node.plane[i]);
            fromCenter[i] = static_cast<float>(-distance * node.plane[i]);
        }
        View::Four plane = toEye.fromCenter.TurnPlane(fromCenter, normal);
        const float size = std::hypot(plane[0], plane[1], plane[2]);
        for (float& value : plane)
            value = size > 0 ? value / size : 0;
        Recognise(plane);
        cut.push_back({plane, {static_cast<float>(node.above), static_cast<float>(node.below), 0, 0}});
    }
    Join();
}

/// Groups may be cut by the same plane, each in its own frame: their cut faces lie in one place.
void CutStack::Recognise(View::Four& plane)
{
    for (const View::Four& known : _known)
        if (AreSame(plane, known) || AreSame(plane, Turn(known))) {
            plane = AreSame(plane, known) ? known : Turn(known);
            return;
        }
    constexpr std::size_t Many = 64; // cost more than they are worth
    if (_known.size() < Many)
        _known.push_back(plane);
}

void CutStack::Pop()
{
    if (!_cuts.empty()) {
        _cuts.pop_back();
        _inScene.pop_back();
    }
    if (_closing > _cuts.size())
        _closing = 0;
    Join();
}

void CutStack::BeginClosing()
{
    _closing = _cuts.size();
    Join();
}

void CutStack::Clear()
{
    _known.clear();
    _cuts.clear();
    _inScene.clear();
    _closing = 0;
    Join();
}

void CutStack::Join()
{
    _nodes.clear();
    for (const std::vector<CutNode>& cut : _cuts) {
        const bool isOther = _closing > 0 && &cut != &_cuts[_closing - 1];
        const auto first = static_cast<float>(_nodes.size());
        for (CutNode& before : _nodes)
            for (int way : {0, 1})
                if (!cut.empty() && before.ways[way] == float{QRTSectionTree::Kept})
                    before.ways[way] = first;
        for (CutNode node : cut) {
            for (int way : {0, 1})
                if (node.ways[way] >= 0)
                    node.ways[way] += first;
            node.ways[2] = isOther;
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
    static std::atomic<std::uint64_t> last = 0;
    _number = ++last;
    FindPlanes();
}

double CutStack::GetHair() const
{
    constexpr double Hair = 2e-5; // of the distance
    float farthest = 0;
    for (const CutNode& node : _nodes)
        farthest = std::max(farthest, std::abs(node.plane[3]));
    return Hair * farthest;
}

/// As long as all on one side of them goes, planes lie around what is kept. So they do when other cuts take more.
void CutStack::FindPlanes()
{
    _planes.clear();
    const auto add = [&](const View::Four& added, bool isAround) {
        const auto isSame = [&](const CutPlane& known) {
            return AreSame(known.plane, added) || (!isAround && AreSame(Turn(known.plane), added));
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
    for (const std::vector<CutNode>& cut : _cuts)
        for (const CutNode& node : cut)
            add(node.plane, false);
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
        next = ways[side > 0 ? 0 : 1];
    }
}

QRTMathVector PlanesRoundAxis::GetMiddle() const
{
    QRTMathVector middle;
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
    planes.emplace_back(planes[0].first + 2 * std::numbers::pi, planes[0].second);
    double radius = 0;
    for (std::size_t i = 1; i < planes.size(); ++i) {
        const auto [angle, distance] = planes[i - 1];
        const auto [nextAngle, nextDistance] = planes[i];
        const double turn = nextAngle - angle;
        if (turn > MostTurn)
            return std::numeric_limits<double>::infinity();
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
    return {round(middle), round(planes.axis), static_cast<float>(within * (1 - Margin)),
            static_cast<float>(around * (1 + Margin)), static_cast<int>(planes.next)};
}

/// On which the eye is.
float CutStack::GetSide(const View::Four& plane, bool isPerspective)
{
    return plane[isPerspective ? 3 : 2];
}

bool CutStack::HasCap(const CutFaces& faces, bool isPerspective, bool isGlass)
{
    constexpr float Along = 1e-4f; // planes that the eye looks along show no face
    const float side = GetSide(faces.plane, isPerspective);
    return std::abs(side) > Along && std::ranges::any_of(faces.faces, [&](const CutFace& face) {
               return isGlass || face.isGoneAbove == (side > 0);
           });
}

namespace {

void Add(CutStack::Cap& cap, const View::Four& plane, const CutFaces& faces, const View& view)
{
    cap.planes.push_back(plane);
    cap.rims.insert(cap.rims.end(), {plane, faces.FindStrip()});
    cap.place = cap.place | faces.FindPlace(view);
    const auto number = static_cast<float>(cap.planes.size());
    for (const CutFace& face : faces.faces)
        for (std::size_t i = 2; i < face.corners.size(); ++i)
            for (const std::size_t k : {std::size_t{0}, i - 1, i}) {
                const QRTMathPoint& corner = face.corners[k];
                cap.corners.push_back(
                    {static_cast<float>(corner.x), static_cast<float>(corner.y), static_cast<float>(corner.z), number});
            }
}

/// A sight meets but one of the faces when all of them lie below each plane, or above it.
void FindFront(CutStack::Cap& cap)
{
    constexpr float Hair = 1e-6f;
    bool areBelowAll = true, areAboveAll = true;
    float nearest = -std::numeric_limits<float>::max();
    for (const View::Four& corner : cap.corners)
        nearest = std::max(nearest, corner[2]);
    cap.front = {0, 0, 1, -nearest};
    for (const View::Four& plane : cap.planes) {
        bool areBelow = true, areAbove = true;
        for (const auto& [x, y, z, number] : cap.corners) {
            const float height = plane[0] * x + plane[1] * y + plane[2] * z + plane[3];
            const float hair = Hair * (std::abs(plane[3]) + std::abs(x) + std::abs(y) + std::abs(z));
            areBelow &= height <= hair;
            areAbove &= height >= -hair;
            if (!areBelow && !areAbove)
                break;
        }
        if (areBelow)
            cap.front = plane;
        areBelowAll &= areBelow;
        areAboveAll &= areAbove;
    }
    cap.hasLayers = !areBelowAll && !areAboveAll;
}

} // namespace

/// A plane whose faces turn both ways is closed by itself.
std::vector<CutStack::Cap> CutStack::GetCaps(const View& view, std::span<const CutFaces> faces, bool isGlass) const
{
    const bool isPerspective = view.IsPerspective();
    std::vector<Cap> caps(2); // towards the eye, and away
    for (std::size_t i = 0; i < _planes.size(); ++i) {
        if (!HasCap(faces[i], isPerspective, isGlass))
            continue;
        const bool isAhead = GetSide(_planes[i].plane, isPerspective) > 0;
        const auto away = std::ranges::count(faces[i].faces, !isAhead, &CutFace::isGoneAbove);
        const bool isMixed = away > 0 && static_cast<std::size_t>(away) < faces[i].faces.size();
        Cap& cap = isMixed ? caps.emplace_back() : caps[away > 0 ? 1 : 0];
        Add(cap, isAhead ? _planes[i].plane : Turn(_planes[i].plane), faces[i], view);
    }
    std::erase_if(caps, [](const Cap& cap) { return cap.planes.empty(); });
    std::ranges::for_each(caps, FindFront);
    return caps;
}

} // namespace QRTInternal
