/*
 * Tells by class whether a rep is a group: a bag that is neither of the two excluded kinds, which
 * makes the downcast valid.
 */
#include "reps3d/PlacedParts.h"

#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DScalePlaneRep.h"

namespace QRTInternal {

const QRT3DBagRep* AsGroup(const QRT3DRep& rep)
{
    const bool isGroup = rep.IsAKindOf(QRT3DBagRep::MetaObject()) && !rep.IsAKindOf(QRT2DTo3DRep::MetaObject()) &&
                         !rep.IsAKindOf(QRT3DScalePlaneRep::MetaObject());
    return isGroup ? static_cast<const QRT3DBagRep*>(&rep) : nullptr;
}

} // namespace QRTInternal
