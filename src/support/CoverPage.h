#pragma once

#include "mathematics/QRTMathPoint.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRTVPPriority.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

/// Does it stand behind the scenes of a window?
inline bool IsBackground(const QRTViewpoint& viewpoint)
{
    return !viewpoint.Is3D() && viewpoint.GetPriority() == ConvertPriority(QRTVPPriorityBack);
}

/// What stands behind the scenes was made for a window: it grows or shrinks until it covers a page of another size. `Views`
/// is a support, or its data.
template <class Views>
void CoverPage(Views& views, const QRTMathPoint2Df& window, const QRTMathPoint2Df& page)
{
    const float growth = std::max(page.x / window.x, page.y / window.y);
    if (!std::isfinite(growth) || growth == 1)
        return;
    const ::list<QRTViewpoint> viewpoints = views.GetListOfViewpoint();
    for (QRTViewpoint* const viewpoint : viewpoints) {
        if (!IsBackground(*viewpoint) || static_cast<QRT2DViewpoint*>(viewpoint)->GetZoomType() != QRTZoomPhysical)
            continue;
        QRTViewpoint* const larger = viewpoint->FullClone(); // this one is the window's
        larger->SetPriority(QRTVPPriorityBack);
        larger->SetZoom(growth * viewpoint->GetZoom());
        views.RemoveViewpoint(viewpoint);
        viewpoint->Release();
        views.AddViewpoint(larger, 1);
    }
}

} // namespace QRTInternal
