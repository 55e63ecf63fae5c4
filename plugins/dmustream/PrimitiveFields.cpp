/*
 * Takes whole primitives and vertex buffers to and from a stream. TakeAny writes a tag and a
 * record, or reads the tag and looks for a maker, first among the own records and then in Kinds.
 * Buffer takes a header of counts and flags and then the arrays it announces; when reading,
 * MendVertices replaces vertices that aren't finite. The places of these are what UsesAny,
 * CopyWithout and GetStretchesWithout expect, to test a primitive or rebuild it without them. They
 * use binary searches, so the list has to stay sorted.
 */
#include "PrimitiveFields.h"

#include "RecordCodes.h"
#include "primitives2d/QRT2DAnnotationTextGP.h"
#include "primitives2d/QRT2DArcCircleGP.h"
#include "primitives2d/QRT2DArcEllipseGP.h"
#include "primitives2d/QRT2DArrowSymbolGP.h"
#include "primitives2d/QRT2DFixedArrowGP.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives2d/QRT2DImagePixelGP.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "primitives2d/QRT2DNurbsGP.h"
#include "primitives2d/QRT2DPerforatedPolygonGP.h"
#include "primitives2d/QRT2DPolyBezierGP.h"
#include "primitives2d/QRT2DPolyPolygonGP.h"
#include "primitives2d/QRT2DPolygonGP.h"
#include "primitives2d/QRT2DRectangleGP.h"
#include "primitives2d/QRT2DSymbolGP.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DArcCircleGP.h"
#include "primitives3d/QRT3DArcEllipseGP.h"
#include "primitives3d/QRT3DArrowGP.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DEdgeGPWithCrvParams.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DFixedArrowGP.h"
#include "primitives3d/QRT3DFixedPlanGP.h"
#include "primitives3d/QRT3DImagePixelGP.h"
#include "primitives3d/QRT3DInternalSmoothEdgeGP.h"
#include "primitives3d/QRT3DLightSourceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "streams/RecordTags.h"
#include "system/QRTError.h"
#include "system/QRTRef.h"

#include <algorithm>
#include <array>
#include <functional>

namespace QRTInternal {

namespace {

template <class Primitive>
QRTGraphicPrimitive* Make()
{
    return new Primitive;
}

/// The kinds of primitives that stand in scenes, by the byte before their records.
constexpr struct
{
    // The table serves reading only. When writing, the primitive puts its tag itself in Stream,
    // and that has to be the one that stands here with its class.
    QRTRecordTag::Tag tag;
    QRTGraphicPrimitive* (*make)();
} Kinds[] = {
    {QRTRecordTag::Face3D, Make<QRT3DFaceGP>},
    {QRTRecordTag::PlanarFace3D, Make<QRT3DPlanarFaceGP>},
    {QRTRecordTag::Line3D, Make<QRT3DLineGP>},
    {QRTRecordTag::Marker3D, Make<QRT3DMarkerGP>},
    {QRTRecordTag::FixedArrow3D, Make<QRT3DFixedArrowGP>},
    {QRTRecordTag::FixedPlane3D, Make<QRT3DFixedPlanGP>},
    {QRTRecordTag::Cylinder3D, Make<QRT3DCylinderGP>},
    {QRTRecordTag::CurvedPipe3D, Make<QRT3DCurvedPipeGP>},
    {QRTRecordTag::AnnotationText3D, Make<QRT3DAnnotationTextGP>},
    {QRTRecordTag::Edge3D, Make<QRT3DEdgeGP>},
    {QRTRecordTag::SmoothEdge3D, Make<QRT3DInternalSmoothEdgeGP>},
    {QRTRecordTag::LightSource, Make<QRT3DLightSourceGP>},
    {QRTRecordTag::EdgeWithParameters3D, Make<QRT3DEdgeGPWithCrvParams>},
    {QRTRecordTag::Arrow3D, Make<QRT3DArrowGP>},
    {QRTRecordTag::ArcEllipse3D, Make<QRT3DArcEllipseGP>},
    {QRTRecordTag::ArcCircle3D, Make<QRT3DArcCircleGP>},
    {QRTRecordTag::Image3D, Make<QRT3DImagePixelGP>},
    {QRTRecordTag::GeometricText2D, Make<QRT2DGeometricTextGP>},
    {QRTRecordTag::ArcCircle2D, Make<QRT2DArcCircleGP>},
    {QRTRecordTag::ArcEllipse2D, Make<QRT2DArcEllipseGP>},
    {QRTRecordTag::Line2D, Make<QRT2DLineGP>},
    {QRTRecordTag::Marker2D, Make<QRT2DMarkerGP>},
    {QRTRecordTag::Polygon2D, Make<QRT2DPolygonGP>},
    {QRTRecordTag::Rectangle2D, Make<QRT2DRectangleGP>},
    {QRTRecordTag::ArrowSymbol2D, Make<QRT2DArrowSymbolGP>},
    {QRTRecordTag::Symbol2D, Make<QRT2DSymbolGP>},
    {QRTRecordTag::AnnotationText2D, Make<QRT2DAnnotationTextGP>},
    {QRTRecordTag::FixedArrow2D, Make<QRT2DFixedArrowGP>},
    {QRTRecordTag::Image2D, Make<QRT2DImagePixelGP>},
    {QRTRecordTag::NurbsCurve2D, Make<QRT2DNurbsGP>},
    {QRTRecordTag::PolyBezier2D, Make<QRT2DPolyBezierGP>},
    {QRTRecordTag::PolyPolygon2D, Make<QRT2DPolyPolygonGP>},
    {QRTRecordTag::PerforatedPolygon2D, Make<QRT2DPerforatedPolygonGP>},
};

} // namespace

void PrimitiveFields::TakeAny(QRTGraphicPrimitive*& primitive)
{
    QRTStreamer& streamer = GetStreamer();
    if (!IsReading()) {
        // Own records come first, but only for exactly the class in the table: an object of a
        // derived class goes on to its usual record below.
        if (primitive && streamer.GetCurrentVersion() >= FirstWithOwnRecords)
            for (const OwnRecord& own : GetOwnRecords())
                if (primitive->GetMetaObject() == own.kind && own.isNeeded(*primitive)) {
                    NoteOwnRecord();
                    streamer.WriteUChar(own.tag);
                    own.take(*this, *primitive);
                    return;
                }
        const unsigned begin = streamer.GetCurrentPosition();
        primitive ? primitive->Stream(streamer, 1) : streamer.WriteUChar(QRTRecordTag::NoRecord);
        constexpr unsigned TagAlone = 1;
        // One byte means that nothing followed the tag, so the primitive is missing from the file.
        // Names are compared by address with the last one told, so primitives of classes A, A, B,
        // A give three messages: A, B and A.
        if (primitive && streamer.GetCurrentPosition() - begin == TagAlone && _leftOut != primitive->IsA())
            TellOfScene(std::string("primitives are left out: ") + (_leftOut = primitive->IsA()));
        return;
    }
    primitive = nullptr;
    unsigned char tag = QRTRecordTag::NoRecord;
    streamer.ReadUChar(tag);
    if (tag == QRTRecordTag::NoRecord)
        return;
    for (const OwnRecord& own : GetOwnRecords())
        if (own.tag == tag) {
            // Owns the primitive while its record is read, so that an exception on the way doesn't
            // leak it. Then release hands it to the caller.
            OwnPrimitive<QRTGraphicPrimitive> read(own.make());
            own.take(*this, *read);
            primitive = read.release();
            return;
        }
    for (const auto& kind : Kinds)
        if (kind.tag == tag) {
            OwnPrimitive<QRTGraphicPrimitive> read(kind.make());
            read->UnStream(streamer);
            primitive = read.release();
            return;
        }
    // Nothing says how long the record of an unknown kind is, so what comes after it can't be
    // found.
    streamer.SetCorrupted();
}

// Expects three floats for each vertex. A place is the index of the first of them, not the number
// of the vertex: (1, 2, 3), (NaN, 0, 0), (4, 5, 6) gives the place 3, and that vertex becomes (1,
// 2, 3).
std::vector<std::uint32_t> MendVertices(std::span<float> points)
{
    std::vector<std::uint32_t> mended;
    if (AreFinite(points.data(), points.size()))
        return mended;
    const float* sound = nullptr;
    for (std::size_t place = 0; place < points.size(); place += 3)
        if (!AreFinite(&points[place], 3))
            mended.push_back(static_cast<std::uint32_t>(place));
        else if (!sound)
            sound = &points[place];
    // Needs the first loop to be over, as the first finite vertex may come after broken ones. If
    // there is none, they all go to the origin.
    for (const std::uint32_t place : mended)
        for (std::uint32_t axis = 0; axis < 3; ++axis)
            points[place + axis] = sound ? sound[axis] : 0;
    return mended;
}

bool UsesAny(QRTVizPrimitive& primitive, const std::vector<std::uint32_t>& places)
{
    if (places.empty())
        return false;
    const auto isOne = [&](std::uint32_t place) { return std::ranges::binary_search(places, place); };
    if (auto* const face = dynamic_cast<QRTViz3DFace*>(&primitive))
        return ForEachTriangle(*face, [&](std::uint32_t a, std::uint32_t b, std::uint32_t c, int) {
            // True ends the walk at the first triangle with such a corner. CopyWithout answers
            // false instead, to see all of them.
            return isOne(a) || isOne(b) || isOne(c);
        });
    auto* const edge = dynamic_cast<QRTViz3DEdge*>(&primitive);
    if (!edge)
        return false;
    QRTViz3DEdgeIndicesIterator indices(*edge);
    // Makes the iterator give places in the array of floats, like those in the list. As a plain
    // number, vertex 2 would be looked up as 2 and not as 6.
    indices.SetVerticesIndicesAsPosInArray(1);
    for (unsigned i = 0; i < indices.GetNbIndices(); ++i)
        if (isOne(indices.GetIndex(i)))
            return true;
    return false;
}

QRTViz3DFace* CopyWithout(const std::vector<std::uint32_t>& places, QRTViz3DFace& face)
{
    std::vector<std::uint32_t> corners;
    ForEachTriangle(face, [&](std::uint32_t a, std::uint32_t b, std::uint32_t c, int) {
        if (std::ranges::none_of(std::array{a, b, c},
                                 [&](std::uint32_t place) { return std::ranges::binary_search(places, place); }))
            corners.insert(corners.end(), {a, b, c});
        return false;
    });
    // The corners are still places in the same array of vertices, so the new face goes with the
    // buffer of the old one, which stays as it is.
    return new QRTViz3DFace(corners.data(), static_cast<unsigned>(corners.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                            nullptr, face.GetNormal());
}

std::vector<std::vector<std::uint32_t>> GetStretchesWithout(const std::vector<std::uint32_t>& places,
                                                            QRTViz3DEdge& edge)
{
    // One stretch is there from the start, so that back() is valid. A vertex from the list opens
    // the next one: 0, 3, 6, 9, 12 without 6 gives {0, 3} and {9, 12}.
    std::vector<std::vector<std::uint32_t>> stretches(1);
    QRTViz3DEdgeIndicesIterator indices(edge);
    indices.SetVerticesIndicesAsPosInArray(1);
    for (unsigned i = 0; i < indices.GetNbIndices(); ++i) {
        const std::uint32_t place = indices.GetIndex(i);
        if (std::ranges::binary_search(places, place))
            stretches.emplace_back();
        else
            stretches.back().push_back(place);
    }
    // Two such vertices in a row, or one at an end, leave an empty stretch, and a single point
    // makes no line.
    std::erase_if(stretches, [](const auto& stretch) { return stretch.size() < 2; });
    // Stretches of equal length keep their order along the edge.
    std::ranges::stable_sort(stretches, std::greater(), &std::vector<std::uint32_t>::size);
    return stretches;
}

QRTVizPrimitive* CopyWithout(const std::vector<std::uint32_t>& places, QRTVizPrimitive& primitive)
{
    if (auto* const face = dynamic_cast<QRTViz3DFace*>(&primitive))
        return CopyWithout(places, *face);
    auto* const edge = dynamic_cast<QRTViz3DEdge*>(&primitive);
    const auto stretches = edge ? GetStretchesWithout(places, *edge) : std::vector<std::vector<std::uint32_t>>();
    if (stretches.empty())
        return nullptr;
    constexpr unsigned Copied = 1;
    const auto count = static_cast<unsigned>(stretches[0].size());
    // The edge gets its own copy of the indices, as the stretches end with this function. Shorter
    // stretches are dropped here; GetStretchesWithout gives them all.
    return new QRTViz3DEdge(stretches[0].data(), count, Index32, Copied);
}

// When writing, the buffer must not be null, and `mended` stays as it is. When reading, the old
// pointer is overwritten without being released, and a corrupt header leaves it null.
void PrimitiveFields::Buffer(QRTVizVertexBuffer*& buffer, std::vector<std::uint32_t>& mended)
{
    std::uint32_t vertices = 0, normals = 0;
    unsigned char dimension = 0;
    bool hasUV = false, hasTangents = false;
    if (!IsReading()) {
        // A missing array counts as 0 or false, so the header says which arrays follow. Normals
        // have a count of their own.
        vertices = buffer->GetVertices() ? buffer->GetNumberOfVertices() : 0;
        normals = buffer->GetNormals() ? buffer->GetNumberOfNormals() : 0;
        dimension = vertices && buffer->GetTextures() ? buffer->GetNumberOfTextureCoordinates() : 0;
        hasUV = vertices && buffer->GetUV();
        hasTangents = vertices && buffer->GetTangents();
    }
    (*this)(vertices, normals, dimension, hasUV, hasTangents);
    QRTRef<QRTVizVertexBuffer> read;
    if (IsReading()) {
        constexpr std::uint32_t Most = 1u << 28;
        constexpr int Point = 3 * sizeof(float), Pair = 2 * sizeof(float);
        // Texture coordinates take three floats whatever the dimension, and binormals come with
        // the tangents. With dimension 2 and UV, a vertex takes 12 + 12 + 8 = 32 bytes, so 1000 of
        // them with 1000 normals take 44000.
        const std::int64_t sizeOfVertex =
            Point + (dimension ? Point : 0) + (hasUV ? Pair : 0) + (hasTangents ? 2 * Point : 0);
        const std::int64_t size = sizeOfVertex * vertices + std::int64_t{Point} * normals;
        buffer = nullptr; // until it is read
        // The counts come from the stream, so they are checked before memory is allocated for
        // them. Most also keeps 3 * vertices at 805306368 or below, which fits the int for
        // ReadFloat and the 32 bits of a place.
        if (vertices > Most || normals > Most || dimension > 3 || !GetStreamer().HasBytes(size)) {
            GetStreamer().SetCorrupted();
            return;
        }
        // It takes other texture coordinates later, which the smaller kind refuses
        read = QRTRef<QRTVizVertexBuffer>::Take(new QRTViz3DFaceVertexBuffer);
        if (FAILED(read->Allocate(vertices, normals, dimension > 0, dimension, hasUV, hasTangents, 0)))
            QRTThrow(QRTResourceError(QRTOutOfMemory)); // the record itself is whole
    }
    // Reading fills the new buffer, which `read` owns until Detach passes it to the caller;
    // writing uses the caller's.
    QRTVizVertexBuffer& arrays = read ? *read : *buffer;
    const std::size_t size = 3 * std::size_t{vertices};
    if (IsReading()) {
        GetStreamer().ReadFloat(arrays.GetVertices(), static_cast<int>(size));
        mended = MendVertices({arrays.GetVertices(), size});
    } else {
        Array(arrays.GetVertices(), size);
    }
    Directions(arrays.GetNormals(), 3 * std::size_t{normals});
    if (dimension)
        Directions(arrays.GetTextures(), size);
    if (hasUV)
        Directions(arrays.GetUV(), 2 * std::size_t{vertices});
    if (hasTangents) {
        Directions(arrays.GetTangents(), size);
        Directions(arrays.GetBinormals(), size);
    }
    if (read)
        buffer = read.Detach();
}

} // namespace QRTInternal
