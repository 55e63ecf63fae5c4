#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace QRTInternal {

/// A marker, of pixels on a screen: rows of bits from the top, the leftmost bit lowest. Pictures that are finer, as for paper,
/// show what it stands for instead; the last number tells that. Its four bits each are lengths from the middle, in half pixels:
///
///     | 0 upright lines | 4 slanting lines | 8 ring | 12 inner ring | 16 disc | 20 square |
std::span<const std::int32_t> GetSymbol(std::uint32_t symbol);
constexpr int SymbolSize = 9; ///< rows and columns
/// One of a screen, in those of a picture in which symbols are as large: that may be enlarged.
int GetPixelOfScreen(float symbolSize);
constexpr int SymbolNumbers = SymbolSize + 1;
constexpr int SymbolCount = 34; ///< those from there on look like the last one
/// For shaders of pixels: GetRowOfSymbol(vec2) and IsOfSymbol, which takes that row, the last number and the place.
std::string GetSymbolText();

} // namespace QRTInternal
