/*
 * Keeps a group's page packer in step with its children. The packer is made on the first request;
 * from then on each added or changed child is noted there before the base class handles the event.
 * Until then there are no pages to update, so the notes are skipped.
 */
#include "reps2d/QRT2DBagRep.h"

#include "command/QRTRecord.h"
#include "foundation/BagOfReps.h"
#include "reps2d/QRTSheetPacker.h"

template class QRTBagOfReps<QRT2DRep, QRT3x3Matrix>;

namespace {

/// Recordings of that time saw boxes that grew with each child and were never measured anew.
bool BoxesOnlyGrow()
{
    constexpr int FirstMeasuredLevel = 16;
    // Worked out at the first call and kept for the whole run. In a replay, level 15 still grows
    // boxes and 16 measures them.
    static const bool onlyGrow =
        QRTRecord::IsReplay() && QRTRecord::GetSoftwareRecordLevel("IADRecordLevel") < FirstMeasuredLevel;
    return onlyGrow;
}

} // namespace

QRT2DBagRep& QRT2DBagRep::operator=(const QRT2DBagRep& other)
{
    // The packer stays with its own group: shared by two of them, it would be deleted twice.
    QRTBagOfReps::operator=(other);
    return *this;
}

QRT2DBagRep::~QRT2DBagRep()
{
    delete _packer;
}

// --- Pages -----------------------------------------------------------------------------------------------------------

QRTSheetPacker& QRT2DBagRep::GetPacker() const
{
    if (!_packer)
        _packer = new QRTSheetPacker;
    return *_packer;
}

void QRT2DBagRep::ChildChanged(QRTRep& child)
{
    if (_packer)
        _packer->Note(child);
    QRTBagOfReps::ChildChanged(child);
}

void QRT2DBagRep::ChildLookChanged(QRTRep& child)
{
    // A group that reports itself has changed its own look, which concerns all its children.
    if (_packer && &child == this)
        _packer->NoteChildren();
    else if (_packer)
        _packer->Note(child);
    QRTBagOfReps::ChildLookChanged(child);
}

// --- Children --------------------------------------------------------------------------------------------------------

void QRT2DBagRep::ChildAdded(QRTRep& child)
{
    if (_packer)
        _packer->Note(child);
    if (!BoxesOnlyGrow()) {
        QRTBagOfReps::ChildAdded(child);
        return;
    }
    // Stands in for the base's ChildAdded: the group's box is widened by the child's.
    NoteChild(child);
    UpdateBoundingElement(static_cast<QRT2DRep&>(child).GetBoundingElement());
}

QRT2DBoundingBox QRT2DBagRep::GetNoshowBoundingElement(int& hidden)
{
    hidden = 1;
    return QRTBagOfReps::GetNoshowBoundingElement(hidden);
}
