#pragma once

#include "mathematics/QRTMathPoint.h"

#include <cstdint>

/// How a text is placed and shaped as geometry.
struct QRT2DGeomTextAttributeSet
{
    QRTMathPoint2Df Position;
    float Height = 10;
    std::int16_t HorizontalAlignment = 1; ///< 0 left, 1 centre, 2 right
    std::int16_t VerticalAlignment = 3;   ///< 0 top, 1 reference line, 2 middle, 3 baseline, 4 bottom
    std::int16_t PitchMode = 0;           ///< 1 proportional; for fonts that do not tell
    std::int16_t Path = 0;                ///< 0 to the right, 1 down, 2 to the left, 3 up
    float Angle = 0;                      ///< of the baseline, degrees
    float Spacing = -10000;               ///< between characters, in unit heights; outlines in columns want some 0.15
    float WidthRatio = 1;
    float Slant = 0; ///< degrees; 0 is upright

    float AngleRadians = 0;
    float AxisAngle = 0; ///< direction of the characters' upright strokes, radians
    float ScaleY = 1;    ///< text height by font units
    float ScaleX = 1;
    float SpacingScale = 1;
    float Matrix[4] = {1, 0, 0, 1}; ///< m00, m01, m10, m11 of a glyph's points

    std::int32_t Kerning = 0;
    std::uint32_t Version = 0; ///< of the text that is shown; it decides on twins and linked fonts
};
