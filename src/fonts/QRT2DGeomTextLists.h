#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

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

    /// Adds another list, moved by the offset.
    void Append(const QRT2DGeomTextPolylineList& other, QRTMathVector2Df offset)
    {
        ContourSizes.insert(ContourSizes.end(), other.ContourSizes.begin(), other.ContourSizes.end());
        AppendMoved(other.Points, offset, Points);
    }

    static void AppendMoved(const std::vector<QRTMathPoint2Df>& points, QRTMathVector2Df offset,
                            std::vector<QRTMathPoint2Df>& list)
    {
        const std::size_t first = list.size();
        list.insert(list.end(), points.begin(), points.end());
        for (std::size_t i = first; i < list.size(); ++i)
            list[i] += offset;
    }
};

/// Triangles, strips and fans over one array of vertices.
struct QRT2DGeomTextTriPrimitiveList
{
    std::vector<std::uint32_t> PrimitiveKinds; ///< 4 triangles, 5 strip, 6 fan
    std::vector<std::uint32_t> PrimitiveSizes; ///< indices of each
    std::vector<std::uint32_t> Indices;        ///< counted from 1
    std::vector<QRTMathPoint2Df> Vertices;

    int GetPrimitiveCount() const { return static_cast<int>(PrimitiveKinds.size()); }
    void Clear() { *this = {}; }

    /// Adds another list, moved by the offset.
    void Append(const QRT2DGeomTextTriPrimitiveList& other, QRTMathVector2Df offset)
    {
        const auto first = static_cast<std::uint32_t>(Vertices.size());
        PrimitiveKinds.insert(PrimitiveKinds.end(), other.PrimitiveKinds.begin(), other.PrimitiveKinds.end());
        PrimitiveSizes.insert(PrimitiveSizes.end(), other.PrimitiveSizes.begin(), other.PrimitiveSizes.end());
        for (const std::uint32_t index : other.Indices)
            Indices.push_back(first + index);
        QRT2DGeomTextPolylineList::AppendMoved(other.Vertices, offset, Vertices);
    }
};
