/*
 * Draws and streams rational B-spline curves in the plane. The constructor takes the arrays, fills
 * in missing weights and fits the range to the knots. IsDrawable tells whether order and counts
 * agree, and drawing rests on it because Spline checks none of this itself. ImmediateDraw hands a
 * QRTPrintRender the curve as it is; other renders get the points from SetVisuPoints or, without
 * these, points that Spline computes on request of CurvePoints.
 */
#include "primitives2d/QRT2DNurbsGP.h"

#include "geometry/BoxRound.h"
#include "mathematics/QRTTolerance.h"
#include "primitives2d/CurvePoints.h"
#include "primitives2d/PlanePoints.h"

#include <cmath>
#include <utility>

using namespace QRTInternal;

namespace {

constexpr int MostOrder = 256; ///< no curve of use comes near; records say what they like

/// A point of the curve at a parameter of its range.
class Spline
{
public:
    Spline(int order, int count, const float* controlPoints, const float* knots, const float* weights)
        : _order(order), _count(count), _controlPoints(controlPoints), _knots(knots), _weights(weights)
    {}

    /// False: the weights cancel each other there.
    bool GetPoint(double parameter, QRTMathPoint2D& point)
    {
        // Only `_order` control points have an influence in a span, the last of them with the
        // span's own index: order 4 and span 3 use points 0 to 3.
        const int span = FindSpan(parameter);
        FillBasis(span, parameter);
        double x = 0, y = 0, sum = 0;
        for (int i = 0; i < _order; ++i) {
            const int place = span - _order + 1 + i;
            const double share = _basis[i] * _weights[place];
            x += share * _controlPoints[2 * place];
            y += share * _controlPoints[2 * place + 1];
            sum += share;
        }
        // Written with a negation so that a sum that isn't a number fails too. Sums below 0 are
        // refused as well.
        if (!(sum > QRTGetDefaultTolerance().length))
            return false;
        point = {x / sum, y / sum};
        return true;
    }

private:
    /// The last range of knots that begins at or before the parameter, among those where the curve is defined.
    int FindSpan(double parameter) const
    {
        // The curve is defined from knot order - 1 to knot count. With order 4, 4 control points
        // and knots 0 0 0 0 1 1 1 1 these are knots 3 and 4, and every parameter gets span 3.
        const float* const first = _knots + _order - 1;
        const float* const last = _knots + _count;
        const float* place = std::upper_bound(first, last, static_cast<float>(parameter));
        while (place > first + 1 && place[-1] >= *last) // the end belongs to the last range that isn't empty
            --place;
        // A parameter before the first knot of the range would give order - 2, and GetPoint would
        // then start at control point -1.
        return std::max(static_cast<int>(place - _knots) - 1, _order - 1);
    }

    /// The functions that aren't 0 there, one degree after the other (Cox and de Boor).
    void FillBasis(int span, double parameter)
    {
        // Each pass turns the functions of one degree into those of the next in the same array;
        // `carried` keeps the part that belongs to the following place. With knots 0 0 0 1 1 1,
        // order 3 and parameter 0.5 the array goes from 1 to 0.5, 0.5 and then 0.25, 0.5, 0.25.
        _basis[0] = 1;
        for (int degree = 1; degree < _order; ++degree) {
            double carried = 0;
            for (int i = 0; i < degree; ++i) {
                const double left = _knots[span + 1 - degree + i], right = _knots[span + 1 + i];
                // Repeated knots make an empty range, whose part counts as 0 instead of being
                // divided by 0.
                const double share = right > left ? _basis[i] / (right - left) : 0;
                _basis[i] = carried + (right - parameter) * share;
                carried = (parameter - left) * share;
            }
            _basis[degree] = carried;
        }
    }

    const int _order, _count;
    // Borrowed from the curve, which must outlive the Spline and keep its arrays unchanged
    // meanwhile.
    const float *_controlPoints, *_knots, *_weights;
    // FillBasis writes one number for each order, so an order above MostOrder would run past the
    // end. IsDrawable refuses such orders.
    double _basis[MostOrder];
};

} // namespace

QRT2DNurbsGP::QRT2DNurbsGP(int order, const float* controlPoints, int n, const float* knots, int m, float first,
                           float last, const float* weights, int copy)
    : _controlPoints(controlPoints, 2 * std::size_t(std::max(n, 0)), copy),
      _knots(knots, std::max(m, 0), copy),
      _weights(weights, std::max(n, 0), copy),
      _count(controlPoints ? std::max(n, 0) : 0),
      _knotCount(knots ? std::max(m, 0) : 0),
      _order(order),
      _first(first),
      _last(last)
{
    // Missing weights become 1, which gives a curve that isn't rational and spares the other
    // methods a null check.
    if (!weights)
        std::fill_n(_weights.MakeRoom(_count), _count, 1.0f);
    // The knots at order - 1 and _count can be read only after this check. On knots that define
    // the curve from 0 to 1, a range of -1 to 2 becomes 0 to 1.
    if (IsDrawable()) {
        _first = std::max(knots[order - 1], first);
        _last = std::min(knots[_count], last);
        if (_first > _last)
            std::swap(_first, _last);
    }
    if (!_count)
        return;
    QRTInternal::BoxRound<QRTMathPoint2Df> box;
    for (int i = 0; i < _count; ++i)
        box.Add(QRTMathPoint2Df(controlPoints + 2 * i));
    // Half the diagonal of the box round the control points: a box of 6 by 8 gives 5.
    // ImmediateDraw derives the accuracy from it.
    _size = box.GetSize().Length() / 2;
}

QRT2DNurbsGP::QRT2DNurbsGP(int order, const QRTMathPoint2Df* controlPoints, int n, const float* knots, int m,
                           float first, float last, const float* weights, int copy)
    : QRT2DNurbsGP(order, reinterpret_cast<const float*>(controlPoints), n, knots, m, first, last, weights, copy)
{}

bool QRT2DNurbsGP::IsDrawable() const
{
    // A curve needs count + order knots, so 6 control points of order 4 need 10. The sum has 64
    // bits because a count from a stream may be close to the largest int.
    return 0 < _order && _order <= MostOrder && _order <= _count && std::int64_t{_count} + _order <= _knotCount;
}

void QRT2DNurbsGP::SetBezierKnots(const float* points, int count)
{
    // Null points or a negative count leave the list empty. On drawing, only a QRTPrintRender is
    // given these points.
    _bezierKnots.assign(points, points + 2 * std::size_t(points ? std::max(count, 0) : 0));
}

void QRT2DNurbsGP::SetVisuPoints(const float* points, int count)
{
    _pageMark.NoteChange(this);
    _visuPoints.assign(points, points + 2 * std::size_t(points ? std::max(count, 0) : 0));
}

// Gives out the object's own arrays, not copies. The weights are there even if none were passed
// in.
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

void QRT2DNurbsGP::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*)
{
    if (!IsDrawable())
        return;
    // Comes first, so that printers get the curve itself even when SetVisuPoints has stored points
    // for the screen.
    if (render.IsAKindOf("QRTPrintRender")) {
        render.ImmediateDraw2DNurbsOrPolyBezier(_order, _controlPoints.Get(), _count, _knots.Get(), _knotCount, _first,
                                                _last, _weights.Get(), _bezierKnots.data(),
                                                static_cast<int>(_bezierKnots.size() / 2));
        return;
    }
    if (!_visuPoints.empty()) {
        render.ImmediateDraw2DPolyline(_visuPoints.data(), static_cast<int>(_visuPoints.size() / 2), QRTTessCurve);
        return;
    }
    if (!(_last > _first))
        return;
    Spline spline(_order, _count, _controlPoints.Get(), _knots.Get(), _weights.Get());
    const double length = double{_last} - _first;
    // A share of 0 is the start of the range and 1 its end: from 2 to 6, a share of 0.25 means
    // parameter 3. The function refers to `spline`, which therefore has to live until the points
    // are drawn.
    CurvePoints points(GetCurveAccuracy(render, _size), _size, [&](double share, QRTMathPoint2D& point) {
        return spline.GetPoint(_first + share * length, point);
    });
    points.Draw(render);
}

// | knots | control points | Bezier knots | points to show | order | first, last, size | arrays in this order, but the
// control points before the knots and the weights behind them |

void QRT2DNurbsGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (!WriteNewTag(streamer, withTag, QRTRecordTag::NurbsCurve2D))
        return;
    QRTGraphicPrimitive::Stream(streamer, 0);
    const int bezierCount = static_cast<int>(_bezierKnots.size() / 2),
              visuCount = static_cast<int>(_visuPoints.size() / 2);
    // All counts precede the arrays, so that UnStream can check the whole size before it makes
    // room.
    for (const int number : {_knotCount, _count, bezierCount, visuCount, _order})
        streamer.WriteInt(number);
    for (const float number : {_first, _last, _size})
        streamer.WriteFloat(number);
    // UnStream expects these arrays under the same condition; change both together.
    if (_knotCount && _count) {
        streamer.WriteFloat(_controlPoints.Get(), 2 * _count);
        streamer.WriteFloat(_knots.Get(), _knotCount);
        streamer.WriteFloat(_weights.Get(), _count);
    }
    streamer.WriteFloat(_bezierKnots.data(), 2 * bezierCount);
    streamer.WriteFloat(_visuPoints.data(), 2 * visuCount);
}

void QRT2DNurbsGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    int bezierCount = 0, visuCount = 0;
    for (int* number : {&_knotCount, &_count, &bezierCount, &visuCount, &_order})
        streamer.ReadInt(*number);
    for (float* number : {&_first, &_last, &_size})
        streamer.ReadFloat(*number);
    const auto read = [&](int count, float* values) { streamer.ReadFloat(values, count); };
    const bool hasCurve = _knotCount > 0 && _count > 0;
    // Each control point takes three numbers, x, y and weight. With 4 of them, 8 knots and 5
    // points to show that is 12 + 8 + 10 = 30 floats, or 120 bytes. In 64 bits, large counts can't
    // overflow the sum.
    const std::int64_t numbers =
        (hasCurve ? std::int64_t{3} * _count + _knotCount : 0) + 2 * (std::int64_t{bezierCount} + visuCount);
    // Checked before any room is made, so that a damaged count can't ask for huge arrays.
    if (std::min({_knotCount, _count, bezierCount, visuCount}) < 0 ||
        !streamer.HasBytes(numbers * static_cast<int>(sizeof(float)))) {
        streamer.SetCorrupted();
        // With counts of 0 the code below empties both lists and reads nothing, and IsDrawable
        // refuses the curve.
        _knotCount = _count = bezierCount = visuCount = 0;
    } else if (hasCurve) {
        read(2 * _count, _controlPoints.MakeRoom(2 * std::size_t(_count)));
        read(_knotCount, _knots.MakeRoom(_knotCount));
        read(_count, _weights.MakeRoom(_count));
    }
    _bezierKnots.resize(2 * std::size_t(bezierCount));
    read(2 * bezierCount, _bezierKnots.data());
    _visuPoints.resize(2 * std::size_t(visuCount));
    read(2 * visuCount, _visuPoints.data());
}
