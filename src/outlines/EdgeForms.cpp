#include "outlines/EdgeForms.h"

#include "threads/ForAll.h"

#include <array>
#include <atomic>
#include <cmath>
#include <tuple>
#include <utility>
#include <vector>

namespace QRTInternal {

namespace {

using Edge = EdgeForms::Edge;

/// Two sharp edges that meet, and no other with them, are chords of a circle where they hardly bend. A longer one beside them
/// may touch it, so the shorter one counts, and of both ends the flatter one.
void FindSags(std::span<Edge> edges, std::span<const QRTMathPointf> points)
{
    constexpr float MostBent = 0.55f; // a twelfth of a circle
    if (std::ranges::none_of(edges, &Edge::IsSharp))
        return;
    struct Meeting
    {
        int count = 0;
        Edge* edges[2] = {};
    };
    LargeVector<Meeting> meetings(points.size());
    for (Edge& edge : edges)
        if (edge.IsSharp())
            for (const QRTMathPointf* const end : edge.ends)
                if (Meeting& meeting = meetings[end - points.data()]; meeting.count++ < 2)
                    meeting.edges[meeting.count - 1] = &edge;
    std::vector<std::pair<const QRTMathPointf*, std::array<Edge*, 2>>> bends;
    for (const QRTMathPointf& point : points)
        if (const auto& [count, both] = meetings[&point - points.data()]; count == 2)
            bends.push_back({&point, {both[0], both[1]}});
    std::ranges::sort(bends, {},
                      [](const auto& bend) { return std::tie(bend.first->x, bend.first->y, bend.first->z); });
    for (const auto& [point, both] : bends) {
        const auto getWay = [&](const Edge& edge) { return edge.ends[0] == point ? edge.GetWay() : -edge.GetWay(); };
        QRTMathVectorf way = getWay(*both[0]), other = getWay(*both[1]);
        const float length = std::sqrt(std::min(way * way, other * other));
        way.Normalize();
        other.Normalize();
        const QRTMathVectorf bend = way + other,
                             sag = bend * bend < MostBent * MostBent ? bend * (length / 8) : QRTMathVectorf();
        for (Edge* const edge : both)
            if (!edge->sag || sag * sag < *edge->sag * *edge->sag)
                edge->sag = sag;
    }
}

/// Of a triangle beside an edge. Normals are as long as the triangles are large: their width times the edge.
float GetWidth(const QRTMathVectorf& way, const QRTMathVectorf& normal)
{
    return std::sqrt(normal * normal / (way * way));
}

/// The edges of a tube or wire lie on all sides of an axis that they share, those of a rounded edge on one.
void FindTubes(std::span<Edge> edges)
{
    constexpr float Short = 0.25f; // parts of the radius
    constexpr float Even = 0.3f;   // of all normals: half a tube has 0.64
    struct Round
    {
        std::array<float, 4> cell; // that holds the axis, and its size
        QRTMathVectorf normal;     // as long as the edge
        float length;
        Edge* edge;
    };
    LargeVector<Round> rounds;
    for (const float shift : {0.13f, 0.63f}) { // what a border of one grid parts lies together in the other
        rounds.clear();
        for (Edge& edge : edges) {
            const QRTMathVectorf way = edge.GetWay();
            const float length = std::sqrt(way * way);
            if (edge.radius == 0 || length < Short * edge.radius)
                continue;
            QRTMathVectorf normal = edge.first + edge.second;
            normal.Normalize();
            const QRTMathPointf axis = *edge.ends[0] + way * 0.5f - normal * edge.radius;
            const float size = std::ldexp(2.f, std::ilogb(edge.radius * (shift < 0.5f ? 1 : 2)) & ~1);
            std::array<float, 4> cell = {0, 0, 0, size};
            for (int i = 0; i < 3; ++i)
                cell[i] = std::floor(axis[i] / size + shift);
            rounds.push_back({cell, normal * length, length, &edge});
        }
        std::ranges::sort(rounds, {}, [](const Round& round) { return std::tie(round.cell, round.edge); });
        for (auto from = rounds.begin(), to = from; from != rounds.end(); from = to) {
            QRTMathVectorf normals;
            float length = 0;
            for (; to != rounds.end() && to->cell == from->cell; ++to) {
                normals += to->normal;
                length += to->length;
            }
            if (normals * normals < Even * Even * length * length)
                for (; from != to; ++from)
                    from->edge->isOfTube = true;
        }
    }
}

/// Across a bent rod, and along short stretches of it, triangles don't tell how thick it is: the edges beside them do.
void FindBends(std::span<Edge> edges, std::span<const QRTMathPointf> points)
{
    if (std::ranges::none_of(edges, &Edge::isOfTube))
        return;
    LargeVector<float> radii(points.size());
    for (const Edge& edge : edges)
        if (edge.isOfTube)
            for (const QRTMathPointf* const end : edge.ends)
                radii[end - points.data()] = std::max(radii[end - points.data()], edge.radius);
    for (Edge& edge : edges)
        if (!edge.isOfTube && edge.kind == EdgeKind::Smooth)
            edge.bentRadius = std::min(radii[edge.ends[0] - points.data()], radii[edge.ends[1] - points.data()]);
}

/// To one side here and to the other one there, where it is smooth.
bool BendsBothWays(const QRTOutlineBuilder& builder)
{
    std::atomic<bool> bends[2] = {false, false};
    ForAllStretches(builder.GetEdgeCount(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end && !(bends[0] && bends[1]); ++i) {
            const QRTOutlineBuilder::Sides sides = builder.GetSides(i);
            if (std::atomic<bool>& isKnown = bends[sides.isTurned];
                !isKnown && builder.MayShow(i) && GetKind(sides.first, sides.second) == EdgeKind::Smooth)
                isKnown = true;
        }
    });
    return bends[0] && bends[1];
}

Unwritten<Edge> FindEdges(const QRTOutlineBuilder& builder)
{
    LargeVector<std::uint32_t> numbers; // of those that may show
    numbers.reserve(builder.GetEdgeCount());
    for (std::size_t i = 0; i < builder.GetEdgeCount(); ++i)
        if (builder.MayShow(i))
            numbers.push_back(static_cast<std::uint32_t>(i));
    const std::span<const QRTMathPointf> points = builder.GetPoints();
    Unwritten<Edge> edges(numbers.size());
    ForAllStretches(edges.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            auto [ends, first, second, isTurned, partsFaces] = builder.GetSides(numbers[i]);
            const QRTMathVectorf way = points[ends[1]] - points[ends[0]];
            const float ofFirst = GetWidth(way, first), ofSecond = GetWidth(way, second);
            first.Normalize();
            second.Normalize();
            const EdgeKind kind = GetKind(first, second);
            const float turn = kind == EdgeKind::Smooth ? (second - first).Length() : 0;
            const float radius = turn > 0 ? GetRadius(ofFirst, ofSecond, turn) : 0;
            if (kind == EdgeKind::Sharp && ofSecond < ofFirst)
                std::swap(first, second);
            edges[i] = {numbers[i], {&points[ends[0]], &points[ends[1]]}, kind,     first,     second,
                        radius,     std::min(ofFirst, ofSecond),          isTurned, partsFaces};
        }
    });
    return edges;
}

/// Where a surface bends to one side here and to the other one there. Its normals are the mean of those around, but faces may meet in
/// folds: each goes on at its border as it comes there. Solids turn away from the eye only where they stand out: triangles that are
/// cut finer here than there make hollows on round ones, too. The wall of a cavity has nothing else, and shows through glass, also
/// close before other parts.
void FindSaddles(std::span<Edge> edges, std::span<SaddleEdge> saddles, const QRTOutlineBuilder& builder)
{
    constexpr float Even = 0.05f; // of the largest bend: rounding bends planes
    struct Place
    {
        QRTMathVectorf normal;
        float bends[2] = {0, 0}; // the largest ones
        bool isSmooth = true;

        bool MayBeOnSaddle() const { return std::min(bends[0], bends[1]) > Even * std::max(bends[0], bends[1]); }
    };
    if (!BendsBothWays(builder))
        return;
    const std::span<const QRTMathPointf> points = builder.GetPoints();
    LargeVector<Place> places(points.size());
    for (const Edge& edge : edges) {
        const QRTOutlineBuilder::Sides sides = builder.GetSides(edge.number);
        const QRTMathVectorf normal = sides.first + sides.second;
        const bool isSmooth = edge.kind == EdgeKind::Smooth;
        const float bend = isSmooth ? (edge.second - edge.first).Length() : 0;
        for (const QRTMathPointf* const end : edge.ends) {
            Place& place = places[end - points.data()];
            place.normal += edge.isTurned ? -normal : normal;
            place.isSmooth = place.isSmooth && isSmooth && !edge.partsFaces;
            place.bends[edge.isTurned] = std::max(place.bends[edge.isTurned], bend);
        }
    }
    for (Place& place : places)
        place.normal.Normalize();
    const bool isSolid = std::ranges::none_of(edges, [](const Edge& edge) { return edge.kind == EdgeKind::Border; });
    const std::vector<char> hollows = isSolid ? builder.FindHollows() : std::vector<char>(builder.GetEdgeCount());
    ForAllStretches(edges.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            Edge& edge = edges[i];
            if (edge.kind != EdgeKind::Smooth)
                continue;
            const Place* atEnds[2] = {&places[edge.ends[0] - points.data()], &places[edge.ends[1] - points.data()]};
            const bool mayBeSaddle = (atEnds[0]->MayBeOnSaddle() || atEnds[1]->MayBeOnSaddle()) &&
                                     atEnds[0]->isSmooth &&
                                     atEnds[1]->isSmooth; // the sides of a bent tube end in folds
            std::optional<SaddleEdge> saddle;
            if (hollows[edge.number]) {
                const float size = std::max(edge.GetWay().Length(), edge.width);
                saddle = SaddleEdge::MakeHollow(size, mayBeSaddle ? size : edge.width);
            } else if (mayBeSaddle) {
                if (edge.GetWay() * (edge.first ^ edge.second) < 0) { // the card knows which end it is
                    std::swap(edge.ends[0], edge.ends[1]);
                    std::swap(atEnds[0], atEnds[1]);
                }
                const auto getNormal = [](const Place& place) {
                    return place.isSmooth ? place.normal : QRTMathVectorf();
                };
                const QRTMathPointf origin;
                saddle = SaddleEdge::Find({*edge.ends[0] - origin, *edge.ends[1] - origin},
                                          {getNormal(*atEnds[0]), getNormal(*atEnds[1])}, {edge.first, edge.second},
                                          builder.GetMiddles(edge.number));
            }
            edge.hasSaddle = saddle.has_value();
            if (saddle)
                saddles[i] = *saddle;
        }
    });
}

} // namespace

EdgeForms::EdgeForms(std::span<QRT3DBoundingGP* const> surfaces)
{
    _builder.SetToleranceScale(0); // points are one but for rounding: the body may be small, or modelled in metres
    for (QRT3DBoundingGP* const surface : surfaces)
        _builder.AddSurface(*surface);
    _builder.ComputeOutlines();
    if (BendsBothWays(_builder))
        _builder.TurnDiagonals();
    _edges = FindEdges(_builder);
    _saddles = Unwritten<SaddleEdge>(_edges.size());
    FindSags(_edges, _builder.GetPoints());
    FindSaddles(_edges, _saddles, _builder);
    FindTubes(_edges);
    FindBends(_edges, _builder.GetPoints());
}

} // namespace QRTInternal
