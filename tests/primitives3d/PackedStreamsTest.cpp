/*
 * Writes faces, edges, vertex buffers and sets of primitives into a stream in memory and reads
 * them back into fresh objects, for several versions and compact forms. In the round trips one
 * QRTStreamer is written and then read in the same order, and where its position is checked, it
 * must have reached the length, so a record read too short or too long shows. For damage the bytes
 * are copied out, changed or cut, and given to a second stream, which needs the version of the
 * first.
 */
#include "looks/QRTGraphicAttributeSet.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTViz3DFaceTrianglesIterator.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "primitives3d/compact/QRTViz3DFixedPlan.h"
#include "primitives3d/compact/QRTViz3DLODFace.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "primitives3d/compact/QRTVizExtendedPrimitiveSet.h"
#include "primitives3d/compact/QRTVizIndexed3DMarker.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "streams/QRTStreamer.h"

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <vector>

// Faces, edges and vertex buffers: whole in every version, compact form and scene mode · their exact bytes
// Long strips in old versions · sets, and what they leave out · damage, at every byte

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using Numbers = std::vector<unsigned>;
using Bytes = std::vector<unsigned char>;

constexpr int AllForms = QRTStreamer::PackedIntegers | QRTStreamer::IndicesAsBits | QRTStreamer::BooleansAsBits;
constexpr float Normal[] = {0, 0, 1};

Numbers NumbersOf(QRTViz3DFace& face)
{
    const QRTViz3DFaceTrianglesIterator iterator(face);
    Numbers numbers;
    for (unsigned i = 0; i < iterator.GetNbIndices(); ++i)
        numbers.push_back(iterator.GetIndex(i));
    return numbers;
}

Numbers NumbersOf(QRTViz3DEdge& edge)
{
    const QRTViz3DEdgeIndicesIterator iterator(edge);
    Numbers numbers;
    for (unsigned i = 0; i < iterator.GetNbIndices(); ++i)
        numbers.push_back(iterator.GetIndex(i));
    return numbers;
}

/// A triangle, a strip of 4 and a fan of 5, whose last vertex is the given one.
QRTViz3DFace MakeFace(unsigned lastVertex, const float* faceNormal = nullptr)
{
    // The end of the fan is the largest index and decides the width: a lastVertex of 300 makes
    // place 900 and needs 16 bits. For the largest value used here, 20000000, the product still
    // fits into an unsigned.
    const unsigned places[] = {0, 3, 6, 0, 3, 6, 9, 0, 3, 6, 9, 3 * lastVertex};
    const unsigned stripLengths[] = {4}, fanLengths[] = {5};
    return {places, 1, places + 3, 1, stripLengths, places + 7, 1, fanLengths, faceNormal};
}

Bytes BytesOf(QRTStreamer& stream)
{
    const auto* const bytes = reinterpret_cast<const unsigned char*>(stream.GetBuffer());
    return {bytes, bytes + stream.GetLength()};
}

TEST(PackedStream, KeepsFacesAndEdgesInEveryForm)
{
    // The last vertices 4, 300 and 70000 need 8, 16 and 32 bits, and 20000000 does not even fit
    // into 24. The stream is told either 0 vertices or one more than the largest number, the least
    // that can hold it.
    for (const int version : {1000400, 1000600, 1101400, 1101909, 1101910})
        for (const int forms : {0, AllForms})
            for (const unsigned lastVertex : {4u, 300u, 70000u, 20000000u})
                for (const int knownVertices : {0, static_cast<int>(lastVertex) + 1})
                    for (const int light : {0, 1}) {
                        SCOPED_TRACE(testing::Message() << version << ", forms " << forms << ", vertices " << lastVertex
                                                        << " of " << knownVertices << ", light " << light);
                        QRTStreamer stream;
                        stream.SetCurrentVersion(version);
                        stream.SetCompressionFlags(forms);
                        stream.SetLightSceneGraph(light);
                        stream.SetNumberOfVertices(knownVertices);
                        QRTViz3DFace face = MakeFace(lastVertex, Normal), faceRead;
                        QRTViz3DLODFace levelRead, level;
                        static_cast<QRTViz3DFace&>(level) = face;
                        const unsigned indices[] = {0, 3, 3 * lastVertex};
                        QRTViz3DEdge edge(indices, 3, 2, 1), edgeRead;
                        QRTVizPrimitive* const written[] = {&face, &edge, &level};
                        QRTVizPrimitive* const read[] = {&faceRead, &edgeRead, &levelRead};
                        for (QRTVizPrimitive* primitive : written)
                            primitive->Stream(stream, 0);
                        for (QRTVizPrimitive* primitive : read)
                            primitive->UnStream(stream);

                        EXPECT_FALSE(stream.IsCorrupted());
                        EXPECT_EQ(stream.GetCurrentPosition(), stream.GetLength());
                        EXPECT_EQ(stream.GetNumberOfVertices(), knownVertices);
                        EXPECT_EQ(NumbersOf(faceRead), NumbersOf(face));
                        EXPECT_EQ(NumbersOf(levelRead), NumbersOf(face));
                        EXPECT_EQ(NumbersOf(edgeRead), NumbersOf(edge));
                        // In light mode the face keeps the vertex numbers it read; otherwise
                        // reading turns them into places.
                        EXPECT_EQ(faceRead.IsPacked(), light);
                        ASSERT_TRUE(faceRead.GetNormal());
                        EXPECT_EQ(faceRead.GetNormal()[2], 1);
                    }
}

TEST(PackedStream, HasTheseBytes)
{
    QRTStreamer stream;
    QRTViz3DFace face = MakeFace(4), empty;
    const unsigned places[] = {3, 9};
    QRTViz3DEdge edge(places, 2, 2, 1);
    QRTVizPrimitive* const primitives[] = {&face, &empty, &edge};
    for (QRTVizPrimitive* primitive : primitives)
        primitive->Stream(stream, 1);
    // With 1 passed to Stream a record begins with its kind: 1 for both faces, 2 for the edge. The
    // first goes on to one triangle, one strip and one fan, 12 as the count of all indices, the
    // lengths 4 and 5, and twelve vertex numbers of one byte. The places 3 and 9 of the edge end
    // up as 1 and 3. If this list has to change, the format of stored streams has changed.
    EXPECT_THAT(BytesOf(stream),
                ElementsAreArray({1, 0x47, 1, 1, 1, 255, 12, 0, 0, 0, 4, 5, 0, 1, 2, 0, 1, 2, 3, 0, 1, 2, 3, 4, //
                                  1, 0,                                                                         //
                                  2, 2,    1, 3}));
}

TEST(PackedStream, CutsNoStripToTheWidthOfIndices)
{
    Numbers strip;
    for (unsigned i = 0; i < 300; ++i)
        strip.push_back(3 * (i % 4));
    // With four vertices an index needs one byte, but the length 298 does not fit into one. In
    // this version the strips come back as plain triangles. A strip of n indices gives n - 2 of
    // them: none from 2 and 296 from 298.
    const unsigned lengths[] = {2, 298};
    QRTViz3DFace face(nullptr, 0, strip.data(), 2, lengths, nullptr, 0, nullptr, nullptr), read;
    QRTStreamer stream;
    stream.SetCurrentVersion(1101900);
    stream.SetNumberOfVertices(4);
    face.Stream(stream, 0);
    read.UnStream(stream);
    const QRTViz3DFaceTrianglesIterator iterator(read);
    EXPECT_EQ(iterator.GetNbTriangles(), 296u);
    EXPECT_EQ(iterator.GetNbStrips(), 0u);
    const Numbers numbers = NumbersOf(read);
    // The second strip starts at strip[2], so its numbers run 2, 3, 0, 1, 2. That makes the
    // triangles 2 3 0, then 3 0 1 with the last two exchanged so that it faces the same side, then
    // 0 1 2.
    EXPECT_THAT(Numbers(numbers.begin(), numbers.begin() + 9), ElementsAre(2, 3, 0, /**/ 3, 1, 0, /**/ 0, 1, 2));
}

TEST(PackedStream, KeepsWhatVerticesHave)
{
    float vertices[] = {0, 0, 0, 1, 0, 0, 1, 1, 0}, normals[] = {0, 0, 1, 0, 1, 0, 1, 0, 0};
    float textures[] = {0, 0.5f, 1, 0, 0.25f, 0.75f}, uv[] = {1, 2, 3, 4, 5, 6}, tangents[18];
    for (int i = 0; i < 18; ++i)
        tangents[i] = static_cast<float>(i);
    QRTVizOptimizedVertexBuffer all(3, 3, vertices, normals, textures, 2, uv, tangents);
    QRTVizOptimizedVertexBuffer bare(3, 0, vertices, nullptr, nullptr, 0, nullptr, nullptr), none;
    for (const QRTVizVertexBuffer* written : {&all, &bare, &none}) {
        QRTStreamer stream;
        written->Stream(stream);
        QRTViz3DFaceVertexBuffer read;
        read.UnStream(stream);
        EXPECT_FALSE(stream.IsCorrupted());
        EXPECT_EQ(stream.GetCurrentPosition(), stream.GetLength());
        const auto expectSame = [](const float* a, const float* b, unsigned count) {
            EXPECT_EQ(std::vector<float>(a, a + count), std::vector<float>(b, b + count));
        };
        EXPECT_EQ(read.GetNumberOfVertices(), written->GetNumberOfVertices());
        EXPECT_EQ(read.GetNumberOfTextureCoordinates(), written->GetNumberOfTextureCoordinates());
        expectSame(read.GetVertices(), written->GetVertices(), 3 * written->GetNumberOfVertices());
        expectSame(read.GetNormals(), written->GetNormals(), 3 * written->GetNumberOfNormals());
        expectSame(read.GetTextures(), written->GetTextures(), 3 * written->GetNumberOfTextures());
        expectSame(read.GetUV(), written->GetUV(), 2 * written->GetNumberOfUV());
        expectSame(read.GetTangents(), written->GetTangents(), 6 * written->GetNumberOfTangents());
    }
    // Emptying has to reset the counts as well: one left behind would show as a byte other than 0.
    all.Empty();
    QRTStreamer stream;
    all.Stream(stream);
    EXPECT_THAT(BytesOf(stream), ElementsAre(0, 0, 0, 0, 0));
}

/// One of each kind that a stream knows, a gap, and one that it does not know.
QRTVizExtendedPrimitiveSet MakeSet()
{
    // The set is given both arrays and the primitives in them, and nothing here frees them.
    // Position 1 is the gap and position 3 the kind without a record. The colour of a look is its
    // position, which lets a test tell what came through.
    const unsigned places[] = {0, 3, 6};
    const float points[] = {1, 2, 3, 4, 5, 6};
    auto** const primitives = new QRTVizPrimitive* [8] {
        new QRTViz3DFace(MakeFace(4, Normal)), nullptr, new QRTViz3DEdge(places, 3, 2, 1), new QRTVizIndexed3DMarker,
            new QRTViz3DLine(points, 2, 1, 1, 0), new QRTViz3DMarker(points, 1, static_cast<QRTSymbolType>(4), 1),
            new QRTViz3DMarker(points, 2, static_cast<QRTSymbolType>(5), 1),
            new QRTViz3DFixedPlan({1, 2, 3}, {0, 1, 0}, {0, 0, 1}, 12, 7),
    };
    auto* const looks = new QRTGraphicAttributeSet[8];
    for (unsigned i = 0; i < 8; ++i)
        looks[i].SetColor(i);
    return {8, primitives, looks, QRTVizOthers, 0};
}

TEST(PackedStream, KeepsSetsWithoutWhatHasNoRecord)
{
    QRTVizExtendedPrimitiveSet set = MakeSet(), read;
    QRTStreamer stream;
    set.Stream(stream, 0);
    read.UnStream(stream);
    EXPECT_FALSE(stream.IsCorrupted());
    EXPECT_EQ(stream.GetCurrentPosition(), stream.GetLength());
    EXPECT_EQ(read.GetGeomType(), QRTVizOthers);
    ASSERT_EQ(read.GetNumberOfPrimitives(), 6u);
    // Positions 1 and 3 are dropped together with their looks, and the others move up: the line
    // from 4 to 2, the markers from 5 and 6 to 3 and 4.
    constexpr unsigned Colors[] = {0, 2, 4, 5, 6, 7};
    for (unsigned i = 0; i < 6; ++i)
        EXPECT_EQ(read.GetGraphicAttributeSet(i)->GetColor(), Colors[i]);

    float* points;
    unsigned count, kind;
    dynamic_cast<QRTViz3DLine&>(*read.GetPrimitive(2)).Get(&points, &count, &kind);
    EXPECT_EQ(kind, 1u);
    EXPECT_THAT(std::vector(points, points + 3 * count), ElementsAre(1, 2, 3, 4, 5, 6));
    // The marker at 3 has symbol 4 and one point, the one at 4 has symbol 5 and two. The points
    // run 1, 2, 3 and so on, so the last coordinate equals the number of floats.
    for (const int i : {3, 4}) {
        int pointCount;
        QRTSymbolType symbol;
        dynamic_cast<QRTViz3DMarker&>(*read.GetPrimitive(i)).Get(&points, &pointCount, &symbol);
        EXPECT_EQ(symbol, i + 1);
        EXPECT_EQ(pointCount, i - 2);
        EXPECT_EQ(points[3 * pointCount - 1], 3 * pointCount);
    }
    const auto& plan = dynamic_cast<QRTViz3DFixedPlan&>(*read.GetPrimitive(5));
    EXPECT_EQ(plan.GetVisuMode(), 1);
}

TEST(PackedStream, TakesStoredLinesAndMarkers)
{
    const float points[] = {1, 2, 3, 4, 5, 6};
    QRT3DLineGP line(points, 2, 1, 1);
    QRT3DMarkerGP marker(points, 1, static_cast<QRTSymbolType>(3), 1);
    QRTStreamer stream;
    QRTViz3DLine::Stream(stream, &line);
    QRTViz3DMarker::Stream(stream, &marker);
    QRTViz3DLine lineRead;
    QRTViz3DMarker markerRead;
    lineRead.UnStream(stream);
    markerRead.UnStream(stream);
    float* itsPoints;
    unsigned count, kind;
    lineRead.Get(&itsPoints, &count, &kind);
    EXPECT_EQ(kind, 1u);
    EXPECT_THAT(std::vector(itsPoints, itsPoints + 3 * count), ElementsAreArray(points));
    int pointCount;
    QRTSymbolType symbol;
    markerRead.Get(&itsPoints, &pointCount, &symbol);
    EXPECT_EQ(symbol, 3);
    EXPECT_THAT(std::vector(itsPoints, itsPoints + 3 * pointCount), ElementsAre(1, 2, 3));
}

/// Whatever was read can be looked at.
void Look(QRTVizPrimitiveSet& set)
{
    // The values do not matter. Walking over them makes a damaged count or index that got through
    // touch the memory it leads to, where a sanitizer can report it.
    for (unsigned i = 0; i < set.GetNumberOfPrimitives(); ++i) {
        if (auto* const face = dynamic_cast<QRTViz3DFace*>(set.GetPrimitive(i)))
            NumbersOf(*face);
        if (auto* const edge = dynamic_cast<QRTViz3DEdge*>(set.GetPrimitive(i)))
            NumbersOf(*edge);
        if (set.GetGraphicAttributeSet(i))
            set.GetGraphicAttributeSet(i)->GetColor();
    }
}

TEST(PackedStream, SurvivesDamageAtEveryByte)
{
    // Writers and readers belong together by position: 0 is a set, 1 a vertex buffer.
    const std::function<void(QRTStreamer&)> writers[] = {
        [](QRTStreamer& stream) { MakeSet().Stream(stream, 0); },
        [](QRTStreamer& stream) {
            const float floats[18] = {1, 2, 3, 4, 5, 6, 7, 8, 9};
            QRTVizOptimizedVertexBuffer(3, 3, floats, floats, floats, 3, floats, floats).Stream(stream);
        },
    };
    const std::function<void(QRTStreamer&)> readers[] = {
        [](QRTStreamer& stream) {
            QRTVizExtendedPrimitiveSet set;
            set.UnStream(stream);
            Look(set);
        },
        [](QRTStreamer& stream) {
            QRTViz3DFaceVertexBuffer buffer;
            buffer.UnStream(stream);
            // Once the stream counts as corrupted, the buffer must not keep a part of what it had
            // read.
            if (stream.IsCorrupted()) {
                EXPECT_FALSE(buffer.HasVertices());
            }
        },
    };
    for (const int version : {1000400, 1101900, 1101910})
        for (const int kind : {0, 1}) {
            QRTStreamer whole;
            whole.SetCurrentVersion(version);
            writers[kind](whole);
            const Bytes bytes = BytesOf(whole);
            // The bytes are taken by value because the stream works on their memory, and the copy
            // outlives it. The version has to be set again, as it is a setting of the stream and
            // not among the bytes.
            const auto read = [&](Bytes damaged) {
                QRTStreamer stream(damaged.data(), static_cast<int>(damaged.size()));
                stream.SetCurrentVersion(version);
                readers[kind](stream);
                return stream.IsCorrupted() != 0;
            };
            EXPECT_FALSE(read(bytes));
            for (std::size_t i = 0; i < bytes.size(); ++i) {
                // A shorter beginning lacks something that the reader needs, down to no bytes at
                // all, so it must be noticed.
                EXPECT_TRUE(read(Bytes(bytes.begin(), bytes.begin() + i))) << "cut at " << i;
                for (const int value : {0x00, 0x7F, 0x80, 0xFF}) {
                    Bytes damaged = bytes;
                    damaged[i] = static_cast<unsigned char>(value);
                    // One changed byte can still make a valid stream, with another colour for
                    // example, so the result is not checked here; reading and looking just have to
                    // end well. The values are the ends of the signed and the unsigned range of a
                    // byte.
                    read(damaged);
                }
            }
        }
}

TEST(PackedStream, RefusesAFaceWhoseCountsDiffer)
{
    QRTStreamer stream;
    MakeFace(4).Stream(stream, 0);
    Bytes bytes = BytesOf(stream);
    // Without a kind in front, byte 5 holds the count of all indices. The lists still add up to 3
    // + 4 + 5 = 12, so 11 contradicts them, and the face has to stay empty instead of keeping what
    // was read before.
    bytes[5] = 11; // of 12 indices
    QRTStreamer damaged(bytes.data(), static_cast<int>(bytes.size()));
    QRTViz3DFace face;
    face.UnStream(damaged);
    EXPECT_TRUE(damaged.IsCorrupted());
    EXPECT_EQ(face.GetNVert(), 0u);
}

} // namespace
