#pragma once

#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/QRTGlyph.h"

#include <cstdint>
#include <vector>

/// A glyph of a stroke font: open polylines on a small grid.
class QRTStrokeGlyph : public QRTGlyph
{
public:
    struct Point
    {
        std::int16_t x, y;
        bool operator==(const Point&) const = default;
    };

    /// Adds the placed strokes.
    void AppendPolylines(const float offset[2], const float matrix[4], QRT2DGeomTextPolylineList& list) const;

    std::vector<std::int16_t> StrokeSizes; ///< points of each stroke
    std::vector<Point> Points;             ///< stroke after stroke
};
