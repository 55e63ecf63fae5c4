#pragma once

#include "mathematics/QRTMathPoint.h"

#include <cstdint>
#include <string_view>
#include <vector>

class QRTFont;
struct QRT2DGeomTextAttributeSet;
struct QRT2DGeomTextBoundingBox;

namespace QRTInternal {

/// A point (x, y) of the letter's glyph lands at origin + matrix · (x, y).
struct PlacedLetter
{
    QRTFont* font; ///< a linked one where the text's own lacks the character
    char16_t code;
    std::uint32_t place; ///< in the text as it was given
    QRTMathPoint2Df origin;
    float matrix[4];
    float begin, end; ///< of its cell along the path
};

/// The one walk over a text: everything that measures or draws it starts here.
void LayOutText(QRTFont& font, std::u16string_view text, const QRT2DGeomTextAttributeSet& attributes,
                std::vector<PlacedLetter>& letters, QRT2DGeomTextBoundingBox& frame);

} // namespace QRTInternal
