/*
 * Joins points from a flat array into one box; `count` is in points, so 3 points take 6 floats.
 */
#pragma once

#include "geometry/QRT2DBoundingBox.h"

namespace QRTInternal {

inline QRT2DBoundingBox GetPointBox(const float* points, int count) ///< empty without points
{
    QRT2DBoundingBox box;
    for (int i = 0; points && i < count; ++i)
        box += QRT2DBoundingBox(points[2 * i], points[2 * i + 1], 0);
    return box;
}

} // namespace QRTInternal
