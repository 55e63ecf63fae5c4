#pragma once

#include <bit>
#include <cstdint>

class QRTRep;

namespace QRTInternal {

/// Solids may overlap where they are cut: a pin and its block, a thread and its plate. There the smaller one lies on top, so that
/// neither is lost, and of two that are as large the one that comes first in the scene. So it does in pictures, drawings and
/// for clicks, from wherever one looks.
struct CutOrder
{
    static constexpr std::uint32_t NumberBits = 14, Prime = 16381; ///< the largest one of so many bits

    static float GetRadius(const QRTRep& rep); ///< of its bounds
    /// By that, in steps of less than a hundredth. What comes first lies on top.
    static std::uint32_t GetRank(float radius) { return std::bit_cast<std::uint32_t>(radius < 0 ? 0 : radius) >> 16; }
    /// The same with a number that tells solids apart: in a scene those that overlap hardly ever share one.
    static std::uint32_t GetKey(float radius, std::uint32_t number)
    {
        return GetRank(radius) << NumberBits | number % Prime;
    }
};

} // namespace QRTInternal
