#include "opengl/CutStack.h"

#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <span>

namespace QRTInternal {

void CutStack::Push(const QRTSectionTree& tree, const WayToEye& toEye)
{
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
    if (!_cuts.empty())
        _cuts.pop_back();
    Join();
}

void CutStack::Clear()
{
    _known.clear();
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

namespace {

/// One side of each plane is kept whole, and behind the last one all goes.
bool IsHole(const std::vector<CutNode>& cut)
{
    constexpr float Kept = QRTSectionTree::Kept, Gone = QRTSectionTree::Removed;
    float next = cut.size() > 1 ? 0 : Kept;
    while (next >= 0) {
        const View::Four& ways = cut[static_cast<std::size_t>(next)].ways;
        if (ways[0] != Kept && ways[1] != Kept)
            return false;
        next = ways[ways[0] == Kept ? 1 : 0];
    }
    return next == Gone;
}

} // namespace

/// As long as all on one side of them goes, planes lie around what is kept. So they do when other cuts take more.
void CutStack::FindPlanes()
{
    _planes.clear();
    _hasHole = !_cuts.empty() && IsHole(_cuts.back());
    const auto add = [&](const View::Four& added, bool isAround, const std::vector<CutNode>& cut) {
        const auto isSame = [&](const CutPlane& known) {
            return AreSame(known.plane, added) || (!isAround && AreSame(Turn(known.plane), added));
        };
        if (std::ranges::none_of(_planes, isSame))
            _planes.push_back({added, isAround, &cut != &_cuts.back()});
    };
    const auto isGone = [](float way) { return way == float{QRTSectionTree::Removed}; };
    for (const std::vector<CutNode>& cut : _cuts)
        for (float next = cut.empty() ? -1 : 0; next >= 0;) {
            const auto& [plane, ways] = cut[static_cast<std::size_t>(next)];
            if (!isGone(ways[0]) && !isGone(ways[1]))
                break;
            add(isGone(ways[0]) ? plane : Turn(plane), true, cut);
            next = isGone(ways[0]) ? ways[1] : ways[0];
        }
    for (const std::vector<CutNode>& cut : _cuts)
        for (const CutNode& node : cut)
            add(_hasHole && node.ways[0] == float{QRTSectionTree::Kept} ? Turn(node.plane) : node.plane, false, cut);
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
        return View::Four{static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z), 0};
    };
    return {round(middle),
            round(planes.axis),
            {static_cast<float>(within * (1 - Margin)), static_cast<float>(around * (1 + Margin)), planes.next, 0}};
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

/// What is closed by itself, or together with others.
struct CapPlane
{
    View::Four plane;
    const CutFaces* faces;
    PixelRectangle place;
};

/// A sight meets but one of their faces when each lies below all other planes, or above them.
bool AreApart(const CapPlane& a, const CapPlane& b, bool isHole)
{
    const CutFaces::Sides ofA = a.faces->FindSides(b.plane), ofB = b.faces->FindSides(a.plane);
    return isHole ? ofA.areAbove && ofB.areAbove : ofA.areBelow && ofB.areBelow;
}

/// The first one, and all that go with it.
CutStack::Cap TakeTogether(std::vector<CapPlane>& planes)
{
    std::vector<std::size_t> taken[2];
    for (const bool isHole : {false, true})
        for (std::size_t i = 0; i < planes.size(); ++i)
            if (std::ranges::all_of(taken[isHole],
                                    [&](std::size_t k) { return AreApart(planes[i], planes[k], isHole); }))
                taken[isHole].push_back(i);
    CutStack::Cap cap{{}, taken[true].size() > taken[false].size()};
    for (const std::size_t i : taken[cap.isHole]) {
        cap.planes.push_back(planes[i].plane);
        cap.place = cap.place | planes[i].place;
        planes[i].faces = nullptr;
    }
    std::erase_if(planes, [](const CapPlane& plane) { return !plane.faces; });
    return cap;
}

} // namespace

std::vector<CutStack::Cap> CutStack::GetCaps(const View& view, std::span<const CutFaces> faces, bool isGlass) const
{
    const bool isPerspective = view.IsPerspective();
    Cap first{{}, _hasHole}; // of all planes around what is kept, or round a hole
    std::vector<CapPlane> others;
    for (std::size_t i = 0; i < _planes.size(); ++i) {
        const CutPlane& cut = _planes[i];
        if (cut.isOfOuter || !HasCap(faces[i], isPerspective, isGlass))
            continue;
        const bool isAhead = GetSide(cut.plane, isPerspective) > 0;
        const View::Four plane = isAhead ? cut.plane : Turn(cut.plane);
        const PixelRectangle place = faces[i].FindPlace(view);
        if ((cut.isAround || _hasHole) && isAhead) {
            first.planes.push_back(plane);
            first.place = first.place | place;
        } else {
            others.push_back({plane, &faces[i], place});
        }
    }
    std::vector<Cap> caps;
    if (!first.planes.empty())
        caps.push_back(std::move(first));
    while (!others.empty())
        caps.push_back(TakeTogether(others));
    return caps;
}

} // namespace QRTInternal
