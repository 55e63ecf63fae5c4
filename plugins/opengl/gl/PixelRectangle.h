/*
 * Arithmetic on rectangles of whole pixels, where x and y are the low edges and a size of 0 or
 * less means empty.
 */
#pragma once

#include <algorithm>

namespace QRTInternal {

/// A rectangle of a picture in pixels, from its lower left corner.
struct PixelRectangle
{
    int x = 0, y = 0, width = 0, height = 0;

    bool IsEmpty() const { return width <= 0 || height <= 0; }
    // By 2, {10, 10, 4, 4} becomes {8, 8, 8, 8}. A negative border shrinks.
    PixelRectangle Widen(int border) const { return {x - border, y - border, width + 2 * border, height + 2 * border}; }
    PixelRectangle operator&(const PixelRectangle& other) const ///< what lies in both
    {
        const int left = std::max(x, other.x), low = std::max(y, other.y);
        // Spans 0 to 10 and 20 to 25 give 10 - 20 = -10, which is held at 0.
        return {left, low, std::max(std::min(x + width, other.x + other.width) - left, 0),
                std::max(std::min(y + height, other.y + other.height) - low, 0)};
    }
    PixelRectangle operator|(const PixelRectangle& other) const ///< round both
    {
        // An empty one is left out, or its corner would stretch the result.
        if (IsEmpty() || other.IsEmpty())
            return IsEmpty() ? other : *this;
        const int left = std::min(x, other.x), low = std::min(y, other.y);
        return {left, low, std::max(x + width, other.x + other.width) - left,
                std::max(y + height, other.y + other.height) - low};
    }
    bool operator==(const PixelRectangle&) const = default;
};

} // namespace QRTInternal
