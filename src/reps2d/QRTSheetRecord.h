#pragma once

#include <cstdint>

/// A line, a triangle, a mark or a letter in a plane, as the card reads it: two texels.
///
///     at[4] more[2]   line: both ends, the length before it in its polyline, and the way round a closed one: from the first
///                     line how many records further the last one is, and back
///                     triangle: its corners
///                     mark: its place, then the number of its symbol
///                     letter: its place, its number, then that of its style
///                     letter of the screen: the place of its text, its character, the height of the text in the model, then
///                     the number of its steps from there
///                     image: its place, and by how many pixels its corner lies beside that; then two numbers of 16 bits each:
///                     where it begins in its texture, and its size. Only in records for one frame
///                     image in place: its corners, then the same
struct QRTSheetRecord
{
    enum Kind : std::uint32_t { Line, Triangle, Mark, Letter, StrokeLetter, ScreenLetter, Image, ImageInPlace };
    enum OfLine : std::uint32_t { NeverDashed = 8, HasPrevious = 16, HasNext = 32 }; ///< beside its kind
    enum OfTriangle : std::uint32_t { BarSide = 8, BarSides = 24, IsSpare = 32 };    ///< beside its kind: see MarkBars
    enum OfImageInPlace : std::uint32_t { InSpace = 8 }; ///< beside its kind: its pixels aren't those of the screen
    static constexpr std::uint32_t InMillimetres = 64; ///< beside the kind: of the screen, along the axes of its group
    static constexpr int KindShift = 24;
    static constexpr std::uint32_t KindMask = 7;

    float at[4], more[2];
    std::uint32_t look;  ///< number of the page's look; above it the kind
    std::uint32_t group; ///< number of the page's group

    std::uint32_t GetKind() const { return look >> KindShift & KindMask; }
};
static_assert(sizeof(QRTSheetRecord) == 32);
