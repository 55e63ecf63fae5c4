#include "reps3d/QRT3DSemanticBagRep.h"

#include "foundation/QRTRender.h"
#include "looks/ViewModes.h"

using namespace QRTInternal;

bool QRT3DSemanticBagRep::IsLeftOut(const QRTRender& render) const
{
    return _type == Planes && render.ViewMode(WithoutPlanes);
}

void QRT3DSemanticBagRep::DrawShading(QRTRender& render, int inside)
{
    const bool isEmptyView = _type == Planes && !render.ViewMode(AnyForm);
    if (!IsLeftOut(render) && !isEmptyView)
        QRT3DBagRep::DrawShading(render, inside);
}

void QRT3DSemanticBagRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    if (!IsLeftOut(render))
        QRT3DBagRep::DrawPath(render, inside, path);
}
