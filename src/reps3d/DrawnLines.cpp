/*
 * Builds and filters sets of lines in which each point carries the normals of the surfaces on both
 * sides of its line, packed into five floats. MakeOutline gathers the lines that may be outline
 * from somewhere, counting them first and then writing them in parallel; MakeSeenOutline does it
 * for lines already worked out for one view. The other methods go through the finished lines and
 * pick those that a view may show, or those that aren't among given sides. Lines of saddles stand
 * first, and whatever reorders or drops lines has to keep them matched with _saddles.
 */
#include "reps3d/DrawnLines.h"

#include "foundation/QRTLeafContent.h"
#include "outlines/EdgeForms.h"
#include "reps3d/InnerWall.h"
#include "reps3d/QRTLeafLevels.h"
#include "threads/ForAll.h"
#include "threads/Unwritten.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace QRTInternal {

namespace {

using Edge = EdgeForms::Edge;

/// Octahedron: the lower half of the sphere lies in the corners of the square.
std::pair<float, float> Fold(const QRTMathVectorf& n)
{
    // The division leaves only the direction, so n may have any length but 0. Straight down, (0,
    // 0, -1), first gives (0, 0) and is then turned out to the corner (1, 1).
    const float size = std::abs(n.x) + std::abs(n.y) + std::abs(n.z);
    const float x = n.x / size, y = n.y / size;
    if (n.z >= 0)
        return {x, y};
    return {std::copysign(1 - std::abs(y), x), std::copysign(1 - std::abs(x), y)};
}

QRTMathVectorf Unfold(float x, float y)
{
    // The corner (1, 1) gives z = -1 and so (0, 0, -1) again. The result is a direction whose
    // length is mostly not 1, and x has to be free of what MakeOutline adds to it.
    const float z = 1 - std::abs(x) - std::abs(y);
    if (z >= 0)
        return {x, y, z};
    return {std::copysign(1 - std::abs(y), x), std::copysign(1 - std::abs(x), y), z};
}

DrawnLines::Beside MakeBeside(const QRTMathVectorf& first, const QRTMathVectorf& second)
{
    // The length of the first normal has a meaning and is kept, while folding leaves only the
    // direction of the second.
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
    const EdgeForms forms(surfaces);
    const std::span<const Edge> edges = forms.GetEdges();
    const auto forEachLine = [&](const Edge& edge, auto add) {
        // The side with the larger hollow becomes the first one, because the length of the first
        // normal has to tell it.
        const bool isHollowWide = edge.GetHollow(edge.first) < edge.GetHollow(edge.second);
        const QRTMathVectorf &first = isHollowWide ? edge.second : edge.first,
                             &second = isHollowWide ? edge.first : edge.second;
        const float hollow = edge.GetHollow(first);
        const bool isShown = edge.kind == EdgeKind::Border || (withSharpEdges && edge.IsSharp());
        // An edge at a hole that always shows gives two lines, this one and the one below; other
        // edges give one.
        if (isShown)
            add(Beside{});
        if (!isShown || hollow > 0) { // where it is the outline it may lie behind what fills the hole
            const bool standsOut = edge.IsSharp() && forms.StandsOut(edge);
            const float radius = edge.isOfTube ? edge.radius : edge.bentRadius;
            const float size = radius > 0 ? radius : standsOut && hollow == 0 ? edge.width : 0;
            // A length below 1 tells a size, one above 1 a hollow. Radius 3 gives 1 / 4, and 1 /
            // 0.25 - 1 is 3 again; a hollow of 0.5 gives 1.5.
            Beside both = MakeBeside(first * (size > 0 ? 1 / (1 + size) : 1 + hollow), second);
            // Whoever unfolds this normal has to take the shift off with InnerWall::GetRest first.
            if (edge.bentRadius > 0)
                both.second[0] -= InnerWall::Step;
            else if (standsOut && hollow > 0)
                both.second[0] += (isHollowWide ? 1 : -1) * InnerWall::GetShiftOfRim(hollow, edge.width);
            add(both);
        }
    };

    // Those of saddles come first
    struct Counts
    {
        std::size_t ofSaddles = 0, others = 0;
    };
    std::vector<Counts> starts((edges.size() + LengthOfStretch - 1) / LengthOfStretch);
    // Each edge goes through forEachLine twice, to count and to write. Both times it has to give
    // the same number of lines, or stretches would write into each other's places. Each stretch
    // has Counts of its own, so the threads need no lock.
    ForAllStretches(edges.size(), [&](std::size_t begin, std::size_t end) {
        Counts& counts = starts[begin / LengthOfStretch];
        for (std::size_t i = begin; i < end; ++i)
            forEachLine(edges[i], [&](const Beside&) { ++(edges[i].hasSaddle ? counts.ofSaddles : counts.others); });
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
                const bool isOfSaddle = edges[i].hasSaddle;
                const std::size_t line = isOfSaddle ? ofSaddles++ : others++;
                // An edge with two lines stores its saddle twice, so that the number of a line is
                // also that of its saddle.
                if (isOfSaddle)
                    ofLines[line] = forms.GetSaddle(i);
                for (const int end : {0, 1}) {
                    std::copy_n(edges[i].ends[end]->Data(), 3, &points[6 * line + 3 * end]);
                    beside[2 * line + end] = both;
                }
            });
    });
    return new DrawnLines(points, std::move(beside), true, false, std::move(ofLines));
}

/// Its lines show, whatever the normals of their surfaces are. Where those are round the normals tell on which side.
DrawnLines* DrawnLines::MakeSeenOutline(const QRTOutlineBuilder& builder, const void* owner,
                                        const std::array<float, 2>& opacity)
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
        // Stays so if nothing of `outward` is left below: a first normal of 0 shows from
        // everywhere, and the radius stands in the second one as it is.
        Beside both{{}, {radius, 0}};
        QRTMathVectorf way = QRTMathPointf(ends + 3) - QRTMathPointf(ends);
        way.Normalize();
        // Both normals end up at right angles to the line, so a sight that leans along it gives
        // the same signs.
        sight -= way * (sight * way); // both ends of a long line are seen from different sides
        sight.Normalize();
        outward -= way * (outward * way);
        outward -= sight * (outward * sight);
        if (outward * outward > 0) {
            outward.Normalize();
            // One normal leans towards the eye and the other away from it. Their products with the
            // sight, about -0.196 and 0.2, differ in sign, which is what marks an outline.
            QRTMathVectorf first = outward - sight * Turn;
            first.Normalize();
            both = MakeBeside(first * (1 / (1 + radius)), outward + sight * Turn);
        }
        points.insert(points.end(), ends, ends + 6);
        beside.insert(beside.end(), 2, both);
    }
    if (points.empty())
        return nullptr;
    auto* const lines = new DrawnLines(points, std::move(beside), true);
    lines->_opacity = opacity;
    return lines;
}

template <class Is>
DrawnLines* DrawnLines::MakePart(Is isWanted) const
{
    LargeVector<float> points;
    LargeVector<Beside> beside;
    LargeVector<SaddleEdge> saddles;
    // Both ends of a line have the same Beside, so the first one decides for the line.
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
            // The tolerance grows with the distance, as the products do: at a sight of length 10
            // it is 0.001, and products of 0.0005 and 4 still count as seen.
            const float one = normal * sight, another = other * sight, hair = Hair * std::sqrt(sight * sight);
            return std::min(one, another) < hair && std::max(one, another) > -hair;
        };
        // Written as a negation, the first test also keeps a line whose normal isn't a number. In
        // parallel views the sight is the same at both ends, so one is enough.
        return !(normal * normal > 0) || isSeen(ends) || (view.isPerspective && isSeen(ends + 3));
    });
}

DrawnLines* DrawnLines::MakePartBeside(std::span<const float> sides) const
{
    using Ends = std::array<std::array<float, 3>, 2>;
    const auto getEnds = [](const float* points) {
        const Ends ends{{{points[0], points[1], points[2]}, {points[3], points[4], points[5]}}};
        // The smaller end goes first, so that a line is found whichever way it runs. Coordinates
        // have to match exactly.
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
        // Only signs count here, so the first normal needn't be normalized. There is no tolerance,
        // and only the first end is asked, unlike in MakePartSeenFrom.
        if (!(normal * normal > 0) || (normal * sight < 0) != (other * sight < 0))
            seen.insert(seen.end(), ends, ends + 6);
    }
    return seen.empty() ? nullptr : new QRT3DLineGP(seen.data(), static_cast<int>(seen.size() / 3), 1, Segments);
}

} // namespace QRTInternal
