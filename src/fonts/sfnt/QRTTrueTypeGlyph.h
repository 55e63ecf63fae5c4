/*
 * Ties a character to its TrueType font through a plain pointer, so the font has to outlive the
 * glyph.
 */
#pragma once

#include "fonts/sfnt/QRTSfntGlyph.h"

class QRTTrueTypeFont;

/// A character of a TrueType font.
class QRTTrueTypeGlyph : public QRTSfntGlyph
{
public:
    QRTTrueTypeGlyph(QRTTrueTypeFont* font, char16_t code);

private:
    HRESULT LoadOutline(SfntOutline& outline, QRTGlyphPolylineSet& polylines) override;

    QRTTrueTypeFont* _font;
};
