#pragma once

#include "primitives3d/SolidTurn.h"

#include <bit>
#include <cstdint>

class QRTRep;

namespace QRTInternal {

/// Solids may overlap where they are cut: a pin and its block, a thread and its plate. There the smaller one lies on top, so that
/// neither is lost, and of two that are as large the one that comes first in the scene. So it does in pictures, drawings and
/// for clicks, from wherever one looks.
///
///     where the outside lies · the rank · a number
struct CutOrder
{
    static constexpr std::uint32_t NumberBits = 14, Prime = 16381; ///< the largest one of so many bits
    static constexpr std::uint32_t IgnoresNormals = 1u << 29, IsOpen = 1u << 30, IsInwards = 1u << 31;

    static float GetRadius(const QRTRep& rep); ///< of its bounds
    /// By that, in steps of less than a hundredth. What comes first lies on top.
    static std::uint32_t GetRank(float radius) { return std::bit_cast<std::uint32_t>(radius < 0 ? 0 : radius) >> 16; }
    static std::uint32_t GetKey(float radius, SolidTurn turn) ///< without a number
    {
        return GetRank(radius) << NumberBits | (turn.ignoresNormals ? IgnoresNormals : 0) | (turn.isOpen ? IsOpen : 0) |
               (turn.isInwards ? IsInwards : 0);
    }
    static std::uint32_t GetKey(const QRTRep& rep) { return GetKey(GetRadius(rep), GetSolidTurn(rep)); }
    /// Numbers tell solids apart: in a scene those that overlap hardly ever share one.
    static std::uint32_t AddNumber(std::uint32_t key, std::uint32_t number) { return key | number % Prime; }
};

} // namespace QRTInternal
