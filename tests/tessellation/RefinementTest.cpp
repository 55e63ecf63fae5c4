// Refinement: exact shapes, the ways to cut a triangle, and bodies that stay closed however near the eye comes.

#include "Cylinder.h"
#include "looks/Inheritance.h"
#include "looks/QRTGraphicMaterial.h"
#include "mathematics/QRTMathPlane.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTViz3DFaceTrianglesIterator.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "tessellation/OrdinaryCopy.h"
#include "tessellation/QRTRefinementEngine.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTUVCircle.h"
#include "tessellation/QRTUVCone.h"
#include "tessellation/QRTUVCylinder.h"
#include "tessellation/QRTUVPlane.h"
#include "tessellation/QRTUVSphere.h"
#include "tessellation/QRTUVTore.h"
#include "tessellation/QRTVisMeasurableGP.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUV3DLine.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "tessellation/RefinementPatterns.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>
#include <map>
#include <numbers>

using namespace QRTInternal;

namespace {

using testing::ElementsAre;
using testing::FloatEq;
using testing::FloatNear;
using testing::Pointwise;
using Look = QRTGraphicAttributeSet;
using Floats = std::vector<float>;

// --- Exact shapes ----------------------------------------------------------------------------------------------------

TEST(ExactShapes, TellNormalsAndTangents)
{
    // Asks for the normal first and takes the tangent when the shape has no normal to give, so one
    // helper serves the surfaces and the circle. The start value of 9s shows up in a comparison if
    // a shape reports success but writes nothing.
    const auto at = [](const QRTUVGeometry& shape, const Floats& point) {
        Floats result = {9, 9, 9};
        if (FAILED(shape.ComputeNormal(point.data(), result.data()))) {
            EXPECT_EQ(shape.ComputeTangent(point.data(), result.data()), S_OK);
        }
        return result;
    };
    const auto is = [](const Floats& expected) { return Pointwise(FloatNear(1e-6f), expected); };
    auto* const circle = new QRTUVCircle({}, {0, 0, 1}, 2);
    auto* const cylinder = new QRTUVCylinder;
    auto* const cone = new QRTUVCone;
    auto* const torus = new QRTUVTore;
    auto* const sphere = new QRTUVSphere({1, 0, 0}, {}, 2);
    // The four numbers are the factors of x, y, z and the constant: 2z - 4 = 0, the level z = 2.
    // They are not scaled to a normal of length one, and the test relies on that below.
    const float equation[] = {0, 0, 2, -4};
    auto* const plane = new QRTUVPlane(equation);
    // The tangent is the axis crossed with the direction from the centre: z cross x gives y at (2,
    // 0, 0), and z cross y gives minus x at (0, 2, 0). Turning the axis round would turn both
    // results round.
    EXPECT_THAT(at(*circle, {2, 0, 0}), is({0, 1, 0}));
    EXPECT_THAT(at(*circle, {0, 2, 0}), is({-1, 0, 0}));
    // A normal need not have length one. The cylinder gives the point without its z, so (0, 3, 5)
    // becomes (0, 3, 0), and the plane below gives (0, 0, 2), the first three numbers of its
    // equation. Callers that need a unit vector have to normalize.
    EXPECT_THAT(at(*cylinder, {0, 3, 5}), is({0, 3, 0}));
    EXPECT_THAT(at(*cone, {0, 2, 2}), is({0, 1, 0}));
    EXPECT_THAT(at(*cone, {0, 0, 0}), is({0, 0, 0})) << "the apex has none";
    // Both results fit a ring of radius 2 round z: (0, 3, 0) lies outwards from (0, 2, 0) on that
    // ring, and (-2, 0, 1) lies straight above (-2, 0, 0).
    EXPECT_THAT(at(*torus, {0, 3, 0}), is({0, 1, 0}));
    EXPECT_THAT(at(*torus, {-2, 0, 1}), is({0, 0, 1}));
    // Measured from the centre (1, 0, 0), the point is (0, 0, 2), and divided by the radius 2 it
    // is (0, 0, 1).
    EXPECT_THAT(at(*sphere, {1, 0, 2}), is({0, 0, 1}));
    EXPECT_THAT(at(*plane, {5, 5, 5}), is({0, 0, 2}));
    EXPECT_EQ(cylinder->GetCircle(), nullptr);
    // The getter returns the same object with one more reference. The Release that follows gives
    // that one back and leaves 1, the reference from new, which the loop at the end of the test
    // brings to 0.
    EXPECT_EQ(cylinder->GetCylinder(), cylinder);
    EXPECT_EQ(cylinder->Release(), 1u);

    QRTMathPoint origin;
    QRTMathDirection x, y, z;
    EXPECT_EQ(plane->GetAxisSystem(origin, x, y, z), S_OK);
    // For 2z - 4 = 0 the point of the plane nearest to the origin is (0, 0, 2), whatever the
    // length of the normal in the equation.
    EXPECT_EQ(origin, QRTMathPoint(0, 0, 2));
    // From a given z the other two axes are made so that x cross y is z again: (0, 1, 0) cross (0,
    // 0, 1) is (1, 0, 0).
    QRTUVGeometry::ComputeAxisSystem(QRTMathDirection(1, 0, 0), x, y);
    EXPECT_EQ(x, QRTMathDirection(0, 1, 0));
    EXPECT_EQ(y, QRTMathDirection(0, 0, 1));
    for (QRTUVGeometry* const shape :
         std::initializer_list<QRTUVGeometry*>{circle, cylinder, cone, torus, sphere, plane})
        EXPECT_EQ(shape->Release(), 0u);
}

TEST(ExactShapes, AreKeptInTheDecorationOfAPrimitive)
{
    // Three points of a half circle of radius 2 round the origin, from (0, 2, 0) through (2, 0, 0)
    // to (0, -2, 0): clockwise when seen from above. The circle test further down depends on this
    // direction.
    const float points[] = {0, 2, 0, 2, 0, 0, 0, -2, 0};
    QRTGraphicPrimitive* const line = new QRT3DLineGP(points, 3, 1, 1);
    QRTVisMeasurableGP measure(line);
    QRTVisMeasurableType type;
    QRTMathPoint point;
    QRTMathVector axis;
    double radius = 0;
    EXPECT_EQ(measure.GetType(type), E_FAIL) << "no decoration";
    // The axis goes in with length 2 and is expected back with length 1: only its direction
    // survives the way through the decoration. The radius 0.5 and the whole coordinates are exact
    // as floats, so they can be compared without a tolerance.
    EXPECT_EQ(measure.SetCylinder({1, 2, 3}, {0, 0, -2}, 0.5), S_OK);
    char* data;
    int size;
    // The caller gets bytes of its own and has to free them with delete[]. The size is needed too,
    // because the record contains zero bytes and can't be read as a C string.
    line->GetDecoration(data, size);
    EXPECT_EQ(std::string(data, size),
              std::string("33\x3f\x80\0\0\x40\0\0\0\x40\x40\0\0\0\0\0\0\0\0\0\0\xbf\0\0\0", 26));
    delete[] data;
    EXPECT_EQ(measure.GetCylinder(point, axis, radius), S_OK);
    EXPECT_EQ(point, QRTMathPoint(1, 2, 3));
    EXPECT_EQ(axis, QRTMathVector(0, 0, -1));
    EXPECT_EQ(radius, 0.5);
    // Success here doesn't mean that a sphere was found, so a caller that doesn't know the shape
    // has to ask GetType first.
    EXPECT_EQ(measure.GetSphere(point, radius), S_OK) << "it is none, and says nothing";
    EXPECT_EQ(point, QRTMathPoint(1, 2, 3));

    // No axis is given, so the way round has to come from the points. First and last are opposite,
    // and their cross product is zero; the first and the middle one give (0, 2, 0) cross (2, 0, 0)
    // = (0, 0, -4), which is minus z.
    measure.SetCircle({}, {}, 2);
    EXPECT_EQ(measure.GetCircle(point, axis, radius), S_OK);
    EXPECT_EQ(axis, QRTMathVector(0, 0, -1)) << "its ends face each other: the middle tells the way";
    // A closed circle in the plane of x and z. Its middle point (-2, 0, 0) is opposite to the
    // first, so these two tell nothing. The point between them does: (2, 0, 0) cross (0, 0, 2) =
    // (0, -4, 0), which is minus y.
    const float square[] = {2, 0, 0, 0, 0, 2, -2, 0, 0, 0, 0, -2, 2, 0, 0};
    QRTGraphicPrimitive* const whole = new QRT3DLineGP(square, 5, 1, 1);
    QRTVisMeasurableGP measureWhole(whole);
    measureWhole.SetCircle({}, {}, 2);
    EXPECT_EQ(measureWhole.GetCircle(point, axis, radius), S_OK);
    EXPECT_EQ(axis, QRTMathVector(0, -1, 0)) << "the middle faces the ends of a whole circle";
    whole->Release();
    // The second record has zero bytes in it, so its length is given: a string made from the
    // literal alone would end at the first of them and be empty.
    const std::pair<std::string, QRTVisMeasurableType> records[] = {
        {"32", QRTPlaneShape}, {{"\0\0\0\1\0\0\0\7", 8}, QRTLineShape}, {"21", QRTUnknownShape}};
    for (const auto& [record, expected] : records) {
        line->SetDecoration(record.data(), static_cast<int>(record.size()));
        EXPECT_EQ(measure.GetType(type), S_OK);
        EXPECT_EQ(type, expected);
    }
    // Damage is told apart from a shape that is merely unknown: the record "21" above succeeds
    // with QRTUnknownShape, while these fail. The last of them differs from the accepted line
    // record in its final byte only.
    for (const std::string& damaged :
         {std::string("3"), std::string("39"), std::string("28"), std::string("\0\0\0\1\0\0\0\6", 8)}) {
        line->SetDecoration(damaged.data(), static_cast<int>(damaged.size()));
        EXPECT_EQ(measure.GetType(type), E_FAIL);
    }
    // It starts like the cylinder's record but has 7 bytes where a full one has 26. The getter has
    // to look at the size before it reads numbers, or it would run past the end.
    line->SetDecoration("33short", 7);
    EXPECT_EQ(measure.GetCylinder(point, axis, radius), E_FAIL);
    line->Release();
}

// --- Edges -----------------------------------------------------------------------------------------------------------

TEST(RefinableEdges, HaveNumbersInBothOfTheirFaces)
{
    // The edge lies between the first two faces. The third face is a stranger to it, and asking
    // for the numbers in that one has to give an empty list and not those of another face.
    QRTVizUV3DFace faces[3];
    const std::uint8_t first[] = {1, 2, 3, 4};
    QRTVizUV3DEdge edge(first, 4, Index8, 1, 1, 1, 0);
    edge.SetAdjacentFaces(&faces[0], &faces[1]);
    // Reads the numbers the edge has in one face, whatever their width in memory. PackedIndices
    // takes a pointer that isn't const, hence the cast; here it is only used to read.
    const auto read = [&](int face) {
        const void* indices;
        unsigned count, type;
        edge.GetIndicesInFace(&faces[face], indices, count, type);
        const PackedIndices list(const_cast<void*>(indices), type, count);
        std::vector<unsigned> values;
        for (unsigned i = 0; i < count; ++i)
            values.push_back(list.Get(i));
        return values;
    };
    EXPECT_THAT(read(1), ElementsAre(1, 2, 3, 4)) << "the same, as long as nothing else is said";
    EXPECT_THAT(read(2), ElementsAre());
    const std::uint16_t wide[] = {5, 300, 7, 8};
    // The count isn't passed: the second list must have as many numbers as the first, here 4. As
    // 300 doesn't fit into 8 bits, the whole edge goes over to 16 bits, and the first list has to
    // keep its values through that change.
    EXPECT_EQ(edge.ChangeIndicesInFace2(wide, Index16), S_OK);
    EXPECT_EQ(edge.GetIndexType(), Index16);
    EXPECT_THAT(read(0), ElementsAre(1, 2, 3, 4));
    EXPECT_THAT(read(1), ElementsAre(5, 300, 7, 8));
    // 300 is more than the 255 that 8 bits can hold, so the conversion has to fail. It must also
    // leave the numbers alone: the next step still finds 300 and makes 900 of it.
    EXPECT_EQ(edge.ConvertIndicesTo(Index8, 1), E_FAIL);
    // Unpacking turns numbers of vertices into places in an array with three floats for each
    // vertex, so each value is multiplied by 3: 5 becomes 15 and 300 becomes 900.
    edge.Unpack();
    EXPECT_THAT(read(1), ElementsAre(15, 900, 21, 24));
    // New numbers for the first face leave those of the second as they are, even though the two
    // lists now count differently: 1 to 4 are vertices as given, while 15 and 900 are still
    // places.
    edge.ChangeIndices(first, 4, Index8);
    EXPECT_THAT(read(0), ElementsAre(1, 2, 3, 4));
    EXPECT_THAT(read(1), ElementsAre(15, 900, 21, 24));
}

// --- Patterns --------------------------------------------------------------------------------------------------------

TEST(TrianglePatterns, FillTheTriangleAndMeetTheirNeighbours)
{
    // Lists where a side is cut, as the share of its second end: 0 at the first end and 1 at the
    // second. The two arguments are the levels at the two ends.
    const auto cuts = [](unsigned a, unsigned b) {
        std::vector<double> places;
        for (const auto& at : GetSegmentPattern(a, b))
            places.push_back(at[1]);
        return places;
    };
    EXPECT_THAT(cuts(0, 0), ElementsAre(0, 1));
    // Level 2 at the first end cuts near it in steps of a quarter, while the other half stays
    // whole. Swapping the levels mirrors the places, 0.25 to 0.75, so that two triangles that see
    // a side from opposite ends cut it at the same points.
    EXPECT_THAT(cuts(2, 0), ElementsAre(0, 0.25, 0.5, 1));
    EXPECT_THAT(cuts(0, 2), ElementsAre(0, 0.5, 0.75, 1));
    EXPECT_EQ(cuts(3, 3).size(), 9u);

    // Six levels from 0 to 3, two for each side, make 4 to the power of 6 = 4096 patterns. Each
    // level takes two bits of i: 27 is 01 10 11 in binary, which gives level(0) = 3, level(1) = 2,
    // level(2) = 1 and 0 for the others.
    for (unsigned i = 0; i < 4096; ++i) {
        const auto level = [i](int place) { return static_cast<std::uint8_t>(i >> 2 * place & 3); };
        const TrianglePattern& pattern =
            GetTrianglePattern({level(0), level(1), level(2), level(3), level(4), level(5)});
        double area = 0;
        std::map<std::pair<unsigned, unsigned>, int> sides;
        for (const auto& triangle : pattern.triangles) {
            const auto &a = pattern.points[triangle[0]], &b = pattern.points[triangle[1]],
                       &c = pattern.points[triangle[2]];
            // The points are weights of the three corners, so this determinant is the part's share
            // of the whole triangle, with a sign for its direction. For (1, 0, 0), (0.5, 0.5, 0)
            // and (0, 0, 1) it is 0.5. A value of zero or less means a part that is flat or turned
            // over.
            const double part = a[0] * (b[1] * c[2] - b[2] * c[1]) - a[1] * (b[0] * c[2] - b[2] * c[0]) +
                                a[2] * (b[0] * c[1] - b[1] * c[0]);
            ASSERT_GT(part, 0) << "pattern " << i;
            area += part;
            for (int k = 0; k < 3; ++k)
                ++sides[{triangle[k], triangle[(k + 1) % 3]}];
        }
        ASSERT_NEAR(area, 1, 1e-9) << "pattern " << i;
        std::size_t open = 0;
        for (const auto& [side, count] : sides) {
            // Within a pattern no two parts may run along a side in the same direction. A side
            // without its opposite lies on the rim of the triangle, and those are counted as open.
            ASSERT_EQ(count, 1) << "pattern " << i;
            open += !sides.contains({side.second, side.first});
        }
        // A side with n points has n - 1 pieces, hence the 3 that is taken off. Uncut, that is 2 +
        // 2 + 2 - 3 = 3. More open sides than this would mean a gap inside the pattern or a rim
        // that isn't cut as the neighbour cuts it.
        ASSERT_EQ(open, cuts(level(0), level(1)).size() + cuts(level(2), level(3)).size() +
                            cuts(level(4), level(5)).size() - 3)
            << "pattern " << i;
    }
}

// --- Bodies ----------------------------------------------------------------------------------------------------------

/// What an engine hands over, by place: sides that only one triangle has are open.
struct Mesh
{
    using Point = std::array<float, 3>;
    // The key is a side with its direction, by exact coordinates and not by vertex numbers, so
    // faces with vertices of their own still match. Two points that differ in the last bit are
    // different, which makes the smallest crack visible. The value tells how many triangles run
    // that way.
    std::map<std::pair<Point, Point>, int> sides;
    std::size_t triangleCount = 0, downCount = 0; // of those that lie flat and face down
    float greatestError = 0;

    // Enters one triangle: its three directed sides, whether it faces down, and how far its
    // corners are from the cylinder. A neighbour that runs the same way round enters the shared
    // side in the opposite direction, and CountOpenSides looks for just that.
    void Add(const Point& a, const Point& b, const Point& c)
    {
        ++triangleCount;
        // The comparison is a cross product in x and y, and it holds when the corners run
        // clockwise as seen from above. With a = (0, 0), b = (0, 1) and c = (1, 0) it reads 0 < 1
        // and counts. A triangle without area gives equal products and isn't counted.
        downCount += a[2] == b[2] && b[2] == c[2] && (b[0] - a[0]) * (c[1] - a[1]) < (b[1] - a[1]) * (c[0] - a[0]);
        for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)})
            ++sides[{from, to}];
        // Points well within the radius belong to the inside of the caps and say nothing about
        // roundness. The middle of a chord over 30 degrees lies at cos 15° = 0.966 of the radius,
        // beyond the limit of 0.9, so a cut that was left on the chord is still measured.
        for (const Point& p : {a, b, c})
            if (std::hypot(p[0], p[1]) > 0.9f * Radius)
                greatestError = std::max(greatestError, std::abs(std::hypot(p[0], p[1]) - Radius));
    }
    // Has the form of the engine's callback: client is the Mesh that was handed over with it. The
    // numbers are read as 32 bits wide and count vertices, so they are multiplied by 3 to find the
    // coordinates.
    static void Take(void* client, QRTRefinementEngine::MeshCBData& mesh)
    {
        const auto* const numbers = static_cast<const std::uint32_t*>(mesh.triangles);
        const auto at = [&](std::uint32_t i) {
            const float* const p = mesh.vertices + 3 * std::size_t{numbers[i]};
            return Point{p[0], p[1], p[2]};
        };
        for (std::uint32_t i = 0; i < 3 * mesh.triangleCount; i += 3)
            static_cast<Mesh*>(client)->Add(at(i), at(i + 1), at(i + 2));
    }
    // A point that only one of two neighbours has gives three open sides: one triangle has A to B,
    // the others have B to M and M to A, and none finds its opposite. A closed body therefore has
    // to give exactly zero.
    std::size_t CountOpenSides() const
    {
        std::size_t open = 0;
        for (const auto& [side, count] : sides)
            open += !sides.contains({side.second, side.first});
        return open;
    }
};

/// A window leaves out what lies beside it.
Mesh Refine(QRTVizUV3DRep& rep, const QRTMathPointf& eye, QRT3DViewport* window = nullptr)
{
    Mesh mesh;
    // The eye looks at the middle of the cylinder, which stands on the axis from z = 0 to Height.
    // For the plates and round shapes of the later tests this is merely a point near them.
    QRTMathDirectionf sight(QRTMathPointf(0, 0, Height / 2) - eye);
    QRT3DViewpoint view(eye, sight, {0, 0, 1}, 0.1f, 1000, QRTPerspectiveProjection, 1);
    QRT3DViewport everywhere;
    const auto engine = QRTRef<QRTRefinementEngine>::Take(QRTRefinementEngine::GetEngine(QRTUsualEngine, QRTOwnEngine));
    // The engine gets the quality of this body, the scale, the view and the callback before the
    // first face. Viewpoint, viewport and mesh are locals of this function, so the engine can only
    // be used with them until it returns.
    engine->SetQuality(rep.GetMesh0Quality());
    engine->SetScale(0.002f);
    engine->SetViewpoint(&view);
    engine->SetViewport(window ? window : &everywhere);
    engine->ActivateFrustumCulling(window != nullptr);
    engine->SetMeshCallback(Mesh::Take, &mesh);
    const QRTVizPrimitiveSet& faces = *rep.GetSet(QRTVizFaces);
    for (unsigned i = 0; i < faces.GetNumberOfPrimitives(); ++i) {
        auto* const face = static_cast<QRTVizUV3DFace*>(faces.GetPrimitive(i));
        // Failure means that the face is to be drawn as it is, not that something went wrong. Its
        // own triangles are then added by hand below, or the mesh would have a hole there and the
        // neighbours would seem open.
        if (SUCCEEDED(engine->RefineFace(face, rep.GetVertexBuffer())))
            continue;
        std::vector<std::uint32_t> numbers;
        const QRTViz3DFaceTrianglesIterator triangles(face);
        for (unsigned k = 0; k < triangles.GetNbIndices(); ++k)
            numbers.push_back(triangles.GetIndex(k));
        QRTRefinementEngine::MeshCBData whole = {triangles.GetNbTriangles(),
                                                 numbers.data(),
                                                 Index32,
                                                 rep.GetVertexBuffer()->GetVertices(),
                                                 nullptr,
                                                 nullptr,
                                                 nullptr,
                                                 0};
        // Goes through the same callback as refined triangles, so that both kinds are matched by
        // the same rule: a face left alone has to fit to a neighbour that was cut.
        Mesh::Take(&mesh, whole);
    }
    return mesh;
}

/// What files keep of it.
struct Copy
{
    // The copy belongs to this object, and the destructor destroys it. A second object made from
    // this one would destroy it again, so pass a Copy by reference.
    explicit Copy(QRTVizUV3DRep& rep) : made(static_cast<QRTVizVertexBufferRep*>(MakeOrdinaryCopy(rep)))
    {
        const float* const points = made->GetVertexBuffer()->GetVertices();
        // Takes a place among the floats and not the number of a vertex. ForEachTriangle gives
        // such places directly; the numbers from the edge iterator below have to be multiplied by
        // 3 first.
        const auto at = [&](unsigned place) {
            return Mesh::Point{points[place], points[place + 1], points[place + 2]};
        };
        const QRTVizPrimitiveSet &faces = *made->GetSet(QRTVizFaces), *const edges = made->GetSet(QRTVizEdges);
        for (unsigned i = 0; i < faces.GetNumberOfPrimitives(); ++i)
            ForEachTriangle(static_cast<QRTViz3DFace&>(*faces.GetPrimitive(i)),
                            [&](unsigned a, unsigned b, unsigned c, int) {
                                mesh.Add(at(a), at(b), at(c));
                                return false;
                            });
        // Must come after the loop over the faces, since each segment is looked up among their
        // sides. A body without edges has no such set, so the pointer is tested in the condition.
        for (unsigned i = 0; edges && i < edges->GetNumberOfPrimitives(); ++i) {
            const QRTViz3DEdgeIndicesIterator numbers(static_cast<QRTViz3DEdge&>(*edges->GetPrimitive(i)));
            for (unsigned k = 1; k < numbers.GetNbIndices(); ++k) {
                const std::pair side(at(3 * numbers.GetIndex(k - 1)), at(3 * numbers.GetIndex(k)));
                // A segment has to be there in both directions, one from each of the two faces
                // that meet along it. An edge with n numbers is checked in n - 1 segments.
                strayEdges += !mesh.sides.contains(side) || !mesh.sides.contains({side.second, side.first});
            }
        }
    }
    ~Copy() { made->Destroy(); }

    QRTVizVertexBufferRep* const made;
    Mesh mesh;
    int strayEdges = 0; // segments that aren't where two faces meet
};

enum Vertices { Shared, Repeated, Different }; // of triangles that meet: different in their pictures

void SeparateTriangles(QRTSurfacicRep& body, Vertices vertices)
{
    body.SetEditMode(1);
    for (int i = 0; i < body.GeomNumberOfFaces(); ++i) {
        QRT3DFaceGP& face = *body.GeomFace(i);
        int created = 0;
        auto& compact = static_cast<QRTViz3DFace&>(*face.GetVizPrimitive(created));
        Floats points, normals, pictures;
        std::vector<int> triangles;
        ForEachTriangle(compact, [&](unsigned a, unsigned b, unsigned c, int) {
            for (const unsigned place : {a, b, c}) {
                const float* const point = face.GetVertexBuffer()->GetVertices() + place;
                // A flat face has a single normal for all of its vertices, others have one for
                // each vertex. The new face gets one for each corner in either case, so the two
                // kinds are treated alike from here on.
                const float* const normal =
                    compact.GetNormal() ? compact.GetNormal() : face.GetVertexBuffer()->GetNormals() + place;
                // The size before the point is added is the place of that point: 0, 3, 6 and so
                // on. As pictures gets the same number, no two corners have an equal coordinate.
                triangles.push_back(static_cast<int>(points.size()));
                pictures.push_back(static_cast<float>(points.size()));
                points.insert(points.end(), point, point + 3);
                normals.insert(normals.end(), normal, normal + 3);
            }
            return false;
        });
        const int floats = static_cast<int>(points.size());
        // The lists end with this round of the loop, so the face has to copy them. Nine floats
        // make one triangle now, as no vertex is shared.
        auto* const separate = new QRT3DFaceGP(
            points.data(), floats, normals.data(), floats, triangles.data(), floats / 9, nullptr, 0, nullptr, nullptr,
            0, nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals);
        // Without coordinates the corners that meet are repeated but alike in place and normal.
        // With them they differ, so they can't be taken for one vertex, and the body has to stay
        // closed all the same.
        if (vertices == Different)
            separate->SetTextureCoordinates(pictures.data(), 1, QRTViz3DFaceVertexBuffer::CopyTextures);
        body.SetGeomElement(i, separate);
    }
}

TEST(RefinableBodies, KnowTheirPlanesWithOneNormalAndWithManyNormals)
{
    const float points[] = {0, 0, 5, 4, 0, 5, 0, 4, 5}, normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1};
    const int corners[] = {0, 3, 6};
    // With 3 floats the face has one normal for the whole, with 9 it has one for each corner. The
    // plane written into its decoration has to become a QRTUVPlane in both cases.
    for (const int floatCount : {3, 9}) {
        SCOPED_TRACE(floatCount);
        auto* const face =
            new QRT3DFaceGP(points, 9, normals, floatCount, corners, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                            nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals);
        QRTVisMeasurableGP(face).SetPlane({{0, 0, 5}, {0, 0, 1}});
        QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
        body->AddGeomFace(face, new QRTGraphicAttributeSet);
        QRTVizUV3DRep* const rep = QRTInternal::MakeUVRep(*body);
        // GetGeometry and GetPlane both hand over a reference, which QRTRef::Take adopts. Without
        // that the shape would outlive the rep.
        const auto shape = QRTRef<QRTUVGeometry>::Take(rep->GetSet(QRTVizFaces)->GetPrimitive(0)->GetGeometry());
        ASSERT_TRUE(shape);
        EXPECT_TRUE(QRTRef<QRTUVPlane>::Take(shape->GetPlane()));
        rep->Destroy();
        body->Destroy();
    }
}

TEST(RefinedBodies, StayClosedAndComeNearTheirShape)
{
    struct Case
    {
        const char* what;
        bool isMeasurable, hasSeam, hasEdges, areCirclesTurned = false;
        Vertices vertices = Shared;
    } cases[] = {
        {"with edges", false, false, true},
        {"which tell their shape", true, false, true},
        {"whose circles run the other way", true, false, true, true},
        {"with a seam", false, true, true},
        {"without edges", false, false, false},
        {"without edges, with a seam", false, true, false},
        {"whose triangles repeat their vertices", false, false, true, false, Repeated},
        {"whose triangles have a picture each", false, false, true, false, Different},
    };
    for (const auto& [what, isMeasurable, hasSeam, hasEdges, areCirclesTurned, vertices] : cases) {
        SCOPED_TRACE(what);
        QRTSurfacicRep* const body = MakeCylinder(12, isMeasurable, hasSeam, hasEdges);
        if (vertices != Shared)
            SeparateTriangles(*body, vertices);
        auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
        ASSERT_TRUE(rep);
        // Turning the axis of a circle turns its tangents round, as TellNormalsAndTangents shows,
        // but not its points. The faces have to meet along it whichever way it runs.
        for (unsigned i = 0; areCirclesTurned && i < 2; ++i) {
            const auto shape = QRTRef<QRTUVGeometry>::Take(rep->GetSet(QRTVizEdges)->GetPrimitive(i)->GetGeometry());
            const auto circle = QRTRef<QRTUVCircle>::Take(shape->GetCircle());
            circle->SetAxis(-circle->GetAxis());
        }
        const QRTMathPointf eyes[] = {{11, 0, 10}, {30, 5, 12}, {100, 50, 40}, {0, 0, 25}, {12, 12, 30}, {5000, 0, 0}};
        for (const QRTMathPointf& eye : eyes) {
            const Mesh mesh = Refine(*rep, eye);
            EXPECT_EQ(mesh.CountOpenSides(), 0u) << "from " << eye.x << " " << eye.y << " " << eye.z;
            // This works in both directions: from 5000 away the count must be the original one,
            // and from the other five places it must not. 44 is 2 triangles for each of the 12
            // sides and 10 for each cap.
            EXPECT_EQ(mesh.triangleCount == (hasSeam ? 48 : 44), eye.x > 1000) << "from afar it is what it was";
            // A chord over 30 degrees of a circle of radius 10 is off by 10 * (1 - cos 15°) = 0.34
            // in its middle. The limits are far below that, so points put on the chord would fail.
            EXPECT_LT(mesh.greatestError, vertices == Different ? 0.02f : 0.002f) << "its chords are off by 0.34";
        }
        // A side that is cut at all its ends lies on the circle in between, and not on the chord.
        EXPECT_GT(Refine(*rep, {11, 0, 10}).triangleCount, 200u);

        // The bounding sphere is set before the copy is made, as before each Copy in these tests,
        // and the limits on the error below are meant for a rep that has one.
        rep->SetBoundingElement({{0, 0, Height / 2}, 15, 0});
        const Copy copy(*rep);
        EXPECT_EQ(copy.mesh.CountOpenSides(), 0u);
        EXPECT_EQ(copy.strayEdges, 0);
        EXPECT_LT(copy.mesh.greatestError, 0.001f);
        EXPECT_GT(copy.mesh.triangleCount, 200u);
        rep->Destroy();
        body->Destroy();
    }
}

TEST(RefinedBodies, AreCutAlikeWhereFacesWereRoundedApart)
{
    constexpr float Rounding = 1e-5f;
    // Counts open sides again after z was rounded to thousandths. Faces that are 0.00001 apart
    // come together that way, while x and y still have to match exactly: a side that one face cuts
    // at another place stays open.
    const auto countCracks = [](const Mesh& mesh) {
        const auto join = [](Mesh::Point point) {
            point[2] = std::round(point[2] * 1000) / 1000;
            return point;
        };
        Mesh joined;
        // Sides that become equal by the rounding are put together, and their counts are added up.
        // Only the sides are filled in, as nothing else of the joined mesh is read.
        for (const auto& [side, count] : mesh.sides)
            joined.sides[{join(side.first), join(side.second)}] += count;
        return joined.CountOpenSides();
    };
    for (const bool hasEdges : {true, false}) {
        QRTSurfacicRep* const body = MakeCylinder(12, false, false, hasEdges, -1, true, Rounding);
        auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
        ASSERT_TRUE(rep);
        const Mesh mesh = Refine(*rep, {11, 0, 10});
        EXPECT_GT(mesh.triangleCount, 100u) << hasEdges;
        EXPECT_EQ(countCracks(mesh), 0u) << hasEdges;
        rep->SetBoundingElement({{0, 0, Height / 2}, 15, 0});
        EXPECT_EQ(countCracks(Copy(*rep).mesh), 0u) << "as files keep it, " << hasEdges;
        rep->Destroy();
        body->Destroy();
    }
}

/// All corners of its triangles lie beside it.
TEST(RefinedBodies, AreThereWhereTheyBulgeIntoAWindow)
{
    QRTSurfacicRep* const body = MakeCylinder(12, false);
    auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
    // The direction at 15 degrees, which is halfway between the corners at 0 and 30 degrees: there
    // the round wall is farthest from its chord.
    const float x = std::cos(std::numbers::pi_v<float> / 12), y = std::sin(std::numbers::pi_v<float> / 12);
    // The window lies between z = -100 and 100, and beyond 9.8 in that direction. The corners and
    // the chord reach only 10 * cos 15° = 9.66, while the round wall reaches 10. An engine that
    // judged by the corners alone would drop the face.
    const QRTMathPointf points[] = {{0, 0, 100}, {0, 0, -100}, {9.8f * x, 9.8f * y, 0}};
    const QRTMathDirectionf outwards[] = {{0, 0, 1}, {0, 0, -1}, {-x, -y, 0}};
    QRT3DViewport window(3, points, outwards);
    float farthest = 0;
    for (const auto& [side, count] : Refine(*rep, {12 * x, 12 * y, Height / 2}, &window).sides)
        farthest = std::max(farthest, x * side.first[0] + y * side.first[1]);
    // A wall that stays on its chord would give 9.66, and one that is left out gives even less.
    // Both miss the radius by more than the tolerance.
    EXPECT_NEAR(farthest, Radius, 0.05f);
    rep->Destroy();
    body->Destroy();
}

TEST(RefinedBodies, StayClosedAlongAnyEdge)
{
    struct Case
    {
        const char* what;
        float lowest;
        bool isEdgeOfCaps;
    } cases[] = {
        {"with corners", -0.5f, true},
        {"that one face knows", -1, false},
        {"that one face knows, with corners", -0.5f, false},
    };
    for (const auto& [what, lowest, isEdgeOfCaps] : cases) {
        QRTSurfacicRep* const body = MakeCylinder(12, false, false, true, lowest, isEdgeOfCaps);
        auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
        for (const QRTMathPointf& eye : {QRTMathPointf(11, 0, 10), {3, -30, 12}, {0, 0, 25}})
            EXPECT_EQ(Refine(*rep, eye).CountOpenSides(), 0u) << what << ", from " << eye.x << " " << eye.y;
        rep->Destroy();
        body->Destroy();
    }
}

/// A plate whose rim is one edge, of arcs and straight sides.
TEST(RefinedBodies, StayStraightBetweenRoundCorners)
{
    struct Case
    {
        const char* what;
        int stepsOfCorner, firstStep = 0;
        bool areSidesHalved = false, hasWall = false;
    } cases[] = {
        {"fine corners", 4},
        {"coarse corners", 2},
        {"a rim that begins within a corner", 3, 1},
        {"sides with a point in their middle", 3, 0, true},
        {"corners of a single chord, whose wall knows its normals", 1, 0, false, true},
    };
    constexpr float InnerX = 57, InnerY = 16, Round = 8;
    constexpr char Copies = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
    for (const auto& [what, stepsOfCorner, firstStep, areSidesHalved, hasWall] : cases) {
        std::vector<std::array<float, 3>> rim, normals;
        for (int corner = 0; corner < 4; ++corner) {
            // The corners are visited counterclockwise, beginning where x and y are positive: x is
            // negative for corners 1 and 2, y for 2 and 3. Corner 1 starts at 90 degrees, so its
            // first point is (-57, 16 + 8) = (-57, 24).
            const float x = corner % 3 == 0 ? InnerX : -InnerX, y = corner < 2 ? InnerY : -InnerY;
            for (int step = 0; step <= stepsOfCorner; ++step) {
                const double angle = std::numbers::pi / 2 * (corner + double(step) / stepsOfCorner);
                normals.push_back({static_cast<float>(std::cos(angle)), static_cast<float>(std::sin(angle)), 0});
                rim.push_back({x + Round * normals.back()[0], y + Round * normals.back()[1], 0});
            }
            // Adds the middle of the straight side that follows the corner, with the normal of the
            // last point. After corner 0 it is (0, 24), after corner 1 (-65, 0). The sides have to
            // stay straight through it.
            if (areSidesHalved) {
                normals.push_back(normals.back());
                rim.push_back(corner % 2 == 0 ? std::array{0.f, rim.back()[1], 0.f}
                                              : std::array{rim.back()[0], 0.f, 0.f});
            }
        }
        // Moves the start of the rim into the first corner. Points and normals are turned by the
        // same amount, since entry i of one belongs to entry i of the other.
        for (auto* const list : {&rim, &normals})
            std::ranges::rotate(*list, list->begin() + firstStep);
        const int count = static_cast<int>(rim.size());
        std::vector<int> triangles, ofWall, border = {0};
        // Goes backwards, so the border runs clockwise while the triangles of the top run
        // counterclockwise. It starts at place 0 and ends there again, which gives count + 1
        // entries for a closed edge.
        for (int i = count - 1; i >= 0; --i) {
            const int a = 3 * i, b = 3 * ((i + 1) % count), below = 3 * count;
            border.push_back(a);
            // The wall has the rim twice, first on top and then 3 * count floats later at the
            // bottom. With 8 points, point 2 has place 6 on top and 6 + 24 = 30 below.
            ofWall.insert(ofWall.end(), {a, a + below, b + below, a, b + below, b});
            if (i > 1)
                triangles.insert(triangles.end(), {0, a - 3, a});
        }
        const float up[] = {0, 0, 1};
        QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
        auto* const top = new QRT3DPlanarFaceGP(rim[0].data(), 3 * count, up, triangles.data(), count - 2, nullptr, 0,
                                                nullptr, nullptr, 0, nullptr, nullptr, 0, Copies);
        body->AddGeomFace(top, new Look);
        QRT3DFaceGP* wall = nullptr;
        // The top has copied its points by now, so the list may grow, which can move it in memory.
        // A wall has the rim in its first half in the same order, so the numbers in border are
        // right for both faces.
        if (hasWall) {
            for (int i = 0; i < count; ++i) {
                rim.push_back({rim[i][0], rim[i][1], -3});
                normals.push_back(normals[i]);
            }
            wall = new QRT3DFaceGP(rim[0].data(), 6 * count, normals[0].data(), 6 * count, ofWall.data(), 2 * count,
                                   nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, Copies);
            body->AddGeomFace(wall, new Look);
        }
        // Without a wall the edge has only one face, and the null is passed on. The roundness of
        // the corners then has to be found from the top and its rim alone.
        body->AddGeomEdge(new QRT3DEdgeGP(top, wall, border.data(), count + 1));
        auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
        ASSERT_TRUE(rep) << what;
        rep->SetBoundingElement({{0, 0, 0}, 70, 0});

        const Copy copy(*rep);
        const QRTViz3DEdgeIndicesIterator refined(
            static_cast<QRTViz3DEdge&>(*copy.made->GetSet(QRTVizEdges)->GetPrimitive(0)));
        EXPECT_GT(refined.GetNbIndices(), border.size()) << what;
        float error = 0;
        for (unsigned i = 0; i < refined.GetNbIndices(); ++i) {
            const float* const p = copy.made->GetVertexBuffer()->GetVertices() + 3 * refined.GetIndex(i);
            // What is left is the distance from the inner rectangle. On a straight side one part
            // is 0: (65, 3) gives 8 and 0. In a corner both count, and the length is again 8. A
            // side that bulges fails just like a corner that stays on its chord.
            const float x = std::max(std::abs(p[0]) - InnerX, 0.f), y = std::max(std::abs(p[1]) - InnerY, 0.f);
            error = std::max(error, std::abs(std::hypot(x, y) - Round));
        }
        EXPECT_LT(error, 0.01f) << what;
        rep->Destroy();
        body->Destroy();
    }
}

/// Of plates without walls: the points of the rim alone tell what is round.
TEST(RefinedBodies, KeepLongSidesStraight)
{
    using Rim = std::vector<QRTMathPointf>;
    constexpr double Pi = std::numbers::pi;
    // Adds steps + 1 points on part of an ellipse, 15 wide from its centre and height high. The
    // first and the last are exactly the ends of the arc, so straight sides follow from joining
    // two arcs.
    const auto addArc = [](Rim& rim, QRTMathPointf center, float height, double first, double turn, int steps) {
        for (int i = 0; i <= steps; ++i) {
            const double angle = first + turn * i / steps;
            rim.push_back(center + QRTMathVectorf(15 * float(std::cos(angle)), height * float(std::sin(angle)), 0));
        }
    };
    Rim slot, circle;
    addArc(slot, {0, 14, 0}, 5, 0, Pi, 12);
    addArc(slot, {0, -14, 0}, 5, Pi, Pi, 12);
    // The arc covers 315 degrees in 21 steps of 15. The closing side then spans the remaining 45
    // degrees: it is about 11.5 long where the others are 3.9, and still it belongs to the circle.
    addArc(circle, {}, 15, 0, 1.75 * Pi, 21);
    struct Case
    {
        const char* what;
        Rim rim;
        std::function<float(const QRTMathPointf&)> getError;
        bool isRound = true;
    } cases[] = {
        {"between flat arches", slot,
         [](const QRTMathPointf& p) { return std::hypot(p.x / 15, std::max(std::abs(p.y) - 14, 0.f) / 5) - 1; }},
        {"between chamfers",
         {{20, -8, 0}, {20, 8, 0}, {18, 10, 0}, {-18, 10, 0}, {-20, 8, 0}, {-20, -8, 0}, {-18, -10, 0}, {18, -10, 0}},
         {},
         false},
        {"but the long chord of a circle", circle,
         [](const QRTMathPointf& p) { return std::hypot(p.x, p.y) / 15 - 1; }},
    };
    for (const auto& [what, rim, getError, isRound] : cases) {
        const int count = static_cast<int>(rim.size());
        std::vector<int> triangles, border = {0};
        // The last round writes place 0 again and so closes the border. The triangles form a fan
        // from point 0, which gives count - 2 of them.
        for (int i = 1; i <= count; ++i) {
            border.push_back(3 * (i % count));
            if (i + 1 < count)
                triangles.insert(triangles.end(), {0, 3 * i, 3 * i + 3});
        }
        const float up[] = {0, 0, 1};
        QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
        auto* const plate =
            new QRT3DPlanarFaceGP(rim[0].Data(), 3 * count, up, triangles.data(), count - 2, nullptr, 0, nullptr,
                                  nullptr, 0, nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
        body->AddGeomFace(plate, new Look);
        body->AddGeomEdge(new QRT3DEdgeGP(plate, nullptr, border.data(), count + 1));
        auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
        body->Destroy();
        // A plate with nothing round on it gives no rep at all. That is an expected result here,
        // and such a case has no getError, so the loop must go on before that function would be
        // called.
        EXPECT_EQ(rep != nullptr, isRound) << what;
        if (!rep)
            continue;
        rep->SetBoundingElement({{0, 0, 0}, 30, 0});
        const Copy copy(*rep);
        EXPECT_GT(copy.mesh.triangleCount, std::size_t(count)) << what;
        // Each corner of a triangle starts one of its sides, so looking at the first point of each
        // side covers all corners. The errors are shares of the size, not lengths.
        for (const auto& [side, unused] : copy.mesh.sides)
            EXPECT_NEAR(getError(QRTMathPointf(side.first.data())), 0, 0.01f) << what << ", at " << side.first[0];
        rep->Destroy();
    }
}

/// A sheet of one face, whose normals are the mean of the facets that meet: at a bend they belong to no facet. Its triangles run
/// the other way. Its lower border is an edge.
QRTSurfacicRep* MakeSheet(const std::vector<QRTMathPointf>& profile, float width, bool areFacetsLitFlat = false)
{
    const int count = static_cast<int>(profile.size());
    Floats points, normals;
    std::vector<int> triangles, border;
    // The cross product with z turns the direction of the facet to its right: (1, 0) gives (0,
    // -1). It looks back at point i - 1, so i has to be 1 or more, and the two points must differ.
    const auto getNormal = [&](int i) { // of the facet that ends there
        QRTMathVectorf normal = (profile[i] - profile[i - 1]) ^ QRTMathVectorf(0, 0, 1);
        normal.Normalize();
        return normal;
    };
    // Adds two vertices at profile point i, one at z = 0 and one at z = width, and returns the
    // place of the lower one; the upper is 3 further. The normal is scaled here because the sum of
    // two unit normals isn't one: (0, -1) + (1, 0) has length 1.41.
    const auto add = [&](int i, QRTMathVectorf normal) {
        normal.Normalize();
        for (const float z : {0.f, width}) {
            points.insert(points.end(), {profile[i].x, profile[i].y, z});
            normals.insert(normals.end(), {normal.x, normal.y, 0});
        }
        return static_cast<int>(points.size()) - 6;
    };
    int last = add(0, getNormal(1));
    border.push_back(last);
    for (int i = 1; i < count; ++i) {
        // The first and the last point have only one facet, so there is nothing to take a mean of.
        // With facets lit flat each end of a facet gets that facet's own normal.
        const bool isMean = i + 1 < count && !areFacetsLitFlat;
        const int next = add(i, isMean ? getNormal(i) + getNormal(i + 1) : getNormal(i));
        triangles.insert(triangles.end(), {last, last + 3, next, last + 3, next + 3, next});
        border.push_back(next);
        // Facets lit flat don't share vertices: the point is added once more with the normal of
        // the next facet, and that one starts there. The border keeps to the first of the two, so
        // it has one number for each point of the profile.
        last = i + 1 < count && areFacetsLitFlat ? add(i, getNormal(i + 1)) : next;
    }
    QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
    const int floats = static_cast<int>(points.size());
    auto* const face = new QRT3DFaceGP(points.data(), floats, normals.data(), floats, triangles.data(), 2 * count - 2,
                                       nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                                       QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals);
    body->AddGeomFace(face, new Look);
    body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, border.data(), count));
    return body;
}

TEST(RefinedBodies, KeepFlatPartsBesideBends)
{
    constexpr float Length = 100, Inner = 10, Width = 20, Fold = 0.1f;
    constexpr int Steps = 4;
    // From left to right: a part that falls by 0.1 for each unit of x, from (-200, 0) to (-100,
    // -10), then a level part to (0, -10), a quarter of a circle of radius 10 in 4 steps, and a
    // straight part up to (10, 100).
    std::vector<QRTMathPointf> profile = {{-2 * Length, Fold * Length - Inner, 0}, {-Length, -Inner, 0}};
    for (int i = 0; i <= Steps; ++i) {
        const double angle = std::numbers::pi / 2 * (double(i) / Steps - 1);
        profile.emplace_back(Inner * float(std::cos(angle)), Inner * float(std::sin(angle)), 0.f);
    }
    profile.emplace_back(Inner, Length, 0.f);
    QRTSurfacicRep* const body = MakeSheet(profile, Width);
    auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
    body->Destroy();
    ASSERT_TRUE(rep);
    const QRTVizVertexBuffer& vertices = *rep->GetVertexBuffer();
    for (std::size_t i = 0; i < vertices.GetNumberOfNormals(); ++i) {
        const float* const normal = vertices.GetNormals() + 3 * i;
        // The sloping part has the normal (-10, -100) scaled to length one, about (-0.0995,
        // -0.995), which is just inside the first limit. The others go from (0, -1) to (1, 0). One
        // that was turned to suit the direction of the triangles would break a limit.
        EXPECT_TRUE(normal[0] > -0.1f && normal[1] < 0.01f) << "points as before: " << normal[0] << " " << normal[1];
    }
    rep->SetBoundingElement({{0, 0, 0}, 50, 0});
    for (const Mesh& mesh : {Refine(*rep, {1, -2, 40}), Copy(*rep).mesh}) {
        EXPECT_GT(mesh.triangleCount, 2 * profile.size() - 2);
        for (const auto& [side, unused] : mesh.sides) {
            const auto& [x, y, z] = side.first;
            // Beyond the fold y is moved back down to the level part. At x = -150 the sheet has y
            // = -5, and -5 - 0.1 * 50 = -10. With x and y cut off at 0, the flat parts and the
            // bend then have the same distance from the origin, 10.
            const float beyondFold = std::max(-x - Length, 0.f);
            EXPECT_NEAR(std::hypot(std::max(x, 0.f), std::min(y - Fold * beyondFold, 0.f)), Inner, 0.01f)
                << "at " << x << " " << y;
        }
    }
    rep->Destroy();
}

/// What is round goes on bending.
TEST(RefinedBodies, StayFoldedBetweenFlatParts)
{
    struct Case
    {
        const char* what;
        std::vector<QRTMathPointf> profile;
        bool isRound = false;
    } cases[] = {
        {"between equal sides", {{-40, 0, 0}, {0, 7, 0}, {40, 0, 0}}},
        {"by half a degree", {{-40, 0, 0}, {0, 0.2f, 0}, {40, 0, 0}}},
        {"beside a short side", {{-100, 0, 0}, {0, 7, 0}, {10, 6, 0}}},
        {"there and back", {{-60, 0, 0}, {-20, 0, 0}, {20, 7, 0}, {60, 7, 0}}},
        {"three sides of an arc", {{-60, 0, 0}, {-20, 7, 0}, {20, 7, 0}, {60, 0, 0}}, true},
    };
    for (const auto& [what, profile, isRound] : cases)
        for (const bool areFacetsLitFlat : {false, true}) {
            QRTSurfacicRep* const body = MakeSheet(profile, 20, areFacetsLitFlat);
            auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
            // A sheet with nothing round may give no rep, or a rep whose quality is at most 0.01;
            // both count as left alone. The half degree in the second profile is 0.2 over 40,
            // about 0.29 degrees on each side of the bend.
            EXPECT_EQ(rep && rep->GetMesh0Quality() > 0.01f, isRound) << what << (areFacetsLitFlat ? ", lit flat" : "");
            if (rep)
                rep->Destroy();
            body->Destroy();
        }
}

/// A plate whose rim is one edge round the top, and whose wall has normals of its own for each facet.
TEST(RefinedBodies, KeepChamfersFlat)
{
    struct Case
    {
        const char* what;
        bool areTwoRound, hasFaceForEachFacet, isWallKnown;
    } cases[] = {
        {"chamfers alone", false, false, true},
        {"chamfers and round corners", true, false, true},
        {"chamfers and round corners, with a face for each facet", true, true, true},
        {"chamfers and round corners, with an edge of the top alone", true, true, false},
    };
    constexpr float InnerX = 40, InnerY = 16, Corner = 8;
    constexpr char Copies = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
    for (const auto& [what, areTwoRound, hasFaceForEachFacet, isWallKnown] : cases) {
        Floats rim, wall, normals;
        const auto getDirection = [](double angle) {
            return std::array{static_cast<float>(std::cos(angle)), static_cast<float>(std::sin(angle)), 0.f};
        };
        // There is one entry for each point of the rim, for the facet that goes from it to the
        // next point. The order of the two lists has to stay the same, as the wall is built from
        // both with one number.
        std::vector<std::array<std::array<float, 3>, 2>> facets; // the normals at both sides
        for (int corner = 0; corner < 4; ++corner) {
            const float x = corner % 3 == 0 ? InnerX : -InnerX, y = corner < 2 ? InnerY : -InnerY;
            // Corners 1 and 3 are round, where x and y have different signs. The check at the end
            // of this test relies on that to tell the two kinds apart.
            const bool isRound = areTwoRound && corner % 2 == 1;
            const int steps = isRound ? 3 : 1;
            const auto getAngle = [&](double step) { return std::numbers::pi / 2 * (corner + step / steps); };
            for (int step = 0; step <= steps; ++step) {
                const auto normal = getDirection(getAngle(step));
                rim.insert(rim.end(), {x + Corner * normal[0], y + Corner * normal[1], 0});
                // The last point of a corner begins the straight side, so both ends have the same
                // normal. Facets of a round corner have the normals of their own ends, while a
                // chamfer has that of its middle, 45 degrees into the corner, at both ends.
                if (step == steps)
                    facets.push_back({normal, normal});
                else if (isRound)
                    facets.push_back({normal, getDirection(getAngle(step + 1))});
                else
                    facets.push_back({getDirection(getAngle(0.5)), getDirection(getAngle(0.5))});
            }
        }
        const int count = static_cast<int>(rim.size() / 3);
        std::vector<int> triangles, ofWall, border = {0};
        QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
        QRT3DFaceGP* firstOfWall = nullptr;
        // Makes a face of what has been gathered and empties the lists for the next one. The face
        // has copied them, so they can be cleared. The first face is remembered, as the edge can
        // name only one for the wall.
        const auto addWall = [&] {
            const int floats = static_cast<int>(wall.size());
            auto* const face = new QRT3DFaceGP(wall.data(), floats, normals.data(), floats, ofWall.data(),
                                               static_cast<int>(ofWall.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                                               nullptr, nullptr, 0, Copies);
            body->AddGeomFace(face, new Look);
            firstOfWall = firstOfWall ? firstOfWall : face;
            wall.clear(), normals.clear(), ofWall.clear();
        };
        for (int i = 0; i < count; ++i) {
            // The place where the four vertices of this facet will begin, so it is read before
            // they are added: start at the top, start at the bottom, end at the top, end at the
            // bottom, at a, a + 3, a + 6 and a + 9. Facets don't share vertices, since their
            // normals differ.
            const int next = (i + 1) % count, a = static_cast<int>(wall.size());
            border.push_back(3 * next);
            if (i > 1)
                triangles.insert(triangles.end(), {0, 3 * i - 3, 3 * i});
            for (const int end : {0, 1})
                for (const float z : {0.f, -3.f}) {
                    const float* const point = &rim[3 * (end == 0 ? i : next)];
                    wall.insert(wall.end(), {point[0], point[1], z});
                    normals.insert(normals.end(), facets[i][end].begin(), facets[i][end].end());
                }
            ofWall.insert(ofWall.end(), {a, a + 3, a + 9, a, a + 9, a + 6});
            if (hasFaceForEachFacet)
                addWall();
        }
        if (!hasFaceForEachFacet)
            addWall();
        const float up[] = {0, 0, 1};
        auto* const top =
            new QRT3DPlanarFaceGP(rim.data(), 3 * count, up, triangles.data(), count - 2, nullptr, 0, nullptr, nullptr,
                                  0, nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
        body->AddGeomFace(top, new Look);
        body->AddGeomEdge(new QRT3DEdgeGP(top, isWallKnown ? firstOfWall : nullptr, border.data(), count + 1));
        auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
        body->Destroy();
        // Chamfers alone leave nothing to refine, so no rep is made. Two round corners are enough
        // to get one, and then the chamfers beside them have to stay flat.
        EXPECT_EQ(rep != nullptr, areTwoRound) << what;
        if (!rep)
            continue;
        rep->SetBoundingElement({{0, 0, 0}, 50, 0});
        float error = 0;
        const auto check = [&](const Mesh& mesh) {
            for (const auto& [side, unused] : mesh.sides) {
                const Mesh::Point& p = side.first;
                const float x = std::abs(p[0]) - InnerX, y = std::abs(p[1]) - InnerY;
                const bool isRound = p[0] * p[1] < 0;
                // Each kind of place gives 8 in its own way. On a straight side one part is
                // negative and the greater counts; in a round corner it is the distance; on a
                // chamfer it is the sum, as (44, 20) gives 4 + 4.
                const float beyond = x < 0 || y < 0 ? std::max(x, y) : isRound ? std::hypot(x, y) : x + y;
                error = std::max(error, std::abs(beyond - Corner));
            }
        };
        const Mesh near = Refine(*rep, {1, 2, 40});
        // Before refinement the top has count - 2 triangles and the wall 2 * count, so 3 * count -
        // 2 in all. More than that shows that something was cut.
        EXPECT_GT(near.triangleCount, std::size_t(3 * count - 2)) << what;
        check(near);
        EXPECT_LT(error, 0.05f) << what << ", refined";
        const Copy copy(*rep);
        check(copy.mesh);
        EXPECT_LT(error, 0.05f) << what << ", copied";
        rep->Destroy();
    }
}

/// Sides of triangles run from the plate's corners to its bore, some of them nearly as tangents. Between the coarse bore and the
/// plate's sides there is no room for others.
TEST(RefinedBodies, AreNotFoldedRoundBores)
{
    struct Case
    {
        int steps;
        float half;
        // Shifts which points of the bore the triangles at each corner reach. With -1 or 1 they go
        // one point past the near quarter on one side, so that some sides almost touch the circle
        // and are the first to be crossed when it is rounded.
        int turn;
        double start; // in steps
    } cases[] = {{24, 20, -1, 0}, {24, 20, 0, 0}, {24, 20, 1, 0}, {12, 15.3f, -1, 0.5}, {12, 15.3f, 0, 0.5}};
    constexpr float Bore = 15, Depth = 5;
    for (const auto& [steps, half, turn, start] : cases) {
        const std::string what = std::to_string(steps) + " sides, turned by " + std::to_string(turn);
        Floats points = {half, half, 0, -half, half, 0, -half, -half, 0, half, -half, 0}, wallPoints, wallNormals;
        std::vector<int> triangles, wallTriangles, rim;
        // The four corners come before the bore in the list of points. Adding steps first keeps
        // the remainder from being negative: with 24 sides, step -1 is the last point, at 3 * (4 +
        // 23) = 81.
        const auto getPlace = [steps = steps](int step) { return 3 * (4 + (step + steps) % steps); };
        for (int i = 0; i < steps; ++i) {
            const double angle = 2 * std::numbers::pi * (i + start) / steps;
            const float x = float(std::cos(angle)), y = float(std::sin(angle));
            points.insert(points.end(), {Bore * x, Bore * y, 0});
            rim.push_back(getPlace(i));
            wallPoints.insert(wallPoints.end(), {Bore * x, Bore * y, 0, Bore * x, Bore * y, -Depth});
            wallNormals.insert(wallNormals.end(), {-x, -y, 0, -x, -y, 0});
            const int here = 6 * i, next = 6 * ((i + 1) % steps);
            wallTriangles.insert(wallTriangles.end(), {here, next, here + 3, next, next + 3, here + 3});
        }
        rim.push_back(rim.front());
        // Each corner has a fan of triangles to a quarter of the bore, and one more triangle fills
        // the space up to the next corner. The next fan begins with the point where this one
        // ended, so the plate has no gap: steps + 4 triangles.
        for (int corner = 0; corner < 4; ++corner) {
            const int first = steps / 4 * corner + turn, last = first + steps / 4;
            for (int i = first; i < last; ++i)
                triangles.insert(triangles.end(), {3 * corner, getPlace(i + 1), getPlace(i)});
            triangles.insert(triangles.end(), {3 * corner, 3 * ((corner + 1) % 4), getPlace(last)});
        }
        const float up[] = {0, 0, 1};
        QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
        auto* const plate = new QRT3DPlanarFaceGP(points.data(), static_cast<int>(points.size()), up, triangles.data(),
                                                  static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr,
                                                  0, nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
        auto* const wall =
            new QRT3DFaceGP(wallPoints.data(), static_cast<int>(wallPoints.size()), wallNormals.data(),
                            static_cast<int>(wallNormals.size()), wallTriangles.data(),
                            static_cast<int>(wallTriangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr,
                            nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals);
        body->AddGeomFace(plate, new Look);
        body->AddGeomFace(wall, new Look);
        body->AddGeomEdge(new QRT3DEdgeGP(plate, wall, rim.data(), steps + 1));
        auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
        body->Destroy();
        ASSERT_TRUE(rep);
        rep->SetBoundingElement({{0, 0, 0}, 30, 0});
        const Mesh near = Refine(*rep, {1, 2, 20});
        // The list holds three places for each triangle, so for 24 sides its size is 84. The plate
        // and the wall have 28 + 48 = 76 triangles to begin with, so more than the size means that
        // they were cut.
        EXPECT_GT(near.triangleCount, triangles.size()) << what;
        const Copy copy(*rep);
        EXPECT_EQ(copy.strayEdges, 0) << what;
        for (const Mesh& mesh : {near, copy.mesh}) {
            // The plate faces up in full. A triangle that faces down would be one that the rounded
            // bore has pushed over its neighbour.
            EXPECT_EQ(mesh.downCount, 0u) << what;
            // Of the sides that lie at z = 0, only the plate's four outer ones may lack an
            // opposite. A crack along the bore would raise the number, and so would a cut in one
            // of the outer sides.
            EXPECT_EQ(std::ranges::count_if(mesh.sides,
                                            [&](const auto& side) {
                                                const auto& [from, to] = side.first;
                                                return from[2] == 0 && to[2] == 0 && !mesh.sides.contains({to, from});
                                            }),
                      4)
                << what << ": cracks along the bore";
        }
        rep->Destroy();
    }
}

/// Without a look of its own it is black, and hidden by faces.
TEST(RefinedBodies, ShowSmoothEdgesAsTheirBodyDoes)
{
    QRTSurfacicRep* const body = MakeCylinder(12, false);
    int seam[] = {0, 3};
    // Face 0 is given on both sides of the edge, and the look is null. What the rep shows is then
    // expected to come from the body's look for the whole set, so the body has to live until the
    // comparison below.
    body->AddGeomElt(QRTGeomSmoothEdges, new QRT3DEdgeGP(body->GeomFace(0), body->GeomFace(0), seam, 2), nullptr);
    auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
    const QRTVizPrimitiveSet* const edges = rep->GetSet(QRTVizBlendedEdges);
    ASSERT_TRUE(edges);
    EXPECT_EQ(*edges->GetGraphicAttributeSet(0u), body->GetLookOfSet(QRTGeomSmoothEdges));
    rep->Destroy();
    body->Destroy();
}

TEST(RefinedBodies, KeepWhatTheirBodyHasBesideItsShape)
{
    QRTSurfacicRep* const body = MakeCylinder(12, true);
    auto* const material = new QRTGraphicMaterial;
    body->SetGraphicMaterial(material);
    // Values that a new body is unlikely to have are chosen, so that one that isn't carried over
    // shows up in the checks.
    body->SetMaterialInheritance(1);
    body->SetLayerNumber(5);
    body->SetGeometricModelId(77);
    body->SetInheritanceMode(QRTInheritance::Color);
    auto* const rep = static_cast<QRT3DRep*>(QRTMakeUVRep(*body));
    EXPECT_EQ(rep->GetGraphicMaterial(), material);
    EXPECT_EQ(rep->GetMaterialInheritance(), 1);
    EXPECT_EQ(rep->GetLayerNumber(), 5);
    EXPECT_EQ(rep->GetGeometricModelId(), 77u);
    EXPECT_EQ(rep->GetInheritanceMode(), body->GetInheritanceMode());
    // The body goes before the rep that was made from it, so the rep can't depend on it while it
    // is destroyed.
    body->Destroy();
    rep->Destroy();
}

TEST(RefinedBodies, KeepThePictureOnOneOfTheirFaces)
{
    QRTSurfacicRep* const body = MakeCylinder(12, false);
    body->SetEditMode(1);
    QRT3DFaceGP* const top = body->GeomFace(2);
    const QRTVizVertexBuffer& own = *top->GetVertexBuffer();
    Floats coordinates;
    for (unsigned i = 0; i < own.GetNumberOfVertices(); ++i)
        coordinates.insert(coordinates.end(), {own.GetVertices()[3 * i] / Radius, own.GetVertices()[3 * i + 1]});
    top->SetTextureCoordinates(coordinates.data(), 2, QRTViz3DFaceVertexBuffer::CopyTextures);

    auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
    const QRTVizVertexBuffer& joined = *rep->GetVertexBuffer();
    ASSERT_TRUE(joined.GetTextures());
    const QRTViz3DFaceTrianglesIterator triangles(
        static_cast<QRTViz3DFace*>(rep->GetSet(QRTVizFaces)->GetPrimitive(2)));
    for (unsigned k = 0; k < triangles.GetNbIndices(); ++k) {
        // The coordinates go in as two for each vertex but stand in the joined buffer as three, so
        // both lists are read with the same step of 3.
        const float *const point = joined.GetVertices() + 3 * triangles.GetIndex(k), *const texture =
                                                                                         joined.GetTextures() +
                                                                                         3 * triangles.GetIndex(k);
        EXPECT_EQ(std::pair(texture[0], texture[1]), std::pair(point[0] / Radius, point[1])) << "corner " << k;
    }
    rep->Destroy();
    body->Destroy();
}

/// A body of two faces that meet along two edges: each covers half of `u` from 0 to 1.
struct RoundShape
{
    const char* what;
    std::function<QRTMathPointf(float u, float v)> at;
    std::function<QRTMathVectorf(float u, float v)> normal;
    std::function<float(const Mesh::Point&)> distance; // from the exact surface
    bool isOpen;                                       // at both ends of v

    static constexpr int Rows = 12, Columns = 8;

    QRTSurfacicRep* Make() const
    {
        constexpr char Copies = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
        auto* const body = QRTSurfacicRep::CreateRep();
        QRT3DFaceGP* faces[2];
        for (const int half : {0, 1}) {
            Floats points, normals;
            std::vector<int> triangles;
            for (int row = 0; row <= Rows / 2; ++row)
                for (int column = 0; column <= Columns; ++column) {
                    // The second half runs on to row 12, which the remainder turns into row 0. So
                    // u is exactly 0 there, as in the first row of the first half, and the two
                    // faces meet in the very same floats and not in nearly equal ones.
                    const float u = static_cast<float>((row + half * Rows / 2) % Rows) / Rows,
                                v = static_cast<float>(column) / Columns;
                    const QRTMathPointf point = at(u, v);
                    const QRTMathVectorf direction = normal(u, v);
                    points.insert(points.end(), {point.x, point.y, point.z});
                    normals.insert(normals.end(), {direction.x, direction.y, direction.z});
                }
            // Leaves out triangles that have two corners in the same place. At a pole of a sphere
            // a whole column falls into one point, and one triangle of each square there would
            // have no area.
            const auto add = [&](int a, int b, int c) {
                const auto isSame = [&](int i, int k) {
                    return std::equal(&points[3 * i], &points[3 * i] + 3, &points[3 * k]);
                };
                if (!isSame(a, b) && !isSame(b, c) && !isSame(c, a))
                    triangles.insert(triangles.end(), {3 * a, 3 * b, 3 * c});
            };
            for (int row = 0; row < Rows / 2; ++row)
                for (int column = 0; column < Columns; ++column) {
                    // Vertices are numbered row by row with 9 in each: row 1, column 2 is 11, and
                    // the one in the next row is 20. The two triangles of a square share the
                    // diagonal from a to b + 1.
                    const int a = row * (Columns + 1) + column, b = a + Columns + 1;
                    add(a, b, b + 1);
                    add(a, b + 1, a + 1);
                }
            const int floats = static_cast<int>(points.size());
            faces[half] = new QRT3DFaceGP(points.data(), floats, normals.data(), floats, triangles.data(),
                                          static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                                          nullptr, nullptr, 0, Copies);
            body->AddGeomFace(faces[half], new Look);
        }
        // The two faces meet along the first and the last row of the first one, at u = 0 and u =
        // 0.5. The border uses the numbers of that face.
        for (const int row : {0, Rows / 2}) {
            std::vector<int> border;
            for (int column = 0; column <= Columns; ++column)
                border.push_back(3 * (row * (Columns + 1) + column));
            body->AddGeomEdge(new QRT3DEdgeGP(faces[0], faces[1], border.data(), Columns + 1));
        }
        body->SetGeomSag(0.3f);
        body->SetEditMode(0);
        return body;
    }

    void Expect(const Mesh& mesh, const std::string& how) const
    {
        std::size_t open = 0;
        float error = 0;
        const QRTMathPointf low = at(0, 0), high = at(0, 1);
        for (const auto& [side, count] : mesh.sides) {
            // A shape with open ends has sides there that belong to one triangle only. Such a side
            // is allowed only if both of its points are within 0.3 of the height of an end; one
            // that leads away from the rim still counts as a crack.
            const auto isAtEnd = [&](const Mesh::Point& p) {
                return isOpen && (std::abs(p[2] - low.z) < 0.3f || std::abs(p[2] - high.z) < 0.3f);
            };
            open += !mesh.sides.contains({side.second, side.first}) && !(isAtEnd(side.first) && isAtEnd(side.second));
            error = std::max(error, std::abs(distance(side.first)));
        }
        EXPECT_EQ(open, 0u) << what << ", " << how;
        EXPECT_LT(error, 0.12f) << what << ", " << how << ": points in between lie on the surface, or nearly so";
    }
};

TEST(RefinedBodies, OfRoundShapesHaveNoCracks)
{
    constexpr float Turn = 2 * std::numbers::pi_v<float>, Ring = 8, Tube = 3;
    const auto around = [](float angle, float radius, float z) {
        return QRTMathVectorf(radius * std::cos(angle), radius * std::sin(angle), z);
    };
    const auto add = [](const QRTMathVectorf& v) { return QRTMathPointf() + v; };
    const auto onSphere = [&](float u, float v) {
        const float angle = Turn / 2 * (v - 0.5f);
        // The poles are given outright. The cosine of a quarter turn isn't exactly 0 in floats, so
        // each row would otherwise have a pole of its own, and the body would be open there.
        return v == 0 || v == 1 ? QRTMathPointf(0, 0, v == 0 ? -Ring : Ring)
                                : add(around(Turn * u, Ring * std::cos(angle), Ring * std::sin(angle)));
    };
    const auto fromSphere = [&](const Mesh::Point& p) { return std::hypot(p[0], p[1], p[2]) - Ring; };
    const RoundShape shapes[] = {
        {"a torus",
         [&](float u, float v) {
             // The last column takes the angle 0 in place of a full turn, because the sine of a
             // float near 2 pi isn't 0. Only so does the tube close on the same floats it began
             // with.
             const float angle = v == 1 ? 0 : Turn * v;
             return add(around(Turn * u, Ring + Tube * std::cos(angle), Tube * std::sin(angle)));
         },
         [&](float u, float v) {
             const float angle = v == 1 ? 0 : Turn * v;
             return around(Turn * u, std::cos(angle), std::sin(angle));
         },
         [&](const Mesh::Point& p) { return std::hypot(std::hypot(p[0], p[1]) - Ring, p[2]) - Tube; }, false},
        {"a sphere", onSphere,
         [&](float u, float v) {
             const float angle = Turn / 2 * (v - 0.5f);
             return v == 0 || v == 1 ? QRTMathVectorf(0, 0, v == 0 ? -1.f : 1.f)
                                     : around(Turn * u, std::cos(angle), std::sin(angle));
         },
         fromSphere, false},
        {"a sphere with a normal for each triangle at its poles", onSphere,
         [&](float u, float v) {
             // Keeping v off 0 and 1 keeps the normal slanted at the poles, at 88.2 degrees where
             // v is 0.01. It then depends on u, so vertices in the same place have different
             // normals, and the surface has to stay closed there even so.
             const float angle = Turn / 2 * (std::clamp(v, 0.01f, 0.99f) - 0.5f);
             return around(Turn * u, std::cos(angle), std::sin(angle));
         },
         fromSphere, false},
        {"a cone", [&](float u, float v) { return add(around(Turn * u, Ring - 5 * v, 5 * v)); },
         [&](float u, float) { return around(Turn * u, std::sqrt(0.5f), std::sqrt(0.5f)); },
         [&](const Mesh::Point& p) { return (std::hypot(p[0], p[1]) + p[2] - Ring) * std::sqrt(0.5f); }, true},
        {"a vase", [&](float u, float v) { return add(around(Turn * u, Ring + 2 * std::sin(6 * v), 15 * v)); },
         [&](float u, float v) {
             // The radius is 8 + 2 sin(6v) at the height 15v, so it grows by 12 cos(6v) / 15 for
             // each unit of z. The normal has that slope with the opposite sign: at v = 0 it is
             // (1, -0.8) before it is scaled.
             QRTMathVectorf normal = around(Turn * u, 1, -12 * std::cos(6 * v) / 15);
             normal.Normalize();
             return normal;
         },
         [&](const Mesh::Point& p) { return std::hypot(p[0], p[1]) - Ring - 2 * std::sin(6 * p[2] / 15); }, true},
    };
    for (const RoundShape& shape : shapes) {
        QRTSurfacicRep* const body = shape.Make();
        auto* const rep = static_cast<QRTVizUV3DRep*>(QRTMakeUVRep(*body));
        ASSERT_TRUE(rep) << shape.what;
        std::size_t least = 0;
        for (const QRTMathPointf& eye : {QRTMathPointf(13, 1, 2), {0, 3, 20}, {30, -40, 25}, {4000, 0, 500}}) {
            const Mesh mesh = Refine(*rep, eye);
            shape.Expect(mesh, "seen from " + std::to_string(eye.x));
            // The far eye has to stay the last in the list: its count replaces what was gathered
            // before, and the check after the loop compares with it.
            least = eye.x > 1000 ? mesh.triangleCount : std::max(least, mesh.triangleCount);
            if (eye.x > 1000) {
                // 12 rows of 8 squares with two triangles each make 192. The spheres begin with
                // 168, as 12 triangles without area were left out at each pole.
                EXPECT_LE(mesh.triangleCount, std::size_t{2 * RoundShape::Rows * RoundShape::Columns}) << shape.what;
            }
        }
        EXPECT_GT(Refine(*rep, {13, 1, 2}).triangleCount, 4 * least) << shape.what << " is fine where it is near";
        rep->SetBoundingElement({{0, 0, 0}, 12, 0});
        const Copy copy(*rep);
        shape.Expect(copy.mesh, "copied");
        EXPECT_EQ(copy.strayEdges, 0) << shape.what;
        rep->Destroy();
        body->Destroy();
    }
}

// The using declarations make Explode and the constructor public here, so the test can run that
// one step on a rep put together by hand.
struct ExplodingRep : QRTVizUV3DRep
{
    using QRTVizUV3DRep::Explode;
    using QRTVizUV3DRep::QRTVizUV3DRep;
};

TEST(RefinedBodies, GiveEachFaceVerticesOfItsOwn)
{
    // Two triangles over four vertices, and the edge between them.
    const float points[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}, normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
    auto* const buffer = new QRTVizOptimizedVertexBuffer(4, 4, points, normals, nullptr, 0, nullptr, nullptr);
    // Here the numbers count vertices, not floats. The diagonal from 0 to 2 is the side that both
    // triangles have, so those two vertices are the shared ones.
    const unsigned corners[2][3] = {{0, 1, 2}, {0, 2, 3}}, diagonal[] = {0, 2};
    QRTVizUV3DFace* faces[2];
    auto* const edge = new QRTVizUV3DEdge(diagonal, 2, Index32, 1, 1, 1, 0);
    for (int i = 0; i < 2; ++i) {
        faces[i] = new QRTVizUV3DFace(corners[i], 1, nullptr, 0, nullptr, nullptr, 0, nullptr, Index32, nullptr, 1);
        faces[i]->SetNumberOfEdges(1);
        faces[i]->AddEdge(edge);
        faces[i]->SetId(7 + i);
    }
    edge->SetAdjacentFaces(faces[0], faces[1]);
    edge->SetId(42);
    // The sets and their arrays are made with new and handed to the rep; nothing in the test frees
    // them. The buffer is different: it is counted, and the test gives up its own reference once
    // the rep has been made.
    auto** const sets = new QRTVizPrimitiveSet* [2] {
        new QRTVizPrimitiveSet(
            2, new QRTVizPrimitive* [2] { faces[0], faces[1] }, QRTVizFaces, 0),
            new QRTVizPrimitiveSet(
                1, new QRTVizPrimitive* [1] { edge }, QRTVizEdges, 0)
    };
    auto* const rep = new ExplodingRep(buffer, 2, sets);
    buffer->Release();
    unsigned index = 9;
    EXPECT_EQ(rep->GetIndex(42, index), S_OK);
    // Places are counted through the sets in order: the two faces are 0 and 1, so the edge is 2.
    // The start value 9 would show a call that succeeds without writing.
    EXPECT_EQ(index, 2u);
    EXPECT_EQ(rep->GetIndex(1, index), E_FAIL);

    EXPECT_EQ(rep->Explode(), S_OK);
    // The two shared vertices are repeated: 3 for each face, 6 in all. The first face has 0 to 2
    // and the second 3 to 5, so the ranges no longer overlap.
    EXPECT_EQ(rep->GetVertexBuffer()->GetNumberOfVertices(), 6u);
    EXPECT_EQ(faces[0]->GetMaxIndex(), 2u);
    EXPECT_EQ(faces[1]->GetMinIndex(), 3u);
    for (QRTVizUV3DFace* const face : faces) {
        const void* indices;
        unsigned count, type;
        edge->GetIndicesInFace(face, indices, count, type);
        const PackedIndices list(const_cast<void*>(indices), type, count);
        for (unsigned i = 0; i < 2; ++i) {
            const float* const point = rep->GetVertexBuffer()->GetVertices() + 3 * list.Get(i);
            // The diagonal runs from (0, 0) to (1, 1), so both coordinates of its point i equal i.
            // The edge has to find the same two points in each face, though under numbers of that
            // face's own.
            EXPECT_EQ(Floats(point, point + 2), Floats(2, static_cast<float>(i)));
            EXPECT_GE(list.Get(i), face->GetMinIndex());
            EXPECT_LE(list.Get(i), face->GetMaxIndex());
        }
    }
    QRTVizVertexBuffer* const exploded = rep->GetVertexBuffer();
    // Once the faces have vertices of their own, another call succeeds and changes nothing: the
    // buffer is still the same object.
    EXPECT_EQ(rep->Explode(), S_OK);
    EXPECT_EQ(rep->GetVertexBuffer(), exploded);
    rep->Destroy();
}

// --- Curves ----------------------------------------------------------------------------------------------------------

TEST(RefinedCurves, AreCutWhereTheyAreSeenToBend)
{
    Floats points;
    for (int i = 0; i <= 8; ++i) {
        const double angle = std::numbers::pi * i / 8;
        points.insert(points.end(), {float(Radius * std::cos(angle)), float(Radius * std::sin(angle)), 0});
    }
    QRTVizUV3DCanonicalLine line(points.data(), 9, 1, 1, 0);
    const auto circle = QRTMake<QRTUVCircle>(QRTMathPointf(), QRTMathDirectionf(0, 0, 1), Radius);
    line.SetGeometry(circle.Get());

    struct Pieces
    {
        std::vector<std::pair<unsigned, unsigned>> found; // number of points, topology
        float greatestError = 0;
    } pieces;
    const auto take = [](void* client, QRTRefinementEngine::BarsCBData& bars) {
        auto& pieces = *static_cast<Pieces*>(client);
        pieces.found.push_back({bars.count, bars.topology});
        // Only pieces without indices are measured, since their points follow one another in the
        // array. The number and the kind are recorded for the others too.
        for (unsigned i = 0; !bars.indices && i < bars.count; ++i)
            pieces.greatestError = std::max(pieces.greatestError,
                                            std::abs(std::hypot(bars.points[3 * i], bars.points[3 * i + 1]) - Radius));
    };
    const auto engine = QRTRef<QRTRefinementEngine>::Take(QRTRefinementEngine::GetEngine(QRTUsualEngine, QRTOwnEngine));
    const auto refine = [&](const QRTMathPointf& eye) {
        // Empties what the last call left, so that each check sees only its own pieces. The
        // viewpoint and viewport live no longer than this call, which is why both are set again
        // each time before RefineLine.
        pieces = {};
        QRT3DViewpoint view(eye, QRTMathDirectionf(0, 0, -1), {0, 1, 0}, 0.1f, 1000, QRTPerspectiveProjection, 1);
        QRT3DViewport everywhere;
        engine->SetViewpoint(&view);
        engine->SetViewport(&everywhere);
        return engine->RefineLine(&line);
    };
    EXPECT_EQ(refine({0, 0, 10}), E_FAIL) << "nobody takes the pieces";
    engine->SetBarsCallback(take, &pieces);
    engine->SetScale(0.002f);
    engine->SetQuality(4);
    EXPECT_EQ(refine({0, 0, 10}), S_OK);
    // One piece for each of the 8 chords between the 9 points. A chord over 22.5 degrees is off by
    // about 0.19 in its middle, so the error below 0.01 shows that the new points lie on the
    // circle.
    EXPECT_EQ(pieces.found.size(), 8u);
    EXPECT_LT(pieces.greatestError, 0.01f);
    // Failure tells the caller to draw the line as it is, and nothing goes through the callback.
    EXPECT_EQ(refine({0, 0, 5000}), E_FAIL) << "fine as it is";
    EXPECT_THAT(pieces.found, ElementsAre());
    // The eye is at z = -5 and looks down, with the curve above it. Success without any piece
    // means that there is nothing to draw. A caller must not mix this up with the failure before,
    // or it would draw the whole line.
    EXPECT_EQ(refine({0, 0, -5}), S_OK) << "behind the eye";
    EXPECT_THAT(pieces.found, ElementsAre());
}

} // namespace
