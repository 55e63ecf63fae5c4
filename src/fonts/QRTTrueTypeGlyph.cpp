/*
 * Turns a character into polylines by way of its glyph number and its outline in the font file,
 * stopping at the first step that fails.
 */
#include "fonts/QRTTrueTypeGlyph.h"

#include "fonts/GlyfOutline.h"
#include "fonts/QRTTrueTypeFont.h"
#include "fonts/SfntFace.h"

#include <algorithm>

// The measures are copied now, but the font itself must outlive the glyph, since LoadOutline asks
// it for the face.
QRTTrueTypeGlyph::QRTTrueTypeGlyph(QRTTrueTypeFont* font, char16_t code)
    : SfntGlyph(code), _font(font), _fontMetrics{font->GetCellTop(), font->GetUnits(), font->GetCellBottom()}
{}

HRESULT QRTTrueTypeGlyph::GetMetrics(int first[3], int second[3]) const
{
    if (!first || !second)
        return E_FAIL;
    std::ranges::copy(_fontMetrics, first);
    std::fill_n(second, 3, 0);
    return S_OK;
}

HRESULT QRTTrueTypeGlyph::LoadOutline(SfntOutline& outline, QRTGlyphPolylineSet& polylines)
{
    const SfntFace& face = *_font->GetFace();
    // GetGlyphIndex can succeed without writing a number, and then glyph 0 is drawn.
    int glyph = 0;
    HRESULT result = face.GetGlyphIndex(GetCharacterCode(), glyph);
    if (SUCCEEDED(result))
        result = LoadGlyfOutline(face, glyph, ComponentOffset::Transformed, outline);
    return SUCCEEDED(result) ? FlattenGlyfOutline(outline, polylines) : result;
}
