#pragma once

#include "mathematics/QRTMathPoint.h"

#include <cstdint>
#include <vector>

// A text turned into geometry: what the glyphs of all fonts append to.

/// Polylines one after the other; an outline's contours are closed by repeating their first point.
struct QRT2DGeomTextPolylineList
{
    std::vector<std::uint32_t> ContourSizes; ///< points of each polyline
    std::vector<QRTMathPoint2Df> Points;

    int GetContourCount() const { return static_cast<int>(ContourSizes.size()); }
    int GetPointCount() const { return static_cast<int>(Points.size()); }
    void Clear() { *this = {}; }
};

/// Triangles, strips and fans over one array of vertices.
struct QRT2DGeomTextTriPrimitiveList
{
    std::vector<std::uint32_t> PrimitiveKinds; ///< 4 triangles, 5 strip, 6 fan
    std::vector<std::uint32_t> PrimitiveSizes; ///< indices of each
    std::vector<std::uint32_t> Indices;
    std::vector<QRTMathPoint2Df> Vertices;

    int GetPrimitiveCount() const { return static_cast<int>(PrimitiveKinds.size()); }
    void Clear() { *this = {}; }
};
