#pragma once

#include "foundation/QRTRender.h"
#include "primitives3d/PrimitivePieces.h"

namespace QRTInternal {

/// Whether one of the vertices that the surface names can be seen, or a triangle between them crosses the render's box. Not
/// without a render.
inline bool IsSurfaceInSight(QRT3DBoundingGP& surface, QRTRender* render)
{
    if (!render)
        return false;
    const SurfaceLists lists(surface);
    const bool seesVertex = lists.FindIndex([&](int index) {
        const float* const vertex = lists.vertices + index;
        return render->IsDrawable(vertex[0], vertex[1], vertex[2]) != 0;
    });
    const auto crossesBox = [&](unsigned i, unsigned j, unsigned k, int) {
        float triangle[9], *place = triangle;
        for (const unsigned corner : {i, j, k})
            place = std::copy_n(lists.vertices + corner, 3, place);
        return render->CheckTriangleVersusBox(triangle, nullptr, 0) != 0;
    };
    return seesVertex || GetTriangleLists(lists).ForEach(crossesBox);
}

} // namespace QRTInternal
