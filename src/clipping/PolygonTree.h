#pragma once

#include "clipping/PolygonCuts.h"
#include "clipping/QRTSectionTree.h"

namespace QRTInternal {

/// Keeps the space over a polygon in the plane z = 0. It may cross itself: a way out of it leaves it at every second side.
QRTSectionTree MakePolygonTree(const Polygon& polygon);

} // namespace QRTInternal
