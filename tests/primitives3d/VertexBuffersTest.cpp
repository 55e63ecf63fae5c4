/*
 * Checks the compact 3D storage: vertex buffers that look at, copy or take over the caller's
 * arrays, and the primitives, sets and refinement levels built on top. Arrays are filled with
 * counting numbers, so a value read back tells which array and place it came from. Ownership is
 * tested by freeing exactly what should still belong to the caller, which leaves a double free or
 * a leak to show a mistake. For culling and drawing, a Watcher stands in for the render, answers
 * as the test tells it and keeps the points it was given.
 */
#include "foundation/QRTRender.h"
#include "looks/QRTMappingOperator.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "primitives3d/compact/QRTViz3DFixedPlan.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/QRTVizRefinementLevel.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "support/QRTSupport.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <vector>

// Vertex buffers: every mode of ownership (the leak check counts) · texture coordinates · tangents · one block's layout
// References and storages · refinement levels · the usual look of a set · lines that give their points away
// Squares of fixed size · which faces and edges a render can see

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using Buffer = QRTViz3DFaceVertexBuffer;

constexpr unsigned VertexCount = 2;

// Writes 1, 2, 3 and so on, so element i holds i + 1, and hands the array back so that it can be
// used in an initializer.
float* Fill(float* array, unsigned count)
{
    for (unsigned i = 0; i < count; ++i)
        array[i] = static_cast<float>(i + 1);
    return array;
}

struct Arrays // the caller's, of two vertices
{
    float *vertices = Fill(new float[6], 6), *normals = Fill(new float[6], 6), *textures = Fill(new float[6], 6);
    // Tangents and binormals share one array, two vertices of three floats each: the binormals
    // begin at element 6, which holds 7.
    float *uv = Fill(new float[4], 4), *tangents = Fill(new float[12], 12);
};

TEST(FaceVertexBuffer, FreesWhatItOwnsInEveryMode)
{
    struct Case
    {
        const char* what;
        unsigned mode;
        int dimension;
        // Lists the arrays that the caller still has to free. With mode 0 that is all five. With
        // other modes an array without a flag of its own goes to the buffer, as the normals do
        // under CopyVertices; uv follows the flag of the vertices.
        std::vector<float * Arrays::*> stayMine;
        // Flat textures need a third coordinate and so new memory. The buffer makes it when it
        // copies, but neither when it looks nor when it keeps, and then it has no textures.
        bool hasTextures;
    } cases[] = {
        {"looks at all",
         0,
         3,
         {&Arrays::vertices, &Arrays::normals, &Arrays::textures, &Arrays::uv, &Arrays::tangents},
         true},
        {"looks at all, but for flat textures",
         0,
         2,
         {&Arrays::vertices, &Arrays::normals, &Arrays::textures, &Arrays::uv, &Arrays::tangents},
         false},
        {"copies the vertices", Buffer::CopyVertices, 3, {&Arrays::vertices, &Arrays::uv}, true},
        {"copies all",
         Buffer::CopyVertices | Buffer::CopyNormals | Buffer::CopyTextures,
         2,
         {&Arrays::vertices, &Arrays::normals, &Arrays::textures, &Arrays::uv},
         true},
        {"keeps all", Buffer::KeepVertices | Buffer::KeepNormals | Buffer::KeepTextures, 3, {}, true},
        {"keeps all, but for flat textures", Buffer::KeepVertices | Buffer::KeepTextures, 2, {}, false},
    };
    for (const Case& c : cases) {
        // Has no destructor, so what the buffer doesn't free and stayMine doesn't list would leak.
        Arrays a;
        {
            const Buffer buffer(VertexCount, VertexCount, a.vertices, a.normals, a.textures, c.dimension, a.uv,
                                a.tangents, c.mode);
            // Both end with this block, so a copy that shared owned arrays without counting would
            // free them twice.
            const Buffer copy = buffer;
            for (const Buffer* b : {&buffer, &copy}) {
                EXPECT_THAT(std::vector(b->GetVertices(), b->GetVertices() + 6), ElementsAre(1, 2, 3, 4, 5, 6))
                    << c.what;
                EXPECT_EQ(b->GetNormals()[5], 6) << c.what;
                EXPECT_EQ(b->GetUV()[3], 4) << c.what;
                EXPECT_EQ(b->GetBinormals()[0], 7) << c.what;
                EXPECT_EQ(b->HasTextures(), c.hasTextures) << c.what;
                EXPECT_EQ(b->GetNumberOfTextureCoordinates(), c.hasTextures ? 3u : 0u) << c.what;
            }
        }
        // Comes after the block because buffers that merely look still read these arrays inside
        // it.
        for (float* Arrays::*array : c.stayMine)
            delete[](a.*array);
    }
}

TEST(FaceVertexBuffer, WidensTexturesAndRefusesModesThatDoNotSuitIt)
{
    float given[] = {1, 2, 3, 4, 5, 6};
    Buffer owning, looking(VertexCount, 0, given, nullptr, nullptr, 0, nullptr, nullptr, 0);
    owning.Allocate(VertexCount, 0, 0, 2, 0, 0, 0);
    EXPECT_EQ(owning.GetNumberOfTextureCoordinates(), 2u);
    // A buffer that owns its arrays refuses to look at a foreign one. Keeping fails for two
    // coordinates, as there is no room for the third, and four coordinates are refused even for a
    // copy.
    EXPECT_EQ(owning.SetTextures(given, 2, 0), E_FAIL);
    EXPECT_EQ(owning.SetTextures(given, 2, Buffer::KeepTextures), E_FAIL);
    EXPECT_EQ(owning.SetTextures(given, 4, Buffer::CopyTextures), E_FAIL);
    EXPECT_EQ(owning.SetTextures(given, 2, Buffer::CopyTextures), S_OK);
    // Two coordinates per vertex become three with a zero added: 1, 2 | 3, 4 turns into 1, 2, 0 |
    // 3, 4, 0.
    EXPECT_THAT(std::vector(owning.GetTextures(), owning.GetTextures() + 6), ElementsAre(1, 2, 0, 3, 4, 0));
    EXPECT_EQ(owning.SetUV(given, 0), E_FAIL);

    // The reverse rule: a buffer that looks at its arrays takes no copy of textures. For uv it
    // does, as the next calls show.
    EXPECT_EQ(looking.SetTextures(given, 3, Buffer::CopyTextures), E_FAIL);
    EXPECT_EQ(looking.SetTextures(given, 3, 0), S_OK);
    EXPECT_EQ(looking.SetUV(given, Buffer::CopyVertices), S_OK); // its own, among others that are not
    // Replaces the copy made by the call before, which the buffer has to free, since nobody else
    // holds it.
    EXPECT_EQ(looking.SetUV(given, 0), S_OK);
    EXPECT_EQ(looking.GetUV(), given);
    owning.Empty();
    EXPECT_EQ(owning.GetNumberOfVertices(), 0u);
}

TEST(FaceVertexBuffer, LaysTexturesWhereItMay)
{
    float vertices[] = {0, 0, 0, 4, 2, 0}, textures[6] = {};
    auto* const mapping = new QRTMappingOperator;
    Buffer owning(VertexCount, 0, vertices, nullptr, nullptr, 0, nullptr, nullptr, Buffer::CopyVertices);
    Buffer looking(VertexCount, 0, vertices, nullptr, nullptr, 0, nullptr, nullptr, 0);
    // This buffer owns nothing and has no textures to write into, so it fails. Once the caller
    // supplies an array, the result goes there.
    EXPECT_EQ(looking.ComputeTextures(*mapping, nullptr, nullptr), E_FAIL);
    looking.SetTextures(textures, 3, 0);
    for (Buffer* buffer : {&owning, &looking}) {
        EXPECT_EQ(buffer->ComputeTextures(*mapping, nullptr, nullptr), S_OK);
        // Coordinates are taken relative to the extent of the vertices: (4, 2, 0) gives 4 / 4, 2 /
        // 2 and 0. The extent along z is zero and must not lead to a division by it.
        EXPECT_THAT(std::vector(buffer->GetTextures(), buffer->GetTextures() + 6), ElementsAre(0, 0, 0, 1, 1, 0));
    }
    EXPECT_EQ(looking.GetTextures(), textures);
    mapping->Destroy();
}

TEST(FaceVertexBuffer, FindsTheFramesAlongWhichTexturesRun)
{
    float vertices[] = {0, 0, 0, 2, 0, 0, 0, 2, 0, 2, 2, 0}, normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
    // Vertex 1, at x = 2, has texture (0, 1) and vertex 2, at y = 2, has (1, 0). So u grows along
    // y and v along x, which gives the tangent (0, 1, 0) and the binormal (1, 0, 0).
    float turned[] = {0, 0, 0, 0, 1, 0, 1, 0, 0, 1, 1, 0}, constant[12] = {};
    // Offsets into the floats again: one strip of four runs through vertices 0 to 3, and there are
    // no single triangles.
    const unsigned strip[] = {0, 3, 6, 9}, length[] = {4};
    QRTViz3DFace face(nullptr, 0, strip, 1, length, nullptr, 0, nullptr, nullptr);
    struct Case
    {
        const char* what;
        float* textures;
        // In the turned case normal × tangent would be (-1, 0, 0), so the binormal has to follow
        // the texture and can't be had from a cross product alone. A constant texture gives no
        // direction, and the frame falls back to x and y.
        std::vector<float> tangent, binormal;
    } cases[] = {
        {"the texture is turned by a quarter", turned, {0, 1, 0}, {1, 0, 0}},
        {"it does not vary: as before", constant, {1, 0, 0}, {0, 1, 0}},
    };
    for (const Case& c : cases) {
        Buffer buffer(4, 4, vertices, normals, c.textures, 3, nullptr, nullptr, 0);
        // Works although the buffer looks at the caller's arrays: none was passed for tangents, so
        // it provides them itself.
        EXPECT_EQ(buffer.ComputeTangentBinormal(&face), S_OK);
        for (int i = 0; i < 4; ++i) {
            const float *tangent = buffer.GetTangents() + 3 * i, *binormal = buffer.GetBinormals() + 3 * i;
            EXPECT_EQ(std::vector(tangent, tangent + 3), c.tangent) << c.what << ", vertex " << i;
            EXPECT_EQ(std::vector(binormal, binormal + 3), c.binormal) << c.what << ", vertex " << i;
        }
    }
}

TEST(OptimizedVertexBuffer, KeepsItsPartsInTwoArrays)
{
    QRTVizOptimizedVertexBuffer buffer;
    // Asks for two texture coordinates and gets three, unlike the face vertex buffer above, which
    // reports 2 after the same request.
    EXPECT_EQ(buffer.Allocate(10, 10, 1, 2, 1, 1, 1), S_OK);
    EXPECT_EQ(buffer.GetNumberOfTextureCoordinates(), 3u);
    // With ten vertices, the first array holds 30 floats of vertices, 30 of normals and 20 of uv.
    // The second holds 30 of tangents, 30 of binormals and 30 of textures. Code that changes the
    // order has to keep these distances.
    EXPECT_EQ(buffer.GetNormals() - buffer.GetVertices(), 30);
    EXPECT_EQ(buffer.GetUV() - buffer.GetVertices(), 60);
    EXPECT_EQ(buffer.GetBinormals() - buffer.GetTangents(), 30);
    EXPECT_EQ(buffer.GetTextures() - buffer.GetTangents(), 60);
    // Elements 79 and 89 of the two arrays, so an allocation that is too short would be overrun
    // here.
    buffer.GetTextures()[29] = buffer.GetUV()[19] = 7; // the last of each array
    const QRTVizOptimizedVertexBuffer copy = buffer;
    // Emptying the original must leave the copy alone, which proves that the copy has arrays of
    // its own.
    buffer.Empty();
    EXPECT_EQ(copy.GetTextures()[29], 7);
    EXPECT_EQ(copy.GetUV()[19], 7);
    EXPECT_EQ(buffer.GetUV(), nullptr);
    EXPECT_EQ(buffer.SetUV(nullptr, 1), E_FAIL);
}

TEST(VertexBuffer, CountsReferencesAndKnowsItsStorage)
{
    auto* const buffer = new QRTVizOptimizedVertexBuffer;
    // This number stands for "no storage yet".
    EXPECT_EQ(buffer->GetStorageID(), 0x7FFFFFFFu);
    EXPECT_FALSE(buffer->StorageIDisValid());
    buffer->SetStorageID(5);
    EXPECT_TRUE(buffer->StorageIDisValid());
    // A copy starts without a storage, even when its source has one, so two buffers don't lay
    // claim to the same one.
    EXPECT_FALSE(QRTVizOptimizedVertexBuffer(*buffer).StorageIDisValid());

    QRTVizRefinementLevel level;
    level.SetVertexBuffer(buffer);
    // The creator's reference goes and one is left, that of the level. From here on the buffer
    // lives as long as somebody counts it.
    EXPECT_EQ(buffer->Release(), 1u);
    level.AddFace(new QRTViz3DFace);
    // Adding by kind ends in the same list as AddFace, hence two faces below. With no kind the
    // call changes nothing, otherwise the face would be listed twice.
    level.AddPrimitive(QRTVizFaces, new QRTViz3DFace);
    level.AddEdge(new QRTViz3DEdge);
    level.AddPrimitive(QRTVizNoGeomType, level.GetFace(0));
    // Lives on the stack and ends before the level does, so the level may refer to it but must not
    // delete it. Wires are left out of copies and survive Clear(1), while faces and edges go.
    QRTViz3DLine wire;
    level.AddPrimitive(QRTVizWires, &wire);
    const QRTVizRefinementLevel copy = level;
    EXPECT_EQ(buffer->GetRefCount(), 2u);
    EXPECT_EQ(copy.GetNbFaces(), 2u);
    EXPECT_EQ(copy.GetNbPrimitives(QRTVizWires), 0u);
    level.Clear(1);
    EXPECT_EQ(level.GetNbFaces() + level.GetNbEdges(), 0u);
    EXPECT_EQ(level.GetPrimitive(QRTVizWires, 0), &wire);
    EXPECT_EQ(level.GetPrimitive(QRTVizWires, 1), nullptr);
}

TEST(PrimitiveSet, HasTheUsualLookOfItsKind)
{
    struct Case
    {
        const char* what;
        QRTVizGeomType type;
        unsigned look;
    } cases[] = {
        {"points", QRTVizPoints2, 0xF9042400},
        {"edges", QRTVizEdges, 0xF9042410},
    };
    for (const Case& c : cases) {
        // No look is passed, so the set has to supply the one for its kind. Points and edges
        // differ in the look word but share the color word.
        const QRTVizSimplePrimitiveSet set(0, nullptr, nullptr, c.type, 0);
        EXPECT_EQ(set.GetGraphicAttributeSet()->GetLookWord(), c.look) << c.what;
        EXPECT_EQ(set.GetGraphicAttributeSet()->GetColorWord(), 255u) << c.what;
    }
    // The kind is kept in few bits: 20 comes back as 20 - 32 = -12, as from a signed number of
    // five bits.
    EXPECT_EQ(QRTVizPrimitiveSet(0, nullptr, static_cast<QRTVizGeomType>(20), 0).GetGeomType(), -12);
}

TEST(PackedLine, GivesOnlyItsOwnPointsAway)
{
    const float points[] = {1, 2, 3, 4, 5, 6};
    struct Case
    {
        const char* what;
        unsigned copy;
        unsigned char fromPool;
        // Points can be given away if the line copied them and they aren't from the pool.
        // Otherwise the answer is null and the line keeps things as they were.
        bool gives;
    } cases[] = {{"a copy", 1, 0, true}, {"a copy in the pool", 1, 1, false}, {"the caller's", 0, 0, false}};
    for (const Case& c : cases) {
        QRTViz3DLine line(points, 2, 1, c.copy, c.fromPool);
        float* const given = line.GiveAwayPoints();
        EXPECT_EQ(given != nullptr, c.gives) << c.what;
        // The receiver frees the points with free and not with delete[]. For null this does
        // nothing.
        std::free(given);
    }
}

/// Sees the points and touches the triangles that it is told to.
class Watcher : public QRTRender
{
public:
    using QRTRender::IsDrawable;
    using QRTRender::QRTRender;

    // Vertices are told apart by x alone, which the test sets to the vertex number, so -1 matches
    // none.
    int IsDrawable(float x, float, float) override { return x == seen; }
    int CheckTriangleVersusBox(const float* nine, const QRT4x4Matrix*, float) override { return nine[0] == touched; }
    int CheckTriangleStripVersusBox(const float* vertices, int, const void* indices, int type, const QRT4x4Matrix*,
                                    float) override
    {
        EXPECT_EQ(type, 2);
        // The index is used as an offset into the floats, so vertex 3 arrives as 9. The polyline
        // check below gets vertex numbers instead and multiplies them by the step.
        return vertices[*static_cast<const unsigned*>(indices)] == touched;
    }
    int CheckPolylineVersusBox(const float* points, int count, int, const void* indices, int, int step,
                               const QRT4x4Matrix*, float) override
    {
        // Looks at the last point of the line, where the triangle and strip checks look at the
        // first. That lets one value of touched single out the edge.
        return points[step * static_cast<const unsigned*>(indices)[count - 1]] == touched;
    }
    void ImmediateDraw3DPolyline(const float* points, int count, TessFlag) override
    {
        // Replaces what was there, so the last polyline is the one remembered.
        drawn.assign(points, points + 3 * count);
    }

    float seen = -1, touched = -1;
    std::vector<float> drawn;
};

TEST(PackedPrimitives, AreCulledByTheirVerticesAndByWhatLiesBetween)
{
    const QRTSupport support(400, 400, nullptr);
    Watcher render(support);
    float vertices[15] = {};
    for (int i = 0; i < 5; ++i)
        vertices[3 * i] = static_cast<float>(i);
    QRTVizOptimizedVertexBuffer buffer(5, 0, vertices, nullptr, nullptr, 0, nullptr, nullptr);
    // One triangle over 0, 1, 2, then a strip over 3, 4, 2, 1. Vertex 4 belongs to the strip
    // alone, and vertex 2 to the triangle, the strip and the edge.
    const unsigned numbers[] = {0, 1, 2, /**/ 3, 4, 2, 1}, length[] = {4};
    // Both faces hold the same geometry, one packed and one unpacked, so they have to give the
    // same answers throughout.
    QRTViz3DFace packed(numbers, 1, numbers + 3, 1, length, nullptr, 0, nullptr, 2, nullptr, 1), face = packed;
    face.Unpack();
    QRTViz3DEdge edge(numbers, 3, 2, 1, 1, 0, 0);
    EXPECT_FALSE(face.DetailCulling(&render)); // no buffer is current
    render.SetCurrentVertexBuffer(&buffer);
    struct Case
    {
        const char* what;
        // First the vertices are tried through seen, then what lies between them through touched.
        // The triangle is known by its first vertex 0, the strip by 3 and the edge by its last, 2.
        float seen, touched;
        bool face, edge;
    } cases[] = {
        {"nothing", -1, -1, false, false},       {"the last vertex", 4, -1, true, false},
        {"a vertex of both", 2, -1, true, true}, {"the triangle", -1, 0, true, false},
        {"the strip", -1, 3, true, false},       {"the edge", -1, 2, false, true},
    };
    for (const Case& c : cases) {
        render.seen = c.seen;
        render.touched = c.touched;
        EXPECT_EQ(edge.DetailCulling(&render), c.edge) << c.what;
        EXPECT_EQ(face.DetailCulling(&render), c.face) << c.what;
        EXPECT_EQ(packed.DetailCulling(&render), c.face) << c.what << ", packed";
    }
    EXPECT_FALSE(face.DetailCulling(nullptr));
    // The buffer is declared after the render and ends before it, so the render must let go of it
    // here.
    render.SetCurrentVertexBuffer(nullptr);
}

TEST(FixedPlan, IsASquareOrAChevron)
{
    const QRTSupport support(400, 400, nullptr);
    Watcher render(support);
    const float half = render.GetMMFromModelRatio(QRTMathPointf());
    // Dividing by the render's scale cancels it, so the expected points don't depend on the view.
    QRTViz3DFixedPlan plan({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 2 / half, 1);
    plan.ImmediateDraw(render, nullptr, nullptr);
    // The tip lies 1 along the first axis, and the arms end 0.5 further out and 0.5 to either
    // side.
    EXPECT_THAT(render.drawn, ElementsAreArray({1.5f, 0.5f, 0.f, /**/ 1.f, 0.f, 0.f, /**/ 1.5f, -0.5f, 0.f}));
    plan.SetVisuMode(0);
    plan.ImmediateDraw(render, nullptr, nullptr);
    // Fifteen floats are five points: four corners and the first one again to close the square.
    EXPECT_EQ(render.drawn.size(), 15u);
}

} // namespace
