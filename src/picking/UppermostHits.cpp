#include "picking/UppermostHits.h"

#include "picking/QRTPickPathList.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <array>
#include <vector>

namespace QRTInternal {

void PutUppermostFirst(QRTPickPathList& hits, const QRT3DViewpoint* main)
{
    using Part = std::array<int, 4>;
    const auto getPart = [](const QRTViewpoint* viewpoint) {
        Part part{};
        if (viewpoint && viewpoint->Is3D())
            viewpoint->GetGLViewport(part[0], part[1], part[2], part[3]);
        return part[2] > 0 && part[3] > 0 ? part : Part{};
    };
    const Part below = getPart(main);
    const auto isUppermost = [&](const QRTPickPath* hit) {
        const Part part = hit ? getPart(hit->GetViewpoint()) : Part{};
        return part != Part{} && part != below;
    };
    ::list<QRTPickPath>& paths = *hits.GetPickPathList();
    if (std::none_of(paths.begin(), paths.end(), isUppermost))
        return;
    std::vector<QRTPickPath*> sorted(paths.begin(), paths.end());
    std::ranges::stable_partition(sorted, isUppermost);
    for (int i = 0; i < paths.Size(); ++i)
        paths.Replace(i, sorted[i]);
}

} // namespace QRTInternal
