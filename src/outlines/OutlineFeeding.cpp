#include "outlines/OutlineFeeding.h"

#include "foundation/QRTRender.h"
#include "mathematics/QRTMathDirection.h"
#include "outlines/QRTOutlineBuilder.h"
#include "primitives3d/QRT3DLineGP.h"
#include "viewpoints/QRT3DViewpoint.h"

namespace QRTInternal {

std::mutex& GetOutlineLock()
{
    static constinit std::mutex lock;
    return lock;
}

void SetOutlineView(QRTOutlineBuilder& builder, const QRTRender& render)
{
    if (const QRT3DViewpoint* const viewpoint = render.Get3DViewpoint())
        builder.SetViewingParameters(viewpoint->GetOrigin().Data(), viewpoint->GetSightDirection().Data(),
                                     viewpoint->GetProjectionType() == QRTPerspectiveProjection);
}

QRT3DLineGP* MakeOutlineLine(QRTOutlineBuilder& builder)
{
    float* points = nullptr;
    int count = 0, **owners = nullptr;
    builder.GetOutlines(&points, &count, &owners);
    return count > 0 ? new QRT3DLineGP(points, 2 * count, 1, QRT3DLineGP::Segments) : nullptr;
}

} // namespace QRTInternal
