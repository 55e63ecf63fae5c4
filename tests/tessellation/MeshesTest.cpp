// Meshes: strips and fans, coarser levels, and what is measured of them.

#include "geometry/QRT4x4Matrix.h"
#include "geometry/QRTGeometricPredicates.h"
#include "looks/QRTMappingOperator.h"
#include "mathematics/QRTMathDirection.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "system/QRTRef.h"
#include "tessellation/Cylinder.h"
#include "tessellation/Decimation.h"
#include "tessellation/MeetingNormals.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVisMeshServices.h"
#include "tessellation/StripAndFanStructure.h"

#include <gmock/gmock.h>

#include <chrono>
#include <cmath>
#include <map>
#include <numbers>
#include <set>

using testing::ElementsAre;

namespace {

// Owns the arrays that a StripAndFanStructure merely points to. A triangle's corner is the place
// of its x in the float array, so it's a multiple of 3 and not the number of a vertex.
struct Mesh
{
    std::vector<float> vertices, normals;
    std::vector<int> triangles;

    // Hands back the place of the new vertex as triangles expect it: 0 for the first, 3 for the
    // second, 6 for the third. Points and normals grow together, so one place serves both arrays.
    int Add(float x, float y, float z, float nx, float ny, float nz)
    {
        vertices.insert(vertices.end(), {x, y, z});
        normals.insert(normals.end(), {nx, ny, nz});
        return static_cast<int>(vertices.size()) - 3;
    }
    // The result borrows the vectors' storage. It's good only while this mesh lives and gets no
    // more vertices or triangles, as growth may move the arrays.
    StripAndFanStructure Get()
    {
        StripAndFanStructure mesh;
        mesh.vertices = vertices.data();
        // Both sizes count floats: four vertices give 12. Only the number of triangles is divided
        // by 3.
        mesh.verticesSize = mesh.normalsSize = static_cast<int>(vertices.size());
        mesh.normals = normals.data();
        mesh.triangles = triangles.data();
        mesh.nbTriangles = static_cast<int>(triangles.size()) / 3;
        return mesh;
    }
};

// The flags ask for copies of points and normals. Callers need that:
// WaitUntilOtherColorsCantBeSeen lets its grid go out of scope while the body is still in use.
QRT3DFaceGP* MakeFace(Mesh& mesh)
{
    return new QRT3DFaceGP(mesh.vertices.data(), static_cast<int>(mesh.vertices.size()), mesh.normals.data(),
                           static_cast<int>(mesh.normals.size()), mesh.triangles.data(),
                           static_cast<int>(mesh.triangles.size()) / 3, nullptr, 0, nullptr, nullptr, 0, nullptr,
                           nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals);
}

// No two triangles share a vertex here, though neighbours have equal points. A grid of 2 by 3 has
// 6 cells, 12 triangles and 36 vertices, but just 3 * 4 = 12 different points. Whoever wants
// connected triangles has to find equal points first.
Mesh MakeGrid(int columns, int rows)
{
    Mesh grid;
    const auto corner = [&](int x, int y) {
        grid.triangles.push_back(grid.Add(static_cast<float>(x), static_cast<float>(y), 0, 0, 0, 1));
    };
    // Both triangles of a cell run counterclockwise seen from above, in agreement with the normal
    // (0, 0, 1). Tests that add up signed areas or count turned triangles rely on this.
    for (int x = 0; x < columns; ++x)
        for (int y = 0; y < rows; ++y)
            for (const auto& [dx, dy] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 0}, {1, 1}, {0, 1}})
                corner(x + dx, y + dy);
    return grid;
}

/// Round one axis and round its own: no border, and curved everywhere.
Mesh MakeRing(int steps)
{
    // Large is the distance from the axis to the middle of the tube, Small the radius of the tube.
    // AreClosedAndLieWithinTheirError repeats them as 50 and 20, so change both places together.
    constexpr float Large = 50, Small = 20;
    Mesh ring;
    // One counter stands for two: i / steps goes round the axis and i % steps round the tube. With
    // 150 steps, vertex 151 is one step on in both directions.
    for (int i = 0; i < steps * steps; ++i) {
        const float turn = 2 * std::numbers::pi_v<float> / static_cast<float>(steps), a = turn * float(i / steps),
                    b = turn * float(i % steps);
        const float nx = std::cos(b) * std::cos(a), ny = std::cos(b) * std::sin(a), nz = std::sin(b);
        ring.Add(Large * std::cos(a) + Small * nx, Large * std::sin(a) + Small * ny, Small * nz, nx, ny, nz);
    }
    for (int i = 0; i < steps * steps; ++i) {
        // Both remainders lead back to the start, so the surface closes without doubled vertices.
        // With 150 steps the last vertex is 22499, and its place(1, 1) is 3 * (0 * 150 + 0) = 0.
        const auto place = [&](int da, int db) {
            return 3 * ((i / steps + da) % steps * steps + (i % steps + db) % steps);
        };
        for (const int corner : {place(0, 0), place(1, 0), place(1, 1), place(0, 0), place(1, 1), place(0, 1)})
            ring.triangles.push_back(corner);
    }
    return ring;
}

// Adds up loose triangles, strips and fans. A strip or fan of n corners holds n - 2 triangles, as
// each corner after the second adds one: 8 corners make 6.
int CountTriangles(const StripAndFanStructure& mesh)
{
    int count = mesh.nbTriangles;
    for (int i = 0; i < mesh.nbStrips; ++i)
        count += mesh.stripLengths[i] - 2;
    for (int i = 0; i < mesh.nbFans; ++i)
        count += mesh.fanLengths[i] - 2;
    return count;
}

TEST(StripsAndFans, HoldTheSameTrianglesOverFewerVertices)
{
    Mesh grid = MakeGrid(2, 3), two = MakeGrid(1, 1), round;
    // Corner -1 is the middle, where the size of 0 cancels the angle. Corner 6 becomes 0 by the
    // remainder, so the last triangle ends on exactly the floats where the first began. Taking the
    // cosine of a full turn instead could differ by rounding and leave the fan open, with 8
    // vertices and not 7.
    for (int i = 0; i < 6; ++i)
        for (const int corner : {-1, i, i + 1}) {
            const float angle = std::numbers::pi_v<float> / 3 * static_cast<float>(corner % 6);
            const float size = corner < 0 ? 0.0f : 1.0f;
            round.triangles.push_back(round.Add(size * std::cos(angle), size * std::sin(angle), 0, 0, 0, 1));
        }
    // The expected vertices are the different points: 3 * 4 for the grid, 4 for the two triangles
    // that share a diagonal, and 6 on the rim with one in the middle for the fan.
    struct Case
    {
        const char* what;
        Mesh& mesh;
        int triangles, vertices, fans;
    } cases[] = {{"a grid", grid, 12, 12, 0}, {"two triangles", two, 2, 4, 0}, {"a closed fan", round, 6, 7, 1}};
    for (const Case& c : cases) {
        const StripAndFanStructure mesh = c.mesh.Get();
        StripAndFanStructure* made = nullptr;
        ASSERT_EQ(MakeStripAndFan(&mesh, &made), 1) << c.what;
        EXPECT_EQ(CountTriangles(*made), c.triangles) << c.what;
        EXPECT_EQ(made->verticesSize, 3 * c.vertices) << c.what;
        EXPECT_EQ(made->nbFans, c.fans) << c.what;
        // Takes the address of the pointer, since it has to set it to null as well as free the
        // structure.
        ClearStripAndFanStructure(&made);
        EXPECT_EQ(made, nullptr);
    }
    // Nothing can be made of a mesh without triangles, which the result 0 tells.
    StripAndFanStructure* none = nullptr;
    const StripAndFanStructure empty;
    EXPECT_EQ(MakeStripAndFan(&empty, &none), 0);
}

TEST(StripsAndFans, TakeThousandsOfTrianglesRoundOnePoint)
{
    // At this number, work that grows with the square of the triangles round a point would take 40
    // thousand million steps.
    constexpr int Corners = 200000;
    // Also serves as the radius, which keeps neighbours on the rim about 2 * pi = 6.3 apart
    // however many corners there are. They stay different points as floats.
    constexpr auto Size = static_cast<float>(Corners);
    for (const float slope : {0.f, 1.f}) { // a disc, and a cone whose tip has a normal for each side
        Mesh mesh;
        // Used by the disc alone. On the cone no triangle refers to it, because each side brings
        // its own vertex for the tip.
        const int middle = mesh.Add(0, 0, slope * Size, 0, 0, 1);
        // The corner may be a fraction, so that a tip vertex can look along the middle of its
        // side: i + 0.5 lies halfway between the two rim points. With slope 0 the normal is (0, 0,
        // 1). With slope 1 it leans outwards by 45 degrees and isn't of length 1.
        const auto add = [&](double corner, float distance, float z) {
            const double angle = 2 * std::numbers::pi * corner / Corners;
            const auto x = static_cast<float>(std::cos(angle)), y = static_cast<float>(std::sin(angle));
            return mesh.Add(distance * x, distance * y, z, slope * x, slope * y, 1);
        };
        // On the disc all triangles name the same middle vertex. On the cone each makes a new one,
        // at the same point but with another normal. The remainder brings the last side back to
        // exactly the first rim point.
        for (int i = 0; i < Corners; ++i)
            for (const int vertex : {slope == 0 ? middle : add(i + 0.5, 0, slope * Size), add(i, Size, 0),
                                     add((i + 1) % Corners, Size, 0)})
                mesh.triangles.push_back(vertex);
        const StripAndFanStructure given = mesh.Get();
        StripAndFanStructure* made = nullptr;
        // The time includes nothing but the making of strips and fans. The wide limit is meant for
        // growth with the square of the count, so smaller slowdowns pass unnoticed.
        const auto start = std::chrono::steady_clock::now();
        ASSERT_EQ(MakeStripAndFan(&given, &made), 1);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(60)) << slope;
        EXPECT_EQ(CountTriangles(*made), Corners);
        // Just the disc must become a single fan. How the cone is divided is left open, as its tip
        // has many normals, but its triangles have to be complete all the same.
        if (slope == 0) {
            EXPECT_EQ(made->nbFans, 1);
        }
        ClearStripAndFanStructure(&made);
    }
}

/// Where it meets itself, points have two places on it.
TEST(StripsAndFans, KeepATextureThatGoesRound)
{
    constexpr int Sides = 8;
    Mesh tube;
    std::vector<float> textures;
    // Goes one step further than there are sides, which gives 9 pairs of vertices for 8 sides. The
    // last pair repeats the first one's points and normals, by i % Sides, but has the texture
    // coordinate 1 where the first has 0.
    for (int i = 0; i <= Sides; ++i)
        for (const float z : {0.f, 1.f}) {
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i % Sides) / Sides;
            const float x = std::cos(angle), y = std::sin(angle);
            tube.Add(x, y, z, x, y, 0);
            textures.insert(textures.end(), {static_cast<float>(i) / Sides, z, 0});
        }
    // Vertex 2 * i is the lower one of a pair and 2 * i + 1 the upper one. The two triangles of a
    // side share the edge from 1 to 2, and the next side goes on from 2 and 3, so the whole tube
    // can be one strip.
    for (int i = 0; i < Sides; ++i)
        for (const int corner : {0, 2, 1, 1, 2, 3})
            tube.triangles.push_back(3 * (2 * i + corner));
    StripAndFanStructure mesh = tube.Get(), *made = nullptr;
    mesh.textureCoordinates = textures.data();
    ASSERT_EQ(MakeStripAndFan(&mesh, &made), 1);
    EXPECT_EQ(CountTriangles(*made), 2 * Sides);
    // All 18 vertices have to remain. Joining those at the seam by point and normal alone would
    // leave 16.
    EXPECT_EQ(made->verticesSize, mesh.verticesSize);
    ASSERT_EQ(made->nbStrips, 1);
    // Places in a strip count floats, and textures have three of them for each vertex, so the same
    // place finds the first coordinate. Neighbours may differ by an eighth at most. If the seam
    // had been joined, the last side would run from 7/8 back to 0.
    for (int i = 0; i + 1 < made->stripLengths[0]; ++i)
        EXPECT_LE(std::abs(made->textureCoordinates[made->strips[i]] - made->textureCoordinates[made->strips[i + 1]]),
                  1.f / Sides);
    ClearStripAndFanStructure(&made);
}

// Compares the search in MeetingNormals with a plain look at each normal, after each one that's
// added. The plain list has to keep the same order, as places and ties depend on it.
TEST(StripsAndFans, TakeTheNormalThatSuitsATriangleBest)
{
    QRTInternal::MeetingNormals normals;
    std::vector<QRTMathVectorf> all;
    // Gives the same sequence in each run. The first number is 41, which makes (41 % 21 - 10, 41 /
    // 21 - 10, 0 - 10) = (10, -9, -10). Whole coordinates from -10 to 10 make equal products
    // frequent.
    auto make = [number = 0]() mutable { // on a grid, so that several suit as well
        number = (number * 73 + 41) % 9973;
        return QRTMathVectorf(static_cast<float>(number % 21 - 10), static_cast<float>(number / 21 % 21 - 10),
                              static_cast<float>(number / 441 % 21 - 10));
    };
    for (int i = 0; i < 2000; ++i) {
        // The normal is drawn before the direction, so the sequence is fixed. Each fiftieth
        // direction is a default one and draws no number.
        const QRTMathVectorf normal = make(), direction = i % 50 ? make() : QRTMathVectorf();
        // Add tells the place of the normal. If that's the size of the list, the normal was new; a
        // smaller place means that an equal one was there already. Different normals are at least
        // 1 apart, so the tolerance joins equal ones alone.
        if (normals.Add(normal, 1e-6f) == all.size())
            all.push_back(normal);
        // Fails both ways: with 0 if a new normal was taken for a known one, with 2 if a known one
        // was added again.
        EXPECT_EQ(std::ranges::count(all, normal), 1);
        // Of several equal maxima, max_element gives the first. GetNearest must therefore prefer
        // the normal that was added earliest.
        EXPECT_EQ(normals.GetNearest(direction),
                  *std::ranges::max_element(all, {}, [&](const QRTMathVectorf& n) { return n * direction; }));
    }
}

// Corners of a strip alternate in direction, so whoever takes it apart has to swap two of them in
// every second triangle. This goes the whole way, from loose triangles to strips and back.
TEST(StripsAndFans, LookWhereTheirTrianglesLooked)
{
    Mesh grid = MakeGrid(20, 20);
    QRT3DFaceGP* const face = QRTVizCreate3DFaceGPWithStripsAndFansGeneration(
        grid.vertices.data(), static_cast<int>(grid.vertices.size()), grid.normals.data(),
        static_cast<int>(grid.normals.size()), grid.triangles.data(), static_cast<int>(grid.triangles.size()) / 3, 0);
    ASSERT_NE(face, nullptr);
    // Both must start empty. The function refuses to write over a list that's there, as the second
    // call below shows.
    unsigned count = 0, *places = nullptr;
    ASSERT_EQ(QRTVisMeshServices::TransformFaceIntoSimpleTriangles(face, count, places), S_OK);
    EXPECT_EQ(count, 800u);
    int allocated, size;
    float* points;
    face->GetVertices(&allocated, &points, &size);
    int turned = 0;
    for (unsigned i = 0; i < count; ++i) {
        // The places count floats, so they're added to the pointer without multiplying by 3.
        const QRTMathPointf a(points + places[3 * i]), b(points + places[3 * i + 1]), c(points + places[3 * i + 2]);
        // Upwards is the side where the grid looked. A triangle that lies the other way or has no
        // area gives z <= 0 and is counted.
        turned += ((b - a) ^ (c - a)).z <= 0;
    }
    EXPECT_EQ(turned, 0);
    // Gives back what GetVertices lent, so the points may not be read after this.
    face->ClearVertices(&allocated, &points, &size);
    EXPECT_EQ(QRTVisMeshServices::TransformFaceIntoSimpleTriangles(face, count, places), E_INVALIDARG) << "set already";
    // The list belongs to the caller, who frees it as an array.
    delete[] places;
    face->Release();
}

TEST(CoarserLevels, AreClosedAndLieWithinTheirError)
{
    // Has 22500 vertices and 45000 triangles.
    const Mesh ring = MakeRing(150);
    // MakeLevels counts vertices, not floats, so each place is divided by 3.
    std::vector<std::uint32_t> indices;
    for (const int place : ring.triangles)
        indices.push_back(static_cast<std::uint32_t>(place) / 3);
    // A ratio is the share that goes away, not the one that stays: 0.98 leaves about 900 of the
    // 45000 triangles. The tolerance below is 0.01 of the whole, or 450 triangles.
    const double ratios[] = {0.5, 0.9, 0.98};
    const std::vector<QRTInternal::CoarserMesh> levels = QRTInternal::MakeLevels({ring.vertices, indices}, ratios);
    ASSERT_EQ(levels.size(), 3u);
    float before = 0;
    for (std::size_t level = 0; level < levels.size(); ++level) {
        const std::vector<std::uint32_t>& found = levels[level].indices;
        EXPECT_NEAR(static_cast<double>(found.size()) / static_cast<double>(indices.size()), 1 - ratios[level], 0.01);
        // Starting at 0, this asks for an error above zero at the first level and a larger one at
        // each that follows.
        EXPECT_GT(levels[level].sag, before);
        before = levels[level].sag;

        // Sides are counted with their direction, so the same edge from a neighbour appears as a
        // different entry.
        std::map<std::pair<std::uint32_t, std::uint32_t>, int> sides;
        double worst = 0;
        for (std::size_t i = 0; i < found.size(); i += 3) {
            double middle[3] = {};
            for (int k = 0; k < 3; ++k) {
                ++sides[{found[i + k], found[i + (k + 1) % 3]}];
                for (int axis = 0; axis < 3; ++axis)
                    middle[axis] += ring.vertices[3 * found[i + k] + axis] / 3;
            }
            // Distance from the middle of a triangle to the exact surface: first how far it is
            // from the circle of radius 50 in the middle of the tube, then how much this differs
            // from the tube's radius of 20.
            worst = std::max(worst, std::abs(std::hypot(std::hypot(middle[0], middle[1]) - 50, middle[2]) - 20));
        }
        // The error is measured from the fine mesh, which itself lies a little inside the exact
        // ring. On the outer rim, at radius 70, a chord sinks by 70 * (1 - cos(pi / 150)), about
        // 0.015.
        EXPECT_LE(worst, levels[level].sag + 0.02) << "with what the ring lacks itself";
        // A closed surface uses each side once in each direction. A count of 2 means that two
        // triangles run the same way along it, so one is turned or too many meet there. A side
        // without its reverse is a border.
        for (const auto& [side, count] : sides) {
            ASSERT_EQ(count, 1);
            ASSERT_EQ(sides.count({side.second, side.first}), 1u) << "a hole";
        }
    }
}

// The grid has 3200 triangles and no shared vertices, so a level can stay connected only if equal
// points are recognized as one.
TEST(CoarserLevels, KeepTheCornersOfFlatParts)
{
    const Mesh grid = MakeGrid(40, 40);
    std::vector<std::uint32_t> indices;
    for (const int place : grid.triangles)
        indices.push_back(static_cast<std::uint32_t>(place) / 3);
    const double ratios[] = {0.99};
    const std::vector<QRTInternal::CoarserMesh> levels = QRTInternal::MakeLevels({grid.vertices, indices}, ratios);
    ASSERT_EQ(levels.size(), 1u);
    EXPECT_LT(levels[0].sag, 1e-4f);
    double area = 0;
    // The areas are signed: a turned triangle subtracts from the sum, and a lost corner makes it
    // smaller. Cutting off half a cell costs 0.5, which the tolerance of 0.1 doesn't allow.
    for (std::size_t i = 0; i < levels[0].indices.size(); i += 3) {
        const auto at = [&](int k) { return QRTMathPointf(grid.vertices.data() + 3 * levels[0].indices[i + k]); };
        area += ((at(1) - at(0)) ^ (at(2) - at(0))).z / 2;
    }
    EXPECT_NEAR(area, 1600, 0.1);
    // Here a number of triangles is given instead of ratios. At most 100 of them, or 300 indices,
    // may come out, but more than 10, although two would cover a flat square.
    const QRTInternal::CoarserMesh rough = QRTInternal::MakeCoarseLevel({grid.vertices, indices}, 100);
    EXPECT_LE(rough.indices.size(), 300u);
    EXPECT_GT(rough.indices.size(), 30u);
}

/// Slightly bent, with a crease round each side: it neither loses a corner nor shows the light of its back.
TEST(CoarserLevels, KeepThinSheetsWhole)
{
    constexpr int Stretches = 6;
    constexpr float Length = 1500, Width = 1000, Bend = 0.5f;
    for (const float thickness : {1.f, 2.f, 10.f}) {
        std::vector<float> points;
        std::vector<std::uint32_t> indices;
        std::vector<QRTMathVectorf> normals;
        // The height follows a parabola that is 0 at both ends and Bend in the middle: at step 3
        // of 6, x is 0.5 and y is 4 * 0.5 * 0.25 = 0.5. The upper side is the same curve, raised
        // by the thickness.
        const auto at = [&](int step, bool isUpper, bool isFar) {
            const float x = static_cast<float>(step) / Stretches;
            return QRTMathPointf(Length * x, 4 * Bend * x * (1 - x) + (isUpper ? thickness : 0), isFar ? Width : 0);
        };
        // Lays a strip of rectangles between two rows of points, with vertices of its own. Where
        // sides meet, the points are therefore equal but the normals aren't, which makes the
        // crease.
        const auto addSide = [&](const QRTMathVectorf& normal, int steps, auto&& getFirst, auto&& getSecond) {
            for (int i = 0; i <= steps; ++i) {
                // Each vertex has one normal, so their number is also the number of the next
                // vertex. This holds only as long as points and normals are added in step.
                const auto next = static_cast<std::uint32_t>(normals.size());
                // The triangles name next + 2 and next + 3 before these exist: the following round
                // adds them. The last round adds its pair and no triangles.
                if (i < steps)
                    indices.insert(indices.end(), {next, next + 1, next + 2, next + 1, next + 3, next + 2});
                for (const QRTMathPointf& point : {getFirst(i), getSecond(i)})
                    points.insert(points.end(), {point.x, point.y, point.z});
                normals.insert(normals.end(), 2, normal);
            }
        };
        // Each round adds three sides, and the second adds their opposites. Swapping which row
        // comes first turns the triangles round as well, so that all six sides look outwards.
        for (const bool isSecond : {false, true}) {
            const float sign = isSecond ? 1 : -1;
            addSide(
                {0, sign, 0}, Stretches, [&](int i) { return at(i, isSecond, !isSecond); },
                [&](int i) { return at(i, isSecond, isSecond); });
            addSide(
                {0, 0, sign}, Stretches, [&](int i) { return at(i, isSecond, isSecond); },
                [&](int i) { return at(i, !isSecond, isSecond); });
            // Here i goes from 0 to 1 and is taken as isUpper, so the single rectangle stands
            // upright at one end.
            addSide(
                {sign, 0, 0}, 1, [&](int i) { return at(isSecond ? Stretches : 0, i, isSecond); },
                [&](int i) { return at(isSecond ? Stretches : 0, i, !isSecond); });
        }
        // The sheet has 52 triangles and a plain box needs 12. A ratio of 0.75 leaves 13, so the
        // larger ratios may be out of reach, and just one level is demanded.
        const double ratios[] = {0.5, 0.75, 0.875, 0.937, 0.968};
        const std::vector<QRTInternal::CoarserMesh> levels = QRTInternal::MakeLevels({points, indices}, ratios);
        EXPECT_FALSE(levels.empty()) << thickness;
        for (const QRTInternal::CoarserMesh& level : levels) {
            float area = 0;
            int wronglyLit = 0;
            for (std::size_t i = 0; i < level.indices.size(); i += 3) {
                const auto corner = [&](int k) { return QRTMathPointf(points.data() + 3 * level.indices[i + k]); };
                const QRTMathVectorf normal = (corner(1) - corner(0)) ^ (corner(2) - corner(0));
                // Adds the part of each triangle that looks upwards, as seen from above. The lower
                // side has a negative y and counts as 0, so a whole sheet gives Length * Width
                // once.
                area += std::max(normal.y, 0.f) / 2;
                float longest = 0;
                for (int k = 0; k < 3; ++k)
                    longest = std::max(longest, corner(k).DistanceTo(corner((k + 1) % 3)));
                // The length of the normal is the longest side times the height on it, so
                // triangles no higher than the sag are passed over: their direction says little.
                // In the others, a corner counts as wrongly lit if its normal is more than 60
                // degrees from the triangle's own, since the cosine is then below 1/2.
                for (int k = 0; k < 3 && normal.Length() > level.sag * longest; ++k)
                    wronglyLit += normals[level.indices[i + k]] * normal < normal.Length() / 2;
            }
            EXPECT_EQ(wronglyLit, 0) << thickness << " with " << level.indices.size() / 3;
            // A level with a sag of 250 or more is for such distances that its outline may be
            // rough. Below that, the area may be off by a thousandth, which is 1500 of 1500000.
            if (level.sag < Width / 4) {
                EXPECT_NEAR(area, Length * Width, 1e-3f * Length * Width) << thickness << ", sag " << level.sag;
            }
        }
    }
}

/// All triangles meet in one corner, as in many round faces.
TEST(CoarserLevels, OfLargeDiscsAreSoonDone)
{
    constexpr std::uint32_t Corners = 2000;
    constexpr float Radius = 10;
    std::vector<float> points;
    std::vector<std::uint32_t> triangles;
    for (std::uint32_t i = 0; i < Corners; ++i) {
        const double angle = 2 * std::numbers::pi * i / Corners;
        points.insert(points.end(),
                      {Radius * static_cast<float>(std::cos(angle)), Radius * static_cast<float>(std::sin(angle)), 0});
        // Corner 0 lies on the rim and belongs to each of the 1998 triangles. Walking round it
        // again for each one that's removed would take time that grows with the square of their
        // number.
        if (i >= 2)
            triangles.insert(triangles.end(), {0, i - 1, i});
    }
    const double ratios[] = {0.5, 0.9, 0.99};
    const auto start = std::chrono::steady_clock::now();
    const std::vector<QRTInternal::CoarserMesh> levels = QRTInternal::MakeLevels({points, triangles}, ratios);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(60));
    ASSERT_EQ(levels.size(), 3u);
    // A ratio of 0.99 leaves about 20 triangles. The limit is twice that, 40 triangles or 120
    // indices.
    EXPECT_LE(levels[2].indices.size(), 3 * Corners / 50);
    // Twenty triangles make a polygon of 22 corners, whose sides sink by 10 * (1 - cos(pi / 22)),
    // about 0.1. The limit of 2 leaves much room for corners that are spread unevenly.
    EXPECT_LT(levels[2].sag, Radius / 5);
}

TEST(CoarserLevels, AreRefusedAsTheyHaveAlwaysBeen)
{
    Mesh grid = MakeGrid(10, 10), small = MakeGrid(1, 8);
    // A count of 0 means that the whole request is refused, not just the ratio that doesn't fit. A
    // last ratio above 1 is still accepted, and both levels are made.
    struct Case
    {
        const char* what;
        Mesh& mesh;
        std::vector<double> ratios;
        int levels;
    } cases[] = {{"falling ratios", grid, {0.5, 0.4}, 0},
                 {"a ratio of 1 before the last", grid, {1, 1.5}, 0},
                 {"the last one above 1", grid, {0.5, 1.5}, 2},
                 {"too few triangles", small, {0.5}, 0}};
    for (Case& c : cases) {
        const StripAndFanStructure mesh = c.mesh.Get();
        // Goes in as the number of ratios and comes back as the number of levels, so it's set anew
        // for each case.
        int count = static_cast<int>(c.ratios.size());
        // This sag is passed in with the mesh, and no level may claim a smaller error.
        double sag = 0.1, *errors = nullptr;
        StripAndFanStructure** levels = nullptr;
        EXPECT_EQ(MakeLods(&mesh, &count, c.ratios.data(), &sag, 0, &errors, &levels), c.levels > 0) << c.what;
        EXPECT_EQ(count, c.levels) << c.what;
        for (int i = 0; i < count; ++i)
            EXPECT_GE(errors[i], 0.1) << c.what;
        // Also called after a refusal, with a count of 0.
        ClearLods(&levels, &errors, count);
    }
}

TEST(CoarserLevels, AreMadeOnceForEachBody)
{
    Mesh ring = MakeRing(60);
    // A body that can't be edited has joined its faces into one vertex buffer. Both kinds have to
    // give levels and keep their mode.
    for (const bool isJoined : {false, true}) {
        QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
        body->AddGeomFace(MakeFace(ring), new QRTGraphicAttributeSet);
        body->SetEditMode(!isJoined);
        EXPECT_EQ(QRTComputeLODs(body), 1);
        EXPECT_GE(body->NumberOfLODs(), 5);
        EXPECT_EQ(body->EditMode(), !isJoined);
        // On a joined body the first level uses the vertices of the body itself and adds no buffer
        // of its own.
        if (isJoined) {
            EXPECT_EQ(body->LODFace(0)->GetVertexBuffer(), body->GetVertexBuffer());
        }
        // Later levels are coarser: the sag rises and the vertices become fewer, without two equal
        // steps.
        for (int i = 1; i < body->NumberOfLODs(); ++i) {
            EXPECT_GT(body->LODSag(i), body->LODSag(i - 1));
            EXPECT_LT(body->LODFace(i)->GetNVert(), body->LODFace(i - 1)->GetNVert());
        }
        const int count = body->NumberOfLODs();
        // Asking again succeeds but adds nothing to the levels that are there.
        EXPECT_EQ(QRTComputeLODs(body), 1);
        EXPECT_EQ(body->NumberOfLODs(), count);

        // The mapping comes after the levels were made, so the body has to pass it on to them.
        auto* const wood = new QRTMappingOperator;
        body->UpdateTextureCoordinates(wood);
        for (int i = 0; i < count; ++i)
            EXPECT_TRUE(body->LODFace(i)->GetVertexBuffer()->GetTextures()) << "laid later";
        wood->Destroy();
        body->Destroy();
    }
    EXPECT_EQ(QRTComputeLODs(nullptr), 0);
}

/// Joined vertices have the normal of one face only.
TEST(CoarserLevels, OfJoinedBodiesAreLitAsThoseOfOthers)
{
    // The first list is for separate faces, the second for joined ones, chosen by isJoined.
    std::vector<float> normals[2]; // of the corners of all levels
    for (const bool isJoined : {false, true}) {
        QRTSurfacicRep* const body = MakeCylinder(48, false);
        body->SetEditMode(!isJoined);
        EXPECT_EQ(QRTComputeLODs(body), 1);
        EXPECT_GT(body->NumberOfLODs(), 0);
        for (int i = 0; i < body->NumberOfLODs(); ++i) {
            QRT3DFaceGP& level = *body->LODFace(i);
            const QRTVizVertexBuffer& buffer = *level.GetVertexBuffer();
            int created = 0;
            auto& face = static_cast<QRTViz3DFace&>(*level.GetVizPrimitive(created));
            // Asked before the corners are read, since their places are added to a bare pointer
            // below.
            EXPECT_TRUE(face.FitsInto(buffer));
            QRTInternal::ForEachTriangle(face, [&](unsigned a, unsigned b, unsigned c, int) {
                for (const unsigned place : {a, b, c})
                    normals[isJoined].insert(normals[isJoined].end(), buffer.GetNormals() + place,
                                             buffer.GetNormals() + place + 3);
                return false;
            });
        }
        body->Destroy();
    }
    // Compares floats exactly and in order. Both kinds of body must give the same levels, with the
    // same triangles in the same sequence.
    EXPECT_EQ(normals[0], normals[1]);
}

/// A level has one look. A flat one lies exactly where its body does, and would take its place however near one is.
TEST(CoarserLevels, WaitUntilOtherColorsCantBeSeen)
{
    constexpr int Side = 10;
    for (const bool isSecondRed : {false, true}) {
        QRTSurfacicRep* const plate = QRTSurfacicRep::CreateRep();
        for (const bool isSecond : {false, true}) {
            Mesh grid = MakeGrid(Side, Side);
            // Moves just the second grid, by its own width along x, so that the plates lie side by
            // side and share an edge. Every third float is an x.
            for (std::size_t i = 0; isSecond && i < grid.vertices.size(); i += 3)
                grid.vertices[i] += Side;
            auto* const look = new QRTGraphicAttributeSet;
            look->SetColor(QRTGraphicAttributeSet::DirectColor);
            // Yellow, or red for the second plate if the two are to differ.
            look->SetColorRGBA(255, isSecond && isSecondRed ? 0 : 255, 0, 255);
            plate->AddGeomFace(MakeFace(grid), look);
        }
        EXPECT_EQ(QRTComputeLODs(plate), 1);
        ASSERT_GT(plate->NumberOfLODs(), 0);
        // With one colour a flat level has next to no error. With two, its sag has to be at least
        // the size of a plate, so that it's chosen only from far away.
        EXPECT_EQ(plate->LODSag(0) >= Side, isSecondRed);

        // The levels exist already and aren't computed again: painting one face must raise their
        // sag by itself.
        QRTGraphicAttributeSet blue;
        blue.SetColor(QRTGraphicAttributeSet::DirectColor);
        blue.SetColorRGBA(0, 0, 255, 255);
        plate->SetGeomFaceAttribut(0, blue);
        EXPECT_GE(plate->LODSag(0), Side) << "painted later";
        // Now both plates are blue, so the level can take over that look.
        plate->SetGeomFaceAttribut(1, blue);
        EXPECT_EQ(*plate->LODFaceAttribut(0), blue) << "all of it";
        plate->Destroy();
    }
}

/// Also on a flat face, of which two triangles would be enough: where the texture is stretched unevenly, they aren't.
TEST(CoarserLevels, KeepTexturesInPlace)
{
    constexpr int Side = 10;
    for (const bool isEven : {false, true}) {
        Mesh grid = MakeGrid(Side, Side);
        std::vector<float> coordinates;
        for (std::size_t i = 0; i < grid.vertices.size(); i += 3) {
            const float x = grid.vertices[i] / Side, y = grid.vertices[i + 1] / Side;
            // On the uneven one the middle of the side, x = 0.5, has the coordinate 0.125. Two
            // large triangles would show 0.5 there, an error that the flat shape doesn't reveal.
            coordinates.insert(coordinates.end(), {isEven ? x : x * x * x, y});
        }
        QRTSurfacicRep* const sail = QRTSurfacicRep::CreateRep();
        sail->AddGeomFace(MakeFace(grid), new QRTGraphicAttributeSet);
        // Two numbers are given for each vertex, but the buffer is read with three below.
        sail->GeomFace(0)->SetTextureCoordinates(coordinates.data(), 2, QRTViz3DFaceVertexBuffer::CopyTextures);
        EXPECT_EQ(QRTComputeLODs(sail), 1);
        constexpr int Coarse = 3; // a sixteenth of the triangles
        ASSERT_GT(sail->NumberOfLODs(), Coarse);
        // Only the even texture allows a sag near 0 at this level. The stretched one has to report
        // what it loses.
        EXPECT_EQ(sail->LODSag(Coarse) < 0.01f, isEven);
        const QRTVizVertexBuffer& buffer = *sail->LODFace(Coarse)->GetVertexBuffer();
        ASSERT_TRUE(buffer.GetTextures());
        // An even texture is x / 10 at each vertex, so the vertices that are left must still have
        // the coordinate of their own point.
        for (std::size_t i = 0; isEven && i < buffer.GetNumberOfVertices(); ++i)
            EXPECT_NEAR(buffer.GetTextures()[3 * i], buffer.GetVertices()[3 * i] / Side, 1e-6f);
        sail->Destroy();
    }
}

/// From afar a string is as thin as a pixel: one that got crooked would vanish here and there.
TEST(CoarserLevels, KeepWiresRound)
{
    constexpr float Length = 1400, Radius = 0.5f;
    for (const int sides : {8, 48}) {
        std::vector<float> points;
        std::vector<int> triangles;
        for (int i = 0; i < sides; ++i) {
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(sides);
            const float x = Radius * std::cos(angle), y = Radius * std::sin(angle);
            points.insert(points.end(), {x, y, 0, x, y, Length});
            // Each corner has a lower and an upper point, six floats together, so here + 3 is the
            // upper one. The remainder joins the last side to the first.
            const int here = 6 * i, next = 6 * ((i + 1) % sides);
            triangles.insert(triangles.end(), {here, next, here + 3, next, next + 3, here + 3});
        }
        auto* const string = new QRTSurfacicRep;
        string->AddGeomFace(
            new QRT3DFaceGP(points.data(), static_cast<int>(points.size()), points.data(),
                            static_cast<int>(points.size()), triangles.data(), static_cast<int>(triangles.size()) / 3,
                            nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                            QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals),
            new QRTGraphicAttributeSet);
        EXPECT_EQ(QRTComputeLODs(string), 1);
        // A wire of 8 sides is as simple as it may get and has no levels. One of 48 must have
        // some.
        EXPECT_EQ(string->NumberOfLODs() > 0, sides > 8) << sides;
        // The limit is about 0.167. A square in the circle sinks by 0.5 * (1 - cos(pi / 4)) =
        // 0.146 and would pass, a triangle by 0.25 and would not.
        for (int i = 0; i < string->NumberOfLODs(); ++i)
            EXPECT_LT(string->LODSag(i), Radius / 3) << sides;
        string->Destroy();
    }
}

TEST(Points, AreMeasuredAlongTheirOwnAxes)
{
    // The points lie on a line along x, at 1, 5 and 9, so their middle is (5, 2, 3).
    const float points[] = {1, 2, 3, 5, 2, 3, 9, 2, 3};
    QRT4x4Matrix frame;
    double* values = nullptr;
    int count = 0;
    ASSERT_EQ(ComputeEigen3DCoordinateSystem(points, 3, frame, values, count), S_OK);
    QRTMathVectorf x, y, z;
    QRTMathPointf origin;
    frame.GetComponents(x, y, z, origin);
    // An axis may point either way, so the sign is left open.
    EXPECT_NEAR(std::abs(z.x), 1, 1e-6) << "the largest value comes last";
    EXPECT_EQ(origin, QRTMathPointf(5, 2, 3));
    delete[] values;
    // One point or none has no direction to measure.
    EXPECT_EQ(ComputeEigen3DCoordinateSystem(points, 1, frame, values, count), E_FAIL);
    EXPECT_EQ(ComputeEigen3DCoordinateSystem(points, 0, frame, values, count), E_FAIL);
}

TEST(Faces, AreComparedCornerByCorner)
{
    Mesh mesh;
    // The list is evaluated from left to right, which gives the places 0, 3 and 6.
    for (const int vertex : {mesh.Add(0, 0, 0, 0, 0, 1), mesh.Add(1, 0, 0, 0, 0, 1), mesh.Add(0, 1, 0, 0, 0, 1)})
        mesh.triangles.push_back(vertex);
    Mesh larger = mesh;
    // Float 3 is the x of the second point, which moves from 1 to 2. All else stays equal.
    larger.vertices[3] = 2;
    const auto first = QRTRef<QRT3DFaceGP>::Take(MakeFace(mesh)), second = QRTRef<QRT3DFaceGP>::Take(MakeFace(larger));
    // 0 stands for equal faces, 1 for different ones and -1 for a face that isn't there.
    EXPECT_EQ(Compare2Faces(first.Get(), first.Get()), 0);
    EXPECT_EQ(Compare2Faces(first.Get(), second.Get()), 1);
    EXPECT_EQ(Compare2Faces(first.Get(), nullptr), -1);
}

TEST(Directions, TellTheirAngle)
{
    constexpr double Pi = std::numbers::pi;
    // The third vector is the axis to turn about, so angles go beyond pi: the same quarter turn is
    // pi / 2 about +z and 3 * pi / 2 about -z. The lengths of the vectors don't matter.
    EXPECT_NEAR(Value_angle({2, 0, 0}, {0, 1, 0}, {0, 0, 1}), Pi / 2, 1e-6);
    EXPECT_NEAR(Value_angle({2, 0, 0}, {-1, 0, 0}, {0, 0, 1}), Pi, 1e-6);
    EXPECT_NEAR(Value_angle({2, 0, 0}, {0, 1, 0}, {0, 0, -1}), 3 * Pi / 2, 1e-6);
    // 1 means parallel, also if they point in opposite directions, 2 means at right angles and 0
    // neither.
    EXPECT_EQ(Special_angle({1, 0, 0}, {-2, 0, 0}, 0.01), 1);
    EXPECT_EQ(Special_angle({1, 0, 0}, {0, 3, 0}, 0.01), 2);
    EXPECT_EQ(Special_angle({1, 0, 0}, {1, 1, 0}, 0.01), 0);
}

TEST(Polygons, MeetInALine)
{
    // The upright square crosses the flat one at x = 0.5, from y = 0 to y = 1, so they share a
    // line of length 1. The third stands at x = 2, beside it. Which end comes first is left open.
    const QRTMathPointf flat[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    const QRTMathPointf upright[] = {{0.5f, 0, -0.5f}, {0.5f, 1, -0.5f}, {0.5f, 1, 0.5f}, {0.5f, 0, 0.5f}};
    const QRTMathPointf away[] = {{2, 0, -0.5f}, {2, 1, -0.5f}, {2, 1, 0.5f}, {2, 0, 0.5f}};
    QRTMathPointf begin, end;
    ASSERT_EQ(IntersectPolygones(flat, upright, 4, 4, begin, end), 1);
    EXPECT_NEAR((end - begin).Length(), 1, 1e-5);
    EXPECT_EQ(IntersectPolygones(flat, away, 4, 4, begin, end), 0);

    QRTMathPointf onA, onB;
    // These are whole lines, not parts of them: the nearest point of the second is (0, 0, 1), two
    // units behind the point it's given by.
    EXPECT_FLOAT_EQ(QRTDistLnLn({0, 0, 0}, {1, 0, 0}, {0, 2, 1}, {0, 1, 0}, onA, onB), 1);
    EXPECT_EQ(onB, QRTMathPointf(0, 0, 1));
    // Opposite vectors are colinear but don't have the same direction. With a null vector there's
    // no answer, which is -1.
    EXPECT_EQ(IsColinearVector({2, 0, 0}, {-3, 0, 0}, 0.01f), 1);
    EXPECT_EQ(IsSameDirectionVector({2, 0, 0}, {-3, 0, 0}, 0.01f), 0);
    EXPECT_EQ(IsColinearVector({1, 0, 0}, {0, 0, 0}, 0.01f), -1);
    EXPECT_EQ(QRTInterPlnLn({0, 0, 5}, {1, 0, 0}, {0, 0, 0}, {0, 0, 1}, onA), 2);
    // The point lies below a line that runs to the right, and that side is negative.
    EXPECT_EQ(IsLeft({0, 0}, {1, 0}, {0.5f, -1}), -1);
}

} // namespace
