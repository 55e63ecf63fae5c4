#include "reps3d/DrawnLines.h"

#include "outlines/QRTOutlineBuilder.h"
#include "reps3d/QRTLeafLevels.h"

#include <cmath>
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

} // namespace

DrawnLines::DrawnLines(const std::vector<float>& points, std::vector<Beside> beside, bool isOutline, bool hasColors)
    : QRT3DLineGP(points.data(), static_cast<int>(points.size() / 3), 1, Segments),
      _beside(std::move(beside)),
      _isOutline(isOutline),
      _hasColors(hasColors)
{}

DrawnLines* DrawnLines::MakeOutline(std::span<QRT3DBoundingGP* const> surfaces)
{
    QRTOutlineBuilder builder;
    for (QRT3DBoundingGP* const surface : surfaces)
        builder.AddSurface(*surface);
    builder.ComputeOutlines();
    std::vector<float> points;
    std::vector<Beside> beside;
    builder.ForEachEdge([&](const float* ends, const QRTMathVectorf& first, const QRTMathVectorf& second) {
        const bool isBorder = !(first * first > 0 && second * second > 0);
        Beside both{};
        if (!isBorder) {
            const auto [x, y] = Fold(second);
            both = {{first.x, first.y, first.z}, {x, y}};
        }
        points.insert(points.end(), ends, ends + 6);
        beside.insert(beside.end(), 2, both);
    });
    return points.empty() ? nullptr : new DrawnLines(points, std::move(beside), true);
}

/// Its lines show, whatever the normals of their surfaces are. Where those are round the normals tell on which side.
DrawnLines* DrawnLines::MakeSeenOutline(const QRTOutlineBuilder& builder)
{
    constexpr float Turn = 0.2f; // of the normals towards the eye, and away from it
    std::vector<float> points;
    std::vector<Beside> beside;
    for (int i = 0; i < builder.GetOutlineCount(); ++i) {
        auto [ends, outward, sight] = builder.GetOutline(i);
        Beside both{};
        sight.Normalize();
        outward -= sight * (outward * sight);
        if (outward * outward > 0) {
            outward.Normalize();
            const QRTMathVectorf first = outward - sight * Turn;
            const auto [x, y] = Fold(outward + sight * Turn);
            both = {{first.x, first.y, first.z}, {x, y}};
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
