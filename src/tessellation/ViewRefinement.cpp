#include "tessellation/ViewRefinement.h"

#include "foundation/QRTRender.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "tessellation/QRTVizUVServices.h"
#include "viewpoints/QRT3DViewpoint.h"

namespace QRTInternal {

namespace {

float GetDistance(const QRT3DViewpoint& viewpoint, const QRT3DBoundingSphere& bounds)
{
    if (viewpoint.GetProjectionType() == QRTPerspectiveProjection)
        return (bounds.GetCenter() - viewpoint.GetOrigin()) * viewpoint.GetSightDirection() - bounds.GetRadius();
    return viewpoint.GetFocusDistance() * viewpoint.GetMatrix().GetScaling();
}

bool IsSeen(const QRT3DViewpoint& viewpoint, const QRTSupport* support, float distance, float deviation)
{
    constexpr float Close = 1, WhileMoving = 3;
    constexpr float Unknown = 0x1p63f; // nobody has said how much it deviates
    if (distance <= Close)
        return true;
    if (!support)
        return false;
    float width, height;
    support->GetWidthAndHeight(width, height);
    const float pixels = QRTVizGetUVQuality() * (viewpoint.IsAnimated() ? WhileMoving : 1);
    const float pixel =
        viewpoint.GetScaleFactor(width, height, support->GetMMInSupportUnit(), support->GetRatioWH()) * distance;
    const float ratio = deviation / (pixels * pixel);
    return ratio >= 1 && ratio < Unknown;
}

} // namespace

HRESULT ActivateRefinement(QRTRender& render, int inside, const QRT3DBoundingSphere& bounds, float deviation)
{
    static const bool isOff = QRTGetEnv("UVNoDirectDraw") != nullptr;
    if (isOff)
        return S_OK;
    const QRT3DViewpoint* const viewpoint = render.Get3DViewpoint();
    if (!viewpoint)
        return E_FAIL;
    if (!IsSeen(*viewpoint, render.GetSupport(), GetDistance(*viewpoint, bounds), deviation)) {
        render.ActivateRefinement(0);
        return S_OK;
    }
    render.ActivateRefinement(inside ? 1 : 2);
    render.SetQuality(deviation);
    return S_OK;
}

} // namespace QRTInternal
