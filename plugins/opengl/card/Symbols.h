#pragma once

#include <cstdint>
#include <span>

namespace QRTInternal {

/// The picture of a marker: rows of bits from the top, the leftmost bit lowest.
std::span<const std::int32_t> GetSymbol(std::uint32_t symbol);
constexpr int SymbolSize = 9; ///< rows and columns

} // namespace QRTInternal
