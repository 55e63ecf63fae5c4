/*
 * Turns a navigation mode into a table of gesture handlers and carries out gestures such as
 * seeking, flying and framing an area. SetMode refills _actions by way of Bind, and the entries
 * then serve the mouse and key events of a gesture. A flight rewrites some of them under way, and
 * EndManipulate calls SetMode again to put the ordinary ones back. Framing runs from StartZoomArea
 * through DriveZoomArea to StopZoomArea, which share _zoomArea and end in an animated move to a
 * new viewpoint.
 */
#include "navigation/QRTBasic3DViewpointEditor.h"

#include "navigation/CameraFrame.h"
#include "navigation/QRTFlyGlider.h"
#include "navigation/QRTSpaceExamine.h"
#include "navigation/ZoomArea.h"
#include "viewers/QRTVizViewer.h"
#include "viewers/ViewPixels.h"
#include "viewers/ZoomTarget.h"

#include <algorithm>
#include <cmath>

// The modes, and the gestures that are not moves of every 3D editor.

using namespace QRTInternal;
using Editor = QRTBasic3DViewpointEditor;
using Mode = QRTBasic3DViewpointEditorMode;

QRTBasic3DViewpointEditor::QRTBasic3DViewpointEditor(const QRTString& name, QRT3DViewpoint& viewpoint, Mode mode)
    : QRT3DViewpointEditor(name, viewpoint), _mode(mode)
{
    Editor::SetMode(mode);
}

// Defined here because destroying the unique_ptr needs the whole ZoomArea, which the header merely
// declares.
QRTBasic3DViewpointEditor::~QRTBasic3DViewpointEditor() = default;

void QRTBasic3DViewpointEditor::Activate(QRTNotification* event)
{
    QRT3DViewpointEditor::Activate(event);
    const Action& drag = _actions[DragAction];
    // The later modes bind several gestures or none, so no single cursor and message could stand
    // for them.
    if (_mode > Mode::Tilt || !drag.start)
        return;
    SetCursor(drag.cursor);
    SetMessage(drag.message + ForDrag, 0, 0, 0);
}

void QRTBasic3DViewpointEditor::BeginManipulate(QRTNotification* event)
{
    QRT3DViewpointEditor::BeginManipulate(event);
    if (_mode == Mode::Walk)
        LockHorizontal();
}

/// A flight has bound other handlers meanwhile.
void QRTBasic3DViewpointEditor::EndManipulate(QRTNotification* event)
{
    QRT3DViewpointEditor::EndManipulate(event);
    // Has to follow the base call: while IsManipulating holds, SetMode returns at once for an
    // unchanged mode.
    SetMode(GetMode());
}

void QRTBasic3DViewpointEditor::BreakOff()
{
    // Dropped without Release or StopZoomArea, so a gesture broken off frames nothing.
    _zoomArea.reset();
    QRT3DViewpointEditor::BreakOff();
}

// --- Modes -----------------------------------------------------------------------------------------------------------

void QRTBasic3DViewpointEditor::Bind(ActionPlace place, const MouseHandlers& handlers, int message,
                                     QRTVizCursor::QRTVizStyle cursor)
{
    // The casts are needed since a pointer to a member of a derived class does not convert to one
    // of its base by itself, and they hold as long as the handlers are called on an editor of this
    // class. The key handler goes before the stop handler here, unlike in MouseHandlers.
    _actions[place] = {static_cast<MouseHandler>(handlers.start),
                       static_cast<MouseHandler>(handlers.drive),
                       static_cast<KeyHandler>(handlers.key),
                       static_cast<MouseHandler>(handlers.stop),
                       message,
                       cursor};
}

void QRTBasic3DViewpointEditor::SetMode(Mode mode)
{
    constexpr MouseHandlers Turn{&Editor::StartRotate, &Editor::DriveRotate, &Editor::StopRotate, &Editor::KeyRotate};
    constexpr MouseHandlers TurnAboutAxis{&Editor::StartRotate, &Editor::DriveAxisRotate, &Editor::StopRotate,
                                          &Editor::KeyRotate};
    constexpr MouseHandlers ZoomInAndOut{&Editor::StartAndDisplayTarget, &Editor::DriveZoom, &Editor::StopAndHideTarget,
                                         &Editor::KeyZoom};
    constexpr MouseHandlers PanAround{&Editor::StartAndDisplayTarget, &Editor::MouseTranslate,
                                      &Editor::StopAndHideTarget, &Editor::KeyboardTranslate};
    constexpr MouseHandlers LookAround{&Editor::StartAndDisplayTarget, &Editor::DriveTilt,
                                       &Editor::StopAndHideAndPickTarget};
    constexpr MouseHandlers FrameArea{&Editor::StartZoomArea, &Editor::DriveZoomArea, &Editor::StopZoomArea};
    constexpr MouseHandlers Place{&Editor::StartViewpointDefinition, &Editor::DriveViewpointDefinition,
                                  &Editor::StopViewpointDefinition};

    if (IsManipulating()) {
        // Binding the same mode again now would undo what StartAnimation has changed for the
        // running flight.
        if (mode == _mode)
            return;
        Editor::BreakOff(); // its handlers are those of the former mode
    }
    _mode = mode;
    InitActionPointers();
    bool marksTarget = true, isLevel = false;
    switch (mode) {
    case Mode::Rotate:
        Bind(DragAction, Turn, TurnMessage, QRTVizCursor::Turn);
        break;
    case Mode::AxisRotate:
        Bind(DragAction, TurnAboutAxis, TurnMessage, QRTVizCursor::Turn);
        break;
    case Mode::Zoom:
        Bind(DragAction, ZoomInAndOut, ZoomMessage, QRTVizCursor::Zoom);
        break;
    case Mode::Pan:
        Bind(DragAction, PanAround, PanMessage, QRTVizCursor::Move);
        break;
    case Mode::Tilt:
        Bind(DragAction, LookAround, LookAroundMessage, QRTVizCursor::Turn);
        break;
    case Mode::ZoomArea:
        Bind(DragAction, FrameArea, ZoomAreaMessage, QRTVizCursor::Arrow);
        marksTarget = false;
        break;
    case Mode::ViewpointDefinition:
        Bind(DragAction, Place, PlaceMessage, QRTVizCursor::Target);
        marksTarget = false;
        break;
    case Mode::Examine:
    case Mode::TurnAround:
        Bind(ClickAction, {&Editor::Focus}, CenterMessage, QRTVizCursor::Target);
        Bind(DragAction, PanAround, PanMessage, QRTVizCursor::Move);
        Bind(TwoButtonDragAction, Turn, TurnMessage, QRTVizCursor::Turn);
        Bind(AlternateDragAction, ZoomInAndOut, ZoomMessage, QRTVizCursor::Zoom);
        Bind(ShiftDragAction, Place, PlaceMessage, QRTVizCursor::Target);
        break;
    case Mode::PanZoom:
        Bind(DragAction, {&Editor::StartAndDisplayTarget, &Editor::MouseTranslate, &Editor::StopAndHideTarget},
             PanMessage, QRTVizCursor::Move);
        Bind(TwoButtonDragAction, {&Editor::StartAndDisplayTarget, &Editor::DriveZoom, &Editor::StopAndHideTarget},
             ZoomMessage, QRTVizCursor::Zoom);
        break;
    case Mode::Walk:
    case Mode::Fly:
        BindFlight(mode == Mode::Walk ? WalkMessage : FlyMessage);
        marksTarget = false;
        isLevel = mode == Mode::Walk;
        break;
    case Mode::DirectFly:
    case Mode::DirectWalk: // this gesture alone: the next one is that of an ordinary flight
        BindDirectFlight(mode == Mode::DirectWalk ? WalkMessage : FlyMessage);
        // _mode becomes the ordinary flight at once, so the SetMode(GetMode()) of EndManipulate
        // binds that one.
        _mode = mode == Mode::DirectWalk ? Mode::Walk : Mode::Fly;
        marksTarget = false;
        isLevel = mode == Mode::DirectWalk;
        break;
    // NoNavigation comes here and binds no gesture.
    default:
        marksTarget = false;
        break;
    }
    // The marker hangs on AnyButtonAction, apart from the drag's own handlers, which is why
    // StopAndHideTarget need not remove it.
    if (marksTarget)
        Bind(AnyButtonAction, {&Editor::ShowTarget, nullptr, &Editor::HideTarget}, 0, QRTVizCursor::Arrow);
    // The else branch matters on leaving Walk, whose lock would otherwise outlast it.
    if (isLevel)
        LockHorizontal();
    else
        UnlockHorizontal();
}

void QRTBasic3DViewpointEditor::BindFlight(int message)
{
    Bind(ClickAction, {&Editor::Seek}, ApproachMessage, QRTVizCursor::Target);
    Bind(DragAction,
         {&Editor::StartAndDisplayTarget, &Editor::MouseTranslate, &Editor::StopAndHideTarget, &Editor::KeyFly},
         PanMessage, QRTVizCursor::Move);
    Bind(SecondClickAction, {&Editor::StartAnimation, nullptr, nullptr, &Editor::KeyFly}, message,
         QRTVizCursor::Forward);
    Bind(TwoButtonDragAction,
         {&Editor::StartThisTilt, &Editor::DriveTilt, &Editor::StopAndHideAndPickTarget, &Editor::KeyTilt},
         LookAroundMessage, QRTVizCursor::Turn);
    Bind(AlternateDragAction,
         {&Editor::StartAndDisplayTarget, &Editor::DriveZoomAndTurn, &Editor::StopAndHideTarget,
          &Editor::KeyZoomAndTurn},
         message, QRTVizCursor::Zoom);
    Bind(ControlClickAction, {&Editor::StepBack}, StepBackMessage, QRTVizCursor::Target);
}

void QRTBasic3DViewpointEditor::BindDirectFlight(int message)
{
    Bind(DragAction, {&Editor::StartDirectFly, &Editor::DriveFly, &Editor::StopDirectFly, &Editor::KeyFly}, message,
         QRTVizCursor::Forward);
    // StartAnimation reads the message of AlternateDragAction and passes it on when it binds that
    // drag, so the message has to be in place beforehand. The handlers of these entries are not
    // set here.
    _actions[SecondClickAction].message = _actions[AlternateDragAction].message = message;
    _actions[SecondClickAction].cursor = _actions[ControlClickAction].cursor = QRTVizCursor::Forward;
}

Mode QRTBasic3DViewpointEditor::GetMode() const
{
    return _mode;
}

// --- Clicks ----------------------------------------------------------------------------------------------------------

void QRTBasic3DViewpointEditor::Seek(QRTMouseEvent& event)
{
    // Goes half of the focus distance ahead: 100 becomes 50.
    SetTargetOnPickedObject(event, 0.5f);
    SetCursor(QRTVizCursor::Arrow);
}

void QRTBasic3DViewpointEditor::StepBack(QRTMouseEvent&)
{
    JumpBackwardOf(1);
}

void QRTBasic3DViewpointEditor::DoNothing(QRTMouseEvent&) {}

// --- Flying ----------------------------------------------------------------------------------------------------------

void QRTBasic3DViewpointEditor::StartThisTilt(QRTMouseEvent& event)
{
    _actions[AlternateDragAction].message = ZoomMessage;
    StartAndDisplayTarget(event);
}

/// Until the button comes up, a second one turns back, and every drag steers.
void QRTBasic3DViewpointEditor::StartAnimation(QRTMouseEvent& event)
{
    Bind(SecondClickAction, {&Editor::ToggleSpeed, nullptr, nullptr, &Editor::KeyFly}, GoBackwardMessage,
         QRTVizCursor::Backward);
    // Takes looking around away from the two-button drag for as long as the flight lasts.
    _actions[TwoButtonDragAction].start = nullptr;
    // The old message is copied as an argument before Bind overwrites the entry, so the drag keeps
    // it. DoNothing starts the drag since the flight itself begins below, not with the drag.
    Bind(AlternateDragAction, {&Editor::DoNothing, &Editor::DriveFly, &Editor::StopFly, &Editor::KeyFly},
         _actions[AlternateDragAction].message, QRTVizCursor::Forward);
    StartFly(event);
}

void QRTBasic3DViewpointEditor::StartDirectFly(QRTMouseEvent& event)
{
    InitializeThrust();
    StartAndDisplayTarget(event);
    // DragAction is not among the entries that this rewrites, so the running drag keeps DriveFly
    // and StopDirectFly.
    StartAnimation(event);
}

void QRTBasic3DViewpointEditor::StopDirectFly(QRTMouseEvent& event)
{
    StopFly(event);
    StopAndHideTarget(event);
}

void QRTBasic3DViewpointEditor::ToggleSpeed(QRTMouseEvent& event)
{
    Action &click = _actions[SecondClickAction], &drag = _actions[AlternateDragAction];
    bool goesForward = false;
    if (UsesGlider()) {
        QRTFlyGlider* const glider = GetFlyGlider();
        if (!glider)
            return;
        // The glider is not asked for its direction: it is read from the message, which names what
        // the next click will do. GoForwardMessage therefore means that the flight goes backward
        // now.
        goesForward = click.message == GoForwardMessage;
        glider->RevertWay();
    } else {
        const int way = GetWay();
        if (way == 0)
            return;
        // Read before InverseSpeed: a negative way now is a forward one afterwards.
        goesForward = way < 0;
        InverseSpeed(event.GetTimeStamp());
    }
    // The message tells what the next click does and the cursor where the flight goes now, so the
    // two point opposite ways.
    click.message = goesForward ? GoBackwardMessage : GoForwardMessage;
    drag.cursor = goesForward ? QRTVizCursor::Forward : QRTVizCursor::Backward;
}

// --- Framing an area -------------------------------------------------------------------------------------------------

void QRTBasic3DViewpointEditor::StartZoomArea(QRTMouseEvent& event)
{
    _startPosition = event.position;
    if (_vizViewer)
        _zoomArea = std::make_unique<ZoomArea>(*this, *_vizViewer, *_vizViewer->GetOverlayViewpoint(), event);
}

/// The rectangle stays in the view's part of the window.
void QRTBasic3DViewpointEditor::DriveZoomArea(QRTMouseEvent& event)
{
    if (!_zoomArea)
        return;
    int x, y, width, height;
    _viewpoint3D->GetGLViewport(x, y, width, height);
    const ZoomArea::Box part{double(x), double(y), double(x + width), double(y + height)};
    _zoomArea->Drag(event, width > 0 && height > 0 ? &part : nullptr);
}

void QRTBasic3DViewpointEditor::StopZoomArea(QRTMouseEvent& event)
{
    if (!_zoomArea)
        return;
    // Comes first, so the rectangle ends even when nothing gets framed below.
    _zoomArea->Release(event);
    _zoomArea.reset();
    if (!_vizViewer)
        return;

    float width, height;
    _vizViewer->GetGraphicSize(&width, &height);
    QRTMathPoint2Df from = _startPosition, to = event.position;
    int x, y, partWidth, partHeight;
    _viewpoint3D->GetGLViewport(x, y, partWidth, partHeight);
    if (partWidth > 0 && partHeight > 0) {
        // The viewport counts from the bottom of the window and the mouse from the top. In a
        // window 600 high, y 100 and a part 200 high give 300 to 500. The height must still be
        // that of the window here, as it becomes the part's below.
        const QRTMathPoint2Df least(x, height - (y + partHeight)), most(x + partWidth, height - y);
        for (QRTMathPoint2Df* corner : {&from, &to})
            *corner = QRTMathPoint2Df::GetMaximum(least, QRTMathPoint2Df::GetMinimum(most, *corner));
        width = static_cast<float>(partWidth);
        height = static_cast<float>(partHeight);
    }
    const QRTMathVector2Df size(std::abs(to.x - from.x), std::abs(to.y - from.y));
    // The larger share wins so that the whole rectangle fits: 400 by 150 in 800 by 600 gives 0.5
    // and 0.25, hence 0.5.
    const float part = std::max(size.x / width, size.y / height); // of the view
    // Negated so that NaN, as from 0 / 0 in a view without size, returns as well.
    if (!(part > 0))                                              // a click frames nothing
        return;

    const QRTMathPoint2Df middle((from.x + to.x) / 2, (from.y + to.y) / 2);
    // The changes go to a copy, which AnimateViewpoint receives as its goal.
    QRT3DViewpoint target(*_viewpoint3D);
    QRTMathVectorf sideways;
    if (target.GetProjectionType() == QRTPerspectiveProjection) {
        // Taken before the sight turns along it. If no depth is found, the focus distance stays.
        const QRT3DViewpoint::Ray ray = GetRay(*_vizViewer, target, middle);
        if (const std::optional<float> depth = FindFramedDepth(*_vizViewer, *_viewpoint3D, from, to))
            target.SetFocus(GetWayAhead(target, ray, *depth).Length());
        target.SetSightDirection(QRTMathDirectionf(ray.toFar));
        if (target.GetGravityMode() != QRTGravityOff)
            target.SetVertical(target.GetGravityDirection());
    } else {
        // A parallel view keeps its sight and is shifted sideways to the middle of the rectangle
        // instead.
        BringTargetUnder(*_vizViewer, target, middle);
        sideways = GetWayBeside(*_vizViewer, target, middle);
    }
    const float focus = target.GetFocusDistance();
    // With focus 100 and part 0.25 the focus becomes 25 and the eye goes 75 ahead, so the focal
    // point keeps its depth while the rectangle grows to fill the view.
    target.SetFocus(focus * part);
    target.Move(target.GetSightDirection() * (focus - target.GetFocusDistance()) + sideways);
    _vizViewer->AnimateViewpoint(target);
}
