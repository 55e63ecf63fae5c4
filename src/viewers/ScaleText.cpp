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
    _overlay->SetWindowFit(this);
    viewer.AddViewpoint(_overlay.Get(), QRTPlacedInFront);
    AddCallback(viewer.GetSupport(), QRTGraphicWindow::GRAPHICWINDOW_RESIZE(), &ScaleText::Update);
}

ScaleText::~ScaleText()
{
    _overlay->SetWindowFit(nullptr);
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

    float width, height;
    _viewer.GetSupport()->GetWidthAndHeight(width, height);
    Place(*_overlay, width, height);
}

void ScaleText::Place(QRTViewpoint& viewpoint, float width, float height) const
{
    const QRTSupport& window = *_viewer.GetSupport();
    const float pixelsPerMillimetre = window.GetMMInSupportUnit(), ratio = window.GetRatioWH();
    auto& view = static_cast<QRT2DViewpoint&>(viewpoint);
    view.Reframe(width, height, pixelsPerMillimetre, ratio);
    const QRTMathPoint2Df pixel = GetCornerPixel(width, *_camera, 65, 20);
    float x, y;
    view.ComputeModelFromPixel(pixel.x, pixel.y, x, y, width, height, pixelsPerMillimetre, ratio);
    view.SetOrigin({x, y});
}

} // namespace QRTInternal
