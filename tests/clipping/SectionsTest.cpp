// Profiles and corners divide space: the tree, the cells and the screen must tell the same about it, and the right thing.

#include "clipping/QRTSectionTree.h"
#include "clipping/QRTVisClippingPlanes.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "clipping/QRTVisClippingTrihedron.h"
#include "clipping/l_QRTVisClippingSectionsFilter.h"
#include "clipping/sections/QRTVisPolyhedronVertex.h"
#include "clipping/sections/QRTVisProfileSectionManager.h"
#include "clipping/sections/QRTVisTetrahedron.h"
#include "geometry/QRT4x4Matrix.h"
#include "geometry/QRTFourSpheres.h"
#include "mathematics/QRTMathPlane.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>
#include <random>

namespace {

using Geometry = QRTRef<QRTVisClippingGeom>;

// Points come as x, y, z in one row. The line through them is swept along the sweep, and with
// orientation 1 the side that sweep × direction points to is removed: from (0, 5) to (1, 5) with
// sweep z, that is y > 5. Orientation -1 turns this round.
Geometry Profile(std::vector<float> points, const QRTMathDirectionf& sweep = {0, 0, 1}, int orientation = 1)
{
    QRTVisClippingProfile* const profile = QRTVisClippingProfile::Create({}, sweep, orientation);
    profile->SetPolygon(static_cast<int>(points.size() / 3), points.data());
    return Geometry::Take(profile);
}

// Removes the octant that begins at the origin and extends along the three directions. With
// orientation -1 everything but the octant is removed.
Geometry Corner(const QRTMathPointf& origin, const QRTMathDirectionf& first, const QRTMathDirectionf& second,
                const QRTMathDirectionf& third, int orientation = 1)
{
    return Geometry::Take(QRTVisClippingTrihedron::Create(origin, first, second, third, orientation));
}

::list<QRTVisClippingGeom> List(const std::vector<Geometry>& geometries)
{
    ::list<QRTVisClippingGeom> list;
    for (const Geometry& geometry : geometries)
        list.Append(geometry.Get());
    return list;
}

/// Along x, in steps to and fro: the removed side of a profile that turns.
std::vector<float> GetSteps(int count)
{
    std::vector<float> points;
    for (int i = 0; i < count; ++i) {
        // Centred on x = 0, with even steps at -4 and odd ones at 7. Four steps run from x = -20
        // to 20. Each gives both its ends, so two points with the same x form the wall between
        // neighbours.
        const float x = 10.f * i - 5.f * count, y = i % 2 ? 7.f : -4.f;
        points.insert(points.end(), {x, y, 0, x + 10, y, 0});
    }
    return points;
}

struct Sections
{
    const char* what;
    std::vector<Geometry> geometries;
    // States the right answer by plain comparison, without any of the classes under test.
    std::function<bool(const QRTMathPoint&)> isRemoved;
};

std::vector<Sections> GetSections()
{
    const auto wave = [](int count, const QRTMathPoint& p) {
        // The first and last steps go on without end, hence the clamp. With four steps, x = 12
        // gives 32 / 10, so step 3, which is odd and removes y > 7. At x = -60 the result is -4,
        // which becomes step 0.
        const int step = std::clamp(static_cast<int>(std::floor((p.x + 5.0 * count) / 10)), 0, count - 1);
        return p.y > (step % 2 ? 7 : -4);
    };
    const auto isInCorner = [](const QRTMathPoint& p) { return p.x > 3 && p.y > -2 && p.z > 1; };
    // Besides plain shapes these hold input that must make no difference: points that come twice,
    // three points in one line, heights that vary along the sweep, and directions in left-handed
    // order. Several geometries remove what any of them removes.
    return {
        {"one plane", {Profile({0, 5, 0, 1, 5, 0})}, [](const QRTMathPoint& p) { return p.y > 5; }},
        {"the other side", {Profile({0, 5, 0, 1, 5, 0}, {0, 0, 1}, -1)}, [](const QRTMathPoint& p) { return p.y < 5; }},
        {"an angle",
         {Profile({0, 100, 0, 0, 0, 0, 100, 0, 0})},
         [](const QRTMathPoint& p) { return p.x > 0 && p.y > 0; }},
        {"an angle whose lines climb along the sweep",
         {Profile({0, 100, 80, 0, 0, 0, 100, 0, 50})},
         [](const QRTMathPoint& p) { return p.x > 0 && p.y > 0; }},
        {"an angle of which each point comes twice",
         {Profile({0, 100, 0, 0, 100, 0, 0, 0, 0, 0, 0, 0, 100, 0, 0, 100, 0, 0})},
         [](const QRTMathPoint& p) { return p.x > 0 && p.y > 0; }},
        {"a straight line of three points",
         {Profile({0, 5, 0, 9, 5, 0, 20, 5, 0})},
         [](const QRTMathPoint& p) { return p.y > 5; }},
        {"steps", {Profile(GetSteps(4))}, [&](const QRTMathPoint& p) { return wave(4, p); }},
        {"many steps", {Profile(GetSteps(31))}, [&](const QRTMathPoint& p) { return wave(31, p); }},
        {"a corner", {Corner({3, -2, 1}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1})}, isInCorner},
        {"all but a corner",
         {Corner({3, -2, 1}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, -1)},
         [&](const QRTMathPoint& p) { return !isInCorner(p); }},
        {"a left-handed corner", {Corner({3, -2, 1}, {0, 1, 0}, {1, 0, 0}, {0, 0, 1})}, isInCorner},
        {"a corner far from the origin",
         {Corner({1003, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1})},
         [](const QRTMathPoint& p) { return p.x > 1003 && p.y > 0 && p.z > 0; }},
        {"a corner and a slanted plane",
         {Corner({3, -2, 1}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), Profile({20, 0, 0, 0, 20, 0}, {0, 0, 1}, -1)},
         [&](const QRTMathPoint& p) { return isInCorner(p) || p.x + p.y > 20; }},
        {"two planes take out what lies between",
         {Profile({0, 5, 0, 1, 5, 0}), Profile({0, 9, 0, 1, 9, 0}, {0, 0, 1}, -1)},
         [](const QRTMathPoint& p) { return p.y > 5 && p.y < 9; }},
        {"one plane takes both sides",
         {Profile({0, 5, 0, 1, 5, 0}), Profile({0, 5, 0, 1, 5, 0}, {0, 0, 1}, -1)},
         [](const QRTMathPoint&) { return true; }},
    };
}

} // namespace

TEST(Sections, TreesAndCellsTellTheSame)
{
    // A fixed seed, so that a failure comes back with the same points.
    std::mt19937 random(7);
    std::uniform_real_distribution<double> place(-60, 60), size(0.1, 12);
    for (const Sections& c : GetSections()) {
        const auto letter = QRTMake<l_QRTVisClippingSectionsFilter>(List(c.geometries));
        const QRTSectionTree& tree = letter->GetTree();
        ASSERT_FALSE(tree.nodes.empty()) << c.what;
        int wrong = 0, wrongSpheres = 0;
        for (int i = 0; i < 2000; ++i) {
            // Every other point is moved by 1003 along x, to where the corner far from the origin
            // begins. The rest stay around the other geometries.
            const QRTMathPoint point(place(random) + (i % 2 ? 1003 : 0), place(random), place(random));
            wrong += (tree.Ask(point) == QRTSectionTree::Removed) != c.isRemoved(point);
            const double radius = size(random);
            const QRTSectionTree::Answer answer = tree.Ask(point, radius);
            const QRTMathVector way(place(random), place(random), place(random));
            // A random point just within the sphere, at 0.99 of the radius so that rounding can't
            // push it out. If the tree calls the sphere wholly kept or removed, this point must
            // get the same answer. Cut promises nothing about it.
            const QRTMathPoint inside = point + way * (0.99 * radius / way.Length());
            wrongSpheres += answer != QRTSectionTree::Cut && answer != tree.Ask(inside);
        }
        EXPECT_EQ(wrong, 0) << c.what;
        EXPECT_EQ(wrongSpheres, 0) << c.what;

        // The cells fill a box, each knows those beside it, and each lies on one side.
        ::list<QRTVisTetrahedron> cells;
        ASSERT_EQ(letter->GetTetraedronList(cells), S_OK);
        double volume = 0, half = 0;
        int strangers = 0, astray = 0;
        std::map<int, QRTSectionTree::Answer> zones;
        for (const QRTVisTetrahedron* cell : cells) {
            volume += cell->GetVolume();
            EXPECT_GT(cell->GetVolume(), 0) << c.what;
            QRTMathVector sum;
            // Face i lies opposite corner i and is made of the other three corners.
            for (int i = 0; i < 4; ++i) {
                const QRTVisTetrahedron* const beside = cell->GetAdjacentTetrahedronFromFace(i);
                QRTVisPolyhedronVertex* corners[3];
                cell->GetOthersVertices(i, corners);
                int back = -1;
                // A neighbour must have a face with the same three corners, and that face must
                // lead back to this cell. Where there is no neighbour, the first corner has to
                // belong to some section.
                if (beside)
                    strangers += beside->GetFaceNumFromVertices(corners[0], corners[1], corners[2], back) != S_OK ||
                                 beside->GetAdjacentTetrahedronFromFace(back) != cell;
                else
                    strangers += corners[0]->GetGeomAndSectionNumCount() == 0;
                const QRTMathPoint& corner = cell->GetVertices()[i]->GetVertex();
                sum += QRTMathVector(corner);
                // The cells fill a cube around the origin, so its half side is the largest x of
                // any corner. The sum of their volumes is compared with (2 * half)³ below: a gap
                // or an overlap would show.
                half = std::max(half, std::abs(corner.x));
            }
            int zone = 0;
            cell->GetZoneNum(zone);
            // The mean of the four corners lies inside the cell and so off the planes that bound
            // it.
            const QRTSectionTree::Answer side = tree.Ask(QRTMathPoint(sum.x / 4, sum.y / 4, sum.z / 4));
            // The first cell of a zone records the side, and each later cell of that zone must lie
            // on the same one.
            astray += zones.try_emplace(zone, side).first->second != side;
        }
        EXPECT_NEAR(volume / std::pow(2 * half, 3), 1, 1e-9) << c.what;
        EXPECT_EQ(strangers, 0) << c.what;
        EXPECT_EQ(astray, 0) << c.what;
    }
}

/// Where a curve hardly bends, the planes of its sections lie closer together than points can be told apart.
TEST(Sections, FollowCurvesOfManyPoints)
{
    const auto getHeight = [](double x) { return 100 * std::sin(x / 40); };
    // The points are 1 apart in x with 1001 of them, and a third of that with 3001.
    for (const int count : {1001, 3001}) {
        std::vector<float> points;
        for (int i = 0; i < count; ++i) {
            const double x = 1000.0 * i / (count - 1) - 500;
            points.insert(points.end(), {static_cast<float>(x), static_cast<float>(getHeight(x)), 0});
        }
        // The floor removes what lies below z = -600. The points asked for have z = x, which is at
        // least -499, so the expected answers are the same with and without it.
        const Geometry curve = Profile(points), floor = Profile({0, 0, -600, 1, 0, -600}, {0, 1, 0});
        for (const std::vector<Geometry>& geometries : {std::vector{curve}, {curve, floor}}) {
            QRTVisProfileSectionManager manager;
            manager.SetClippingGeomList(List(geometries));
            QRTSectionTree tree;
            ASSERT_EQ(manager.GetTree(tree), S_OK);
            int wrong = 0;
            // The points lie 1 above and below the curve. At its steepest, 2.5, they are still
            // about 0.37 away from it, while the straight pieces stray from the sine by less than
            // 0.01. So the side is beyond doubt.
            for (int x = -499; x < 500; x += 7)
                for (const double aside : {-1.0, 1.0})
                    wrong +=
                        (tree.Ask(QRTMathPoint(x, getHeight(x) + aside, x)) == QRTSectionTree::Removed) != (aside > 0);
            EXPECT_EQ(wrong, 0) << count << " points, with " << geometries.size() - 1 << " others";
        }
    }
}

/// Its ledges lie in one plane but for the rounding of their points.
TEST(Sections, FollowStepsAtAnySlant)
{
    // Goes from 5 to 355 degrees, so that the steps are never parallel to an axis.
    for (int degrees = 5; degrees < 360; degrees += 10) {
        const double cosine = std::cos(degrees * 0.0174532925), sine = std::sin(degrees * 0.0174532925);
        const auto turn = [&](double x, double y) {
            return QRTMathPoint(x * cosine - y * sine, x * sine + y * cosine, 0);
        };
        std::vector<float> points = GetSteps(9);
        for (std::size_t i = 0; i < points.size(); i += 3) {
            // Rounding to floats here is what moves the points of ledges at one height slightly
            // out of their common plane.
            const QRTMathPointf turned(turn(points[i], points[i + 1]));
            points[i] = turned.x;
            points[i + 1] = turned.y;
        }
        const Geometry steps = Profile(points), floor = Profile({0, 0, -5, 1, 0, -5}, {0, 1, 0});
        int wrong = 0;
        for (const std::vector<Geometry>& geometries : {std::vector{steps}, {steps, floor}}) {
            QRTVisProfileSectionManager manager;
            manager.SetClippingGeomList(List(geometries));
            QRTSectionTree tree;
            ::list<QRTVisTetrahedron> cells;
            QRTRawCollint isFull;
            ASSERT_EQ(manager.GetTree(tree), S_OK);
            ASSERT_EQ(manager.GetTetrahedronList(cells), S_OK);
            // The cells and zones are worked out before the loop, as ComputeVertexInsideZoneNum
            // fails without them.
            ASSERT_EQ(manager.GetFullZones(isFull), S_OK);
            for (int step = 0; step < 9; ++step)
                for (const double aside : {-1.0, 1.0}) {
                    // The middle of a step, one unit above or below its ledge. Step 0 runs from
                    // -45 to -35, so its middle is at -40.
                    const QRTMathPoint point = turn(10 * step - 40, (step % 2 ? 7 : -4) + aside);
                    int zone = 0;
                    wrong += (tree.Ask(point) == QRTSectionTree::Removed) != (aside > 0);
                    // A zone that isn't full is a removed one. The lookup is skipped if the point
                    // has no zone, so isFull isn't read with a wrong index.
                    wrong +=
                        manager.ComputeVertexInsideZoneNum(point, zone) != S_OK || (isFull[zone] == 0) != (aside > 0);
                }
        }
        EXPECT_EQ(wrong, 0) << degrees;
    }
}

/// Where floats hardly tell small steps apart, and another geometry takes away more.
TEST(Sections, FollowSmallStepsFarFromTheOrigin)
{
    std::mt19937 random(7);
    const auto pick = [&](double from, double to) { return std::uniform_real_distribution<double>(from, to)(random); };
    // Returns a copy, since auto drops the reference. The letter that owns the tree is a temporary
    // and ends with this statement.
    const auto getTree = [](const std::vector<Geometry>& geometries) {
        return QRTMake<l_QRTVisClippingSectionsFilter>(List(geometries))->GetTree();
    };
    const auto isRemoved = [](const QRTSectionTree& tree, const QRTMathPoint& point) {
        return tree.Ask(point) == QRTSectionTree::Removed;
    };
    // At 1e5 neighbouring floats are about 0.008 apart, while the smallest offset in the steps is
    // a tenth of 0.2, so 0.02. Rounding thus clearly changes the directions of the short walls.
    for (const double distance : {1e3, 1e4, 1e5}) {
        int wrong[3] = {};
        for (int scene = 0; scene < 100; ++scene) {
            const double angle = pick(0, 6.28), way = pick(0, 6.28), size = pick(0.2, 5);
            const QRTMathPoint start(distance * std::cos(way), distance * std::sin(way), 0);
            const QRTMathVector along(std::cos(angle), std::sin(angle), 0), up(-along.y, along.x, 0);
            std::vector<float> points;
            for (int i = 0; i < 16; ++i) {
                // In units of size the corners run (0, 0), (1.1, 0), (1, 1), (2.1, 1), (2, 0) and
                // so on. Each ledge is 1.1 long, and each wall goes back by 0.1, so all walls
                // lean.
                const QRTMathPointf corner(start + along * (size * ((i + 1) / 2 + 0.1 * (i % 2))) +
                                           up * (i / 2 % 2 * size));
                points.insert(points.end(), {corner.x, corner.y, 0});
            }
            const QRTMathPointf middle(start);
            const Geometry steps = Profile(points);
            // The slanted plane runs from the start to one unit beside corner 7, whose x and y are
            // floats 21 and 22. It thus crosses the steps at a narrow angle.
            const Geometry others[] = {Profile({0, 0, 1, 1, 0, 1}, {0, 1, 0}),
                                       Profile({middle.x, middle.y, 0, points[21], points[22] + 1, 0}),
                                       Corner(middle, {1, 0, 0}, {0, 1, 0}, {0, 0, 1})};
            // The expected answer comes from trees of the single geometries, made from the same
            // rounded floats, and not from exact steps that the floats no longer describe.
            const QRTSectionTree ofSteps = getTree({steps});
            for (int i = 0; i < 3; ++i) {
                const QRTSectionTree ofOther = getTree({others[i]}), ofBoth = getTree({steps, others[i]});
                for (int k = 0; k < 100; ++k) {
                    const QRTMathPoint point = start + along * pick(-size, 9 * size) + up * pick(-size, 2 * size) +
                                               QRTMathVector(0, 0, pick(-5, 5));
                    // Two geometries together must remove exactly what either removes alone.
                    wrong[i] += isRemoved(ofBoth, point) != (isRemoved(ofSteps, point) || isRemoved(ofOther, point));
                }
            }
        }
        EXPECT_EQ(wrong[0], 0) << "with a floor, " << distance;
        EXPECT_EQ(wrong[1], 0) << "with a slanted plane, " << distance;
        EXPECT_EQ(wrong[2], 0) << "with a corner, " << distance;
    }
}

TEST(Sections, TellInWhichZoneAPointLies)
{
    std::mt19937 random(7);
    std::uniform_real_distribution<double> place(-60, 60);
    for (const Sections& c : GetSections()) {
        QRTVisProfileSectionManager manager;
        manager.SetClippingGeomList(List(c.geometries));
        int zone = 9;
        // Setting the geometries doesn't yet divide space. It is the call of GetFullZones below
        // that makes the question answerable.
        EXPECT_EQ(manager.ComputeVertexInsideZoneNum({}, zone), E_FAIL) << "nothing is worked out for it";
        ::list<QRTVisTetrahedron> cells;
        QRTRawCollint isFull;
        ASSERT_EQ(manager.GetFullZones(isFull), S_OK);
        int wrong = 0;
        for (int i = 0; i < 100; ++i) {
            const QRTMathPoint point(place(random), place(random), place(random));
            wrong +=
                manager.ComputeVertexInsideZoneNum(point, zone) != S_OK || (isFull[zone] == 0) != c.isRemoved(point);
        }
        ASSERT_EQ(manager.GetTetrahedronList(cells), S_OK);
        // Both ways to a zone must agree: the flag looked up by the cell's zone number and the one
        // the manager gives for the cell itself.
        for (const QRTVisTetrahedron* cell : cells) {
            int full = -1;
            cell->GetZoneNum(zone);
            wrong += manager.IsFullTetrahedron(cell, full) != S_OK || full != isFull[zone];
        }
        EXPECT_EQ(wrong, 0) << c.what;
        // The cells fill a box of finite size, and a point beyond it lies in no zone.
        EXPECT_EQ(manager.ComputeVertexInsideZoneNum({1e9, 0, 0}, zone), E_FAIL) << "outside of all";
    }
}

TEST(Sections, CellsKnowTheirFaces)
{
    std::vector<QRTRef<QRTVisPolyhedronVertex>> points;
    // Points 0 to 3 span a cell of volume 6 * 1 * 1 / 6 = 1. Point 4 lies 0.0001 from point 3 and
    // serves as the bad neighbour and as the stranger.
    for (const QRTMathPoint& point : {QRTMathPoint(), QRTMathPoint(6, 0, 0), QRTMathPoint(0, 1, 0),
                                      QRTMathPoint(0, 0, 1), QRTMathPoint(0, 0, 1.0001)})
        points.push_back(QRTMake<QRTVisPolyhedronVertex>(point));
    const auto make = [&](int a, int b, int c, int d) {
        return QRTRef<QRTVisTetrahedron>::Take(
            QRTVisTetrahedron::Create(points[a].Get(), points[b].Get(), points[c].Get(), points[d].Get()));
    };
    EXPECT_FALSE(make(0, 1, 2, 0)) << "one stands twice";
    // This cell is made, unlike the one above which is null, but it isn't valid. Points 0, 3 and 4
    // also lie on one line, so it has no volume.
    EXPECT_FALSE(make(0, 2, 3, 4)->IsValid()) << "two hardly lie apart";
    const auto cell = make(0, 1, 2, 3);
    EXPECT_TRUE(cell->IsValid());
    EXPECT_DOUBLE_EQ(cell->GetVolume(), 1);
    QRTVisPolyhedronVertex* others[3];
    int face = 9;
    ASSERT_EQ(cell->GetOthersVertices(points[2].Get(), others), S_OK);
    EXPECT_EQ(cell->GetFaceNumFromVertices(others, face), S_OK);
    // A face has the number of the corner it leaves out, here the third one.
    EXPECT_EQ(face, 2);
    EXPECT_EQ(cell->GetOthersVertices(points[4].Get(), others), E_FAIL);
    others[0] = points[4].Get();
    EXPECT_EQ(cell->GetFaceNumFromVertices(others, face), E_FAIL);
    // A failed search overwrites the earlier 2 with -1, so no old face number is left behind.
    EXPECT_EQ(face, -1);
}

TEST(Sections, TreesMoveAndCutPolygons)
{
    QRTVisClippingPlanes planes{};
    planes.count = 2;
    // The length 3 is on purpose: normals needn't have length 1, and distances must still come out
    // right.
    planes.normals[0][0] = 3; // x above 1 is kept
    planes.points[0][0] = 1;
    planes.normals[1][1] = -1; // y below 4
    planes.points[1][1] = 4;
    const QRTSectionTree tree = QRTSectionTree::Of(planes);
    EXPECT_EQ(tree.Ask({1, 4, 9}), QRTSectionTree::Kept) << "on both planes";
    EXPECT_EQ(tree.Ask({0.9, 0, 0}), QRTSectionTree::Removed);
    // The centre is 2 away from the plane x = 1 and 4 from y = 4. A radius of 1.9 stays clear and
    // 2.1 reaches the nearer plane. If the normal of length 3 weren't evened out, the distance
    // would be taken for 6.
    EXPECT_EQ(tree.Ask({3, 0, 0}, 1.9), QRTSectionTree::Kept);
    EXPECT_EQ(tree.Ask({3, 0, 0}, 2.1), QRTSectionTree::Cut);

    // Twice as large, and turned
    QRTSectionTree moved;
    // The matrix leads from the new space to that of the tree: (x, y, z) becomes (5 - 2y, 2x, 2z).
    // So (0, 1.9, 0) lands at x = 1.2, which is kept, and (0, 2.1, 0) at 0.8, which isn't. The
    // origin lands at (5, 0, 0), 4 from both planes, which is 2 in the new space.
    tree.MoveTo(QRT4x4Matrix({0, 2, 0}, {-2, 0, 0}, {0, 0, 2}, {5, 0, 0}), moved);
    EXPECT_EQ(moved.Ask({0, 1.9, 0}), QRTSectionTree::Kept) << "lies at (1.2, 0, 0)";
    EXPECT_EQ(moved.Ask({0, 2.1, 0}), QRTSectionTree::Removed);
    EXPECT_EQ(moved.Ask({0, 0, 0}, 1.9), QRTSectionTree::Kept) << "2 away from either plane";
    EXPECT_EQ(moved.Ask({0, 0, 0}, 2.1), QRTSectionTree::Cut);

    QRTFourSpheres four;
    // One sphere per column, all of radius 1: at (3, 0) it is 2 inside the kept part, at (-9, 0)
    // beyond the first plane, at (1, 0) right on it, and at (3, 9) beyond y = 4.
    four.x = QRTFourSpheres::Row{3, -9, 1, 3};
    four.y = QRTFourSpheres::Row{0, 0, 0, 9};
    four.radius = QRTFourSpheres::Row{1, 1, 1, 1};
    QRTSectionTree::Answer answers[4];
    tree.Ask(four, answers);
    EXPECT_EQ(answers[0], QRTSectionTree::Kept);
    EXPECT_EQ(answers[1], QRTSectionTree::Removed);
    EXPECT_EQ(answers[2], QRTSectionTree::Cut);
    EXPECT_EQ(answers[3], QRTSectionTree::Removed);

    std::vector<std::vector<QRTMathPoint>> pieces;
    const QRTMathPoint square[] = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}}, line[] = {{0, 0, 0}, {4, 0, 0}};
    // The plane x = 1 halves the square and leaves x from 1 to 2, again with four corners. The
    // plane y = 4 doesn't touch it.
    tree.Keep(square, pieces);
    ASSERT_EQ(pieces.size(), 1u);
    EXPECT_EQ(pieces[0].size(), 4u);
    EXPECT_TRUE(std::ranges::all_of(pieces[0], [](const QRTMathPoint& p) { return p.x >= 1; }));
    // Keep appends to the pieces, so the square stays first. Two points are taken as a line, cut
    // from 0 to 4 down to 1 to 4.
    tree.Keep(line, pieces);
    ASSERT_EQ(pieces.size(), 2u);
    EXPECT_EQ(pieces[1], (std::vector<QRTMathPoint>{{1, 0, 0}, {4, 0, 0}}));
}

TEST(Sections, FollowTheirGeometries)
{
    const auto filter = QRTRef<QRTVisClippingSectionsFilter>::Take(QRTVisClippingSectionsFilter::Create());
    const auto profile = QRTRef<QRTVisClippingProfile>::Take(QRTVisClippingProfile::Create({}, {0, 0, 1}, 1));
    ::list<QRTVisTetrahedron> cells;
    EXPECT_EQ(filter->AddClippingGeom(nullptr), E_FAIL);
    EXPECT_EQ(filter->AddClippingGeom(profile.Get()), S_OK);
    EXPECT_EQ(filter->AddClippingGeom(profile.Get()), E_FAIL);
    int count = 9;
    EXPECT_EQ(profile->GetSectionCount(count), S_OK);
    // A profile without points tells -1, not 0.
    EXPECT_EQ(count, -1) << "without points";
    EXPECT_EQ(filter->GetTetraedronList(cells), E_FAIL);

    const float points[] = {0, 1, 0, 5, 1, 0};
    // Set after the profile was added: the filter must notice the change and work out its cells
    // anew.
    profile->SetPolygon(2, points);
    EXPECT_EQ(filter->GetTetraedronList(cells), S_OK);
    EXPECT_GT(cells.Size(), 0);
    profile->SetClippingOrientation(0);
    EXPECT_EQ(filter->GetTetraedronList(cells), E_FAIL) << "it cuts nothing now";
    profile->SetClippingOrientation(-1);
    EXPECT_EQ(filter->GetTetraedronList(cells), S_OK);

    QRTMathPlane plane;
    QRTMathVector towardsRemoved;
    // Two points make one section, number 0, so number 1 fails. With orientation -1 what lies
    // below y = 1 is removed, hence the negative y.
    EXPECT_EQ(profile->GetSectionPlane(0, plane, towardsRemoved), S_OK);
    EXPECT_LT(towardsRemoved.y, 0);
    EXPECT_EQ(profile->GetSectionPlane(1, plane, towardsRemoved), E_FAIL);

    EXPECT_EQ(filter->RemoveClippingGeom(profile.Get()), S_OK);
    EXPECT_EQ(filter->RemoveClippingGeom(profile.Get()), E_FAIL);
    EXPECT_EQ(filter->GetTetraedronList(cells), E_FAIL);
    // AddRef returns the new count: one for the handle and one just added. A filter that still
    // held the profile would make it 3. The Release after it restores the count.
    EXPECT_EQ(profile->AddRef(), 2u) << "the filter let it go";
    profile->Release();
}

TEST(Sections, GiveSurfacesAndPiecesOfTheScreen)
{
    const std::vector<Geometry> geometries{Corner({3, -2, 1}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1})};
    const auto letter = QRTMake<l_QRTVisClippingSectionsFilter>(List(geometries));
    // The calls allocate these arrays and the caller owns them, so each is given back with
    // delete[] below.
    float *vertices, *normals, *triangles, *planes;
    int floats, *indices, *counts, zones, triangleCount, *sectionCounts, sectionTotal, *fronts;
    ASSERT_EQ(letter->GetClippingVolumeDomains(vertices, normals, floats, indices, counts, zones), S_OK);
    EXPECT_EQ(zones, 1);
    int onCorner = 0;
    for (int i = 0; i < 3 * counts[0]; ++i) {
        ASSERT_LT(indices[i], floats);
        // An index is a position among the floats, not the number of a point, so it is added as it
        // stands. There are three for each triangle.
        const float* const p = vertices + indices[i];
        // Comparing floats exactly works here, as 3, -2 and 1 are held without rounding.
        onCorner += p[0] == 3 && p[1] == -2 && p[2] == 1;
    }
    // The corner point belongs to all three walls, so at least one triangle of each must have it.
    EXPECT_GE(onCorner, 3);
    delete[] vertices;
    delete[] normals;
    delete[] indices;
    delete[] counts;

    // From above the floor of the corner fills the screen, or its wall beside it.
    QRT3DViewpoint view;
    QRT3DViewport viewport;
    view.SetProjectionType(QRTParallelProjection);
    view.SetOrigin({3, -2, 50});
    view.SetSightDirection({0, 0, -1});
    view.SetUpDirection({0, 1, 0});
    ASSERT_EQ(letter->ComputeScreenBasedPartitioning(&view, &viewport, {}, 200, 100, 4, 1, triangles, triangleCount,
                                                     sectionCounts, sectionTotal, fronts, planes),
              S_OK);
    double area = 0, floor = 0;
    int sections = 0;
    for (int i = 0; i < triangleCount; ++i) {
        const float* const t = triangles + 6 * i;
        // A triangle is six floats, x and y of three corners on the screen. Half the cross product
        // of two sides is its area.
        const double own = std::abs((t[2] - t[0]) * (t[5] - t[1]) - (t[4] - t[0]) * (t[3] - t[1])) / 2;
        area += own;
        if (sectionCounts[i] > 0) {
            floor += own;
            EXPECT_EQ(fronts[i], 1) << "kept space begins at the floor";
            // Planes take four floats each and stand in the order of the triangles. The running
            // sum of sections up to here leads to the first plane of this triangle, and the third
            // float is the z of its normal.
            EXPECT_GT(planes[4 * sections + 2], 0) << "it looks at the eye";
        }
        sections += sectionCounts[i];
    }
    EXPECT_EQ(sections, sectionTotal);
    // The triangles must cover the screen of 200 by 100 without gaps or overlaps.
    EXPECT_NEAR(area, 200 * 100, 1);
    // The eye looks straight down at (3, -2), which is the middle of the screen. The floor fills
    // the quarter with larger x and y, 100 by 50. The other sights meet no section.
    EXPECT_NEAR(floor, 100 * 50, 1) << "the eye stands above the corner's edge";
    delete[] triangles;
    delete[] sectionCounts;
    delete[] fronts;
    delete[] planes;
}

/// Sights on both sides of a plane that is seen edge on differ, and none meets what lies beyond its ends.
TEST(Sections, DivideTheScreenAlongWhatIsSeenEdgeOn)
{
    struct Case
    {
        const char* what;
        // The eye at y = 1000 sees from 500 to 1500 ahead, so from y = 500 down to -500. A plane
        // at 0 is met. Those at 1400, 700 and -600 lie outside that range and give no section.
        float plane; // along y
        QRTMathPointf eye;
        QRTMathDirectionf up;
        int sectionsAbove, sectionsBelow;
        // Whether both halves of the screen have the same begin flag. Edge on, no sight crosses
        // the plane, but one half looks through kept space and the other through removed space, so
        // they differ.
        bool areAlike;
    } cases[] = {
        {"edge on", 0, {0, 0, 1000}, {0, 1, 0}, 0, 0, false},
        {"in sight", 0, {0, 1000, 0}, {0, 0, 1}, 1, 1, true},
        {"behind the eye", 1400, {0, 1000, 0}, {0, 0, 1}, 0, 0, true},
        {"before what one sees", 700, {0, 1000, 0}, {0, 0, 1}, 0, 0, true},
        {"behind it", -600, {0, 1000, 0}, {0, 0, 1}, 0, 0, true},
    };
    for (const Case& c : cases) {
        QRTVisProfileSectionManager manager;
        manager.SetClippingGeomList(List({Profile({0, c.plane, 0, 10, c.plane, 0})}));
        QRT3DViewpoint camera;
        camera.SetProjectionType(QRTParallelProjection);
        camera.Set(c.eye, {-c.eye.x, -c.eye.y, -c.eye.z}, c.up);
        camera.SetFocus(1000);
        camera.SetAngle(3);
        camera.SetModelNearAndFarPlanes(500, 1500);
        camera.CreateViewport(800, 600, 1, 1);
        float *corners, *planes;
        int *sections, *begins, count, total;
        ASSERT_EQ(manager.ComputeScreenBasedPartitioning(&camera, static_cast<QRT3DViewport*>(camera.GetViewport()), {},
                                                         800, 600, 1, 1, corners, count, sections, total, begins,
                                                         planes),
                  S_OK);
        // Takes over the arrays at once, so that they are freed when the loop goes on to the next
        // case.
        const std::unique_ptr<float[]> ownCorners(corners), ownPlanes(planes);
        const std::unique_ptr<int[]> ownSections(sections), ownBegins(begins);
        // The -1 remains if no triangle covers a point, and matches none of the expected counts.
        int found[2] = {-1, -1}, begin[2] = {-1, -1};
        for (int i = 0; i < count; ++i) {
            const float* const p = corners + 6 * i;
            for (const int half : {0, 1}) {
                const float x = 401, y = half ? 450 : 150;
                int left = 0; // of how many sides it lies
                for (int k = 0; k < 6; k += 2) {
                    const int next = (k + 2) % 6;
                    // Tells on which side of each edge the point lies. Inside it is on the same
                    // side of all three, so 0 or 3, whichever way round the triangle goes.
                    left += (p[next] - p[k]) * (y - p[k + 1]) > (p[next + 1] - p[k + 1]) * (x - p[k]);
                }
                if (left == 0 || left == 3) {
                    found[half] = sections[i];
                    begin[half] = begins[i];
                }
            }
        }
        EXPECT_EQ(found[0], c.sectionsAbove) << c.what;
        EXPECT_EQ(found[1], c.sectionsBelow) << c.what;
        EXPECT_EQ(begin[0] == begin[1], c.areAlike) << c.what;
    }
}

/// Two slots, one from above and one from below, whose floors lie in one plane: the sight enters kept space at the one and
/// leaves it at the other.
TEST(Sections, TellOnWhichSideOfAPlaneTheyKeep)
{
    // The first slot removes x from 5 to 15 above y = 0, the second x from -15 to -5 below it.
    // Looking down from y = 100, a sight through the first reaches kept space at y = 0, and one
    // through the second leaves it there.
    const std::vector<Geometry> slots{Profile({5, 50, 0, 5, 0, 0, 15, 0, 0, 15, 50, 0}),
                                      Profile({-5, -50, 0, -5, 0, 0, -15, 0, 0, -15, -50, 0})};
    const auto letter = QRTMake<l_QRTVisClippingSectionsFilter>(List(slots));
    QRT3DViewpoint view;
    QRT3DViewport viewport;
    view.SetProjectionType(QRTParallelProjection);
    view.SetOrigin({0, 100, 0});
    view.SetSightDirection({0, -1, 0});
    view.SetUpDirection({0, 0, 1});
    view.SetZoom(0.02f);
    float *triangles, *planes;
    int triangleCount, *sectionCounts, sectionTotal, *fronts;
    ASSERT_EQ(letter->ComputeScreenBasedPartitioning(&view, &viewport, {}, 200, 100, 4, 2, triangles, triangleCount,
                                                     sectionCounts, sectionTotal, fronts, planes),
              S_OK);
    double areas[2] = {}; // where it leaves, and where it enters
    for (int i = 0; i < triangleCount; ++i) {
        const float* const t = triangles + 6 * i;
        // The begin flag serves as the index: 0 for sights that begin in kept space and leave it,
        // 1 for those that enter it.
        if (sectionCounts[i] > 0)
            areas[fronts[i]] += std::abs((t[2] - t[0]) * (t[5] - t[1]) - (t[4] - t[0]) * (t[3] - t[1])) / 2;
    }
    // Needed beside the next check, which would also pass if both areas were 0. Both slots are 10
    // wide, so their areas must match.
    EXPECT_GT(areas[0], 0);
    EXPECT_NEAR(areas[0], areas[1], 1);
    delete[] triangles;
    delete[] sectionCounts;
    delete[] fronts;
    delete[] planes;
}
