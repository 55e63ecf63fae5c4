#pragma once

#include <cstdint>
#include <span>

namespace QRTInternal {

/// The picture of a marker: rows of bits from the top, the leftmost bit lowest.
std::span<const std::int32_t> GetSymbol(std::uint32_t symbol);
constexpr int SymbolSize = 9;   ///< rows and columns
constexpr int SymbolCount = 34; ///< numbers from there on look like the last one

} // namespace QRTInternal
