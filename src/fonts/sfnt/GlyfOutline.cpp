/*
 * Loads TrueType outlines and flattens them, in two separate steps. `GlyfLoader` appends the
 * points of simple glyphs, and for composite ones calls itself for each component and then places
 * what was added. Points stay differences from the one before, as in the font, and `originPoints`
 * lists those that count from the origin; moving a component thus changes only these few.
 * `FlattenGlyfOutline` sums up a copy into places, from which `GlyfFlattener` writes closed
 * polylines of lines and quadratic curves.
 */
#include "fonts/sfnt/GlyfOutline.h"

#include "fonts/sfnt/SfntFace.h"
#include "fonts/sfnt/SfntFields.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace QRTInternal {

namespace {

namespace Header = SfntFields::Glyph;

constexpr std::size_t MaxPoints = 65535; // of a glyph: contours are counted in 16 bits
constexpr int MaxDepth = 10;             // of composite glyphs in composite glyphs
// The depth does not bound the work alone: with two components at each of ten levels there would
// already be 1024 glyphs at the bottom.
constexpr int MaxComponents = 1000;      // of a glyph, at all depths

// Of a point in the file.
enum PointFlag { OnCurve = 0x1, ShortX = 0x2, ShortY = 0x4, Repeat = 0x8, SameX = 0x10, SameY = 0x20 };

// Of a component in the file.
enum ComponentFlag {
    WordArguments = 0x1,
    ArgumentsAreOffsets = 0x2,
    HasScale = 0x8,
    MoreComponents = 0x20,
    HasTwoScales = 0x40,
    HasMatrix = 0x80,
    UseMyMetrics = 0x200,
    OffsetIsScaled = 0x800,
};

using Flag = QRTGlyphPoint::Flag;

/// A glyph in a composite one: x' = xx x + xy y + dx, y' = yx x + yy y + dy.
struct Component
{
    int flags = 0, glyph = 0;
    int first = 0, second = 0; // an offset, or two points that meet: one that is there and one of the component
    float xx = 1, yx = 0, xy = 0, yy = 1;

    bool IsTransformed() const { return flags & (HasScale | HasTwoScales | HasMatrix); }
    QRTMathPoint2Df Transform(float x, float y) const { return {xx * x + xy * y, yx * x + yy * y}; }

    /// The offset counts in the composite glyph's units, unless the font says that it is the component's.
    QRTMathPoint2Df GetOffset() const
    {
        const auto x = static_cast<float>(first), y = static_cast<float>(second);
        // A scaled offset is stretched by the length of the matrix row for its axis. With a plain
        // scale of 0.5 an offset of 100 becomes 50.
        return flags & OffsetIsScaled ? QRTMathPoint2Df{x * std::hypot(xx, xy), y * std::hypot(yy, yx)}
                                      : QRTMathPoint2Df{x, y};
    }
};

// Leaves `at` behind the component, whose length depends on its flags. Bytes past the end read as
// 0, so the caller has to compare `at` with the record's size before it uses the result.
Component ReadComponent(FontBytes record, std::uint64_t& at)
{
    Component component;
    const int flags = component.flags = record.U16(at);
    component.glyph = record.U16(at + 2);
    at += 4;
    const int size = flags & WordArguments ? 2 : 1;
    const auto readArgument = [&] {
        // Offsets are signed and point numbers are not: the byte 0xFF is -1 as an offset and 255
        // as a point.
        at += size;
        if (flags & ArgumentsAreOffsets)
            return size == 2 ? int{record.S16(at - 2)} : int{static_cast<std::int8_t>(record.U8(at - 1))};
        return static_cast<int>(record.Number(at - size, size));
    };
    component.first = readArgument();
    component.second = readArgument();

    const auto readScale = [&] {
        // Scales are fixed numbers with 14 bits after the point, so 0x4000 is 1, 0x2000 is 0.5,
        // and -2 is the lowest.
        constexpr float One = 16384;
        at += 2;
        return record.S16(at - 2) / One;
    };
    // At most one form is read; should several flags be set, the first in this order wins. The
    // matrix stands in the file by columns, `yx` before `xy`.
    if (flags & HasScale) {
        component.xx = component.yy = readScale();
    } else if (flags & HasTwoScales) {
        component.xx = readScale();
        component.yy = readScale();
    } else if (flags & HasMatrix) {
        component.xx = readScale();
        component.yx = readScale();
        component.xy = readScale();
        component.yy = readScale();
    }
    return component;
}

class GlyfLoader
{
public:
    GlyfLoader(const SfntFace& face, SfntOutline& outline) : _face(face), _outline(outline) {}

    /// Adds a glyph's points to the outline.
    HRESULT LoadGlyph(int glyph, int depth, int& advance);

private:
    HRESULT LoadSimple(FontBytes record, int contours);
    HRESULT LoadComposite(FontBytes record, int depth, int& advance);
    void Place(const Component& component, std::size_t parent, std::size_t firstPoint, std::size_t firstOrigin);
    QRTMathPoint2Df GetPlace(std::size_t point) const;
    void Classify(std::size_t firstPoint, std::size_t firstContour);

    const SfntFace& _face;
    SfntOutline& _outline;
    // One supply for the whole recursion, not for each composite glyph.
    int _componentsLeft = MaxComponents;
};

HRESULT GlyfLoader::LoadGlyph(int glyph, int depth, int& advance)
{
    advance = _face.GetAdvance(glyph);
    // A width of 0 is valid by itself and an error only where the face has no metrics.
    if (advance == 0 && !_face.HasMetrics())
        return E_FAIL;
    FontBytes record;
    if (const HRESULT result = _face.GetGlyphRecord(glyph, record); FAILED(result))
        return result;
    // The bounds are those of the glyph asked for; its components must not overwrite them with
    // their own.
    if (depth == 0) {
        _outline.bottom = record.S16(Header::YMin);
        _outline.top = record.S16(Header::YMax);
    }
    // An empty record reads as 0 contours, so a glyph without a shape, such as a space, succeeds
    // with no points. Negative counts other than -1 do the same.
    const int contours = record.S16(Header::ContourCount);
    if (contours > 0)
        return LoadSimple(record, contours);
    return contours == -1 ? LoadComposite(record, depth, advance) : S_OK;
}

int GetCoordinateSize(int flags, PointFlag isShort, PointFlag isSame)
{
    return flags & isShort ? 1 : flags & isSame ? 0 : 2;
}

/// The next coordinate: one byte with its sign among the flags, nothing for 0, or two bytes.
int ReadCoordinate(const std::uint8_t*& next, int flags, PointFlag isShort, PointFlag isSame)
{
    // Reads without a check of its own, which is why `LoadSimple` first compares the bytes that
    // are left with the sum of `GetCoordinateSize`. For a short coordinate the "same" flag is the
    // sign: a byte of 5 without it is -5.
    if (flags & isShort)
        return flags & isSame ? *next++ : -*next++;
    if (flags & isSame)
        return 0;
    next += 2;
    return static_cast<std::int16_t>(next[-2] << 8 | next[-1]);
}

HRESULT GlyfLoader::LoadSimple(FontBytes record, int contours)
{
    const std::uint64_t instructions = Header::Size + 2 * contours;
    // The length of the instructions stands behind the list of contour ends, so this also proves
    // that the whole list is there.
    if (!record.Has(instructions, 2))
        return E_FAIL;
    const std::size_t firstPoint = _outline.points.size(), firstContour = _outline.contourSizes.size();
    int count = 0;
    for (int i = 0; i < contours; ++i) {
        // The file gives the last point of each contour, counted through the glyph: ends of 3 and
        // 7 make two contours of 4 points. An end may repeat, which gives an empty contour, but
        // not go back.
        const int end = record.U16(Header::Size + 2 * i) + 1;
        if (end < count)
            return E_FAIL;
        _outline.contourSizes.push_back(static_cast<std::uint16_t>(end - count));
        count = end;
    }
    // Also catches a single contour of 65536 points, whose size has just been cut to 0 in 16 bits.
    if (firstPoint + count > MaxPoints)
        return E_FAIL;
    // The first difference of a simple glyph counts from the origin. Glyphs are appended in order,
    // so this list is ascending, and `GetPlace` and the flattening depend on that.
    _outline.originPoints.push_back(static_cast<std::uint32_t>(firstPoint));
    _outline.points.resize(firstPoint + count);
    QRTGlyphPoint* const points = &_outline.points[firstPoint];

    // First the flags, which tell how long the coordinates are.
    const FontBytes description = record.From(instructions + 2 + record.U16(instructions));
    const std::uint8_t *next = description.Data(), *const end = next + description.Size();
    std::int64_t xSize = 0, ySize = 0;
    for (int i = 0; i < count;) {
        if (next == end)
            return E_FAIL;
        const std::uint8_t flags = *next++;
        int run = 1;
        if (flags & Repeat) {
            if (next == end)
                return E_FAIL;
            // The byte tells how many more points share the flags. The run is cut to the points
            // that are left, so a damaged one cannot write past them.
            run = std::min(1 + *next++, count - i);
        }
        xSize += run * GetCoordinateSize(flags, ShortX, SameX);
        ySize += run * GetCoordinateSize(flags, ShortY, SameY);
        for (; run > 0; --run)
            points[i++].flags = flags;
    }
    // This one check covers both coordinate lists.
    if (end - next < xSize + ySize)
        return E_FAIL;
    // All x coordinates come before the first y, so the two lists are read side by side with a
    // pointer each.
    const std::uint8_t* nextY = next + xSize;
    for (int i = 0; i < count; ++i) {
        // The file's flags have been kept in the point itself since the first loop. They have to
        // be taken out before the point is overwritten with the flags and differences of the
        // outline.
        const int flags = points[i].flags;
        points[i] = {static_cast<std::uint16_t>(flags & OnCurve ? 0 : Flag::OffCurve),
                     static_cast<float>(ReadCoordinate(next, flags, ShortX, SameX)),
                     static_cast<float>(ReadCoordinate(nextY, flags, ShortY, SameY))};
    }
    // Comes after the loop because it needs to know which neighbours are off the curve.
    Classify(firstPoint, firstContour);
    return S_OK;
}

/// Tells each point of a simple glyph what its neighbours are. Lines look past the ends of contours, curves do not.
void GlyfLoader::Classify(std::size_t firstPoint, std::size_t firstContour)
{
    // The flags add up: one control point gives `CurveStart`, two add `Controls2`, and each
    // further one adds the next higher bit, up to seven.
    static constexpr auto CurveStarts = [] { // by the control points that follow in a row
        std::array<std::uint16_t, 8> flags{0, Flag::CurveStart};
        for (std::size_t i = 2; i < flags.size(); ++i)
            flags[i] = static_cast<std::uint16_t>(flags[i - 1] | Flag::Controls2 << (i - 2));
        return flags;
    }();
    // A point between two on the curve is `InLine`. After a control point and before a point on
    // the curve it ends a curve and starts a line.
    static constexpr std::uint16_t Lines[2][2] = {{Flag::InLine, Flag::LineEnd}, // by the point before and the next one
                                                  {Flag::LineStart | Flag::CurveEnd, Flag::CurveEnd}};
    QRTGlyphPoint* const first = &_outline.points[firstPoint];
    QRTGlyphPoint* const last = &_outline.points.back();
    QRTGlyphPoint* point = last;
    // Goes backwards, so that at each point the number of control points behind it is already
    // known.
    for (std::size_t contour = _outline.contourSizes.size(); contour-- > firstContour;) {
        // Starting from 0 in each contour keeps a curve from counting the control points of the
        // next contour.
        unsigned controls = 0; // that follow in a row
        const int size = _outline.contourSizes[contour];
        for (int i = size; i-- > 0; --point) {
            const bool isOff = point->IsOffCurve();
            // The very last point has no `point[1]` to look at and gets no flag of a line or
            // curve. In the same way the first one below has no `point[-1]`.
            if (!isOff && point != last) {
                const bool isNextOff = point[1].IsOffCurve();
                if (point != first)
                    point->flags |= Lines[point[-1].IsOffCurve()][isNextOff];
                else if (!isNextOff)
                    point->flags |= Flag::LineStart;
                // Seven or more control points in a row share the last entry.
                point->flags |= CurveStarts[std::min(controls, 7u)];
            }
            controls = isOff ? controls + 1 : 0;
            if (i == size - 1)
                point->flags |= Flag::ContourEnd;
            if (i == 0)
                point->flags |= Flag::ContourStart;
        }
    }
}

HRESULT GlyfLoader::LoadComposite(FontBytes record, int depth, int& advance)
{
    if (depth == MaxDepth)
        return E_FAIL;
    const std::size_t parent = _outline.points.size(); // its own first point
    std::uint64_t at = Header::Size;
    int flags;
    do {
        const Component component = ReadComponent(record, at);
        flags = component.flags;
        // Tested after the component is read but before it is used, as a record that is cut short
        // would otherwise give components made of zeros.
        if (at > record.Size() || --_componentsLeft < 0)
            return E_FAIL;

        // The sizes before the component is loaded show afterwards which points, origins and
        // contours it has added, including those of nested composites.
        const std::size_t firstPoint = _outline.points.size(), firstOrigin = _outline.originPoints.size(),
                          firstContour = _outline.contourSizes.size();
        int componentAdvance = 0;
        if (const HRESULT result = LoadGlyph(component.glyph, depth + 1, componentAdvance); FAILED(result))
            return result;
        // If several components have this flag, the last one gives the width.
        if (flags & UseMyMetrics)
            advance = componentAdvance;
        // Only the components of the outermost glyph are listed; the contours of nested ones count
        // towards the one that holds them.
        if (depth == 0)
            _outline.componentSizes.push_back(static_cast<std::int32_t>(_outline.contourSizes.size() - firstContour));
        Place(component, parent, firstPoint, firstOrigin);
    } while (flags & MoreComponents);
    return S_OK;
}

/// Transforms and moves the points that a component has added. Only those that count from the origin take its offset; the
/// others follow them.
void GlyfLoader::Place(const Component& component, std::size_t parent, std::size_t firstPoint, std::size_t firstOrigin)
{
    // Without the offset the transformation is linear, so it may be applied to differences just as
    // to places, and nothing has to be summed up first.
    if (component.IsTransformed())
        for (std::size_t i = firstPoint; i < _outline.points.size(); ++i) {
            QRTGlyphPoint& point = _outline.points[i];
            const QRTMathPoint2Df place = component.Transform(point.x, point.y);
            point.x = place.x;
            point.y = place.y;
        }
    QRTMathPoint2Df offset = component.GetOffset();
    if (!(component.flags & ArgumentsAreOffsets)) {
        // The first number counts from the start of this composite glyph and must name a point
        // from an earlier component, the second counts from the start of the new one.
        const std::size_t there = parent + component.first, here = firstPoint + component.second;
        if (there >= firstPoint || here >= _outline.points.size())
            return; // damaged: it stays in its place
        // The way from the component's point to the one it shall meet: from (30, 50) to (100, 50)
        // the component moves by (70, 0). Both places are taken after the transformation.
        const QRTMathVector2Df way = GetPlace(there) - GetPlace(here);
        offset = {way.x, way.y};
    }
    for (std::size_t i = firstOrigin; i < _outline.originPoints.size(); ++i) {
        _outline.points[_outline.originPoints[i]].x += offset.x;
        _outline.points[_outline.originPoints[i]].y += offset.y;
    }
}

QRTMathPoint2Df GlyfLoader::GetPlace(std::size_t point) const
{
    // Finds the nearest origin at or before the point, from which the differences are summed. With
    // origins at 0 and 4, point 6 is the sum of the points 4, 5 and 6.
    const auto next = std::ranges::upper_bound(_outline.originPoints, point);
    QRTMathPoint2Df place;
    for (std::size_t i = next == _outline.originPoints.begin() ? 0 : next[-1]; i <= point; ++i) {
        place.x += _outline.points[i].x;
        place.y += _outline.points[i].y;
    }
    return place;
}

/// Writes the lines of an outline's contours.
class GlyfFlattener
{
public:
    explicit GlyfFlattener(QRTMathPoint2Df* next) : _next(next) {}

    /// `points` are places here.
    QRTMathPoint2Df* Flatten(const QRTGlyphPoint* points, int count);

private:
    static QRTMathPoint2Df At(const QRTGlyphPoint& point) { return {point.x, point.y}; }
    static QRTMathPoint2Df GetMiddle(const QRTGlyphPoint& a, const QRTGlyphPoint& b)
    {
        return {(a.x + b.x) * 0.5f, (a.y + b.y) * 0.5f};
    }
    void AddCurve(QRTMathPoint2Df from, QRTMathPoint2Df control, QRTMathPoint2Df to);

    // Written through without a check, so the caller has to provide enough room.
    QRTMathPoint2Df* _next;
};

constexpr int StepsOfCurve = 10;

/// The points of a curve without its last one.
void GlyfFlattener::AddCurve(QRTMathPoint2Df from, QRTMathPoint2Df control, QRTMathPoint2Df to)
{
    struct Weights
    {
        float from, control, to;
    };
    // Weights for t = 0, 0.1 to 0.9; for t = 0.5 they are 0.25, 0.5 and 0.25. The end is left out
    // because what follows the curve writes it.
    static constexpr auto Steps = [] {
        std::array<Weights, StepsOfCurve> weights{};
        for (int i = 0; i < StepsOfCurve; ++i) {
            const double t = i / double(StepsOfCurve), u = 1 - t;
            weights[i] = {float(u * u), float(2 * t * u), float(t * t)};
        }
        return weights;
    }();
    for (const Weights& step : Steps)
        *_next++ = {step.from * from.x + step.control * control.x + step.to * to.x,
                    step.from * from.y + step.control * control.y + step.to * to.y};
}

// Needs at least one point and returns the place behind the last one written. The point that
// closes the contour is left to the caller.
QRTMathPoint2Df* GlyfFlattener::Flatten(const QRTGlyphPoint* points, int count)
{
    constexpr int LongRun = 6; // from here on each curve of a run also gives its end, which then stands there twice
    const QRTGlyphPoint& last = points[count - 1];
    const bool startsOff = points[0].IsOffCurve();
    // A contour may begin off the curve. It then starts at its last point or, if that is off the
    // curve too, halfway between them: (0, 0) and (10, 0) give (5, 0).
    const QRTMathPoint2Df start = !startsOff          ? At(points[0])
                                  : last.IsOffCurve() ? GetMiddle(last, points[0])
                                                      : At(last);
    QRTMathPoint2Df from = start;
    for (int i = 0; i < count;) {
        // A contour that begins off the curve counts as a long run from its first curve.
        int run = startsOff && i == 0 ? LongRun : 0;
        if (!points[i].IsOffCurve()) {
            from = At(points[i++]);
            // A point before a curve is not written here, since the curve's step for t = 0 gives
            // it.
            if (i == count || !points[i].IsOffCurve()) {
                *_next++ = from;
                continue;
            }
        }
        for (; i < count && points[i].IsOffCurve(); ++i, ++run) {
            // Two control points in a row imply a point on the curve halfway between them. The
            // last curve of a contour leads back to its start.
            const QRTMathPoint2Df to = i + 1 == count               ? start
                                       : points[i + 1].IsOffCurve() ? GetMiddle(points[i], points[i + 1])
                                                                    : At(points[i + 1]);
            AddCurve(from, At(points[i]), to);
            if (run >= LongRun)
                *_next++ = to;
            from = to;
        }
    }
    return _next;
}

} // namespace

HRESULT LoadGlyfOutline(const SfntFace& face, int glyph, SfntOutline& outline)
{
    // Cleared first because the loader only appends. After a failure the outline may hold a part
    // of the glyph.
    outline = {};
    return GlyfLoader(face, outline).LoadGlyph(glyph, 0, outline.advanceWidth);
}

void FlattenGlyfOutline(const SfntOutline& outline, QRTGlyphPolylineSet& polylines)
{
    polylines.Clear();
    // A copy, so that the outline keeps its differences and can be flattened again.
    std::vector<QRTGlyphPoint> places = outline.points;
    float x = 0, y = 0;
    auto origin = outline.originPoints.begin();
    std::size_t size = outline.contourSizes.size(); // for the points that close the contours
    for (std::size_t i = 0; i < places.size(); ++i) {
        // The sum starts anew at each origin. One iterator is enough because the origins ascend.
        if (origin != outline.originPoints.end() && *origin == i) {
            x = y = 0;
            ++origin;
        }
        places[i].x = x += places[i].x;
        places[i].y = y += places[i].y;
        // An upper bound: a control point gives ten steps and perhaps the curve's end, another
        // point at most itself. A square of four points needs 4 + 1 places.
        size += places[i].IsOffCurve() ? StepsOfCurve + 1 : 1;
    }

    // The full size has to be there before the pointer is taken, as nothing may grow while the
    // flattener writes.
    polylines.Points.resize(size);
    QRTMathPoint2Df* next = polylines.Points.data();
    const QRTGlyphPoint* place = places.data();
    for (const int count : outline.contourSizes) {
        // An empty contour has no point to start from and leaves no polyline, so there may be
        // fewer polylines than contours.
        if (count == 0)
            continue;
        QRTMathPoint2Df* const first = next;
        next = GlyfFlattener(next).Flatten(place, count);
        *next++ = *first;
        polylines.ContourSizes.push_back(static_cast<std::uint32_t>(next - first));
        place += count;
    }
    // Cuts off the room that the bound had reserved but the curves did not use.
    polylines.Points.resize(next - polylines.Points.data());
}

} // namespace QRTInternal
