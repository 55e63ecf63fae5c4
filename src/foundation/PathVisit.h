#pragma once

#include "foundation/QRTRender.h"
#include "foundation/QRTRep.h"
#include "looks/Inheritance.h"

// What bags and leaves do alike when a path leads through them.

namespace QRTInternal {

/// True: a path doesn't show this leaf, since it is filtered out or belongs to the other space.
inline bool IsLeafSkipped(const QRTRender& render, const QRTRep& leaf)
{
    if (leaf.IsFiltered() && !render.FilterInheritance())
        return true;
    return !leaf.GetGraphicAttributeSet().IsShowFree() &&
           (render.showSpace ? leaf.IsHidden() : !leaf.IsHidden() && !render.insideHiddenBag);
}

/// The kinds of inheritance that a rep opens.
inline int GetInheritanceOfPath(const QRTRep& rep)
{
    const QRTGraphicAttributeSet& look = rep.GetGraphicAttributeSet();
    const int mode = static_cast<int>(rep.GetInheritanceMode());
    if (look.IsHighlighted())
        return look.IsLowlighted() ? 0 : mode | QRTInheritance::Highlight;
    return look.IsLowlighted() ? mode | QRTInheritance::Color : mode;
}

/// Draws the next rep of a path. Leaves look as ever where they are sprites, and in masks, which want their whole surface;
/// what a path shows as in the scene does everywhere.
void DrawAlongPath(QRTRep& rep, QRTRender& render, int inside, QRTRepPath& path);

/// What isn't part of the 3D background leaves its look for the time of the visit.
class BackgroundLeave
{
public:
    BackgroundLeave(QRTRender& render, const QRTRep& rep);
    BackgroundLeave(const BackgroundLeave&) = delete;
    BackgroundLeave& operator=(const BackgroundLeave&) = delete;
    ~BackgroundLeave();

private:
    void Inherit(int mode) const;

    QRTRender& _render;
    const bool _isNeeded;
};

} // namespace QRTInternal
