#pragma once

#include <cstdint>
#include <vector>

namespace QRTInternal {

enum class FillRule {
    Odd,     ///< inside is what an odd number of contours surrounds
    NonZero, ///< inside is what contours surround more often in one direction than in the other
};

struct TriangulatedContours
{
    std::vector<float> newPoints;       ///< x, y pairs where contours cross, which follow the given ones
    std::vector<std::int32_t> vertices; ///< three for each triangle, counted from 1
};

/// Fills contours in the plane: x, y pairs, contour after contour. Data without an area, or with numbers that are not
/// finite, gives nothing.
TriangulatedContours FillContours(const float* points, int contours, const std::int32_t* sizes, FillRule rule);

} // namespace QRTInternal
