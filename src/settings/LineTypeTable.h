#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace QRTInternal {

/// The line types 1 to 63: a dash pattern each, or for kind 2 a character of the line-type font; and up to 20 segments,
/// positive for a dash and negative for a gap. Type 1 answers for every other number.
struct LineTypeTable
{
    static constexpr int Count = 63, FirstFree = 9, MostSegments = 20; // before the first free one they are fixed

    LineTypeTable(); ///< the built-in ones

    static bool Has(int type) { return type >= 1 && type <= Count; }

    void Get(int type, std::uint16_t* pattern, std::uint16_t* ratio, std::uint16_t* kind) const;
    std::span<const float> GetSegments(int type) const; ///< none for other numbers

    // One array for each property, as the repository keeps them.
    std::array<unsigned, Count> patterns, ratios, kinds, segmentCounts;
    std::array<float, Count * MostSegments> segments;
};

} // namespace QRTInternal
