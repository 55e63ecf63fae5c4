#pragma once

#include <algorithm>
#include <cmath>

/// Outlines of the inner wall of a tube tell how far the outer one is, or that it is farther than MostSteps: the first number of the
/// folded normal, from -1 to 1, is shifted by a step for each hundredth of the radius; by one where nobody knows how far that is. See
/// DrawnLines.
/// Round rims of holes tell so how wide the side beside them is: as far as the wall of the hole lies behind its triangles, and twice as
/// wide with each StepsOfTwice. Steps below 0: that side is the wall, as in a thin plate.
/// Edges across a bent tube have one step below 0: their radius tells how thick it is, and nothing of the surface there.
namespace QRTInternal::InnerWall {

constexpr int Step = 4, StepsOfRadius = 100, MostSteps = 24, StepsOfTwice = 2;

inline float GetShift(float wall) ///< in parts of the radius; 0: there is none
{
    return std::min(std::ceil(wall * StepsOfRadius), float{MostSteps}) * Step;
}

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
