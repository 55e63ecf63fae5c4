#pragma once

#include <cstdint>

/// A line, a triangle, a mark or a letter in a plane, as the card reads it: two texels.
///
///     at[4] more[2]   line: both ends, the length before it in its polyline, and 1 where it is never dashed
///                     triangle: its corners
///                     mark: its place, then the number of its symbol
///                     letter: its place, its number, then that of its style
struct QRTSheetRecord
{
    enum Kind : std::uint32_t { Line, Triangle, Mark, Letter, StrokeLetter };
    static constexpr int KindShift = 24;

    float at[4], more[2];
    std::uint32_t look;  ///< number of the page's look; above it the kind
    std::uint32_t group; ///< number of the page's group
};
static_assert(sizeof(QRTSheetRecord) == 32);
