#pragma once

#include "mathematics/QRTMathPoint.h"
#include "system/LargeArrays.h"

#include <cstdint>
#include <span>

namespace QRTInternal {

/// Points of which each has one number, however many triangles meet there.
class PointNumbers
{
public:
    std::uint32_t Find(const QRTMathPointf& point); ///< a new one where there was no point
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
