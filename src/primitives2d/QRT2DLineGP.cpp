/*
 * Holds, draws, streams and turns round the lines of a drawing, whose points are either copied or
 * stay the caller's. SetPoints frees nothing, so code that replaces points must call DropPoints
 * first. Two own points lie inside the object and more are on the heap, which is why readers go
 * through GetPoints rather than _points. FindStatus looks at the points once they are set and
 * notes whether a single line is so long that it counts as unbounded; GetTessStatus answers from
 * that note or measures again.
 */
#include "primitives2d/QRT2DLineGP.h"

#include "basics/QRTVizMetaClass.h"
#include "foundation/QRTRender.h"
#include "primitives2d/PlanePoints.h"
#include "primitives2d/QRT2DLineGeometryGP.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <algorithm>
#include <utility>

using namespace QRTInternal;

QRT2DLineGP::QRT2DLineGP(const float* points, int count, int copy, int kind) : _kind(static_cast<std::uint8_t>(kind))
{
    SetPoints(points, count, copy);
    FindStatus();
}

QRT2DLineGP::QRT2DLineGP(const QRTMathPoint2Df* points, int count, int copy, int kind)
    : QRT2DLineGP(reinterpret_cast<const float*>(points), count, copy, kind)
{}

// The status is copied instead of found again, so that one given to SetTessStatus survives. The
// page mark isn't passed on: the copy starts with a new one.
QRT2DLineGP::QRT2DLineGP(const QRT2DLineGP& other)
    : QRTGraphicPrimitive(other), _kind(other._kind), _status(other._status)
{
    SetPoints(other.GetPoints(), other._count, other._ownsPoints);
}

QRT2DLineGP& QRT2DLineGP::operator=(const QRT2DLineGP& other)
{
    // Without this, DropPoints would throw away the points that are about to be copied.
    if (this == &other)
        return *this;
    QRTGraphicPrimitive::operator=(other);
    DropPoints();
    SetPoints(other.GetPoints(), other._count, other._ownsPoints);
    _kind = other._kind;
    _status = other._status;
    _pageMark.NoteChange(this);
    return *this;
}

QRT2DLineGP::~QRT2DLineGP()
{
    DropPoints();
}

void QRT2DLineGP::DropPoints()
{
    // Two own points fill the union with coordinates, which delete[] would take for an address.
    // The test needs the old count and owner, so these are cleared after it.
    if (_ownsPoints && _count != 2)
        delete[] _points;
    _points = nullptr;
    _ownsPoints = false;
    _count = 0;
}

/// Null points are for the caller to fill in.
void QRT2DLineGP::SetPoints(const float* points, int count, bool copy)
{
    // A negative count becomes 0. No points are never owned, so GetPoints then returns the pointer
    // just as it was given.
    _count = std::max(count, 0);
    _ownsPoints = copy && _count;
    if (!_ownsPoints) {
        _points = const_cast<float*>(points);
        return;
    }
    const std::size_t size = 2 * std::size_t(_count);
    if (_count != 2)
        _points = new float[size];
    if (points)
        std::copy_n(points, size, GetPoints());
}

const QRTVizMetaClass& QRT2DLineGP::MetaClass() const
{
    return QRTVizMeta2DCurve;
}

const char* QRT2DLineGP::VizIsA() const
{
    return "QRT2DLineGP";
}

void QRT2DLineGP::Get(float** points, int* count, int* kind) const
{
    *points = GetPoints();
    *count = _count;
    *kind = _kind;
}

// --- Length ----------------------------------------------------------------------------------------------------------

bool QRT2DLineGP::IsLong(float tolerance) const
{
    const float* const ends = GetPoints();
    if (_count != 2 || !ends)
        return false;
    constexpr double SquareOfLong = 1e12;
    const float x = ends[2] - ends[0], y = ends[3] - ends[1];
    // Compares squares, which saves the root: with a tolerance of 0.5 the limit is 0.25 * 1e12,
    // the square of 500,000. A line of just that length counts as long.
    return double{x * x + y * y} >= tolerance * SquareOfLong * tolerance;
}

void QRT2DLineGP::FindStatus()
{
    // Only ever raises the status. A short line leaves it as it is, so it doesn't take back an
    // earlier QRTTessUnbounded.
    if (IsLong(1))
        _status = QRTTessUnbounded;
}

TessFlag QRT2DLineGP::GetTessStatus(float tolerance) const
{
    // Flags other than QRTTessUnbounded win over any measuring. Otherwise a line of 600,000 units
    // is ordinary with tolerance 1, but unbounded with 0.5.
    if (tolerance == 1 || (_status & ~QRTTessUnbounded) || _count != 2 || !GetPoints())
        return static_cast<TessFlag>(_status);
    return IsLong(tolerance) ? QRTTessUnbounded : QRTTessOrdinary;
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void QRT2DLineGP::Draw(QRTRender& render)
{
    render.Draw2DLine(*this);
}

int QRT2DLineGP::DetailCulling(QRTRender* render)
{
    return HasDrawablePoint(render, GetPoints(), _count);
}

/// Pairs stay in their order, each runs the other way.
void QRT2DLineGP::ReverseLineRoute()
{
    if (!_ownsPoints)
        return;
    _pageMark.NoteChange(this);
    float* const points = GetPoints();
    const auto exchange = [points](int a, int b) {
        std::swap_ranges(points + 2 * a, points + 2 * a + 2, points + 2 * b);
    };
    // Segments A B C D become B A D C, and an odd point at the end stays. The other kinds become D
    // C B A, where the middle one of an odd count stays.
    if (_kind == Segments)
        for (int i = 0; i + 1 < _count; i += 2)
            exchange(i, i + 1);
    else
        for (int i = 0; i < _count / 2; ++i)
            exchange(i, _count - 1 - i);
}

void QRT2DLineGeometryGP::ReverseLineRoute()
{
    // The base leaves the caller's points alone, so the directions must stay as well or they would
    // no longer fit the line.
    if (!OwnsPoints())
        return;
    // The ends change places and each direction is negated: start (1, 0) and end (0, 1) become
    // start (0, -1) and end (-1, 0).
    const QRTMathDirection2Df start = _startTangent;
    _startTangent = -_endTangent;
    _endTangent = -start;
    QRT2DLineGP::ReverseLineRoute();
}

// --- Stream ----------------------------------------------------------------------------------------------------------

void QRT2DLineGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Line2D);
    QRTGraphicPrimitive::Stream(streamer, 0);
    // Lines with a count but null points are written as empty, so that the count matches the
    // numbers behind it.
    const int count = GetPoints() ? _count : 0;
    streamer.WriteInt(count);
    streamer.WriteUChar(_kind);
    streamer.WriteFloat(GetPoints(), 2 * count);
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::LineKinds)
        streamer.WriteUChar(_status);
}

void QRT2DLineGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    DropPoints();
    const int count = ReadPointCount(streamer);
    streamer.ReadUChar(_kind);
    SetPoints(nullptr, count, true);
    if (count)
        streamer.ReadFloat(GetPoints(), 2 * count);
    // Older streams hold no status, so it is found from the points, which must have been read by
    // now.
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::LineKinds)
        streamer.ReadUChar(_status);
    else if (_status == QRTTessOrdinary)
        FindStatus();
}
