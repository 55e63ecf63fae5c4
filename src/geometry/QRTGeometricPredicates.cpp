/*
 * Measures how directions, vectors, points, lines and planes lie to each other, and cuts lines and
 * polygons with planes. The functions keep nothing between calls; tolerances come from the caller
 * or from the session's default. The direction and vector tests with a product argument compare
 * squares, which spares roots, and their short forms call them with a product that is thrown away.
 * IntersectPolygones builds on the rest: it takes a plane from each polygon, finds the sides of
 * the other one that cross it and intersects those.
 */
#include "geometry/QRTGeometricPredicates.h"

#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "mathematics/QRTTolerance.h"

#include <algorithm>
#include <cmath>

int Special_angle(const QRTMathVectorf& first, const QRTMathVectorf& second, const double& angle)
{
    const double tolerance = QRTGetDefaultTolerance().angle;
    const QRTMathVector a(first), b(second);
    const double lengths = a.SquaredLength() * b.SquaredLength();
    // The angle tolerance serves as a least squared length here. Without this test a null vector
    // would make both products 0 and pass as square.
    if (a.SquaredLength() <= tolerance || b.SquaredLength() <= tolerance)
        return 0;
    const double sine = angle <= tolerance ? angle : std::sin(angle);
    // One limit serves both tests, since the cosine is the sine of what is missing to a right
    // angle. Lengths 2 and 3 with an angle of 0.1 give 36 * 0.00997 = 0.359. From 45 degrees on a
    // pair can pass both tests; then square wins, as it comes first.
    const double limit = lengths * sine * sine;
    if ((a * b) * (a * b) <= limit)
        return 2;
    return (a ^ b).SquaredLength() <= limit ? 1 : 0;
}

double Value_angle(const QRTMathVectorf& first, const QRTMathVectorf& second, const QRTMathVectorf& axis)
{
    const double tolerance = QRTGetDefaultTolerance().angle;
    const QRTMathVector a(first), b(second);
    const QRTMathVector normal = a ^ b;
    const double sine = normal.Length(), cosine = a * b;
    // Parallel, opposite or null: the normal is too short to tell a side, so the axis is not
    // asked.
    if (sine <= tolerance)
        return cosine < -tolerance ? QRTPI : 0;
    double angle = std::atan2(sine, cosine);
    // atan2 gives 0 to pi, because a length is never negative; the axis decides which way round.
    // From x to -y about z the normal is -z, so pi/2 becomes -pi/2, and below 3 pi/2.
    if (QRTMathVector(axis) * normal < 0)
        angle = -angle;
    return angle < 0 ? angle + 2 * QRTPI : angle;
}

// Numbers ---------------------------------------------------------------------------------------------------------------

int IsZerof(float x)
{
    return std::abs(x) <= QRTGetDefaultTolerance().ratio;
}

int IsGreaterf(float a, float b)
{
    // A difference of exactly the tolerance counts as greater, although IsZerof accepts it as
    // well.
    return a - b >= QRTGetDefaultTolerance().ratio;
}

int IsLesserf(float a, float b)
{
    return a - b <= -QRTGetDefaultTolerance().ratio;
}

// Directions and vectors ------------------------------------------------------------------------------------------------

namespace {

/// One of them is null, or nothing beside the other.
bool IsDegenerate(float squaredA, float squaredB)
{
    const double least = QRTGetDefaultTolerance().squaredLength;
    return squaredA <= least || squaredB <= least || squaredB * least > squaredA || squaredA * least > squaredB;
}

/// The tolerance for two vectors' product; below 0: there is none.
float GetLimit(const QRTMathVectorf& a, const QRTMathVectorf& b, float tolerance)
{
    const float squaredA = a * a, squaredB = b * b;
    // The squared cross product is both squared lengths times the squared sine, the squared dot
    // product the same with the cosine, so one limit suits both. Lengths 2 and 3 with a tolerance
    // of 0.1 give 0.01 * 4 * 9 = 0.36. A real limit is never negative, which leaves -1 free as a
    // signal.
    return IsDegenerate(squaredA, squaredB) ? -1 : tolerance * tolerance * squaredA * squaredB;
}

} // namespace

int AreDirectionsColinears(const QRTMathDirectionf& a, const QRTMathDirectionf& b, float tolerance)
{
    // The inner abs lets opposite directions pass; the outer one allows for a product that
    // rounding has lifted just above 1.
    return tolerance > std::abs(std::abs(a * b) - 1);
}

int AreDirectionsHortogonals(const QRTMathDirectionf& a, const QRTMathDirectionf& b, float tolerance)
{
    return tolerance > std::abs(a * b);
}

int IsColinearDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance,
                        QRTMathVectorf& cross)
{
    cross = a ^ b;
    // Opposite directions pass too. The comparison is strict, so a tolerance of 0 lets nothing
    // pass.
    return tolerance * tolerance > cross * cross;
}

int IsColinearDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance)
{
    QRTMathVectorf cross;
    return IsColinearDirection(a, b, tolerance, cross);
}

int IsOrthogonalDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance, float& dot)
{
    dot = a * b;
    return tolerance * tolerance > dot * dot;
}

int IsOrthogonalDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance)
{
    float dot;
    return IsOrthogonalDirection(a, b, tolerance, dot);
}

int IsSameDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance,
                    QRTMathVectorf& cross)
{
    // A short cross product fits both the same and the opposite direction; the sign of the dot
    // product separates them. The cross product is set even when the answer is 0.
    return IsColinearDirection(a, b, tolerance, cross) && a * b > 0;
}

int IsSameDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance)
{
    QRTMathVectorf cross;
    return IsSameDirection(a, b, tolerance, cross);
}

int IsColinearVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance, QRTMathVectorf& cross)
{
    const float limit = GetLimit(a, b, tolerance);
    // The product stays unwritten here, so a caller has to rule out -1 before using it.
    if (limit < 0)
        return -1;
    cross = a ^ b;
    return limit > cross * cross;
}

int IsColinearVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance)
{
    QRTMathVectorf cross;
    return IsColinearVector(a, b, tolerance, cross);
}

int IsOrthogonalVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance, float& dot)
{
    const float limit = GetLimit(a, b, tolerance);
    if (limit < 0)
        return -1;
    dot = a * b;
    return limit > dot * dot;
}

int IsOrthogonalVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance)
{
    float dot;
    return IsOrthogonalVector(a, b, tolerance, dot);
}

int IsSameDirectionVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance,
                          QRTMathVectorf& cross)
{
    const int isColinear = IsColinearVector(a, b, tolerance, cross);
    // Only a clear 1 goes on to the sign test; 0 and -1 are passed on as they are.
    return isColinear == 1 ? a * b > 0 : isColinear;
}

int IsSameDirectionVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance)
{
    QRTMathVectorf cross;
    return IsSameDirectionVector(a, b, tolerance, cross);
}

// Points, lines and planes ------------------------------------------------------------------------------------------------

int IsIdenticalPoint(const QRTMathPointf& a, const QRTMathPointf& b, const float& tolerance)
{
    return tolerance * tolerance > (a - b) * (a - b);
}

static int GetSign(float value)
{
    // Exact, without a tolerance: the smallest difference from 0 already gives a side.
    return (value > 0) - (value < 0);
}

int IsLeft(const QRTMathPoint2Df& from, const QRTMathPoint2Df& to, const QRTMathPoint2Df& point)
{
    // From (0, 0) to (1, 0) with the point (0, 1) the product is 1 * 1 - 0 * 0 = 1: left.
    return GetSign((to - from) ^ (point - from));
}

int IsPointOnPlane(const QRTMathPointf& point, const QRTMathPointf& ofPlane, const QRTMathVectorf& normal,
                   float tolerance)
{
    return tolerance > std::abs(normal * (point - ofPlane));
}

int WhichSideOfPlane(const QRTMathPointf& point, const QRTMathVectorf& normal, float d)
{
    return GetSign(normal * QRTMathVectorf(point) - d);
}

void CalculateParametricPlane(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c,
                              QRTMathVectorf& normal, float& d)
{
    // The corners (0, 0, 5), (1, 0, 5), (0, 1, 5) give the normal (0, 0, 1) and d = 5. Three
    // corners in one line give a null normal, which has no sides.
    normal = (b - a) ^ (c - a);
    d = normal * QRTMathVectorf(a);
}

float QRTDistLnLn(const QRTMathPointf& a, const QRTMathDirectionf& alongA, const QRTMathPointf& b,
                  const QRTMathDirectionf& alongB, QRTMathPointf& onA, QRTMathPointf& onB)
{
    const QRTMathVectorf way = b - a;
    const float cosine = alongA * alongB, rest = 1 - cosine * cosine;
    const float onFirst = way * alongA, onSecond = way * alongB;
    // The squared sine is near 0 for parallel lines and can't be divided by. Their distance is the
    // same everywhere, so b and its foot on the first line will do.
    if (rest <= QRTGetDefaultTolerance().angle) {
        onA = a + alongA * onFirst;
        onB = b;
    } else {
        // These two places make the connection square to both lines. For the x axis and a line
        // along y through (3, 5, 2) they are 3 and -5, which gives (3, 0, 0), (3, 0, 2) and the
        // distance 2.
        onA = a + alongA * ((onFirst - onSecond * cosine) / rest);
        onB = b + alongB * ((onFirst * cosine - onSecond) / rest);
    }
    return (onB - onA).Length();
}

float QRTDistPtLn(const QRTMathPointf& point, const QRTMathPointf& ofLine, const QRTMathDirectionf& along,
                  QRTMathPointf& foot)
{
    const QRTMathVectorf way = point - ofLine;
    const float length = way * along, squared = way * way - length * length;
    foot = ofLine + along * length;
    // Pythagoras: the point (3, 4, 0) and the x axis give 25 - 9 = 16, so 4. Close to the line
    // rounding can push the difference below 0, where the root would be NaN.
    return squared > 0 ? std::sqrt(squared) : 0;
}

int QRTInterPlnLn(const QRTMathPointf& ofLine, const QRTMathDirectionf& along, const QRTMathPointf& ofPlane,
                  const QRTMathDirectionf& normal, QRTMathPointf& crossing)
{
    enum { Crosses, LiesInIt, LiesBeside };
    const QRTTolerance& tolerance = QRTGetDefaultTolerance();
    const float cosine = along * normal, height = (ofLine - ofPlane) * normal;
    // Parallel to the plane: the height alone decides between in it and beside it, and `crossing`
    // is left unwritten.
    if (cosine * cosine <= tolerance.squaredLength)
        return std::abs(height) <= tolerance.angle ? LiesInIt : LiesBeside;
    crossing = ofLine - along * (height / cosine);
    return Crosses;
}

void IntersectLineAndPlane(const QRTMathPointf& ofLine, const QRTMathVectorf& along, const QRTMathVectorf& normal,
                           float d, QRTMathPointf& crossing, float& t, int& isParallel, int& isInPlane)
{
    const float slope = normal * along, height = normal * QRTMathVectorf(ofLine) - d;
    isParallel = IsZerof(slope);
    isInPlane = isParallel && IsZerof(height);
    // t counts in lengths of `along`: from height 8 with a slope of -4 it is 2. A line beside the
    // plane gets -1, which a caller that accepts 0 to 1 rejects without asking for the flags.
    t = !isParallel ? -height / slope : isInPlane ? 0.0f : -1.0f;
    crossing = ofLine + along * t;
}

void IntersectLines(const QRTMathPointf& a, const QRTMathVectorf& alongA, const QRTMathPointf& b,
                    const QRTMathVectorf& alongB, QRTMathPointf& crossing, float& t, int& areParallel, int& areSame)
{
    areParallel = IsZerof((alongA ^ alongB).Length());
    areSame = areParallel && IsZerof(((b - a) ^ alongA).Length());
    crossing = {};
    // t keeps the caller's value for parallel lines, so a caller that reads it has to set it
    // before.
    if (areParallel)
        return;
    const float cosine = alongA * alongB;
    // A vector in the plane of both directions that is square to alongB; multiplying by it removes
    // the second line's unknown. For (1, 0, 0) and (1, 1, 0) it is (-1, 1, 0); with b - a = (2,
    // -1, 0), t = -3 / -1 = 3. If the directions are square, alongA already is such a vector, and
    // the division by the cosine has to be avoided.
    const QRTMathVectorf across = IsZerof(cosine) ? alongA : alongB - alongA * ((alongB * alongB) / cosine);
    t = ((b - a) * across) / (alongA * across);
    crossing = a + alongA * t;
}

namespace {

/// Where the sides of a polygon cross a plane: use(begin, side) until it answers false.
template <class Use>
void ForEachCrossing(const QRTMathPointf* points, int count, const QRTMathVectorf& normal, float d, Use use)
{
    for (int i = 0; i < count; ++i) {
        // The remainder joins the last corner to the first, which closes the polygon.
        const QRTMathPointf &from = points[i], &to = points[(i + 1) % count];
        if (WhichSideOfPlane(from, normal, d) != WhichSideOfPlane(to, normal, d) && !use(from, to - from))
            return;
    }
}

} // namespace

int IntersectPolygones(const QRTMathPointf* first, const QRTMathPointf* second, int firstCount, int secondCount,
                       QRTMathPointf& begin, QRTMathPointf& end)
{
    constexpr int Corners = 3;
    if (!first || !second || firstCount < Corners || secondCount < Corners)
        return 0;
    QRTMathVectorf normal;
    float d;
    QRTMathPointf ends[2];
    int found = 0;
    // The first three corners stand for the whole second polygon, so it has to be flat and they
    // must not lie in one line.
    CalculateParametricPlane(second[0], second[1], second[2], normal, d);
    ForEachCrossing(first, firstCount, normal, d, [&](const QRTMathPointf& from, const QRTMathVectorf& side) {
        float t;
        int isParallel, isInPlane;
        QRTMathPointf crossing;
        IntersectLineAndPlane(from, side, normal, d, crossing, t, isParallel, isInPlane);
        if (t >= 0 && t <= 1)
            ends[found++] = crossing;
        // Stopping at two also keeps `found` within the array.
        return found < 2;
    });
    if (found < 2)
        return 0;

    // From here on places are measured along this line: 0 and 1 are where the first polygon's
    // outline meets the second one's plane.
    const QRTMathVectorf line = ends[1] - ends[0];
    float places[2];
    found = 0;
    CalculateParametricPlane(first[0], first[1], first[2], normal, d);
    ForEachCrossing(second, secondCount, normal, d, [&](const QRTMathPointf& from, const QRTMathVectorf& side) {
        // IntersectLines leaves t alone for parallel lines, so it needs a value.
        float t = 1;
        int areParallel, areSame;
        QRTMathPointf crossing;
        IntersectLines(ends[0], line, from, side, crossing, t, areParallel, areSame);
        // Clamping cuts the second polygon's stretch down to the first one's: -0.5 and 0.4 become
        // 0 and 0.4, while 1.2 and 1.7 both become 1 and so leave nothing in common.
        places[found++] = std::clamp(areParallel ? 1 : t, 0.0f, 1.0f);
        return found < 2;
    });
    if (found < 2 || IsZerof(places[1] - places[0]))
        return 0;
    begin = ends[0] + line * std::min(places[0], places[1]);
    end = ends[0] + line * std::max(places[0], places[1]);
    return 1;
}
