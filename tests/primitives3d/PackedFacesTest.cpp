/*
 * Tests faces and edges that keep their vertex indices in 8, 16 or 32 bits and in one of two
 * forms: as vertex numbers (0, 1, 2) or as places in an array of floats (0, 3, 6). The tests fill
 * a primitive from short lists, change its width or form directly or through an iterator, and
 * judge it by the values read back. The width follows the form that is stored: a number that fits
 * into 8 bits may be too wide as a place.
 */
#include "basics/QRTVizMetaClass.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceTrianglesIterator.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"

#include <gmock/gmock.h>

#include <cstring>
#include <vector>

// Faces: the size of their block · width and form of the indices · writing single indices · copies
// Edges: indices in the edge or beside it · width and form · who frees an array
// Both: do they fit into a vertex buffer?

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

// An index takes 1 << code bytes, so three indices with code 2 take 3 << 2 = 12 bytes.
constexpr unsigned Index8 = 0, Index16 = 1, Index32 = 2;
using Numbers = std::vector<unsigned>;

/// Places of vertices; strip and fan follow the triangles.
constexpr unsigned Places[] = {0, 3, 6, 3, 9, 6, /**/ 0, 3, 6, 9, /**/ 12, 0, 3, 9, 6};
constexpr unsigned StripLengths[] = {4}, FanLengths[] = {5};
constexpr float Normal[] = {0, 0, 1};
// These are the Places divided by three, in the order in which an iterator walks: six of the two
// triangles, four of the strip, five of the fan. Change one list only together with the other.
const Numbers numbers = {0, 1, 2, 1, 3, 2, 0, 1, 2, 3, 4, 0, 1, 3, 2};

QRTViz3DFace MakeFace(const float* faceNormal = nullptr)
{
    return {Places, 2, Places + 6, 1, StripLengths, Places + 10, 1, FanLengths, faceNormal};
}

template <class Iterator, class Primitive>
Numbers Read(Primitive& primitive, int asPlaces = 0)
{
    Iterator iterator(primitive);
    iterator.SetVerticesIndicesAsPosInArray(asPlaces);
    Numbers indices;
    for (unsigned i = 0; i < iterator.GetNbIndices(); ++i)
        indices.push_back(iterator.GetIndex(i));
    return indices;
}
constexpr auto NumbersOf = Read<QRTViz3DFaceTrianglesIterator, QRTViz3DFace>;
constexpr auto NumbersOfEdge = Read<QRTViz3DEdgeIndicesIterator, QRTViz3DEdge>;

TEST(PackedFace, TakesOneBlockWithoutGaps)
{
    // Of the 26 bytes in the first case 6 + 4 indices of one byte take 10. Of the 32 in the second
    // 6 indices of two bytes take 12, and the normal, three floats, another 12. In the third 3 + 4
    // + 5 = 12 indices of four bytes take 48.
    struct Case
    {
        const char* what;
        unsigned triangles, strips, stripIndices, fans, fanIndices, type;
        unsigned char withNormal;
        unsigned bytes;
    } cases[] = {
        {"two triangles and a strip", 2, 1, 4, 0, 0, Index8, 0, 26},
        {"triangles alone", 2, 0, 0, 0, 0, Index16, 1, 32},
        {"all of it", 1, 1, 4, 1, 5, Index32, 1, 4 + 12 + 12 + 4 + 8 + 48},
    };
    for (const Case& c : cases)
        for (const unsigned char fromPool : {0, 1}) {
            QRTViz3DFace face;
            void *triangles, *strips, *fans;
            unsigned *lengthsOfStrips, *lengthsOfFans;
            float* faceNormal;
            EXPECT_EQ(face.Allocate(c.triangles, triangles, c.strips, c.stripIndices, lengthsOfStrips, strips, c.fans,
                                    c.fanIndices, lengthsOfFans, fans, c.withNormal, faceNormal, c.type, 1, fromPool),
                      c.bytes)
                << c.what;
            if (lengthsOfStrips)
                *lengthsOfStrips = c.stripIndices;
            if (lengthsOfFans)
                *lengthsOfFans = c.fanIndices;
            EXPECT_EQ(face.GetNVert(), 3 * c.triangles + c.stripIndices + c.fanIndices) << c.what;
        }
}

TEST(PackedFace, KeepsItsIndicesInEveryWidthAndForm)
{
    for (const float* faceNormal : {static_cast<const float*>(nullptr), Normal})
        for (const unsigned type : {Index8, Index16, Index32}) {
            QRTViz3DFace face = MakeFace(faceNormal);
            EXPECT_EQ(face.ConvertIndicesTo(type, 1), S_OK);
            EXPECT_EQ(face.GetIndexType(), type);
            EXPECT_EQ(NumbersOf(face, 0), numbers);
            EXPECT_THAT(NumbersOf(face, 1), ElementsAreArray(Places));
            EXPECT_EQ(face.GetMaxIndex(), 4u);

            unsigned *triangles, *strips, *lengthsOfStrips, *fans, *lengthsOfFans;
            unsigned triangleCount, stripCount, fanCount;
            float* itsNormal;
            // Get hands out plain unsigned arrays, so whatever width the face had, its indices
            // must be back in 32 bits, and in the form of places, when they are read here.
            face.Get(triangles, triangleCount, strips, stripCount, lengthsOfStrips, fans, fanCount, lengthsOfFans,
                     itsNormal);
            EXPECT_EQ(Numbers(triangles, triangles + 6), Numbers(Places, Places + 6));
            EXPECT_EQ(Numbers(strips, strips + lengthsOfStrips[0]), Numbers(Places + 6, Places + 10));
            EXPECT_EQ(Numbers(fans, fans + lengthsOfFans[0]), Numbers(Places + 10, Places + 15));
            EXPECT_EQ(itsNormal ? itsNormal[2] : 0, faceNormal ? 1 : 0);
        }
}

TEST(PackedFace, RefusesAWidthThatWouldCutIndices)
{
    const unsigned wide[] = {0, 3, 300};
    QRTViz3DFace face(wide, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr);
    // The width is judged by the stored place: 300 needs 16 bits, although its vertex number 100
    // would fit into 8. A refusal leaves the face as it was, with its 32 bits.
    EXPECT_EQ(face.ConvertIndicesTo(Index8, 1), E_FAIL);
    EXPECT_EQ(face.GetIndexType(), Index32);
    EXPECT_EQ(face.CompressIndices(), Index16);
    EXPECT_THAT(NumbersOf(face, 1), ElementsAre(0, 3, 300));
}

TEST(PackedFace, WidensWhenNumbersBecomePlaces)
{
    const std::uint8_t packed[] = {0, 1, 90};
    QRTViz3DFace face(packed, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, Index8, nullptr, 1);
    QRTViz3DEdge edge(packed, 3, Index8, 1, 1, 1, 0);
    EXPECT_THAT(NumbersOf(face, 1), ElementsAre(0, 3, 270));
    // Both hold vertex numbers until now. Unpacking turns 90 into place 270, which is past 255, so
    // face and edge must move to 16 bits on the way.
    face.Unpack();
    edge.Unpack();
    EXPECT_EQ(face.GetIndexType(), Index16);
    EXPECT_EQ(edge.GetIndexType(), Index16);
    EXPECT_THAT(NumbersOf(face, 0), ElementsAre(0, 1, 90));
    EXPECT_THAT(NumbersOfEdge(edge, 1), ElementsAre(0, 3, 270));
}

TEST(PackedFace, WidensForASingleIndex)
{
    QRTViz3DFace face = MakeFace(Normal);
    // With 12 as its largest place the face gets along with 8 bits. The iterator takes vertex
    // numbers: 100 becomes place 300, past 255, and 30000 becomes 90000, past 65535, so the face
    // ends with 32 bits. The iterator was made before that and must still read the right arrays.
    face.CompressIndices();
    QRTViz3DFaceTrianglesIterator iterator(face);
    iterator.SetStripIndex(1, 100);
    iterator.SetFanIndex(4, 30000);
    iterator.SetFanIndex(5, 7); // there is none
    EXPECT_EQ(face.GetIndexType(), Index32);
    EXPECT_EQ(iterator.GetIndex(7), 100u);
    EXPECT_EQ(iterator.GetFanIndex(4), 30000u);
    // The two triangles end at position 5; reading behind them gives 0.
    EXPECT_EQ(iterator.GetTriangleIndex(6), 0u);
    EXPECT_EQ(iterator.GetNbVerticesPerFan(0), 5u);
    EXPECT_EQ(face.GetNormal()[2], 1);
}

TEST(PackedFace, IsTakenForAStoredFaceAndCopiedWhole)
{
    QRTViz3DFace face = MakeFace(Normal);
    EXPECT_TRUE(face.IsAKindOf(QRTVizMetaBounding));
    EXPECT_TRUE(face.IsAKindOf(QRTVizMetaEdge | QRTVizMetaFace));
    auto* const copy = static_cast<QRTViz3DFace*>(face.Duplicate());
    face.Empty();
    EXPECT_EQ(face.GetNVert(), 0u);
    EXPECT_EQ(face.GetIndexType(), Index32);
    EXPECT_EQ(NumbersOf(*copy, 0), numbers);
    copy->Destroy();
}

TEST(PackedFace, ForgetsWhatWasMeasuredWhenItsListsChange)
{
    QRTViz3DFace face = MakeFace();
    const auto measure = [&face] { face.SetArea({.size = 2}); };
    measure();
    face = MakeFace(Normal);
    // A negative size stands for an area that is not measured. Assigning other lists and writing a
    // single index must both bring it back, or the old area would be taken for that of the new
    // triangles.
    EXPECT_LT(face.GetArea().size, 0) << "assigned";
    measure();
    QRTViz3DFaceTrianglesIterator(face).SetIndex(0, 4);
    EXPECT_LT(face.GetArea().size, 0) << "an index written";
}

TEST(PackedEdge, HoldsShortListsItself)
{
    const std::uint8_t narrow[] = {1, 2, 3, 4, 5};
    const std::uint16_t wide[] = {1, 2, 3};
    const unsigned widest[] = {1, 2, 3};
    // A block of 0 bytes means that the list lies within the edge. The limit depends on the width
    // and is not one number of bytes: two indices of 32 bits, 8 bytes, stay inside, while three of
    // 16 bits, 6 bytes, get a block.
    struct Case
    {
        const char* what;
        const void* indices;
        unsigned count, type, blockBytes;
    } cases[] = {
        {"four of 8 bits", narrow, 4, Index8, 0},  {"five of 8 bits", narrow, 5, Index8, 5},
        {"two of 16 bits", wide, 2, Index16, 0},   {"three of 16 bits", wide, 3, Index16, 6},
        {"two of 32 bits", widest, 2, Index32, 0}, {"three of 32 bits", widest, 3, Index32, 12},
    };
    for (const Case& c : cases) {
        QRTViz3DEdge edge;
        void* room;
        EXPECT_EQ(edge.Allocate(c.count, room, c.type, 1), c.blockBytes) << c.what;
        std::memcpy(room, c.indices, c.count << c.type);
        // The edge already owns room, so it must not free it before it has taken the indices from
        // it.
        EXPECT_EQ(edge.ChangeIndices(room, c.count, c.type), S_OK) << c.what; // its own
        const QRTViz3DEdge copy = edge;
        edge.Empty();
        QRTViz3DEdge last = copy;
        EXPECT_EQ(NumbersOfEdge(last, 0), Numbers(narrow, narrow + c.count)) << c.what;
    }
}

TEST(PackedEdge, TakesArraysOverAndConvertsThem)
{
    const auto fill = [](auto* array) {
        for (int i = 0; i < 3; ++i)
            array[i] = static_cast<std::remove_pointer_t<decltype(array)>>(3 * i);
        return array;
    };
    // The 0 after the width hands the array over, so nothing here deletes it. Three indices of 8
    // bits have room in the edge itself, yet the array they came in must still be freed.
    QRTViz3DEdge wide(fill(new unsigned[3]), 3, Index32, 0);
    QRTViz3DEdge inlined(fill(new std::uint8_t[3]), 3, Index8, 0, 0, 1, 0);
    QRTViz3DEdge pooled(fill(new std::uint16_t[3]), 3, Index16, 0, 0, 1, 1);
    for (QRTViz3DEdge* edge : {&wide, &inlined, &pooled}) {
        EXPECT_THAT(NumbersOfEdge(*edge, 0), ElementsAre(0, 1, 2));
        EXPECT_EQ(edge->CompressIndices(), Index8);
        // 70000 needs 32 bits in either form; as a place it is 210000. The edge has to widen from
        // 8 bits by itself, and the 16 bits asked for below have to be refused.
        QRTViz3DEdgeIndicesIterator(edge).SetIndex(2, 70000);
        EXPECT_THAT(NumbersOfEdge(*edge, 0), ElementsAre(0, 1, 70000));
        EXPECT_EQ(edge->ConvertIndicesTo(Index16, 1), E_FAIL);
    }
    EXPECT_EQ(wide.ChangeIndices(nullptr, 5, Index8), E_FAIL);
    EXPECT_EQ(wide.GetSize(), 0u);
}

TEST(PackedPrimitives, MustFitIntoTheirBuffer)
{
    QRTVizOptimizedVertexBuffer vertices, fewNormals;
    // Five vertices have the places 0 to 12, just enough for the face, whose largest number is 4.
    // A buffer without any normals fits, one with four for its five vertices does not, unless the
    // face brings its own.
    vertices.Allocate(5, 0, 0, 0, 0, 0, 1);
    fewNormals.Allocate(5, 4, 0, 0, 0, 0, 1);
    const unsigned betweenVertices[] = {0, 13};
    struct Case
    {
        const char* what;
        QRTViz3DFace face;
        const QRTVizVertexBuffer& buffer;
        bool fits;
    } cases[] = {
        {"as many vertices as it names", MakeFace(), vertices, true},
        {"a normal is missing", MakeFace(), fewNormals, false},
        {"it has its own normal", MakeFace(Normal), fewNormals, true},
        {"no indices", {}, vertices, true},
    };
    for (const Case& c : cases)
        EXPECT_EQ(c.face.FitsInto(c.buffer), c.fits) << c.what;
    // 13 lies within the 15 floats of five vertices, but it is no multiple of three and points
    // into the middle of vertex 4.
    EXPECT_FALSE(QRTViz3DEdge(betweenVertices, 2, Index32, 1).FitsInto(vertices));
    EXPECT_TRUE(QRTViz3DEdge(Places, 5, Index32, 1).FitsInto(vertices));
}

} // namespace
