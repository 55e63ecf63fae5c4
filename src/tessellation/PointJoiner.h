/*
 * Gives points numbers so that those close together share one. Find looks through the grid cells
 * that a near point could lie in, and only if none is there does it append the point to the list,
 * whose index is the number. Numbers therefore stay valid as points are added.
 */
#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

#include <cmath>
#include <cstdint>
#include <unordered_map>
#include <vector>

namespace QRTInternal {

/// No component differs by more.
inline bool AreNear(const QRTMathVectorf& a, const QRTMathVectorf& b, float tolerance)
{
    return std::abs(a.x - b.x) <= tolerance && std::abs(a.y - b.y) <= tolerance && std::abs(a.z - b.z) <= tolerance;
}

/// Numbers for places, the same for those within a tolerance of each other, which are found through a grid.
class PointJoiner
{
public:
    explicit PointJoiner(float tolerance) : _tolerance(tolerance) {}

    std::uint32_t Find(const QRTMathPointf& point)
    {
        const auto getCell = [&](float value) {
            // Cells are twice the tolerance wide, which must be above zero. With 0.5 a cell is 1
            // wide, and 2.3 reaches from 1.8 to 2.8: cells 1 and 2.
            return static_cast<std::int64_t>(std::floor(value / (2 * _tolerance)));
        };
        const auto getKey = [](std::int64_t x, std::int64_t y, std::int64_t z) {
            return static_cast<std::uint64_t>(x * 73856093 ^ y * 19349663 ^ z * 83492791);
        };
        const std::int64_t low[] = {getCell(point.x - _tolerance), getCell(point.y - _tolerance),
                                    getCell(point.z - _tolerance)},
                           high[] = {getCell(point.x + _tolerance), getCell(point.y + _tolerance),
                                     getCell(point.z + _tolerance)};
        for (std::int64_t x = low[0]; x <= high[0]; ++x)
            for (std::int64_t y = low[1]; y <= high[1]; ++y)
                for (std::int64_t z = low[2]; z <= high[2]; ++z) {
                    const auto [first, last] = _cells.equal_range(getKey(x, y, z));
                    // Different cells may share a key, so the distance decides. The first match
                    // wins, and it never moves: with a tolerance of 1, 0.8 joins 0, but 1.6 gets
                    // its own number.
                    for (auto known = first; known != last; ++known)
                        if (AreNear(points[known->second] - point, {}, _tolerance))
                            return known->second;
                }
        const auto number = static_cast<std::uint32_t>(points.size());
        _cells.emplace(getKey(getCell(point.x), getCell(point.y), getCell(point.z)), number);
        points.push_back(point);
        return number;
    }

    std::vector<QRTMathPointf> points;

private:
    const float _tolerance;
    std::unordered_multimap<std::uint64_t, std::uint32_t> _cells;
};

} // namespace QRTInternal
