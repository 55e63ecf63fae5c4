#pragma once

#include "mathematics/QRTMathPoint.h"

#include <cstdint>

/// What every glyph has: its box in the units of its font.
class QRTGlyph
{
public:
    struct GlyphBox
    {
        std::int32_t Top = -100000, Bottom = 100000, Right = -100000, Left = 100000; // nothing is inside yet
        bool operator==(const GlyphBox&) const = default;
    };

    virtual ~QRTGlyph() = default;

    /// Places a point of the glyph: by the matrix {m00, m01, m10, m11}, then by the offset.
    static QRTMathPoint2Df sTransformPoint(const float offset[2], const float matrix[4], int x, int y)
    {
        const float fx = static_cast<float>(x), fy = static_cast<float>(y);
        return {matrix[0] * fx + matrix[1] * fy + offset[0], matrix[2] * fx + matrix[3] * fy + offset[1]};
    }
    QRTMathPoint2Df& TransformPoint(QRTMathPoint2Df& result, const float offset[2], const float matrix[4], int x,
                                    int y) const
    {
        return result = sTransformPoint(offset, matrix, x, y);
    }

    GlyphBox Box;
};
