#include "foundation/PathVisit.h"

#include "support/QRTSupport.h"

namespace QRTInternal {

namespace {

constexpr int InheritBackground = 0x100, EndInheritBackground = 0x200; // kinds of attribute inheritance

} // namespace

BackgroundLeave::BackgroundLeave(QRTRender& render, const QRTRep& rep)
    : _render(render),
      _isNeeded(render.GetSupport() && render.GetSupport()->GetBackground3DViewMode() && !rep.IsIn3DBackground())
{
    Inherit(EndInheritBackground);
}

BackgroundLeave::~BackgroundLeave()
{
    Inherit(InheritBackground);
}

void BackgroundLeave::Inherit(int mode) const
{
    const QRTGraphicAttributeSet usual;
    if (_isNeeded)
        _render.InheritAttributes(&usual, mode);
}

} // namespace QRTInternal
