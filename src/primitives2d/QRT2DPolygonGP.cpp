/*
 * Builds, draws and streams areas of one contour, of one contour with holes, and of several
 * contours. The constructors copy the points, and filling adds groups of indices and possibly more
 * points at the end of the array, so outline points and stored points are counted apart. A polygon
 * hands itself to the render, while the class for several contours passes its arrays. Which counts
 * and groups a record has depends on the stream's version and the filling, so writing and reading
 * must take the same branches.
 */
#include "primitives2d/QRT2DPolygonGP.h"

#include "primitives2d/PlanePoints.h"
#include "primitives2d/QRT2DPerforatedPolygonGP.h"
#include "primitives2d/QRT2DPolyPolygonGP.h"

#include <algorithm>

using namespace QRTInternal;

namespace {

// Stream versions
constexpr int BothCountsUntil = 2099999;

/// Polygons write the points of the outlines and all points apart, and groups whatever the filling.
bool HasBothCounts(const QRTStreamer& streamer)
{
    // Both bounds belong to the range: version 2099999 has both counts, 2100000 has one.
    return QRTStreamVersion::FilledPoints <= streamer.GetCurrentVersion() &&
           streamer.GetCurrentVersion() <= BothCountsUntil;
}

// Negative sizes count as 0, so {4, -1, 3} gives 7. Drawing skips them in the same way, which
// keeps the contours aligned with their points.
std::size_t AddSizes(std::span<const int> sizes)
{
    std::size_t total = 0;
    for (const int size : sizes)
        total += std::max(size, 0);
    return total;
}

std::span<const int> GetSizes(int contours, const int* sizes)
{
    // Null sizes or a count below 1 give an empty span, which the callers then treat as no
    // contours.
    return {sizes, sizes && contours > 0 ? std::size_t(contours) : 0};
}

void ReadPoints(QRTStreamer& streamer, std::vector<float>& points, int count)
{
    // The count must not be negative here, as the conversion would turn it into a huge size.
    points.resize(2 * std::size_t(count));
    streamer.ReadFloat(points.data(), 2 * count);
}

} // namespace

QRT2DPolygonGP::QRT2DPolygonGP(const float* points, int count, int fill) : _fill(fill)
{
    if (!points || count < 1)
        return;
    _count = count;
    _points.assign(points, points + 2 * std::size_t(count));
    // Groups are built for any filling but 0. The outline's count stays as it was passed, even if
    // this appends points.
    if (fill)
        _groups.Fill(_points, {&count, 1}, 0);
}

// The filling stays at its default of 1, so the groups are built without a test.
QRT2DPolygonGP::QRT2DPolygonGP(int contours, const int* sizes, const float* points)
{
    const std::span<const int> contourSizes = GetSizes(contours, sizes);
    const std::size_t count = AddSizes(contourSizes);
    if (!points || !count)
        return;
    _points.assign(points, points + 2 * count);
    _groups.Fill(_points, contourSizes, 0);
    // Taken after the filling, so points that it appended are included, unlike in the constructor
    // for a single contour.
    _count = static_cast<int>(_points.size() / 2);
}

void QRT2DPolygonGP::Get(float** points, int* count, int* fill, int* groups, int** types, int** sizes, int** indices)
{
    *points = _points.data();
    *count = _count;
    *fill = _fill;
    *groups = static_cast<int>(_groups.types.size());
    *types = _groups.types.data();
    *sizes = _groups.sizes.data();
    *indices = _groups.indices.data();
}

void QRT2DPolygonGP::GetContour(int* contours, int** sizes)
{
    if (contours)
        *contours = 1;
    // The count itself serves as an array of one size. The pointer is valid as long as the polygon
    // lives, and writing through it changes the polygon.
    if (sizes)
        *sizes = &_count;
}

void QRT2DPolygonGP::Draw(QRTRender& render)
{
    render.Draw2DPolygon(*this);
}

int QRT2DPolygonGP::DetailCulling(QRTRender* render)
{
    // Looks at the first _count points, not at those that may follow them.
    return HasDrawablePoint(render, _points.data(), _count);
}

// | fill | count | [all points] | x y ... | groups: count, types, sizes, indices |
//
// In old versions there are groups with filling 1 alone, and one count: that of all points there, of the outline else.

void QRT2DPolygonGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Polygon2D);
    QRTGraphicPrimitive::Stream(streamer, 0);
    // One byte is stored, so a filling outside 0 to 255 does not come back as it was.
    streamer.WriteUChar(static_cast<unsigned char>(_fill));
    const bool hasBothCounts = HasBothCounts(streamer), hasGroups = hasBothCounts || _fill == 1;
    // The groups may name points beyond the outline, and the record must hold these too: with 5
    // outline points and a largest index of 6, 6 points are written.
    const int all = hasGroups ? std::max(_count, _groups.GetLargestIndex()) : _count;
    if (hasBothCounts)
        streamer.WriteInt(_count);
    streamer.WriteInt(all);
    streamer.WriteFloat(_points.data(), 2 * all);
    if (hasGroups)
        _groups.Write(streamer, false);
}

void QRT2DPolygonGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    unsigned char fill = 0;
    streamer.ReadUChar(fill);
    _fill = fill;
    // Groups of an earlier state must go, since a polygon without filling may read none.
    _groups = {};
    const bool hasBothCounts = HasBothCounts(streamer);
    if (hasBothCounts)
        streamer.ReadInt(_count);
    const int all = ReadPointCount(streamer);
    if (!hasBothCounts)
        _count = all;
    else if (_count < 0 || _count > all) {
        // An outline can't have more points than the record holds. Without this, a count of 7 with
        // 5 points would let later loops run past the array.
        streamer.SetCorrupted();
        _count = 0;
    }
    ReadPoints(streamer, _points, all);
    // Mirrors the condition for writing groups. Other fillings have none in the record, so they
    // are computed again from the outline.
    if (hasBothCounts || _fill == 1)
        _groups.Read(streamer, all, false);
    else if (_fill && all)
        _groups.Fill(_points, {&_count, 1}, 0);
}

// --- Contours --------------------------------------------------------------------------------------------------------

QRT2DPerforatedPolygonGP::QRT2DPerforatedPolygonGP(int contours, const int* sizes, const float* points)
    : QRT2DPolygonGP(contours, sizes, points)
{
    const std::span<const int> contourSizes = GetSizes(contours, sizes);
    // The sizes are kept as given, even where the base found no points to copy.
    _contourSizes.assign(contourSizes.begin(), contourSizes.end());
}

void QRT2DPerforatedPolygonGP::GetContour(int* contours, int** sizes)
{
    if (contours)
        *contours = static_cast<int>(_contourSizes.size());
    if (sizes)
        *sizes = _contourSizes.data();
}

void QRT2DPerforatedPolygonGP::Stream(QRTStreamer& streamer, int withTag)
{
    // Older records have no place for the sizes. The base writes its own tag, so the polygon comes
    // back as a plain one.
    if (streamer.GetCurrentVersion() < QRTStreamVersion::PolygonHoles) {
        QRT2DPolygonGP::Stream(streamer, withTag);
        return;
    }
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::PerforatedPolygon2D);
    // The tag is out already, so the base must not add its own.
    QRT2DPolygonGP::Stream(streamer, 0);
    const int count = static_cast<int>(_contourSizes.size());
    streamer.WriteInt(count);
    streamer.WriteInt(_contourSizes.data(), count);
}

void QRT2DPerforatedPolygonGP::UnStream(QRTStreamer& streamer)
{
    QRT2DPolygonGP::UnStream(streamer);
    // Comes before the version test, so that an older record doesn't leave the sizes of an earlier
    // state.
    _contourSizes.clear();
    if (streamer.GetCurrentVersion() < QRTStreamVersion::PolygonHoles)
        return;
    _contourSizes.resize(ReadCount(streamer, sizeof(int)));
    streamer.ReadInt(_contourSizes.data(), static_cast<int>(_contourSizes.size()));
}

// --- Several contours ------------------------------------------------------------------------------------------------

QRT2DPolyPolygonGP::QRT2DPolyPolygonGP(const float* points, int contours, const int* sizes, int fill, int option)
    : _fill(fill)
{
    const std::span<const int> contourSizes = GetSizes(contours, sizes);
    const std::size_t count = AddSizes(contourSizes);
    if (!points || !count)
        return;
    _contourSizes.assign(contourSizes.begin(), contourSizes.end());
    // Set before filling, so it counts the contours' points alone, while _points may grow.
    _count = static_cast<int>(count);
    _points.assign(points, points + 2 * count);
    if (fill)
        _groups.Fill(_points, _contourSizes, option);
}

void QRT2DPolyPolygonGP::Get(float** points, int* contours, int** contourSizes, int* fill, int* groups, int** types,
                             int** sizes, int** indices)
{
    *points = _points.data();
    *contours = static_cast<int>(_contourSizes.size());
    *contourSizes = _contourSizes.data();
    *fill = _fill;
    *groups = static_cast<int>(_groups.types.size());
    *types = _groups.types.data();
    *sizes = _groups.sizes.data();
    *indices = _groups.indices.data();
}

void QRT2DPolyPolygonGP::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*)
{
    if (_fill) {
        // The whole array is passed, because the groups can refer to points behind the contours.
        render.ImmediateDraw2DPolygon(_points.data(), static_cast<int>(_points.size() / 2), _fill,
                                      static_cast<int>(_groups.types.size()), _groups.types.data(),
                                      _groups.sizes.data(), _groups.indices.data(), QRTTessOrdinary);
        return;
    }
    const float* points = _points.data();
    for (const int size : _contourSizes) {
        if (size > 0)
            render.ImmediateDraw2DPolygon(points, size, 0, 0, nullptr, nullptr, nullptr, QRTTessOrdinary);
        // Moves on by two floats a point, and by nothing for sizes below 1: sizes {3, 0, 4} start
        // at floats 0, 6 and 6.
        points += 2 * std::size_t(std::max(size, 0));
    }
}

// | contours | sizes ... | [points] | x y ... | fill | groups: count, sizes, types, indices, when it is filled |

void QRT2DPolyPolygonGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (!WriteNewTag(streamer, withTag, QRTRecordTag::PolyPolygon2D))
        return;
    QRTGraphicPrimitive::Stream(streamer, 0);
    const int contours = static_cast<int>(_contourSizes.size());
    streamer.WriteInt(contours);
    streamer.WriteInt(_contourSizes.data(), contours);
    const bool hasOwnCount = streamer.GetCurrentVersion() >= QRTStreamVersion::PolygonPoints;
    // Suppose the contours have 8 points and the groups reach index 10. A version with its own
    // count writes 10 points. An older one writes 8, as its reader adds up the sizes, and then
    // leaves the groups empty.
    const int largest = _groups.GetLargestIndex(), count = hasOwnCount && _fill && largest ? largest : _count;
    if (hasOwnCount)
        streamer.WriteInt(count);
    streamer.WriteFloat(_points.data(), 2 * count);
    streamer.WriteInt(_fill);
    if (!_fill)
        return;
    if (hasOwnCount || largest <= count)
        _groups.Write(streamer, true);
    else // they name points that the record can't hold
        PolygonGroups().Write(streamer, true);
}

void QRT2DPolyPolygonGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    _groups = {};
    _contourSizes.resize(ReadCount(streamer, sizeof(int)));
    streamer.ReadInt(_contourSizes.data(), static_cast<int>(_contourSizes.size()));
    const std::size_t total = AddSizes(_contourSizes);
    // Without a stored count, the sizes tell how many points follow. A sum that doesn't fit an int
    // is passed on as -1 instead of being cut off.
    const int count = streamer.GetCurrentVersion() >= QRTStreamVersion::PolygonPoints
                          ? ReadPointCount(streamer)
                          : CheckCount(streamer, total <= INT32_MAX ? static_cast<int>(total) : -1, 2 * sizeof(float));
    ReadPoints(streamer, _points, count);
    _count = static_cast<int>(std::min(total, std::size_t(count)));
    if (total > std::size_t(count)) {
        streamer.SetCorrupted();
        // Sizes that add up to more than the points at hand would lead the outline loop past the
        // array.
        _contourSizes.clear();
    }
    streamer.ReadInt(_fill);
    // The last argument selects the order with sizes before types, which differs from that of the
    // simple polygon.
    if (_fill)
        _groups.Read(streamer, count, true);
}
