/*
 * Tests the primitives that a model stores: written to streams of several versions, passed over,
 * damaged, copied, drawn and built from bad input. A table of kinds tells how to make a filled and
 * an empty object and how to describe one as text, so the stream tests share their loops and the
 * round trip compares texts instead of fields. A written record is followed by the number 4711,
 * which a reader finds only if it took exactly the bytes of the record.
 */
#include "foundation/QRTRender.h"
#include "primitives2d/QRT2DAnnotationTextGP.h"
#include "primitives2d/QRT2DArcCircleGP.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "primitives2d/QRT2DNurbsGP.h"
#include "primitives2d/QRT2DPolyBezierGP.h"
#include "primitives2d/QRT2DPolyPolygonGP.h"
#include "primitives2d/QRT2DPolygonGP.h"
#include "primitives2d/QRT2DQuadStripGP.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DArcCircleGP.h"
#include "primitives3d/QRT3DArrowGP.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGPWithCrvParams.h"
#include "primitives3d/QRT3DFixedArrowGP.h"
#include "primitives3d/QRT3DFixedPlanGP.h"
#include "primitives3d/QRT3DImagePixelGP.h"
#include "primitives3d/QRT3DIndexedLineGP.h"
#include "primitives3d/QRT3DInternalSmoothEdgeGP.h"
#include "primitives3d/QRT3DLineGPWithCrvParams.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/QRT3DMirrorGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/QRT3DPolylineGP.h"
#include "streams/QRTStreamer.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <functional>
#include <sstream>

// Every kind through streams of each age · cut at every byte · who owns the arrays · what a render gets

namespace {

constexpr float Square[] = {0, 0, 0, 2, 0, 0, 2, 2, 0, 0, 2, 0};
constexpr float Up[] = {0, 0, 1};
// Places count floats, not vertices: the third corner is place 6, where Square holds 2, 2, 0.
constexpr int Corners[] = {0, 3, 6, 9}, Four[] = {4};

template <class T>
void Write(std::ostream& out, const T* values, int count)
{
    // A null list writes just the bar, as an empty one does. The bar keeps the lists apart, so a
    // value that moves from one list to the next changes the text.
    for (int i = 0; values && i < count; ++i)
        out << values[i] << ' ';
    out << "| ";
}

/// All that a surface tells its readers.
std::string Describe(QRT3DBoundingGP& surface)
{
    std::ostringstream out;
    float *vertices, *normals;
    int allocated, vertexFloats, normalFloats, triangleCount, stripCount, fanCount;
    int *triangles, *strips, *stripLengths, *fans, *fanLengths;
    surface.Get(&allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
                &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
    const auto sum = [](const int* lengths, int count) {
        int total = 0;
        for (int i = 0; i < count; ++i)
            total += lengths[i];
        return total;
    };
    Write(out, vertices, vertexFloats);
    Write(out, normals, normalFloats);
    Write(out, triangles, 3 * triangleCount);
    Write(out, strips, sum(stripLengths, stripCount));
    Write(out, stripLengths, stripCount);
    Write(out, fans, sum(fanLengths, fanCount));
    Write(out, fanLengths, fanCount);
    // Get may have made arrays for its caller, which allocated records. Clear is given the same
    // variables so that it can free them, and the text has to be complete by then.
    surface.Clear(&allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
                  &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
    return out.str();
}

std::string Describe(QRT3DLineGP& line)
{
    std::ostringstream out;
    Write(out, line.GetPoints(), 3 * line.GetNbPoints());
    out << line.GetLineType();
    return out.str();
}

std::string Describe(QRT3DMarkerGP& marker)
{
    std::ostringstream out;
    float* points;
    int count;
    QRTSymbolType symbol;
    marker.Get(&points, &count, &symbol);
    Write(out, points, 3 * count);
    out << static_cast<int>(symbol);
    return out.str();
}

// The triangle takes the first three corners, strip and fan all four. normals ends with this
// function, so the face must have its own copy, which the mode 1 | 4 asks for.
QRT3DFaceGP* MakeFace()
{
    const float normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
    return new QRT3DFaceGP(Square, 12, normals, 12, Corners, 1, Corners, 1, Four, Corners, 1, Four, nullptr, 0, 1 | 4);
}

std::string Describe(QRT3DEdgeGP& edge)
{
    // An edge that was read has no faces and so no vertices, and is given one before it is asked.
    // This changes the edge being described. The vertices would come from this face and tell
    // nothing about the stream, so only the indices go into the text.
    const auto face = QRTRef<QRT3DFaceGP>::Take(MakeFace()); // streams leave it out
    edge.SetBoundingGPs(face.Get(), nullptr);
    QRT3DBoundingGP *first, *second;
    float* vertices;
    int *indices, count;
    edge.Get(&first, &second, &vertices, &indices, &count);
    std::ostringstream out;
    Write(out, indices, count);
    return out.str();
}

struct Kind
{
    const char* name;
    unsigned char tag;
    std::function<QRTGraphicPrimitive*()> make, makeEmpty;
    std::function<std::string(QRTGraphicPrimitive&)> describe;
};

// T decides at compile time which Describe is used, and the cast to T is not checked. make must
// therefore give a T or something derived from it. makeEmpty gives an object without content for
// UnStream to fill.
template <class T>
Kind MakeKind(const char* name, unsigned char tag, std::function<QRTGraphicPrimitive*()> make)
{
    return {name, tag, std::move(make), [] { return new T; },
            [](QRTGraphicPrimitive& primitive) { return Describe(static_cast<T&>(primitive)); }};
}

float* Copy(const float* values, int count)
{
    // copy_n returns the end of what it wrote, so going back by count gives the start of the new
    // array. It belongs to whoever gets the pointer.
    return std::copy_n(values, count, new float[count]) - count;
}

const Kind kinds[] = {
    MakeKind<QRT3DFaceGP>("a face with a normal for each vertex", 80, MakeFace),
    MakeKind<QRT3DEdgeGP>("an edge", 96,
                          [] {
                              const auto face = QRTRef<QRT3DFaceGP>::Take(MakeFace());
                              int places[] = {3, 6, 9, 0};
                              return new QRT3DEdgeGP(face.Get(), nullptr, places, 4);
                          }),
    MakeKind<QRT3DPlanarFaceGP>("a planar face", 81,
                                [] {
                                    return new QRT3DPlanarFaceGP(Square, 12, Up, nullptr, 0, nullptr, 0, nullptr,
                                                                 Corners, 1, Four, nullptr, 0, 1 | 4);
                                }),
    MakeKind<QRT3DLineGP>("a closed line", 82,
                          [] { return new QRT3DLineGP(Square, 4, 1, QRT3DLineGP::ClosedPolyline); }),
    MakeKind<QRT3DMarkerGP>("one mark", 84, [] { return new QRT3DMarkerGP(Up, 1, QRTSymbolType(3), 1); }),
    MakeKind<QRT3DMarkerGP>("several marks", 84, [] { return new QRT3DMarkerGP(Square, 4, QRTSymbolType(2), 1); }),
    MakeKind<QRT3DCylinderGP>("a cylinder", 87,
                              [] {
                                  float centre[] = {1, 2, 3}, axis[] = {0, 0, 5};
                                  return new QRT3DCylinderGP(centre, axis, 2, 0.1f);
                              }),
    MakeKind<QRT3DCurvedPipeGP>("a pipe", 88,
                                [] {
                                    float spine[] = {0, 0, 0, 0, 0, 4}, down[] = {0, 0, -1}, end[] = {0, 0, 1};
                                    // One ring of three points for each of the two points of the
                                    // spine: 2 * 3 * 3 = 18 floats. The pipe is given new arrays
                                    // for spine and rings, and nothing here frees them.
                                    const float rings[] = {1, 0, 0, 0, 1, 0, -1, -1, 0, 1, 0, 4, 0, 1, 4, -1, -1, 4};
                                    return new QRT3DCurvedPipeGP(Copy(spine, 6), 2, Copy(rings, 18), 3, down, end, 1);
                                }),
};

/// Bytes of a stream that a reader gets anew.
std::string Write(QRTGraphicPrimitive& primitive, int version)
{
    QRTStreamer stream;
    stream.SetCurrentVersion(version);
    stream.SetLightDataStreaming(1);
    primitive.Stream(stream, 1);
    stream.WriteLong(4711);
    return {stream.GetBuffer(), stream.GetLength()};
}

} // namespace

TEST(StoredPrimitives, ComeBackFromStreamsOfEveryAge)
{
    for (const Kind& kind : kinds)
        for (const int version : {1000500, 1100600, 1101409, 1101410, 1101910}) {
            SCOPED_TRACE(testing::Message() << kind.name << ", " << version);
            const auto written = QRTRef<QRTGraphicPrimitive>::Take(kind.make()),
                       read = QRTRef<QRTGraphicPrimitive>::Take(kind.makeEmpty());
            written->SetGeometricModelId(12);
            std::string bytes = Write(*written, version);
            QRTStreamer stream(bytes.data(), static_cast<int>(bytes.size()));
            // Reader and writer must agree on version and light mode, or the reader expects other
            // bytes than were written.
            stream.SetCurrentVersion(version);
            stream.SetLightDataStreaming(1);
            // The kind comes first and is read here, not by UnStream, which starts behind it.
            unsigned char tag;
            stream.ReadUChar(tag);
            EXPECT_EQ(tag, kind.tag);
            read->UnStream(stream);
            int mark;
            stream.ReadLong(mark);
            EXPECT_EQ(mark, 4711) << "the reader is out of step";
            EXPECT_FALSE(stream.IsCorrupted());
            EXPECT_EQ(kind.describe(*read), kind.describe(*written));
        }
}

TEST(StoredPrimitives, ArePassedOver)
{
    for (const Kind& kind : kinds)
        for (const int version : {1000500, 1000501, 1100600, 1101409}) {
            // Skip needs no object, so it is found by the kind's tag: 96 for edges, 82 for lines.
            // Other kinds are left out of this test.
            const auto skip = kind.tag == 96 ? &QRT3DEdgeGP::Skip : kind.tag == 82 ? &QRT3DLineGP::Skip : nullptr;
            if (!skip)
                continue;
            SCOPED_TRACE(testing::Message() << kind.name << ", " << version);
            const auto written = QRTRef<QRTGraphicPrimitive>::Take(kind.make());
            std::string bytes = Write(*written, version);
            QRTStreamer stream(bytes.data(), static_cast<int>(bytes.size()));
            stream.SetCurrentVersion(version);
            stream.Advance(1);
            skip(stream);
            int mark;
            stream.ReadLong(mark);
            EXPECT_EQ(mark, 4711);
        }
}

TEST(StoredPrimitives, OutliveDamagedStreams)
{
    for (const Kind& kind : kinds)
        for (const int version : {1000500, 1101910}) {
            SCOPED_TRACE(testing::Message() << kind.name << ", " << version);
            const auto written = QRTRef<QRTGraphicPrimitive>::Take(kind.make());
            const std::string bytes = Write(*written, version);
            // Position 0 is the kind, which is stepped over below. The last four bytes are the
            // number 4711: a cut there would leave the record whole, and there would be nothing to
            // notice. For 50 bytes i runs from 1 to 45.
            for (std::size_t i = 1; i + 4 < bytes.size(); ++i)
                for (const bool isCut : {true, false}) {
                    std::string damaged = bytes;
                    if (isCut)
                        damaged.resize(i);
                    else
                        damaged[i] = static_cast<char>(damaged[i] ^ 0xFF);
                    QRTStreamer stream(damaged.data(), static_cast<int>(damaged.size()));
                    stream.SetCurrentVersion(version);
                    stream.SetLightDataStreaming(1);
                    stream.Advance(1);
                    const auto read = QRTRef<QRTGraphicPrimitive>::Take(kind.makeEmpty());
                    read->UnStream(stream);
                    // A cut has to be noticed. A changed byte may give another valid record, so in
                    // that case only reading and describing have to go well.
                    EXPECT_TRUE(!isCut || stream.IsCorrupted()) << "cut at " << i;
                    kind.describe(*read);
                }
        }
}

TEST(StoredPrimitives, FreeWhatIsTheirs)
{
    // The sanitizers find what is freed twice, or never
    auto* const borrowed = static_cast<float*>(std::malloc(sizeof(Square)));
    std::ranges::copy(Square, borrowed);
    {
        // The 0 lends the points to the line, which must not free them; further down a 1 makes a
        // line keep a copy. The block is from malloc, so a delete[] by mistake is reported as
        // well.
        const QRT3DLineGP line(borrowed, 4, 0, QRT3DLineGP::Segments);
        QRT3DLineGP copy(line);
        copy = QRT3DLineGP(Square, 2, 1, QRT3DLineGP::Polyline);
        QRT3DMarkerGP marker(borrowed, 4, QRTSymbolType(1), 0), other(Square, 4, QRTSymbolType(1), 1);
        // other has points of its own until now and must free them when it takes over what marker
        // has.
        other = marker;
        int isCreated = 0;
        // isCreated tells that the compact form was made by this call, so somebody has to take it.
        // It goes back to the line, or it would leak.
        QRTVizPrimitive* const compact = copy.GetVizPrimitive(isCreated);
        ASSERT_TRUE(isCreated);
        copy.SetVizPrimitive(compact, 0);
        EXPECT_EQ(copy.GetNbPoints(), 2);
        EXPECT_EQ(copy.GetPoints()[3], 2);
    }
    EXPECT_EQ(borrowed[3], 2);
    // The modes run from lent arrays, 0, to copied ones. face is emptied before the other two are
    // described, so neither may rely on arrays that face frees. With lent vertices they still need
    // borrowed, which is freed only after the loop.
    for (const char mode : {0, 1, 1 | 4}) {
        QRT3DFaceGP face(borrowed, 12, Up, 3, Corners, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, mode);
        QRT3DFaceGP copy(face), assigned;
        assigned = face;
        face.Empty();
        EXPECT_EQ(Describe(copy), Describe(assigned));
    }
    std::free(borrowed);

    const auto face = QRTMake<QRT3DFaceGP>(Square, 12, Up, 3, Corners, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                           nullptr, 0, char{1 | 4});
    int indices[] = {0, 3, 6};
    float parameters[] = {0, 0.5f, 1};
    QRT3DEdgeGPWithCrvParams edge(face.Get(), nullptr, indices, 3, parameters);
    QRT3DEdgeGPWithCrvParams copy(edge);
    float tangents[] = {1, 0, 0, 1, 0, 0, 0, 1, 0}, *given;
    EXPECT_EQ(copy.SetTangents(tangents, 1), S_OK);
    EXPECT_EQ(copy.GetTangents(&given), S_OK);
    EXPECT_EQ(given[7], 1);
    EXPECT_EQ(copy.GetSize(), 3);
}

TEST(StoredPrimitives, ReachARenderInSimplerForms)
{
    // Writes the calls down as text, so that one comparison covers their kind, number and order.
    // points[3] is the x of the second point, so a line must arrive with at least two.
    class Render : public QRTRender
    {
    public:
        using QRTRender::QRTRender;
        void ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType symbol) override
        {
            text << "marker " << points[0] << ' ' << count << ' ' << static_cast<int>(symbol) << '\n';
        }
        void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) override
        {
            text << "line " << points[3] << ' ' << count << ' ' << kind << ' ' << flag << '\n';
        }
        std::ostringstream text;
    };
    const QRTSupport support(10, 10, nullptr);
    Render render(support);
    const float endless[] = {0, 0, 0, 2e6f, 0, 0};
    QRT3DMarkerGP(Up, 1, QRTSymbolType(3), 1).Draw(render);
    QRT3DMarkerGP(Square, 4, QRTSymbolType(2), 1).Draw(render);
    QRT3DLineGP(Square, 4, 1, QRT3DLineGP::ClosedPolyline).Draw(render);
    QRT3DLineGP(endless, 2, 1, QRT3DLineGP::Segments).Draw(render);
    // The closed square arrives as kind 2 with flag 0, the segment that reaches out to 2e6 as kind
    // 0 with flag 2.
    EXPECT_EQ(render.text.str(), "marker 0 1 3\nmarker 0 4 2\nline 2 4 2 0\nline 2e+06 2 0 2\n");
}

/// By which clicks look for it. In a model in metres it is as small as what counts as one point in millimetres.
TEST(StoredPrimitives, SmallFacesHaveASphereRoundTheirCorners)
{
    constexpr float Half = 0.0005f;
    const float vertices[] = {0, 0, 0, Half, 0, 0, 0, Half, 0};
    const int corners[] = {0, 3, 6};
    const auto face = QRTMake<QRT3DFaceGP>(vertices, 9, nullptr, 0, corners, 1, nullptr, 0, nullptr, nullptr, 0,
                                           nullptr, nullptr, 0, char{1});
    // A corner is a place, so vertices + corner points at its three floats. A sphere shrunk to a
    // point would fail, since two of the corners are about 0.0007 apart. The factor allows for
    // rounding.
    for (const int corner : corners)
        EXPECT_LE(QRTMathPointf(vertices + corner).DistanceTo(QRTMathPointf(face->GetSphereCenter())),
                  1.0001f * face->GetSphereRadius());
}

TEST(StoredPrimitives, AreEmptyWhereIndicesMissTheirVertices)
{
    // Square has 12 floats, so its places are 0, 3, 6 and 9. 12 is the first one behind them; 1
    // and 2 lie inside but begin in the middle of a vertex. One index that misses is enough to
    // empty the whole face.
    const struct
    {
        const char* what;
        int corners[3], normalFloats;
        bool isWhole;
    } cases[] = {
        {"places of vertices", {0, 3, 9}, 12, true},
        {"one behind the last", {0, 3, 12}, 12, false},
        {"negative ones", {-3, 0, 3}, 12, false},
        {"numbers of vertices, which lie between places", {0, 1, 2}, 12, false},
        {"a vertex without a normal", {0, 3, 9}, 9, false},
    };
    for (const auto& c : cases) {
        const auto make = [](const int* corners, int normalFloats) {
            return QRTMake<QRT3DFaceGP>(Square, 12, Square, normalFloats, corners, 1, nullptr, 0, nullptr, nullptr, 0,
                                        nullptr, nullptr, 0, char{1 | 4});
        };
        EXPECT_EQ(make(c.corners, c.normalFloats)->GetSphereRadius() > 0, c.isWhole) << c.what;
        // Too few normals are a matter of the face; the line of that case has good indices.
        if (c.normalFloats < 12)
            continue;
        // The edge lies on a face with good indices, so only its own can empty it.
        const auto face = make(Corners, 12);
        int line[] = {c.corners[0], c.corners[1], c.corners[2]};
        const auto edge = QRTMake<QRT3DEdgeGP>(face.Get(), nullptr, line, 3);
        EXPECT_EQ(edge->GetSize(), c.isWhole ? 3 : 0) << c.what;
    }
}

/// A host's arithmetic may go wrong, or there is nothing where it points: in 3D, and on sheets.
TEST(StoredPrimitives, AreEmptyWithNegativeCountsOrNothingToCount)
{
    constexpr char Copied = 1 | 4;
    constexpr int Negative[] = {-4};
    const auto makeFace = [](int vertices, int normals, int triangles, int strips, const int* lengths) {
        return new QRT3DFaceGP(Square, vertices, Square, normals, Corners, triangles, Corners, strips, lengths, nullptr,
                               0, nullptr, nullptr, 0, Copied);
    };
    const auto face = QRTMake<QRT3DFaceGP>();
    const auto copy = [](const float* values, int count) {
        return std::copy_n(values, count, new float[count]) - count;
    };
    int indices[] = {0, 3};
    float up[] = {0, 0, 1};
    // The table holds functions, not objects, so that a constructor that fails does so in the loop
    // below, where the case is named. unsigned(-4) wraps round to 4294967292, which is how a
    // negative count looks to a class that takes an unsigned one.
    const struct
    {
        const char* what;
        std::function<QRTGraphicPrimitive*()> make;
    } cases[] = {
        {"vertices of a face", [&] { return makeFace(-12, 12, 1, 1, Four); }},
        {"its normals", [&] { return makeFace(12, -12, 1, 1, Four); }},
        {"its triangles", [&] { return makeFace(12, 12, -1, 1, Four); }},
        {"its strips", [&] { return makeFace(12, 12, 1, -1, Four); }},
        {"a strip's length", [&] { return makeFace(12, 12, 1, 1, Negative); }},
        {"a face of nothing",
         [] {
             // The counts promise data, but the pointers are null. With the mode for copies the
             // constructor itself would be the first to read from them.
             return new QRT3DFaceGP(nullptr, 12, nullptr, 12, nullptr, 1, nullptr, 1, nullptr, nullptr, 1, nullptr,
                                    nullptr, 0, Copied);
         }},
        {"a face whose strips have no lengths",
         [] {
             return new QRT3DFaceGP(Square, 12, Square, 12, nullptr, 0, Corners, 1, nullptr, Corners, 1, nullptr,
                                    nullptr, 0, Copied);
         }},
        {"a face whose vertices are missing",
         [] {
             return new QRT3DFaceGP(nullptr, 12, Square, 12, Corners, 1, Corners, 1, Four, nullptr, 0, nullptr, nullptr,
                                    0, 0);
         }},
        {"an edge", [&] { return new QRT3DEdgeGP(face.Get(), nullptr, indices, -2); }},
        {"a line", [&] { return new QRT3DLineGP(Square, -4, 1, QRT3DLineGP::Polyline); }},
        {"a line of nothing", [] { return new QRT3DLineGP(nullptr, 4, 1, QRT3DLineGP::Polyline); }},
        {"a lent line of nothing", [] { return new QRT3DLineGP(nullptr, 4, 0, QRT3DLineGP::Polyline); }},
        {"markers of nothing", [] { return new QRT3DMarkerGP(nullptr, 4, QRTSymbolType(2), 0); }},
        {"a marker of nothing", [] { return new QRT3DMarkerGP(nullptr, 1, QRTSymbolType(2), 1); }},
        {"markers", [&] { return new QRT3DMarkerGP(Square, -4, QRTSymbolType(2), 1); }},
        {"an indexed line", [&] { return new QRT3DIndexedLineGP(Square, 4, unsigned(-4), nullptr, 1, 0, 1); }},
        {"a pipe's spine", [&] { return new QRT3DCurvedPipeGP(copy(Square, 6), -2, copy(Square, 12), 4, up, up, 1); }},
        {"a pipe's section",
         [&] { return new QRT3DCurvedPipeGP(copy(Square, 6), 2, copy(Square, 12), -4, up, up, 1); }},
        {"a line on a sheet", [&] { return new QRT2DLineGP(Square, -4, 1, 0); }},
        {"markers on a sheet", [&] { return new QRT2DMarkerGP(Square, -4, QRTSymbolType(2)); }},
        {"a spline", [&] { return new QRT2DNurbsGP(3, Square, -4, Square, 7, 0, 1, nullptr, 1); }},
        {"Bezier curves", [&] { return new QRT2DPolyBezierGP(Square, -4, 1); }},
        {"a polygon", [&] { return new QRT2DPolygonGP(Square, -4, 1); }},
        {"its contours", [&] { return new QRT2DPolygonGP(-1, Four, Square); }},
        {"the length of one", [&] { return new QRT2DPolyPolygonGP(Square, 1, Negative, 1, 0); }},
        {"a strip of quadrilaterals", [&] { return new QRT2DQuadStripGP(Square, -4, Square); }},
    };
    const QRTSupport support(10, 10, nullptr);
    for (const auto& [what, make] : cases) {
        QRTRender render(support);
        // A new[] with a negative count throws std::bad_array_new_length, which would be reported
        // here. Drawing then uses whatever counts the constructor kept. The primitive is released
        // at the end of the statement.
        EXPECT_NO_THROW(QRTRef<QRTGraphicPrimitive>::Take(make())->Draw(render)) << what;
    }
}

/// Whoever holds the class itself may ask what whoever holds a primitive may.
template <class... Kinds>
void ExpectKinds()
{
    // primitive points to the concrete class, and IsAKindOf is asked with a meta class and with a
    // name. In C++ a class that declares one of two overloads again hides the other, and then this
    // would not compile.
    const auto ask = [](const auto& primitive) {
        EXPECT_TRUE(primitive->IsAKindOf(primitive->MetaClass())) << primitive->IsA();
        EXPECT_TRUE(primitive->IsAKindOf("QRTGraphicPrimitive") || primitive->IsAKindOf("QRTBaseUnknown"));
    };
    (ask(QRTMake<Kinds>()), ...);
}

TEST(StoredPrimitives, TellTheirKindToWhoHoldsTheirClass)
{
    // A class in this list must be possible to make without arguments, since ExpectKinds passes
    // none.
    ExpectKinds<QRT2DAnnotationTextGP, QRT2DArcCircleGP, QRT2DArcEllipseGP, QRT3DAnnotationTextGP, QRT3DArcCircleGP,
                QRT3DArcEllipseGP, QRT3DArrowGP, QRT3DCurvedPipeGP, QRT3DCylinderGP, QRT3DEdgeGP, QRT3DFaceGP,
                QRT3DFixedArrowGP, QRT3DFixedPlanGP, QRT3DImagePixelGP, QRT3DIndexedLineGP, QRT3DLineGP, QRT3DMarkerGP,
                QRT3DMirrorGP, QRT3DPlanarFaceGP, QRT3DPolylineGP>();
}
