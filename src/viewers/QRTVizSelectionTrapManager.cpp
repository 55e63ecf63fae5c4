/*
 * Carries what the traps share, from the first press to the finished line. BeginTrap takes the
 * viewer and subscribes to it, the derived classes fill _pixels and call UpdateLastPoint to get
 * the matching _overlayPoints, and DrawOutline shows them on the viewer's overlay. CompleteTrap
 * clears this state and sends the points to the subscribers; the end of the viewer clears it too,
 * without sending. While _viewer is null, drawing does nothing.
 */
#include "viewers/QRTVizSelectionTrapManager.h"

#include "foundation/QRT2DRep.h"
#include "foundation/QRTRepPath.h"
#include "input/QRTViewerEvent.h"
#include "support/QRTGraphicWindow.h"
#include "system/As.h"
#include "viewers/QRTVizFreeHandSelectionTrap.h"
#include "viewers/QRTVizPolygonalSelectionTrap.h"
#include "viewers/QRTVizRectangularSelectionTrap.h"
#include "viewers/QRTVizViewer.h"
#include "viewers/ViewPixels.h"
#include "viewpoints/QRT2DViewpoint.h"

using namespace QRTInternal;

namespace {

constexpr QRTMathPoint2Df NoPosition = {-1, -1};

}

#include <utility>

QRTVizSelectionTrapManager::~QRTVizSelectionTrapManager()
{
    DestroyOutline();
}

// --- Steps -----------------------------------------------------------------------------------------------------------

int QRTVizSelectionTrapManager::Activate(QRTVizViewer* viewer, QRTViewerEvent*)
{
    // Points that are already there belong to an unfinished outline, which another press must not
    // restart.
    if (_pixels.empty())
        BeginTrap(viewer);
    return 0;
}

int QRTVizSelectionTrapManager::EndActivate(QRTViewerEvent*)
{
    return 0;
}

HRESULT QRTVizSelectionTrapManager::BeginTrap(QRTVizViewer* viewer)
{
    if (!viewer)
        return E_FAIL;
    _viewer = viewer;
    auto* const window = As<QRTGraphicWindow>(viewer->GetSupport());
    // An id of 0 means not subscribed, so beginning again doesn't subscribe twice.
    if (window && !_swapCallback)
        _swapCallback = AddCallback(window, QRTGraphicWindow::GRAPHICWINDOW_SWAP(),
                                    &QRTVizSelectionTrapManager::OnGraphicWindowSwap);
    if (!_viewerDestroyedCallback)
        _viewerDestroyedCallback =
            AddCallback(viewer, QRTVizViewer::VIEWER_DESTROYED(), &QRTVizSelectionTrapManager::OnViewerDestroyed);
    _isShown = 0;
    _last.position = NoPosition;
    return S_OK;
}

int QRTVizSelectionTrapManager::CompleteTrap(int send)
{
    const QRTRef<QRTVizSelectionTrapManager> held(this); // a subscriber may have enough of it
    // The event copies the points before ResetPoints clears them: corners (10, 20) and (110, 80)
    // go out as a count of 2 and the floats 10, 20, 110, 80.
    const auto event = QRTMake<QRTVizSelectionTrapManagerTRAP_COMPLETEDEvt>(
        int(_pixels.size()), _pixels.empty() ? nullptr : _pixels.front().Data());
    // The trap is idle before it tells anyone, so a subscriber may begin the next outline without
    // losing it to this cleanup.
    RemoveSubscriptions();
    ResetPoints();
    _last.position = NoPosition;
    _viewer = nullptr;
    if (send)
        DispatchCallbacks(TRAP_COMPLETED(), event.Get());
    return 0;
}

void QRTVizSelectionTrapManager::ResetPoints()
{
    _pixels.clear();
    _overlayPoints.clear();
}

void QRTVizSelectionTrapManager::RemoveSubscriptions()
{
    RemoveCallback(std::exchange(_swapCallback, 0));
    RemoveCallback(std::exchange(_viewerDestroyedCallback, 0));
}

HRESULT QRTVizSelectionTrapManager::UpdateLastPoint()
{
    if (!_viewer || _pixels.empty())
        return E_FAIL;
    // The view under the first point bounds the last one, so a drag into a neighbouring view stops
    // at the border. Where no view is found, the point stays as it is.
    if (const QRTViewpoint* const view = FindViewUnder(*_viewer, _pixels.front()))
        _pixels.back() = ViewArea(*_viewer, *view).Clamp(_pixels.back());
    // Just the last place is computed and the earlier ones keep theirs, so this must run after
    // each point that is added.
    _overlayPoints.resize(_pixels.size());
    _overlayPoints.back() = GetOverlayPoint(_pixels.back());
    return S_OK;
}

QRTMathPoint2Df QRTVizSelectionTrapManager::GetOverlayPoint(const QRTMathPoint2Df& pixel) const
{
    QRTMathPointf nearPoint, farPoint;
    _viewer->GetViewpointCoordinatesFromPixel(nearPoint, farPoint, *_viewer->GetOverlayViewpoint(), pixel.x, pixel.y);
    return {nearPoint.x, nearPoint.y};
}

QRTMouseEvent* QRTVizSelectionTrapManager::GetMouseEvent(QRTViewerEvent* event)
{
    return As<QRTMouseEvent>(event ? event->GetDeviceEvent() : nullptr);
}

bool QRTVizSelectionTrapManager::IsNear(const QRTMathPoint2Df& a, const QRTMathPoint2Df& b) const
{
    // The two distances count separately, limit included: with a size of 5, (10, 10) is near (15,
    // 5) but not (16, 10).
    const float size = _viewer ? float(_viewer->GetPickWindowSize()) : 1;
    return std::abs(a.x - b.x) <= size && std::abs(a.y - b.y) <= size;
}

// --- The outline -----------------------------------------------------------------------------------------------------

QRTGraphicAttributeSet QRTVizSelectionTrapManager::GetOutlineLook(unsigned lineType, unsigned color)
{
    QRTGraphicAttributeSet look;
    look.SetColor(color);
    look.SetLineType(lineType);
    return look;
}

/// Drawn over the picture without any, which nobody sees.
void QRTVizSelectionTrapManager::ShowOutline(QRT2DRep* outline)
{
    DestroyOutline();
    outline->SetHighlightMode(1, 0);
    _outline = outline;
    DrawOnOverlay(_outline, 1);
}

void QRTVizSelectionTrapManager::HideOutline()
{
    if (!_isShown)
        return;
    // Undrawn while the rep still exists, since the path is built from it.
    UndrawFromOverlay(_outline, 1);
    DestroyOutline();
}

void QRTVizSelectionTrapManager::EraseOutline()
{
    UndrawFromOverlay(_outline, 1);
}

HRESULT QRTVizSelectionTrapManager::DrawOnOverlay(QRTRep* rep, int furtive)
{
    const HRESULT result = ShowOnOverlay(&QRTVizViewer::DrawElement, rep, furtive);
    if (SUCCEEDED(result))
        _isShown = 1;
    return result;
}

HRESULT QRTVizSelectionTrapManager::UndrawFromOverlay(QRTRep* rep, int furtive)
{
    return ShowOnOverlay(&QRTVizViewer::UndrawElement, rep, furtive);
}

// Drawing and undrawing build the same path, from the overlay view to the rep, so that one can
// take back what the other showed.
HRESULT QRTVizSelectionTrapManager::ShowOnOverlay(void (QRTVizViewer::*show)(QRTRepPath&), QRTRep* rep, int furtive)
{
    if (!_viewer || !rep)
        return E_FAIL;
    QRTRepPath path(_viewer->GetOverlayViewpoint());
    path.AddRep(*rep);
    path.SetFurtive(furtive);
    (_viewer->*show)(path);
    return S_OK;
}

void QRTVizSelectionTrapManager::DestroyOutline()
{
    if (QRT2DRep* const outline = std::exchange(_outline, nullptr))
        outline->Destroy();
}

/// A new frame has drawn over the outline.
void QRTVizSelectionTrapManager::OnGraphicWindowSwap(const char*, void*, QRTNotification*, void*, int)
{
    // It needs no undrawing, then, and is made anew from the current points, unless no position
    // has been accepted yet.
    DestroyOutline();
    if (_last.position.x != NoPosition.x && _last.position.y != NoPosition.y)
        DrawOutline();
}

void QRTVizSelectionTrapManager::OnViewerDestroyed(const char*, void*, QRTNotification*, void*, int)
{
    // Comes while _viewer is still set, since undrawing goes through it, and before the rep is
    // destroyed.
    EraseOutline();
    RemoveSubscriptions();
    DestroyOutline();
    ResetPoints();
    _viewer = nullptr;
}

QRTVizSelectionTrapManager* QRTVizCreateSelectionTrap(int style)
{
    switch (style) {
    case 1:
        return new QRTVizRectangularSelectionTrap;
    case 2:
        return new QRTVizPolygonalSelectionTrap;
    case 3:
        return new QRTVizFreeHandSelectionTrap;
    }
    return nullptr;
}
