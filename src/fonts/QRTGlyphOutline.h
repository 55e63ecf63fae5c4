#pragma once

#include "fonts/QRT2DGeomTextLists.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

class QRTGlyphTriangles;

/// The flattened outline of a PostScript glyph: closed contours of whole font units, none of which repeats its first
/// point.
class QRTGlyphOutline
{
public:
    struct Point
    {
        std::int16_t x, y;
        bool operator==(const Point&) const = default;
    };

    int GetContourCount() const { return static_cast<int>(ContourSizes.size()); }

    /// Highest y, lowest y, highest x, lowest x; all 0 without points.
    void ComputeBoundingBox(int box[4]) const;

    /// Before triangles are made: which contours are outer ones, and each followed by its holes.
    void ComputeOrientations();
    void GroupHolesWithOuters();

    /// Where contours cross, the outline gets points that belong to no contour; they stand behind all others. Null: there
    /// is no tessellator. The triangles refer to this outline, which must outlive them.
    std::unique_ptr<QRTGlyphTriangles> Triangulate();

    bool IsPointInsideContour(Point point, int contour) const;

    /// Adds the placed contours, each closed by its first point.
    void AppendPolylines(const float offset[2], const float matrix[4], QRT2DGeomTextPolylineList& list) const;

    std::vector<std::int32_t> ContourSizes;
    std::vector<bool> IsOuter; ///< counter-clockwise; empty until ComputeOrientations
    std::vector<Point> Points; ///< contour after contour

private:
    int GetFirstPoint(int contour) const;
};
using QRTGlyphPolygon = QRTGlyphOutline;

/// The triangles of an outline.
class QRTGlyphTriangles
{
public:
    explicit QRTGlyphTriangles(const QRTGlyphOutline& outline) : _outline(&outline) {}

    /// Adds the outline's placed points as vertices, and the groups over them.
    void AppendTriangles(const float offset[2], const float matrix[4], QRT2DGeomTextTriPrimitiveList& list) const;

    std::vector<std::uint32_t> GroupKinds; ///< 4 triangles, 5 strip, 6 fan
    std::vector<std::uint32_t> GroupSizes; ///< indices of each
    std::vector<std::uint32_t> Indices;    ///< points of the outline, counted from 1

private:
    const QRTGlyphOutline* _outline;
};
using QRTGlyphTessellation = QRTGlyphTriangles;
