#include "environments/QRTVisInfinitePlane.h"

#include "viewpoints/QRT3DViewpoint.h"

float QRTVisInfinitePlane::ComputeDrawRatio(const QRT3DViewpoint* viewpoint) const
{
    if (!viewpoint)
        return 0;
    const float side = viewpoint->GetProjectionType() == QRTPerspectiveProjection
                           ? (viewpoint->GetOrigin() - _center) * _normal
                           : -(viewpoint->GetSightDirection() * _normal);
    return side > 0 ? 1 : side < 0 ? -1 : 0;
}
