/*
 * Finds the point that the middle of a view shows at its focus distance, following the projection
 * where that is oblique.
 */
#include "viewpoints/GetVizAssymTarget.h"

#include "viewpoints/QRT3DViewpoint.h"

void GetVizAssymTarget(const QRT3DViewpoint& viewpoint, QRTMathPointf& target)
{
    if (!viewpoint.IsProjectionDirection()) {
        target = viewpoint.GetTarget();
        return;
    }
    const QRTMathDirectionf& projection = viewpoint.GetProjectionDirection();
    // The focus distance is measured along the sight: at 100, with a dot product of 0.5, the way
    // along the projection is 200.
    if (const float depth = viewpoint.GetSightDirection() * projection; depth != 0)
        target = viewpoint.GetOrigin() + projection * (viewpoint.GetFocusDistance() / depth);
}
