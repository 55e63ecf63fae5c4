#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace QRTInternal {

/// How finely a side is cut at one of its ends: 0 not at all, 3 down to an eighth.
inline constexpr unsigned RefinementLevels = 4;

/// Where a segment is cut: the weights of its two ends at each point, from the first end to the last.
using SegmentPattern = std::vector<std::array<double, 2>>;
const SegmentPattern& GetSegmentPattern(unsigned atFirst, unsigned atLast);

/// How a triangle is cut, so that each side has the points of its own segment pattern and fits whatever lies beyond it.
struct TrianglePattern
{
    struct Levels // of the side between two corners, at each of them
    {
        std::uint8_t side12at1, side12at2, side02at0, side02at2, side01at0, side01at1;
    };

    std::vector<std::array<double, 3>> points; ///< weights of the corners; the first three are the corners
    std::vector<std::array<std::uint32_t, 3>> triangles;
};
const TrianglePattern& GetTrianglePattern(const TrianglePattern::Levels& levels);

} // namespace QRTInternal
