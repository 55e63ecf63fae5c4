// Stands in until the class is there; then the build leaves this file out.
#include "fonts/QRTOpenTypeGlyph.h"

#include "fonts/QRTOpenTypeFont.h"
#include "fonts/SfntFace.h"

// If the font has no glyph for a code other than 0, a linked font is asked and, when found,
// replaces _font along with the index. Both must change together, since the index counts within
// that font alone.
QRTOpenTypeGlyph::QRTOpenTypeGlyph(QRTOpenTypeFont* font, char16_t code) : SfntGlyph(code), _font(font)
{
    font->GetFace()->GetGlyphIndex(code, _glyphIndex);
    if (_glyphIndex < 1 && code)
        if (QRTOpenTypeFont* linked = font->GetAssociatedFontForCodeChar(code, _glyphIndex))
            _font = linked;
}
HRESULT QRTOpenTypeGlyph::GetMetrics(int[3], int[3]) const
{
    return S_OK;
}
HRESULT QRTOpenTypeGlyph::GetVerticalExtent(int& top, int& bottom, int&, int&)
{
    FontBytes record;
    const HRESULT result = _font->GetFace()->GetGlyphRecord(_glyphIndex, record);
    // Offsets 8 and 4 hold the glyph's highest and lowest y in font units.
    top = record.S16(8);
    bottom = record.S16(4);
    return result;
}
HRESULT QRTOpenTypeGlyph::GetCompositeInfo(int&, int&, QRTRawCollint&)
{
    return E_FAIL;
}
HRESULT QRTOpenTypeGlyph::LoadOutline(SfntOutline&, QRTGlyphPolylineSet&)
{
    return E_FAIL;
}
