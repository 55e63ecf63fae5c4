#pragma once

#include <cstdint>

class QRTFont;

namespace QRTInternal {

/// A character's room in a text, in the units of its font.
struct LetterCell
{
    QRTFont* font = nullptr; ///< whose glyph stands in it
    char16_t code = 0;       ///< of that glyph
    int top = 0, bottom = 0, right = 0, left = 0;
    int rise = 0;           ///< of this letter and all that follow, until a font says otherwise
    float spacingRatio = 1; ///< the widths that the font's spacing takes part in
};

} // namespace QRTInternal
