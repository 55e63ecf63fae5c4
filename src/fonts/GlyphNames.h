#pragma once

#include <string_view>

namespace QRTInternal {

/// The Unicode characters that a glyph of a PostScript font shows. A few names have two; 0 is none.
struct GlyphCharacters
{
    char16_t first = 0, second = 0;
};
GlyphCharacters FindGlyphCharacters(std::string_view glyphName);

/// The names of Adobe's StandardEncoding; empty for codes without a glyph.
std::string_view GetStandardGlyphName(int code);

extern const std::string_view GlyphNameList; ///< pairs of words: a name, then its code or both codes ("0394,2206")

} // namespace QRTInternal
