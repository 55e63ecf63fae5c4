#pragma once

#include "mathematics/QRTMathPoint.h"

#include <array>
#include <cstdint>
#include <string_view>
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

/// Where a letter in the font of the screen begins, in pixels from the place of its text: for each size of that font, and in
/// the bar that stands for texts too small to read.
struct ScreenSteps
{
    static constexpr int Count = 8;
    struct Step
    {
        float x, y;
        bool operator==(const Step&) const = default;
    };
    struct Hash
    {
        std::size_t operator()(const ScreenSteps& steps) const
        {
            return std::hash<std::string_view>()({reinterpret_cast<const char*>(&steps), sizeof steps});
        }
    };

    std::array<Step, Count> ofSizes; ///< whole numbers

    bool operator==(const ScreenSteps&) const = default;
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
