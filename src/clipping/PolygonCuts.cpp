/*
 * Cuts flat polygons by half-spaces and divides them into triangles. Clip walks once around the
 * edges and keeps the points that don't measure above 0. Both ways of filling share CutCorners,
 * which takes off one corner after another until three points remain; they differ in the test that
 * a corner must pass and in the cleaning between the steps. IsEar copes with notches, while
 * HasCorner looks at the size of a corner alone and so relies on a convex outline.
 */
#include "clipping/PolygonCuts.h"

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathVector.h"
#include "mathematics/QRTTolerance.h"

#include <algorithm>

namespace QRTInternal {

HalfSpace HalfSpace::CarryBack(const QRT4x4Matrix& matrix) const
{
    // The measure of a carried point is the sum of its coordinates times outwards * axis, plus the
    // measure of the carried origin. These factors are the new normal; its length, and so the unit
    // of Measure, may change.
    QRTMathVectorf x, y, z;
    QRTMathPointf origin;
    matrix.GetComponents(x, y, z, origin);
    return {{outwards * QRTMathVector(x), outwards * QRTMathVector(y), outwards * QRTMathVector(z)},
            Measure(QRTMathPoint(origin))};
}

bool Clip(Polygon& polygon, const HalfSpace& kept)
{
    if (std::ranges::none_of(polygon, [&](const QRTMathPoint& point) { return kept.Measure(point) > 0; }))
        return false;
    Polygon result;
    result.reserve(polygon.size() + 2);
    bool isCut = false;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const QRTMathPoint &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
        const double a = kept.Measure(from), b = kept.Measure(to);
        if (!(a > 0))
            result.push_back(from);
        // A point on the plane is kept as it is and needs no new one. With a = 1 and b = -3 the
        // cut lies a quarter of the way along. A polygon that only touches the plane from above
        // loses points, yet the answer is false.
        if ((a > 0 && b < 0) || (a < 0 && b > 0)) {
            result.push_back(from + (to - from) * (a / (a - b)));
            isCut = true;
        }
    }
    polygon = std::move(result);
    return isCut;
}

void RemoveDuplicates(Polygon& polygon)
{
    polygon.erase(std::unique(polygon.begin(), polygon.end()), polygon.end());
    // The outline is closed, but std::unique doesn't compare the last point with the first one.
    // One point stays if all are the same.
    while (polygon.size() > 1 && polygon.front() == polygon.back())
        polygon.pop_back();
}

void RemoveCollinear(Polygon& polygon)
{
    if (polygon.size() < 4)
        return;
    // This is the last point that stayed. After an erase i already names the next point, while
    // former must not move.
    QRTMathPoint former = polygon.back();
    for (std::size_t i = 0; i < polygon.size() && polygon.size() > 3;) {
        const QRTMathPoint& next = polygon[(i + 1) % polygon.size()];
        if ((polygon[i] - former).IsParallel(next - polygon[i])) {
            polygon.erase(polygon.begin() + static_cast<std::ptrdiff_t>(i));
        } else {
            former = polygon[i];
            ++i;
        }
    }
}

namespace {

/// Twice its area, along its normal.
QRTMathVector GetArea(const Polygon& polygon)
{
    // Triangles that turn the other way at notches subtract themselves, so the sum follows the
    // sense of the whole outline. A unit square gives a vector of length 2.
    QRTMathVector area;
    for (std::size_t i = 2; i < polygon.size(); ++i)
        area += (polygon[i - 1] - polygon[0]) ^ (polygon[i] - polygon[0]);
    return area;
}

// Refers to points inside the polygon and holds only until that changes: CutCorners copies all
// three before it erases the tip.
struct Corner
{
    const QRTMathPoint &before, &tip, &after;

    Corner(const Polygon& polygon, int before)
        : before(polygon[before]),
          tip(polygon[(before + 1) % polygon.size()]),
          after(polygon[(before + 2) % polygon.size()])
    {}
    QRTMathVector GetArea() const { return (tip - before) ^ (after - tip); }
};

template <class IsWanted>
std::vector<Triangle> CutCorners(Polygon polygon, IsWanted isWanted, void (*cleanUp)(Polygon&))
{
    std::vector<Triangle> triangles;
    cleanUp(polygon);
    int i = 0;
    // After about two rounds without a fitting corner it gives up, so that it ends for every
    // outline; what is left then gets no triangles.
    for (std::size_t failures = 0; polygon.size() > 3 && failures <= 2 * polygon.size();) {
        const int count = static_cast<int>(polygon.size());
        if (!isWanted(polygon, i)) {
            i = (i + 1) % count;
            ++failures;
            continue;
        }
        const Corner corner(polygon, i);
        triangles.push_back({corner.before, corner.tip, corner.after});
        // i stays at the point before the tip, so as long as its corners pass, the triangles form
        // a fan around it.
        polygon.erase(polygon.begin() + (i + 1) % count);
        cleanUp(polygon);
        failures = 0;
        if (i >= static_cast<int>(polygon.size()))
            i = 0;
    }
    if (polygon.size() == 3)
        triangles.push_back({polygon[0], polygon[1], polygon[2]});
    return triangles;
}

} // namespace

bool HasCorner(const Polygon& polygon, int before)
{
    return Corner(polygon, before).GetArea().SquaredLength() > QRTGetDefaultTolerance().squaredLength;
}

/// It points outwards, and no other point lies in its triangle or on the side that would be cut.
bool IsEar(const Polygon& polygon, int before)
{
    const int count = static_cast<int>(polygon.size());
    if (count < 3 || before < 0 || before >= count)
        return false;
    const QRTMathVector normal = GetArea(polygon);
    const Corner corner(polygon, before);
    // A notch turns against the normal of the outline and gives a negative value, a straight
    // corner gives 0.
    if (!(corner.GetArea() * normal > 0))
        return false;
    for (int k = 3; k < count; ++k) {
        const QRTMathPoint& point = polygon[(before + k) % count];
        if (point == corner.before || point == corner.tip || point == corner.after)
            continue;
        const auto isBeside = [&](const QRTMathPoint& from, const QRTMathPoint& to) {
            return ((to - from) ^ (point - from)) * normal;
        };
        // The third side alone includes 0, as it becomes an edge of the remaining polygon and no
        // point may lie on it.
        if (isBeside(corner.before, corner.tip) > 0 && isBeside(corner.tip, corner.after) > 0 &&
            isBeside(corner.after, corner.before) >= 0)
            return false;
    }
    return true;
}

std::vector<Triangle> FillByEars(Polygon polygon)
{
    // A triangle goes out uncleaned, even a flat one.
    if (polygon.size() == 3)
        return {{polygon[0], polygon[1], polygon[2]}};
    return CutCorners(std::move(polygon), IsEar, [](Polygon& cleaned) {
        RemoveDuplicates(cleaned);
        RemoveCollinear(cleaned);
    });
}

std::vector<Triangle> FillAsFan(Polygon polygon)
{
    return CutCorners(std::move(polygon), HasCorner, [](Polygon&) {});
}

} // namespace QRTInternal
