/*
 * Reads a rep's radius from its bounding element; what isn't 3D has 0.
 */
#include "clipping/CutOrder.h"

#include "reps3d/QRT3DRep.h"

namespace QRTInternal {

float CutOrder::GetRadius(const QRTRep& rep)
{
    return rep.IsA3DRep() ? static_cast<const QRT3DRep&>(rep).GetBoundingElement().GetRadius() : 0;
}

} // namespace QRTInternal
