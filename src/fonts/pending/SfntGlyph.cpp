// Stands in until the class is there; then the build leaves this file out.
#include "fonts/SfntGlyph.h"

int SfntGlyph::GetAdvanceWidth()
{
    return 0;
}
QRTRawCollPV SfntGlyph::GetOutline()
{
    return {};
}
HRESULT SfntGlyph::GetPolylines(const QRTGlyphPolylineSet*&)
{
    return E_FAIL;
}
HRESULT SfntGlyph::GetTriangles(const QRTGlyphTriangleSet*&)
{
    return E_FAIL;
}
