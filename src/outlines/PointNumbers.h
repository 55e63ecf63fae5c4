#pragma once

#include "mathematics/QRTMathPoint.h"
#include "system/LargeArrays.h"

#include <array>
#include <bit>
#include <cstdint>
#include <span>

namespace QRTInternal {

/// The bits of a point's coordinates. Equal points have the same bits, also those that aren't numbers: a body may have many of
/// them.
inline std::array<std::uint32_t, 3> GetBits(const QRTMathPointf& point)
{
    const auto get = [](float value) { return std::bit_cast<std::uint32_t>(value + 0.f); }; // -0 is 0
    return {get(point.x), get(point.y), get(point.z)};
}
inline std::uint32_t HashPoint(const QRTMathPointf& point)
{
    constexpr std::uint64_t Mix = 0x9E3779B97F4A7C15;
    const auto [x, y, z] = GetBits(point);
    const std::uint64_t ofTwo = (x | std::uint64_t{y} << 32) * Mix;
    return static_cast<std::uint32_t>((ofTwo ^ ofTwo >> 32 ^ z) * Mix >> 32);
}

/// Points of which each has one number, however many triangles meet there. Whoever joins points does it here.
class PointNumbers
{
public:
    std::uint32_t Find(const QRTMathPointf& point); ///< the number of this point, or a new one if it has none yet
    const QRTMathPointf& operator[](std::uint32_t number) const { return _points[number]; }
    std::span<const QRTMathPointf> GetAll() const { return _points; }

private:
    static constexpr std::uint32_t NoNumber = ~std::uint32_t{0};

    std::uint32_t& GetEntry(const QRTMathPointf& point); ///< its number's, or where that would stand
    void Grow();

    LargeVector<QRTMathPointf> _points;
    LargeVector<std::uint32_t> _table; // each number stands at the hash of its point or behind
};

} // namespace QRTInternal
