/*
 * Translates between the pixels of a window and its views: the area that a view covers, the view
 * under a pixel, the pixel of a model point and the ray through a pixel. Window sizes are asked
 * for anew in each call, so results hold only until the next resize.
 */
#include "viewers/ViewPixels.h"

#include "support/QRTSupport.h"
#include "viewers/QRTVizViewer.h"

namespace QRTInternal {

ViewArea::ViewArea(const QRTVizViewer& viewer, const QRTViewpoint& viewpoint)
{
    float windowWidth = 0, windowHeight = 0;
    viewer.GetGraphicSize(&windowWidth, &windowHeight);
    int x, y, width, height;
    viewpoint.GetGLViewport(x, y, width, height);
    left = float(x);
    right = float(x + width);
    // The viewport counts y from the lower edge, the area from the upper one: in a window 600
    // high, y = 100 and height = 200 give top 300 and bottom 500.
    top = windowHeight - float(y + height);
    bottom = top + float(height);
}

bool ViewArea::Contains(const QRTMathPoint2Df& pixel) const
{
    return !IsEmpty() && left < pixel.x && pixel.x < right && top < pixel.y && pixel.y < bottom;
}

QRTMathPoint2Df ViewArea::Clamp(const QRTMathPoint2Df& pixel) const
{
    // std::clamp requires left <= right and top <= bottom, so the area must not have a negative
    // size.
    return {std::clamp(pixel.x, left, right), std::clamp(pixel.y, top, bottom)};
}

QRTViewpoint* FindViewUnder(const QRTVizViewer& viewer, const QRTMathPoint2Df& pixel)
{
    const QRTSupport* const support = viewer.GetSupport();
    if (!support)
        return nullptr;
    // A null entry ends the search with null; views after it aren't asked.
    for (QRTViewpoint* const viewpoint : support->GetListOfViewpoint())
        if (!viewpoint || ViewArea(viewer, *viewpoint).Contains(pixel))
            return viewpoint;
    return nullptr;
}

QRTMathPoint2Df GetPixel(const QRTVizViewer& viewer, const QRTViewpoint& viewpoint, const QRTMathPointf& point)
{
    float width = 0, height = 0;
    viewer.GetGraphicSize(&width, &height);
    const QRTSupport* const support = viewer.GetSupport();
    QRTMathPoint2Df pixel;
    viewpoint.ComputePixelFromModel(point, pixel, width, height, viewer.GetMMInSupportUnit(),
                                    support ? support->GetRatioWH() : 1);
    return pixel;
}

QRT3DViewpoint::Ray GetRay(const QRTVizViewer& viewer, const QRT3DViewpoint& view, const QRTMathPoint2Df& pixel)
{
    const QRTSupport* const support = viewer.GetSupport();
    if (!support)
        return {};
    float width, height;
    viewer.GetGraphicSize(&width, &height);
    return view.ComputeRayFromPixel(pixel.x, pixel.y, width, height, support->GetRatioWH());
}

} // namespace QRTInternal
