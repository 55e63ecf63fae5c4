// What transformations carry where, in which order, and what flat ones give; eigenvectors.
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTMathError.h"
#include "mathematics/QRTMathTransformation.h"

#include <gtest/gtest.h>

namespace {

// Carries points, directions, lines, planes and axes through transformations and compares the
// images with ones worked out by hand. A product applies its right factor first. Flat matrices
// have two outcomes: an inverse, or a change from a flat axis, becomes the identity, while
// carrying an axis through one throws. The last two tests look at the numbers themselves, namely
// exact squareness after many turns and eigenvalues in rising order.
constexpr double Quarter = QRTPI / 2;
const QRTMathPoint origin;

void ExpectNear(const QRTMathPoint& a, const QRTMathPoint& b, const char* what = "")
{
    EXPECT_LT(a.DistanceTo(b), 1e-12) << what << ": " << a.x << ", " << a.y << ", " << a.z;
}

QRTMath3x3Matrix Scale(double x, double y, double z)
{
    return {{x, 0, 0}, {0, y, 0}, {0, 0, z}};
}

} // namespace

TEST(Transformations, CarryAPoint)
{
    // Seen from the first axis, (1, 2, 4) is one step along its first direction. In the second
    // axis that is one step along y from (5, 0, 0), so the image is (5, 1, 0).
    const QRTMathAxis from({1, 2, 3}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}), to({5, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, 0, 1});
    const QRTMathTransformation turn(QRTMathLine(QRTMathPoint(1, 0, 0), QRTMathDirection(0, 0, 1)), Quarter);
    // Moving first takes z = 1 to 6 and doubling makes it 12; the other order would give 7.
    const QRTMathTransformation move(QRTMathVector(0, 0, 5));
    struct Case
    {
        const char* what;
        QRTMathTransformation transformation;
        QRTMathPoint point, image;
    } const cases[] = {
        {"nothing", {}, {1, 2, 3}, {1, 2, 3}},
        {"a counter-clockwise turn about a line", turn, {2, 0, 7}, {1, 1, 7}},
        {"reflection through z = 2", QRTMathTransformation(QRTMathPlane({0, 0, 2}, {0, 0, 1})), {0, 0, 10}, {0, 0, -6}},
        {"one axis onto another", {from, to}, {1, 2, 4}, {5, 1, 0}},
        {"one axis onto another, third direction", {from, to}, {1, 4, 3}, {5, 0, 2}},
        {"a flat axis onto another", {{origin, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}, to}, {1, 2, 4}, {1, 2, 4}},
        {"the second factor first", QRTMathTransformation(Scale(2, 2, 2), {}) * move, {0, 0, 1}, {0, 0, 12}},
        {"there and back", turn.GetInverse() * turn, {4, 5, 6}, {4, 5, 6}},
        {"a small scale and back",
         QRTMathTransformation(Scale(1e-3, 1e-3, 1e-3), {1, 1, 1}).GetInverse(),
         {1, 1, 1.001},
         {0, 0, 1}},
        {"no way back", QRTMathTransformation(Scale(1, 1, 0), {1, 1, 1}).GetInverse(), {4, 5, 6}, {4, 5, 6}},
    };
    // The small scale has a determinant of 1e-9, which mustn't pass for zero, or its inverse would
    // be lost.
    for (const Case& c : cases)
        ExpectNear(c.transformation * c.point, c.image, c.what);
    ExpectNear(turn * move * QRTMathPoint(3, 1, 4), turn * (move * QRTMathPoint(3, 1, 4)));
}

TEST(Transformations, GiveTheImagesOfTheAxes)
{
    const double rows[9] = {1, 2, 3, 4, 5, 6, 7, 8, 9};
    double coef[12];
    // The nine numbers are rows, while coef lists the images of the axes, which are columns, and
    // the shift last: 1, 4, 7 is the image of x.
    QRTMathTransformation(QRTMath3x3Matrix(rows), {10, 11, 12}).GetCoef(coef);
    const double expected[12] = {1, 4, 7, 2, 5, 8, 3, 6, 9, 10, 11, 12};
    for (int i = 0; i < 12; ++i)
        EXPECT_EQ(coef[i], expected[i]) << i;
    EXPECT_EQ(QRTMath3x3Matrix(rows).InfiniteNorm(), 24);
}

TEST(Transformations, KeepDirectionsUnitAndPlanesSquare)
{
    // Three vectors are taken as columns, unlike nine numbers: y goes to (2, 2, 0), which is
    // neither unit nor square to the image of x.
    const QRTMathTransformation skew(QRTMath3x3Matrix({2, 0, 0}, {2, 2, 0}, {0, 0, 2}), {0, 0, 1});
    EXPECT_DOUBLE_EQ((skew * QRTMathDirection(0, 1, 0)).Length(), 1);
    EXPECT_EQ(skew * QRTMathVector(0, 1, 0), QRTMathVector(2, 2, 0));

    const QRTMathPlane plane = skew * QRTMathPlane();
    EXPECT_EQ(plane.GetOrigin(), QRTMathPoint(0, 0, 1));
    // The second direction is made square to the first again: (2, 2, 0) loses its x part and
    // becomes (0, 1, 0).
    EXPECT_DOUBLE_EQ(plane.GetSecondDirection().y, 1);

    const QRTMathLine line = skew * QRTMathLine(origin, QRTMathPoint(0, 3, 0));
    ExpectNear(line.EvalPoint(1), {6, 6, 1});

    EXPECT_EQ((skew * QRTMathOIJK).GetFirstDirection(), QRTMathDirection());
    // The third direction of the axis comes out null, so there is no axis to give.
    EXPECT_THROW(QRTMathTransformation(Scale(1, 1, 0), {}) * QRTMathOIJK, QRTMathInputError);
    EXPECT_THROW(QRTMathTransformation(Scale(1, 1, 1), {0, 0, std::nan("")}) * QRTMathOIJK, QRTMathInputError);
}

TEST(Transformations, InThePlane)
{
    const QRTMathTransformation2D turn(QRTMathPoint2D(1, 1), Quarter);
    EXPECT_LT((turn * QRTMathPoint2D(3, 1)).DistanceTo({1, 3}), 1e-15);
    EXPECT_LT((turn.GetInverse() * QRTMathPoint2D(1, 3)).DistanceTo({3, 1}), 1e-15);

    const QRTMathAxis2D to({5, 5}, {0, 1}, {-1, 0});
    EXPECT_LT((QRTMathTransformation2D(QRTMathAxis2D(), to) * QRTMathPoint2D(2, 0)).DistanceTo({5, 7}), 1e-15);

    // A default matrix is all zeros, so each point lands on the shift (3, 4).
    const QRTMathTransformation2D flat{QRTMath2x2Matrix(), {3, 4}};
    EXPECT_EQ(flat * QRTMathPoint2D(8, 8), QRTMathPoint2D(3, 4));
    EXPECT_THROW(flat * QRTMathAxis2D(), QRTMathInputError);
}

TEST(Transformations, ProductsOfTurnsStayExactlySquare)
{
    QRTMathTransformation2D product;
    for (int i = 1; i < 1000; ++i) {
        // The rows of a turn are c, -s and s, c, so c * s - s * c cancels exactly if both products
        // round alike. A fused multiply-add leaves one product unrounded, and the sum is no longer
        // 0.
        product = QRTMathTransformation2D(QRTMathPoint2D(), 0.1 * i) * product;
        const QRTMath2x2Matrix& m = product.GetMatrix();
        ASSERT_EQ(m(0, 0) * m(1, 0) + m(0, 1) * m(1, 1), 0) << "the compiler fuses operations, turn " << i;
    }
}

TEST(Matrices, HaveSquareEigenvectors)
{
    // This vector is 3 long, so the matrix of rank 1 stretches it by 9 and everything square to it
    // by 0.
    const QRTMathVector v(1, -2, 2);
    struct Case
    {
        const char* what;
        QRTMath3x3Matrix matrix;
        double values[3];
    } const cases[] = {
        {"rank 1", {v * v.x, v * v.y, v * v.z}, {0, 0, 9}},
        {"unit", Scale(1, 1, 1), {1, 1, 1}},
        {"null", {}, {0, 0, 0}},
        {"distinct", Scale(3, -1, 2), {-1, 2, 3}},
    };
    for (const Case& c : cases) {
        double values[3];
        QRTMathDirection vectors[3];
        ASSERT_EQ(c.matrix.EigenVectors(values, vectors), 3) << c.what;
        for (int i = 0; i < 3; ++i) {
            EXPECT_NEAR(values[i], c.values[i], 1e-14) << c.what;
            EXPECT_NEAR(vectors[i].Length(), 1, 1e-15) << c.what;
            EXPECT_NEAR(vectors[i] * vectors[(i + 1) % 3], 0, 1e-15) << c.what;
            EXPECT_LT((c.matrix * vectors[i] - vectors[i] * values[i]).Length(), 1e-14) << c.what;
            // An eigenvector could point either way; here the component of greatest size has to be
            // positive. The allowance is for ties, as in (1, -2, 2).
            const auto [least, most] = std::minmax({vectors[i].x, vectors[i].y, vectors[i].z});
            EXPECT_GT(most, -least - 1e-12) << c.what;
        }
    }
    double values[3];
    QRTMathDirection vectors[3];
    EXPECT_EQ(Scale(1, std::nan(""), 1).EigenVectors(values, vectors), 0);
}
