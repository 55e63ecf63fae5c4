#include "reps3d/QRTSorted3DBagRep.h"

#include <algorithm>
#include <functional>

void QRTSorted3DBagRep::ChildAdded(QRTRep& child)
{
    NoteChild(child);
    AddBoundingElement(static_cast<QRT3DRep&>(child).GetBoundingElement());
}

void QRTSorted3DBagRep::RemoveSortedChild(QRTRep& child)
{
    if (GetChildren()->Contains(&child))
        RemoveChild(child);
}

void QRTSorted3DBagRep::RemoveChildDeferred(QRTRep& child)
{
    if (GetChildren()->Contains(&child))
        RemoveChildren(child);
}

void QRTSorted3DBagRep::EndRemoveChildren()
{
    list<QRTRep>& children = *GetChildren();
    std::vector<QRTRep*> sorted(children.begin(), children.end());
    std::sort(sorted.begin(), sorted.end(), std::less<>());
    children.RemoveAll();
    for (QRTRep* child : sorted)
        children.Append(child);
    SetInvalid();
}

void QRTSorted3DBagRep::EmptySorted()
{
    Empty();
    SetInvalid();
}
