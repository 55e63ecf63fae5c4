/*
 * Reorders hits so that those in views later in the list come first, while hits of equal height
 * keep their order. Hits without a view, with an empty viewport or with the main view's viewport
 * go last.
 */
#include "picking/UppermostHits.h"

#include "picking/QRTPickPathList.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <array>
#include <functional>
#include <vector>

namespace QRTInternal {

void PutUppermostFirst(QRTPickPathList& hits, const ::list<QRTViewpoint>& views, const QRT3DViewpoint* main)
{
    using Part = std::array<int, 4>;
    const auto getPart = [](const QRTViewpoint* viewpoint) {
        Part part{};
        if (viewpoint)
            viewpoint->GetGLViewport(part[0], part[1], part[2], part[3]);
        return part[2] > 0 && part[3] > 0 ? part : Part{};
    };
    const Part below = getPart(main);
    const auto getHeight = [&](const QRTPickPath* hit) {
        const QRTViewpoint* const view = hit ? hit->GetViewpoint() : nullptr;
        const Part part = getPart(view);
        // Of three views the first gives 1 and the last 3; one that isn't in the list gives 4 and
        // so comes before them.
        return part == Part{} || part == below ? 0 : 1 + std::find(views.begin(), views.end(), view) - views.begin();
    };
    ::list<QRTPickPath>& paths = *hits.GetPickPathList();
    if (std::none_of(paths.begin(), paths.end(), getHeight))
        return;
    std::vector<QRTPickPath*> sorted(paths.begin(), paths.end());
    std::ranges::stable_sort(sorted, std::greater(), getHeight);
    for (int i = 0; i < paths.Size(); ++i)
        paths.Replace(i, sorted[i]);
}

} // namespace QRTInternal
