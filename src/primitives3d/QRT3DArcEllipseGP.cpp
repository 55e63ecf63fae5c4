/*
 * Turns an arc into a polyline anew for each draw and each culling test, since the number of
 * points depends on the accuracy settings and the render. The constructors, the Modify methods and
 * UnStream all end in BuildArcEllipse, which renews the sphere and puts the angles in order before
 * Tessellate uses them. Drawing and culling share one buffer per thread, whose content lasts only
 * until that thread's next call of Tessellate.
 */
#include "primitives3d/QRT3DArcEllipseGP.h"

#include "foundation/QRTRender.h"
#include "geometry/ArcPoints.h"
#include "primitives3d/QRT3DArcCircleGP.h"
#include "settings/QRTVisualizationSettings.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

namespace {

/// How far a chord may lie from the arc. Where the fixed length would leave but a few corners, a part of the radius counts:
/// most arcs of a model in metres are so small.
float GetSag(const QRTRender& render, float radius, bool isOnScreen)
{
    constexpr float Coarsest = 0.1f; // of the radius: a circle has seven corners then
    // The accuracy is a percentage of the radius: 0.5 with a radius of 200 allows a sag of 1.
    const float ofRadius = QRTGet3DProportionnalAccuracy() * radius * 0.01f;
    if (QRTGet3DAccuracyMode() != 1)
        return ofRadius;
    float scale = 1;
    render.GetToleranceScale(scale);
    const float fixed = QRTGet3DFixedAccuracy() * scale;
    // With a radius of 2 the limit is 0.2: a fixed sag of 0.3 gives way to the part of the radius,
    // one of 0.1 stays. Arcs of fixed size keep the fixed sag in either case.
    return fixed > Coarsest * radius && !isOnScreen ? ofRadius : fixed;
}

} // namespace

QRT3DArcEllipseGP::QRT3DArcEllipseGP()
{
    BuildArcEllipse();
}

QRT3DArcEllipseGP::QRT3DArcEllipseGP(const QRTMathPointf& centre, const QRTMathVectorf& normal, float firstRadius,
                                     float secondRadius, const QRTMathVectorf& axis, float startAngle, float endAngle,
                                     int fine)
{
    Modify(centre, normal, firstRadius, secondRadius, axis, startAngle, endAngle, fine);
}

void QRT3DArcEllipseGP::Modify(const QRTMathPointf& centre, const QRTMathVectorf& normal, const QRTMathVectorf& axis)
{
    _centre = centre;
    _normal = normal;
    _axis = axis;
    BuildArcEllipse();
}

void QRT3DArcEllipseGP::Modify(const QRTMathPointf& centre, const QRTMathVectorf& normal, float firstRadius,
                               float secondRadius, const QRTMathVectorf& axis, float startAngle, float endAngle,
                               int fine)
{
    _normal = normal;
    _axis = axis;
    _isFine = fine;
    Modify(centre, firstRadius, secondRadius, startAngle, endAngle);
}

void QRT3DArcEllipseGP::Modify(const QRTMathPointf& centre, float firstRadius, float secondRadius, float startAngle,
                               float endAngle)
{
    _centre = centre;
    _firstRadius = firstRadius;
    _secondRadius = secondRadius;
    _startAngle = startAngle;
    _endAngle = endAngle;
    BuildArcEllipse();
}

void QRT3DArcEllipseGP::BuildArcEllipse()
{
    // The greater radius makes the sphere hold the whole ellipse, not just the part that the
    // angles cut out.
    _sphere = QRT3DBoundingSphere(_centre, static_cast<float>(std::max(_firstRadius, _secondRadius)), 0);
    // In degrees, 270 to 90 becomes 270 to 450, and so does -90 to 90. The second step moves both
    // angles, which leaves the sweep as it is. Each step adds a single turn, so angles should be
    // less than one turn out of place. Angles already in order don't change, so repeated calls do
    // no harm.
    if (_startAngle > _endAngle)
        _endAngle += FullTurn;
    if (_startAngle < 0) {
        _startAngle += FullTurn;
        _endAngle += FullTurn;
    }
}

std::vector<float>& QRT3DArcEllipseGP::Tessellate(const QRTRender& render) const
{
    thread_local std::vector<float> points; // drawing threads work on arcs at the same time
    points.clear();
    const auto radius = static_cast<float>(std::max(_firstRadius, _secondRadius));
    // The negated test also stops a radius that is not a number, which `radius <= 0` would let
    // through.
    if (!(radius > 0))
        return points;
    const float sag = GetSag(render, radius, _isFixedSize);
    // If the arc may be off by more than its full circumference, it is too small to be worth a
    // line.
    if (sag > radius * FullTurn)
        return points;

    const double sweep = GetSweep(_startAngle, _endAngle);
    const int count = CountArcPoints(radius, sag, sweep, _isFine);
    if (count == 0)
        return points;
    // There is one segment fewer than points, so that the first and last points lie on the ends of
    // the arc: 5 points over 180 degrees are 45 degrees apart.
    const double step = sweep / (count - 1);
    // Radii of a fixed-size arc are millimetres, and this ratio turns them into model lengths at
    // the centre. The count above was found with the unscaled radius.
    const float scale = _isFixedSize ? render.GetMMFromModelRatio(_centre) : 1;
    const QRTMathVectorf first = _axis * (static_cast<float>(_firstRadius) * scale),
                         second = (_normal ^ _axis) * (static_cast<float>(_secondRadius) * scale);
    for (int i = 0; i < count; ++i) {
        const double angle = _startAngle + i * step;
        const QRTMathPointf point =
            _centre + first * static_cast<float>(std::cos(angle)) + second * static_cast<float>(std::sin(angle));
        points.insert(points.end(), {point.x, point.y, point.z});
    }
    return points;
}

void QRT3DArcEllipseGP::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*)
{
    const std::vector<float>& points = Tessellate(render);
    if (!points.empty())
        render.ImmediateDraw3DPolyline(points.data(), static_cast<int>(points.size() / 3), QRTTessCurve);
}

int QRT3DArcEllipseGP::DetailCulling(QRTRender* render)
{
    if (!render)
        return 0;
    const std::vector<float>& points = Tessellate(*render);
    for (std::size_t i = 0; i < points.size(); i += 3)
        if (render->IsDrawable(points[i], points[i + 1], points[i + 2]))
            return 1;
    // An arc can cross the picture between two of its points while none of them is inside, so the
    // segments are tested too.
    return render->CheckPolylineVersusBox(points.data(), static_cast<int>(points.size() / 3), 0, nullptr, 0, 1, nullptr,
                                          0) != 0;
}

// --- Stream ------------------------------------------------------------------------------------------------------------

void QRT3DArcEllipseGP::StreamFields(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::Stream(streamer, 0);
    // The angles go out as BuildArcEllipse left them. Whether the size is fixed is not written, so
    // reading leaves that setting alone.
    for (const double value : {_firstRadius, _secondRadius, _startAngle, _endAngle})
        streamer.WriteFloat(static_cast<float>(value));
    streamer.WriteInt(_isFine);
    streamer.WriteFloat(_centre.Data(), 3);
    streamer.WriteFloat(_axis.Data(), 3);
    streamer.WriteFloat(_normal.Data(), 3);
}

void QRT3DArcEllipseGP::Stream(QRTStreamer& streamer, int withTag)
{
    // Older versions get this one byte instead of the record, even if no tag was asked for, and
    // none of the fields.
    if (streamer.GetCurrentVersion() < QRTStreamVersion::Arcs) {
        streamer.WriteUChar(QRTRecordTag::NoRecord);
        return;
    }
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::ArcEllipse3D);
    StreamFields(streamer);
}

void QRT3DArcCircleGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (streamer.GetCurrentVersion() < QRTStreamVersion::Arcs) {
        streamer.WriteUChar(QRTRecordTag::NoRecord);
        return;
    }
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::ArcCircle3D);
    // The circle inherits UnStream, so it must write the very fields of the ellipse, with both
    // radii.
    StreamFields(streamer);
}

void QRT3DArcEllipseGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    // The record holds floats and the members are doubles, so each value passes through a float of
    // its own.
    for (double* const value : {&_firstRadius, &_secondRadius, &_startAngle, &_endAngle}) {
        float read;
        streamer.ReadFloat(read);
        *value = read;
    }
    streamer.ReadInt(_isFine);
    streamer.ReadFloat(_centre.Data(), 3);
    streamer.ReadFloat(_axis.Data(), 3);
    streamer.ReadFloat(_normal.Data(), 3);
    // The sphere is not in the record and has to follow from the fields just read.
    BuildArcEllipse();
}
