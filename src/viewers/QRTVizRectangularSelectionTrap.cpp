/*
 * A press fixes one corner of a rectangle, each drag step moves the opposite one and redraws, and
 * the release hands both corners to CompleteTrap. The corners stand in the inherited _pixels,
 * which is empty until the press, and UpdateLastPoint turns them into the overlay points that
 * DrawOutline needs. The camera is locked from press to release.
 */
#include "viewers/QRTVizRectangularSelectionTrap.h"

#include "navigation/QRT2DViewpointEditor.h"
#include "navigation/QRT3DViewpointEditor.h"
#include "primitives2d/QRT2DRectangleGP.h"
#include "reps2d/QRT2DCustomRep.h"
#include "viewers/QRTVizViewer.h"

int QRTVizRectangularSelectionTrap::BeginManipulate(QRTViewerEvent* event)
{
    if (_viewer) {
        constexpr int AllMoves =
            QRTViewpointEditor::LockZoom | QRTViewpointEditor::LockRotation | QRTViewpointEditor::LockTranslation;
        _editors.Lock(_viewer->Get2DViewpointEditor(), AllMoves);
        _editors.Lock(_viewer->Get3DViewpointEditor(), AllMoves);
    }
    if (const QRTMouseEvent* const mouse = GetMouseEvent(event)) {
        _pixels = {mouse->position};
        UpdateLastPoint();
    }
    return 0;
}

int QRTVizRectangularSelectionTrap::Manipulate(QRTViewerEvent* event)
{
    const QRTMouseEvent* const mouse = GetMouseEvent(event);
    if (!mouse || _pixels.empty())
        return 0;
    // The press left one point: the first step appends the second, and later steps overwrite it.
    _pixels.resize(2);
    _pixels[1] = mouse->position;
    if (SUCCEEDED(UpdateLastPoint()))
        DrawOutline();
    _last.position = mouse->position;
    return 0;
}

int QRTVizRectangularSelectionTrap::EndManipulate(QRTViewerEvent* event)
{
    _editors.Unlock();
    // Without a drag step nothing is shown, and a plain click completes with its single point.
    if (_isShown) {
        HideOutline();
        const QRTMouseEvent* const mouse = GetMouseEvent(event);
        if (mouse && !_pixels.empty()) {
            _pixels.resize(2);
            _pixels[1] = mouse->position;
        }
    }
    CompleteTrap(1);
    return 0;
}

void QRTVizRectangularSelectionTrap::DrawOutline()
{
    if (!_viewer || _overlayPoints.size() < 2)
        return;
    auto* const rectangle = new QRT2DRectangleGP(_overlayPoints[0].Data(), _overlayPoints[1].Data(), 0);
    ShowOutline(new QRT2DCustomRep(rectangle, GetOutlineLook()));
}
