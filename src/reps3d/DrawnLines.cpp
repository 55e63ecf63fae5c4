#include "reps3d/DrawnLines.h"

#include "foundation/QRTLeafContent.h"
#include "outlines/QRTOutlineBuilder.h"
#include "reps3d/InnerWall.h"
#include "reps3d/QRTLeafLevels.h"
#include "threads/ForAll.h"
#include "threads/Unwritten.h"

#include <algorithm>
#include <array>
#include <atomic>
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
    std::uint32_t number; // the builder's
    const QRTMathPointf* ends[2];
    EdgeKind kind;
    QRTMathVectorf first, second; // of a sharp edge the first one belongs to the narrower triangle
    float radius;                 // where the surface is round. 0: elsewhere
    float width;                  // of the narrower triangle
    bool isTurned;                // the triangles turn against these normals
    bool partsFaces;
    bool isOfTube = false;
    bool hasSaddle = false;
    float bentRadius = 0;                   // of the bent tube that it runs across. 0: elsewhere
    float wall = 0;                         // to the tube round this one, in parts of the radius. 0: there is none
    std::optional<QRTMathVectorf> sag = {}; // towards the middle of the circle that it is a chord of
    bool bendsOn = false;                   // at its other end too, the same way

    QRTMathVectorf GetWay() const { return *ends[1] - *ends[0]; }
    bool IsOfSaddle() const { return hasSaddle && wall == 0; } // normals of inner walls turn back
    bool IsSharp() const { return kind == EdgeKind::Sharp; }
};

/// Two sharp edges that meet, and no other with them, are chords of a circle where they hardly bend. A longer one beside them
/// may touch it, so the shorter one counts, and of both ends the flatter one. A bend alone is that of a bar, whose sides are flat.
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
        for (Edge* const edge : both) {
            edge->bendsOn = edge->sag && sag * *edge->sag > 0;
            if (!edge->sag || sag * sag < *edge->sag * *edge->sag)
                edge->sag = sag;
        }
    }
    for (const auto& [point, both] : bends)
        if (!both[0]->bendsOn && !both[1]->bendsOn)
            both[0]->sag = both[1]->sag = QRTMathVectorf();
}

/// How far the wall of a hole lies behind its triangles, at their edge.
float GetHollow(const Edge& edge, const QRTMathVectorf& normal)
{
    return edge.sag ? std::max(*edge.sag * normal, 0.f) : 0;
}

/// Of a triangle beside an edge. Normals are as long as the triangles are large: their width times the edge.
float GetWidth(const QRTMathVectorf& way, const QRTMathVectorf& normal)
{
    return std::sqrt(normal * normal / (way * way));
}

/// Of a round surface that bends at the edge between triangles of this width.
float GetRadius(float width, const QRTMathVectorf& first, const QRTMathVectorf& second)
{
    const float bend = 2 * (1 - first * second);
    return width > 0 && bend > 0 ? width / std::sqrt(bend) : 0;
}

/// Of hollow bodies the inner wall bends the other way, and is smaller than the outer one. Else nobody knows how triangles turn.
bool HasInnerWall(std::span<const Edge> edges, bool doesMostTurn)
{
    float inner = 0, outer = 0;
    for (const Edge& edge : edges)
        if (edge.radius > 0) {
            const QRTMathVectorf way = edge.GetWay();
            (edge.isTurned == doesMostTurn ? outer : inner) += edge.width * std::sqrt(way * way);
        }
    return inner < outer;
}

/// The edges of a tube or wire lie on all sides of an axis that they share, those of a rounded edge on one. Normals point out of
/// bends, and those of the inner wall to the outer one then: they turn back.
void FindTubes(std::span<Edge> edges)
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

        QRTMathVectorf GetWay() const { return edge->GetWay() * (1 / length); }
    };
    const auto isWithin = [](const Round& round, const Round& outer) {
        const QRTMathVectorf aside = round.axis - outer.axis, turn = round.GetWay() ^ outer.GetWay();
        const float radius = outer.edge->radius, most = Alike * radius;
        const float wall = round.edge->isTurned != outer.edge->isTurned ? Thinnest * radius : most;
        return round.edge->radius < radius - wall && std::abs(round.length - outer.length) < most &&
               aside * aside < most * most && turn * turn < Alike * Alike; // those of balls meet in the middle too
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
            rounds.push_back({cell, axis, normal * length, length, &edge});
        }
        std::ranges::sort(rounds, {}, [](const Round& round) { return std::tie(round.cell, round.edge); });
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

Unwritten<Edge> GetEdges(const QRTOutlineBuilder& builder)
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
            const float radius = kind == EdgeKind::Smooth ? GetRadius((ofFirst + ofSecond) / 2, first, second) : 0;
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

DrawnLines::Beside MakeBeside(const QRTMathVectorf& first, const QRTMathVectorf& second)
{
    const auto [x, y] = Fold(second);
    return {{first.x, first.y, first.z}, {x, y}};
}

} // namespace

DrawnLines::DrawnLines(std::span<const float> points, LargeVector<Beside> beside, bool isOutline, bool hasColors,
                       LargeVector<SaddleEdge> saddles)
    : QRT3DLineGP(points.data(), static_cast<int>(points.size() / 3), 1, Segments),
      _beside(std::move(beside)),
      _saddles(std::move(saddles)),
      _isOutline(isOutline),
      _hasColors(hasColors)
{}

DrawnLines* DrawnLines::MakeOutline(std::span<QRT3DBoundingGP* const> surfaces, bool withSharpEdges)
{
    QRTOutlineBuilder builder;
    builder.SetToleranceScale(0); // points are one but for rounding: the body may be small, or modelled in metres
    for (QRT3DBoundingGP* const surface : surfaces)
        builder.AddSurface(*surface);
    builder.ComputeOutlines();
    if (BendsBothWays(builder))
        builder.TurnDiagonals();
    const Unwritten<Edge> edges = GetEdges(builder);
    const Unwritten<SaddleEdge> saddles(edges.size()); // of those that have one
    FindSags(edges, builder.GetPoints());
    FindSaddles(edges, saddles, builder);
    FindTubes(edges);
    FindBends(edges, builder.GetPoints());
    const bool doesMostTurn = builder.TurnsInwards();
    const bool hasInnerWall = HasInnerWall(edges, doesMostTurn);
    const auto forEachLine = [&](const Edge& edge, auto add) {
        const bool isHollowWide = GetHollow(edge, edge.first) < GetHollow(edge, edge.second);
        const QRTMathVectorf &first = isHollowWide ? edge.second : edge.first,
                             &second = isHollowWide ? edge.first : edge.second;
        const float hollow = GetHollow(edge, first);
        const bool isShown = edge.kind == EdgeKind::Border || (withSharpEdges && edge.IsSharp());
        if (isShown)
            add(Beside{});
        if (!isShown || hollow > 0) { // where it is the outline it may lie behind what fills the hole
            const bool standsOut = edge.IsSharp() && edge.isTurned == doesMostTurn;
            const bool isInner = hasInnerWall && edge.radius > 0 && edge.isTurned != doesMostTurn;
            const bool isOfBend = edge.bentRadius > 0 && !isInner;
            const float radius = isOfBend ? edge.bentRadius : edge.isOfTube ? edge.radius : 0;
            const float size = radius > 0 ? radius : standsOut && hollow == 0 ? edge.width : 0;
            Beside both = MakeBeside(first * (size > 0 ? 1 / (1 + size) : 1 + hollow), second);
            const float shift = standsOut && hollow > 0
                                    ? (isHollowWide ? 1 : -1) * InnerWall::GetShiftOfRim(hollow, edge.width)
                                    : InnerWall::GetShift(edge.wall);
            both.second[0] += isOfBend ? -InnerWall::Step : shift == 0 && isInner ? InnerWall::Step : shift;
            add(both);
        }
    };

    // Those of saddles come first
    struct Counts
    {
        std::size_t ofSaddles = 0, others = 0;
    };
    std::vector<Counts> starts((edges.size() + LengthOfStretch - 1) / LengthOfStretch);
    ForAllStretches(edges.size(), [&](std::size_t begin, std::size_t end) {
        Counts& counts = starts[begin / LengthOfStretch];
        for (std::size_t i = begin; i < end; ++i)
            forEachLine(edges[i], [&](const Beside&) { ++(edges[i].IsOfSaddle() ? counts.ofSaddles : counts.others); });
    });
    Counts sum;
    for (Counts& counts : starts) {
        const Counts start = sum;
        sum.ofSaddles += counts.ofSaddles;
        sum.others += counts.others;
        counts = start;
    }
    const std::size_t count = sum.ofSaddles + sum.others;
    if (count == 0)
        return nullptr;
    const Unwritten<float> points(6 * count);
    LargeVector<Beside> beside(2 * count);
    LargeVector<SaddleEdge> ofLines(sum.ofSaddles);
    ForAllStretches(edges.size(), [&](std::size_t begin, std::size_t end) {
        auto [ofSaddles, others] = starts[begin / LengthOfStretch];
        others += sum.ofSaddles;
        for (std::size_t i = begin; i < end; ++i)
            forEachLine(edges[i], [&](const Beside& both) {
                const bool isOfSaddle = edges[i].IsOfSaddle();
                const std::size_t line = isOfSaddle ? ofSaddles++ : others++;
                if (isOfSaddle)
                    ofLines[line] = saddles[i];
                for (const int end : {0, 1}) {
                    std::copy_n(edges[i].ends[end]->Data(), 3, &points[6 * line + 3 * end]);
                    beside[2 * line + end] = both;
                }
            });
    });
    return new DrawnLines(points, std::move(beside), true, false, std::move(ofLines));
}

/// Its lines show, whatever the normals of their surfaces are. Where those are round the normals tell on which side.
DrawnLines* DrawnLines::MakeSeenOutline(const QRTOutlineBuilder& builder, const void* owner, const DepthRange& range)
{
    constexpr float Turn = 0.2f; // of the normals towards the eye, and away from it
    const float radius = builder.GetRadius();
    LargeVector<float> points;
    LargeVector<Beside> beside;
    if (!owner) {
        points.reserve(6 * static_cast<std::size_t>(builder.GetOutlineCount()));
        beside.reserve(2 * static_cast<std::size_t>(builder.GetOutlineCount()));
    }
    for (int i = 0; i < builder.GetOutlineCount(); ++i) {
        if (!builder.IsOutlineOf(i, owner))
            continue;
        auto [ends, outward, sight] = builder.GetOutline(i);
        std::array<QRTMathPointf, 2> shown = {QRTMathPointf(ends), QRTMathPointf(ends + 3)};
        if (!range.Cut(shown))
            continue;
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
        for (const QRTMathPointf& end : shown)
            points.insert(points.end(), end.Data(), end.Data() + 3);
        beside.insert(beside.end(), 2, both);
    }
    if (points.empty())
        return nullptr;
    auto* const lines = new DrawnLines(points, std::move(beside), true);
    lines->_opacity = range.opacity;
    return lines;
}

template <class Is>
DrawnLines* DrawnLines::MakePart(Is isWanted) const
{
    LargeVector<float> points;
    LargeVector<Beside> beside;
    LargeVector<SaddleEdge> saddles;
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
