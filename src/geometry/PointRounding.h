#pragma once

namespace QRTInternal {

/// How far points that are meant to be one may have been rounded apart, in parts of the farthest coordinate of their body. Circles that
/// go round by 3.14159 end as far from their start.
constexpr float RoundingOfPoints = 6e-6f;

} // namespace QRTInternal
