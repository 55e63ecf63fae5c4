// Lines, planes and boxes: where they meet, and what flat or parallel input gives.
#include "mathematics/QRTMathBox.h"
#include "mathematics/QRTMathError.h"
#include "mathematics/QRTMathLine.h"
#include "mathematics/QRTMathPlane.h"

#include <gtest/gtest.h>

namespace {

// Checks lines, planes and boxes against answers worked out by hand, many of them in tables of
// cases. ExpectNear compares points by their distance, so slight rounding passes. Intersections
// answer with a number and write parameters only when they have found some, so tests set a marker
// or keep an earlier answer and look for it afterwards. Flat input is covered too: constructors of
// planes throw, while SetVectors reports failure and leaves the plane as it was.
void ExpectNear(const QRTMathPoint& a, const QRTMathPoint& b, const char* what = "")
{
    EXPECT_LT(a.DistanceTo(b), 1e-12) << what << ": " << a.x << ", " << a.y << ", " << a.z;
}

const QRTMathPoint origin;

} // namespace

TEST(Lines, RunFromPointToPoint)
{
    const QRTMathPoint from(1, 2, 3), to(1, 6, 6);
    // The difference is (0, 4, 3), so the scale is 5. The parameter counts in units of that
    // length, and t = 1 is the end point.
    const QRTMathLine line(from, to);
    EXPECT_EQ(line.EvalPoint(0), from);
    EXPECT_EQ(line.EvalPoint(1), to);
    EXPECT_EQ(line.GetScale(), 5);
    EXPECT_DOUBLE_EQ(line.GetDirection().Length(), 1);
    EXPECT_DOUBLE_EQ(line.Project({9, 6, 6}), 1);
    EXPECT_DOUBLE_EQ(line.DistanceTo(QRTMathPoint(9, 6, 6)), 8);

    // The stored length 7 doesn't count: a line made from a direction moves one unit for each unit
    // of t, so t = 2 takes z from 3 to 5.
    const QRTMathLine byLength(from, QRTMathDirection::Stored(0, 0, 7));
    EXPECT_EQ(byLength.EvalPoint(2), QRTMathPoint(1, 2, 5));

    // Two equal points give no direction. The default one stands in, and the projection answers 0
    // where a division by the length would fail.
    const QRTMathLine point(from, from);
    EXPECT_EQ(point.GetScale(), 0);
    EXPECT_EQ(point.GetDirection(), QRTMathDirection());
    EXPECT_EQ(point.Project(to), 0);
    EXPECT_EQ(point.DistanceTo(to), 5);
}

TEST(Lines, FindTheirClosestPoints)
{
    const QRTMathLine x(origin, QRTMathPoint(2, 0, 0));
    struct Case
    {
        const char* what;
        QRTMathLine other;
        double distance, t, u;
        int meets; // within 0.5, t within 0 … 1, u within 0 … 1
    } const cases[] = {
        {"crossing above", {QRTMathPoint(1, -1, 0.25), QRTMathPoint(1, 3, 0.25)}, 0.25, 0.5, 0.25, 1},
        {"at the ends of both", {QRTMathPoint(2, 0, 0), QRTMathPoint(2, 1, 0)}, 0, 1, 0, 1},
        {"too high", {QRTMathPoint(1, -1, 3), QRTMathPoint(1, 3, 3)}, 3, 0.5, 0.25, 0},
        {"beyond the end", {QRTMathPoint(3, 0, 0), QRTMathPoint(3, 1, 0)}, 0, 1.5, 0, 0},
        {"parallel", {QRTMathPoint(4, 3, 0), QRTMathPoint(9, 3, 0)}, 3, 2, 0, 0},
        {"a point", {QRTMathPoint(1, 0, 0), QRTMathPoint(1, 0, 0)}, 0, 0.5, 0, 0},
    };
    // A line of no length meets nothing, even where its point lies on the other line, as the last
    // case shows.
    for (const Case& c : cases) {
        // The marker -5 is none of the answers above, so it shows that Intersect leaves t alone
        // when the lines don't meet.
        double t = -5, u = -5;
        EXPECT_EQ(x.Intersect(c.other, 0, 1, 0, 1, 0.5, t, u), c.meets) << c.what;
        EXPECT_EQ(t, c.meets ? c.t : -5) << c.what;
        EXPECT_DOUBLE_EQ(x.DistanceTo(c.other, t, u), c.distance) << c.what;
        EXPECT_DOUBLE_EQ(t, c.t) << c.what;
        EXPECT_DOUBLE_EQ(u, c.u) << c.what;
        EXPECT_DOUBLE_EQ(c.other.DistanceTo(x, u, t), c.distance) << c.what << ", from the other line";
    }
}

TEST(Lines, MeetInThePlane)
{
    const QRTMathLine2D x(QRTMathPoint2D(0, 0), QRTMathPoint2D(4, 0));
    double t = 0, u = 0;
    // Lines are endless here: both have to be followed to twice their length, to (8, 0).
    EXPECT_EQ(x.Intersect({QRTMathPoint2D(8, 2), QRTMathPoint2D(8, 1)}, t, u), 1);
    EXPECT_EQ(t, 2);
    EXPECT_EQ(u, 2);
    EXPECT_EQ(x.Intersect({QRTMathPoint2D(0, 1), QRTMathPoint2D(4, 1)}, t, u), 0);
    EXPECT_EQ(x.Intersect({QRTMathPoint2D(1, 0), QRTMathPoint2D(1, 0)}, t, u), 0);
    EXPECT_EQ(t, 2);
}

TEST(Planes, FindTheirDirections)
{
    struct Case
    {
        // First, second and normal form a right-handed set. The null normal counts as (1, 0, 0),
        // so its answers equal those of the third case.
        QRTMathVector normal, first, second;
    } const cases[] = {
        {{0, 0, 2}, {1, 0, 0}, {0, 1, 0}},  {{0, 0, -1}, {1, 0, 0}, {0, -1, 0}}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
        {{0, 1, 0}, {1, 0, 0}, {0, 0, -1}}, {{0, 0, 0}, {0, 1, 0}, {0, 0, 1}},
    };
    for (const Case& c : cases) {
        const QRTMathPlane plane(origin, c.normal);
        EXPECT_EQ(plane.GetFirstDirection(), c.first);
        EXPECT_EQ(plane.GetSecondDirection(), c.second);
    }
    EXPECT_EQ(QRTMathPlane(origin, QRTMathVector(0, 0, 1)).GetNormal(), QRTMathPlane().GetNormal());
}

TEST(Planes, RefuseParallelVectors)
{
    EXPECT_THROW(QRTMathPlane(origin, QRTMathPoint(1, 1, 1), QRTMathPoint(3, 3, 3)), QRTMathInputError);
    EXPECT_THROW(QRTMathPlane(origin, QRTMathVector(1, 0, 0), QRTMathVector(0, 0, 0)), QRTMathInputError);
    EXPECT_THROW(QRTMathPlane(origin, QRTMathPoint(1, 0, 0), QRTMathPoint(0, std::nan(""), 0)), QRTMathInputError);

    QRTMathPlane plane(QRTMathPoint(0, 0, 5), QRTMathPoint(2, 0, 5), QRTMathPoint(7, 3, 5));
    EXPECT_EQ(plane.GetFirstDirection(), QRTMathDirection(1, 0, 0));
    EXPECT_EQ(plane.GetSecondDirection(), QRTMathDirection(0, 1, 0));
    // These vectors are opposite but for some 1e-9 radians, too little to span a plane.
    EXPECT_EQ(plane.SetVectors({0, 1, 0}, {0, -1, 1e-9}), E_FAIL);
    EXPECT_EQ(plane.GetFirstDirection(), QRTMathDirection(1, 0, 0));
}

TEST(Planes, MeasureTrueLengthsAlsoFromSkewVectors)
{
    QRTMathPlane plane;
    // At 5e5 the vectors are only 2e-6 radians apart, which is still enough for a plane. u and v
    // are lengths along square unit directions, not multiples of the vectors given, so the skew
    // mustn't show in them.
    for (const double skew : {1.0, 100.0, 5e5}) {
        ASSERT_EQ(plane.SetVectors({3, 0, 0}, {skew, 0, 1}), S_OK);
        double u, v;
        plane.Project({5, -8, 2}, u, v);
        EXPECT_DOUBLE_EQ(u, 5) << skew;
        EXPECT_DOUBLE_EQ(v, 2) << skew;
        // The directions x and z give the normal (0, -1, 0), so y = -8 lies on the positive side.
        EXPECT_DOUBLE_EQ(plane.SignedDistanceTo({5, -8, 2}), 8) << skew;
        ExpectNear(plane.Project({5, -8, 2}), {5, 0, 2});
    }
}

TEST(Planes, MeetLines)
{
    const QRTMathPlane plane({0, 0, 2}, QRTMathVector(0, 0, 1));
    struct Case
    {
        const char* what;
        QRTMathPoint from, to;
        // 1 for a crossing, 2 for a line within the plane, 0 for none; t is written only for 1,
        // and -9 marks it as untouched.
        int answer;
        double t;
    } const cases[] = {
        {"crossing", {0, 0, 0}, {0, 0, 4}, 1, 0.5},
        {"pointing away", {0, 0, 4}, {0, 0, 5}, 1, -2},
        {"inside", {0, 0, 2}, {5, 5, 2}, 2, -9},
        {"parallel", {0, 0, 3}, {5, 5, 3}, 0, -9},
        {"a short edge that crosses by less than the tolerance", {0, 0, 2 - 4e-4}, {1, 0, 2 + 4e-4}, 2, -9},
    };
    for (const Case& c : cases) {
        double t = -9;
        EXPECT_EQ(plane.Intersect(QRTMathLine(c.from, c.to), 1e-3, t), c.answer) << c.what;
        EXPECT_DOUBLE_EQ(t, c.t) << c.what;
    }
}

TEST(Planes, MeetPlanes)
{
    const QRTMathPlane level({7, 7, 2}, QRTMathVector(0, 0, 1)), tilted({1, 0, 0}, QRTMathVector(-1, 0, 1));
    QRTMathLine line;
    ASSERT_EQ(level.Intersect(tilted, line), 1);
    // Two points in both planes are enough to fix the line, here x = 3, z = 2.
    for (const double t : {0.0, 100.0}) {
        EXPECT_NEAR(level.DistanceTo(line.EvalPoint(t)), 0, 1e-12);
        EXPECT_NEAR(tilted.DistanceTo(line.EvalPoint(t)), 0, 1e-12);
    }
    const QRTMathLine former = line;
    EXPECT_EQ(level.Intersect(QRTMathPlane({0, 0, 9}, QRTMathVector(0, 0, -3)), line), 0);
    EXPECT_EQ(line.GetOrigin(), former.GetOrigin());
}

TEST(Boxes, AreCutOrTouchedByPlanes)
{
    // Sides such as 0.1 and 0.3 have no exact binary form, so a plane that only touches is a test
    // of rounding too. Along (-1, 1, -1) the box reaches farthest at the corner (0.1, 0.3, 0.1),
    // to -0.1 + 0.3 - 0.1 = 0.1.
    const QRTMathBox box{{0.1, 0.1, 0.1}, {0.3, 0.3, 0.3}};
    struct Case
    {
        const char* what;
        QRTMathPlane plane;
        int cuts;
    } const cases[] = {
        {"through the middle", {QRTMathPoint(0.2, 0.2, 0.2), QRTMathVector(1, -2, 3)}, 1},
        {"along a side", {QRTMathPoint(9, 9, 0.3), QRTMathVector(0, 0, 1)}, 1},
        {"at a corner", {QRTMathPoint(0.1, 0.3, 0.1), QRTMathVector(-1, 1, -1)}, 1},
        {"past the corner", {QRTMathPoint(0.1, 0.3001, 0.1), QRTMathVector(-1, 1, -1)}, 0},
        {"below", {QRTMathPoint(0, 0, 0), QRTMathVector(0, 0, 1)}, 0},
    };
    for (const Case& c : cases)
        EXPECT_EQ(box.Intersects(c.plane), c.cuts) << c.what;
}
