#include "reps2d/QRT2DBagRep.h"

#include "command/QRTRecord.h"
#include "foundation/BagOfReps.h"

template class QRTBagOfReps<QRT2DRep, QRT3x3Matrix>;

namespace {

/// Recordings of that time saw boxes that grew with each child and were never measured anew.
bool BoxesOnlyGrow()
{
    constexpr int FirstMeasuredLevel = 16;
    static const bool onlyGrow =
        QRTRecord::IsReplay() && QRTRecord::GetSoftwareRecordLevel("IADRecordLevel") < FirstMeasuredLevel;
    return onlyGrow;
}

} // namespace

void QRT2DBagRep::ChildAdded(QRTRep& child)
{
    if (!BoxesOnlyGrow()) {
        QRTBagOfReps::ChildAdded(child);
        return;
    }
    NoteChild(child);
    UpdateBoundingElement(static_cast<QRT2DRep&>(child).GetBoundingElement());
}

QRT2DBoundingBox QRT2DBagRep::GetNoshowBoundingElement(int& hidden)
{
    hidden = 1;
    return QRTBagOfReps::GetNoshowBoundingElement(hidden);
}
