#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>

namespace QRTInternal {

/// Places on the card come in few sizes, so that those that were left serve what is about as long.
inline std::size_t GetPlaceSize(std::size_t count)
{
    const std::size_t step = std::max<std::size_t>(std::bit_floor(count) / 8, 1);
    return (count + step - 1) / step * step;
}

} // namespace QRTInternal
