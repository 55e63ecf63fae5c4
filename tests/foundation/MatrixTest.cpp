/*
 * Checks the 4x4 and 3x3 float matrices: products, rotations, inverses, scaling and their
 * agreement with the double-precision transformations. Points are affected by shifts and vectors
 * are not, while directions are normalised or not depending on the scaling the matrix holds. That
 * scaling is stored apart from the elements, and several tests depend on when it is renewed.
 * Helpers build scale matrices, copy out the 16 elements and compare within a tolerance.
 */
#include "geometry/QRT3x3Matrix.h"
#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathAxis.h"
#include "mathematics/QRTMathTransformation.h"

#include <gmock/gmock.h>

#include <numbers>
#include <vector>

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

template <class Matrix>
std::vector<float> Elements(const Matrix& matrix)
{
    return {matrix.GetMatrix(), matrix.GetMatrix() + 16};
}

QRT4x4Matrix Scale(float x, float y, float z)
{
    return {QRTMathVectorf(x, 0, 0), QRTMathVectorf(0, y, 0), QRTMathVectorf(0, 0, z), QRTMathVectorf()};
}

// Works for points and vectors in 2D and 3D, since it needs no more than a difference with a
// Length.
template <class Value>
void ExpectNear(const Value& value, const Value& expected, const char* what)
{
    EXPECT_LT((value - expected).Length(), 1e-5f) << what;
}

} // namespace

TEST(Matrix4x4, ScalingFollowsFromTheDeterminant)
{
    struct Case
    {
        const char* what;
        QRT4x4Matrix matrix;
        // Scaling is the cube root of the determinant without its sign: 8 gives 2 and the mirror's
        // -1 gives 1. Largest scaling looks at the longest axis, so (-4, 0.5, 0.5) has a scaling
        // of 1 but a largest of 4.
        float determinant, scaling, largest;
    } cases[] = {
        {"identity", QRT4x4Matrix(), 1, 1, 1},
        {"turned", QRT4x4Matrix(QRTMathVectorf(1, 2, 3), QRTMathPointf(4, 5, 6)), 1, 1, 1},
        {"twice as large", Scale(2, 2, 2), 8, 2, 2},
        {"mirror", Scale(1, -1, 1), -1, 1, 1},
        {"nearly rigid", Scale(1.0000005f, 1, 1), 1.0000005f, 1, 1},
        {"longer and thinner", Scale(-4, 0.5f, 0.5f), -1, 1, 4},
        {"flat", Scale(1, 0, 1), 0, 0, 1},
    };
    for (const Case& c : cases) {
        EXPECT_FLOAT_EQ(c.matrix.GetDeterminant(), c.determinant) << c.what;
        EXPECT_FLOAT_EQ(c.matrix.GetScaling(), c.scaling) << c.what;
        EXPECT_FLOAT_EQ(c.matrix.GetLargestScaling(), c.largest) << c.what;
    }
}

TEST(Matrix4x4, ProductAppliesTheFirstMatrixFirst)
{
    const QRT4x4Matrix move(QRTMathVectorf(1, 2, 3));
    const QRT4x4Matrix grow = Scale(2, 2, 2);
    const QRTMathPointf point(1, 1, 1);
    // Read from left to right: (1, 1, 1) is moved to (2, 3, 4) and then doubled to (4, 6, 8). The
    // other way round it is doubled first and then moved to (3, 4, 5).
    EXPECT_EQ(move * grow * point, QRTMathPointf(4, 6, 8));
    EXPECT_EQ(grow * move * point, QRTMathPointf(3, 4, 5));
    EXPECT_EQ(move * grow * QRTMathVectorf(1, 1, 1), QRTMathVectorf(2, 2, 2)) << "vectors do not move";

    QRT4x4Matrix inPlace = move * grow;
    // Both operands are the target here, so the product must not overwrite elements it has still
    // to read. The determinant becomes 8 * 8 = 64, whose cube root is 4.
    inPlace *= inPlace; // also by itself
    EXPECT_EQ(inPlace * point, move * grow * (move * grow * point));
    EXPECT_FLOAT_EQ(inPlace.GetDeterminant(), 64);
    EXPECT_FLOAT_EQ(inPlace.GetScaling(), 4);
}

TEST(Matrix4x4, DirectionsStayUnitUnlessTheMatrixIsRigid)
{
    const QRTMathDirectionf y(0, 1, 0);
    EXPECT_EQ(Scale(2, 4, 2) * y, y);

    QRTMathDirectionf direction = y;
    Scale(2, 4, 2).multiply(direction);
    EXPECT_EQ(direction, y);

    QRT4x4Matrix shear; // of determinant 1
    shear.SetElement(1, 0, 1);
    // With its scaling still 1 the matrix counts as rigid, and the result is not normalised: (0,
    // 1, 0) becomes (1, 1, 0), of length 1.41.
    shear.multiply(direction);
    EXPECT_EQ(QRTMathVectorf(direction), QRTMathVectorf(1, 1, 0));
}

TEST(Matrix4x4, RotationsTurnAboutTheirAxis)
{
    struct Case
    {
        const char* what;
        // The direction is the axis and the length the angle in radians. A positive angle about z
        // takes (1, 0, 0) to (0, -1, 0). A null vector has no axis and must leave points where
        // they are.
        QRTMathVectorf rotation;
        QRTMathPointf center, point, image;
    } cases[] = {
        {"no rotation", {}, {1, 2, 3}, {5, 6, 7}, {5, 6, 7}},
        {"about z", {0, 0, Pi / 2}, {}, {1, 0, 0}, {0, -1, 0}},
        {"about z downwards", {0, 0, -Pi / 2}, {}, {1, 0, 0}, {0, 1, 0}},
        {"about x", {Pi / 2, 0, 0}, {}, {0, 1, 0}, {0, 0, -1}},
        {"about a shifted axis", {0, 0, Pi}, {1, 1, 5}, {2, 1, 0}, {0, 1, 0}},
        {"about a slanted axis", {Pi / 2, Pi / 2, 0}, {3, 3, 0}, {7, 7, 0}, {7, 7, 0}},
    };
    for (const Case& c : cases) {
        const QRT4x4Matrix turn(c.rotation, c.center);
        ExpectNear(turn * c.point, c.image, c.what);
        ExpectNear(turn * c.center, c.center, c.what);
        EXPECT_EQ(turn.GetScaling(), 1) << c.what;

        const QRTMathVectorf shift(10, 20, 30);
        // The shift comes after the turn about the center, so it is simply added to the image.
        ExpectNear(QRT4x4Matrix(shift, c.rotation, c.center) * c.point, c.image + shift, c.what);
    }
}

TEST(Matrix4x4, InverseUndoesTheMatrixAndLeavesTheResultWhenThereIsNone)
{
    // The determinant is 2 * 3 * -0.001 = -0.006: small and negative, but not to be taken for 0.
    QRT4x4Matrix matrix = Scale(2, 3, -0.001f) * QRT4x4Matrix(QRTMathVectorf(1, 2, 0.5f), QRTMathPointf(3, 4, 5));
    QRT4x4Matrix inverse;
    matrix.GetInvertedMatrix(inverse);
    const QRTMathPointf point(7, -8, 9);
    EXPECT_LT((matrix * inverse * point).DistanceTo(point), 1e-3f);
    EXPECT_NEAR(inverse.GetDeterminant() * matrix.GetDeterminant(), 1, 1e-5);

    const std::vector<float> before = Elements(inverse);
    // A matrix squeezed flat has no inverse, and the result then keeps the 16 elements it had
    // before.
    Scale(1, 1, 0).GetInvertedMatrix(inverse);
    EXPECT_EQ(Elements(inverse), before);
}

TEST(Matrix4x4, ThirdColumnOfTheInverseTransposeIsAUnitPlane)
{
    struct Case
    {
        const char* what;
        QRT4x4Matrix matrix;
        // The expected plane: x, y, z is a normal of length 1 and w its distance term. A shift
        // does not enter this column, so w stays 0 for the moved matrix. Without an inverse the
        // answer is (0, 0, 0, 1).
        float x, y, z, w;
    };
    const Case cases[] = {
        {"identity", QRT4x4Matrix(), 0, 0, 1, 0},
        {"scaled and moved", Scale(2, 2, 2) * QRT4x4Matrix(QRTMathVectorf(0, 0, 5)), 0, 0, 1, 0},
        {"turned", QRT4x4Matrix(QRTMathVectorf(Pi / 2, 0, 0), QRTMathPointf()), 0, -1, 0, 0},
        {"flat", Scale(1, 1, 0), 0, 0, 0, 1},
    };
    for (const Case& c : cases) {
        float column[4];
        c.matrix.ComputeInverseTransposeThirdColumnNormalized(column);
        EXPECT_THAT(column, Pointwise(FloatNear(1e-6f), {c.x, c.y, c.z, c.w})) << c.what;
    }
    // The determinant is 2, so an inverse exists, but the column is (0, 0, 0, 0.5). With no normal
    // to divide by, the same (0, 0, 0, 1) comes out as for a flat matrix.
    QRT4x4Matrix projection; // whose last column counts too
    projection.SetElement(2, 3, -1);
    projection.SetElement(3, 3, 0);
    projection.SetElement(3, 2, 2);
    float column[4];
    projection.ComputeInverseTransposeThirdColumnNormalized(column);
    EXPECT_THAT(column, ElementsAre(0, 0, 0, 1)) << "its normal is null";
}

TEST(Matrix4x4, SetElementLeavesTheScalingAlone)
{
    QRT4x4Matrix matrix;
    matrix.SetElement(0, 1, 0.0f);
    // Indices outside 0..3 are ignored, so the matrix remains the identity.
    matrix.SetElement(4, 0, 5);
    matrix.SetElement(0, -1, 5);
    EXPECT_TRUE(matrix.IsIdentity());
    matrix.SetElement(0, 0, 1e-30f);
    EXPECT_FALSE(matrix.IsIdentity());
    // The stored scaling is still that of the identity, although the first element is now nearly
    // 0.
    EXPECT_EQ(matrix.GetScaling(), 1);
}

TEST(Matrix4x4, AgreesWithTheMathematicsLayer)
{
    const QRTMathTransformation turn(QRTMathLine(QRTMathPoint(1, 2, 3), QRTMathDirection(1, 1, 0)), 0.7);
    const QRTMathPoint point(4, -5, 6);
    // Going from double to float costs digits, so these results are compared with a tolerance.
    const QRT4x4Matrix matrix(turn);
    ExpectNear(matrix * QRTMathPointf(point), QRTMathPointf(turn * point), "a point");
    ExpectNear(QRTMathPointf(matrix.GetTransformation() * point), QRTMathPointf(turn * point), "and back");

    const QRTMathTransformation2D flatTurn(QRTMathPoint2D(1, 2), 0.7);
    const QRTMathPoint2D flatPoint(4, -5);
    const QRT3x3Matrix flatMatrix(flatTurn);
    ExpectNear(flatMatrix * QRTMathPoint2Df(flatPoint), QRTMathPoint2Df(flatTurn * flatPoint), "a 2D point");
    ExpectNear(QRTMathPoint2Df(flatMatrix.GetTransformation() * flatPoint), QRTMathPoint2Df(flatTurn * flatPoint),
               "and back");

    const QRTMathAxis axis(QRTMathPoint(1, 2, 3), QRTMathDirection(0, 1, 0), QRTMathDirection(0, 0, 1),
                           QRTMathDirection(1, 0, 0));
    // The axis system has its origin at (1, 2, 3) and its x along (0, 1, 0), so one step in x ends
    // at (1, 3, 3).
    EXPECT_EQ(QRT4x4Matrix(axis) * QRTMathPointf(1, 0, 0), QRTMathPointf(1, 3, 3));
}

TEST(Matrix3x3, ScalingIsTheRootOfTheDeterminant)
{
    const QRTMathVector2Df x(2, 0), y(0, 2);
    QRT3x3Matrix matrix(x, y, QRTMathPoint2Df(5, 6));
    EXPECT_EQ(matrix.GetDeterminant(), 4);
    EXPECT_EQ(matrix.GetScaling(), 2);
    // (1, 1) is doubled to (2, 2) and then shifted by (5, 6). The vector below is doubled only,
    // and the direction keeps its length of 1.
    EXPECT_EQ(matrix * QRTMathPoint2Df(1, 1), QRTMathPoint2Df(7, 8));
    EXPECT_EQ(matrix * QRTMathVector2Df(1, 1), QRTMathVector2Df(2, 2));
    EXPECT_EQ(matrix * QRTMathDirection2Df(0, 1), QRTMathDirection2Df(0, 1));
    EXPECT_EQ(QRT3x3Matrix(x, -y, QRTMathPoint2Df()).GetScaling(), 2);
    EXPECT_EQ(QRT3x3Matrix(QRTMathVector2Df(0, 1), QRTMathVector2Df(1, 0), QRTMathPoint2Df()).GetScaling(), 1);

    EXPECT_TRUE((matrix * matrix.GetInvertedMatrix()).IsIdentity());
    // Two equal axes give a determinant of 0. The identity is returned then, unlike the 4x4
    // matrix, which leaves the caller's result alone.
    EXPECT_TRUE(QRT3x3Matrix(x, x, QRTMathPoint2Df()).GetInvertedMatrix().IsIdentity()) << "flat";

    // Rows are four elements apart, so index 10 = 2 * 4 + 2 is the third diagonal element.
    // SetComponents does not reset it, and the determinant is 2 * 2 * 2 = 8.
    matrix.GetMatrix()[10] = 2; // the third row stays, and counts
    matrix.SetComponents(x, y, QRTMathPoint2Df());
    EXPECT_EQ(matrix.GetDeterminant(), 8);
    EXPECT_STREQ(matrix.IsA(), "QRTBaseUnknown");
}
