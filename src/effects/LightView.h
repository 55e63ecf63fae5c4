#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <span>
#include <vector>

class QRT3DLightSourceRep;

namespace QRTInternal {

/// The corners of what two bodies with six flat sides have in common: a box, from its lowest corner to its highest one, and
/// what a view shows, as QRT3DViewpoint::GetAbsoluteFrustum gives it.
std::vector<QRTMathPointf> CutBox(const float box[6], const QRTMathPointf view[8]);

/// Looks along a light and encloses these points as closely as it can, within the light's cone. `toScene` carries the frame
/// in which the light stands to theirs. Null: the light reaches none of them.
QRTRef<QRT3DViewpoint> MakeLightView(const QRT3DLightSourceRep& light, const QRT4x4Matrix& toScene,
                                     std::span<const QRTMathPointf> points);

} // namespace QRTInternal
