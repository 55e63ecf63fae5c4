/*
 * Offers cuts and fillings for polygons that are kept as flat lists of floats. Clipping, cleaning
 * and cutting ears widen a list to points of doubles, leave the work to PolygonCuts and write the
 * result back as floats. The fan, the segment test and the transform read the floats directly.
 * Both ways to divide a triangle share Split, which clips it once for each side of the plane.
 */
#include "clipping/QRTClipPolygon.h"

#include "clipping/PolygonCuts.h"
#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTTolerance.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

namespace {

QRTMathPointf GetPoint(const QRTVizIntList& polygon, int i)
{
    return {polygon[3 * i], polygon[3 * i + 1], polygon[3 * i + 2]};
}

template <class Point>
void AppendPoint(QRTVizIntList& list, const Point& point)
{
    for (const auto value : {point.x, point.y, point.z})
        list.Append(static_cast<float>(value));
}

Polygon Widen(const QRTVizIntList& polygon)
{
    Polygon points;
    // Floats after the last whole point are passed over: 11 of them give 3 points.
    for (int i = 0; i < polygon.Size() / 3; ++i)
        points.emplace_back(GetPoint(polygon, i));
    return points;
}

void Narrow(const Polygon& points, QRTVizIntList& polygon)
{
    polygon.RemoveAll();
    for (const QRTMathPoint& point : points)
        AppendPoint(polygon, point);
}

void Append(const std::vector<Triangle>& filled, QRTVizIntList& triangles)
{
    for (const Triangle& triangle : filled)
        for (const QRTMathPoint& point : triangle)
            AppendPoint(triangles, point);
}

// Fills what lies below the plane first, then turns the plane round in place and fills the rest.
// After false the plane is unchanged, after true it is negated. The old content of work is lost
// either way.
template <class Fill>
bool Split(QRTVizIntList& work, const float triangle[9], double plane[4], QRTVizIntList& triangles, Fill fill)
{
    for (const bool isOther : {false, true}) {
        work.RemoveAll();
        std::for_each_n(triangle, 9, [&](float value) { work.Append(value); });
        // Only the first round decides. A triangle that merely touches the plane has no cut edge
        // and ends here, before anything is appended.
        if (!QRTClipPolygonByPlane(work, plane) && !isOther)
            return false;
        fill(work, triangles);
        if (!isOther)
            std::transform(plane, plane + 4, plane, std::negate<>());
    }
    return true;
}

} // namespace

bool QRTClipPolygonByPlane(QRTVizIntList& polygon, const double plane[4])
{
    Polygon points = Widen(polygon);
    const bool isCut = Clip(points, {QRTMathVector(plane), plane[3]});
    Narrow(points, polygon);
    return isCut;
}

bool QRTIntersectSegmentWithPlane(const double plane[4], const QRTMathPointf& from, const QRTMathPointf& to,
                                  double tolerance, QRTMathPointf& point)
{
    const QRTMathVectorf way = to - from;
    const QRTMathVector normal(plane);
    const double steepness = QRTMathVector(way) * normal;
    // Here the tolerance is compared with the difference between the plane's values at both ends,
    // further down with a share of the way. Parallel segments must leave before the division.
    if (std::abs(steepness) <= tolerance)
        return false;
    const double part = -(QRTMathVector(from) * normal + plane[3]) / steepness;
    // With -1 at the first point and 3 at the last one, part is 1 / 4. A tolerance above 0 lets in
    // places just beyond the ends, and the point then lies there, too. It stays untouched on
    // false.
    if (part <= -tolerance || part >= 1 + tolerance)
        return false;
    point = from + way * static_cast<float>(part);
    return true;
}

void QRTInsertClipPoint(QRTVizIntList& polygon, int place, const QRTMathPointf& point)
{
    Polygon points = Widen(polygon);
    if (place < 0)
        return;
    // The place counts points, not floats: 1 puts the new point before the second one.
    points.insert(points.begin() + std::min<std::ptrdiff_t>(place, points.size()), QRTMathPoint(point));
    Narrow(points, polygon);
}

bool QRTSplitAndFanPolygon(QRTVizIntList& work, const float triangle[9], double plane[4], QRTVizIntList& triangles)
{
    return Split(work, triangle, plane, triangles, QRTTriangulatePolygonAsFan);
}

bool QRTSplitAndTriangulatePolygon(QRTVizIntList& work, const float triangle[9], double plane[4],
                                   QRTVizIntList& triangles)
{
    // Cutting ears empties its input, so work is empty after true; the fan leaves the last part in
    // it.
    return Split(work, triangle, plane, triangles, QRTTriangulatePolygonByEars);
}

/// Slivers are left out.
void QRTTriangulatePolygonAsFan(const QRTVizIntList& polygon, QRTVizIntList& triangles)
{
    const int count = polygon.Size() / 3;
    for (int i = 2; i < count; ++i) {
        const QRTMathPointf a = GetPoint(polygon, 0), b = GetPoint(polygon, i - 1), c = GetPoint(polygon, i);
        const QRTMathVectorf area = (b - a) ^ (c - b);
        // A lone triangle always passes, even a flat one; from four points on, flat ones go. The
        // negated test drops areas that aren't numbers as well.
        if (count > 3 && !(area.SquaredLength() > QRTGetDefaultTolerance().squaredLength))
            continue;
        for (const QRTMathPointf& point : {a, b, c})
            AppendPoint(triangles, point);
    }
}

void QRTTriangulatePolygonByEars(QRTVizIntList& polygon, QRTVizIntList& triangles)
{
    // With fewer than three points nothing is appended, but the list is emptied all the same.
    Append(FillByEars(Widen(polygon)), triangles);
    polygon.RemoveAll();
}

bool QRTIsEarOfPolygon(const QRTVizIntList& polygon, int i)
{
    return IsEar(Widen(polygon), i);
}

void QRTRemoveDuplicateClipPoints(QRTVizIntList& polygon)
{
    Polygon points = Widen(polygon);
    // Three points stay even if they coincide. Longer lists may shrink to fewer than three.
    if (points.size() <= 3)
        return;
    RemoveDuplicates(points);
    Narrow(points, polygon);
}

void QRTRemoveCollinearClipPoints(QRTVizIntList& polygon)
{
    Polygon points = Widen(polygon);
    if (points.size() <= 3)
        return;
    // Unlike the removal of duplicates this stops at three points.
    RemoveCollinear(points);
    Narrow(points, polygon);
}

void QRTCopyClipBuffer(QRTVizIntList& target, const QRTVizIntList& source)
{
    target = source;
}

void QRTTransformClipPoints(QRTVizIntList& polygon, const QRT4x4Matrix& matrix, int first)
{
    // first counts points; those before it stay as they are.
    for (int i = std::max(first, 0); i < polygon.Size() / 3; ++i) {
        // The whole image is made before anything is written, as each coordinate depends on all
        // three old ones.
        const QRTMathPointf image = matrix * GetPoint(polygon, i);
        std::copy_n(image.Data(), 3, &polygon[3 * i]);
    }
}
