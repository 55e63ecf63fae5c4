/*
 * Links reps to parents by bare pointers, and takes a dying rep off their lists of children.
 */
#include "foundation/QRTOldRep.h"

QRTOldRep::~QRTOldRep()
{
    for (QRTOldRep* parent : _parents)
        if (list<QRTOldRep>* const children = parent->GetChildren())
            children->RemoveItem(this);
}

void QRTOldRep::AddParent(QRTOldRep& parent)
{
    if (&parent != this)
        _parents.AppendIfAbsent(&parent);
}
