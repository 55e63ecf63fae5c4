/*
 * Shows the 2D main viewpoint in a window and converts between its pixels and the model. Framing
 * and conversions take a fresh `Window` of sizes and ratios and hand it to the viewpoint, which
 * does the arithmetic. Changes of the viewpoint come back through ViewpointChanged, which sets the
 * drawing quality and decides what is saved. Once SetPlane has been called, the same changes also
 * move the 3D camera, so that it stays square to the plane.
 */
#include "viewers/QRTViz2DViewer.h"

#include "geometry/QRT2DBoundingBox.h"
#include "mathematics/QRTMathPlane.h"
#include "mathematics/QRTMathVector.h"
#include "navigation/QRT2DViewpointEditor.h"
#include "support/QRTGraphicWindow.h"
#include "viewers/ViewpointChange.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace QRTInternal;

namespace {

/// What conversions between pixels and the model need to know of the window.
struct Window
{
    // A snapshot of the window's measures. Make a new one for each computation, since a resize
    // does not reach it.
    explicit Window(const QRTSupport& support)
        : pixelsPerMillimetre(support.GetMMInSupportUnit()), ratio(support.GetRatioWH())
    {
        support.GetWidthAndHeight(width, height);
    }

    QRTMathPoint2Df GetModelPoint(const QRT2DViewpoint& viewpoint, const QRTMathPoint2Df& pixel) const
    {
        QRTMathPoint2Df point;
        viewpoint.ComputeModelFromPixel(pixel.x, pixel.y, point.x, point.y, width, height, pixelsPerMillimetre, ratio);
        return point;
    }

    float width, height;
    const float pixelsPerMillimetre, ratio;
};

struct Box
{
    float xMin, xMax, yMin, yMax;

    // With 0 to 10 in x here, another box of 5 to 20 cuts at 5. A box that surrounds this one on
    // all sides does not cut it, and sides that merely coincide do not count.
    bool IsCutBy(const Box& other) const ///< a side of the other one, made longer, crosses this one
    {
        const auto isBetween = [](float low, float value, float high) { return low < value && value < high; };
        return isBetween(xMin, other.xMin, xMax) || isBetween(xMin, other.xMax, xMax) ||
               isBetween(yMin, other.yMin, yMax) || isBetween(yMin, other.yMax, yMax);
    }
    void Add(const Box& other)
    {
        xMin = std::min(xMin, other.xMin);
        xMax = std::max(xMax, other.xMax);
        yMin = std::min(yMin, other.yMin);
        yMax = std::max(yMax, other.yMax);
    }
};

} // namespace

QRTViz2DViewer::QRTViz2DViewer(const QRTString& name, int width, int height, std::uint32_t style)
    : QRTVizViewer(name, width, height, style)
{
    QRTVizViewer::SetMainViewpoint(_main2DViewpoint);
    FollowChanges(*this, *_main2DViewpoint, &QRTViz2DViewer::ViewpointChanged);
}

QRTViz2DViewer::~QRTViz2DViewer()
{
    // Told first, while the editor and its viewpoint are still there.
    TellDestroyed();
    if (_editor) {
        // The editor lets go of the viewer before it is handed over for deletion, so that it keeps
        // no pointer to a viewer that is ending.
        _editor->SetVizViewer(nullptr);
        QRTCommandDeletion(_editor); // its notification may be what ends the viewer
    }
}

void QRTViz2DViewer::Create(CWnd* parent)
{
    QRTVizViewer::Create(parent);
    // Without local transformation the viewer makes no editor of its own, and `_editor` stays
    // null. The flag has to be set before Create.
    if (!_localTransformation)
        return;
    _editor = new QRT2DViewpointEditor("Default2DViewpointEditor", *_main2DViewpoint, QRT2DViewpointEditor::Standard2D);
    QRTVizViewer::SetViewpointEditor(_main2DViewpoint, _editor);
    SetMainViewpoint(_main2DViewpoint);
}

void QRTViz2DViewer::RestoreLastMainViewpoint()
{
    // Falls back to the viewer's own sheet when there was no earlier main viewpoint.
    SetMainViewpoint(_lastMainViewpoint ? _lastMainViewpoint : _main2DViewpoint);
}

void QRTViz2DViewer::ViewpointChanged(const char*, void*, QRTNotification*, void* data, int)
{
    if (!GetSupport())
        return;
    const ViewpointChange change = GetChange(data);
    // Between Started and Stopped the steps of a movement are not saved one by one. Stopped turns
    // saving on again, so a later change from outside a movement is saved.
    if (change == ViewpointChange::Modified) {
        if (_savesOnModify2D)
            SaveChangedViewpoint();
        return;
    }
    UseQuality(*this, change == ViewpointChange::Started);
    _savesOnModify2D = change == ViewpointChange::Stopped;
}

// --- Framing -----------------------------------------------------------------------------------------------------------

void QRTViz2DViewer::ReframeOn(float xMin, float xMax, float yMin, float yMax)
{
    if (!GetSupport())
        return;
    const Window window(*GetSupport());
    JoinUnseenSteps();
    _main2DViewpoint->ReframeOn(xMin, xMax, yMin, yMax, window.width, window.height, window.pixelsPerMillimetre,
                                window.ratio);
}

/// The other views of the window are part of the picture where they reach over the edge of the main one. Those without
/// content have no place, nor does the overlay, whose units are pixels.
void QRTViz2DViewer::ReframeAllViewpoints()
{
    if (!GetSupport())
        return;
    const Window window(*GetSupport());
    _main2DViewpoint->Reframe(window.width, window.height, window.pixelsPerMillimetre, window.ratio);
    // Two opposite corners of the window in model units. Their order depends on the direction of
    // the axes, hence the minimum and maximum below.
    const QRTMathPoint2Df a = window.GetModelPoint(*_main2DViewpoint, {0, 0}),
                          b = window.GetModelPoint(*_main2DViewpoint, {window.width, window.height});
    Box shown = {std::min(a.x, b.x), std::max(a.x, b.x), std::min(a.y, b.y), std::max(a.y, b.y)};
    for (const VP_token* const token : GetViewpointEditionList()) {
        // The test for 3D also makes the cast below valid.
        if (token->viewpoint->Is3D() || token->viewpoint == GetOverlayViewpoint())
            continue;
        const QRT2DBoundingBox content = static_cast<const QRT2DViewpoint*>(token->viewpoint)->GetBoundingBox();
        if (!content.HasFinitePart())
            continue;
        Box box;
        content.GetParameter(&box.xMin, &box.xMax, &box.yMin, &box.yMax);
        // The box grows as the list goes on, so a view that misses the first box may still cut the
        // larger one. With 0 to 10 shown, a view of 8 to 20 extends it to 20, and then one of 15
        // to 30 extends it to 30.
        if (shown.IsCutBy(box))
            shown.Add(box);
    }
    ReframeOn(shown.xMin, shown.xMax, shown.yMin, shown.yMax);
}

void QRTViz2DViewer::GetViewport(float& xMin, float& xMax, float& yMin, float& yMax) const
{
    // Without a window the four results keep what the caller had in them.
    if (!GetSupport())
        return;
    const Window window(*GetSupport());
    // Both corners handed over are the middle of the window, such as 400, 300 in one of 800 by
    // 600. The viewpoint makes its viewport from them, and the limits are then read from there.
    const float x = window.width / 2, y = window.height / 2;
    _main2DViewpoint->CreateViewportFrom(x, y, x, y, window.width, window.height, window.pixelsPerMillimetre,
                                         window.ratio);
    static_cast<const QRT2DViewport*>(_main2DViewpoint->QRTViewpoint::GetViewport())
        ->GetParameter(&xMin, &xMax, &yMin, &yMax);
}

QRT2DBoundingBox QRTViz2DViewer::GetGlobal2DBoundingBox() const
{
    return _main2DViewpoint->GetBoundingBox();
}

QRTMathPoint2Df QRTViz2DViewer::GetPixelCoordinates(const QRTMathPoint2Df& point) const
{
    QRTMathPoint2Df pixel;
    // Without a window there is no scale to convert with, and the result is a default point.
    if (GetSupport()) {
        const Window window(*GetSupport());
        _main2DViewpoint->ComputePixelFromModel(point.x, point.y, pixel.x, pixel.y, window.width, window.height,
                                                window.pixelsPerMillimetre, window.ratio);
    }
    return pixel;
}

QRTMathPoint2Df QRTViz2DViewer::GetModelCoordinates(const QRTMathPoint2Df& pixel) const
{
    return GetSupport() ? Window(*GetSupport()).GetModelPoint(*_main2DViewpoint, pixel) : QRTMathPoint2Df();
}

// --- A plane in space --------------------------------------------------------------------------------------------------

void QRTViz2DViewer::SetPlane(const QRTMathPlane& plane)
{
    // Subscribes with the first plane only. A later plane just replaces the former one, as a
    // second subscription would update the camera twice for each change.
    if (!_plane) {
        AddCallback(_main2DViewpoint, QRTViewpoint::VIEWPOINT_MODIFIED(), &QRTViz2DViewer::Update3DMainViewpoint);
        if (GetSupport())
            AddCallback(GetSupport(), QRTGraphicWindow::GRAPHICWINDOW_RESIZE(), &QRTViz2DViewer::Update3DMainViewpoint);
    }
    // Has to be set before the update, which reads the plane without a test for null.
    _plane = std::make_unique<const QRTMathPlane>(plane);
    Update3DMainViewpoint(nullptr, nullptr, nullptr, nullptr, 0);
}

/// The 3D view looks squarely at the plane from outside of its scene. What lies in the plane is seen where the drawing has
/// it.
void QRTViz2DViewer::Update3DMainViewpoint(const char*, void*, QRTNotification*, void*, int)
{
    QRT3DViewpoint& camera = *_main3DViewpoint;
    // An empty scene has no radius; 1 then keeps the camera off the plane and its focus above 0.
    const float radius = camera.GetBoundingSphere().GetRadius(), distance = radius > 0 ? radius : 1;
    // These two serve as long as there is no window to measure.
    QRTMathPoint2Df middle = _main2DViewpoint->GetOrigin();
    float zoom = _main2DViewpoint->GetZoom();
    if (GetSupport()) {
        const Window window(*GetSupport());
        middle = window.GetModelPoint(*_main2DViewpoint, {window.width / 2, window.height / 2});
        const float top = window.GetModelPoint(*_main2DViewpoint, {window.width / 2, 0}).y;
        // If the view reaches 50 units from its middle to its top, the zoom is 1 / 50 = 0.02. The
        // absolute value makes this independent of the direction of y.
        zoom = 1 / std::abs(top - middle.y); // half the height of the view
    }
    const QRTMathDirectionf x(_plane->GetFirstDirection()), y(_plane->GetSecondDirection()),
        normal(_plane->GetNormal());
    camera.SetProjectionType(QRTParallelProjection);
    camera.BeginModification();
    // The middle of the drawing, measured along the plane's two directions, is the point looked
    // at. The camera stands off it along the normal, looks back against the normal and has the
    // second direction up.
    camera.Set(QRTMathPointf(_plane->GetOrigin()) + x * middle.x + y * middle.y + normal * distance, -normal, y);
    camera.SetFocus(distance);
    camera.SetZoom(zoom);
    camera.EndModification(1);
}
