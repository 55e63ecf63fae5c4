#pragma once

#include "basics/list.h"

class QRT3DRep;
class QRTRep;

namespace QRTInternal {

class BoxOfSpheres;

/// Round what 3D reps draw, in their frame: where they know it closer than their spheres do.
BoxOfSpheres GetBoxOfParts(const QRTList<QRTRep>& reps);
BoxOfSpheres GetBoxOfPart(QRT3DRep& part); ///< of one that has no children. Empty where its sphere alone tells

/// As SolidGirth tells it, of what isn't made of faces.
float GetGirthOfPart(QRTRep& part);

} // namespace QRTInternal
