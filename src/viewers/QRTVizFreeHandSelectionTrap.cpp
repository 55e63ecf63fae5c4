/*
 * Collects the mouse path of one drag as a polygon. The press starts the list, each move that goes
 * far enough adds a point and redraws the curve, and the release takes the outline away and
 * completes the trap.
 */
#include "viewers/QRTVizFreeHandSelectionTrap.h"

#include "primitives2d/QRT2DLineGP.h"
#include "reps2d/QRT2DCustomRep.h"

int QRTVizFreeHandSelectionTrap::BeginManipulate(QRTViewerEvent* event)
{
    if (const QRTMouseEvent* const mouse = GetMouseEvent(event)) {
        _pixels = {mouse->position};
        UpdateLastPoint();
    }
    return 0;
}

int QRTVizFreeHandSelectionTrap::Manipulate(QRTViewerEvent* event)
{
    const QRTMouseEvent* const mouse = GetMouseEvent(event);
    // _last.position changes only when a point is kept, so a slow drag still adds one once its
    // small steps sum up.
    if (!mouse || _pixels.empty() || !_viewer || IsNear(mouse->position, _last.position))
        return 0;
    _pixels.push_back(mouse->position);
    if (SUCCEEDED(UpdateLastPoint()))
        DrawOutline();
    _last.position = mouse->position;
    return 0;
}

int QRTVizFreeHandSelectionTrap::EndManipulate(QRTViewerEvent* event)
{
    if (_isShown) {
        HideOutline();
        const QRTMouseEvent* const mouse = GetMouseEvent(event);
        if (mouse && !_pixels.empty() && _viewer && !IsNear(mouse->position, _last.position))
            _pixels.push_back(mouse->position);
    }
    // Runs even if no curve was shown, so a mere click completes the trap too.
    CompleteTrap(1);
    return 0;
}

void QRTVizFreeHandSelectionTrap::DrawOutline()
{
    if (!_viewer || _overlayPoints.empty())
        return;
    auto* const curve = new QRT2DLineGP(_overlayPoints.data(), int(_overlayPoints.size()), 1, QRT2DLineGP::Polyline);
    ShowOutline(new QRT2DCustomRep(curve, GetOutlineLook()));
}
