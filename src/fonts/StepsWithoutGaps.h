#pragma once

namespace QRTInternal {

constexpr int StepsWithoutGaps =
    2; ///< of a stroke font's grid, in a pixel: lines so close to each other fill what they cover

} // namespace QRTInternal
