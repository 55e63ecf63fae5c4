#include "reps3d/DrawnLines.h"

#include "outlines/QRTOutlineBuilder.h"
#include "reps3d/QRTLeafLevels.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <tuple>
#include <utility>

namespace QRTInternal {

namespace {

/// Octahedron: the lower half of the sphere lies in the corners of the square.
std::pair<float, float> Fold(const QRTMathVectorf& n)
{
    const float size = std::abs(n.x) + std::abs(n.y) + std::abs(n.z);
    const float x = n.x / size, y = n.y / size;
    if (n.z >= 0)
        return {x, y};
    return {std::copysign(1 - std::abs(y), x), std::copysign(1 - std::abs(x), y)};
}

QRTMathVectorf Unfold(float x, float y)
{
    const float z = 1 - std::abs(x) - std::abs(y);
    if (z >= 0)
        return {x, y, z};
    return {std::copysign(1 - std::abs(y), x), std::copysign(1 - std::abs(x), y), z};
}

/// An edge that the outline may show from somewhere, with the normals on both sides; 0 for none.
struct Edge
{
    QRTMathPointf ends[2];
    QRTMathVectorf first, second;
    std::optional<QRTMathVectorf> sag; // towards the middle of the circle that it is a chord of

    bool IsBorder() const { return !(first * first > 0 && second * second > 0); }
    bool IsSharp() const
    {
        constexpr float Round = 0.8f; // cosine
        return !IsBorder() && first * second < Round;
    }
};

/// Two sharp edges that meet, and no other with them, are chords of a circle where they hardly bend. A longer one beside them
/// may touch it, so the shorter one counts, and of both ends the flatter one.
void FindSags(std::vector<Edge>& edges)
{
    constexpr float MostBent = 0.55f; // a twelfth of a circle
    struct End
    {
        QRTMathPointf point;
        Edge* edge;
        QRTMathVectorf way; // to the other one
    };
    std::vector<End> ends;
    for (Edge& edge : edges)
        if (edge.IsSharp())
            for (const int i : {0, 1})
                ends.push_back({edge.ends[i], &edge, edge.ends[1 - i] - edge.ends[i]});
    const auto getPlace = [](const End& end) { return std::tie(end.point.x, end.point.y, end.point.z); };
    std::ranges::sort(ends, {}, getPlace);
    for (std::size_t i = 0, next; i < ends.size(); i = next) {
        for (next = i + 1; next < ends.size() && getPlace(ends[next]) == getPlace(ends[i]);)
            ++next;
        if (next - i != 2)
            continue;
        QRTMathVectorf way = ends[i].way, other = ends[i + 1].way;
        const float length = std::sqrt(std::min(way * way, other * other));
        way.Normalize();
        other.Normalize();
        const QRTMathVectorf bend = way + other,
                             sag = bend * bend < MostBent * MostBent ? bend * (length / 8) : QRTMathVectorf();
        for (Edge* const edge : {ends[i].edge, ends[i + 1].edge})
            if (!edge->sag || sag * sag < *edge->sag * *edge->sag)
                edge->sag = sag;
    }
}

/// How far the wall of a hole lies behind its triangles, at their edge.
float GetHollow(const Edge& edge, const QRTMathVectorf& normal)
{
    return edge.sag ? std::max(*edge.sag * normal, 0.f) : 0;
}

DrawnLines::Beside MakeBeside(const QRTMathVectorf& first, const QRTMathVectorf& second)
{
    const auto [x, y] = Fold(second);
    return {{first.x, first.y, first.z}, {x, y}};
}

} // namespace

DrawnLines::DrawnLines(const std::vector<float>& points, std::vector<Beside> beside, bool isOutline, bool hasColors)
    : QRT3DLineGP(points.data(), static_cast<int>(points.size() / 3), 1, Segments),
      _beside(std::move(beside)),
      _isOutline(isOutline),
      _hasColors(hasColors)
{}

DrawnLines* DrawnLines::MakeOutline(std::span<QRT3DBoundingGP* const> surfaces, bool withSharpEdges)
{
    QRTOutlineBuilder builder;
    for (QRT3DBoundingGP* const surface : surfaces)
        builder.AddSurface(*surface);
    builder.ComputeOutlines();
    std::vector<Edge> edges;
    builder.ForEachEdge([&](const float* ends, QRTMathVectorf first, QRTMathVectorf second) {
        first.Normalize();
        second.Normalize();
        edges.push_back({{QRTMathPointf(ends), QRTMathPointf(ends + 3)}, first, second, {}});
    });
    FindSags(edges);
    std::vector<float> points;
    std::vector<Beside> beside;
    const auto add = [&](const Edge& edge, const Beside& of) {
        for (const QRTMathPointf& end : edge.ends) {
            points.insert(points.end(), {end.x, end.y, end.z});
            beside.push_back(of);
        }
    };
    for (Edge& edge : edges) {
        if (GetHollow(edge, edge.first) < GetHollow(edge, edge.second))
            std::swap(edge.first, edge.second);
        const float hollow = GetHollow(edge, edge.first);
        const bool isShown = edge.IsBorder() || (withSharpEdges && QRTOutlineBuilder::IsSharp(edge.first, edge.second));
        if (isShown)
            add(edge, {});
        if (!isShown || hollow > 0) // where it is the outline it may lie behind what fills the hole
            add(edge, MakeBeside(edge.first * (1 + hollow), edge.second));
    }
    return points.empty() ? nullptr : new DrawnLines(points, std::move(beside), true);
}

/// Its lines show, whatever the normals of their surfaces are. Where those are round the normals tell on which side.
DrawnLines* DrawnLines::MakeSeenOutline(const QRTOutlineBuilder& builder, const void* owner)
{
    constexpr float Turn = 0.2f; // of the normals towards the eye, and away from it
    std::vector<float> points;
    std::vector<Beside> beside;
    for (int i = 0; i < builder.GetOutlineCount(); ++i) {
        if (!builder.IsOutlineOf(i, owner))
            continue;
        auto [ends, outward, sight] = builder.GetOutline(i);
        Beside both{};
        sight.Normalize();
        outward -= sight * (outward * sight);
        if (outward * outward > 0) {
            outward.Normalize();
            QRTMathVectorf first = outward - sight * Turn;
            first.Normalize();
            both = MakeBeside(first, outward + sight * Turn);
        }
        points.insert(points.end(), ends, ends + 6);
        beside.insert(beside.end(), 2, both);
    }
    return points.empty() ? nullptr : new DrawnLines(points, std::move(beside), true);
}

QRT3DLineGP* DrawnLines::GetSeenOutline(const QRTLeafView& view) const
{
    std::vector<float> seen;
    for (std::size_t i = 0; i < _beside.size(); i += 2) {
        const float* const ends = GetPoints() + 3 * i;
        const auto& [first, second] = _beside[i];
        const QRTMathVectorf normal(first), other = Unfold(second[0], second[1]),
                                            sight = view.isPerspective ? QRTMathPointf(ends) - view.eye : view.sight;
        if (!(normal * normal > 0) || (normal * sight < 0) != (other * sight < 0))
            seen.insert(seen.end(), ends, ends + 6);
    }
    return seen.empty() ? nullptr : new QRT3DLineGP(seen.data(), static_cast<int>(seen.size() / 3), 1, Segments);
}

} // namespace QRTInternal
