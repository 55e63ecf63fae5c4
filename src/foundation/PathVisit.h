#pragma once

#include "foundation/QRTRender.h"
#include "foundation/QRTRep.h"
#include "support/QRTSupport.h"

// What bags and leaves do alike when a path leads through them.

namespace QRTInternal {

/// A leaf that a path doesn't show: filtered out, or of the other space.
inline bool IsLeafSkipped(const QRTRender& render, const QRTRep& leaf)
{
    if (leaf.IsFiltered() && !render.FilterInheritance())
        return true;
    return !leaf.GetGraphicAttributeSet().IsShowFree() &&
           (render.showSpace ? leaf.IsHidden() : !leaf.IsHidden() && !render.insideHiddenBag);
}

constexpr int InheritHighlight = 0x1, InheritColor = 0x4; ///< kinds of attribute inheritance

/// Those that a rep opens; each ends with the bit above it.
inline int GetInheritanceOfPath(const QRTRep& rep)
{
    const QRTGraphicAttributeSet& look = rep.GetGraphicAttributeSet();
    const int mode = static_cast<int>(rep.GetInheritanceMode());
    if (look.IsHighlighted())
        return look.IsLowlighted() ? 0 : mode | InheritHighlight;
    return look.IsLowlighted() ? mode | InheritColor : mode;
}

/// What isn't part of the 3D background leaves its look for the time of the visit.
class BackgroundLeave
{
public:
    BackgroundLeave(QRTRender& render, const QRTRep& rep)
        : _render(render),
          _isNeeded(render.GetSupport() && render.GetSupport()->GetBackground3DViewMode() && !rep.IsIn3DBackground())
    {
        Inherit(EndInheritBackground);
    }
    BackgroundLeave(const BackgroundLeave&) = delete;
    BackgroundLeave& operator=(const BackgroundLeave&) = delete;
    ~BackgroundLeave() { Inherit(InheritBackground); }

private:
    static constexpr int InheritBackground = 0x100, EndInheritBackground = 0x200;

    void Inherit(int mode) const
    {
        const QRTGraphicAttributeSet usual;
        if (_isNeeded)
            _render.InheritAttributes(&usual, mode);
    }

    QRTRender& _render;
    const bool _isNeeded;
};

} // namespace QRTInternal
