#pragma once

#include "geometry/BoxRound.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

namespace QRTInternal {

/// Where a place in a box lies along a curve that fills this: what lies together has numbers near each other, of 30 bits.
template <class Place>
std::uint32_t GetPlaceOnCurve(const BoxRound<Place>& box, const Place& place)
{
    constexpr float LastCell = 1023;
    const auto spread = [](std::uint32_t cell) { // two free bits behind each
        cell = (cell | cell << 16) & 0x030000FF;
        cell = (cell | cell << 8) & 0x0300F00F;
        cell = (cell | cell << 4) & 0x030C30C3;
        return (cell | cell << 2) & 0x09249249;
    };
    std::uint32_t onCurve = 0;
    for (int i = 0; i < 3; ++i) {
        const float size = box.high[i] - box.low[i], part = size > 0 ? (place[i] - box.low[i]) / size : 0;
        onCurve |= spread(static_cast<std::uint32_t>(std::clamp(part, 0.f, 1.f) * LastCell)) << i;
    }
    return onCurve;
}

/// The numbers of so many things, of which those that lie together follow each other. getPlace(number) answers a place in the box.
template <class Place, class GetPlace>
std::vector<std::uint32_t> FindOrderInSpace(const BoxRound<Place>& box, std::size_t count, GetPlace getPlace)
{
    std::vector<std::pair<std::uint32_t, std::uint32_t>> onCurve(count);
    for (std::uint32_t i = 0; i < count; ++i)
        onCurve[i] = {GetPlaceOnCurve(box, getPlace(i)), i};
    std::ranges::sort(onCurve);
    std::vector<std::uint32_t> order(count);
    std::ranges::transform(onCurve, order.begin(), [](const auto& entry) { return entry.second; });
    return order;
}

} // namespace QRTInternal
