/*
 * Checks the tests that tell whether triangles, strips, fans and polylines touch a box in any
 * position, and the search for the box between six planes. Random triangles are judged a second
 * time by GetGap, which looks for a separating axis; strips and fans are then compared with their
 * single triangles, which go through Check. The fixture holds the box and a generator with a fixed
 * seed, so each test sees the same points in every run.
 */
#include "geometry/QRTBoxClash.h"

#include <gtest/gtest.h>

#include <random>

// Triangles, runs of them and polylines against a box, and the box between six planes

namespace {

using Vector = QRTMathVectorf;
using Triangle = std::array<Vector, 3>;

// The half sizes differ, so that mixed-up axes show. The tests hand over axes[0].Data() as nine
// floats in a row, which needs vectors of three floats without gaps.
struct Box
{
    Vector center, axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    float half[3] = {1, 2, 3};
};

/// How far triangle and box are apart along the axis that separates them best; negative: they touch.
float GetGap(const Box& box, const Triangle& triangle)
{
    // Two convex bodies are apart exactly if they are apart along one of these directions: the
    // normal of the triangle, the three axes of the box, and the nine cross products of an axis
    // and a side.
    const Vector sides[] = {triangle[1] - triangle[0], triangle[2] - triangle[1], triangle[0] - triangle[2]};
    std::vector<Vector> directions = {sides[0] ^ sides[1]};
    for (const Vector& axis : box.axes) {
        directions.push_back(axis);
        for (const Vector& side : sides)
            directions.push_back(axis ^ side);
    }
    float gap = -100;
    for (Vector direction : directions) {
        // With unit directions the gap is a length and can be compared with tolerances.
        direction.Normalize();
        // reach is half the length of the box's shadow on the direction: along (0.6, 0.8, 0) it is
        // 0.6 * 1 + 0.8 * 2 = 2.2 for the box as it starts.
        float reach = 0, least = 100, most = -100;
        for (int k = 0; k < 3; ++k)
            reach += std::abs(box.axes[k] * direction) * box.half[k];
        for (const Vector& corner : triangle) {
            const float at = (corner - box.center) * direction;
            least = std::min(least, at);
            most = std::max(most, at);
        }
        // The triangle may lie beyond either end of the shadow. One that spans 1.25 to 4 along x,
        // with a reach of 1, gives 1.25 - 1 = 0.25.
        gap = std::max({gap, least - reach, -reach - most});
    }
    return gap;
}

class Clashes : public testing::Test
{
protected:
    Vector MakePoint() { return {_place(_random), _place(_random), _place(_random)}; }

    // The matrix moves the triangle, not the box.
    int Check(const Triangle& triangle, const QRT4x4Matrix* matrix = nullptr, float tolerance = 0)
    {
        return QRTBoxClash::CheckSingleTriangle(box.center.Data(), box.axes[0].Data(), box.half, triangle[0].Data(),
                                                matrix, tolerance);
    }

    Box box;

private:
    std::mt19937 _random{5};
    std::uniform_real_distribution<float> _place{-6, 6};
};

} // namespace

TEST_F(Clashes, OfTrianglesAreFoundWhereverTheyTouch)
{
    const QRT4x4Matrix turn(Vector(0.3f, -0.8f, 0.5f), QRTMathPointf(1, 1, 0));
    int clashes = 0;
    for (const bool isTurned : {false, true}) {
        if (isTurned)
            for (Vector& axis : box.axes)
                axis = turn * axis;
        for (int i = 0; i < 20000; ++i) {
            const Triangle triangle{MakePoint(), MakePoint(), MakePoint()};
            const float gap = GetGap(box, triangle);
            // So close to touching, rounding may decide either way.
            if (std::abs(gap) < 1e-3f)
                continue;
            ASSERT_EQ(Check(triangle), gap < 0) << i << ' ' << gap;
            clashes += gap < 0;
        }
    }
    // Of at most 40000 triangles a good part must clash, or the comparison would say little about
    // hits.
    EXPECT_GT(clashes, 10000);
}

TEST_F(Clashes, ReachAsFarAsTheTolerance)
{
    // The nearest corner is 0.25 from the side at x = 1. A tolerance of just that much is enough,
    // and so is a matrix that takes the corner to x = 0.25.
    const Triangle beside{Vector(1.25f, 0, 0), Vector(4, 1, 0), Vector(4, 0, 1)};
    EXPECT_FALSE(Check(beside));
    EXPECT_TRUE(Check(beside, nullptr, 0.25f));
    const QRT4x4Matrix nearer(Vector(-1, 0, 0));
    EXPECT_TRUE(Check(beside, &nearer));
    // Nothing but a line that passes an edge of the box: no slab of it separates them
    const Triangle line{Vector(-1, 4.5f, 0), Vector(2, 1.5f, 0), Vector(0.5f, 3, 0)};
    // The points lie on x + y = 3.5, while the box ends at its edge (1, 2), where the sum is 3.
    // Along x, y and z the ranges overlap.
    EXPECT_FALSE(Check(line));
}

TEST_F(Clashes, OfRunsAreThoseOfTheirTriangles)
{
    // The same list in three widths, as offsets in floats. The type passed along tells the widths
    // apart: 0 for bytes, 1 for shorts, 2 for words.
    const std::uint8_t bytes[] = {0, 3, 6, 9, 12};
    const std::uint16_t shorts[] = {0, 3, 6, 9, 12};
    const std::uint32_t words[] = {0, 3, 6, 9, 12};
    const void* const indices[] = {bytes, shorts, words};
    for (int i = 0; i < 3000; ++i) {
        const std::array<Vector, 5> points{MakePoint(), MakePoint(), MakePoint(), MakePoint(), MakePoint()};
        int inStrip = 0, inFan = 0;
        for (int k = 0; k < 3; ++k) {
            inStrip |= Check({points[k], points[k + 1], points[k + 2]});
            inFan |= Check({points[0], points[k + 1], points[k + 2]});
        }
        const int type = i % 3;
        const auto check = [&](auto run, int count, const void* list) {
            return run(box.center.Data(), box.axes[0].Data(), box.half, points[0].Data(), count, list, type, nullptr,
                       0);
        };
        ASSERT_EQ(check(QRTBoxClash::CheckTriangleStrip, 5, indices[type]), inStrip) << i;
        ASSERT_EQ(check(QRTBoxClash::CheckTriangleFan, 5, indices[type]), inFan) << i;
        // Without a list the points are taken in their order. Two points make no triangle, so the
        // next result is 0.
        ASSERT_EQ(check(QRTBoxClash::CheckTriangleFan, 5, nullptr), inFan) << i;
        ASSERT_EQ(check(QRTBoxClash::CheckTriangleFan, 2, nullptr), 0);
    }
}

TEST_F(Clashes, OfPolylinesEndWithTheirLastPoint)
{
    // The way back to the first point leads through the box.
    const float points[] = {0, 0, -9, 9, 9, 9, 9, 0, 0, 9},
                apart[] = {-9, 0, 0, 7, -9, 9, 0, 7, 9, 9, 0, 7, 9, 0, 0, 7};
    // With a step of 4 floats these indices count points, not floats, and the 7 after each point
    // is passed over. The path leads around the box; closing it from (9, 0, 0) to (-9, 0, 0) goes
    // through.
    const std::uint16_t all[] = {0, 1, 2, 3};
    const auto check = [&](int open, int count) {
        return QRTBoxClash::CheckPolyline(box.center.Data(), box.axes[0].Data(), box.half, apart, count, open, all,
                                          QRTBoxClash::Index16, 4, nullptr, 0);
    };
    EXPECT_FALSE(check(1, 4));
    EXPECT_TRUE(check(0, 4));
    EXPECT_FALSE(check(0, 1));
    EXPECT_FALSE(QRTBoxClash::CheckPolyline(box.center.Data(), box.axes[0].Data(), box.half, points, 3, 1, nullptr,
                                            QRTBoxClash::Index32, 3, nullptr, 0));
}

TEST(ClashBox, IsFoundBetweenSixPlanes)
{
    const QRT4x4Matrix turn(Vector(0.4f, 0.9f, -0.2f), QRTMathPointf(0, 0, 0));
    const QRTMathPointf center(7, -3, 2);
    const float half[] = {1, 2, 3};
    float points[18], normals[18];
    for (int i = 0; i < 6; ++i) { // all first sides, then all second ones
        Vector normal;
        normal[i % 3] = i < 3 ? 1 : -1;
        normal = turn * normal;
        std::copy_n((center + normal * half[i % 3]).Data(), 3, points + 3 * i);
        // The normals have a length of 5, so the search cannot count on unit vectors.
        std::copy_n((normal * 5).Data(), 3, normals + 3 * i);
    }
    float foundCenter[3], axes[9], foundHalf[3];
    const auto check = [&](int mode) {
        return QRTBoxClash::CheckParallelepiped(points, normals, 0, foundCenter, axes, foundHalf, nullptr, mode, 0.001f,
                                                0.001f);
    };
    for (const int mode : {QRTBoxClash::RectangularAndEven, QRTBoxClash::Rectangular, QRTBoxClash::MadeRectangular}) {
        ASSERT_TRUE(check(mode)) << mode;
        EXPECT_LT((QRTMathPointf(foundCenter) - center).Length(), 1e-4f);
        // The order of the axes found is left open, so the half sizes are sorted before they are
        // compared with 1, 2, 3.
        std::sort(foundHalf, foundHalf + 3);
        for (int k = 0; k < 3; ++k)
            EXPECT_NEAR(foundHalf[k], half[k], 1e-4) << mode;
    }

    // From here on the planes are spoiled step by step, so this has to follow the loop. A leaning
    // side is accepted in one mode alone; a normal of zero, set next, in none.
    normals[0] += 1; // one side leans
    EXPECT_FALSE(check(QRTBoxClash::RectangularAndEven));
    EXPECT_FALSE(check(QRTBoxClash::Rectangular));
    EXPECT_TRUE(check(QRTBoxClash::MadeRectangular));
    std::fill_n(normals, 3, 0.f);
    EXPECT_FALSE(check(QRTBoxClash::MadeRectangular));
}
