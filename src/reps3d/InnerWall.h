#pragma once

#include <algorithm>
#include <cmath>

/// Round rims of holes tell how wide the side beside them is, see DrawnLines: the first number of the folded normal, from -1 to 1, is
/// shifted by steps. With one that is as wide as the wall of the hole lies behind its triangles, and twice as wide with each
/// StepsOfTwice. Steps below 0: that side is the wall, as in a thin plate.
/// Edges across a bent tube have one step below 0: their radius tells how thick it is, and nothing of the surface there.
namespace QRTInternal::InnerWall {

constexpr int Step = 4, StepsOfTwice = 2;

inline float GetShiftOfRim(float hollow, float width) ///< 0: it has very many sides
{
    constexpr float Most = 12 * StepsOfTwice;
    const float steps = std::max(std::floor(std::log2(width / hollow) * StepsOfTwice), 1.f);
    return steps <= Most ? steps * Step : 0;
}

inline float GetRest(float shifted)
{
    return shifted - std::floor(shifted / Step + 0.5f) * Step;
}

} // namespace QRTInternal::InnerWall
