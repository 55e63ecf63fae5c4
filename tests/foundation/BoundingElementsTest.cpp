/*
 * Checks the arithmetic of bounding volumes: how spheres and boxes are united, moved by matrices,
 * clipped by planes, made from one another and laid around points. The tests flatten a volume with
 * Values into a vector of floats and compare that with the numbers expected. Flags such as empty,
 * infinite and invalid are asked separately, since a volume can carry finite numbers and a flag
 * together. The clipping test also changes the global state of QRTRecord and has to put it back.
 */
#include "command/QRTRecord.h"
#include "geometry/CreateBoundingSphere.h"
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT2DBoundingSphere.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRT3x3Matrix.h"
#include "geometry/QRT4x4Matrix.h"

#include <gmock/gmock.h>

#include <limits>
#include <vector>

using testing::ElementsAre;

namespace {

QRT3DBoundingSphere Sphere(float x, float y, float z, float radius, float radiusMM = 0)
{
    return {QRTMathPointf(x, y, z), radius, radiusMM};
}

/// Centre, radius and radius on the screen.
std::vector<float> Values(const QRT3DBoundingSphere& sphere)
{
    const QRTMathPointf& center = sphere.GetCenter();
    return {center.x, center.y, center.z, sphere.GetRadius(), sphere.GetRadiusMM()};
}

/// The four sides and the size on the screen.
std::vector<float> Values(const QRT2DBoundingBox& box)
{
    float xmin, xmax, ymin, ymax;
    box.GetParameter(&xmin, &xmax, &ymin, &ymax);
    return {xmin, xmax, ymin, ymax, box.GetSizeMM()};
}

void ExpectNear(const std::vector<float>& values, const std::vector<float>& expected, const char* what)
{
    EXPECT_THAT(values, testing::Pointwise(testing::FloatNear(1e-5f), expected)) << what;
}

} // namespace

TEST(BoundingSphere, UnionIsTheSmallestSphereAroundBoth)
{
    const QRT3DBoundingSphere damaged = Sphere(0, std::numeric_limits<float>::quiet_NaN(), 0, 1);
    // The union reaches from the far side of one sphere to the far side of the other. Radius 1 at
    // x = 0 and radius 3 at x = 4 span -1 to 7, hence centre 3 and radius 4. The radius on the
    // screen is the larger of the two.
    const struct Case
    {
        const char* what;
        QRT3DBoundingSphere a, b;
        std::vector<float> values;
    } cases[] = {
        {"apart", Sphere(0, 0, 0, 1, 2), Sphere(10, 0, 0, 1, 3), {5, 0, 0, 6, 3}},
        {"of different size", Sphere(0, 0, 0, 1), Sphere(4, 0, 0, 3), {3, 0, 0, 4, 0}},
        {"the first holds the second", Sphere(0, 0, 0, 5), Sphere(1, 0, 0, 1), {0, 0, 0, 5, 0}},
        {"the second holds the first", Sphere(1, 0, 0, 1), Sphere(0, 0, 0, 5), {0, 0, 0, 5, 0}},
        {"equal", Sphere(1, 2, 3, 4), Sphere(1, 2, 3, 4), {1, 2, 3, 4, 0}},
        {"one of damaged numbers with a sound one", damaged, Sphere(1, 2, 3, 4, 5), {1, 2, 3, 4, 5}},
        {"a sound one with one of damaged numbers", Sphere(1, 2, 3, 4, 5), damaged, {1, 2, 3, 4, 5}},
        {"an empty one with a finite one", QRT3DBoundingSphere(), Sphere(1, 2, 3, 4, 5), {1, 2, 3, 4, 5}},
        {"a finite one with an empty one", Sphere(1, 2, 3, 4, 5), QRT3DBoundingSphere(), {1, 2, 3, 4, 5}},
    };
    for (const Case& c : cases) {
        QRT3DBoundingSphere sphere = c.a;
        sphere += c.b;
        ExpectNear(Values(sphere), c.values, c.what);
        EXPECT_FALSE(sphere.IsEmpty()) << c.what;
        EXPECT_FALSE(sphere.IsInvalid()) << c.what;
    }
}

TEST(BoundingSphere, UnionReachesAsFarAsEither)
{
    QRT3DBoundingSphere infinite, invalid = Sphere(0, 0, 0, 1);
    infinite.SetInfinite();
    invalid.SetInvalid();

    QRT3DBoundingSphere sphere = Sphere(1, 2, 3, 4);
    // An infinite operand leaves the finite centre and radius as they were and shows through
    // IsContain, not through IsInfinite.
    sphere += infinite;
    EXPECT_TRUE(sphere.IsContain());
    EXPECT_FALSE(sphere.IsInfinite());
    EXPECT_THAT(Values(sphere), ElementsAre(1, 2, 3, 4, 0));
    EXPECT_FALSE(sphere.IsInvalid());
    sphere += invalid;
    EXPECT_TRUE(sphere.IsInvalid());
    sphere.SetEmpty();
    EXPECT_TRUE(sphere.IsEmpty());
    EXPECT_FALSE(sphere.IsInvalid());
}

TEST(BoundingSphere, MatricesMoveItAndScaleItsRadius)
{
    // The last vector is the shift, so scaling by 2 takes the centre (1, 2, 3) to (2 * 1 + 1, 4,
    // 6). The radius doubles to 8, but the radius on the screen stays 5.
    const auto scale = [](float s) {
        return QRT4x4Matrix(QRTMathVectorf(s, 0, 0), QRTMathVectorf(0, s, 0), QRTMathVectorf(0, 0, s),
                            QRTMathVectorf(1, 0, 0));
    };
    QRT3DBoundingSphere sphere = Sphere(1, 2, 3, 4, 5);
    sphere *= scale(2);
    EXPECT_THAT(Values(sphere), ElementsAre(3, 4, 6, 8, 5));
    sphere *= scale(1.0005f);
    EXPECT_EQ(sphere.GetRadius(), 8) << "no noticeable scaling";
    // With uneven scaling the largest factor counts, 8 * 3 = 24; a smaller one would leave out
    // points stretched along y.
    sphere *= QRT4x4Matrix({1, 0, 0}, {0, 3, 0}, {0, 0, 0.1f}, {0, 0, 0});
    EXPECT_EQ(sphere.GetRadius(), 24) << "round all that was in it";
    QRT3DBoundingSphere empty;
    empty *= scale(2);
    EXPECT_THAT(Values(empty), ElementsAre(0, 0, 0, 1, 0));
}

TEST(BoundingSphere, PlanesAlongOneFrameClipIt)
{
    const float diagonal = std::sqrt(2.0f) / 2;
    // A plane is a point and a normal towards the part kept; the normal need not have length 1.
    // The expected radius is half the diagonal of the box around that part. The cap reaches from x
    // = 0.5 to 1, half of which is 0.25, and its widest section has the squared radius 0.75, so
    // the radius is sqrt(0.0625 + 0.75 + 0.75) = 1.25. Planes at 45 degrees to each other leave
    // the sphere whole.
    const struct Case
    {
        const char* what;
        std::vector<float> points, normals, values;
    } cases[] = {
        {"no plane", {}, {}, {0, 0, 0, 1, 0}},
        {"a cap", {0.5f, 0, 0}, {1, 0, 0}, {0.75f, 0, 0, 1.25f, 0}},
        {"a slice", {-0.5f, 0, 0, 0.5f, 0, 0}, {1, 0, 0, -1, 0, 0}, {0, 0, 0, 1.5f, 0}},
        {"a quarter", {0, 0, 0, 0, 0, 0}, {0, 0, 2, 0, 3, 0}, {0, 0.5f, 0.5f, std::sqrt(1.5f), 0}},
        {"a slanted half", {0, 0, 0}, {1, 1, 0}, {diagonal / 2, diagonal / 2, 0, 1.5f, 0}},
        {"planes at 45 degrees", {0.5f, 0, 0, 0, 0, 0}, {1, 0, 0, 1, 1, 0}, {0, 0, 0, 1, 0}},
    };
    for (const Case& c : cases) {
        QRT3DBoundingSphere clipped;
        Sphere(0, 0, 0, 1).GetClippedBoundingSphere(clipped, c.points.data(), c.normals.data(), c.points.size() / 3);
        ExpectNear(Values(clipped), c.values, c.what);
        EXPECT_TRUE(clipped.HasFinitePart()) << c.what;
    }

    // With this state and level set, the cap from above is not cut and the full radius 1 comes
    // back. The state returns to 0 before the check, so that later tests clip as usual.
    QRTRecord::SetState(0, 1);
    QRTRecord::SetSoftwareRecordLevel("IADRecordLevel", 7);
    QRT3DBoundingSphere clipped;
    Sphere(0, 0, 0, 1).GetClippedBoundingSphere(clipped, cases[1].points.data(), cases[1].normals.data(), 1);
    QRTRecord::SetState(0, 0);
    EXPECT_EQ(clipped.GetRadius(), 1) << "while an old session is replayed";
}

TEST(BoundingBox, UnionTakesTheExtentsOfFiniteBoxes)
{
    QRT2DBoundingBox box;
    // The constructor sorts swapped sides, so 1, -1 becomes -1 to 1. The empty box must not add
    // its own default extents.
    box += QRT2DBoundingBox(1, -1, 4, 2);
    EXPECT_THAT(Values(box), ElementsAre(-1, 1, 2, 4, 0)) << "the first one counts alone";
    box += QRT2DBoundingBox(0, 3, 0, 1);
    EXPECT_THAT(Values(box), ElementsAre(-1, 3, 0, 4, 0));
    box += QRT2DBoundingBox(2, 2, 7);
    EXPECT_THAT(Values(box), ElementsAre(-1, 3, 0, 4, 7));
    EXPECT_EQ(box.GetCenter(), QRTMathPoint2Df(1, 2));
    box.SetEmpty();
    box += QRT2DBoundingBox(0, 3, 0, 1);
    EXPECT_THAT(Values(box), ElementsAre(0, 3, 0, 1, 0)) << "nothing stays of what was there before";
}

TEST(BoundingBox, MatricesTurnItIntoTheBoxAroundItsCorners)
{
    // The turn sends (x, y) to (-y, x). The corner (2, 1) goes to (-1, 2), so the box becomes -1
    // to 0 by 0 to 2.
    const QRT3x3Matrix quarterTurn(QRTMathVector2Df(0, 1), QRTMathVector2Df(-1, 0), QRTMathPoint2Df());
    QRT2DBoundingBox box(0, 2, 0, 1), empty;
    box *= quarterTurn;
    EXPECT_THAT(Values(box), ElementsAre(-1, 0, 0, 2, 0));
    empty *= QRT3x3Matrix(QRTMathVector2Df(5, 5));
    EXPECT_THAT(Values(empty), ElementsAre(-0.5f, 0.5f, -0.5f, 0.5f, 0));
}

TEST(BoundingBox, VolumesAreMadeFromEachOther)
{
    const QRT2DBoundingSphere circle(QRTMathPoint2Df(1, 1), 2, 3);
    EXPECT_THAT(Values(QRT2DBoundingBox(circle)), ElementsAre(-1, 3, -1, 3, 3));
    EXPECT_STREQ(circle.IsA(), "QRTBoundingElement");

    QRT2DBoundingBox box(0, 4, 0, 2);
    box.SetInvalid();
    // The radius is 4, the longer side of the box, and not half its diagonal of about 2.24. The
    // invalid flag comes along while the finite part stays.
    const QRT3DBoundingSphere sphere(box);
    EXPECT_THAT(Values(sphere), ElementsAre(2, 1, 0, 4, 0));
    EXPECT_TRUE(sphere.IsInvalid());
    EXPECT_TRUE(sphere.HasFinitePart());
}

TEST(PointSets, SpheresHoldEveryPoint)
{
    // The triangle starts from the sphere over (2, 0, 0) and (1, 3, 0): centre (1.5, 1.5, 0),
    // radius 1.58. The point (0, 0, 0) is sqrt(4.5) = 2.12 away, so the radius grows to the mean
    // of both, 1.85, and the centre moves 0.127 of the way to that point, to about 1.31 in x and
    // y.
    const float root10 = std::sqrt(10.0f), grown = (std::sqrt(4.5f) + root10 / 2) / 2;
    const float nan = std::numeric_limits<float>::quiet_NaN(), far = std::numeric_limits<float>::infinity();
    const float share = 1 - grown / std::sqrt(4.5f); // how far the centre moves to the third point
    const struct Case
    {
        const char* what;
        std::vector<float> points, sphere;
    } cases[] = {
        {"no point", {}, {0, 0, 0, 0}},
        {"one point", {1, 2, 3}, {1, 2, 3, 0}},
        {"two points", {0, 0, 0, 2, 0, 0}, {1, 0, 0, 1}},
        {"one point more or less", {0, 0, 0, 0.0001f, 0, 0}, {0.00005f, 0, 0, 0}},
        {"damaged points around two", {nan, 1, 5, 0, 0, 0, 1, nan, 9, 2, 0, 0, 1, -far, 1}, {1, 0, 0, 1}},
        {"damaged points alone", {1, 1, far, nan, 0, 0}, {0, 0, 0, 0}},
        {"a triangle", {0, 0, 0, 2, 0, 0, 1, 3, 0}, {1.5f * (1 - share), 1.5f * (1 - share), 0, grown}},
    };
    for (const Case& c : cases) {
        float sphere[4];
        // The count is of floats, not of points. A point with one coordinate that is not finite is
        // left out whole, and if none remains the result is all 0.
        CreateBoundingSphere(sphere, sphere + 3, c.points.data(), c.points.size());
        ExpectNear({sphere, sphere + 4}, c.sphere, c.what);
    }
}
