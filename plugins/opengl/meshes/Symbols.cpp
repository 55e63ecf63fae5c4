/*
 * Turns pictures of nine by nine characters, while compiling, into ten numbers each: nine rows of
 * bits and one that packs six lengths. GetSymbol picks one of them by number, GetSymbolText gives
 * shaders the text for reading them, and GetPixelOfScreen tells how far a picture is enlarged. The
 * numbers are constants of the program, so the spans that are given out stay valid while it runs.
 */
#include "opengl/meshes/Symbols.h"
#include "opengl/shaders/Glsl.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace QRTInternal {

namespace {

using Symbol = std::array<std::int32_t, SymbolNumbers>;

struct Lengths
{
    // Each has to lie from 0 to 15, since Read gives it four bits and a larger one would spill
    // into the next.
    int upright = 0, slanting = 0, ring = 0, innerRing = 0, disc = 0, square = 0;
};

// Column 0 goes to bit 0: the first row of Cross, set in columns 0 and 8, becomes 1 + 256 = 257.
// All but a space counts as set, even the null that ends a row one character too short.
constexpr Symbol Read(const char* const (&picture)[SymbolSize], const Lengths& shape)
{
    Symbol symbol = {};
    for (int row = 0; row < SymbolSize; ++row)
        for (int column = 0; column < SymbolSize; ++column)
            symbol[row] |= (picture[row][column] != ' ') << column;
    // For Star this gives 9 | 7 << 4 = 121.
    symbol[SymbolSize] = shape.upright | shape.slanting << 4 | shape.ring << 8 | shape.innerRing << 12 |
                         shape.disc << 16 | shape.square << 20;
    return symbol;
}

constexpr Symbol Cross = Read(
    {
        "#       #",
        " #     # ",
        "  #   #  ",
        "   # #   ",
        "    #    ",
        "   # #   ",
        "  #   #  ",
        " #     # ",
        "#       #",
    },
    {.slanting = 9});
constexpr Symbol Plus = Read(
    {
        "    #    ",
        "    #    ",
        "    #    ",
        "    #    ",
        "#########",
        "    #    ",
        "    #    ",
        "    #    ",
        "    #    ",
    },
    {.upright = 9});
// Rings are measured to the middle of their line: from column 4 to column 0 are 4 pixels, so 8
// halves, and to column 2 are 4 halves.
constexpr Symbol Rings = Read(
    {
        "  #####  ",
        " #     # ",
        "#  ###  #",
        "# #   # #",
        "# #   # #",
        "# #   # #",
        "#  ###  #",
        " #     # ",
        "  #####  ",
    },
    {.ring = 8, .innerRing = 4});
constexpr Symbol Ring = Read(
    {
        "  #####  ",
        " #     # ",
        "#       #",
        "#       #",
        "#       #",
        "#       #",
        "#       #",
        " #     # ",
        "  #####  ",
    },
    {.ring = 8});
constexpr Symbol Disc = Read(
    {
        "  #####  ",
        " ####### ",
        "#########",
        "#########",
        "#########",
        "#########",
        "#########",
        " ####### ",
        "  #####  ",
    },
    {.disc = 9});
constexpr Symbol Square = Read(
    {
        "#########",
        "#########",
        "#########",
        "#########",
        "#########",
        "#########",
        "#########",
        "#########",
        "#########",
    },
    {.square = 9});
constexpr Symbol Star = Read(
    {
        "    #    ",
        " #  #  # ",
        "  # # #  ",
        "   ###   ",
        "#########",
        "   ###   ",
        "  # # #  ",
        " #  #  # ",
        "    #    ",
    },
    {.upright = 9, .slanting = 7});
constexpr Symbol Dot = Read(
    {
        "         ",
        "         ",
        "         ",
        "   ###   ",
        "   ###   ",
        "   ###   ",
        "         ",
        "         ",
        "         ",
    },
    {.disc = 3});
constexpr Symbol SmallDot = Read(
    {
        "         ",
        "         ",
        "         ",
        "         ",
        "    #    ",
        "         ",
        "         ",
        "         ",
        "         ",
    },
    {.square = 1});

} // namespace

std::string GetSymbolText()
{
    return Glsl::Symbol;
}

std::span<const std::int32_t> GetSymbol(std::uint32_t symbol)
{
    // Numbers without a case, such as 0 and 2, get Plus.
    switch (symbol) {
    case 1:
        return Cross;
    case 3:
        return Rings;
    case 4:
        return Ring;
    case 5:
    case 12:
    case 20:
        return Disc;
    case 6:
    case 13:
    case 23:
        return Square;
    case 7:
        return Star;
    case 8:
        return Dot;
    case 9:
        return SmallDot;
    default:
        return Plus;
    }
}

int GetPixelOfScreen(float symbolSize)
{
    // A size of 22 gives 2.44 and so 2; one of 4 gives 0.44, which would round to 0 without the
    // lower bound.
    return std::max(static_cast<int>(std::round(symbolSize / SymbolSize)), 1);
}

} // namespace QRTInternal
