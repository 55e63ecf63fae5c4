/*
 * Keeps the rectangle that a 2D view shows, as sorted limits in x and y. Culling asks it whether a
 * bounding box lies wholly inside or wholly outside, and clipping asks for the outcode of a point.
 * The constructor and the product with a matrix both store the lower limit first, and the
 * comparisons rely on that order.
 */
#include "viewpoints/QRT2DViewport.h"

#include "geometry/BoxRound.h"
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT3x3Matrix.h"

#include <algorithm>

QRT2DViewport::QRT2DViewport(float x1, float x2, float y1, float y2)
    : _xMin(std::min(x1, x2)), _xMax(std::max(x1, x2)), _yMin(std::min(y1, y2)), _yMax(std::max(y1, y2))
{}

QRTViewport* QRT2DViewport::Clone(QRTViewport** storage) const
{
    if (!*storage) {
        *storage = new QRT2DViewport;
        (*storage)->IsMalloced(0);
    }
    // Read before the assignment and written back after it: whether this storage was allocated is
    // its own matter, not that of the source.
    const int ownsItself = (*storage)->IsMalloced();
    static_cast<QRT2DViewport&>(**storage) = *this;
    (*storage)->IsMalloced(ownsItself);
    return *storage;
}

QRTViewport* QRT2DViewport::Clone() const
{
    auto* const clone = new QRT2DViewport(*this);
    clone->IsMalloced(1);
    return clone;
}

int QRT2DViewport::SizeOf() const
{
    return sizeof(QRT2DViewport);
}

void QRT2DViewport::GetParameter(float* xMin, float* xMax, float* yMin, float* yMax) const
{
    *xMin = _xMin;
    *xMax = _xMax;
    *yMin = _yMin;
    *yMax = _yMax;
}

void QRT2DViewport::operator*=(const QRT3x3Matrix& matrix)
{
    // All four corners are needed, since a turn can make any of them the outermost. The square
    // from -1 to 1 turned by 45 degrees becomes -1.41 to 1.41, and turning it back gives -2 to 2,
    // not the former square.
    const QRTMathPoint2Df corners[] = {matrix * QRTMathPoint2Df(_xMin, _yMin), matrix * QRTMathPoint2Df(_xMax, _yMin),
                                       matrix * QRTMathPoint2Df(_xMin, _yMax), matrix * QRTMathPoint2Df(_xMax, _yMax)};
    QRTInternal::BoxRound<QRTMathPoint2Df> box;
    for (const QRTMathPoint2Df& corner : corners)
        box.Add(corner);
    _xMin = box.low.x;
    _xMax = box.high.x;
    _yMin = box.low.y;
    _yMax = box.high.y;
}

int QRT2DViewport::IsInside(const QRT2DBoundingBox& box, float millimetre) const
{
    // Such a box is neither inside nor outside: IsOutside answers 0 for it as well.
    if (!box.HasFinitePart() || box.HasInfinitePart())
        return 0;
    float xMin, xMax, yMin, yMax;
    box.GetParameter(&xMin, &xMax, &yMin, &yMax);
    // A size in millimetres keeps its length on the screen, so it widens the box by more model
    // units the farther one zooms out. 5 mm at 0.5 units each add 2.5 on every side.
    const float margin = box.GetSizeMM() * millimetre;
    return xMax + margin <= _xMax && xMin - margin >= _xMin && yMax + margin <= _yMax && yMin - margin >= _yMin;
}

int QRT2DViewport::IsOutside(const QRT2DBoundingBox& box, float millimetre) const
{
    if (!box.HasFinitePart() || box.HasInfinitePart())
        return 0;
    float xMin, xMax, yMin, yMax;
    box.GetParameter(&xMin, &xMax, &yMin, &yMax);
    const float margin = box.GetSizeMM() * millimetre;
    // Strict comparisons: a box that just touches the border still counts as visible.
    return _xMin > xMax + margin || xMin - margin > _xMax || _yMin > yMax + margin || yMin - margin > _yMax;
}

int QRT2DViewport::CSoutcode(const QRTMathPoint2Df& point) const
{
    return CSoutcode(point.x, point.y);
}

int QRT2DViewport::CSoutcode(float x, float y) const
{
    // With limits 0 to 10 both ways, the point (-1, 12) gives 8 + 1 = 9. A point on the border
    // gives 0, as one inside does.
    return (x < _xMin) << 3 | (x > _xMax) << 2 | (y < _yMin) << 1 | (y > _yMax);
}
