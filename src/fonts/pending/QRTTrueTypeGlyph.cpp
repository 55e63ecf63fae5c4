// Stands in until the class is there; then the build leaves this file out.
#include "fonts/QRTTrueTypeGlyph.h"

QRTTrueTypeGlyph::QRTTrueTypeGlyph(QRTTrueTypeFont* font, char16_t code) : SfntGlyph(code), _font(font) {}
HRESULT QRTTrueTypeGlyph::GetMetrics(int[3], int[3]) const
{
    return _font ? S_OK : E_FAIL;
}
HRESULT QRTTrueTypeGlyph::LoadOutline(SfntOutline&, QRTGlyphPolylineSet&)
{
    return E_FAIL;
}
