#pragma once

#include "mathematics/QRTMathPoint.h"

#include <cstdint>
#include <vector>

class QRT2DGeometricTextGP;

namespace QRTInternal {

/// How letters stand in their plane: what their font's units become, and when they are drawn at all.
struct LetterStyle
{
    enum When : std::int32_t { AtEverySize, WhenLarge, WhenSmall }; ///< strokes stand in for texts too small to read

    float matrix[4];
    float height; ///< of the text
    std::int32_t when;

    bool operator==(const LetterStyle&) const = default;
};

/// The letters of a text as a sheet draws them.
struct SheetLetters
{
    struct Letter
    {
        QRTMathPoint2Df origin;
        std::uint32_t number; ///< in the table of letters
        std::uint32_t style;
        bool isStrokes;
    };

    void Add(const QRT2DGeometricTextGP& text); ///< which has plain letters
    void Clear()
    {
        letters.clear();
        styles.clear();
    }

    std::vector<Letter> letters;
    std::vector<LetterStyle> styles;
};

} // namespace QRTInternal
