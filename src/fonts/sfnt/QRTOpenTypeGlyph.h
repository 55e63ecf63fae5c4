#pragma once

#include "fonts/sfnt/QRTSfntGlyph.h"

class QRTOpenTypeFont;

/// A character of an OpenType font. When the font lacks it, a linked font may supply it; the glyph then belongs to that
/// font. A character that nobody has looks like the font's missing one.
class QRTOpenTypeGlyph : public QRTSfntGlyph
{
public:
    QRTOpenTypeGlyph(QRTOpenTypeFont* font, char16_t code);

    QRTOpenTypeFont* GetFont() const { return _font; }
    bool IsFromLinkedFont() const { return _isFromLinkedFont; }
    int GetGlyphIndex() const { return _glyphIndex; } ///< -1: nobody has the character

    /// Highest and lowest point and the advance width, without loading a TrueType outline. All 0 on failure.
    HRESULT GetVerticalExtent(int& top, int& bottom, int& advance, int& reserved);

    /// The number of components, and the contours of each (of the first 50). A simple glyph is its only component.
    HRESULT GetCompositeInfo(int& isComposite, int& count, QRTRawCollint& contourCounts);

private:
    HRESULT LoadOutline(SfntOutline& outline, QRTGlyphPolylineSet& polylines) override;

    QRTOpenTypeFont* _font;
    int _glyphIndex = -1;
    bool _isFromLinkedFont = false;
};
