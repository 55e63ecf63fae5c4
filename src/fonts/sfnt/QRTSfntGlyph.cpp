/*
 * Keeps one glyph's outline, polylines and triangles, each made when first asked for. Everything
 * passes through Load, which lets the derived class read and flatten the outline; triangles are
 * then built from the polylines. The AppendTo methods copy the result to a text's list and move
 * only the points they added.
 */
#include "fonts/sfnt/QRTSfntGlyph.h"

#include "fonts/GlyphFilling.h"
#include "fonts/QRTFont.h"

#include <algorithm>
#include <span>

using namespace QRTInternal;

void QRTSfntGlyph::CopyMetrics(const QRTFont& font)
{
    _fontMetrics[0] = font.GetCellTop();
    _fontMetrics[1] = font.GetUnits();
    _fontMetrics[2] = font.GetCellBottom();
}

HRESULT QRTSfntGlyph::GetMetrics(int first[3], int second[3]) const
{
    if (!first || !second)
        return E_FAIL;
    std::ranges::copy(_fontMetrics, first);
    std::fill_n(second, 3, 0);
    return S_OK;
}

// Success is remembered, failure is not: the next call tries again. After a failure the half-read
// outline and polylines are dropped, so that callers who ignore the result see an empty glyph with
// its advance.
HRESULT QRTSfntGlyph::Load()
{
    if (_isLoaded)
        return S_OK;
    const HRESULT result = LoadOutline(_outline, _polylines);
    _isLoaded = SUCCEEDED(result);
    if (!_isLoaded) {
        const int advanceWidth = _outline.advanceWidth;
        _outline = {};
        _outline.advanceWidth = advanceWidth;
        _polylines.Clear();
    }
    return result;
}

int QRTSfntGlyph::GetAdvanceWidth()
{
    Load();
    return _outline.advanceWidth;
}

int QRTSfntGlyph::GetContourCount()
{
    Load();
    return static_cast<int>(_outline.contourSizes.size());
}

QRTRawCollPV QRTSfntGlyph::GetOutline()
{
    Load();
    QRTRawCollPV points;
    for (QRTGlyphPoint& point : _outline.points)
        points.Append(&point);
    return points;
}

HRESULT QRTSfntGlyph::GetPolylines(const QRTGlyphPolylineSet*& polylines)
{
    polylines = &_polylines;
    return Load();
}

HRESULT QRTSfntGlyph::GetTriangles(const QRTGlyphTriangleSet*& triangles)
{
    triangles = &_triangles;
    if (_isTriangulated)
        return S_OK;
    if (const HRESULT result = Load(); FAILED(result))
        return result;

    std::vector<QRTMathPoint2Df> points; // without those that close the polylines
    std::vector<std::int32_t> sizes;
    points.reserve(_polylines.Points.size());
    auto next = _polylines.Points.begin();
    // Each polyline repeats its first point at the end, which the filling does not take: a square
    // stored as 5 points is passed on as 4. Every size must therefore be at least 1.
    for (const std::uint32_t size : _polylines.ContourSizes) {
        points.insert(points.end(), next, next + size - 1);
        sizes.push_back(static_cast<std::int32_t>(size) - 1);
        next += size;
    }
    // A blank glyph has nothing to fill and counts as done.
    _isTriangulated = points.empty() || FillGlyph(points, sizes, FillSfntGlyph, _triangles);
    return _isTriangulated ? S_OK : E_FAIL;
}

// Points before `first` belong to earlier letters and stay put. Both coordinates are computed from
// the old point before it is overwritten.
static void Place(std::vector<QRTMathPoint2Df>& points, std::size_t first, const float origin[2], const float matrix[4])
{
    for (QRTMathPoint2Df& p : std::span(points).subspan(first))
        p = {matrix[0] * p.x + matrix[1] * p.y + origin[0], matrix[2] * p.x + matrix[3] * p.y + origin[1]};
}

void QRTSfntGlyph::AppendTo(const float origin[2], const float matrix[4], QRT2DGeomTextPolylineList& list)
{
    // Taken before appending, since it marks where this glyph's points start. If the glyph fails,
    // nothing is added and Place has nothing to move.
    const std::size_t first = list.Points.size();
    const QRTGlyphPolylineSet* polylines = nullptr;
    if (SUCCEEDED(GetPolylines(polylines)))
        list.Append(*polylines, {});
    Place(list.Points, first, origin, matrix);
}

void QRTSfntGlyph::AppendTo(const float origin[2], const float matrix[4], QRT2DGeomTextTriPrimitiveList& list)
{
    const std::size_t first = list.Vertices.size();
    const QRTGlyphTriangleSet* triangles = nullptr;
    if (SUCCEEDED(GetTriangles(triangles)))
        list.Append(*triangles, {});
    Place(list.Vertices, first, origin, matrix);
}
