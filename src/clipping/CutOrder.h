#pragma once

#include "primitives3d/SolidTurn.h"

#include <bit>
#include <cmath>
#include <cstdint>

namespace QRTInternal {

/// Solids may overlap where they are cut: a pin and its block, a thread and its plate. There the slimmer one lies on top, so that
/// neither is lost, and of two that are as thick the one that comes first in the scene. So it does in pictures, drawings and
/// for clicks, from wherever one looks. Their girths tell: a shaft may be longer than its wheel, and have the larger volume.
///
///     where the outside lies · the rank · a number
struct CutOrder
{
    static constexpr std::uint32_t NumberBits = 14, Prime = 16381; ///< the largest one of so many bits
    static constexpr std::uint32_t BitsLeftOut = 16;               ///< of a girth, in its rank
    static constexpr std::uint32_t IgnoresNormals = 1u << 29, IsOpen = 1u << 30, IsInwards = 1u << 31;

    /// By the girth, in steps of less than a hundredth. What comes first lies on top.
    static std::uint32_t GetRank(SolidTurn turn) { return GetRank(turn.girth); }
    /// Where a matrix with this determinant places it. Turned ones keep their rank.
    static std::uint32_t GetRank(SolidTurn turn, float determinant)
    {
        return GetRank(std::bit_cast<float>(GetRank(turn) << BitsLeftOut) * std::abs(determinant));
    }
    static std::uint32_t GetKey(SolidTurn turn) ///< without a number, before it is placed
    {
        return GetRank(turn) << NumberBits | GetSide(turn);
    }
    /// Where the outside lies: of a key, or of what goes along with one. The triangles tell it wherever they can: they turn alike in
    /// all pixels, while the normals of one that is thinner than a pixel may seem to lie on its other side.
    static std::uint32_t GetSide(SolidTurn turn)
    {
        return (turn.ignoresNormals || turn.turnsAlong || turn.turnsAgainst ? IgnoresNormals : 0) |
               (turn.isOpen ? IsOpen : 0) | (turn.isInwards != turn.turnsAgainst ? IsInwards : 0);
    }
    /// Numbers tell solids apart: in a scene those that overlap hardly ever share one.
    static std::uint32_t AddNumber(std::uint32_t key, std::uint32_t number) { return key | number % Prime; }

private:
    static std::uint32_t GetRank(float girth)
    {
        constexpr std::uint32_t Half = 1u << (BitsLeftOut - 1);
        return (std::bit_cast<std::uint32_t>(girth) + Half) >> BitsLeftOut;
    }
};

} // namespace QRTInternal
