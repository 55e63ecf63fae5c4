#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "reps3d/QRT3DBagRepWithBox.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <span>
#include <vector>

class QRT3DLightSourceRep;

namespace QRTInternal {

std::vector<QRTMathPointf> GetCorners(const float box[6]); ///< from the lowest one to the highest one

/// The corners of what a view shows of the box of a part. That is as QRT3DViewpoint::GetAbsoluteFrustum gives it.
std::vector<QRTMathPointf> CutPart(const QRT3DBagRepWithBox::Part& part, const QRTMathPointf view[8]);

/// Looks along a light and encloses these points as closely as it can, within the light's cone, with all that throws shadows
/// on them. `toScene` carries the frame in which the light stands to theirs. Null: the light reaches none of them.
QRTRef<QRT3DViewpoint> MakeLightView(const QRT3DLightSourceRep& light, const QRT4x4Matrix& toScene,
                                     std::span<const QRTMathPointf> points,
                                     std::span<const QRT3DBagRepWithBox::Part> throwing);

} // namespace QRTInternal
