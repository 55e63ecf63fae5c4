/*
 * Holds the points of a polyline either in an array of its own, from malloc or from
 * QRTVizArrayPool, or as a pointer to the caller's array, and writes and reads them as a stream
 * record. Owned memory comes through Allocate and goes through Release, which tells from
 * _ownsPoints and _fromArrayPool how to free it. Allocate overwrites the old pointer, so on a line
 * that has points Release must run first.
 */
#include "primitives3d/compact/QRTViz3DLine.h"

#include "basics/QRTVizMetaClass.h"
#include "foundation/QRTRender.h"
#include "primitives3d/QRT3DLineGP.h"
#include "streams/QRTStreamer.h"

#include <cstdlib>
#include <cstring>
#include <utility>

namespace {

constexpr std::size_t BytesOfPoint = 3 * sizeof(float);

} // namespace

QRTViz3DLine::QRTViz3DLine(const float* points, unsigned count, unsigned kind, unsigned copy,
                           unsigned char fromArrayPool)
{
    if (copy) {
        float* own;
        Allocate(&own, points ? count : 0, fromArrayPool, kind);
        if (_count > 0)
            std::memcpy(own, points, BytesOfPoint * _count);
        return;
    }
    _kind = kind;
    _ownsPoints = 0;
    // A larger count would lose its high bits in the 25-bit field: 33,554,433 would be stored as
    // 1. Such a line gets no points at all.
    _count = count <= LargestCount ? count : 0;
    _points = _count > 0 ? const_cast<float*>(points) : nullptr;
}

// A copy owns a malloc array even where the other line only borrows its points.
QRTViz3DLine::QRTViz3DLine(const QRTViz3DLine& other) : QRTViz3DLine(other._points, other._count, other._kind, 1, 0) {}

QRTViz3DLine& QRTViz3DLine::operator=(const QRTViz3DLine& other)
{
    if (this != &other) {
        float* own;
        Release();
        Allocate(&own, other._count, 0, other._kind);
        if (_count > 0)
            std::memcpy(own, other._points, BytesOfPoint * _count);
    }
    return *this;
}

QRTViz3DLine::~QRTViz3DLine()
{
    Release();
}

void QRTViz3DLine::Release()
{
    // FreeArray is given the size of the block, so _count must still be the count of the
    // allocation here and is cleared only afterwards.
    if (_ownsPoints && _fromArrayPool)
        QRTVizArrayPool::FreeArray(BytesOfPoint * _count, _points);
    else if (_ownsPoints)
        std::free(_points);
    _points = nullptr;
    _count = 0;
}

/// A line without memory for its points has none.
void QRTViz3DLine::Allocate(float** points, unsigned count, unsigned char fromArrayPool, unsigned kind)
{
    const std::size_t size = count <= LargestCount ? BytesOfPoint * count : 0;
    void* array = nullptr;
    if (size > 0)
        array = fromArrayPool ? QRTVizArrayPool::AllocateArray(size) : std::malloc(size);
    _points = static_cast<float*>(array);
    _count = array ? count : 0;
    _kind = kind;
    _fromArrayPool = fromArrayPool != 0;
    _ownsPoints = 1;
    *points = _points;
}

void QRTViz3DLine::Get(float** points, unsigned* count, unsigned* kind) const
{
    *points = _points;
    *count = _count;
    *kind = _kind;
}

float* QRTViz3DLine::GiveAwayPoints()
{
    // The caller ends the array with free, which would be wrong for one from the pool.
    if (!_ownsPoints || _fromArrayPool)
        return nullptr;
    _ownsPoints = 0;
    return _points;
}

HRESULT QRTViz3DLine::ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew, int)
{
    tangents = nullptr;
    count = isNew = 0;
    return E_NOTIMPL;
}

const QRTVizMetaClass& QRTViz3DLine::MetaClass() const
{
    return QRTVizMetaCurve;
}

const char* QRTViz3DLine::VizIsA() const
{
    return "QRTViz3DLine";
}

QRTVizPrimitive* QRTViz3DLine::Duplicate() const
{
    return new QRTViz3DLine(*this);
}

void QRTViz3DLine::Draw(QRTRender& render)
{
    render.DrawQRTViz3DLine(this);
}

void QRTViz3DLine::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(LineTag);
    streamer.WriteUInt(_count);
    streamer.WriteUInt(_kind);
    streamer.WriteFloat(_points, static_cast<int>(3 * _count));
}

void QRTViz3DLine::Stream(QRTStreamer& streamer, QRT3DLineGP* line)
{
    if (!line)
        return;
    float* points;
    int count, kind;
    line->Get(&points, &count, &kind);
    // The temporary line borrows the points, so they are not copied and its destructor frees
    // nothing.
    QRTViz3DLine(points, static_cast<unsigned>(count), static_cast<unsigned>(kind), 0, 0).Stream(streamer, 0);
}

void QRTViz3DLine::UnStream(QRTStreamer& streamer)
{
    Release();
    unsigned count, kind;
    streamer.ReadUInt(count);
    streamer.ReadUInt(kind);
    // The size is checked before memory is asked for, so a count that the stream cannot back
    // allocates nothing. 1,000 points need 12,000 bytes.
    if (count > LargestCount || !streamer.HasBytes(static_cast<std::int64_t>(BytesOfPoint * count))) {
        streamer.SetCorrupted();
        return;
    }
    float* points;
    Allocate(&points, count, 0, kind);
    streamer.ReadFloat(points, static_cast<int>(3 * count)); // passes over what found no memory
}
