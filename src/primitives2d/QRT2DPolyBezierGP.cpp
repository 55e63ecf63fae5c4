/*
 * Draws and streams chains of cubic curves in which the end of one is the start of the next, so k
 * curves take 3k + 1 points. A print render gets the control points in one call, while other
 * renders get points computed along each cubic. What follows the last whole curve goes out as a
 * polyline.
 */
#include "primitives2d/QRT2DPolyBezierGP.h"

#include "primitives2d/CurvePoints.h"
#include "primitives2d/PlanePoints.h"

using namespace QRTInternal;

namespace {

void DrawCubic(QRTRender& render, const float* points)
{
    const QRTMathPoint2D start(points[0], points[1]), end(points[6], points[7]);
    // With the control points taken relative to the start, its own weight drops out of the sum
    // below.
    const QRTMathVector2D a = QRTMathPoint2D(points[2], points[3]) - start,
                          b = QRTMathPoint2D(points[4], points[5]) - start, c = end - start;
    const double size = std::max({a.Length(), b.Length(), c.Length()}) / 2; // ends may meet
    // Four points in one place give 0 and draw nothing. The negated test also stops a size that is
    // NaN.
    if (!(size > 0))
        return;
    CurvePoints curve(GetCurveAccuracy(render, size), size, [&](double t, QRTMathPoint2D& point) {
        const double s = 1 - t;
        point = start + a * (3 * s * s * t) + b * (3 * s * t * t) + c * (t * t * t);
        return true;
    });
    curve.Draw(render);
}

} // namespace

// Null points or a negative count leave a count of 0, so drawing and streaming find nothing to do.
QRT2DPolyBezierGP::QRT2DPolyBezierGP(const float* points, int count, int copy)
    : _points(points, 2 * std::size_t(std::max(count, 0)), copy == 1), _count(points ? std::max(count, 0) : 0)
{}

QRT2DPolyBezierGP::QRT2DPolyBezierGP(const QRTMathPoint2Df* points, int count, int copy)
    : QRT2DPolyBezierGP(reinterpret_cast<const float*>(points), count, copy)
{}

void QRT2DPolyBezierGP::Get(float** points, int* count)
{
    *points = _points.Get();
    *count = _count;
}

void QRT2DPolyBezierGP::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*)
{
    constexpr int Degree = 3;
    if (_count <= Degree)
        return;
    // With 9 points, left is 2 and end is 6: cubics start at points 0 and 3, and points 6, 7 and 8
    // form the polyline.
    const int left = (_count - 1) % Degree, end = _count - 1 - left; // the last point of a whole curve
    const float* const points = _points.Get();
    if (render.IsAKindOf("QRTPrintRender"))
        render.ImmediateDraw2DNurbsOrPolyBezier(0, nullptr, 0, nullptr, 0, 0, 0, nullptr, points, end + 1);
    else
        for (int i = 0; i < end; i += Degree)
            DrawCubic(render, points + 2 * i);
    if (left)
        render.ImmediateDraw2DPolyline(points + 2 * end, left + 1, QRTTessCurve);
}

void QRT2DPolyBezierGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (!WriteNewTag(streamer, withTag, QRTRecordTag::PolyBezier2D))
        return;
    QRTGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteInt(_count);
    streamer.WriteFloat(_points.Get(), 2 * _count);
}

void QRT2DPolyBezierGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    _count = ReadPointCount(streamer);
    streamer.ReadFloat(_points.MakeRoom(2 * std::size_t(_count)), 2 * _count);
}
