#pragma once

#include "mathematics/QRTMathPoint.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRTVPPriority.h"
#include "viewpoints/WindowFit.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

/// Does it stand behind the scenes of a window?
inline bool IsBackground(const QRTViewpoint& viewpoint)
{
    return !viewpoint.Is3D() && viewpoint.GetPriority() == ConvertPriority(QRTVPPriorityBack);
}

/// Views that were made for a window, on a page of another size: those that hang on its edges are placed anew, and what else
/// stands behind the scenes grows or shrinks until it covers the page. `Views` is a support, or its data. `scale` is that of
/// WindowFit::Place.
template <class Views>
void CoverPage(Views& views, const QRTMathPoint2Df& window, const QRTMathPoint2Df& page, float scale = 1)
{
    const float growth = std::max(page.x / window.x, page.y / window.y);
    if (!std::isfinite(growth) || !std::isfinite(scale) || (window == page && scale == 1))
        return;
    const QRTList<QRTViewpoint> viewpoints = views.GetListOfViewpoint();
    for (QRTViewpoint* const viewpoint : viewpoints) {
        const WindowFit* const fit = viewpoint->GetWindowFit();
        const bool grows = !fit && IsBackground(*viewpoint) &&
                           static_cast<QRT2DViewpoint*>(viewpoint)->GetZoomType() == QRTZoomPhysical;
        if (!fit && !grows)
            continue;
        QRTViewpoint* const placed = viewpoint->FullClone(); // this one is the window's
        if (fit)
            fit->Place(*placed, page.x, page.y, scale);
        else
            placed->SetZoom(growth * viewpoint->GetZoom());
        views.ReplaceViewpoint(viewpoint, placed);
        viewpoint->Release();
    }
}

} // namespace QRTInternal
