#pragma once

#include "geometry/TurnNormal.h"
#include "viewpoints/QRT3DViewpoint.h"

namespace QRTInternal {

/// The way in which depth grows, as long as it does so in the scene. Below groups that scale unevenly that isn't the way of the sight.
inline QRTMathVectorf GetWayOfDepth(const QRT3DViewpoint& view)
{
    return TurnBack({0, 0, -1}, view.GetInverseMatrix());
}

/// The same for who compares depths with sizes, which may lie in the direction that grows most.
inline QRTMathVectorf GetWayOfLeastDepth(const QRT3DViewpoint& view)
{
    return GetWayOfDepth(view) / view.GetInverseMatrix().GetLargestScaling();
}

} // namespace QRTInternal
