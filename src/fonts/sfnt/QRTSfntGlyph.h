#pragma once

#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/QRTGlyph.h"
#include "fonts/QRTGlyphPoint.h"
#include "system/QRTCollection.h"
#include "system/QRTResult.h"

#include <vector>

class QRTFont;

/// Closed polylines of one glyph: each repeats its first point at its end.
using QRTGlyphPolylineSet = QRT2DGeomTextPolylineList;
/// One glyph as triangles. Indices count from 1.
using QRTGlyphTriangleSet = QRT2DGeomTextTriPrimitiveList;

/// The outline of a glyph as its font describes it.
struct SfntOutline
{
    std::vector<QRTGlyphPoint> points;        ///< contour after contour
    std::vector<std::uint16_t> contourSizes;  ///< points of each contour
    std::vector<std::uint32_t> originPoints;  ///< TrueType: the points that count from the origin, ascending
    std::vector<std::int32_t> componentSizes; ///< contours of each component; empty: the glyph is not composite
    int advanceWidth = 0;
    int top = 0, bottom = 0; ///< of all points, the baseline and a CFF outline's control points
};

/// A glyph of a TrueType or OpenType font, in font units. What somebody asks for is made once and kept.
class QRTSfntGlyph : public QRTGlyph
{
public:
    char16_t GetCharacterCode() const { return _code; }
    int GetAdvanceWidth();
    int GetContourCount();

    /// Cell top, unit height and cell bottom of the font that the glyph is from; the second group is always 0.
    HRESULT GetMetrics(int first[3], int second[3]) const;

    QRTRawCollPV GetOutline(); ///< of QRTGlyphPoint, which stay the glyph's; empty when it cannot be loaded

    /// A blank glyph has none and succeeds. What comes back stays the glyph's.
    HRESULT GetPolylines(const QRTGlyphPolylineSet*& polylines);
    HRESULT GetTriangles(const QRTGlyphTriangleSet*& triangles);

    /// Adds what the glyph draws, each point at origin + matrix · (x, y).
    void AppendTo(const float origin[2], const float matrix[4], QRT2DGeomTextPolylineList& list);
    void AppendTo(const float origin[2], const float matrix[4], QRT2DGeomTextTriPrimitiveList& list);

protected:
    explicit QRTSfntGlyph(char16_t code) : _code(code) {}
    void CopyMetrics(const QRTFont& font);

    /// Reads the outline and flattens it to closed polylines. Of what a failure leaves only the advance is kept.
    virtual HRESULT LoadOutline(SfntOutline& outline, QRTGlyphPolylineSet& polylines) = 0;
    HRESULT Load();
    const SfntOutline& GetLoadedOutline() const { return _outline; }

private:
    char16_t _code;
    int _fontMetrics[3] = {};
    bool _isLoaded = false, _isTriangulated = false;
    SfntOutline _outline;
    QRTGlyphPolylineSet _polylines;
    QRTGlyphTriangleSet _triangles;
};
