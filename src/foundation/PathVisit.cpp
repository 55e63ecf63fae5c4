#include "foundation/PathVisit.h"

#include "support/QRTSupport.h"

namespace QRTInternal {

BackgroundLeave::BackgroundLeave(QRTRender& render, const QRTRep& rep)
    : _render(render),
      _isNeeded(render.GetSupport() && render.GetSupport()->GetBackground3DViewMode() && !rep.IsIn3DBackground())
{
    Inherit(QRTInheritance::End(QRTInheritance::Background));
}

BackgroundLeave::~BackgroundLeave()
{
    Inherit(QRTInheritance::Background);
}

void BackgroundLeave::Inherit(int mode) const
{
    const QRTGraphicAttributeSet usual;
    if (_isNeeded)
        _render.InheritAttributes(&usual, mode);
}

} // namespace QRTInternal
