/*
 * Holds the points of lines in space, own or borrowed, and passes them to the render, to the
 * compact QRTViz3DLine and to streams. Points are replaced in two steps: DropPoints resets the
 * storage on the card and frees an own array, then new ones are set along with their count and
 * owner mark. Count, line type, owner mark and status share 32 bits. The status remembers whether
 * the lines count as unbounded, which IsLong finds from the distance of two points.
 */
#include "primitives3d/QRT3DLineGP.h"

#include "basics/QRTVizMetaClass.h"
#include "card/QRTVisGPUStorageManager.h"
#include "foundation/QRTRender.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"
#include "system/LargeArrays.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace {

// In 64 bits, so that a count from a stream cannot overflow: 2,147,483,647 points would be
// 25,769,803,764 bytes.
constexpr std::int64_t BytesOfPoint = 3 * sizeof(float);
constexpr unsigned LineSpace = 0; // on the graphics card

} // namespace

QRT3DLineGP::QRT3DLineGP(const float* points, int count, int copy, int lineType)
{
    _marks.lineType = lineType;
    SetPoints(points, points ? count : 0, copy & 1);
    // With no points this asks for point -1, but IsLong answers false for fewer than two before it
    // reads anything.
    if (IsLong(0, GetNbPoints() - 1))
        _marks.status = QRTTessUnbounded;
}

QRT3DLineGP::QRT3DLineGP(const QRT3DLineGP& other) : QRTGraphicPrimitive(other)
{
    // SetPoints sets count and owner mark itself, as a copy can fail; only the other marks are
    // taken over. The storage number is not copied, since it belongs to the other line.
    SetPoints(other._points, other.GetNbPoints(), other._marks.ownsPoints);
    _marks.lineType = other._marks.lineType;
    _marks.status = other._marks.status;
}

QRT3DLineGP& QRT3DLineGP::operator=(const QRT3DLineGP& other)
{
    // Otherwise DropPoints would free the very points that are to be copied.
    if (this == &other)
        return *this;
    QRTGraphicPrimitive::operator=(other);
    DropPoints();
    SetPoints(other._points, other.GetNbPoints(), other._marks.ownsPoints);
    _marks.lineType = other._marks.lineType;
    _marks.status = other._marks.status;
    return *this;
}

QRT3DLineGP::~QRT3DLineGP()
{
    if (StorageIDisValid())
        QRTVisGPUStorageManager::sFreeStorageInAllManagers(GetStorageID(), LineSpace);
    // The number is cleared before DropPoints, which would otherwise reset storage that has just
    // been freed.
    SetStorageID(0);
    DropPoints();
}

void QRT3DLineGP::ResetStorage()
{
    if (StorageIDisValid())
        QRTVisGPUStorageManager::sResetStorageInAllManagers(GetStorageID(), LineSpace);
}

void QRT3DLineGP::DropPoints()
{
    ResetStorage();
    if (_marks.ownsPoints)
        std::free(_points);
    _points = nullptr;
    _marks.ownsPoints = 0;
    _marks.count = 0;
}

/// Without memory for a copy the line has no points.
void QRT3DLineGP::SetPoints(const float* points, int count, bool copy)
{
    // The count has 27 bits. Without the clamp 134,217,728 would be stored as 0; with it the line
    // keeps 134,217,727 points, and -5 becomes 0.
    _marks.count = std::clamp(count, 0, MostPoints);
    // A borrowed array leaves the owner mark as it is, so the mark must be 0 on entry: the line is
    // new, or DropPoints came before.
    _points = const_cast<float*>(points);
    if (!copy || _marks.count == 0)
        return;
    // With null points and `copy` set this only makes room, which UnStream then fills.
    _points = static_cast<float*>(QRTInternal::AllocateArray(_marks.count * BytesOfPoint));
    _marks.ownsPoints = _points != nullptr;
    if (!_points)
        _marks.count = 0;
    else if (points)
        std::memcpy(_points, points, _marks.count * BytesOfPoint);
}

const QRTVizMetaClass& QRT3DLineGP::MetaClass() const
{
    return QRTVizMetaCurve;
}

const char* QRT3DLineGP::VizIsA() const
{
    return "QRT3DLineGP";
}

void QRT3DLineGP::Get(float** points, int* count, int* lineType) const
{
    *points = _points;
    *count = GetNbPoints();
    *lineType = GetLineType();
}

bool QRT3DLineGP::IsLong(int from, int to, double tolerance) const
{
    if (!_points || _marks.count < 2)
        return false;
    double squared = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const double side = double{_points[3 * to + axis]} - _points[3 * from + axis];
        squared += side * side;
    }
    constexpr double Long = 1e6;
    // Comparing squares saves the root. From (0, 0, 0) to (600000, 800000, 0) the sum is 3.6e11 +
    // 6.4e11 = 1e12, just long enough with tolerance 1; tolerance 2 asks for 4e12.
    return squared >= tolerance * Long * Long * tolerance;
}

TessFlag QRT3DLineGP::GetTessStatus(float tolerance) const
{
    const auto status = static_cast<TessFlag>(_marks.status);
    // A curve or a line without type keeps its status whatever the tolerance. The others are
    // measured anew between their first two points, and the stored status does not change.
    if (tolerance == 1 || status == QRTTessCurve || status == QRTTessNoLineType || _marks.count < 2 || !_points)
        return status;
    return IsLong(0, 1, tolerance) ? QRTTessUnbounded : QRTTessOrdinary;
}

void QRT3DLineGP::Draw(QRTRender& render)
{
    if (_points && _marks.count)
        render.Draw3DLine(*this);
}

int QRT3DLineGP::DetailCulling(QRTRender* render)
{
    if (!render)
        return 0;
    const int count = GetNbPoints();
    for (int i = 0; i < count; ++i)
        if (render->IsDrawable(_points[3 * i], _points[3 * i + 1], _points[3 * i + 2]))
            return 1;
    // A line can cross the view though none of its points is in it, so the stretches between them
    // are tested too.
    const auto touches = [&](int first, int length, int closed) {
        return render->CheckPolylineVersusBox(_points + 3 * first, length, closed, nullptr, 0, 1, nullptr, 0) != 0;
    };
    if (GetLineType() != Segments)
        return touches(0, count, GetLineType() == ClosedPolyline);
    // Each pair is a line of its own. Of 5 points this tests 0-1 and 2-3; the last one has no
    // partner.
    for (int i = 0; i + 1 < count; i += 2)
        if (touches(i, 2, 0))
            return 1;
    return 0;
}

QRTVizPrimitive* QRT3DLineGP::GetVizPrimitive(int& created)
{
    created = 1;
    if (_marks.count > QRTViz3DLine::LargestCount)
        return nullptr;
    return new QRTViz3DLine(_points, _marks.count, _marks.lineType, 1, 0);
}

void QRT3DLineGP::SetVizPrimitive(QRTVizPrimitive* primitive, int copy)
{
    if (!primitive)
        return;
    auto* const line = static_cast<QRTViz3DLine*>(primitive);
    float* points;
    unsigned count, kind;
    line->Get(&points, &count, &kind);
    DropPoints();
    // Takes over the array where the primitive gives it away, which saves a copy; it is then freed
    // here with std::free. Otherwise the points are copied, so the primitive must live until after
    // this.
    if (float* const given = line->GiveAwayPoints()) {
        _points = given;
        _marks.count = count;
        _marks.ownsPoints = 1;
    } else {
        SetPoints(points, static_cast<int>(count), true);
    }
    _marks.lineType = kind;
    if (IsLong(0, 1))
        _marks.status = QRTTessUnbounded;
    if (!copy)
        line->Destroy();
}

// --- Stream ------------------------------------------------------------------------------------------------------------

void QRT3DLineGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Line3D);
    QRTGraphicPrimitive::Stream(streamer, 0);
    // From this version on the points are written only with light data streaming; otherwise the
    // record ends after the part of the base.
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::PackedGeometry && !streamer.LightDataStreaming())
        return;
    const int count = _points ? GetNbPoints() : 0;
    streamer.WriteInt(count);
    streamer.WriteInt(GetLineType());
    streamer.WriteFloat(_points, 3 * count);
}

void QRT3DLineGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    if (!streamer.LightDataStreaming())
        return;
    int count = 0, lineType = 0;
    streamer.ReadInt(count);
    streamer.ReadInt(lineType);
    DropPoints();
    // Checked before memory is taken, so a damaged count cannot ask for more than the stream
    // holds. The line is empty by now and stays so.
    if (count < 0 || count > MostPoints || !streamer.HasBytes(count * BytesOfPoint)) {
        streamer.SetCorrupted();
        return;
    }
    SetPoints(nullptr, count, true);
    _marks.lineType = lineType;
    streamer.ReadFloat(_points, 3 * GetNbPoints());
    // Only an ordinary status is raised, so one like QRTTessCurve stays.
    if (_marks.status == QRTTessOrdinary && IsLong(0, 1))
        _marks.status = QRTTessUnbounded;
}

// Steps over the points without making a line, so it must follow the layout that Stream writes:
// two ints, then 12 bytes for each point.
void QRT3DLineGP::Skip(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::Skip(streamer);
    int count = 0, lineType = 0;
    streamer.ReadInt(count);
    streamer.ReadInt(lineType);
    if (count < 0 || !streamer.HasBytes(count * BytesOfPoint))
        streamer.SetCorrupted();
    else
        streamer.Advance(static_cast<int>(count * BytesOfPoint));
}
