#pragma once

#include "fonts/QRT2DGeomTextLists.h"

#include <cstdint>
#include <span>

namespace QRTInternal {

/// Fills a glyph's contours. Where they cross, the vertices get new points behind the given ones. False: there is no
/// tessellator, or it found nothing to fill.
bool FillGlyph(std::span<const QRTMathPoint2Df> points, std::span<const std::int32_t> contourSizes, int option,
               QRT2DGeomTextTriPrimitiveList& triangles);

/// Strokes that run back beside themselves, as those of a dot do, fill what lies between them: where they are drawn so large
/// that a thin pen leaves gaps, these triangles close them. They come with three vertices each.
void FillBetweenStrokes(const QRT2DGeomTextPolylineList& strokes, QRT2DGeomTextTriPrimitiveList& triangles);

enum GlyphFillOption { FillSfntGlyph = 1, FillPostScriptGlyph = 2 }; // of the tessellator

} // namespace QRTInternal
