/*
 * Keeps a polyline on the first of two faces: it holds counted references to both faces and owns a
 * compact edge, whose indices point into the first face's vertex buffer. The constructor and
 * SetBoundingGPs test the indices against that buffer, and empty the edge where they do not fit.
 * Assignment, SetVizPrimitive and Empty end in ResetStorage, which gives up the driver's data for
 * the old line. Streams carry the line without its faces, packed or in an older form, as the
 * stream's version demands.
 */
#include "primitives3d/QRT3DEdgeGP.h"

#include "basics/QRTVizMetaClass.h"
#include "card/QRTDriver.h"
#include "foundation/QRTRender.h"
#include "primitives3d/QRT3DBoundingGP.h"
#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <algorithm>
#include <memory>

using QRTInternal::Index32;

namespace {

// Stream versions

constinit QRTDriverSwitch freesEdges(3), keepsLines(120);

// Adds the reference that the edge holds on a face. Null passes through, as either face may be
// missing.
template <class Primitive>
Primitive* Share(Primitive* primitive)
{
    if (primitive)
        primitive->AddRef();
    return primitive;
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRT3DEdgeGP::QRT3DEdgeGP(QRT3DBoundingGP* first, QRT3DBoundingGP* second, int* indices, int count)
    : _first(Share(first)),
      _second(Share(second)),
      _edge(new QRTViz3DEdge(reinterpret_cast<unsigned*>(indices), std::max(count, 0), Index32, 1))
{
    // Without vertices there is nothing to test against, so the indices stay as given. Where they
    // do not fit, Empty drops the line and both faces.
    const QRTVizVertexBuffer* const buffer = GetVertexBuffer();
    if (buffer && buffer->GetVertices() && !_edge->FitsInto(*buffer))
        QRT3DEdgeGP::Empty();
}

QRT3DEdgeGP::QRT3DEdgeGP(const QRT3DEdgeGP& other)
    : QRTGraphicPrimitive(other),
      _first(Share(other._first)),
      _second(Share(other._second)),
      _edge(other._edge ? new QRTViz3DEdge(*other._edge) : nullptr)
{}

QRT3DEdgeGP& QRT3DEdgeGP::operator=(const QRT3DEdgeGP& other)
{
    if (this == &other)
        return *this;
    QRTGraphicPrimitive::operator=(other);
    // The new references are taken before the old ones go, so the count of a face that both edges
    // name does not dip in between.
    QRT3DBoundingGP *const first = Share(other._first), *const second = Share(other._second);
    LetFacesGo();
    _first = first;
    _second = second;
    if (_edge)
        _edge->Destroy();
    _edge = other._edge ? new QRTViz3DEdge(*other._edge) : nullptr;
    ResetStorage();
    return *this;
}

QRT3DEdgeGP::~QRT3DEdgeGP()
{
    if (_edge)
        _edge->Destroy();
    QRT3DEdgeGP::ResetStorage();
    LetFacesGo();
}

void QRT3DEdgeGP::ResetStorage()
{
    // The driver frees its data only where there is a handle and both switches are off. The handle
    // becomes 0 in either case, so a second call does nothing.
    if (_driverHandle && !freesEdges.IsOn() && !keepsLines.IsOn())
        DriverFreeEdgeData(&_driverHandle);
    _driverHandle = 0;
}

void QRT3DEdgeGP::LetFacesGo()
{
    for (QRT3DBoundingGP** face : {&_first, &_second}) {
        if (*face)
            (*face)->Release();
        *face = nullptr;
    }
}

void QRT3DEdgeGP::Empty()
{
    if (_edge)
        _edge->Empty();
    LetFacesGo();
    ResetStorage();
}

const QRTVizMetaClass& QRT3DEdgeGP::MetaClass() const
{
    return QRTVizMetaEdge;
}

const char* QRT3DEdgeGP::VizIsA() const
{
    return "QRT3DEdgeGP";
}

// --- Geometry --------------------------------------------------------------------------------------------------------

void QRT3DEdgeGP::Get(QRT3DBoundingGP** first, QRT3DBoundingGP** second, float** vertices, int** indices, int* count)
{
    GetBoundingGPs(first, second);
    *vertices = nullptr;
    *indices = nullptr;
    *count = 0;
    if (!_first)
        return;
    int allocated = 0, floats = 0;
    _first->GetVertices(&allocated, vertices, &floats);
    // Here the array was made for this call alone. Indices into it would be of no use to the
    // edge's callers, so it is cleared at once and the line stays null.
    if (allocated) {
        _first->ClearVertices(&allocated, vertices, &floats);
        *vertices = nullptr;
        return;
    }
    if (!_edge)
        return;
    // Callers get the indices as int, so any other type is converted first, within the compact
    // edge itself.
    if (_edge->GetIndexType() != Index32)
        _edge->ConvertIndicesTo(Index32, 0);
    void* places;
    unsigned size, indexType;
    _edge->Get(places, size, indexType, 1);
    *indices = static_cast<int*>(places);
    *count = static_cast<int>(size);
}

void QRT3DEdgeGP::GetBoundingGPs(QRT3DBoundingGP** first, QRT3DBoundingGP** second) const
{
    *first = _first;
    *second = _second;
}

HRESULT QRT3DEdgeGP::SetBoundingGPs(QRT3DBoundingGP* first, QRT3DBoundingGP* second)
{
    // The order matters: if the edge gets a face that it already has and holds the last reference
    // to it, releasing first would end that face.
    Share(first);
    Share(second);
    LetFacesGo();
    _first = first;
    _second = second;
    const QRTVizVertexBuffer* const buffer = GetVertexBuffer();
    // With no line or no buffer there is nothing to test, and the new faces stay. On failure Empty
    // lets them go again.
    if (!_edge || !buffer || _edge->FitsInto(*buffer))
        return S_OK;
    Empty();
    return E_FAIL;
}

QRTVizVertexBuffer* QRT3DEdgeGP::GetVertexBuffer() const
{
    return _first ? _first->GetVertexBuffer() : nullptr;
}

int QRT3DEdgeGP::GetSize() const
{
    return _edge ? static_cast<int>(_edge->GetSize()) : 0;
}

QRTVizPrimitive* QRT3DEdgeGP::GetVizPrimitive(int& created)
{
    created = 0;
    return _edge;
}

void QRT3DEdgeGP::SetVizPrimitive(QRTVizPrimitive* primitive, int copy)
{
    // The cast tests nothing, so the primitive must be a QRTViz3DEdge. With copy 0 the edge takes
    // it over and destroys it later. Its own present edge must be left alone here, or it would be
    // destroyed and then kept.
    auto* const given = static_cast<QRTViz3DEdge*>(primitive);
    QRTViz3DEdge* const edge = copy && given ? new QRTViz3DEdge(*given) : given;
    if (edge == _edge)
        return;
    if (_edge)
        _edge->Destroy();
    _edge = edge;
    ResetStorage();
}

HRESULT QRT3DEdgeGP::GetCrvParams(float** parameters)
{
    *parameters = nullptr;
    return E_NOTIMPL;
}

HRESULT QRT3DEdgeGP::GetTangents(float** tangents)
{
    *tangents = nullptr;
    return E_NOTIMPL;
}

HRESULT QRT3DEdgeGP::SetTangents(float*, int)
{
    return E_NOTIMPL;
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void QRT3DEdgeGP::Draw(QRTRender& render)
{
    if (_first)
        render.Draw3DEdge(*this);
}

void QRT3DEdgeGP::DrawM(QRTRender& render, QRT3DEdgeGP** edges, int count, int first)
{
    render.Draw3DEdges(edges, count, first);
}

int QRT3DEdgeGP::DetailCulling(QRTRender* render)
{
    QRTVizVertexBuffer* const buffer = GetVertexBuffer();
    if (!render || !buffer || !_edge)
        return 1;
    // The compact edge has only indices, so the render needs the buffer before the culling starts.
    render->SetCurrentVertexBuffer(buffer);
    return _edge->DetailCulling(render);
}

// --- Stream ------------------------------------------------------------------------------------------------------------

void QRT3DEdgeGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (!_edge && withTag) {
        streamer.WriteUChar(QRTRecordTag::NoRecord);
        return;
    }
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Edge3D);
    const int version = streamer.GetCurrentVersion();
    if (version >= QRTStreamVersion::EdgeBase)
        QRTGraphicPrimitive::Stream(streamer, 0);
    // UnStream reads a line in both forms, so a missing one is written as an empty one: as count 0
    // in the old form, as a default compact edge in the packed one. A packed stream without light
    // data gets no line at all.
    if (version < QRTStreamVersion::PackedGeometry)
        StreamOldForm(streamer);
    else if (streamer.LightDataStreaming())
        _edge ? _edge->Stream(streamer, 0) : QRTViz3DEdge().Stream(streamer, 0);
}

void QRT3DEdgeGP::UnStream(QRTStreamer& streamer)
{
    const int version = streamer.GetCurrentVersion();
    if (version >= QRTStreamVersion::EdgeBase)
        QRTGraphicPrimitive::UnStream(streamer);
    if (version < QRTStreamVersion::PackedGeometry) {
        UnStreamOldForm(streamer);
    } else if (streamer.LightDataStreaming()) {
        auto* const edge = new QRTViz3DEdge;
        edge->UnStream(streamer);
        SetVizPrimitive(edge, 0);
    }
}

void QRT3DEdgeGP::StreamOldForm(QRTStreamer& streamer)
{
    const int version = streamer.GetCurrentVersion();
    void* indices = nullptr;
    unsigned count = 0, indexType = Index32;
    if (_edge) {
        if (_edge->GetIndexType() != Index32)
            _edge->ConvertIndicesTo(Index32, 0);
        _edge->Get(indices, count, indexType, 1);
    }
    streamer.WriteInt(static_cast<int>(count));
    const auto* const places = static_cast<const unsigned*>(indices);
    // The index 6 names the third vertex. From CompactIntegers on it is written as 6 / 3 = 2, from
    // CompactIndices on as 6, and before that as 6 through OldWriteInt.
    for (unsigned i = 0; i < count; ++i) {
        if (version >= QRTStreamVersion::CompactIntegers)
            streamer.WriteUInt(places[i] / 3);
        else if (version >= QRTStreamVersion::CompactIndices)
            streamer.WriteUInt(places[i]);
        else
            streamer.OldWriteInt(static_cast<int>(places[i]));
    }
    // The conversion above served the writing alone, so the indices are compressed again.
    if (_edge)
        _edge->CompressIndices();
}

void QRT3DEdgeGP::UnStreamOldForm(QRTStreamer& streamer)
{
    const int version = streamer.GetCurrentVersion();
    int count = 0;
    streamer.ReadInt(count);
    // Each index takes at least one byte, so a count beyond the bytes left is refused before
    // memory is allocated for it.
    if (count < 0 || !streamer.HasBytes(count)) {
        streamer.SetCorrupted();
        return;
    }
    if (count == 0)
        return;
    std::unique_ptr<unsigned[]> places(new unsigned[count]);
    for (int i = 0; i < count; ++i) {
        int plain = 0;
        unsigned value = 0;
        if (version >= QRTStreamVersion::CompactIndices) {
            streamer.ReadUInt(value);
        } else {
            streamer.OldReadInt(plain);
            value = static_cast<unsigned>(plain);
        }
        // A 2 in the stream becomes 6 again, the place of the third vertex's x.
        places[i] = version >= QRTStreamVersion::CompactIntegers ? 3 * value : value;
    }
    SetVizPrimitive(new QRTViz3DEdge(places.release(), count, Index32, 0), 0);
}

void QRT3DEdgeGP::Skip(QRTStreamer& streamer)
{
    // Must read the same fields as the old form of UnStream, or the stream would stand at the
    // wrong place for what follows. The values are dropped.
    const int version = streamer.GetCurrentVersion();
    if (version >= QRTStreamVersion::EdgeBase)
        QRTGraphicPrimitive::Skip(streamer);
    int count = 0;
    streamer.ReadInt(count);
    if (count < 0 || !streamer.HasBytes(count)) {
        streamer.SetCorrupted();
        return;
    }
    unsigned index;
    int plain;
    for (int i = 0; i < count && !streamer.IsCorrupted(); ++i)
        version >= QRTStreamVersion::CompactIndices ? streamer.ReadUInt(index) : streamer.OldReadInt(plain);
}
