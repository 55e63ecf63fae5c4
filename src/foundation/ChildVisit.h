#pragma once

#include "foundation/QRTRender.h"

namespace QRTInternal {

/// Visits a child that frames may draw without a visit.
template <class Visit>
void VisitChild(QRTRender& render, const QRTRep& bag, int place, Visit visit)
{
    const bool isInBlock = render.EnterBlock(bag, place);
    visit();
    if (isInBlock)
        render.LeaveBlock();
}

} // namespace QRTInternal
