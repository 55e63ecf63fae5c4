/*
 * Replaces a line by the strokes of a font character repeated along it, given as pairs of points.
 * Apply2DLineType takes the font's lock, measures the character with a Pattern and chooses between
 * two ways: straight lines are filled segment by segment, while a tessellated curve is filled as
 * one length and CurveFollower bends each copy round the vertices. Both ways collect their strokes
 * in one list, and an empty list is a failure. GetPolylineFromEllipse prepares arcs for the second
 * way, as a polyline marked as a curve that carries its end tangents.
 */
#include "primitives2d/Vis2DLineTypeServices.h"

#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextBoundingBox.h"
#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/QRTFont.h"
#include "primitives2d/QRT2DArcEllipseGP.h"
#include "primitives2d/QRT2DLineGeometryGP.h"
#include "settings/QRTVisBaseEnv.h"
#include "settings/QRTVisualizationSettings.h"
#include "threads/QRTMutex.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <numbers>
#include <string>
#include <vector>

namespace {

constexpr float Nearly = 0.001f; // two points so close together are one, times the render's tolerance
constexpr float LargestMiter = std::numbers::sqrt3_v<float>; // the tangent of 60 degrees
constexpr double MostRepetitions = 100000;                   // more of them are no line that anybody could see

using Points = std::vector<QRTMathPoint2Df>;

bool AreEqual(QRTMathPoint2Df a, QRTMathPoint2Df b, float tolerance)
{
    return std::abs(a.x - b.x) < tolerance && std::abs(a.y - b.y) < tolerance;
}

/// A character of the font, once or in a row, from a point on a line along that line.
class Pattern
{
public:
    Pattern(QRTFont& font, char16_t code, float height) : _font(font), _code(code), _height(height)
    {
        // The width of one unstretched character. Fit divides by it, so the caller checks that it
        // is above zero before fitting anything.
        _advance = LayOut({}, 1, 0, 1);
    }

    float GetAdvance() const { return _advance; }

    /// How often it stands on a length, and how much longer or shorter it then is.
    int Fit(double length, float& stretch) const
    {
        // Rounds to the nearest whole count, but at least one. With an advance of 2, a length of 7
        // gives 4 characters and a stretch of 0.875; a length of 0.5 gives 1 and 0.25.
        const double count = std::max(std::floor(length / _advance + 0.5), 1.0);
        stretch = static_cast<float>(length / (count * _advance));
        // The limit is tested on the double, so that a huge count never reaches the cast to int.
        // Zero tells the caller to draw nothing.
        return count > MostRepetitions ? 0 : static_cast<int>(count);
    }

    /// The strokes stay the font's until it shows another text. The width comes back.
    float Draw(QRTMathPoint2Df at, int count, float angle, float stretch, const QRT2DGeomTextPolylineList*& strokes)
    {
        // The layout has to come first: it fills the text, attributes and frame that the
        // tessellation takes.
        const float width = LayOut(at, count, angle, stretch);
        int filled = 0;
        strokes = static_cast<const QRT2DGeomTextPolylineList*>(
            _font.Tess2DText(filled, count, _text.data(), _attributes, _frame));
        return width;
    }

private:
    float LayOut(QRTMathPoint2Df at, int count, float angle, float stretch)
    {
        enum { Left = 0, Middle = 2, Proportional = 1 };
        // Either the height takes the stretch, so that the character keeps its proportions, or the
        // height stays and the stretch is passed on by itself. Height 4 stretched by 0.875 becomes
        // 3.5 in the first case.
        const bool growsWhole = QRTVisBaseEnv::IsBIDimensionalCompressionEnabled();
        _text.assign(count, _code);
        QRTFont::sComputeGeomAttributeSet(_attributes, at.Data(), "", growsWhole ? _height * stretch : _height, Left,
                                          Middle, Proportional, &_font, 0, angle, 0, growsWhole ? 1 : stretch, 0, 0, 0);
        _font.Compute2DGeomTextBoundingBox(QRTUnicodeString(_text.data(), count), _attributes, _frame);
        return _frame.Length;
    }

    QRTFont& _font;
    const char16_t _code;
    const float _height;
    float _advance = 0;
    std::u16string _text;
    QRT2DGeomTextAttributeSet _attributes;
    QRT2DGeomTextBoundingBox _frame;
};

void AppendSegments(const QRT2DGeomTextPolylineList& strokes, Points& segments)
{
    const QRTMathPoint2Df* point = strokes.Points.data();
    // The contours lie one behind the other in a single array. One of 3 points gives 2 pairs, one
    // of 0 or 1 gives none.
    for (const std::uint32_t size : strokes.ContourSizes) {
        for (std::uint32_t i = 1; i < size; ++i)
            segments.insert(segments.end(), {point[i - 1], point[i]});
        point += size;
    }
}

/// Each segment of the line begins and ends with a whole character.
void DrawAlongSegments(Pattern& pattern, const Points& line, int kind, Points& segments)
{
    const auto draw = [&](QRTMathPoint2Df from, QRTMathPoint2Df to) {
        const QRTMathVector2Df way = to - from;
        const double length = std::hypot(double{way.x}, double{way.y});
        float stretch = 1;
        const int count = pattern.Fit(length, stretch);
        const QRT2DGeomTextPolylineList* strokes = nullptr;
        // A segment of length 0 still gets a count of 1, but its stretch is 0, and it is left out
        // here.
        if (count == 0 || stretch == 0)
            return;
        pattern.Draw(from, count, std::atan2(way.y, way.x) * 180 / std::numbers::pi_v<float>, stretch, strokes);
        // Copied at once, because the next segment's text replaces the strokes in the font.
        AppendSegments(*strokes, segments);
    };
    // Separate segments use points 0-1, 2-3 and so on; polylines share them as 0-1, 1-2. An odd
    // point at the end of separate segments is ignored.
    const std::size_t step = kind == QRT2DLineGP::Segments ? 2 : 1;
    for (std::size_t i = 0; i + 1 < line.size(); i += step)
        draw(line[i], line[i + 1]);
    if (kind == QRT2DLineGP::ClosedPolyline && line.size() > 1)
        draw(line.back(), line.front());
}

/// Bends a row of characters round a polyline that stands for a curve. Each is sheared at the polyline's vertices so that
/// it meets their miter lines.
class CurveFollower
{
public:
    CurveFollower(const QRT2DLineGP& line, const Points& points, float tolerance) : _tolerance(tolerance)
    {
        // Points too near the last vertex kept are dropped. Every segment then has a length above
        // zero, by which its direction can be divided.
        for (const QRTMathPoint2Df point : points)
            if (_vertices.empty() || (point - _vertices.back()) * (point - _vertices.back()) > tolerance)
                _vertices.push_back(point);
        for (std::size_t i = 1; i < _vertices.size(); ++i) {
            const QRTMathVector2Df way = _vertices[i] - _vertices[i - 1];
            const float length = std::hypot(way.x, way.y);
            // Segments of length 3 and 4 start at 0 and 3 and leave a total of 7. The starts
            // ascend, which the searches below rely on.
            _segments.push_back({_length, length, way / length});
            _length += length;
        }
        if (!_segments.empty())
            FindMiters(line);
    }

    double GetLength() const { return _length; }

    /// The characters' strokes, whose x runs along the line, `count` times.
    void Draw(const QRT2DGeomTextPolylineList& strokes, int count, float advance, Points& segments)
    {
        std::size_t first = 0;
        for (int repetition = 0; repetition < count; ++repetition) {
            const double start = double{advance} * repetition;
            // Starts only grow from one repetition to the next, so the search goes on from the
            // last segment found instead of from the beginning.
            while (first + 1 < _segments.size() && start >= _segments[first + 1].start)
                ++first;
            const QRTMathPoint2Df* point = strokes.Points.data();
            for (const std::uint32_t size : strokes.ContourSizes) {
                for (std::uint32_t i = 1; i < size; ++i)
                    DrawEdge(point[i - 1], point[i], start, first, segments);
                point += size;
            }
        }
    }

private:
    struct Segment
    {
        double start; // along the polyline
        float length;
        QRTMathVector2Df direction;
        QRTMathVector2Df GetNormal() const { return {-direction.y, direction.x}; }
    };

    /// The tangent of half the turn at each vertex.
    void FindMiters(const QRT2DLineGP& line)
    {
        const auto between = [](QRTMathVector2Df before, QRTMathVector2Df after) {
            // The signed turn comes from cross and dot product. A left turn of 90 degrees gives a
            // half of 45 and a miter of 1; turns beyond 120 degrees in either direction are held
            // at the limit.
            const float half = std::atan2(before ^ after, before * after) / 2;
            return std::clamp(std::tan(half), -LargestMiter, LargestMiter);
        };
        // There is one miter more than there are segments, so a segment can read those of both its
        // ends. The two outermost stay 0, a square cut, unless the line has end tangents or closes
        // on itself.
        _miters.assign(_vertices.size(), 0);
        for (std::size_t i = 1; i < _segments.size(); ++i)
            _miters[i] = between(_segments[i - 1].direction, _segments[i].direction);

        const QRTMathVector2Df begin = _segments.front().direction, end = _segments.back().direction;
        if (line.IsAKindOf(QRT2DLineGeometryGP::MetaObject())) {
            QRTMathDirection2Df first, last;
            static_cast<const QRT2DLineGeometryGP&>(line).GetExtremityTangents(first, last);
            const QRTMathVector2Df t0(first), t1(last);
            if (t0 * t0 > 0 && t1 * t1 > 0) {
                // The whole angle counts here, not half of it: the row is cut square to the
                // curve's true tangent, not to the first chord. A chord 30 degrees off the tangent
                // gives 0.577.
                _miters.front() = (t0 ^ begin) / (t0 * begin);
                _miters.back() = (end ^ t1) / (end * t1);
            }
        } else if (AreEqual(_vertices.front(), _vertices.back(), _tolerance))
            _miters.front() = _miters.back() = between(end, begin);
        // A tangent at a right angle to its chord divides by zero. Such an end is cut square.
        for (float& miter : _miters)
            if (!std::isfinite(miter))
                miter = 0;
    }

    std::size_t FindSegment(double distance, std::size_t from) const
    {
        // A distance on a vertex, or past it by no more than the tolerance, still belongs to the
        // segment before. The search never goes back behind its starting segment.
        while (from + 1 < _segments.size() && distance - _segments[from + 1].start > _tolerance)
            ++from;
        return from;
    }

    QRTMathPoint2Df Place(double distance, float height, std::size_t segment) const
    {
        const Segment& s = _segments[segment];
        // Maps a distance on the line to one at the given height, between the miter lines of both
        // ends. With length 10, miters 0 and 1 and height 2, inside 5 becomes 4 and inside 10
        // becomes 8. At height 0 nothing changes.
        const auto inside = static_cast<float>(distance - s.start);
        const float along =
            (1 - (_miters[segment] + _miters[segment + 1]) * height / s.length) * inside + height * _miters[segment];
        return _vertices[segment] + s.direction * along + s.GetNormal() * height;
    }

    void Emit(QRTMathPoint2Df& pen, QRTMathPoint2Df to, Points& segments) const
    {
        if (!AreEqual(pen, to, _tolerance))
            segments.insert(segments.end(), {pen, to});
        // The pen moves even if the step was too short to be stored.
        pen = to;
    }

    void DrawEdge(QRTMathPoint2Df a, QRTMathPoint2Df b, double start, std::size_t first, Points& segments) const
    {
        // On both sides of the line an edge bends in opposite ways.
        if (a.y * b.y < -_tolerance) {
            // From (0, 1) to (4, -3) the crossing is a quarter of the way, at x = 1. Both halves
            // get a y of exactly 0 there, so neither is split again.
            const QRTMathPoint2Df crossing = a + (b - a) * (a.y / (a.y - b.y));
            DrawEdge(a, {crossing.x, 0}, start, first, segments);
            DrawEdge({crossing.x, 0}, b, start, first, segments);
            return;
        }
        // Strokes that reach beyond the end of the line are held at its length.
        const double from = std::min(start + a.x, _length), to = std::min(start + b.x, _length);
        std::size_t segment = FindSegment(from, first);
        const std::size_t last = FindSegment(to, first);
        QRTMathPoint2Df pen = Place(from, a.y, segment);
        while (segment != last) {
            // A stroke may run against the line. It then leaves each segment through the vertex at
            // its start.
            const bool isForward = segment < last;
            const std::size_t vertex = isForward ? segment + 1 : segment;
            // How far along the edge the vertex lies, to find the edge's height there. From 8 to
            // 12 with a vertex at 9 it is 0.25. The tolerance in FindSegment can put the vertex
            // slightly outside the edge, hence the clamp.
            const double share = from == to ? 0 : (_segments[vertex].start - from) / (to - from);
            const float height = a.y + (b.y - a.y) * static_cast<float>(std::clamp(share, 0.0, 1.0));
            CrossVertex(pen, vertex, height, isForward, segments);
            segment = isForward ? segment + 1 : segment - 1;
        }
        Emit(pen, Place(to, b.y, last), segments);
    }

    /// Gentle turns have one joint on the miter line, sharp ones two.
    void CrossVertex(QRTMathPoint2Df& pen, std::size_t vertex, float height, bool isForward, Points& segments) const
    {
        const Segment &before = _segments[vertex - 1], &after = _segments[vertex];
        const float miter = _miters[vertex];
        const QRTMathPoint2Df incoming =
            _vertices[vertex] - before.direction * (height * miter) + before.GetNormal() * height;
        // Below the limit the ends of both segments meet in the same point, so one is enough. At
        // the limit they lie apart and the stroke has to join them, in the order in which it
        // travels.
        if (std::abs(miter) < LargestMiter) {
            Emit(pen, incoming, segments);
            return;
        }
        const QRTMathPoint2Df outgoing =
            _vertices[vertex] + after.direction * (height * miter) + after.GetNormal() * height;
        Emit(pen, isForward ? incoming : outgoing, segments);
        Emit(pen, isForward ? outgoing : incoming, segments);
    }

    const float _tolerance;
    Points _vertices;
    std::vector<Segment> _segments;
    std::vector<float> _miters; // of the vertices
    double _length = 0;
};

void DrawAlongCurve(Pattern& pattern, const QRT2DLineGP& line, const Points& points, float tolerance, Points& segments)
{
    CurveFollower curve(line, points, tolerance);
    float stretch = 1;
    // The count is fitted to the whole curve, not to each chord, so characters may lie across
    // vertices.
    const int count = curve.GetLength() > 0 ? pattern.Fit(curve.GetLength(), stretch) : 0;
    if (count == 0)
        return;
    const QRT2DGeomTextPolylineList* strokes = nullptr;
    // One unrotated copy at the origin serves for all repetitions; its x is the distance along the
    // curve and its y the height beside it.
    const float advance = pattern.Draw({}, 1, 0, stretch, strokes);
    curve.Draw(*strokes, count, advance, segments);
}

} // namespace

HRESULT Vis2DLineTypeServices::Apply2DLineType(const QRT2DLineGP& line, unsigned short code, float height,
                                               QRTFont* font, QRT2DLineGP*& result, float tolerance)
{
    constexpr float LeastAdvance = 1e-6f;
    result = nullptr;
    float* numbers = nullptr;
    int count = 0, kind = 0;
    line.Get(&numbers, &count, &kind);
    // The comparisons are negated so that a NaN is refused as well.
    if (!font || !(height > LeastAdvance) || !(tolerance > 0) || !numbers)
        return E_FAIL;
    Points points;
    for (int i = 0; i < count; ++i)
        points.emplace_back(numbers + 2 * i);

    // Held until the return, since the strokes that are read below belong to the font.
    const std::lock_guard lock(font->GetTextLock());
    Pattern pattern(*font, code, height);
    if (!(pattern.GetAdvance() > LeastAdvance))
        return E_FAIL;
    Points segments;
    // Of the curves, only open polylines are followed. Other kinds leave the list empty and fail.
    if (line.GetTessStatus(1) != QRTTessCurve)
        DrawAlongSegments(pattern, points, kind, segments);
    else if (kind == QRT2DLineGP::Polyline)
        DrawAlongCurve(pattern, line, points, Nearly * tolerance, segments);
    if (segments.empty())
        return E_FAIL;
    result = new QRT2DLineGP(segments.data(), static_cast<int>(segments.size()), 1, QRT2DLineGP::Segments);
    return S_OK;
}

HRESULT Vis2DLineTypeServices::GetPolylineFromEllipse(const QRT2DArcEllipseGP* arc, QRT2DLineGP*& result, float scale)
{
    constexpr double Turn = 2 * std::numbers::pi, FinestSegments = 400, MostPoints = 1e6;
    result = nullptr;
    if (!arc)
        return E_FAIL;
    double *centre, r1, r2, start, end, axisAngle;
    const_cast<QRT2DArcEllipseGP*>(arc)->Get(&centre, &r1, &r2, &start, &end, &axisAngle);
    const double tolerance = double{Nearly} * scale, r = std::max(std::abs(r1), std::abs(r2));
    if (!(std::min(std::abs(r1), std::abs(r2)) >= tolerance))
        return E_FAIL;

    // The greatest distance allowed between chord and curve: a fixed one, or a percentage of the
    // larger radius.
    const double sag =
        QRTGet2DAccuracyMode() == 1 ? QRTGet2DFixedAccuracy() : QRTGet2DProportionnalAccuracy() * r * 0.01;
    if (!(sag <= Turn * r))
        return E_FAIL;
    // Half the angle of a chord whose middle is that far from a circle. A sag of half the radius
    // gives 60 degrees, and so 3 segments for a full turn. The limit to r keeps the angle at 90
    // degrees or less.
    const double half = std::acos(1 - std::min(sag, r) / r);
    const double segments = half < tolerance ? FinestSegments : std::floor(std::numbers::pi / half + 0.5);
    // One point more than segments, one to spare and a half for rounding: at 3 segments a turn, a
    // quarter gives 3.25 and so 3 points. At least 2 are needed, as the loop divides by the count
    // less one.
    const double wanted = segments * (end - start) / Turn + 2.5;
    if (!(wanted >= 2))
        return E_FAIL;
    const int count = static_cast<int>(std::min(wanted, MostPoints));

    const double cosine = std::cos(axisAngle), sine = std::sin(axisAngle);
    const auto turn = [&](double x, double y) { return QRTMathPoint2D(x * cosine - y * sine, x * sine + y * cosine); };
    Points points;
    for (int i = 0; i < count; ++i) {
        const double angle = start + (end - start) * i / (count - 1);
        // The angle is the ellipse's parameter in its own axes; the turn by the axis angle and the
        // shift to the centre come afterwards.
        const QRTMathPoint2D point = turn(r1 * std::cos(angle), r2 * std::sin(angle));
        points.emplace_back(static_cast<float>(point.x + centre[0]), static_cast<float>(point.y + centre[1]));
    }
    float tangents[4];
    for (const auto& [angle, tangent] : {std::pair{start, tangents}, std::pair{end, tangents + 2}}) {
        const QRTMathPoint2D direction = turn(-std::sin(angle), std::cos(angle));
        tangent[0] = static_cast<float>(direction.x);
        tangent[1] = static_cast<float>(direction.y);
    }
    result = new QRT2DLineGeometryGP(points[0].Data(), count, tangents, 1, QRT2DLineGP::Polyline);
    // With this status Apply2DLineType bends characters along the polyline instead of fitting them
    // to each chord.
    result->SetTessStatus(QRTTessCurve);
    return S_OK;
}
