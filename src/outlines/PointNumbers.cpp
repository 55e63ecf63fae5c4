#include "outlines/PointNumbers.h"

#include <algorithm>
#include <array>
#include <bit>

namespace QRTInternal {

/// The same for equal points, and for those that aren't numbers: a body may have many of them.
static std::array<std::uint32_t, 3> GetBits(const QRTMathPointf& point)
{
    const auto get = [](float value) { return std::bit_cast<std::uint32_t>(value + 0.f); }; // -0 is 0
    return {get(point.x), get(point.y), get(point.z)};
}

std::uint32_t PointNumbers::Find(const QRTMathPointf& point)
{
    if (2 * _points.size() >= _table.size())
        Grow();
    std::uint32_t& entry = GetEntry(point);
    if (entry == NoNumber) {
        entry = static_cast<std::uint32_t>(_points.size());
        _points.push_back(point);
    }
    return entry;
}

std::uint32_t& PointNumbers::GetEntry(const QRTMathPointf& point)
{
    constexpr std::uint64_t Mix = 0x9E3779B97F4A7C15;
    const std::array<std::uint32_t, 3> bits = GetBits(point);
    const std::uint64_t ofTwo = (bits[0] | std::uint64_t{bits[1]} << 32) * Mix;
    std::size_t place = (ofTwo ^ ofTwo >> 32 ^ bits[2]) * Mix >> 32;
    for (;; ++place) {
        std::uint32_t& entry = _table[place & (_table.size() - 1)];
        if (entry == NoNumber || GetBits(_points[entry]) == bits)
            return entry;
    }
}

void PointNumbers::Grow()
{
    constexpr std::size_t Least = 64;
    _table.assign(std::max(Least, 4 * _table.size()), NoNumber);
    for (std::uint32_t i = 0; i < _points.size(); ++i)
        GetEntry(_points[i]) = i;
}

} // namespace QRTInternal
