#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <numeric>
#include <span>
#include <vector>

namespace QRTInternal {

/// The triangles that meet in each point, in their order.
class TrianglesOfPoints
{
public:
    template <class Triangle, class Points>
    void Read(std::size_t pointCount, std::span<const Triangle> triangles,
              Points points) ///< a member with three numbers
    {
        _ends.assign(pointCount, 0);
        const auto forEachCorner = [&](auto use) {
            for (std::uint32_t t = 0; t < triangles.size(); ++t)
                for (const std::uint32_t point : std::invoke(points, triangles[t]))
                    use(point, t);
        };
        forEachCorner([this](std::uint32_t point, std::uint32_t) { ++_ends[point]; });
        std::exclusive_scan(_ends.begin(), _ends.end(), _ends.begin(), std::uint32_t{0});
        _triangles.resize(3 * triangles.size());
        forEachCorner([this](std::uint32_t point, std::uint32_t t) { _triangles[_ends[point]++] = t; });
    }

    std::span<const std::uint32_t> operator[](std::uint32_t point) const
    {
        const std::uint32_t begin = point > 0 ? _ends[point - 1] : 0;
        return std::span(_triangles).subspan(begin, _ends[point] - begin);
    }

private:
    std::vector<std::uint32_t> _ends, _triangles; // where those of each point end among all
};

} // namespace QRTInternal
