#include "primitives2d/QRT2DNurbsGP.h"

QRT2DNurbsGP::QRT2DNurbsGP(int order, const float* controlPoints, int n, const float* knots, int m, float first,
                           float last, const float* weights, int copy)
    : _controlPoints(controlPoints, 2 * std::size_t(n), copy),
      _knots(knots, m, copy),
      _weights(weights, n, copy),
      _count(n),
      _knotCount(m),
      _order(order),
      _first(first),
      _last(last)
{}

QRT2DNurbsGP::QRT2DNurbsGP(int order, const QRTMathPoint2Df* controlPoints, int n, const float* knots, int m,
                           float first, float last, const float* weights, int copy)
    : QRT2DNurbsGP(order, reinterpret_cast<const float*>(controlPoints), n, knots, m, first, last, weights, copy)
{}

void QRT2DNurbsGP::Stream(QRTStreamer&, int) {}
void QRT2DNurbsGP::UnStream(QRTStreamer&) {}
void QRT2DNurbsGP::ImmediateDraw(QRTRender&, const QRTViewpoint*, const QRTViewport*) {}
void QRT2DNurbsGP::SetBezierKnots(const float*, int) {}
void QRT2DNurbsGP::SetVisuPoints(const float*, int) {}

void QRT2DNurbsGP::Get(float* order, float** controlPoints, int* n, float** knots, int* m, float* first, float* last,
                       float** weights)
{
    *order = static_cast<float>(_order);
    *controlPoints = _controlPoints.Get();
    *n = _count;
    *knots = _knots.Get();
    *m = _knotCount;
    *first = _first;
    *last = _last;
    *weights = _weights.Get();
}
