#pragma once

#include "mathematics/QRTMathPoint.h"

/// A box along the axes, given by the corners with the smallest and the largest coordinates.
struct QRTMathBox
{
    QRTMathPoint low, high;

    int Intersects(const QRTMathPlane& plane) const; ///< 1 also when it only touches
};
