#pragma once

#include "basics/list.h"

class QRTRep;

namespace QRTInternal {

class BoxOfSpheres;

/// Round what 3D reps draw, in their frame: where they know it closer than their spheres do.
BoxOfSpheres GetBoxOfParts(const ::list<QRTRep>& reps);

} // namespace QRTInternal
