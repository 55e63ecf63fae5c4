/*
 * Builds triangles with Extrude, Turn, Sweep and Fill, and measures them by signed volume or by
 * the area seen from above. Many go on to MakeBody, which has to find the surfaces and the edges
 * between them again from loose triangles; the counts of faces and edges show whether it joined or
 * parted them rightly. Several shapes carry tiny rounding errors on purpose. Each body made here
 * is ended with Destroy.
 */
#include "part/solids.h"

#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/QRTRef.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

namespace {

/// Right only where the triangles close the solid, and all face outwards.
double GetVolume(const Triangles& triangles)
{
    double volume = 0;
    for (std::size_t i = 0; i < triangles.size(); i += 3) {
        // Each triangle spans a tetrahedron with the origin, whose signed volume is a sixth of
        // this product. What lies outside the solid is added by some triangles and taken away by
        // others. If all faced inwards, the sum would be negative.
        const QRTMathVectorf a(triangles[i]), b(triangles[i + 1]), c(triangles[i + 2]);
        volume += (a ^ b) * c / 6;
    }
    return volume;
}

/// What faces upwards, as seen from above.
double GetCoveredArea(const Triangles& triangles)
{
    // Half the z of the cross product is the triangle's area in plan, and negative where it faces
    // down, which max drops. Triangles that overlap count twice, so a sum that is right also
    // speaks against overlaps.
    double area = 0;
    for (std::size_t i = 0; i < triangles.size(); i += 3)
        area += std::max(0.f, ((triangles[i + 1] - triangles[i]) ^ (triangles[i + 2] - triangles[i])).z / 2);
    return area;
}

// Each hole is a diamond around (4x, 4y) with diagonals of 2, hence the area of 2 * 2 / 2. The
// first has its corners at (3, 4), (4, 5), (5, 4) and (4, 3). With 9 columns and 6 rows the last
// one reaches x = 37 and y = 25, inside the sheet of 40 by 30.
std::vector<Outline> MakeHoles(int columns, int rows)
{
    std::vector<Outline> holes; // of two square millimetres each
    for (int x = 1; x <= columns; ++x)
        for (int y = 1; y <= rows; ++y)
            holes.push_back(
                {{4.f * x - 1, 4.f * y}, {4.f * x, 4.f * y + 1}, {4.f * x + 1, 4.f * y}, {4.f * x, 4.f * y - 1}});
    return holes;
}

} // namespace

TEST(Solids, HaveAFaceForEachSurfaceAndAnEdgeWhereTwoMeet)
{
    const Outline square{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}, angle{{0, 0}, {4, 0}, {4, 1}, {1, 1}, {1, 4}, {0, 4}};
    const Outline doubled{{1, 1}, {3, 1}, {3, 3}, {3.000001f, 3}, {1, 3}, {1, 0.999999f}}; // a square, but for rounding
    // A polygon of n steps has the area n / 2 * sin(2 * pi / n) by its squared radius. For the
    // ring from radius 3 to 5 that is multiplied by 25 - 9 = 16 and by the height 2.
    const double disc = 36 * std::sin(M_PI / 36); // the area of a circle of 72 steps, by its squared radius
    // The counts follow from the shapes. The angle has six sides and two lids, and 6 * 3 edges.
    // Each hole of the sheet adds four walls and twelve edges: four upright, four above and four
    // below. The frame closes, so it has no lids, and its flat top and bottom are one face each: 2
    // + 4 outside + 4 inside = 10.
    const struct
    {
        const char* what;
        Triangles triangles;
        double volume;
        int faces, edges;
    } cases[] = {
        {"a ring", Turn({{3, 0}, {5, 0}, {5, 2}, {3, 2}}), disc * 16 * 2, 4, 4},
        {"a shaft, clockwise", Turn({{0, 0}, {0, 2}, {5, 2}, {5, 0}}), disc * 25 * 2, 3, 2},
        {"a cone whose tip lies beside the axis, but for rounding", Turn({{0, 0}, {3, 0}, {-3e-7f, 4}}),
         disc * 9 * 4 / 3, 2, 1},
        {"an angle", Extrude(angle, 3), 7 * 3, 8, 18},
        {"a perforated sheet", Extrude({{0, 0}, {40, 0}, {40, 30}, {0, 30}}, 2, MakeHoles(9, 6)), (1200 - 54 * 2) * 2.0,
         6 + 54 * 4, 12 + 54 * 12},
        {"a tube with a bend", Sweep(MakeCircle(1), {{0, 0, 0}, {0, 0, 9}, {9, 0, 9}}, {MakeCircle(0.5f)}),
         24 * std::sin(M_PI / 24) * 0.75 * 18, 4, 8},
        {"a rail that rises and turns gently", Sweep(MakeCircle(1, {}, 20), {{0, 0, 0}, {40, 0, 48}, {77, 15, 96}}),
         10 * std::sin(M_PI / 10) * 2 * std::hypot(40, 48) * 0.999, 3, 2}, // twisted facets lie within
        {"a frame", Sweep(square, {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}, {0, 0, 0}}), 4 * 36, 10, 24},
        {"a hole of doubled points", Extrude({{0, 0}, {4, 0}, {4, 4}, {0, 4}}, 2, {doubled}), 12 * 2, 10, 24},
        {"a ring of doubled points", Turn(doubled), disc * 8 * 2, 4, 4},
        {"a frame along doubled points",
         Sweep(square, {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {9, 9.000001f, 0}, {0, 9, 0}, {1e-6f, 0, 0}}), 4 * 36, 10, 24},
    };
    for (const auto& [what, triangles, volume, faces, edges] : cases) {
        // The volume is signed, so this also fails for a solid turned inside out, as the clockwise
        // shaft would be if its outline were taken as it comes.
        EXPECT_NEAR(GetVolume(triangles), volume, 1e-3 * volume) << what;
        QRTSurfacicRep* const body = MakeBody(triangles, {200, 130, 60});
        EXPECT_EQ(body->GeomNumberOfFaces(), faces) << what;
        EXPECT_EQ(body->GeomNumberOfEdges(), edges) << what;
        body->Destroy();
    }
}

TEST(Solids, HaveNoEdgesWhereRoundingPartsEqualCorners)
{
    Triangles box = Extrude({{0, 0}, {40, 0}, {40, 30}, {0, 30}}, 5);
    // The corners of a triangle move by 0, 1 or 2 times this vector, so the same corner of the box
    // differs from one triangle to the next. Around 0 the shift survives and even puts some z just
    // below 0, while a y of 30 swallows 1e-8 altogether.
    for (std::size_t i = 0; i < box.size(); ++i)
        box[i] += QRTMathVectorf(1e-6f, 1e-8f, -1e-8f) * static_cast<float>(i % 3);
    QRTSurfacicRep* const body = MakeBody(box, {200, 130, 60});
    EXPECT_EQ(body->GeomNumberOfFaces(), 6);
    EXPECT_EQ(body->GeomNumberOfEdges(), 12);
    body->Destroy();
}

TEST(Polygons, AreFilledUpToTheirBorder)
{
    // The areas are easily counted: the frame is 36 - 4 = 32, the comb a bar of 5 and three teeth
    // of 8 each, and the line that sticks out adds nothing.
    const struct
    {
        const char* what;
        Outline polygon;
        double area;
    } cases[] = {
        {"an angle", {{1, 1}, {1, 4}, {0, 4}, {0, 0}, {4, 0}, {4, 1}}, 7},
        {"a frame: a way leads to its hole and back",
         {{0, 0}, {6, 0}, {6, 6}, {0, 6}, {0, 0}, {2, 2}, {2, 4}, {4, 4}, {4, 2}, {2, 2}},
         32},
        {"a comb",
         {{0, 0}, {5, 0}, {5, 9}, {4, 9}, {4, 1}, {3, 1}, {3, 9}, {2, 9}, {2, 1}, {1, 1}, {1, 9}, {0, 9}},
         29},
        {"an angle whose corners come twice",
         {{0, 4}, {0, 4}, {0, 0}, {0, 0}, {4, 0}, {4, 0}, {4, 1}, {4, 1}, {1, 1}, {1, 1}, {1, 4}, {1, 4}, {0, 4}},
         7},
        {"a square from which a line sticks out", {{0, 0}, {4, 0}, {7, 1}, {4, 0}, {4, 4}, {0, 4}}, 16},
    };
    for (const auto& [what, polygon, area] : cases) {
        // The same polygon is filled lying at z = 3 and standing at y = 3, since Fill has to cope
        // with any plane. The second is a plain rotation, not a mirror image, so the turning sense
        // of the corners is kept.
        std::vector<QRTMathPointf> flat, upright;
        for (const QRTMathPoint2Df& p : polygon) {
            flat.push_back({p.x, p.y, 3});
            upright.push_back({p.x, 3, -p.y});
        }
        EXPECT_NEAR(GetCoveredArea(Fill(flat)), area, 1e-4) << what;
        double reached = 0;
        // Turns the filled triangles back to lie flat, (x, 3, -y) to (x, y, 3), so that the view
        // from above can measure them.
        for (QRTMathPointf& p : upright = Fill(upright))
            p = {p.x, -p.z, p.y};
        reached = GetCoveredArea(upright);
        EXPECT_NEAR(reached, area, 1e-4) << what << ", upright";
    }
}

TEST(Polygons, AreFilledWhereRoundingLiftsACornerOffALineOfOthers)
{
    const Triangles stair = Fill({{-0.791653872f, 1.82940257f, 0.163004309f},
                                  {0, 0, 0},
                                  {-28.4503899f, -12.3115931f, 0},
                                  {-32.4086571f, -3.16458035f, 0.815021515f},
                                  {-22.3133602f, 1.20404959f, 0.815021515f},
                                  {-24.6883202f, 6.6922574f, 1.30403447f},
                                  {-10.0042486f, 13.046628f, 1.30403447f},
                                  {-4.46267176f, 0.240809903f, 0.163004309f}});
    // The polygon is tilted, and its area in plan would miss the expected one by more than the
    // tolerance, so the true area of each triangle is added. It has no sign here: a triangle that
    // reaches outside makes the sum too large instead of being cancelled.
    double area = 0;
    for (std::size_t i = 0; i < stair.size(); i += 3)
        area += ((stair[i + 1] - stair[i]) ^ (stair[i + 2] - stair[i])).Length() / 2;
    EXPECT_NEAR(area, 374, 0.01);
}

TEST(Solids, KeepTheirOutlineWhenTheyGoDown)
{
    // A solid of negative height could be made to face outwards by mirroring its outline, and its
    // volume would still be right. Only the places of the corners tell that it hangs below the
    // outline where that was drawn.
    for (const QRTMathPointf& corner : Extrude({{10, 4}, {19, 4}, {19, 5}, {10, 5}}, -6)) {
        EXPECT_GE(corner.x, 10);
        EXPECT_GE(corner.y, 4);
        EXPECT_LE(corner.z, 0);
    }
}

TEST(Solids, StayFlatUpToAnEdgeWhereASurfaceMeetsItself)
{
    // With 24 steps, the lines from (8, 0) touch a circle of radius 2 at about 75.5 degrees, as
    // cos is 2 / 8, close to a corner at 75. So the flanks run into the back without an edge, and
    // the whole side is one face that meets itself at the tip.
    const Outline circle = MakeCircle(2, {}, 24);
    Outline blade{{8, 0}}; // its flanks go on into the round back
    blade.insert(blade.end(), circle.begin() + 5, circle.begin() + 20);
    QRTSurfacicRep* const body = MakeBody(Extrude(blade, 3), {200, 130, 60});
    EXPECT_EQ(body->GeomNumberOfFaces(), 3);
    EXPECT_EQ(body->GeomNumberOfEdges(), 3);
    std::vector<float> forwards; // the x of each normal at the edge
    for (int face = 0; face < 3; ++face) {
        // Both arrays are flat, with x, y and z in turn for each vertex, hence the steps of 3. An
        // x of exactly 8 is found only at the tip.
        const QRTVizVertexBuffer& buffer = *body->GeomFace(face)->GetVertexBuffer();
        for (unsigned i = 0; i < 3 * buffer.GetNumberOfVertices(); i += 3)
            if (buffer.GetVertices()[i] == 8)
                forwards.push_back(buffer.GetNormals()[i]);
    }
    EXPECT_EQ(forwards.size(), 6u);               // at each end: both flanks and the lid
    // If the normals of both flanks were blended at the tip, they would point straight along x,
    // with a value near 1.
    EXPECT_LT(std::ranges::max(forwards), 0.26f); // that of the flanks is 0.25
    body->Destroy();
}

TEST(Solids, StayUprightWhereTheirPathFallsAndTurns)
{
    // A falling arc of radius 60: twelve steps of 0.13 make 1.56, nearly a quarter turn, and it
    // sinks by 48.
    std::vector<QRTMathPointf> curve;
    for (int i = 0; i <= 12; ++i)
        curve.push_back({60 * std::sin(i * 0.13f), 60 - 60 * std::cos(i * 0.13f), -4.f * i});
    const struct
    {
        const char* what;
        std::vector<QRTMathPointf> path;
    } cases[] = {
        {"a corner", {{0, 0, 0}, {90, 0, -40}, {90, 90, -80}}},
        {"a curve", curve},
        {"a flight between landings", {{0, 0, 0}, {0, 30, 0}, {90, 30, 60}, {90, 60, 60}}},
    };
    // The sheet is 10 wide and 0.2 thick. Its volume by length shows that the section isn't
    // squeezed, and its plan area by level length that its width stays level. A sideways tilt of
    // 15 degrees would show only 10 * cos(15) = 9.66 and fail.
    for (const auto& [what, path] : cases) {
        double length = 0, levelLength = 0;
        for (std::size_t i = 1; i < path.size(); ++i) {
            const QRTMathVectorf way = path[i] - path[i - 1];
            length += way.Length();
            levelLength += std::hypot(way.x, way.y);
        }
        const Triangles sheet = Sweep({{-5, -0.1f}, {5, -0.1f}, {5, 0.1f}, {-5, 0.1f}}, path);
        EXPECT_NEAR(GetVolume(sheet) / length, 10 * 0.2, 0.05) << what;
        EXPECT_NEAR(GetCoveredArea(sheet) / levelLength, 10, 0.3) << what;
    }
}

TEST(Solids, OfAModellerKeepItsFacesAndEdges)
{
    const Face floor{{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}, {}, {0, 2, 1, 0, 3, 2}};
    const Face wall{{{0, 0, 0}, {4, 0, 0}, {4, 0, 4}, {0, 0, 4}}, {}, {0, 1, 2, 0, 2, 3}};
    // The first edge borders both faces, the second only the wall. The third is off the floor's
    // border by 0.0001 and so matches no corner exactly.
    const Edge between{{0, 0, 0}, {4, 0, 0}}, top{{0, 0, 4}, {4, 0, 4}}, rounded{{0, 4, 0.0001f}, {4, 4, 0.0001f}};
    QRTSurfacicRep* const body = MakeBody({floor, wall}, {between, top, rounded}, {200, 130, 60});
    ASSERT_EQ(body->GeomNumberOfFaces(), 2);
    ASSERT_EQ(body->GeomNumberOfEdges(), 3);
    // An edge names the two faces it bounds; one at the end of a single face is expected to name
    // that face twice.
    const auto lies = [body](int edge, int first, int second) {
        QRT3DBoundingGP *a, *b;
        body->GeomEdge(edge)->GetBoundingGPs(&a, &b);
        return a == body->GeomFace(first) && b == body->GeomFace(second);
    };
    EXPECT_TRUE(lies(0, 0, 1)) << "between both faces";
    EXPECT_TRUE(lies(1, 1, 1)) << "at the end of one";
    EXPECT_EQ(body->GeomEdge(2)->GetSize(), 2) << "some face keeps what is rounded otherwise";
    body->Destroy();
}

TEST(Solids, TakePlacesThatAreNoNumbersAndNumbersNearNothing)
{
    // NAN equals nothing, not even itself, and INFINITY minus itself is NAN, so neither gives a
    // usable normal. The sides of the last triangle are so short that their products underflow to
    // 0 in float.
    const Triangles triangles[] = {
        {{0, NAN, 0}, {10, NAN, 0}, {0, NAN, 10}},
        {{0, INFINITY, 0}, {10, INFINITY, 0}, {0, INFINITY, 10}},
        {{1e-40f, 1e-40f, 1e-40f}, {2e-40f, 1e-40f, 1e-40f}, {1e-40f, 2e-40f, 1e-40f}},
    };
    for (const Triangles& points : triangles) {
        QRTSurfacicRep* const ofTriangles = MakeBody(points, {200, 130, 60});
        // Triangles without a usable plane are dropped when faces have to be found, but a face
        // that was handed over as such is kept, so that the caller's numbering still holds.
        QRTSurfacicRep* const ofFaces = MakeBody({Face{points, {}, {0, 1, 2}}}, {}, {200, 130, 60});
        EXPECT_EQ(ofTriangles->GeomNumberOfFaces(), 0);
        EXPECT_EQ(ofFaces->GeomNumberOfFaces(), 1) << "as it came";
        ofTriangles->Destroy();
        ofFaces->Destroy();
    }
    // One bad triangle among good ones must neither add a face nor spoil the six of the cube.
    Triangles box = Extrude({{0, 0}, {4, 0}, {4, 4}, {0, 4}}, 4);
    box.insert(box.end(), {{0, 0, 0}, {0, INFINITY, 0}, {4, 0, 0}});
    QRTSurfacicRep* const body = MakeBody(box, {200, 130, 60});
    EXPECT_EQ(body->GeomNumberOfFaces(), 6) << "beside a point at no place";
    body->Destroy();
}
