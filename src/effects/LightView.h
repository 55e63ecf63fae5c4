#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <array>
#include <span>
#include <vector>

class QRT3DLightSourceRep;

namespace QRTInternal {

using BoxOfParts = std::array<float, 6>; ///< the lowest corner, then the highest one

std::vector<QRTMathPointf> GetCorners(const BoxOfParts& box);

/// The corners of what two bodies with six flat sides have in common: a box, and what a view shows, as
/// QRT3DViewpoint::GetAbsoluteFrustum gives it.
std::vector<QRTMathPointf> CutBox(const BoxOfParts& box, const QRTMathPointf view[8]);

/// Looks along a light and encloses these points as closely as it can, within the light's cone, with all that throws shadows
/// on them. `toScene` carries the frame in which the light stands to theirs. Null: the light reaches none of them.
QRTRef<QRT3DViewpoint> MakeLightView(const QRT3DLightSourceRep& light, const QRT4x4Matrix& toScene,
                                     std::span<const QRTMathPointf> points, std::span<const BoxOfParts> throwing);

} // namespace QRTInternal
