/*
 * Writes the scale of a parallel view into a 2D overlay in front of it. A resized window or a
 * modified camera leads through Update to Refresh, which replaces the text by one for the height
 * now shown. The number itself is worked out only at drawing time, from the size of the picture
 * being drawn. Place sets the overlay's origin, both at the end of Refresh and for whoever calls
 * it as the overlay's WindowFit.
 */
#include "viewers/ScaleText.h"

#include "foundation/QRTRender.h"
#include "primitives2d/QRT2DAnnotationTextGP.h"
#include "reps2d/QRT2DAnnotationTextRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/l_QRTSupport.h"
#include "system/QRTUnicodeString.h"
#include "viewers/CornerPlace.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cmath>
#include <utility>

namespace QRTInternal {

namespace {

/// Says the scale of the picture that it stands in: a larger one, or one for paper, shows the same view at another.
class ScaleGP : public QRT2DAnnotationTextGP
{
public:
    /// `viewHeight`: pixels of the window; 0: all of them.
    ScaleGP(float shownHeight, int viewHeight)
        : QRT2DAnnotationTextGP({0, 0}, {}, QRTAnchorBottomRight, 0, 0, nullptr, nullptr),
          _shownHeight(shownHeight),
          _viewHeight(static_cast<float>(viewHeight))
    {}

    void ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport*) override
    {
        const QRTSupport& picture = *render.GetSupport();
        float width, height, zoom;
        picture.GetWidthAndHeight(width, height);
        picture.GetLetter()->GetZoomForDefaultSize(zoom);
        // Brings window pixels to the size of the picture: a view of 300 pixels counts 600 at a
        // zoom of 2. With 0 the full height of the picture stays.
        if (_viewHeight > 0)
            height = _viewHeight * zoom;
        constexpr float Origin[] = {0, 0};
        // Height over units per millimetre gives millimetres, and these over the shown height give
        // the scale: 800 pixels at 4 per millimetre, showing 100 model units, make 800 / (100 * 4)
        // = 2.
        const double scale = height / (_shownHeight * picture.GetMMInSupportUnit());
        render.ImmediateDraw2DAnnotationText(Origin, QRTUnicodeString::BuildFromNum(scale, "%.3g"),
                                             QRTAnchorBottomRight, 0, 0, nullptr, nullptr);
    }

private:
    const float _shownHeight, _viewHeight;
};

} // namespace

ScaleText::ScaleText(QRTViz3DViewer& viewer, QRT3DViewpoint& camera)
    : _viewer(viewer), _overlay(QRTMake<QRT2DViewpoint>())
{
    // Already runs Refresh, which needs the overlay; that is why the initializer list makes it.
    Follow(camera);
    _overlay->SetWindowFit(this);
    viewer.AddViewpoint(_overlay.Get(), QRTPlacedInFront);
    AddCallback(viewer.GetSupport(), QRTGraphicWindow::GRAPHICWINDOW_RESIZE(), &ScaleText::Update);
}

ScaleText::~ScaleText()
{
    // The overlay is counted by reference and could outlive this object, so it has to let go of
    // the pointer first.
    _overlay->SetWindowFit(nullptr);
    _viewer.RemoveViewpoint(_overlay.Get());
    if (_text)
        _text->Destroy();
}

void ScaleText::Follow(QRT3DViewpoint& camera)
{
    // Ends the old subscription while _camera still holds the camera that it belongs to.
    RemoveCallback(_subscription);
    _camera = QRTRef(&camera);
    _subscription = AddCallback(&camera, QRTViewpoint::VIEWPOINT_MODIFIED(), &ScaleText::Update);
    Refresh();
}

void ScaleText::Update(const char*, void*, QRTNotification*, void*, int)
{
    Refresh();
}

/// In model units; 0: the view has no scale.
float ScaleText::GetShownHeight() const
{
    // In perspective near things look larger than far ones, so no single scale holds.
    if (_camera->GetProjectionType() != QRTParallelProjection)
        return 0;
    const QRTSupport& window = *_viewer.GetSupport();
    constexpr float OnePixel = 1; // that shows it all
    return std::abs(_camera->GetMatrix().GetScaling() * _camera->GetFocusDistance()) *
           _camera->GetScaleFactor(OnePixel, OnePixel, window.GetMMInSupportUnit(), window.GetRatioWH());
}

void ScaleText::Refresh()
{
    // Empties _text at once, so that the early return below leaves no pointer to a destroyed text.
    if (QRT2DAnnotationTextRep* const former = std::exchange(_text, nullptr)) {
        _overlay->RemoveRep(former);
        former->Destroy();
    }
    const float shownHeight = GetShownHeight();
    if (!shownHeight)
        return;
    int x, y, viewWidth, viewHeight;
    _camera->GetGLViewport(x, y, viewWidth, viewHeight);
    // A viewport without width passes 0, which ScaleGP takes for the whole window.
    _text = new QRT2DAnnotationTextRep(new ScaleGP(shownHeight, viewWidth > 0 ? viewHeight : 0));
    _overlay->AddRep(_text);

    float width, height;
    _viewer.GetSupport()->GetWidthAndHeight(width, height);
    Place(*_overlay, width, height, 1);
}

void ScaleText::Place(QRTViewpoint& viewpoint, float width, float height, float scale) const
{
    const QRTSupport& window = *_viewer.GetSupport();
    const float pixelsPerMillimetre = window.GetMMInSupportUnit(), ratio = window.GetRatioWH();
    // The cast holds because only _overlay, a 2D viewpoint, gets this object as its window fit.
    auto& view = static_cast<QRT2DViewpoint&>(viewpoint);
    // Has to come before ComputeModelFromPixel, which must work with the framing for this size.
    view.Reframe(width, height, pixelsPerMillimetre, ratio);
    const QRTMathPoint2Df pixel = GetCornerPixel(width, *_camera, {65 * scale, 20 * scale});
    float x, y;
    view.ComputeModelFromPixel(pixel.x, pixel.y, x, y, width, height, pixelsPerMillimetre, ratio);
    view.SetOrigin({x, y});
}

} // namespace QRTInternal
