#include "mathematics/QRTMathBox.h"

#include "mathematics/QRTMathPlane.h"

int QRTMathBox::Intersects(const QRTMathPlane& plane) const
{
    // The corners that lie farthest on either side of the plane.
    QRTMathPoint above = high, below = low;
    for (int i = 0; i < 3; ++i)
        if (plane.GetNormal()[i] < 0)
            std::swap(above[i], below[i]);
    return plane.SignedDistanceTo(below) <= 0 && plane.SignedDistanceTo(above) >= 0;
}
