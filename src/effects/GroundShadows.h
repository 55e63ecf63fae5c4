#pragma once

#include <cstdint>
#include <vector>

class QRTFrameData;
class QRTSupport;
class QRTVisInfinitePlane;
class l_QRTVisInfiniteEnvironment;

namespace QRTInternal {

/// Draws the scene of a frame as the lights of its ambiance see it, and what it covers on the ground, where the ground asks
/// for that.
void DrawGroundShadows(QRTSupport& support, const QRTFrameData& frame, QRTVisInfinitePlane& ground,
                       l_QRTVisInfiniteEnvironment& environment);

/// The mean of the bytes around each one, in a square of `radius` to each side; beyond the border there is 0. Type 0 takes
/// all alike, 2 drops quickly from the middle on, all others evenly.
std::vector<std::uint8_t> BlurMask(const std::vector<std::uint8_t>& mask, int size, unsigned type, int radius);

} // namespace QRTInternal
