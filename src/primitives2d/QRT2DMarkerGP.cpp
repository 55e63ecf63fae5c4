/*
 * Keeps marker points as the object's own copy, and draws and streams them with their symbol.
 * DropPoints and SetPoints work as a pair: SetPoints overwrites the pointer without freeing it, so
 * assignment and UnStream drop the old points first. GetPoints hides whether the points lie in the
 * object or on the heap.
 */
#include "primitives2d/QRT2DMarkerGP.h"

#include "basics/QRTVizMetaClass.h"
#include "primitives2d/PlanePoints.h"

#include <algorithm>

using namespace QRTInternal;

QRT2DMarkerGP::QRT2DMarkerGP(const float* points, int count, QRTSymbolType symbol) : _symbol(symbol)
{
    SetPoints(points, count);
}

QRT2DMarkerGP::QRT2DMarkerGP(const QRT2DMarkerGP& other) : QRTGraphicPrimitive(other), _symbol(other._symbol)
{
    SetPoints(other.GetPoints(), other._count);
}

QRT2DMarkerGP& QRT2DMarkerGP::operator=(const QRT2DMarkerGP& other)
{
    // DropPoints would otherwise discard the points before they are copied.
    if (this == &other)
        return *this;
    QRTGraphicPrimitive::operator=(other);
    DropPoints();
    _symbol = other._symbol;
    SetPoints(other.GetPoints(), other._count);
    return *this;
}

QRT2DMarkerGP::~QRT2DMarkerGP()
{
    DropPoints();
}

void QRT2DMarkerGP::DropPoints()
{
    // A single point lies in the union in place of the pointer, so there is nothing to free. The
    // count must be cleared after this test.
    if (_count > 1)
        delete[] _points;
    _points = nullptr;
    _count = 0;
}

/// Null points are for the caller to fill in.
void QRT2DMarkerGP::SetPoints(const float* points, int count)
{
    // The count has to be set before GetPoints is called, which uses it to choose the place to
    // copy to. Negative counts become 0.
    _count = std::max(count, 0);
    const std::size_t size = 2 * std::size_t(_count);
    if (_count > 1)
        _points = new float[size];
    if (points)
        std::copy_n(points, size, GetPoints());
}

const QRTVizMetaClass& QRT2DMarkerGP::MetaClass() const
{
    return QRTVizMeta2DPoint;
}

const char* QRT2DMarkerGP::VizIsA() const
{
    return "QRT2DMarkerGP";
}

void QRT2DMarkerGP::Get(float** points, int* count, QRTSymbolType* symbol) const
{
    *points = GetPoints();
    *count = _count;
    *symbol = _symbol;
}

void QRT2DMarkerGP::Draw(QRTRender& render)
{
    render.Draw2DMarker(*this);
}

int QRT2DMarkerGP::DetailCulling(QRTRender* render)
{
    return HasDrawablePoint(render, GetPoints(), _count);
}

void QRT2DMarkerGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Marker2D);
    QRTGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteInt(_symbol);
    streamer.WriteInt(_count);
    streamer.WriteFloat(GetPoints(), 2 * _count);
}

void QRT2DMarkerGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    // Read by way of an int, as Stream writes it, and before the count.
    int symbol = 0;
    streamer.ReadInt(symbol);
    _symbol = static_cast<QRTSymbolType>(symbol);
    DropPoints();
    SetPoints(nullptr, ReadPointCount(streamer));
    if (_count)
        streamer.ReadFloat(GetPoints(), 2 * _count);
}
