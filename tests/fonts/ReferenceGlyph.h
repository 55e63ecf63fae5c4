/*
 * Turns a glyph's outline into plain points in font units, as a reference to compare other
 * outlines with. The constructor lets FreeType walk the outline; the static callbacks get the
 * object back through `self` and append to `points`, replacing curves by short lines.
 */
#pragma once

#include "mathematics/QRTMathPoint.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <cstddef>
#include <vector>

/// A glyph as FreeType describes it, with ten steps for each curve.
class ReferenceGlyph
{
    using Point = QRTMathPoint2Df;

public:
    ReferenceGlyph(FT_Face face, int glyph)
    {
        // If the glyph cannot be loaded, `isLoaded` stays false and there are no points.
        if (FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING))
            return;
        const FT_Outline_Funcs functions{MoveTo, LineTo, ConicTo, CubicTo, 0, 0};
        isLoaded = FT_Outline_Decompose(&face->glyph->outline, &functions, this) == 0;
        advance = static_cast<int>(face->glyph->metrics.horiAdvance);
        // FreeType announces where a contour starts but not where it ends, so MoveTo closes the
        // previous one and this call the last.
        Close();
    }

    bool isLoaded = false;
    int advance = 0;
    std::vector<Point> points;       ///< each contour ends where it began
    std::vector<std::size_t> starts; ///< where contours begin

private:
    static Point ToPoint(const FT_Vector* v) { return {static_cast<float>(v->x), static_cast<float>(v->y)}; }
    void Close()
    {
        // Does nothing before the first contour. If the last step already reached the start, that
        // point is there twice.
        if (!points.empty())
            points.push_back(_start);
    }
    static int MoveTo(const FT_Vector* to, void* self)
    {
        auto& glyph = *static_cast<ReferenceGlyph*>(self);
        // Has to come first: it adds a point, and `starts` must hold the index after it.
        glyph.Close();
        glyph.starts.push_back(glyph.points.size());
        glyph.points.push_back(glyph._start = ToPoint(to));
        return 0;
    }
    static int LineTo(const FT_Vector* to, void* self)
    {
        static_cast<ReferenceGlyph*>(self)->points.push_back(ToPoint(to));
        return 0;
    }
    static int ConicTo(const FT_Vector* control, const FT_Vector* to, void* self)
    {
        auto& points = static_cast<ReferenceGlyph*>(self)->points;
        // These are copies because `points` may move its memory while it grows.
        const Point a = points.back(), b = ToPoint(control), c = ToPoint(to);
        // Step 0 is already the last point, and step 10 lands on `c`. From (0, 0) by way of (10,
        // 20) to (20, 0), step 5 gives (10, 10).
        for (int i = 1; i <= 10; ++i) {
            const float t = static_cast<float>(i) / 10, u = 1 - t;
            points.emplace_back(u * u * a.x + 2 * t * u * b.x + t * t * c.x,
                                u * u * a.y + 2 * t * u * b.y + t * t * c.y);
        }
        return 0;
    }
    static int CubicTo(const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* self)
    {
        auto& points = static_cast<ReferenceGlyph*>(self)->points;
        // The current point is the first of the curve's four, so a contour must have begun before.
        const Point a = points.back(), b = ToPoint(first), c = ToPoint(second), d = ToPoint(to);
        for (int i = 1; i <= 10; ++i) {
            const float t = static_cast<float>(i) / 10, u = 1 - t;
            points.emplace_back(u * u * u * a.x + 3 * t * u * u * b.x + 3 * t * t * u * c.x + t * t * t * d.x,
                                u * u * u * a.y + 3 * t * u * u * b.y + 3 * t * t * u * c.y + t * t * t * d.y);
        }
        return 0;
    }

    Point _start;
};
