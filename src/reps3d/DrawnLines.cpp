#include "reps3d/DrawnLines.h"

#include "foundation/QRTLeafContent.h"
#include "outlines/QRTOutlineBuilder.h"
#include "reps3d/InnerWall.h"
#include "reps3d/QRTLeafLevels.h"

#include <algorithm>
#include <array>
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
    QRTMathVectorf first, second; // of a sharp edge the first one belongs to the narrower triangle
    float radius;                 // where the surface is round. 0: elsewhere
    float width;                  // of the narrower triangle
    bool isTurned;                // the triangles turn against these normals
    bool isOfTube = false;
    float wall = 0;                    // to the tube round this one, in parts of the radius. 0: there is none
    std::optional<QRTMathVectorf> sag; // towards the middle of the circle that it is a chord of
    bool bendsOn = false;              // at its other end too, the same way
    SaddleEdge::Pair middles = {};     // of the triangles
    QRTMathVectorf normal = {};        // of both, each as long as it is large
    bool partsFaces = false;
    std::optional<SaddleEdge> saddle = {};

    bool IsOfSaddle() const { return saddle && wall == 0; } // normals of inner walls turn back

    bool IsBorder() const { return !(first * first > 0 && second * second > 0); }
    bool IsSharp() const
    {
        constexpr float Round = 0.8f; // cosine
        return !IsBorder() && first * second < Round;
    }
    bool IsSmooth() const { return !IsBorder() && !IsSharp(); }
};

/// Two sharp edges that meet, and no other with them, are chords of a circle where they hardly bend. A longer one beside them
/// may touch it, so the shorter one counts, and of both ends the flatter one. A bend alone is that of a bar, whose sides are flat.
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
    std::vector<std::array<Edge*, 2>> bends;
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
        for (Edge* const edge : bends.emplace_back(std::array{ends[i].edge, ends[i + 1].edge})) {
            edge->bendsOn = edge->sag && sag * *edge->sag > 0;
            if (!edge->sag || sag * sag < *edge->sag * *edge->sag)
                edge->sag = sag;
        }
    }
    for (const auto& [edge, next] : bends)
        if (!edge->bendsOn && !next->bendsOn)
            edge->sag = next->sag = QRTMathVectorf();
}

/// How far the wall of a hole lies behind its triangles, at their edge.
float GetHollow(const Edge& edge, const QRTMathVectorf& normal)
{
    return edge.sag ? std::max(*edge.sag * normal, 0.f) : 0;
}

/// Of a round surface that bends at the edge. The normals are as long as the triangles are large: their width times the edge.
/// On a cone one of them has the wide end and the other one the narrow end.
float GetRadius(const float* ends, QRTMathVectorf first, QRTMathVectorf second)
{
    const QRTMathVectorf way = QRTMathPointf(ends + 3) - QRTMathPointf(ends);
    constexpr float MostConical = 1.5f;
    const auto [narrow, wide] = std::minmax({std::sqrt(first * first), std::sqrt(second * second)});
    const float size = wide < MostConical * narrow ? (narrow + wide) / 2 : narrow, length = std::sqrt(way * way);
    first.Normalize();
    second.Normalize();
    const float bend = 2 * (1 - first * second);
    const bool isRound = size > 0 && length > 0 && bend > 0 && !QRTOutlineBuilder::IsSharp(first, second);
    return isRound ? size / (length * std::sqrt(bend)) : 0;
}

float GetWidth(const float* ends, const QRTMathVectorf& first, const QRTMathVectorf& second)
{
    const QRTMathVectorf way = QRTMathPointf(ends + 3) - QRTMathPointf(ends);
    return std::sqrt(std::min(first * first, second * second) / (way * way));
}

/// Most sharp edges stand out of their body, and most of a round one does. Where triangles turn outwards that tells them from the
/// corners of hollows.
bool DoesMostTurn(const std::vector<Edge>& edges)
{
    float sharp = 0, smooth = 0;
    for (const Edge& edge : edges) {
        const float turned = std::copysign((edge.ends[1] - edge.ends[0]).Length(), edge.isTurned ? 1.f : -1.f);
        if (edge.IsSharp())
            sharp += turned;
        else if (edge.IsSmooth())
            smooth += turned * (edge.second - edge.first).Length();
    }
    return (sharp != 0 ? sharp : smooth) > 0;
}

/// Of hollow bodies the inner wall bends the other way, and is smaller than the outer one. Else nobody knows how triangles turn.
bool HasInnerWall(const std::vector<Edge>& edges, bool doesMostTurn)
{
    float inner = 0, outer = 0;
    for (const Edge& edge : edges)
        if (edge.radius > 0) {
            const QRTMathVectorf way = edge.ends[1] - edge.ends[0];
            (edge.isTurned == doesMostTurn ? outer : inner) += edge.width * std::sqrt(way * way);
        }
    return inner < outer;
}

/// The edges of a tube or wire lie on all sides of an axis that they share, those of a rounded edge on one. Normals point out of
/// bends, and those of the inner wall to the outer one then: they turn back.
void FindTubes(std::vector<Edge>& edges)
{
    constexpr float Short = 0.25f, Alike = 0.02f; // parts of the radius
    constexpr float Thinnest = 0.001f;            // wall, where triangles tell its sides apart
    constexpr float Even = 0.3f;                  // of all normals: half a tube has 0.64
    struct Round
    {
        std::array<float, 4> cell; // that holds the axis, and its size
        QRTMathPointf axis;
        QRTMathVectorf normal; // as long as the edge
        float length;
        Edge* edge;

        QRTMathVectorf GetWay() const { return (edge->ends[1] - edge->ends[0]) * (1 / length); }
    };
    const auto isWithin = [](const Round& round, const Round& outer) {
        const QRTMathVectorf aside = round.axis - outer.axis, turn = round.GetWay() ^ outer.GetWay();
        const float radius = outer.edge->radius, most = Alike * radius;
        const float wall = round.edge->isTurned != outer.edge->isTurned ? Thinnest * radius : most;
        return round.edge->radius < radius - wall && std::abs(round.length - outer.length) < most &&
               aside * aside < most * most && turn * turn < Alike * Alike; // those of balls meet in the middle too
    };
    std::vector<Round> rounds;
    for (const float shift : {0.13f, 0.63f}) { // what a border of one grid parts lies together in the other
        rounds.clear();
        for (Edge& edge : edges) {
            const QRTMathVectorf way = edge.ends[1] - edge.ends[0];
            const float length = std::sqrt(way * way);
            if (edge.radius == 0 || length < Short * edge.radius)
                continue;
            QRTMathVectorf normal = edge.first + edge.second;
            normal.Normalize();
            const QRTMathPointf axis = edge.ends[0] + way * 0.5f - normal * edge.radius;
            const float size = std::ldexp(2.f, std::ilogb(edge.radius * (shift < 0.5f ? 1 : 2)) & ~1);
            std::array<float, 4> cell = {0, 0, 0, size};
            for (int i = 0; i < 3; ++i)
                cell[i] = std::floor(axis[i] / size + shift);
            rounds.push_back({cell, axis, normal * length, length, &edge});
        }
        std::ranges::sort(rounds, {}, &Round::cell);
        for (auto from = rounds.begin(), to = from; from != rounds.end(); from = to) {
            QRTMathVectorf normals;
            float length = 0;
            auto outer = from;
            for (; to != rounds.end() && to->cell == from->cell; ++to) {
                normals += to->normal;
                length += to->length;
                if (to->edge->radius > outer->edge->radius)
                    outer = to;
            }
            if (normals * normals >= Even * Even * length * length)
                continue;
            for (; from != to; ++from) {
                from->edge->isOfTube = true;
                if (isWithin(*from, *outer))
                    from->edge->wall = 1 - from->edge->radius / outer->edge->radius;
            }
        }
    }
    for (Edge& edge : edges)
        if (edge.wall > Alike) { // else both walls look like one
            edge.first = -edge.first;
            edge.second = -edge.second;
        }
}

std::vector<Edge> GetEdges(const QRTOutlineBuilder& builder)
{
    std::vector<Edge> edges;
    edges.reserve(builder.GetEdgeCount());
    builder.ForEachEdge([&](const float* ends, QRTMathVectorf first, QRTMathVectorf second, bool isTurned,
                            const SaddleEdge::Pair& middles, bool partsFaces) {
        const float radius = GetRadius(ends, first, second), width = GetWidth(ends, first, second);
        const QRTMathVectorf normal = first + second;
        const bool isFirstNarrow = first * first <= second * second;
        first.Normalize();
        second.Normalize();
        if (!isFirstNarrow && QRTOutlineBuilder::IsSharp(first, second))
            std::swap(first, second);
        edges.push_back(
            {{QRTMathPointf(ends), QRTMathPointf(ends + 3)}, first, second, radius, width, isTurned, false, 0, {}});
        edges.back().middles = middles;
        edges.back().normal = normal;
        edges.back().partsFaces = partsFaces;
    });
    return edges;
}

bool BendsBothWays(const std::vector<Edge>& edges)
{
    const auto isTurned = [](const Edge& edge) { return edge.IsSmooth() && edge.isTurned; };
    const auto isStraight = [](const Edge& edge) { return edge.IsSmooth() && !edge.isTurned; };
    return std::ranges::any_of(edges, isTurned) && std::ranges::any_of(edges, isStraight);
}

/// Where a surface bends to one side here and to the other one there. Its normals are the mean of those around, but faces may meet in
/// folds: each goes on at its border as it comes there. Solids turn away from the eye only where they stand out: triangles that are
/// cut finer here than there make hollows on round ones, too. The wall of a cavity has nothing else, and shows through glass, also
/// close before other parts.
void FindSaddles(std::vector<Edge>& edges, const QRTOutlineBuilder& builder)
{
    constexpr float Even = 0.05f; // of the largest bend: rounding bends planes
    struct End
    {
        QRTMathPointf point;
        Edge* edge;
        int number;
    };
    std::vector<End> ends;
    if (!BendsBothWays(edges))
        return;
    for (Edge& edge : edges)
        for (const int i : {0, 1})
            ends.push_back({edge.ends[i], &edge, i});
    const auto getPlace = [](const End& end) { return std::tie(end.point.x, end.point.y, end.point.z); };
    std::ranges::sort(ends, {}, getPlace);
    std::vector<SaddleEdge::Pair> atEnds(edges.size());
    std::vector<bool> mayBeSaddles(edges.size());
    for (std::size_t i = 0, next; i < ends.size(); i = next) {
        QRTMathVectorf normal;
        bool isSmooth = true;
        float bends[2] = {0, 0}; // the largest ones
        for (next = i; next < ends.size() && getPlace(ends[next]) == getPlace(ends[i]); ++next) {
            const Edge& edge = *ends[next].edge;
            normal += edge.isTurned ? -edge.normal : edge.normal;
            isSmooth = isSmooth && edge.IsSmooth() && !edge.partsFaces;
            if (edge.IsSmooth())
                bends[edge.isTurned] = std::max(bends[edge.isTurned], (edge.second - edge.first).Length());
        }
        normal.Normalize();
        const auto [least, most] = std::minmax({bends[0], bends[1]});
        for (const End& end : std::span(ends).subspan(i, next - i)) {
            const std::size_t edge = end.edge - edges.data();
            if (isSmooth)
                atEnds[edge][end.number] = normal;
            mayBeSaddles[edge] = mayBeSaddles[edge] || least > Even * most;
        }
    }
    const bool isSolid = std::ranges::none_of(edges, &Edge::IsBorder);
    const std::vector<bool> hollows = isSolid ? builder.FindHollows() : std::vector<bool>(edges.size());
    for (std::size_t i = 0; i < edges.size(); ++i) {
        Edge& edge = edges[i];
        if (hollows[i] && edge.IsSmooth()) {
            const float size = std::max((edge.ends[1] - edge.ends[0]).Length(), edge.width);
            edge.saddle = SaddleEdge::MakeHollow(size, mayBeSaddles[i] ? size : edge.width);
            continue;
        }
        if (!mayBeSaddles[i] || !edge.IsSmooth())
            continue;
        if ((edge.ends[1] - edge.ends[0]) * (edge.first ^ edge.second) < 0) { // the card knows which end it is
            std::swap(edge.ends[0], edge.ends[1]);
            std::swap(atEnds[i][0], atEnds[i][1]);
        }
        const QRTMathPointf origin;
        edge.saddle = SaddleEdge::Find({edge.ends[0] - origin, edge.ends[1] - origin}, atEnds[i],
                                       {edge.first, edge.second}, edge.middles);
    }
}

DrawnLines::Beside MakeBeside(const QRTMathVectorf& first, const QRTMathVectorf& second)
{
    const auto [x, y] = Fold(second);
    return {{first.x, first.y, first.z}, {x, y}};
}

} // namespace

DrawnLines::DrawnLines(const std::vector<float>& points, std::vector<Beside> beside, bool isOutline, bool hasColors,
                       std::vector<SaddleEdge> saddles)
    : QRT3DLineGP(points.data(), static_cast<int>(points.size() / 3), 1, Segments),
      _beside(std::move(beside)),
      _saddles(std::move(saddles)),
      _isOutline(isOutline),
      _hasColors(hasColors)
{}

DrawnLines* DrawnLines::MakeOutline(std::span<QRT3DBoundingGP* const> surfaces, bool withSharpEdges)
{
    QRTOutlineBuilder builder;
    for (QRT3DBoundingGP* const surface : surfaces)
        builder.AddSurface(*surface);
    builder.ComputeOutlines();
    std::vector<Edge> edges = GetEdges(builder);
    if (BendsBothWays(edges) && builder.TurnDiagonals())
        edges = GetEdges(builder);
    FindSags(edges);
    FindSaddles(edges, builder);
    FindTubes(edges);
    std::ranges::stable_partition(edges, [](const Edge& edge) { return edge.IsOfSaddle(); });
    const bool doesMostTurn = DoesMostTurn(edges);
    const bool hasInnerWall = HasInnerWall(edges, doesMostTurn);
    std::vector<float> points;
    std::vector<Beside> beside;
    std::vector<SaddleEdge> saddles;
    points.reserve(6 * edges.size());
    beside.reserve(2 * edges.size());
    const auto add = [&](const Edge& edge, const Beside& of) {
        for (const QRTMathPointf& end : edge.ends) {
            points.insert(points.end(), {end.x, end.y, end.z});
            beside.push_back(of);
        }
    };
    for (Edge& edge : edges) {
        if (edge.IsOfSaddle())
            saddles.push_back(*edge.saddle);
        const bool isHollowWide = GetHollow(edge, edge.first) < GetHollow(edge, edge.second);
        if (isHollowWide)
            std::swap(edge.first, edge.second);
        const float hollow = GetHollow(edge, edge.first);
        const bool isSharp = !edge.IsBorder() && QRTOutlineBuilder::IsSharp(edge.first, edge.second);
        const bool isShown = edge.IsBorder() || (withSharpEdges && isSharp);
        if (isShown)
            add(edge, {});
        if (!isShown || hollow > 0) { // where it is the outline it may lie behind what fills the hole
            const bool standsOut = isSharp && edge.isTurned == doesMostTurn;
            const float size = edge.isOfTube ? edge.radius : standsOut && hollow == 0 ? edge.width : 0;
            Beside both = MakeBeside(edge.first * (size > 0 ? 1 / (1 + size) : 1 + hollow), edge.second);
            const float sign = hollow > 0 && !isHollowWide ? -1 : 1;
            const float shift =
                standsOut && edge.sag
                    ? sign * InnerWall::GetShiftOfRim(hollow > 0 ? hollow : edge.sag->Length(), edge.width)
                    : InnerWall::GetShift(edge.wall);
            const bool isInner = hasInnerWall && edge.radius > 0 && edge.isTurned != doesMostTurn;
            both.second[0] += shift == 0 && isInner ? InnerWall::Step : shift;
            add(edge, both);
        }
    }
    return points.empty() ? nullptr : new DrawnLines(points, std::move(beside), true, false, std::move(saddles));
}

/// Its lines show, whatever the normals of their surfaces are. Where those are round the normals tell on which side.
DrawnLines* DrawnLines::MakeSeenOutline(const QRTOutlineBuilder& builder, const void* owner)
{
    constexpr float Turn = 0.2f; // of the normals towards the eye, and away from it
    const float radius = builder.GetRadius();
    std::vector<float> points;
    std::vector<Beside> beside;
    if (!owner) {
        points.reserve(6 * static_cast<std::size_t>(builder.GetOutlineCount()));
        beside.reserve(2 * static_cast<std::size_t>(builder.GetOutlineCount()));
    }
    for (int i = 0; i < builder.GetOutlineCount(); ++i) {
        if (!builder.IsOutlineOf(i, owner))
            continue;
        auto [ends, outward, sight] = builder.GetOutline(i);
        Beside both{{}, {radius, 0}};
        QRTMathVectorf way = QRTMathPointf(ends + 3) - QRTMathPointf(ends);
        way.Normalize();
        sight -= way * (sight * way); // both ends of a long line are seen from different sides
        sight.Normalize();
        outward -= way * (outward * way);
        outward -= sight * (outward * sight);
        if (outward * outward > 0) {
            outward.Normalize();
            QRTMathVectorf first = outward - sight * Turn;
            first.Normalize();
            both = MakeBeside(first * (1 / (1 + radius)), outward + sight * Turn);
        }
        points.insert(points.end(), ends, ends + 6);
        beside.insert(beside.end(), 2, both);
    }
    return points.empty() ? nullptr : new DrawnLines(points, std::move(beside), true);
}

template <class Is>
DrawnLines* DrawnLines::MakePart(Is isWanted) const
{
    std::vector<float> points;
    std::vector<Beside> beside;
    std::vector<SaddleEdge> saddles;
    for (std::size_t i = 0; i < _beside.size(); i += 2) {
        const float* const ends = GetPoints() + 3 * i;
        if (!isWanted(ends, _beside[i]))
            continue;
        points.insert(points.end(), ends, ends + 6);
        beside.insert(beside.end(), 2, _beside[i]);
        if (i / 2 < _saddles.size())
            saddles.push_back(_saddles[i / 2]);
    }
    return points.empty() ? nullptr : new DrawnLines(points, std::move(beside), true, false, std::move(saddles));
}

DrawnLines* DrawnLines::MakePartSeenFrom(const QRTLeafView& view) const
{
    constexpr float Hair = 1e-4f; // the card rounds in another way
    return MakePart([&](const float* ends, const Beside& both) {
        const auto& [first, second] = both;
        const QRTMathVectorf other = Unfold(InnerWall::GetRest(second[0]), second[1]);
        QRTMathVectorf normal(first);
        normal.Normalize();
        const auto isSeen = [&](const float* end) {
            const QRTMathVectorf sight = view.isPerspective ? QRTMathPointf(end) - view.eye : view.sight;
            const float one = normal * sight, another = other * sight, hair = Hair * std::sqrt(sight * sight);
            return std::min(one, another) < hair && std::max(one, another) > -hair;
        };
        return !(normal * normal > 0) || isSeen(ends) || (view.isPerspective && isSeen(ends + 3));
    });
}

DrawnLines* DrawnLines::MakePartBeside(std::span<const float> sides) const
{
    using Ends = std::array<std::array<float, 3>, 2>;
    const auto getEnds = [](const float* points) {
        const Ends ends{{{points[0], points[1], points[2]}, {points[3], points[4], points[5]}}};
        return ends[1] < ends[0] ? Ends{ends[1], ends[0]} : ends;
    };
    std::vector<Ends> known;
    for (std::size_t i = 0; i < sides.size(); i += 6)
        known.push_back(getEnds(&sides[i]));
    std::ranges::sort(known);
    return MakePart(
        [&](const float* ends, const Beside&) { return !std::ranges::binary_search(known, getEnds(ends)); });
}

QRT3DLineGP* DrawnLines::GetSeenOutline(const QRTLeafView& view) const
{
    std::vector<float> seen;
    for (std::size_t i = 0; i < _beside.size(); i += 2) {
        const float* const ends = GetPoints() + 3 * i;
        const auto& [first, second] = _beside[i];
        const QRTMathVectorf normal(first), other = Unfold(InnerWall::GetRest(second[0]), second[1]),
                                            sight = view.isPerspective ? QRTMathPointf(ends) - view.eye : view.sight;
        if (!(normal * normal > 0) || (normal * sight < 0) != (other * sight < 0))
            seen.insert(seen.end(), ends, ends + 6);
    }
    return seen.empty() ? nullptr : new QRT3DLineGP(seen.data(), static_cast<int>(seen.size() / 3), 1, Segments);
}

} // namespace QRTInternal
