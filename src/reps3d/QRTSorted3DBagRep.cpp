/*
 * Keeps a group of reps that many can leave in a row, with the tidying left to one call at the
 * end. RemoveChildDeferred takes a rep out, and EndRemoveChildren then rebuilds the list and
 * reports the change. The lit leaves are made at the first request and last until DropLitLeaves.
 */
#include "reps3d/QRTSorted3DBagRep.h"

#include "reps3d/LitLeaves.h"

#include <algorithm>
#include <functional>

QRTSorted3DBagRep::QRTSorted3DBagRep() = default;
QRTSorted3DBagRep::~QRTSorted3DBagRep() = default;

QRTInternal::LitLeaves& QRTSorted3DBagRep::GetLitLeaves()
{
    if (!_litLeaves)
        _litLeaves = std::make_unique<QRTInternal::LitLeaves>();
    return *_litLeaves;
}

void QRTSorted3DBagRep::DropLitLeaves()
{
    _litLeaves.reset();
}

std::span<QRTRep* const> QRTSorted3DBagRep::GetRestless() const
{
    // Without lit leaves, without a scene, or with leaves that are out of date, the whole list of
    // children counts as restless.
    if (_litLeaves && _scene && _litLeaves->AreCurrent(*this, *_scene))
        return _litLeaves->GetOthers();
    return {GetChildren()->begin(), GetChildren()->end()};
}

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
    // std::less orders unrelated pointers reliably, which a plain < doesn't promise.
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
