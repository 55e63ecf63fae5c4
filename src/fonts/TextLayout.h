#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

#include <cstdint>
#include <string_view>
#include <utility>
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

enum TextPath { ToTheRight, Down, ToTheLeft, Up };
inline bool IsColumn(int path)
{
    return path == Down || path == Up;
}

/// Along the baseline, along the upright strokes, and from letter to letter.
struct TextDirections
{
    QRTMathVector2Df base, axis, path;
};
TextDirections GetTextDirections(const QRT2DGeomTextAttributeSet& attributes);

/// Where the lowest and the highest line along a text begin.
std::pair<QRTMathPoint2Df, QRTMathPoint2Df> GetTextSides(const QRT2DGeomTextAttributeSet& attributes,
                                                         const QRT2DGeomTextBoundingBox& frame);

} // namespace QRTInternal
