#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "system/LargeArrays.h"

#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <span>
#include <vector>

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
    static constexpr std::uint32_t NoNumber = ~std::uint32_t{0};

    void Restart(std::size_t count);                ///< with that many points or fewer, and without any yet
    std::uint32_t Find(const QRTMathPointf& point); ///< the number of this point, or a new one if it has none yet
    std::uint32_t FindKnown(const QRTMathPointf& point) const ///< or NoNumber
    {
        return _table.empty() ? NoNumber : _table[GetEntry(point)];
    }
    const QRTMathPointf& operator[](std::uint32_t number) const { return _points[number]; }
    std::span<const QRTMathPointf> GetAll() const { return _points; }

private:
    std::size_t GetEntry(const QRTMathPointf& point) const; ///< that of its number, or where it would stand
    void Grow();

    LargeVector<QRTMathPointf> _points;
    LargeVector<std::uint32_t> _table; // each number stands at the hash of its point or behind
};

/// Along each axis it is no longer.
inline bool IsWithin(const QRTMathVectorf& way, float tolerance)
{
    return std::abs(way.x) <= tolerance && std::abs(way.y) <= tolerance && std::abs(way.z) <= tolerance;
}

/// Points that lie within a tolerance of each other have one number, that of the first one there.
class PlaceNumbers
{
public:
    explicit PlaceNumbers(float tolerance) : _tolerance(tolerance) {}

    std::uint32_t Find(const QRTMathPointf& point);
    std::span<const QRTMathPointf> GetAll() const { return _points; } ///< the first one of each place

private:
    QRTMathPointf GetCell(const QRTMathPointf& point, float shift) const;
    std::uint32_t FindIn(std::uint32_t cell, const QRTMathPointf& point) const;

    const float _tolerance;
    LargeVector<QRTMathPointf> _points;
    PointNumbers _cells; // of a grid, that hold points …
    LargeVector<std::uint32_t> _lastInCell, _formerInCell;
};

/// Which vertex of a face or body stands in a point: of several the first one.
class VerticesByPoint
{
public:
    VerticesByPoint() = default;
    VerticesByPoint(const float* vertices, std::size_t count);

    bool IsEmpty() const { return _vertices.empty(); }
    std::uint32_t Find(const QRTMathPointf& point) const ///< or PointNumbers::NoNumber
    {
        const std::uint32_t number = _points.FindKnown(point);
        return number == PointNumbers::NoNumber ? number : _vertices[number];
    }

private:
    PointNumbers _points;
    std::vector<std::uint32_t> _vertices; // of each number
};

} // namespace QRTInternal
