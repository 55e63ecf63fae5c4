#include "primitives2d/QRT2DPolyBezierGP.h"

QRT2DPolyBezierGP::QRT2DPolyBezierGP(const float* points, int count, int copy)
    : _points(points, 2 * std::size_t(std::max(count, 0)), copy == 1), _count(std::max(count, 0))
{}

QRT2DPolyBezierGP::QRT2DPolyBezierGP(const QRTMathPoint2Df* points, int count, int copy)
    : QRT2DPolyBezierGP(reinterpret_cast<const float*>(points), count, copy)
{}

void QRT2DPolyBezierGP::Get(float** points, int* count)
{
    *points = _points.Get();
    *count = _count;
}

void QRT2DPolyBezierGP::Stream(QRTStreamer&, int) {}
void QRT2DPolyBezierGP::UnStream(QRTStreamer&) {}
void QRT2DPolyBezierGP::ImmediateDraw(QRTRender&, const QRTViewpoint*, const QRTViewport*) {}
