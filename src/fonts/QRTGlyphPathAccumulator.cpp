/*
 * Records the moves, lines and curves of a glyph's path, then replays them through Flattener to
 * get closed contours of whole units. Starts, segment kinds and points lie in three arrays that
 * Flatten walks side by side, so they must be filled in step. Curves are halved until each piece
 * is flat enough, and the pen carries the end of one piece to the start of the next. Flatten
 * leaves the recorded path unchanged.
 */
#include "fonts/QRTGlyphPathAccumulator.h"

#include <algorithm>
#include <cmath>

void QRTGlyphPathAccumulator::MoveTo(QRTMathPoint2Df start)
{
    if (IsFull())
        return;
    // Counts segments, not points. Since nothing is ever removed, segments that follow a refused
    // start are refused too and cannot end up in the contour before it.
    _contourSizes.push_back(0);
    _points.push_back(start);
}

void QRTGlyphPathAccumulator::AddSegment(SegmentKind kind, const QRTMathPoint2Df* points)
{
    // The check for a contour comes first, because without one there may be no last point to
    // compare with. IsFull keeps room for the three points of a curve.
    if (_contourSizes.empty() || IsFull() || (kind == Line && points[0] == _points.back()))
        return;
    ++_contourSizes.back();
    _segmentKinds.push_back(kind);
    _points.insert(_points.end(), points, points + (kind == Cubic ? 3 : 1));
}

namespace {

/// Makes the contours of an outline. Its pen stands on whole units only, also where a curve is cut in two.
class Flattener
{
public:
    Flattener(QRTGlyphOutline& outline, double tolerance) : _outline(outline), _squaredTolerance(tolerance * tolerance)
    {}

    void StartContour(QRTMathPoint2Df start)
    {
        _pen = Truncate(start);
        // The start is the contour's first point, so a contour without segments still gives one
        // point.
        _outline.ContourSizes.push_back(1);
        _outline.Points.push_back(_pen);
        _first = _pen;
    }
    void AddLine(QRTMathPoint2Df end)
    {
        AddPoint(end);
        _pen = Truncate(end);
    }
    void AddCubic(QRTMathPoint2Df first, QRTMathPoint2Df second, QRTMathPoint2Df end, int depth = 0);

private:
    using Point = QRTGlyphOutline::Point;

    static Point Truncate(QRTMathPoint2Df point)
    {
        // Clamping comes before the cast because a float outside the range of the integer has no
        // defined conversion. The cast cuts towards zero: 10.7 becomes 10 and -3.9 becomes -3.
        constexpr float Limit = 32767;
        return {static_cast<std::int16_t>(std::clamp(point.x, -Limit, Limit)),
                static_cast<std::int16_t>(std::clamp(point.y, -Limit, Limit))};
    }
    void AddPoint(QRTMathPoint2Df place)
    {
        const Point point = Truncate(place);
        // A path that returns to its start must not repeat that point, since contours close by
        // themselves. Short steps that end on the same whole unit vanish too.
        if (point == _first || point == _outline.Points.back() ||
            _outline.Points.size() == QRTGlyphPathAccumulator::MaxPoints)
            return;
        _outline.Points.push_back(point);
        ++_outline.ContourSizes.back();
    }

    QRTGlyphOutline& _outline;
    const double _squaredTolerance;
    Point _pen{}, _first{};                                           // of the contour
    std::size_t _splitsLeft = 8 * QRTGlyphPathAccumulator::MaxPoints; // far-off curves of damaged fonts never get flat
};

QRTMathPoint2Df Mix(QRTMathPoint2Df a, float timesB, QRTMathPoint2Df b, QRTMathPoint2Df c, float scale)
{
    return {(a.x + timesB * b.x + c.x) * scale, (a.y + timesB * b.y + c.y) * scale};
}

/// An S leaves its chord on both sides, with its middle on it or nearly so.
bool IsS(QRTMathPoint2Df start, QRTMathPoint2Df first, QRTMathPoint2Df second, QRTMathPoint2Df end,
         double squaredTolerance)
{
    constexpr double Part = 1.0 / 48; // of the squared way from one control point to the other, across the chord
    const QRTMathVector2Df chord = end - start;
    const double a = chord ^ (first - start), b = chord ^ (second - start);
    // Both sides carry the squared chord length, which saves a division. For control points 6
    // above and 6 below the chord, 12 * 12 / 48 = 3, the squared distance such a curve reaches; a
    // tolerance of 1 therefore calls for a split.
    return a * b < 0 && (a - b) * (a - b) * Part >= squaredTolerance * (chord * chord);
}

/// Whole units let the pen go no finer way between two such points.
bool IsNear(QRTMathPoint2Df a, QRTMathPoint2Df b)
{
    constexpr float Near = 2;
    return std::abs(a.x - b.x) <= Near && std::abs(a.y - b.y) <= Near;
}

void Flattener::AddCubic(QRTMathPoint2Df first, QRTMathPoint2Df second, QRTMathPoint2Df end, int depth)
{
    constexpr int MaxDepth = 16;
    const QRTMathPoint2Df start(_pen.x, _pen.y);
    // The curve's point at half way. For (0,0), (0,40), (40,40), (40,0) it is (20,30), 30 away
    // from the chord's middle (20,0).
    const QRTMathPoint2Df middle{(start.x + 3 * first.x + 3 * second.x + end.x) * 0.125f,
                                 (start.y + 3 * first.y + 3 * second.y + end.y) * 0.125f};
    const QRTMathPoint2Df chord{(start.x + end.x) * 0.5f, (start.y + end.y) * 0.5f};
    const bool isFlat = double(middle.SquaredDistanceTo(chord)) < _squaredTolerance &&
                        !IsS(start, first, second, end, _squaredTolerance);
    const bool isTiny = IsNear(start, first) && IsNear(start, second) && IsNear(start, end);
    if (!isFlat && !isTiny && depth < MaxDepth && _splitsLeft > 0) {
        --_splitsLeft;
        // The first half must be done first: it leaves the pen on the cut middle, where the second
        // half starts.
        AddCubic({(start.x + first.x) * 0.5f, (start.y + first.y) * 0.5f}, Mix(start, 2, first, second, 0.25f), middle,
                 depth + 1);
        AddCubic(Mix(first, 2, second, end, 0.25f), {(second.x + end.x) * 0.5f, (second.y + end.y) * 0.5f}, end,
                 depth + 1);
    } else if (end != start) {
        AddPoint(end);
    }
    // The pen moves even when the point was dropped, so the next segment starts at the right
    // place.
    _pen = Truncate(end);
}

} // namespace

std::unique_ptr<QRTGlyphOutline> QRTGlyphPathAccumulator::Flatten(double tolerance) const
{
    auto outline = std::make_unique<QRTGlyphOutline>();
    Flattener flattener(*outline, tolerance);
    const QRTMathPoint2Df* point = _points.data();
    const std::uint8_t* kind = _segmentKinds.data();
    for (int segments : _contourSizes) {
        flattener.StartContour(*point++);
        for (; segments > 0; --segments) {
            // A curve uses up three points and a line one, just as AddSegment stored them.
            if (*kind++ == Cubic) {
                flattener.AddCubic(point[0], point[1], point[2]);
                point += 3;
            } else {
                flattener.AddLine(*point++);
            }
        }
    }
    return outline;
}
