/*
 * Packs drawings of nine by nine characters into rows of bits while compiling, and hands out the
 * one that belongs to a symbol's number. The tables last as long as the program, so the spans
 * given out stay valid and nobody has to free them.
 */
#include "opengl/card/Symbols.h"

#include <array>

namespace QRTInternal {

namespace {

using Rows = std::array<std::int32_t, SymbolSize>;

// Whatever isn't a space sets the bit of its column: "#       #" becomes 1 + 256 = 257. Rows need
// all nine characters. If one were missing, the terminating null would be read in its place and
// set the bit; with fewer still, it wouldn't compile.
constexpr Rows Read(const char* const (&picture)[SymbolSize])
{
    // Has to start at zero, as bits are only added.
    Rows rows = {};
    for (int row = 0; row < SymbolSize; ++row)
        for (int column = 0; column < SymbolSize; ++column)
            rows[row] |= (picture[row][column] != ' ') << column;
    return rows;
}

constexpr Rows Cross = Read({
    "#       #",
    " #     # ",
    "  #   #  ",
    "   # #   ",
    "    #    ",
    "   # #   ",
    "  #   #  ",
    " #     # ",
    "#       #",
});
constexpr Rows Plus = Read({
    "    #    ",
    "    #    ",
    "    #    ",
    "    #    ",
    "#########",
    "    #    ",
    "    #    ",
    "    #    ",
    "    #    ",
});
// The outer ring is the same as in Ring and Disc; the middle rows give 1 + 4 + 64 + 256 = 325.
constexpr Rows Rings = Read({
    "  #####  ",
    " #     # ",
    "#  ###  #",
    "# #   # #",
    "# #   # #",
    "# #   # #",
    "#  ###  #",
    " #     # ",
    "  #####  ",
});
constexpr Rows Ring = Read({
    "  #####  ",
    " #     # ",
    "#       #",
    "#       #",
    "#       #",
    "#       #",
    "#       #",
    " #     # ",
    "  #####  ",
});
constexpr Rows Disc = Read({
    "  #####  ",
    " ####### ",
    "#########",
    "#########",
    "#########",
    "#########",
    "#########",
    " ####### ",
    "  #####  ",
});
// Each row has all nine bits: 511.
constexpr Rows Square = Read({
    "#########",
    "#########",
    "#########",
    "#########",
    "#########",
    "#########",
    "#########",
    "#########",
    "#########",
});
constexpr Rows Star = Read({
    "    #    ",
    " #  #  # ",
    "  # # #  ",
    "   ###   ",
    "#########",
    "   ###   ",
    "  # # #  ",
    " #  #  # ",
    "    #    ",
});
// Bits 3 to 5 in rows 3 to 5, 8 + 16 + 32 = 56, which keeps it in the middle.
constexpr Rows Dot = Read({
    "         ",
    "         ",
    "         ",
    "   ###   ",
    "   ###   ",
    "   ###   ",
    "         ",
    "         ",
    "         ",
});
constexpr Rows SmallDot = Read({
    "         ",
    "         ",
    "         ",
    "         ",
    "    #    ",
    "         ",
    "         ",
    "         ",
    "         ",
});

} // namespace

std::span<const std::int32_t> GetSymbol(std::uint32_t symbol)
{
    switch (symbol) {
    case 1:
        return Cross;
    case 3:
        return Rings;
    case 4:
        return Ring;
    // Several numbers share one picture, so the number can't be told from the bits.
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
        // Takes 0, 2 and every number not listed, however large. So callers needn't check the
        // range and never get an empty span.
        return Plus;
    }
}

} // namespace QRTInternal
