/*
 * Keeps the bounds of a 2D rep while boxes are merged, moved by matrices and streamed. The base
 * class knows whether there is a finite part at all, and the four bounds count only if there is.
 * The size in millimetres goes its own way: merging takes the larger one, and a matrix changes it
 * only as far as it distorts shapes.
 */
#include "geometry/QRT2DBoundingBox.h"

#include "geometry/BoxRound.h"
#include "geometry/QRT2DBoundingSphere.h"
#include "geometry/QRT3x3Matrix.h"
#include "streams/QRTStreamer.h"

#include <cmath>

namespace {

/// Of what lies in a group: the most in any direction, against the same area. 1: alike in all of them.
float GetStretch(const QRT3x3Matrix& matrix)
{
    constexpr float Alike = 2.0001f;
    QRTMathVector2Df x, y;
    QRTMathPoint2Df unused;
    matrix.GetComponents(x, y, unused);
    const float squares = x * x + y * y, area = std::abs(matrix.GetDeterminant());
    // The squares are the sum, and the area the product, of the largest and smallest stretch,
    // which gives a quadratic equation for the largest. Scaling x by 4 and y by 1 gives squares 17
    // and area 4, so the root is 15 and the result sqrt(32 / 8) = 2, which is 4 against the mean
    // scaling 2. The test before it also keeps rounding from making the inner root negative.
    return area == 0 || squares <= Alike * area
               ? 1
               : std::sqrt((squares + std::sqrt(squares * squares - 4 * area * area)) / (2 * area));
}

} // namespace

QRT2DBoundingBox::QRT2DBoundingBox(const QRT2DBoundingSphere& circle)
    : QRTBoundingElement(circle),
      _xmin(circle.GetCenter().x - circle.GetRadius()),
      _xmax(circle.GetCenter().x + circle.GetRadius()),
      _ymin(circle.GetCenter().y - circle.GetRadius()),
      _ymax(circle.GetCenter().y + circle.GetRadius()),
      _sizeMM(circle.GetRadiusMM())
{}

QRT2DBoundingBox& QRT2DBoundingBox::operator+=(const QRT2DBoundingBox& other)
{
    if (!HasFinitePart()) { // what it holds from before means nothing
        _xmin = other._xmin;
        _xmax = other._xmax;
        _ymin = other._ymin;
        _ymax = other._ymax;
        _sizeMM = other._sizeMM;
    } else if (other.HasFinitePart()) {
        _xmin = std::min(_xmin, other._xmin);
        _xmax = std::max(_xmax, other._xmax);
        _ymin = std::min(_ymin, other._ymin);
        _ymax = std::max(_ymax, other._ymax);
        _sizeMM = std::max(_sizeMM, other._sizeMM);
    }
    // Comes last, since the tests above need the state from before the merge.
    QRTBoundingElement::operator+=(other);
    return *this;
}

QRT2DBoundingBox& QRT2DBoundingBox::operator*=(const QRT3x3Matrix& matrix)
{
    if (!HasFinitePart())
        return *this;
    QRTInternal::BoxRound<QRTMathPoint2Df> box;
    // A turn can make any corner the outermost one, so all four are transformed. The new box is
    // round the turned box, not its contents: a unit square turned by 45 degrees becomes 1.41
    // wide, and turning it back doesn't make it smaller.
    for (const QRTMathPoint2Df& corner :
         {QRTMathPoint2Df(_xmin, _ymin), {_xmax, _ymin}, {_xmin, _ymax}, {_xmax, _ymax}})
        box.Add(matrix * corner);
    _xmin = box.low.x;
    _xmax = box.high.x;
    _ymin = box.low.y;
    _ymax = box.high.y;
    // Uniform scaling leaves the size on the screen alone, as the stretch is 1 then.
    if (_sizeMM != 0)
        _sizeMM *= GetStretch(matrix);
    return *this;
}

void QRT2DBoundingBox::Stream(QRTStreamer& stream, int) const
{
    QRTBoundingElement::Stream(stream);
    for (const float value : {_xmin, _xmax, _ymin, _ymax})
        stream.WriteFloat(value);
    if (stream.GetCurrentVersion() >= QRTStreamVersion::ScreenSizes)
        stream.WriteFloat(_sizeMM);
}

void QRT2DBoundingBox::UnStream(QRTStreamer& stream)
{
    QRTBoundingElement::UnStream(stream);
    for (float* const value : {&_xmin, &_xmax, &_ymin, &_ymax})
        stream.ReadFloat(*value);
    // Streams from before this version don't have the value, and the member keeps what it held.
    if (stream.GetCurrentVersion() >= QRTStreamVersion::ScreenSizes)
        stream.ReadFloat(_sizeMM);
}
