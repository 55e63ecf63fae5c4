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
///     where the outside lies · the rank · whether it stays whole
struct CutOrder
{
    static constexpr std::uint32_t StaysWhole = 1; ///< planes do no more than touch it
    static constexpr std::uint32_t IgnoresNormals = 1u << 29, IsOpen = 1u << 30, IsInwards = 1u << 31;

    /// By the girth, in steps of less than a hundredth. What comes first lies on top.
    static std::uint32_t GetRank(SolidTurn turn)
    {
        constexpr std::uint32_t Half = 1u << (BitsLeftOut - 1);
        return (std::bit_cast<std::uint32_t>(turn.girth) + Half) >> BitsLeftOut;
    }
    /// Where a matrix with this determinant places it. Turned ones keep their rank.
    static std::uint32_t GetRank(SolidTurn turn, float determinant) { return GetRank(GetKey(turn), determinant); }
    static std::uint32_t GetRank(std::uint32_t key, float determinant)
    {
        const std::uint32_t rank = (key & (IgnoresNormals - 1)) >> Shift;
        return GetRank(SolidTurn{.girth = std::bit_cast<float>(rank << BitsLeftOut) * std::abs(determinant)});
    }
    static std::uint32_t GetKey(SolidTurn turn) ///< before it is placed
    {
        return GetRank(turn) << Shift | GetSide(turn);
    }

private:
    static constexpr std::uint32_t BitsLeftOut = 16, Shift = 14; ///< of a girth, in its rank, which is 15 bits long

    /// Where the outside lies. The triangles tell it wherever they can: normals of what is thin may seem to lie on its other side.
    static std::uint32_t GetSide(SolidTurn turn)
    {
        return (turn.ignoresNormals || turn.turnsAlong || turn.turnsAgainst ? IgnoresNormals : 0) |
               (turn.isOpen ? IsOpen : 0) | (turn.isInwards != turn.turnsAgainst ? IsInwards : 0);
    }
};

} // namespace QRTInternal
