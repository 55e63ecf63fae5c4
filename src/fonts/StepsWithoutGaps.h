#pragma once

namespace QRTInternal {

/// Of a stroke font's grid, in a pixel: lines so close to each other fill what they cover.
constexpr int StepsWithoutGaps = 2;

} // namespace QRTInternal
