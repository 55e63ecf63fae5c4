// Bodies: their elements by number and kind, the looks that stand for them, and edit mode.

#include "foundation/QRTGeomGPSet.h"
#include "foundation/QRTLeafContent.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/SolidWalls.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRT3DBagRep.h"
#include "tessellation/EditMode.h"
#include "tessellation/QRTSurfacicRep.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <limits>
#include <numeric>

namespace {

using testing::ElementsAre;
using Look = QRTGraphicAttributeSet;
// The makers below hand over local arrays, so a face has to copy them to outlive the call.
constexpr char Copies = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;

Look* MakeLook(int red, int green, int blue)
{
    auto* look = new Look;
    look->SetColor(Look::DirectColor);
    look->SetColorRGBA(red, green, blue, 255);
    return look;
}

/// A square of a size in the plane z, with a normal at each corner or one for all.
QRT3DFaceGP* MakeSquare(float size, float z, bool isFlat)
{
    const float points[] = {0, 0, z, size, 0, z, size, size, z, 0, size, z},
                normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
    // Indices count floats, not vertices: 0, 3, 6 and 9 are the four corners, and the two
    // triangles share the diagonal from 0 to 6.
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    if (isFlat)
        return new QRT3DPlanarFaceGP(points, 12, normals, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                     nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
    return new QRT3DFaceGP(points, 12, normals, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                           Copies);
}

// Each test gets a new body, which is ended by Destroy and not by delete. Faces, edges and looks
// given to it aren't released by the tests.
struct Bodies : testing::Test
{
    ~Bodies() override { body->Destroy(); }

    /// Two squares that share a side, with that side as an edge.
    void AddSquares(bool secondIsFlat = false)
    {
        QRT3DFaceGP *const first = MakeSquare(10, 0, false), *const second = MakeSquare(10, 0, secondIsFlat);
        body->AddGeomFace(first, MakeLook(255, 0, 0));
        body->AddGeomFace(second, MakeLook(0, 0, 255));
        // Offsets into the vertices of the first face, from (0, 0, 0) to (10, 0, 0). The second
        // face is named as the neighbour, but its vertices aren't what the edge counts in.
        int side[] = {0, 3};
        body->AddGeomEdge(new QRT3DEdgeGP(first, second, side, 2));
    }
    // Writes out the place of each triangle corner, nine floats a triangle. Two results can thus
    // be compared though vertices were joined, reordered or renumbered in between.
    std::vector<float> GetCorners(int i) const
    {
        int allocated = 0, vertexFloats, normalFloats, triangleCount, stripCount, fanCount;
        float *vertices, *normals;
        int *triangles, *strips, *stripLengths, *fans, *fanLengths;
        QRT3DFaceGP* const face = body->GeomFace(i);
        // Get notes in `allocated` what it had to create, and Clear needs the same variables to
        // free that. The corners are therefore copied out before Clear.
        face->Get(&allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
                  &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
        std::vector<float> corners;
        for (int k = 0; k < 3 * triangleCount; ++k)
            corners.insert(corners.end(), vertices + triangles[k], vertices + triangles[k] + 3);
        face->Clear(&allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
                    &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
        return corners;
    }

    QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
};

TEST_F(Bodies, NumberAllTheirElements)
{
    AddSquares();
    const float line[] = {0, 0, 0, 1, 1, 1};
    auto* const wire = new QRT3DLineGP(line, 2, 1, 0);
    EXPECT_EQ(body->AddGeomElt(QRTGeomLines, wire, MakeLook(1, 2, 3)), S_OK);
    // Points are added after the lines but numbered before them: faces have 0 and 1, the edge 2,
    // the points 3 and the wire 4.
    EXPECT_EQ(body->AddGeomElt(QRTGeomPoints, new QRT3DLineGP(line, 2, 1, 0), MakeLook(1, 2, 3)), S_OK);
    EXPECT_EQ(body->GetElementCount(), 5);
    EXPECT_EQ(body->GetGeomIndex(wire), 4) << "kinds ascend";
    EXPECT_EQ(body->GetGeomElement(4), wire);
    std::vector<int> dimensions;
    // Goes one step beyond either end, where the dimension is -1. Between them come two faces, an
    // edge, points and a line.
    for (int i = -1; i <= 5; ++i)
        dimensions.push_back(body->GetGPDimension(i));
    EXPECT_THAT(dimensions, ElementsAre(-1, 2, 2, 1, 0, 1, -1));
    Look look;
    // The look is copied by value, so the line now has the colour of the first face while its look
    // remains an object of its own.
    EXPECT_EQ(body->SetGraphicAttribut(4, *body->GetGraphicAttribut(0)), S_OK);
    EXPECT_EQ(body->GetGeomEltAttribut(QRTGeomLines, 0, look), S_OK);
    EXPECT_EQ(look.GetColorWord(), 0xFF0000FFu);
    EXPECT_EQ(body->SetGraphicAttribut(5, look), E_FAIL);
    EXPECT_EQ(body->SetGeomEltAttribut(QRTGeomLines, look), E_FAIL) << "lines have a look each";
}

// A refused call still takes over what it was handed, so nothing is released here, and a caller
// that did so after E_FAIL would free it twice.
TEST_F(Bodies, EndWhatTheyRefuse)
{
    EXPECT_EQ(body->AddGeomFace(nullptr, MakeLook(0, 0, 0)), E_FAIL);
    EXPECT_EQ(body->AddGeomFace(MakeSquare(1, 0, false), nullptr), E_FAIL);
    EXPECT_EQ(body->AddLOD(MakeSquare(1, 0, false), MakeLook(0, 0, 0), -0.5f), E_FAIL);
    const float line[] = {0, 0, 0, 1, 1, 1};
    // One missing line refuses the whole set. The array, the line that is there and the look are
    // all given away with it.
    EXPECT_EQ(body->AddGeomIso(
                  new QRT3DLineGP* [2] { new QRT3DLineGP(line, 2, 1, 0), nullptr }, MakeLook(0, 0, 0), 2),
              E_FAIL);
    EXPECT_EQ(body->GetElementCount(), 0);
    EXPECT_EQ(body->DominantAttribute(), nullptr);
}

TEST_F(Bodies, AreStoodForByTheirLargestColour)
{
    body->AddGeomFace(MakeSquare(5, 0, false), MakeLook(255, 0, 0));
    body->AddGeomFace(MakeSquare(8, 0, false), MakeLook(0, 255, 0));
    body->AddGeomFace(MakeSquare(5, 1, false), MakeLook(255, 0, 0));
    // Sizes add up like lengths, not areas: two red squares of 5 make 10 against the green 8,
    // though their areas are 50 against 64.
    EXPECT_EQ(body->DominantAttribute()->GetColorWord(), 0xFF0000FFu);
    // Now green has 8 + 5 = 13 against 5. The answer is the look of the first face that has the
    // colour, hence that of face 1.
    body->SetGeomFaceAttribut(2, *body->GeomFaceAttribut(1));
    EXPECT_EQ(body->DominantAttribute(), body->GeomFaceAttribut(1));
    // Exchanging a face must renew a remembered answer: red now has 20 against 13.
    body->SetGeomElement(0, MakeSquare(20, 0, false));
    EXPECT_EQ(body->DominantAttribute(), body->GeomFaceAttribut(0));

    // Twenty colours get two faces of 15 each, so 30 beats the 20 of red. Looks are compared by
    // their values, as each face has its own object, and among equals the first one wins, which is
    // face 3.
    for (int i = 0; i < 40; ++i)
        body->AddGeomFace(MakeSquare(15, 0, false), MakeLook(0, 0, i % 20));
    EXPECT_EQ(body->DominantAttribute(), body->GeomFaceAttribut(3)) << "the first of twenty that are alike";
}

/// As results of an analysis do.
TEST_F(Bodies, HaveAColourForEachOfThousandsOfFaces)
{
    // Processor time rather than time on the clock, so that other work on the machine disturbs the
    // comparison less.
    const auto measure = [](auto action) {
        const std::clock_t start = std::clock();
        action();
        return static_cast<double>(std::clock() - start);
    };
    const auto findMost = [&](int count) {
        // Goes on from the faces already there, so the second call adds 14000 to the first 2000.
        // Red and green together count upwards in base 256, which gives each face a colour of its
        // own; all being of one size, face 0 must win.
        for (int i = body->GeomNumberOfFaces(); i < count; ++i)
            body->AddGeomFace(MakeSquare(1, 0, false), MakeLook(1 + i / 256, i % 256, 0));
        QRTLeafContent content;
        EXPECT_TRUE(body->GetLeafContent(content));
        // Run once before the clock starts, so that measuring the pieces isn't part of the times
        // compared.
        QRTInternal::FindWalls(content.pieces); // which measures them
        return measure([&] {
            EXPECT_TRUE(QRTInternal::FindWalls(content.pieces).haveColours);
            EXPECT_EQ(body->DominantAttribute(), body->GeomFaceAttribut(0));
        });
    };
    const double few = findMost(2000), many = findMost(16000);
    // Eight times the faces should take about eight times as long. Comparing all colours with each
    // other would take 64 times; 25 lies between and leaves room for noise.
    EXPECT_LT(many, 25 * few);
    // A thousand questions must cost less than the one timed pass over 16000 faces, which holds
    // only if the answer is kept while the body doesn't change.
    EXPECT_LT(measure([&] {
                  for (int path = 0; path < 1000; ++path)
                      body->DominantAttribute();
              }),
              many)
        << "for each of its selected faces";
}

/// Hosts add up what each face tells.
TEST_F(Bodies, AreBoundedTightlyBySpheresOfAllTheirFaces)
{
    // Each square has a sphere of radius 7.07 round (5, 5, z), and the body is told of it as a
    // host would do.
    for (const float z : {0.f, 1.f, 2.f}) {
        QRT3DFaceGP* const face = MakeSquare(10, z, false);
        body->AddGeomFace(face, MakeLook(255, 0, 0));
        body->AddBoundingElement({QRTMathPointf(face->GetSphereCenter()), face->GetSphereRadius(), 0});
    }
    // The tight radius is the way from the middle to a corner, the root of 51 or 7.14. Joining the
    // three spheres themselves would give 7.07 + 1 = 8.07.
    EXPECT_NEAR(body->GetBoundingElement().GetRadius(), std::hypot(5, 5, 1), 1e-4);
    EXPECT_EQ(body->GetBoundingElement().GetCenter(), QRTMathPointf(5, 5, 1));

    // Reaches beyond what the faces need, so it must be taken as it is and not be tightened to
    // them. The 3 is the radius in millimetres.
    const QRT3DBoundingSphere wider({5, 5, 1}, 20, 3);
    body->AddBoundingElement(wider);
    EXPECT_EQ(body->GetBoundingElement().GetRadius(), 20) << "the host knows of more";
    EXPECT_EQ(body->GetBoundingElement().GetRadiusMM(), 3);
}

// Mode 1, in which a body starts, leaves each face its own vertices; mode 0 puts them all in one
// buffer. Changing modes renumbers indices but mustn't move a corner, nor part an edge from its
// faces.
TEST_F(Bodies, JoinTheirVerticesAndSeparateThemAgain)
{
    AddSquares(true);
    body->AddLOD(MakeSquare(20, 0, false), MakeLook(9, 9, 9), 0.5f);
    const std::vector<float> first = GetCorners(0), second = GetCorners(1);
    ASSERT_EQ(body->EditMode(), 1);
    ASSERT_EQ(body->SetEditMode(0), S_OK);
    ASSERT_NE(body->GetVertexBuffer(), nullptr);
    // The two squares of 10 coincide and need four vertices, the level of 20 another four, and the
    // origin is common: 4 + 4 - 1 = 7.
    EXPECT_EQ(body->GetVertexBuffer()->GetNumberOfVertices(), 7u) << "the corner at the origin is one";
    EXPECT_EQ(body->GetVertices()[3], 20) << "the coarser level leads";
    EXPECT_EQ(GetCorners(0), first);
    EXPECT_EQ(GetCorners(1), second);
    QRT3DBoundingGP *a, *b;
    body->GeomEdge(0)->GetBoundingGPs(&a, &b);
    EXPECT_EQ(a, body->GeomFace(0));
    EXPECT_EQ(b, body->GeomFace(1));

    ASSERT_EQ(body->SetEditMode(1), S_OK);
    EXPECT_EQ(body->GetVertexBuffer(), nullptr);
    EXPECT_EQ(body->GeomFace(0)->GetVertexBuffer()->GetNumberOfVertices(), 4u);
    EXPECT_EQ(GetCorners(0), first);
    EXPECT_EQ(GetCorners(1), second);
    float* points;
    int *indices, count;
    // The edge must count in the vertices of its face again. Indices left from the joined buffer,
    // where the coarser level came first, would lead to other points.
    body->GeomEdge(0)->Get(&a, &b, &points, &indices, &count);
    ASSERT_EQ(count, 2);
    EXPECT_EQ(points[indices[1]], 10);
}

/// As scans have them where nothing was met.
TEST_F(Bodies, JoinPointsThatAreNoNumbers)
{
    // A NaN isn't equal even to itself. Compared as floats, no vertex would match an earlier one,
    // and 30,000 would remain that a lookup might have to walk through again and again.
    constexpr float Nowhere = std::numeric_limits<float>::quiet_NaN();
    constexpr int Count = 30'000;
    std::vector<float> points(3 * Count, Nowhere), normals(3 * Count, Nowhere);
    std::vector<int> triangles(Count);
    std::iota(triangles.begin(), triangles.end(), 0);
    // Turns vertex numbers into float offsets: 0, 1, 2 become 0, 3, 6.
    std::ranges::transform(triangles, triangles.begin(), [](int corner) { return 3 * corner; });
    body->AddGeomFace(new QRT3DFaceGP(points.data(), 3 * Count, normals.data(), 3 * Count, triangles.data(), Count / 3,
                                      nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, Copies),
                      MakeLook(1, 1, 1));
    ASSERT_EQ(body->SetEditMode(0), S_OK);
    EXPECT_EQ(body->GetVertexBuffer()->GetNumberOfVertices(), 1u);
}

TEST_F(Bodies, LetEdgesGoAlongWhenAFaceIsExchanged)
{
    // The same square begun at the opposite corner. The side from (0, 0, 0) to (10, 0, 0) was at
    // offsets 0 and 3 and is now at 6 and 9, so the edge has to be found by place and not by
    // index.
    const float turned[] = {10, 10, 0, 0, 10, 0, 0, 0, 0, 10, 0, 0}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    const struct
    {
        const char* what;
        // Which face is exchanged, and the edit mode in which that happens.
        int number, edited;
        QRT3DFaceGP* face;
        bool hasPoints = true;
    } cases[] = {
        {"the same", 0, 1, MakeSquare(10, 0, false)},
        {"that of its other side", 1, 1, MakeSquare(10, 0, false)},
        {"one whose vertices have another order", 0, 1,
         new QRT3DFaceGP(turned, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                         Copies)},
        {"in a body whose faces share their vertices", 0, 0, MakeSquare(10, 0, false)},
        {"one that lies elsewhere", 0, 1, MakeSquare(10, 3, false), false},
    };
    AddSquares();
    // The cases build on each other, as each leaves its face in the body. The one that takes the
    // points from the edge must stay last, since no later case could get them back.
    for (const auto& c : cases) {
        body->SetEditMode(c.edited);
        body->SetGeomElement(c.number, c.face);
        // The edge is read with vertices joined, so its indices must have survived both the
        // exchange and the joining.
        body->SetEditMode(0);
        QRT3DBoundingGP *first, *second;
        float* points;
        int *indices, count;
        body->GeomEdge(0)->Get(&first, &second, &points, &indices, &count);
        // An edge whose points aren't on the new face loses them and its link to that face, while
        // the link to the other side remains.
        EXPECT_EQ(first, c.hasPoints ? body->GeomFace(0) : nullptr) << c.what;
        EXPECT_EQ(second, body->GeomFace(1)) << c.what;
        ASSERT_EQ(count, c.hasPoints ? 2 : 0) << c.what;
        for (int i = 0; i < count; ++i)
            EXPECT_EQ(QRTMathPointf(points + indices[i]), QRTMathPointf(10.f * static_cast<float>(i), 0, 0)) << c.what;
    }
}

TEST_F(Bodies, GiveAllFacesAsOneMesh)
{
    AddSquares(true);
    float *vertices, *normals, *textures;
    int vertexFloats, normalFloats, triangleCount, stripCount, fanCount;
    int *triangles, *strips, *stripLengths, *fans, *fanLengths;
    body->GroupFaces(&vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
                     &stripCount, &stripLengths, &fans, &fanCount, &fanLengths, &textures);
    // Every triangle corner gets a vertex of its own: 4 triangles with 3 corners make 12 vertices
    // or 36 floats, and the last index is 3 * 11 = 33.
    EXPECT_EQ(vertexFloats, 36);
    EXPECT_EQ(triangleCount, 4);
    EXPECT_EQ(triangles[11], 33);
    EXPECT_EQ(normals[35], 1) << "of the flat face too";
    EXPECT_EQ(textures, nullptr);
    EXPECT_EQ(strips, nullptr);
    // The arrays are made for the caller, who deletes them.
    delete[] vertices;
    delete[] normals;
    delete[] triangles;
}

TEST(TubesToMeasure, FillABag)
{
    EXPECT_EQ(QRTTestTrianglesPerfo(nullptr, 8, 4, 8, 4, 1, 6, 1), E_FAIL);
    QRT3DBagRep* const bag = QRT3DBagRep::CreateRep();
    for (const int size : {3, 2}) {
        EXPECT_EQ(QRTTestTrianglesPerfo(bag, 8, 4, 8, 4, size, 6, size == 2), S_OK);
        // 27 children first, then 8 in the same bag, so the second call leaves none of the first.
        EXPECT_EQ(bag->GetChildren()->Size(), size * size * size);
    }
    bag->Destroy();
}

// --- As one of many --------------------------------------------------------------------------------------------------

TEST_F(Bodies, TellTheFewPiecesThatTheyDraw)
{
    const auto getPieces = [this] {
        QRTLeafContent content;
        EXPECT_TRUE(body->GetLeafContent(content));
        return content.pieces;
    };
    AddSquares(true);
    body->AddGeomFace(MakeSquare(10, 5, true), MakeLook(255, 0, 0));
    std::vector<QRTLeafPiece> pieces = getPieces();
    // The first and third squares are both red and become one piece though one is round and the
    // other flat; the blue one is the second. Edges come after the faces.
    ASSERT_EQ(pieces.size(), 3u) << "two looks, and the edges";
    EXPECT_THAT((std::vector{pieces[0].isEdge, pieces[1].isEdge, pieces[2].isEdge}), ElementsAre(false, false, true));
    auto* const red = const_cast<QRT3DFaceGP*>(static_cast<const QRT3DFaceGP*>(pieces[0].primitive));
    EXPECT_EQ(red->GetNVert(), 12u);
    QRTVizVertexBuffer& points = *red->GetVertexBuffer();
    // Two squares have four triangles, and their twelve corners are written out singly.
    EXPECT_EQ(points.GetNumberOfVertices(), 12u) << "flat faces have their normal at each point";
    EXPECT_EQ(points.GetNormals()[3 * 11 + 2], 1);
    EXPECT_EQ(static_cast<const QRT3DLineGP*>(pieces[2].primitive)->GetNbPoints(), 2);

    body->SetGeomFaceAttribut(1, *body->GeomFaceAttribut(0));
    EXPECT_EQ(getPieces().size(), 2u) << "one look";
    body->AddLOD(MakeSquare(10, 0, false), MakeLook(1, 2, 3), 0.5f);
    QRTLeafContent content;
    EXPECT_TRUE(body->GetLeafContent(content));
    // Running ends, not counts: pieces 0 and 1 belong to the first level, 2 and 3 to the next.
    EXPECT_THAT(content.levelEnds, ElementsAre(2, 4));
    const float line[] = {0, 0, 0, 1, 1, 1};
    body->AddGeomElt(QRTGeomLines, new QRT3DLineGP(line, 2, 1, 0), MakeLook(1, 2, 3));
    EXPECT_FALSE(body->GetLeafContent(content)) << "only a visit tells where these are shown";
}

/// More points than are worth a copy: round faces keep theirs.
TEST_F(Bodies, ShareThePointsOfLargeFaces)
{
    constexpr int Side = 80;
    std::vector<float> points, normals;
    std::vector<int> triangles;
    for (int i = 0; i < Side * Side; ++i) {
        points.insert(points.end(), {float(i % Side), float(i / Side), 0});
        normals.insert(normals.end(), {0, 0, 1});
        // Each point outside the last column and row opens a cell of two triangles, with `b` one
        // row on. For i = 0, a is 0 and b is 240, which gives 0, 3, 240 and 3, 243, 240.
        if (const int a = 3 * i, b = a + 3 * Side; i % Side < Side - 1 && i / Side < Side - 1)
            triangles.insert(triangles.end(), {a, a + 3, b, a + 3, b + 3, b});
    }
    const int floats = 3 * Side * Side;
    body->AddGeomFace(new QRT3DFaceGP(points.data(), floats, normals.data(), floats, triangles.data(),
                                      static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr,
                                      nullptr, 0, Copies),
                      MakeLook(255, 0, 0));
    body->AddGeomFace(MakeSquare(10, 5, true), MakeLook(255, 0, 0));
    // Joins the vertices first, since the large face is expected to draw from the buffer of the
    // body, which exists in this mode alone.
    body->SetEditMode(0);
    QRTLeafContent content;
    EXPECT_TRUE(body->GetLeafContent(content));
    // One look, yet two pieces: the large face isn't copied, so the small one can't be merged into
    // it.
    ASSERT_EQ(content.pieces.size(), 2u);
    EXPECT_EQ(static_cast<const QRT3DFaceGP*>(content.pieces[0].primitive)->GetVertexBuffer(), body->GetVertexBuffer());
    EXPECT_EQ(static_cast<const QRT3DFaceGP*>(content.pieces[1].primitive)->GetVertexBuffer()->GetNumberOfVertices(),
              4u);
}

} // namespace
