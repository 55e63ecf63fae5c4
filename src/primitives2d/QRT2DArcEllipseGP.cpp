/*
 * Turns arcs of ellipses and circles into points, draws and culls them by these points, and
 * streams both kinds. Tessellate is the centre of it: it takes the allowed distance from GetSag,
 * and DetailCulling and ImmediateDraw use its result at once. The start is kept twice, as an angle
 * and as cosine and sine; the angles give the sweep, the other two the place where the points
 * begin. The circle shares the stream helpers but leaves out what follows from its single radius.
 */
#include "primitives2d/QRT2DArcEllipseGP.h"

#include "foundation/QRTRender.h"
#include "geometry/ArcPoints.h"
#include "primitives2d/QRT2DArcCircleGP.h"
#include "settings/QRTVisualizationSettings.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace QRTInternal;

QRT2DArcEllipseGP::QRT2DArcEllipseGP(const QRTMathPoint2D& centre, double firstRadius, double secondRadius,
                                     double startAngle, double endAngle, double axisAngle, int filled, int fine)
    : _centre(centre),
      _firstRadius(firstRadius),
      _secondRadius(secondRadius),
      _startAngle(startAngle),
      _endAngle(endAngle),
      _axisAngle(axisAngle),
      _cosine(std::cos(startAngle)),
      _sine(std::sin(startAngle)),
      _isFilled(filled),
      _isFine(fine)
{
    // Cosine and sine were taken from the angle as given; the full turns added here don't change
    // them.
    OrderAngles();
}

// Makes the end no less than the start and the start not negative, by adding one turn at most for
// each. From 3π/2 to π/2 becomes 3π/2 to 5π/2, a sweep of π; from -π/2 to π/2 becomes the same.
void QRT2DArcEllipseGP::OrderAngles()
{
    if (_startAngle > _endAngle)
        _endAngle += FullTurn;
    if (_startAngle < 0) {
        _startAngle += FullTurn;
        _endAngle += FullTurn;
    }
}

void QRT2DArcEllipseGP::Modify(const float centre[2], float firstRadius, float secondRadius)
{
    _centre = QRTMathPoint2D(centre[0], centre[1]);
    _firstRadius = firstRadius;
    _secondRadius = secondRadius;
    // A page that keeps the drawn arc would go on showing the old one without this.
    _pageMark.NoteChange(this);
}

void QRT2DArcEllipseGP::Get(double** centre, double* firstRadius, double* secondRadius, double* startAngle,
                            double* endAngle, double* axisAngle)
{
    *centre = _centre.Data();
    *firstRadius = _firstRadius;
    *secondRadius = _secondRadius;
    *startAngle = _startAngle;
    *endAngle = _endAngle;
    *axisAngle = _axisAngle;
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

double QRT2DArcEllipseGP::GetLargerRadius() const
{
    return std::max(_firstRadius, _secondRadius);
}

/// How far a chord may lie from the arc. A part of the radius, or for short arcs of half their own chord.
double QRT2DArcEllipseGP::GetSag(const QRTRender& render) const
{
    if (QRTGet2DAccuracyMode() == 1) {
        float scale = 1;
        render.GetToleranceScale(scale);
        return double{QRTGet2DFixedAccuracy()} * scale;
    }
    const double sweep = _endAngle - _startAngle;
    // The sine of half the sweep is half the chord divided by the radius. With radius 10, a sweep
    // of π/3 and an accuracy of 1 percent, half the chord is 5 and the sag 0.05; from a quarter
    // turn on it is 0.1.
    const double size = sweep < std::numbers::pi / 2 ? std::sin(sweep / 2) : 1;
    return QRTGet2DProportionnalAccuracy() * GetLargerRadius() * size * 0.01;
}

// The result is the thread's shared scratch list: the next call on the same thread, for whatever
// arc, overwrites it. It is empty where there is nothing to draw.
std::vector<float>& QRT2DArcEllipseGP::Tessellate(const QRTRender& render) const
{
    thread_local std::vector<float> points; // drawing threads work on arcs at the same time
    points.clear();
    const double radius = GetLargerRadius();
    // Written as a negation so that a radius that compares with nothing, NaN, ends here too.
    if (!(radius > 0))
        return points;
    const double sag = GetSag(render);
    // An arc whose whole circle is shorter than the allowed distance is left out, unless it is
    // fine. With radius 1 that takes a sag above 6.28.
    if (!_isFine && sag > radius * FullTurn)
        return points;

    const double sweep = GetSweep(_startAngle, _endAngle);
    const int count = CountArcPoints(radius, sag, sweep, _isFine);
    if (count == 0)
        return points;
    const double turn = std::cos(_axisAngle), tilt = std::sin(_axisAngle);
    // The points include both ends, so there is one step less than points: 5 points over a sweep
    // of π lie π/4 apart.
    const double start = std::atan2(_sine, _cosine), step = sweep / (count - 1);
    for (int i = 0; i < count; ++i) {
        // The point is first found along the ellipse's own axes, then turned by the axis angle and
        // moved to the centre. With an axis angle of π/2, the end of the first radius lies
        // straight above the centre.
        const double x = _firstRadius * std::cos(start + i * step), y = _secondRadius * std::sin(start + i * step);
        points.push_back(static_cast<float>(_centre.x + x * turn - y * tilt));
        points.push_back(static_cast<float>(_centre.y + x * tilt + y * turn));
    }
    return points;
}

void QRT2DArcEllipseGP::Draw(QRTRender& render)
{
    render.Draw2DArcEllipse(*this);
}

void QRT2DArcCircleGP::Draw(QRTRender& render)
{
    render.Draw2DArcCircle(*this);
}

// Gives 1 as soon as one point of the arc is drawable, and 0 without a render or where Tessellate
// gives no points.
int QRT2DArcEllipseGP::DetailCulling(QRTRender* render)
{
    if (!render)
        return 0;
    const std::vector<float>& points = Tessellate(*render);
    for (std::size_t i = 0; i < points.size(); i += 2)
        if (render->IsDrawable(points[i], points[i + 1], 0.f))
            return 1;
    return 0;
}

void QRT2DArcEllipseGP::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*)
{
    const std::vector<float>& points = Tessellate(render);
    const int count = static_cast<int>(points.size() / 2);
    if (count == 0)
        return;
    if (_isFilled)
        render.ImmediateDraw2DPolygon(points.data(), count, _isFilled, 0, nullptr, nullptr, nullptr, QRTTessCurve);
    else
        render.ImmediateDraw2DPolyline(points.data(), count, QRTTessCurve);
}

// --- Stream ----------------------------------------------------------------------------------------------------------

void QRT2DArcEllipseGP::StreamFields(QRTStreamer& streamer, std::initializer_list<double*> numbers)
{
    QRTGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteDouble(_centre.Data(), 2);
    // The caller's list sets which numbers are in the record and in what order, so each Stream
    // must pass the same list as its UnStream.
    for (const double* number : numbers)
        streamer.WriteDouble(*number);
    streamer.WriteUChar(static_cast<unsigned char>(_isFilled));
    streamer.WriteInt(_isFine);
    // These are stored beside the angles because Tessellate starts from them, not from the start
    // angle.
    streamer.WriteDouble(_cosine);
    streamer.WriteDouble(_sine);
}

void QRT2DArcEllipseGP::UnStreamFields(QRTStreamer& streamer, std::initializer_list<double*> numbers)
{
    QRTGraphicPrimitive::UnStream(streamer);
    streamer.ReadDouble(_centre.Data(), 2);
    for (double* number : numbers)
        streamer.ReadDouble(*number);
    unsigned char isFilled = 0;
    streamer.ReadUChar(isFilled);
    _isFilled = isFilled;
    streamer.ReadInt(_isFine);
    streamer.ReadDouble(_cosine);
    streamer.ReadDouble(_sine);
    // Angles from a stream needn't be in order, but the sweep counts on it.
    OrderAngles();
}

void QRT2DArcEllipseGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::ArcEllipse2D);
    StreamFields(streamer, {&_firstRadius, &_secondRadius, &_startAngle, &_endAngle, &_axisAngle});
}

void QRT2DArcEllipseGP::UnStream(QRTStreamer& streamer)
{
    UnStreamFields(streamer, {&_firstRadius, &_secondRadius, &_startAngle, &_endAngle, &_axisAngle});
}

void QRT2DArcCircleGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::ArcCircle2D);
    // One radius and no axis angle: a circle's record is two numbers shorter than an ellipse's.
    StreamFields(streamer, {&_firstRadius, &_startAngle, &_endAngle});
}

void QRT2DArcCircleGP::UnStream(QRTStreamer& streamer)
{
    UnStreamFields(streamer, {&_firstRadius, &_startAngle, &_endAngle});
    // Both are missing in the record and must be set here, or the arc would keep those it had
    // before.
    _secondRadius = _firstRadius;
    _axisAngle = 0;
}
