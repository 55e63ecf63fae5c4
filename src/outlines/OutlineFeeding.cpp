/*
 * Shares one process-wide lock among those who feed outline builders, and hands a builder the eye
 * of the current 3D view.
 */
#include "outlines/OutlineFeeding.h"

#include "foundation/QRTRender.h"
#include "mathematics/QRTMathDirection.h"
#include "outlines/QRTOutlineBuilder.h"
#include "viewpoints/QRT3DViewpoint.h"

namespace QRTInternal {

std::mutex& GetOutlineLock()
{
    static constinit std::mutex lock;
    return lock;
}

void SetOutlineView(QRTOutlineBuilder& builder, const QRTRender& render)
{
    // Without a 3D viewpoint the builder keeps the parameters that it has.
    if (const QRT3DViewpoint* const viewpoint = render.Get3DViewpoint())
        builder.SetViewingParameters(viewpoint->GetOrigin().Data(), viewpoint->GetSightDirection().Data(),
                                     viewpoint->GetProjectionType() == QRTPerspectiveProjection);
}

} // namespace QRTInternal
