#include "fonts/sfnt/QRTSfntGlyph.h"

#include "fonts/GlyphFilling.h"
#include "fonts/QRTFont.h"

#include <algorithm>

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
    for (const std::uint32_t size : _polylines.ContourSizes) {
        points.insert(points.end(), next, next + size - 1);
        sizes.push_back(static_cast<std::int32_t>(size) - 1);
        next += size;
    }
    _isTriangulated = points.empty() || FillGlyph(points, sizes, FillSfntGlyph, _triangles);
    return _isTriangulated ? S_OK : E_FAIL;
}
