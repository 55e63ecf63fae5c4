// What planes leave of polygons, and the filters that cut, in streams and on renders.

#include "basics/QRTVizIntList.h"
#include "clipping/PolygonTree.h"
#include "clipping/QRTClipPolygon.h"
#include "clipping/QRTVisCircularScissorFilter.h"
#include "clipping/QRTVisPolygon3D.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "clipping/l_QRTVisClippingFilter.h"
#include "clipping/l_QRTVisScissorFilter.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTMathPlane.h"
#include "streams/QRTStreamer.h"
#include "system/QRTRef.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>

namespace {

// Three points for each triangle; ^ is the cross product, whose length is twice the area. Areas
// are added without a sign, so triangles that overlap or lie outside the polygon make the sum too
// large instead of cancelling out.
double GetArea(const QRTMathPoint* triangles, int count)
{
    double area = 0;
    for (int i = 0; i < count; ++i)
        area += ((triangles[3 * i + 1] - triangles[3 * i]) ^ (triangles[3 * i + 2] - triangles[3 * i])).Length() / 2;
    return area;
}

// Lifts the points to z = 3, away from the origin, so a height that gets lost can be noticed.
std::vector<QRTMathPoint> Flat(std::initializer_list<QRTMathPoint2D> points)
{
    std::vector<QRTMathPoint> inSpace;
    for (const QRTMathPoint2D& point : points)
        inSpace.emplace_back(point.x, point.y, 3);
    return inSpace;
}

} // namespace

TEST(Polygons, AreCutAndFilled)
{
    struct Case
    {
        const char* what;
        std::vector<QRTMathPoint> points;
        float plane[4]; // what it keeps isn't above 0
        int isCut;
        double area;
    } cases[] = {
        {"whole", Flat({{0, 0}, {4, 0}, {4, 4}, {0, 4}}), {1, 0, 0, -9}, 0, 16},
        {"half", Flat({{0, 0}, {4, 0}, {4, 4}, {0, 4}}), {1, 0, 0, -2}, 1, 8},
        {"a corner", Flat({{0, 0}, {4, 0}, {4, 4}, {0, 4}}), {1, 1, 0, -2}, 1, 2},
        {"through two corners", Flat({{0, 0}, {4, 0}, {4, 4}, {0, 4}}), {1, -1, 0, 0}, 0, 8},
        {"an L", Flat({{0, 0}, {4, 0}, {4, 1}, {1, 1}, {1, 4}, {0, 4}}), {1, 0, 0, -9}, 0, 7},
        {"a comb",
         Flat({{0, 0}, {9, 0}, {9, 5}, {7, 5}, {7, 1}, {5, 1}, {5, 5}, {3, 5}, {3, 1}, {0, 1}}),
         {0, 0, 1, -9},
         0,
         25},
        {"with points on its sides",
         Flat({{0, 0}, {2, 0}, {4, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 1}}),
         {0, 0, 1, -9},
         0,
         16},
    };
    for (const Case& c : cases) {
        QRTVisPolygon3D polygon(c.points.data(), static_cast<int>(c.points.size()));
        int isCut = -1;
        EXPECT_EQ(polygon.ClipByPlane(QRTMathPlane(), c.plane[0], c.plane[1], c.plane[2], c.plane[3], isCut), S_OK);
        // Only sides crossed between their ends count as cut. The plane x = y goes through two
        // corners of the square, so this stays 0 although half of the 16 is gone.
        EXPECT_EQ(isCut, c.isCut) << c.what;
        QRTMathPoint* triangles = nullptr;
        int count = 0;
        EXPECT_EQ(polygon.TriangulateByEars(triangles, count), S_OK) << c.what;
        // The comb, for example, has a base of 9 and two teeth of 2 * 4, together 25.
        EXPECT_NEAR(GetArea(triangles, count), c.area, 1e-9) << c.what;
        // The array belongs to the caller.
        delete[] triangles;
    }
}

TEST(Polygons, TrianglesFallIntoTwoParts)
{
    const float triangle[] = {0, 0, 0, 4, 0, 0, 0, 4, 0};
    QRTVizIntList work, triangles;
    // Planes x = 9, which misses the triangle, and x = 1. They aren't const because the call may
    // turn them round.
    double beside[] = {1, 0, 0, -9}, through[] = {1, 0, 0, -1};
    EXPECT_FALSE(QRTSplitAndFanPolygon(work, triangle, beside, triangles));
    EXPECT_EQ(triangles.Size(), 0);
    EXPECT_TRUE(QRTSplitAndTriangulatePolygon(work, triangle, through, triangles));
    // Each triangle has nine numbers. At x = 1 a triangle and a shape with four corners arise, and
    // the latter needs two.
    EXPECT_EQ(triangles.Size(), 27) << "two in front, one behind";
    EXPECT_EQ(through[0], -1) << "it looks the other way now";
}

TEST(Polygons, ChangeTheirPoints)
{
    // Rounded x and y only, which is enough since the points differ in nothing else.
    const auto write = [](const QRTVizIntList& polygon) {
        std::string text;
        for (int i = 0; i < polygon.Size(); i += 3)
            text += std::to_string(std::lround(polygon[i])) + ',' + std::to_string(std::lround(polygon[i + 1])) + ' ';
        return text;
    };
    QRTVizIntList polygon, copy, triangles;
    // A position beyond the end appends the point; one below 0, as further down, leaves the
    // polygon as it is.
    for (const QRTMathPointf& point : {QRTMathPointf(0, 0, 3), QRTMathPointf(4, 0, 3), QRTMathPointf(4, 4, 3)})
        QRTInsertClipPoint(polygon, 99, point);
    QRTInsertClipPoint(polygon, 1, {2, 0, 3}); // on a side
    QRTInsertClipPoint(polygon, 1, {2, 0, 3});
    QRTInsertClipPoint(polygon, -1, {9, 9, 9});
    EXPECT_EQ(write(polygon), "0,0 2,0 2,0 4,0 4,4 ");
    // Copied while the double point and the one on the side are still there, for the fan below.
    QRTCopyClipBuffer(copy, polygon);
    QRTRemoveDuplicateClipPoints(polygon);
    EXPECT_EQ(write(polygon), "0,0 2,0 4,0 4,4 ");
    // The number is that of the first of three points in a row: 0 means (0, 0), (2, 0) and (4, 0),
    // which lie on one line.
    EXPECT_FALSE(QRTIsEarOfPolygon(polygon, 0)) << "it is flat";
    EXPECT_TRUE(QRTIsEarOfPolygon(polygon, 1));
    QRTRemoveCollinearClipPoints(polygon);
    EXPECT_EQ(write(polygon), "0,0 4,0 4,4 ");
    QRTTriangulatePolygonAsFan(copy, triangles);
    // Of the three triangles from the first point, two are flat and left out; one with nine
    // numbers remains.
    EXPECT_EQ(triangles.Size(), 9) << "without slivers";
    // The last argument is the first point to be moved, so (0, 0) stays where it is.
    QRTTransformClipPoints(polygon, QRT4x4Matrix(QRTMathVectorf(1, 2, 0)), 1);
    EXPECT_EQ(write(polygon), "0,0 5,2 5,6 ");

    const double plane[] = {1, 0, 0, -1};
    QRTMathPointf point;
    EXPECT_TRUE(QRTIntersectSegmentWithPlane(plane, {0, 0, 0}, {4, 4, 8}, 1e-6, point));
    // x = 1 is a quarter of the way from 0 to 4, and so are y and z.
    EXPECT_EQ(point, QRTMathPointf(1, 1, 2));
    EXPECT_FALSE(QRTIntersectSegmentWithPlane(plane, {2, 0, 0}, {4, 4, 8}, 1e-6, point)) << "it ends before";
    EXPECT_FALSE(QRTIntersectSegmentWithPlane(plane, {1, 0, 0}, {1, 4, 8}, 1e-6, point)) << "it runs along";

    std::vector<QRTMathPoint> points = Flat({{0, 0}, {2, 0}, {4, 0}, {4, 0}, {4, 4}, {0, 4}});
    auto count = static_cast<int>(points.size());
    EXPECT_FALSE(QRTVisPolygon3D::IsCornerNonDegenerate(points.data(), count, 0));
    // Works in place and lowers count. The vector keeps its size, so only the first count points
    // are valid from here on.
    QRTVisPolygon3D::RemoveDuplicatePoints(points.data(), count);
    EXPECT_EQ(count, 5);
    QRTVisPolygon3D::RemoveCollinearPoints(points.data(), count);
    ASSERT_EQ(count, 4);
    EXPECT_TRUE(QRTVisPolygon3D::IsCornerNonDegenerate(points.data(), count, 0));
    int isEar = -1;
    QRTVisPolygon3D::IsEar(points.data(), count, 3, isEar);
    EXPECT_EQ(isEar, 1);
    QRTVisPolygon3D square(points.data(), count);
    square.InsertPoint({2, -2, 3}, 1);
    QRTMathPoint* fan = nullptr;
    count = 0;
    EXPECT_EQ(square.TriangulateAsFan(fan, count), S_OK);
    // The new point below the lower side adds a triangle of 4 * 2 / 2 = 4 to the square's 16. The
    // outline is still convex, so a fan covers it exactly.
    EXPECT_NEAR(GetArea(fan, count), 20, 1e-9);
    delete[] fan;
}

namespace {

/// Whether a way out of the polygon crosses an odd number of sides.
bool IsInside(const QRTInternal::Polygon& polygon, const QRTMathPoint& point)
{
    bool isInside = false;
    for (std::size_t k = 0; k < polygon.size(); ++k) {
        const QRTMathPoint &a = polygon[k], &b = polygon[(k + 1) % polygon.size()];
        // Looks along x and ignores z. With > on both ends, a corner at the same height counts for
        // just one of two sides that pass through it, and a level side never counts, so there is
        // no division by 0.
        if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y))
            isInside = !isInside;
    }
    return isInside;
}

// Node 0 is the root and a negative number means that no node follows, so this counts the nodes on
// the longest way down.
int GetDepth(const QRTSectionTree& tree, std::int32_t node = 0)
{
    return node < 0 ? 0 : 1 + std::max(GetDepth(tree, tree.nodes[node].above), GetDepth(tree, tree.nodes[node].below));
}

} // namespace

/// Also over those that cross themselves, or run to and fro.
TEST(Polygons, KeepTheSpaceOverThem)
{
    std::mt19937 random(7);
    // Whole numbers from so small a range often put corners on each other or on one line, the
    // cases that are hard to divide.
    std::uniform_int_distribution<int> size(3, 12), place(-4, 4);
    std::uniform_real_distribution<double> anywhere(-5, 5);
    int wrongCount = 0;
    for (int turn = 0; turn < 300; ++turn) {
        QRTInternal::Polygon polygon(size(random));
        for (QRTMathPoint& corner : polygon)
            corner = QRTMathPoint(place(random), place(random), 0);
        const QRTSectionTree tree = QRTInternal::MakePolygonTree(polygon);
        for (int i = 0; i < 50; ++i) {
            // The height is random too but mustn't matter: the polygon stands for all the space
            // above and below it.
            const QRTMathPoint point(anywhere(random), anywhere(random), anywhere(random));
            wrongCount +=
                tree.Ask(point) != (IsInside(polygon, point) ? QRTSectionTree::Kept : QRTSectionTree::Removed);
        }
    }
    EXPECT_EQ(wrongCount, 0);
}

/// Whoever asks passes only a few of thousands of sides.
TEST(Polygons, MayHaveManySides)
{
    const struct
    {
        const char* what;
        int count, step; // from corner to corner round the circle
        std::function<double(int)> getRadius;
        // Few nodes on the longest way, though there are 4000 sides; a tree built like a list
        // would fail this.
        int mostDepth;
    } cases[] = {
        {"a gear", 4000, 1, [](int i) { return i & 2 ? 100 : 90; }, 100},
        {"a saw blade", 4000, 1, [](int i) { return i & 1 ? 100 : 90; }, 100},
        {"a wavy disc", 4000, 1, [](int i) { return 90 + 10 * std::sin(i * 0.0314159); }, 100},
        {"a star that crosses itself", 101, 50, [](int) { return 100; }, 101},
    };
    std::mt19937 random(7);
    std::uniform_real_distribution<double> anywhere(-110, 110);
    for (const auto& [what, count, step, getRadius, mostDepth] : cases) {
        QRTInternal::Polygon polygon;
        for (int i = 0; i < count; ++i) {
            // With a step of 50 out of 101, which have no common divisor, the star visits each
            // corner once and crosses itself on the way.
            const double angle = 2 * QRTPI * i * step / count;
            polygon.emplace_back(getRadius(i) * std::cos(angle), getRadius(i) * std::sin(angle), 0);
        }
        const QRTSectionTree tree = QRTInternal::MakePolygonTree(polygon);
        EXPECT_LE(GetDepth(tree), mostDepth) << what;
        int wrongCount = 0;
        for (int i = 0; i < 300; ++i) {
            const QRTMathPoint point(anywhere(random), anywhere(random), 0);
            wrongCount +=
                tree.Ask(point) != (IsInside(polygon, point) ? QRTSectionTree::Kept : QRTSectionTree::Removed);
        }
        EXPECT_EQ(wrongCount, 0) << what;
    }
}

/// What comes from a file is checked against what the file still holds.
TEST(CuttingFilters, ComeBackFromStreams)
{
    const float square[] = {0, 0, 1, 0, 1, 1, 0, 1};
    const auto scissor =
        QRTMake<l_QRTVisScissorFilter>(4, square, QRT4x4Matrix(QRTMathVectorf(1, 2, 3)), QRTGraphicAttributeSet());
    // All else is zero, so only the second plane's values can show whether both were read.
    QRTVisClippingPlanes two{};
    two.count = 2;
    two.points[1][0] = 5;
    two.normals[1][2] = 1;
    two.values[1] = 7;
    const auto planes = QRTMake<l_QRTVisClippingFilter>(two);

    // Writes one filter and reads it into the other, leaving out the last cut bytes. The result
    // tells whether the reader noticed a lack; both sides must use the same version.
    const auto readAgain = [](l_QRTVisFilter& letter, l_QRTVisFilter& copy, int cut) {
        QRTStreamer writer;
        writer.SetCurrentVersion(1101820);
        EXPECT_EQ(letter.Stream(writer, 0), S_OK);
        QRTStreamer reader(writer.GetBuffer(), static_cast<int>(writer.GetLength()) - cut);
        reader.SetCurrentVersion(1101820);
        copy.UnStream(reader);
        return reader.IsCorrupted() == 0;
    };
    const auto scissorCopy = QRTMake<l_QRTVisScissorFilter>();
    EXPECT_TRUE(readAgain(*scissor, *scissorCopy, 0));
    EXPECT_EQ(scissorCopy->GetCount(), 4);
    EXPECT_EQ(scissorCopy->GetPoints()[4], 1);
    EXPECT_FALSE(readAgain(*scissor, *scissorCopy, 8));
    // The copy still held four points from the reading before, so a failed one must empty it
    // rather than leave old or half-read points.
    EXPECT_EQ(scissorCopy->GetCount(), 0);

    const auto planesCopy = QRTMake<l_QRTVisClippingFilter>();
    EXPECT_TRUE(readAgain(*planes, *planesCopy, 0));
    EXPECT_EQ(planesCopy->GetPlanes().count, 2);
    EXPECT_EQ(planesCopy->GetPlanes().values[1], 7);
    EXPECT_FALSE(readAgain(*planes, *planesCopy, 8));
    EXPECT_EQ(planesCopy->GetPlanes().count, 0);

    QRTStreamer old;
    old.SetCurrentVersion(1101810);
    EXPECT_EQ(planes->Stream(old, 1), E_FAIL);
}

TEST(CuttingFilters, GiveBackTheirOutlines)
{
    const float square[] = {0, 0, 1, 0, 1, 1, 0, 1}, center[] = {5, 6}, other[] = {7, 8};
    const QRTMathPointf origin(1, 2, 3);
    const QRTMathDirectionf u(0, 1, 0), v(0, 0, 1);
    const QRTGraphicAttributeSet look;
    const auto polygonal =
        QRTRef<QRTVisPolygonalScissorFilter>::Take(QRTVisPolygonalScissorFilter::Create(4, square, origin, u, v, look));
    polygonal->SetBoundariesVisible(1);
    // The axes are swapped in these two calls, so a plane taken over without its polygon would
    // show below.
    polygonal->SetPolygonAndPlane(0, square, {}, v, u, look); // no polygon at all: it stays
    polygonal->SetPolygonAndPlane(4, nullptr, {}, v, u, look);
    int count = 0;
    const float* points = nullptr;
    QRTMathPointf place;
    QRTMathDirectionf right, up;
    // The points still belong to the filter, so they aren't deleted here. The look isn't asked
    // for.
    polygonal->GetPolygonAndPlane(count, points, place, right, up, nullptr);
    ASSERT_EQ(count, 4);
    EXPECT_TRUE(std::equal(square, square + 8, points));
    EXPECT_TRUE(place == origin && right == u && up == v);

    // Made with another centre, radius and axes than it gets next, so anything that isn't replaced
    // is noticed.
    const auto round =
        QRTRef<QRTVisCircularScissorFilter>::Take(QRTVisCircularScissorFilter::Create(center, 2, {}, v, u, look));
    round->SetCircleAndPlane(other, 3, origin, u, v, look);
    float radius = 0;
    round->GetCircleAndPlane(points, radius, place, right, up, nullptr);
    EXPECT_TRUE(points[0] == 7 && points[1] == 8 && radius == 3);
    EXPECT_TRUE(place == origin && right == u && up == v);
}
