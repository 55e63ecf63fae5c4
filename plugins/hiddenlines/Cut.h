#pragma once

#include "Shape.h"

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathPlane.h"

namespace HiddenLines {

/// What of a shape lies in front of all planes, which stand in the scene. Closed bodies stay closed: they get a face where
/// they are cut, and lines round it.
Shape Cut(const Shape& shape, const QRT4x4Matrix& position, std::span<const QRTMathPlane> planes);

} // namespace HiddenLines
