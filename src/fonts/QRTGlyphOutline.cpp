/*
 * Turns a flattened glyph outline into a bounding box, polylines and triangles.
 * ComputeOrientations tells outer contours from holes by the sign of their area,
 * GroupHolesWithOuters then puts holes behind their outer contour, and Triangulate fills the
 * result. The order matters: grouping reads IsOuter and copies only points that belong to a
 * contour, so it would drop those that Triangulate adds. The triangles hold only indices and read
 * the coordinates from the outline when they are appended.
 */
#include "fonts/QRTGlyphOutline.h"

#include "fonts/GlyphFilling.h"
#include "fonts/QRTGlyph.h"

#include <algorithm>
#include <numeric>

using namespace QRTInternal;

void QRTGlyphOutline::ComputeBoundingBox(int box[4]) const
{
    std::fill_n(box, 4, 0);
    // The iterators below are dereferenced, which needs at least one point.
    if (Points.empty())
        return;
    const auto [lowest, highest] = std::ranges::minmax_element(Points, {}, &Point::y);
    const auto [leftmost, rightmost] = std::ranges::minmax_element(Points, {}, &Point::x);
    box[0] = highest->y;
    box[1] = lowest->y;
    box[2] = rightmost->x;
    box[3] = leftmost->x;
}

/// Twice the area that the contour surrounds, negative when it turns clockwise.
static std::int64_t GetDoubleArea(const QRTGlyphOutline::Point* points, int count)
{
    // Sums the cross products of neighbouring points. The square (0,0), (10,0), (10,10), (0,10)
    // gives 0 + 100 + 100 + 0 = 200, twice its area of 100. One product of 16-bit coordinates can
    // reach about 2^30, so the sum needs 64 bits.
    std::int64_t area = 0;
    for (int i = 0; i < count; ++i) {
        const QRTGlyphOutline::Point a = points[i], b = points[i + 1 < count ? i + 1 : 0];
        area += std::int64_t{a.x} * b.y - std::int64_t{b.x} * a.y;
    }
    return area;
}

void QRTGlyphOutline::ComputeOrientations()
{
    IsOuter.clear();
    const Point* points = Points.data();
    for (const int size : ContourSizes) {
        // An area of 0, as an empty or one-point contour has, counts as outer. Each contour gets a
        // flag, which grouping relies on when it indexes by contour.
        IsOuter.push_back(GetDoubleArea(points, size) >= 0);
        points += size;
    }
}

int QRTGlyphOutline::GetFirstPoint(int contour) const
{
    return std::accumulate(ContourSizes.begin(), ContourSizes.begin() + contour, 0);
}

static bool Surrounds(const QRTGlyphOutline::Point* points, int size, QRTGlyphOutline::Point point)
{
    int turns = 0; // of the contour round the point
    for (int i = 0; i < size; ++i) {
        const QRTGlyphOutline::Point from = points[i], to = points[i + 1 < size ? i + 1 : 0];
        const std::int64_t ax = from.x - point.x, ay = from.y - point.y, bx = to.x - point.x, by = to.y - point.y;
        const std::int64_t side = ax * by - ay * bx;
        // No cross product means that the point is in line with the edge; a dot product of 0 or
        // less then puts it between the two ends or on one of them.
        if (side == 0 && ax * bx + ay * by <= 0)
            return true; // it lies on the contour
        // One end of an edge counts as below when it is level with the point, so a corner at
        // exactly that height is not counted for both of its edges. Upward edges add a turn and
        // downward ones take it back.
        if (ay <= 0 && by > 0 && side > 0)
            ++turns;
        else if (ay > 0 && by <= 0 && side < 0)
            --turns;
    }
    return turns != 0;
}

bool QRTGlyphOutline::IsPointInsideContour(Point point, int contour) const
{
    return contour >= 0 && contour < GetContourCount() &&
           Surrounds(Points.data() + GetFirstPoint(contour), ContourSizes[contour], point);
}

void QRTGlyphOutline::GroupHolesWithOuters()
{
    const int count = GetContourCount();
    std::vector<int> outers;
    for (int i = 0; i < count; ++i)
        if (IsOuter[i])
            outers.push_back(i);
    // Each hole is looked for in all contours. Only damaged fonts have so many that it would take long.
    constexpr std::size_t MostLooks = 1 << 24;
    // The contours then keep their order and their flags.
    if (outers.empty() || (count - outers.size()) * Points.size() > MostLooks)
        return;

    std::vector<int> firstPoints(count);
    std::exclusive_scan(ContourSizes.begin(), ContourSizes.end(), firstPoints.begin(), 0);
    std::vector<std::int64_t> areas;
    for (int i = 0; i < count; ++i)
        areas.push_back(GetDoubleArea(Points.data() + firstPoints[i], ContourSizes[i]));

    // The innermost outer contour around a hole, else the nearest one before it.
    const auto findOuter = [&](int hole) {
        int found = -1;
        // Outer areas are not negative, so the smallest one that surrounds the hole is the
        // innermost. Only the hole's first point is tested, and an empty hole has none to read,
        // hence the size check in front.
        for (const int outer : outers)
            if (ContourSizes[hole] && (found < 0 || areas[outer] < areas[found]) &&
                Surrounds(Points.data() + firstPoints[outer], ContourSizes[outer], Points[firstPoints[hole]]))
                found = outer;
        if (found >= 0)
            return found;
        // With outer contours 1 and 4, hole 5 goes to 4, hole 2 to 1, and hole 0, which has none
        // before it, to 1 as well.
        const auto next = std::ranges::upper_bound(outers, hole);
        return next == outers.begin() ? outers.front() : next[-1];
    };
    std::vector<std::pair<int, int>> order; // by the outer contour, then as they were
    // An outer contour gets -1 in second place and so sorts before its holes. With outers 0 and 3
    // and hole 4 inside 0, the order becomes (0,-1), (0,4), (3,-1).
    for (int i = 0; i < count; ++i)
        order.emplace_back(IsOuter[i] ? i : findOuter(i), IsOuter[i] ? -1 : i);
    std::ranges::sort(order);

    QRTGlyphOutline grouped;
    for (const auto& [outer, hole] : order) {
        const int contour = hole < 0 ? outer : hole;
        const auto first = Points.begin() + firstPoints[contour];
        grouped.ContourSizes.push_back(ContourSizes[contour]);
        grouped.IsOuter.push_back(IsOuter[contour]);
        grouped.Points.insert(grouped.Points.end(), first, first + ContourSizes[contour]);
    }
    *this = std::move(grouped);
}

std::unique_ptr<QRTGlyphTriangles> QRTGlyphOutline::Triangulate()
{
    // Without points the result has no groups, and the tessellator is not asked at all.
    auto triangles = std::make_unique<QRTGlyphTriangles>(*this);
    if (Points.empty())
        return triangles;
    std::vector<QRTMathPoint2Df> places;
    for (const Point point : Points)
        places.emplace_back(point.x, point.y);
    QRT2DGeomTextTriPrimitiveList filled;
    if (!FillGlyph(places, ContourSizes, FillPostScriptGlyph, filled))
        return nullptr;
    // Vertices past the original count are new ones from crossings. They are cut to whole units
    // and appended without touching ContourSizes, so contours keep their places and the indices
    // stay valid.
    for (std::size_t i = Points.size(); i < filled.Vertices.size(); ++i)
        Points.push_back(
            {static_cast<std::int16_t>(filled.Vertices[i].x), static_cast<std::int16_t>(filled.Vertices[i].y)});
    triangles->GroupKinds = std::move(filled.PrimitiveKinds);
    triangles->GroupSizes = std::move(filled.PrimitiveSizes);
    triangles->Indices = std::move(filled.Indices);
    return triangles;
}

void QRTGlyphOutline::AppendPolylines(const float offset[2], const float matrix[4],
                                      QRT2DGeomTextPolylineList& list) const
{
    const Point* point = Points.data();
    for (const int size : ContourSizes) {
        // Runs one step past the last point to repeat the first: a contour of 3 points becomes 4.
        for (int i = 0; i <= size; ++i) {
            const Point p = point[i < size ? i : 0];
            list.Points.push_back(QRTGlyph::sTransformPoint(offset, matrix, p.x, p.y));
        }
        list.ContourSizes.push_back(size + 1);
        point += size;
    }
}

void QRTGlyphTriangles::AppendTriangles(const float offset[2], const float matrix[4],
                                        QRT2DGeomTextTriPrimitiveList& list) const
{
    const auto before = static_cast<std::uint32_t>(list.Vertices.size());
    for (const QRTGlyphOutline::Point point : _outline->Points)
        list.Vertices.push_back(QRTGlyph::sTransformPoint(offset, matrix, point.x, point.y));
    list.PrimitiveKinds.insert(list.PrimitiveKinds.end(), GroupKinds.begin(), GroupKinds.end());
    list.PrimitiveSizes.insert(list.PrimitiveSizes.end(), GroupSizes.begin(), GroupSizes.end());
    // Indices stay counted from 1. With 10 vertices already in the list, index 1 becomes 11, which
    // is the first vertex added here.
    for (const std::uint32_t index : Indices)
        list.Indices.push_back(before + index);
}
