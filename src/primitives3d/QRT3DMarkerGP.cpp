/*
 * Keeps a set of points and one symbol, draws them, and passes them to and from the compact marker
 * and the stream. A single point lives inside the object in _point, several live in an array
 * behind _points, so readers choose between the two by whether _count is 1. SetPoints fills this
 * storage and DropPoints empties it. SetPoints frees nothing, so code that replaces points calls
 * DropPoints first.
 */
#include "primitives3d/QRT3DMarkerGP.h"

#include "basics/QRTVizMetaClass.h"
#include "foundation/QRTRender.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <algorithm>

QRT3DMarkerGP::QRT3DMarkerGP(const float* points, int count, QRTSymbolType symbol, int copy)
    : _symbol(static_cast<std::int16_t>(symbol))
{
    SetPoints(points, points ? count : 0, copy);
}

QRT3DMarkerGP::QRT3DMarkerGP(const QRT3DMarkerGP& other) : QRTGraphicPrimitive(other), _symbol(other._symbol)
{
    // The copy follows the source: an owned array is duplicated, while a borrowed one is shared
    // and must outlive both objects.
    SetPoints(other._points ? other._points : other._point, other._count, other._ownsPoints);
}

QRT3DMarkerGP& QRT3DMarkerGP::operator=(const QRT3DMarkerGP& other)
{
    // Without this test DropPoints would free the very points that are to be copied.
    if (this == &other)
        return *this;
    QRTGraphicPrimitive::operator=(other);
    DropPoints();
    _symbol = other._symbol;
    SetPoints(other._points ? other._points : other._point, other._count, other._ownsPoints);
    return *this;
}

QRT3DMarkerGP::~QRT3DMarkerGP()
{
    DropPoints();
}

void QRT3DMarkerGP::DropPoints()
{
    if (_ownsPoints)
        delete[] _points;
    _points = nullptr;
    _ownsPoints = false;
    _count = 0;
}

void QRT3DMarkerGP::SetPoints(const float* points, int count, bool copy)
{
    _count = std::max(count, 0);
    // One point is copied into the object whatever `copy` says, so here points must not be null.
    if (_count == 1) {
        std::copy_n(points, 3, _point);
    } else if (_count > 1 && copy) {
        _points = new float[3 * std::size_t(_count)];
        _ownsPoints = true;
        // Null leaves the new array unfilled. UnStream asks for this and then reads straight into
        // it.
        if (points)
            std::copy_n(points, 3 * std::size_t(_count), _points);
    } else if (_count > 1) {
        _points = const_cast<float*>(points);
    }
}

const QRTVizMetaClass& QRT3DMarkerGP::MetaClass() const
{
    return QRTVizMetaPoint;
}

const char* QRT3DMarkerGP::VizIsA() const
{
    return "QRT3DMarkerGP";
}

void QRT3DMarkerGP::Get(float** points, int* count, QRTSymbolType* symbol)
{
    *points = _count == 1 ? _point : _points;
    *count = _count;
    *symbol = static_cast<QRTSymbolType>(_symbol);
}

void QRT3DMarkerGP::Draw(QRTRender& render)
{
    render.Draw3DMarker(*this);
}

int QRT3DMarkerGP::DetailCulling(QRTRender* render)
{
    if (!render)
        return 0;
    const float* const points = _count == 1 ? _point : _points;
    // One drawable point is enough. With no points the loop doesn't run and the answer is 0.
    for (int i = 0; i < _count; ++i)
        if (render->IsDrawable(points[3 * i], points[3 * i + 1], points[3 * i + 2]))
            return 1;
    return 0;
}

QRTVizPrimitive* QRT3DMarkerGP::GetVizPrimitive(int& created)
{
    created = 1;
    return new QRTViz3DMarker(_count == 1 ? _point : _points, _count, static_cast<QRTSymbolType>(_symbol), 1);
}

void QRT3DMarkerGP::SetVizPrimitive(QRTVizPrimitive* primitive, int copy)
{
    if (!primitive)
        return;
    auto* const marker = static_cast<QRTViz3DMarker*>(primitive);
    float* points;
    int count;
    QRTSymbolType symbol;
    marker->Get(&points, &count, &symbol);
    DropPoints();
    SetSymbolType(symbol);
    // The points came from the marker, so they are copied before it may be destroyed.
    SetPoints(points, count, true);
    if (!copy)
        marker->Destroy();
}

// --- Stream ------------------------------------------------------------------------------------------------------------

void QRT3DMarkerGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Marker3D);
    QRTGraphicPrimitive::Stream(streamer, 0);
    // From PackedGeometry on, symbol and points are written here only in light data streaming.
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::PackedGeometry && !streamer.LightDataStreaming())
        return;
    streamer.WriteInt(_symbol);
    streamer.WriteInt(_count);
    streamer.WriteFloat(_count == 1 ? _point : _points, 3 * _count);
}

void QRT3DMarkerGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    if (!streamer.LightDataStreaming())
        return;
    int symbol = 0, count = 0;
    streamer.ReadInt(symbol);
    streamer.ReadInt(count);
    SetSymbolType(static_cast<QRTSymbolType>(symbol));
    if (count < 1)
        return;
    DropPoints();
    // The size is worked out in 64 bits and checked before anything is allocated: 200,000,000
    // points need 2,400,000,000 bytes, more than an int holds. If the stream has too few, the
    // object is left with no points.
    if (!streamer.HasBytes(std::int64_t{3} * count * static_cast<int>(sizeof(float))))
        return;
    if (count == 1) {
        _count = 1;
        streamer.ReadFloat(_point, 3);
    } else {
        SetPoints(nullptr, count, true);
        streamer.ReadFloat(_points, 3 * count);
    }
}
