/*
 * Brackets the time in which a context menu or a drag from the host has the mouse. _isBusy goes up
 * when either begins and down when it ends, and a closed menu or a drop then elects the
 * manipulator under the cursor anew. During a drag, each move stores the cursor and lets
 * FindDraggedOverAgent tell the manipulators whether the drag enters, stays over or leaves them.
 * _draggedOver carries the present one from step to step.
 */
#include "command/QRTDragNotification.h"
#include "input/QRTButtonEvent.h"
#include "input/QRTViewerEvent.h"
#include "system/QRTRef.h"
#include "viewers/QRTManipulator.h"
#include "viewers/QRTMouseDevice.h"
#include "viewers/QRTVizViewer.h"
#include "viewers/QRTVue.h"

#include <utility>

// Context menus, and what is dragged over a view and dropped there.

namespace {

enum DragKind : std::intptr_t { DragStarts = 1, DragMoves, DragLeaves, Drop };

} // namespace

void QRTMouseDevice::InterpretContextEvent(QRTCommand*, QRTNotification* event, void*, int isOpen)
{
    if (!event)
        return;
    // Holds the viewer until the call returns, because menu and manipulator code runs below;
    // _viewer itself is tested again after such calls.
    const QRTRef<QRTVizViewer> viewer(_viewer);
    QRTVue::SetInteractiveState(QRTVueIdle);
    if (isOpen == 1) {
        if (_pointed && _viewer && _state == QRTMouseIdle) {
            _viewer->DoPickNextTime();
            CheckPointed();
        }
        if (!_pointed || !_viewer)
            return;
        _isBusy = true; // before the menu, which may end inside the call
        _viewer->DoPickNextTime();
        _viewer->Context(_pointed, this);
        return;
    }
    bool isOutside = false;
    if (_viewer) { // the mouse has moved since, and may have left the window
        int x = 0, y = 0;
        float width = 0, height = 0;
        _viewer->GetMousePosition(&x, &y);
        _viewer->GetGraphicSize(&width, &height);
        SetCurrentEventMousePoint(static_cast<float>(x), static_cast<float>(y));
        // The far edges count as outside: in a window 800 wide, x = 799 is inside and x = 800 is
        // not.
        isOutside = x < 0 || y < 0 || _mouse.position.x >= width || _mouse.position.y >= height;
        if (_pointed)
            _viewer->EndContext(_pointed, this);
        // _pointed is tested a second time because EndContext has run in between.
        if (_pointed && _pointed->GetInteractiveState() != QRTManipPreactivated) // as it is where nobody shows menus
            _pointed = nullptr;
    }
    _isBusy = false;
    if (_viewer)
        _viewer->DoPickNextTime();
    if (isOutside)
        Leave();
    else
        ElectionManipulator(0);
}

void QRTMouseDevice::DragAndDropInformation(QRTCommand*, QRTNotification* event, void* kind)
{
    const QRTRef<QRTVizViewer> viewer(_viewer);
    if (_driven && _driven->GetInteractiveState() != QRTManipIdle) {
        // State and button are reset before EndManipulate, so code that it calls already finds the
        // device idle.
        _state = QRTMouseIdle;
        _button = QRTButtonEvent::NoButton;
        if (_viewer)
            _viewer->EndManipulate(_driven, this);
    }
    // The pointer's value is itself the number of the step, from 1 to 4; it is not dereferenced.
    const auto step = static_cast<DragKind>(reinterpret_cast<std::intptr_t>(kind));
    if (step == DragStarts) {
        _isBusy = true;
        return;
    }
    if (step != DragMoves && step != DragLeaves && step != Drop)
        return;
    if (event && event->IsAKindOf(QRTDragNotification::MetaObject())) {
        const auto& drag = *static_cast<const QRTDragNotification*>(event);
        SetCurrentEventMousePoint(static_cast<float>(drag.GetX()), static_cast<float>(drag.GetY()));
    }
    if (_viewer)
        _viewer->DoPickNextTime();
    if (step == DragMoves) {
        FindDraggedOverAgent(event, 0);
        return;
    }
    _isBusy = false;
    // The member is emptied before the manipulator is called, so nothing that runs inside
    // EndPreDrop or Drop still finds it there.
    QRTManipulator* const left = _event ? std::exchange(_draggedOver, nullptr) : nullptr;
    if (step == DragLeaves) {
        if (left)
            left->EndPreDrop(_event, event, nullptr);
        return;
    }
    if (!_viewer)
        return;
    if (left)
        left->Drop(_event, event, nullptr);
    _viewer->DoPickNextTime();
    ElectionManipulator(0);
}

QRTManipulator* QRTMouseDevice::FindDraggedOverAgent(QRTNotification* event, int mode)
{
    const QRTRef<QRTVizViewer> viewer(_viewer);
    QRTManipulator* const found = _viewer ? Choose(mode) : nullptr;
    // The new manipulator is stored before the old one is told. On the way from A to B, A gets
    // EndPreDrop and then B gets BeginPreDrop; the next move over B gives PreDrop.
    QRTManipulator* const former = std::exchange(_draggedOver, found);
    if (!_event || !_viewer)
        return found;
    if (found && found == former) {
        found->PreDrop(_event, event, nullptr);
        return _draggedOver;
    }
    if (former)
        former->EndPreDrop(_event, event, nullptr);
    // Reads the member, not found: EndPreDrop may have led to ForgetDraggedOver, which clears it.
    if (_draggedOver)
        _draggedOver->BeginPreDrop(_event, event, nullptr);
    return _draggedOver;
}

void QRTMouseDevice::ForgetDraggedOver(const QRTManipulator* manipulator)
{
    if (_draggedOver == manipulator)
        _draggedOver = nullptr;
}
