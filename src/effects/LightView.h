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

/// What a light sees of these points. `toScene` carries the frame in which the light stands to theirs. Nothing: it reaches none of
/// them. One view encloses them as closely as it can, within the light's cone, with all that throws shadows on them. Where they
/// lie too far aside for that there are six, in the order of QRTDataShadowMapping::Map; but for the first one those that would
/// show none are null.
std::vector<QRTRef<QRT3DViewpoint>> MakeLightViews(const QRT3DLightSourceRep& light, const QRT4x4Matrix& toScene,
                                                   std::span<const QRTMathPointf> points,
                                                   std::span<const QRT3DBagRepWithBox::Part> throwing);

} // namespace QRTInternal
