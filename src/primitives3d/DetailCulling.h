#pragma once

#include "foundation/QRTRender.h"
#include "primitives3d/SurfaceLists.h"

namespace QRTInternal {

/// Whether one of the vertices that the surface names can be seen. Not without a render.
inline bool HasDrawableVertex(QRT3DBoundingGP& surface, QRTRender* render)
{
    if (!render)
        return false;
    const SurfaceLists lists(surface);
    return lists.FindIndex([&](int index) {
        const float* const vertex = lists.vertices + index;
        return render->IsDrawable(vertex[0], vertex[1], vertex[2]) != 0;
    });
}

} // namespace QRTInternal
