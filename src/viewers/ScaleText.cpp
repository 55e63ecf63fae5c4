#include "viewers/ScaleText.h"

#include "reps2d/QRT2DAnnotationTextRep.h"
#include "support/QRTGraphicWindow.h"
#include "system/QRTUnicodeString.h"
#include "viewers/CornerPlace.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cmath>
#include <utility>

namespace QRTInternal {

ScaleText::ScaleText(QRTViz3DViewer& viewer, QRT3DViewpoint& camera)
    : _viewer(viewer), _overlay(QRTMake<QRT2DViewpoint>())
{
    Follow(camera);
    viewer.AddViewpoint(_overlay.Get(), QRTPlacedInFront);
    AddCallback(viewer.GetSupport(), QRTGraphicWindow::GRAPHICWINDOW_RESIZE(), &ScaleText::Update);
}

ScaleText::~ScaleText()
{
    _viewer.RemoveViewpoint(_overlay.Get());
    if (_text)
        _text->Destroy();
}

void ScaleText::Follow(QRT3DViewpoint& camera)
{
    RemoveCallback(_subscription);
    _camera = QRTRef(&camera);
    _subscription = AddCallback(&camera, QRTViewpoint::VIEWPOINT_MODIFIED(), &ScaleText::Update);
    Refresh();
}

void ScaleText::Update(const char*, void*, QRTNotification*, void*, int)
{
    Refresh();
}

float ScaleText::GetScale() const
{
    if (_camera->GetProjectionType() != QRTParallelProjection)
        return 0;
    const QRTSupport& window = *_viewer.GetSupport();
    int x, y, viewWidth, viewHeight;
    _camera->GetGLViewport(x, y, viewWidth, viewHeight);
    float width, height;
    window.GetWidthAndHeight(width, height);
    if (viewWidth > 0 && viewHeight > 0) {
        width = viewWidth;
        height = viewHeight;
    }
    const float pixelsPerMillimetre = window.GetMMInSupportUnit();
    const float pixel = std::abs(_camera->GetMatrix().GetScaling() * _camera->GetFocusDistance()) *
                        _camera->GetScaleFactor(width, height, pixelsPerMillimetre, window.GetRatioWH());
    return pixel ? 1 / (pixel * pixelsPerMillimetre) : 0;
}

void ScaleText::Refresh()
{
    if (QRT2DAnnotationTextRep* const former = std::exchange(_text, nullptr)) {
        _overlay->RemoveRep(former);
        former->Destroy();
    }
    const float scale = GetScale();
    if (!scale)
        return;
    constexpr float Origin[] = {0, 0};
    _text = new QRT2DAnnotationTextRep(Origin, QRTUnicodeString::BuildFromNum(double(scale), "%.3g"),
                                       QRTAnchorBottomRight, 0, 0, nullptr, nullptr);
    _overlay->AddRep(_text);

    const QRTSupport& window = *_viewer.GetSupport();
    ReframeFor(window, *_overlay);
    const QRTMathPoint2Df pixel = GetCornerPixel(window, *_camera, 65, 20);
    float width, height;
    window.GetWidthAndHeight(width, height);
    float x, y;
    _overlay->ComputeModelFromPixel(pixel.x, pixel.y, x, y, width, height, window.GetMMInSupportUnit(),
                                    window.GetRatioWH());
    _overlay->SetOrigin({x, y});
}

} // namespace QRTInternal
