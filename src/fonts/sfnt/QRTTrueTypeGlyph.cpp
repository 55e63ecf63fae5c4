/*
 * Gets a character's polylines in three steps, each run only if the one before succeeded:
 * character to glyph index, index to "glyf" outline, outline to polylines.
 */
#include "fonts/sfnt/QRTTrueTypeGlyph.h"

#include "fonts/sfnt/GlyfOutline.h"
#include "fonts/sfnt/QRTTrueTypeFont.h"
#include "fonts/sfnt/SfntFace.h"

using namespace QRTInternal;

QRTTrueTypeGlyph::QRTTrueTypeGlyph(QRTTrueTypeFont* font, char16_t code) : QRTSfntGlyph(code), _font(font)
{
    CopyMetrics(*font);
}

HRESULT QRTTrueTypeGlyph::LoadOutline(SfntOutline& outline, QRTGlyphPolylineSet& polylines)
{
    const SfntFace& face = *_font->GetFace();
    // GetGlyphIndex can succeed without writing here, and glyph 0 is then loaded.
    int glyph = 0;
    HRESULT result = face.GetGlyphIndex(GetCharacterCode(), glyph);
    if (SUCCEEDED(result))
        result = LoadGlyfOutline(face, glyph, outline);
    if (SUCCEEDED(result))
        FlattenGlyfOutline(outline, polylines);
    return result;
}
