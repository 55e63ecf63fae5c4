/*
 * Keeps one point inside the object and several in an array, owned or borrowed, and copies, draws
 * and streams them; the marker that names a vertex by its index is implemented here too. _form
 * says which member of the union is valid, so the two must change together. SetPoints overwrites
 * the union without freeing, which is why assignment calls Release first.
 */
#include "primitives3d/compact/QRTViz3DMarker.h"

#include "basics/QRTVizMetaClass.h"
#include "foundation/QRTRender.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/compact/QRTVizIndexed3DMarker.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "streams/QRTStreamer.h"

#include <algorithm>

QRTViz3DMarker::QRTViz3DMarker(const float* points, int count, QRTSymbolType symbol, unsigned copy)
    : _symbol(static_cast<std::int16_t>(symbol))
{
    SetPoints(points, count, copy);
}

QRTViz3DMarker::QRTViz3DMarker(const QRTViz3DMarker& other) : QRTVizPrimitive(other)
{
    *this = other;
}

QRTViz3DMarker& QRTViz3DMarker::operator=(const QRTViz3DMarker& other)
{
    // Assigning a marker to itself must do nothing, as Release would delete the array that is
    // about to be read.
    if (this != &other) {
        Release();
        _symbol = other._symbol;
        // Ownership goes along: an owned array is copied, while a borrowed one is shared and must
        // then outlive both markers.
        if (other._form == OnePoint)
            SetPoints(other._point, 1, true);
        else
            SetPoints(other._array.points, other._array.count, other._form == OwnedArray);
    }
    return *this;
}

QRTViz3DMarker::~QRTViz3DMarker()
{
    Release();
}

void QRTViz3DMarker::Release()
{
    // The array pointer shares its bytes with _point, so the array must be deleted before the
    // zeros overwrite it.
    if (_form == OwnedArray)
        delete[] _array.points;
    _form = OnePoint;
    std::fill_n(_point, 3, 0.0f);
}

void QRTViz3DMarker::SetPoints(const float* points, int count, bool copy)
{
    // One point is copied into the marker whatever copy says, so the caller need not keep it.
    if (count == 1) {
        _form = OnePoint;
        std::copy_n(points, 3, _point);
        return;
    }
    count = points ? std::max(count, 0) : 0;
    float* array = const_cast<float*>(points);
    if (copy) {
        array = count > 0 ? new float[3 * std::size_t(count)] : nullptr;
        std::copy_n(points, 3 * std::size_t(count), array);
    }
    _form = copy ? OwnedArray : BorrowedArray;
    _array = {count, array};
}

// For one point the pointer leads into the marker itself, and is good only while the marker lives
// and keeps that point.
void QRTViz3DMarker::Get(float** points, int* count, QRTSymbolType* symbol)
{
    *points = _form == OnePoint ? _point : _array.points;
    *count = _form == OnePoint ? 1 : _array.count;
    *symbol = static_cast<QRTSymbolType>(_symbol);
}

const QRTVizMetaClass& QRTViz3DMarker::MetaClass() const
{
    return QRTVizMetaPoint;
}

const char* QRTViz3DMarker::VizIsA() const
{
    return "QRTViz3DMarker";
}

QRTVizPrimitive* QRTViz3DMarker::Duplicate() const
{
    return new QRTViz3DMarker(*this);
}

void QRTViz3DMarker::Draw(QRTRender& render)
{
    render.DrawQRTViz3DMarker(this);
}

void QRTViz3DMarker::Stream(QRTStreamer& streamer, int withTag)
{
    float* points;
    int count;
    QRTSymbolType symbol;
    Get(&points, &count, &symbol);
    if (withTag)
        streamer.WriteUChar(MarkerTag);
    // The form is not written: UnStream derives it from the count, so a borrowed array comes back
    // as an owned one.
    streamer.WriteInt(symbol);
    streamer.WriteInt(count);
    streamer.WriteFloat(points, 3 * count);
}

void QRTViz3DMarker::Stream(QRTStreamer& streamer, QRT3DMarkerGP* marker)
{
    if (!marker)
        return;
    float* points;
    int count;
    QRTSymbolType symbol;
    marker->Get(&points, &count, &symbol);
    QRTViz3DMarker(points, count, symbol, 0).Stream(streamer, 0);
}

/// Without points it is the marker at the origin.
void QRTViz3DMarker::UnStream(QRTStreamer& streamer)
{
    Release();
    int symbol, count;
    streamer.ReadInt(symbol);
    streamer.ReadInt(count);
    _symbol = static_cast<std::int16_t>(symbol);
    // Release has left one point at the origin, and a count below 1 or beyond the rest of the
    // stream keeps it. The product is made in 64 bits, so 400,000,000 points give 4,800,000,000
    // bytes without wrapping.
    if (count < 1 || !streamer.HasBytes(std::int64_t{3 * sizeof(float)} * count))
        return;
    if (count == 1) {
        streamer.ReadFloat(_point, 3);
        return;
    }
    float* const points = new float[3 * std::size_t(count)];
    _form = OwnedArray;
    _array = {count, points};
    streamer.ReadFloat(points, 3 * count);
}

// --- One vertex ------------------------------------------------------------------------------------------------------

void QRTVizIndexed3DMarker::Get(unsigned& index, QRTSymbolType* symbol) const
{
    index = _index;
    *symbol = _symbol;
}

const QRTVizMetaClass& QRTVizIndexed3DMarker::MetaClass() const
{
    return QRTVizMetaPoint;
}

const char* QRTVizIndexed3DMarker::VizIsA() const
{
    return "QRTVizIndexed3DMarker";
}

QRTVizPrimitive* QRTVizIndexed3DMarker::Duplicate() const
{
    return new QRTVizIndexed3DMarker(*this);
}

void QRTVizIndexed3DMarker::Draw(QRTRender& render)
{
    render.DrawQRTVizIndexed3DMarker(this);
}

bool QRTVizIndexed3DMarker::FitsInto(const QRTVizVertexBuffer& buffer) const
{
    // With 8 vertices the indices 0 to 7 fit; in a buffer without a vertex array none does.
    return buffer.GetVertices() && _index < buffer.GetNumberOfVertices();
}
