// Directions that keep or find their length, signed angles, parallel vectors, arithmetic between floats and doubles.
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTTolerance.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

// Checks how vectors and directions handle lengths, angles and parallelism, above all at the ends
// of the number range. A direction made from numbers is unit, and input without a direction gives
// (1, 0, 0), while one made by Stored keeps what it was given until Normalize is called. Several
// cases have squares that vanish or overflow, so a plain root of a sum of squares would fail them.
// Layout and constant arithmetic are checked while compiling.
constexpr double Infinity = std::numeric_limits<double>::infinity();

// Usable by static initialisers: everything here is known to the compiler.
constexpr QRTMathVector ConstantWay = QRTMathPoint(3, 4, 0) - QRTMathPoint();
static_assert(ConstantWay * ConstantWay == 25 && (ConstantWay ^ ConstantWay) == QRTMathVector());
// Without padding, an array of them is a plain run of numbers.
static_assert(sizeof(QRTMathDirectionf[2]) == 6 * sizeof(float) && sizeof(QRTMathPoint2D) == 2 * sizeof(double));
// Rounding to float mustn't widen the tolerance.
static_assert(float(QRTGetDefaultTolerance().length) <= QRTGetDefaultTolerance().length);

} // namespace

TEST(Directions, AreUnitWhateverTheyAreMadeOf)
{
    const double nearlyUnit = 0.6000000000000001;
    struct Case
    {
        const char* what;
        QRTMathVector given, kept;
    } const cases[] = {
        {"unit, bit for bit", {0.6, 0.8, 0}, {0.6, 0.8, 0}},
        {"null", {0, 0, 0}, {1, 0, 0}},
        {"infinite", {0, Infinity, 0}, {1, 0, 0}},
        {"not a number", {0, std::nan(""), 1}, {1, 0, 0}},
        {"tiny", {0, -3e-300, 4e-300}, {0, -0.6, 0.8}},
        {"the least number there is", {0, 0, std::numeric_limits<double>::denorm_min()}, {0, 0, 1}},
        {"huge", {0, -3e300, 4e300}, {0, -0.6, 0.8}},
        {"ordinary", {3, 0, 4}, {0.6, 0, 0.8}},
    };
    // For 3e-300 and 4e-300 the squares are below the least double, so the vector has to be scaled
    // before its length is taken.
    for (const Case& c : cases) {
        const QRTMathDirection direction(c.given);
        for (int i = 0; i < 3; ++i)
            EXPECT_DOUBLE_EQ(direction[i], c.kept[i]) << c.what;
    }
    EXPECT_EQ(QRTMathDirection(1, 0, 0), QRTMathDirection());
    // The double next below 1 is 1.1e-16 away, so this bound accepts only exactly 1.
    EXPECT_NEAR(QRTMathDirection(nearlyUnit, 0.8, 0).Length(), 1, 1e-16);

    // A float direction of a vector that only doubles can hold, and floats whose squares vanish or overflow.
    EXPECT_EQ(QRTMathDirectionf(QRTMathVector(0, 1e-60, 0)), QRTMathDirectionf(0, 1, 0));
    EXPECT_EQ(QRTMathDirectionf(0, 0, 1e-30f), QRTMathDirectionf(0, 0, 1));
    EXPECT_EQ(QRTMathDirectionf(0, 0, -1e30f), -QRTMathDirectionf(0, 0, 1));
    EXPECT_EQ(QRTMathDirection2D(0, -1e-200), QRTMathDirection2D::Stored(0, -1));
}

TEST(Directions, StoredOnesStayAsTheyAre)
{
    QRTMathDirection none = QRTMathDirection::Stored(0, 0, 0);
    EXPECT_EQ(none.Length(), 0);
    // Normalize leaves a null direction null, where the constructor would turn it into (1, 0, 0).
    none.Normalize();
    EXPECT_EQ(none, QRTMathVector());
    QRTMathDirectionf longer = QRTMathDirectionf::Stored(0, 2, 0);
    // Copying doesn't normalise, so the length 2 stays.
    const QRTMathDirectionf copy = longer;
    EXPECT_EQ(copy.y, 2);
    longer.Normalize();
    EXPECT_EQ(longer, QRTMathDirectionf(0, 1, 0));
}

TEST(Vectors, LengthsReachFromEndToEnd)
{
    EXPECT_DOUBLE_EQ(QRTMathVector(3e-200, 4e-200, 0).Length(), 5e-200);
    EXPECT_DOUBLE_EQ(QRTMathVector(3e200, 0, 4e200).Length(), 5e200);
    // The squares, near 1e-49, are less than the least float, about 1.4e-45.
    EXPECT_FLOAT_EQ(QRTMathVector2Df(3e-25f, 4e-25f).Length(), 5e-25f);
    EXPECT_EQ(QRTMathVector().Length(), 0);
}

TEST(Vectors, SignedAnglesInThePlane)
{
    struct Case
    {
        const char* what;
        QRTMathVector2D a, b;
        // From a to b, positive counter-clockwise. Opposite vectors give plus pi from either side,
        // and a null vector gives 0.
        double angle;
    } const cases[] = {
        {"a quarter", {1, 0}, {0, 2}, QRTPI / 2},
        {"back", {0, 2}, {1, 0}, -QRTPI / 2},
        {"second quadrant", {1, 0}, {-1, 1}, 3 * QRTPI / 4},
        {"third quadrant", {1, 0}, {-1, -1}, -3 * QRTPI / 4},
        {"fourth quadrant", {1, 0}, {1, -1}, -QRTPI / 4},
        {"opposite", {1, 0}, {-3, 0}, QRTPI},
        {"opposite the other way", {-3, -0.0}, {1, 0}, QRTPI},
        {"opposite, on the left", {0, 1}, {0, -1}, QRTPI},
        {"the same", {0.1, 0.7}, {0.1, 0.7}, 0},
        {"tiny angle", {1, 0}, {1, 1e-12}, 1e-12},
        {"null", {0, 0}, {-1, 0}, 0},
        {"null second", {-1, 0}, {0, 0}, 0},
        {"out of reach of squares", {1e-200, 0}, {-1e200, 1e200}, 3 * QRTPI / 4},
    };
    for (const Case& c : cases) {
        EXPECT_DOUBLE_EQ(c.a.AngleTo(c.b), c.angle) << c.what;

        // In space the axis gives the sign, and without one there is none.
        const QRTMathVector a(c.a.x, c.a.y, 0), b(c.b.x, c.b.y, 0), up(0, 0, 5);
        // Turning the axis over flips the sign, except for a half turn, which stays plus pi. The
        // axis is 5 long, so its length mustn't matter either.
        const double expectedDown = c.angle == QRTPI ? QRTPI : -c.angle;
        EXPECT_DOUBLE_EQ(a.AngleTo(b, up), c.angle) << c.what;
        EXPECT_DOUBLE_EQ(a.AngleTo(b, -up), expectedDown) << c.what;
        EXPECT_DOUBLE_EQ(a.AngleTo(b), std::abs(c.angle)) << c.what;
    }
}

TEST(Vectors, ParallelWithinTheTolerance)
{
    struct Case
    {
        const char* what;
        QRTMathVector a, b;
        // The limit is on the angle, near 1e-6, not on lengths: a vector of 1e-30 is still found
        // square, while a null one counts as parallel.
        int parallel;
    } const cases[] = {
        {"same way", {1, 2, 3}, {2, 4, 6}, 1},
        {"opposite", {1, 2, 3}, {-1e-9, -2e-9, -3e-9}, 1},
        {"null", {0, 0, 0}, {1, 0, 0}, 1},
        {"just within", {1, 0, 0}, {1, 0.9e-6, 0}, 1},
        {"just beyond", {1, 0, 0}, {1, 0, 1.1e-6}, 0},
        {"square", {1, 0, 0}, {0, 1e-30, 0}, 0},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(c.a.IsParallel(c.b), c.parallel) << c.what;
        // As a float, 1e-30 has a square of 0, so a test by plain squares would take that vector
        // for null.
        EXPECT_EQ(QRTMathVectorf(c.a).IsParallel(QRTMathVectorf(c.b)), c.parallel) << c.what << ", as floats";
    }
}

TEST(Vectors, FactorsOfFloatsAreFloats)
{
    const QRTMathVectorf v(3, 0, 0);
    // The factor becomes a float first, so the product has to match the float product to the bit.
    EXPECT_EQ((v * 0.1).x, 3 * 0.1f);
    EXPECT_EQ((0.1 * v).x, 3 * 0.1f);
    QRTMathPointf p(1, 2, 3);
    p += v;
    p[2] = 7;
    EXPECT_EQ(p, QRTMathPointf(4, 2, 7));
    EXPECT_EQ(QRTMathPointf::GetMaximum(p, {5, 0, 0}), QRTMathPointf(5, 2, 7));
}
