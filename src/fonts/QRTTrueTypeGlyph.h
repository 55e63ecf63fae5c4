#pragma once

#include "fonts/SfntGlyph.h"

class QRTTrueTypeFont;

/// A character of a TrueType font.
class QRTTrueTypeGlyph : public SfntGlyph
{
public:
    QRTTrueTypeGlyph(QRTTrueTypeFont* font, char16_t code);

    /// Cell top, unit height and cell bottom of the font; the second group is always 0.
    HRESULT GetMetrics(int first[3], int second[3]) const;

private:
    HRESULT LoadOutline(SfntOutline& outline, QRTGlyphPolylineSet& polylines) override;

    QRTTrueTypeFont* _font;
    int _fontMetrics[3] = {};
};
