/*
 * Draws a cross of lines at the point a camera turns about, with a size that is worked out anew at
 * each draw. The constructor takes the axes from the viewer, SetScreenPosition stores where the
 * centre appears, and ImmediateDraw finds the model point for it.
 */
#include "navigation/QRT3DTargetMarkerGP.h"

#include "foundation/QRTRender.h"
#include "navigation/CameraFrame.h"
#include "primitives3d/QRT3DLineGP.h"
#include "viewers/QRTViz3DViewer.h"

QRT3DTargetMarkerGP::QRT3DTargetMarkerGP(const QRTViz3DViewer* viewer)
{
    if (!viewer)
        return;
    _vertical = viewer->GetVertical();
    _north = viewer->GetNorth();
}

void QRT3DTargetMarkerGP::SetScreenPosition(float x, float y)
{
    _x = x;
    _y = y;
}

void QRT3DTargetMarkerGP::ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport*)
{
    if (!viewpoint || !viewpoint->Is3D())
        return;
    const QRT3DViewpoint& view = static_cast<const QRT3DViewpoint&>(*viewpoint);
    // Exactly in the middle the target itself will do; elsewhere the point comes from the ray
    // through the pixel.
    const bool isStraightAhead = _x == 0.5f && _y == 0.5f && !view.IsProjectionDirection();
    const QRTMathPointf target = isStraightAhead ? view.GetTarget() : ComputeFocusPlanePoint(render, view);

    constexpr float Size = 50; // pixels
    const float size = Size * render.GetPixelFromModelRatio(target);
    const QRTMathVectorf vertical = _vertical * size, north = _north * size;
    const QRTMathVectorf east = QRTMathDirectionf(_north ^ _vertical) * size;
    // Each two points are one segment. The horizontal arms leave the centre free, by 18.5 of 50
    // pixels, but the north arm comes as near as 7.5, which tells it from the others.
    const QRTMathVectorf ends[10] = {vertical, vertical * -0.37f, -north, north * -0.37f, north, north * 0.15f,
                                     -east,    east * -0.37f,     east,   east * 0.37f};

    // Makes the target the origin, since the ends are relative to it.
    QRTRender* const there = render.PushMatrix(QRT4x4Matrix(QRTMathVectorf(target)));
    if (!there)
        return;
    there->ImmediateDraw3DLine(ends[0].Data(), 10, QRT3DLineGP::Segments, TessFlag{});
    render.PopMatrix(there);
}

QRTMathPointf QRT3DTargetMarkerGP::ComputeFocusPlanePoint(const QRTRender& render, const QRT3DViewpoint& view) const
{
    float width, height;
    render.GetWidthAndHeight(width, height);
    // Cut to a whole pixel: 0.5 of 801 gives 400.
    const float x = static_cast<float>(static_cast<int>(width * _x)),
                y = static_cast<float>(static_cast<int>(height * _y));
    return GetPointAhead(view, view.ComputeRayFromPixel(x, y, width, height, render.GetPixelRatioWH()),
                         view.GetFocusDistance());
}
