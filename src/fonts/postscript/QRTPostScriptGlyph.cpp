/*
 * Runs a glyph's charstring, flattens the path to an outline and keeps it for the asked quality. A
 * pass in default quality also sets the box, copies it to the character's entry and can widen the
 * font's extents.
 */
#include "fonts/postscript/QRTPostScriptGlyph.h"

#include "fonts/QRTFontResourceError.h"
#include "fonts/QRTGlyphPathAccumulator.h"
#include "fonts/postscript/QRTPostScriptFont.h"

#include <algorithm>

void QRTPostScriptGlyph::Tessellate(QRTOutlineFont* font, Quality quality, bool growsFont)
{
    if (!font)
        return;
    QRTGlyphPathAccumulator path;
    int advance = 0;
    try {
        InterpretType1CharString(*this, path, advance);
    } catch (const QRTFontResourceError& error) {
        QRTFont::sReportDamage(_font->GetIndex(), error);
    }
    // The quality is a share of the font's units: with 700 of them, 0.01 gives a tolerance of 7.
    const double tolerance = quality == DefaultQuality ? QRTFont::sTextQual : font->GetQuality();
    std::unique_ptr<QRTGlyphOutline> outline = path.Flatten(tolerance * _font->GetUnits());

    if (quality == DefaultQuality) {
        int box[4];
        outline->ComputeBoundingBox(box);
        Box = {box[0] ? box[0] : advance, box[1], advance, 0};
        if (QRTGlyphEntry* entry = _font->GetGlyphEntry(_code)) {
            entry->Top = static_cast<std::int16_t>(Box.Top);
            entry->Bottom = static_cast<std::int16_t>(Box.Bottom);
            entry->Right = static_cast<std::int16_t>(Box.Right);
            entry->Left = 0;
        }
        if (growsFont)
            _font->Grow(Box);
    }
    KeepOutline(quality, std::move(outline));
}
