/*
 * Decides from button presses, motions and keys which entry of the _actions table is meant, and
 * calls its handlers. BeginManipulate announces the manipulation to the viewer and lets
 * PressButton choose the first state; Manipulate then passes plain motions to Move, keys to
 * PressKey and button changes to the two functions for the second button. _state tells which
 * action is running or which click is pending, so it also decides what EndManipulate stops or runs
 * through ReleaseButton. BreakOff takes the same way out with a release event of its own, after
 * which the real release is ignored.
 */
#include "navigation/QRTViewpointEditor.h"

#include "input/QRTKeyboardEvent.h"
#include "input/QRTViewerEvent.h"
#include "mathematics/QRTMathConstants.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "system/QRTCallbackManager.h"
#include "system/QRTRef.h"
#include "viewers/QRTVizGetVizViewer.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRTViewpoint.h"

// 11.25 degrees, in radians: 32 steps make a full turn. Being static, it holds for all editors at
// once.
float QRTViewpointEditor::_TurnAngle = static_cast<float>(QRTPI / 16);

namespace {

/// Nothing for a null viewer, nor where nobody listens.
void Tell(QRTVizViewer* viewer, const char* event)
{
    if (viewer && viewer->HasCallbackManager())
        viewer->GetCallbackManager()->DispatchCallbacks(event);
}

l_QRTSupport* GetLetterOf(QRTVizViewer* viewer)
{
    QRTSupport* const support = viewer ? viewer->GetSupport() : nullptr;
    return support ? support->GetLetter() : nullptr;
}

bool HasSecondButton(const QRTMouseEvent& event)
{
    return event.combination & (QRTMouseEvent::FirstOtherButton | QRTMouseEvent::SecondOtherButton);
}

} // namespace

QRTViewpointEditor::QRTViewpointEditor(const QRTString& name, QRTViewpoint* viewpoint)
    : QRTCommand(nullptr, name), _viewpoint(viewpoint)
{
    _texts.Load("QRTViewpointEditor"); // without it the status bar stays empty
}

QRTViewpointEditor::~QRTViewpointEditor() = default;

void QRTViewpointEditor::InitActionPointers()
{
    // IsOffered goes by the start handler alone, so clearing it withdraws the action. PressKey
    // tests the key handler by itself, which is why that one is cleared too.
    for (Action& action : _actions) {
        action.start = nullptr;
        action.key = nullptr;
        action.cursor = QRTVizCursor::Arrow;
    }
}

// --- The manipulation ------------------------------------------------------------------------------------------------

void QRTViewpointEditor::Activate(QRTNotification* event)
{
    // Any other event leaves the viewer as it was.
    if (event && event->IsAKindOf(QRTViewerEvent::MetaObject()))
        _vizViewer = static_cast<QRTViewerEvent*>(event)->GetVizViewer();
}

void QRTViewpointEditor::BeginManipulate(QRTNotification* event)
{
    if (!event)
        return;
    if (l_QRTSupport* const letter = GetLetterOf(_vizViewer))
        letter->StartViewpointManipulation();
    Tell(_vizViewer, QRTVizViewer::VIEWER_BEGIN_VIEWPOINT_MANIPULATION());
    // Set before the handlers run, because BreakOff does nothing unless a manipulation is under
    // way. It also wipes out a BrokenOff left from before.
    _manipulation = Manipulation::UnderWay;

    if (!event->IsAKindOf(QRTMouseEvent::MetaObject()))
        return;
    QRTMouseEvent& mouse = static_cast<QRTMouseEvent&>(*event);
    Call(_actions[AnyButtonAction].start, mouse);
    // The handler just called may have chosen a state itself; then the press is already dealt
    // with.
    if (_state == Idle)
        PressButton(mouse);
    // Manipulate compares with this to tell a motion from a change of buttons.
    _buttons = mouse.combination;
}

void QRTViewpointEditor::Manipulate(QRTNotification* event)
{
    if (!event)
        return;
    if (event->IsAKindOf(QRTKeyboardEvent::MetaObject()))
        return PressKey(static_cast<QRTKeyboardEvent&>(*event));
    if (!event->IsAKindOf(QRTMouseEvent::MetaObject()))
        return;
    QRTMouseEvent& mouse = static_cast<QRTMouseEvent&>(*event);
    if (mouse.combination == _buttons)
        return Move(mouse);

    // With neither action offered a second button changes nothing, but _buttons still follows it
    // below; otherwise each later motion would be taken for another change.
    if (_viewpoint && (IsOffered(TwoButtonDragAction) || IsOffered(SecondClickAction))) {
        _viewpoint->StartAnimation(this); // from one action to the next the view stays the one of a movement
        if (HasSecondButton(mouse))
            PressSecondButton(mouse);
        else
            ReleaseSecondButton(mouse);
        _viewpoint->StopAnimation(this);
    }
    _buttons = mouse.combination;
}

void QRTViewpointEditor::EndManipulate(QRTNotification* event)
{
    if (!event || !event->IsAKindOf(QRTMouseEvent::MetaObject()))
        return;
    // After BreakOff the stop handlers have run and the end has been told, so the real release
    // only sets the state back to Over.
    if (std::exchange(_manipulation, Manipulation::Over) == Manipulation::BrokenOff)
        return;
    QRTMouseEvent& mouse = static_cast<QRTMouseEvent&>(*event);
    // Holds the viewer through the handlers and callbacks, and makes sure the end is told to the
    // viewer that was there at the start of this function.
    const QRTRef<QRTVizViewer> viewer(_vizViewer);
    Call(_actions[AnyButtonAction].stop, mouse);
    ReleaseButton(mouse);
    // Only now, since ReleaseButton chooses by the state.
    _state = Idle;
    SetMessage(0, 0, 0, 0);
    SetCursor(_savedCursor);
    // A listener may destroy this editor, so from here on only the local viewer is used and no
    // member.
    Tell(viewer.Get(), QRTVizViewer::VIEWER_END_VIEWPOINT_MANIPULATION());
    if (l_QRTSupport* const letter = GetLetterOf(viewer.Get()))
        letter->StopViewpointManipulation();
}

void QRTViewpointEditor::BreakOff()
{
    if (!IsManipulating())
        return;
    // ReleaseButton would otherwise run the click. A pending second click needs no such care, as a
    // release drops it anyway.
    if (_state == ClickPending || _state == ControlClickPending)
        _state = Idle;
    QRTMouseEvent release;
    release.position = _lastPosition;
    const std::weak_ptr<const void> self = GetLife(); // who hears of the end may end everything
    EndManipulate(&release);
    // Has to follow EndManipulate, which sets Over. Until the button comes up the state is Idle,
    // so motions and button changes have no effect.
    if (!self.expired())
        _manipulation = Manipulation::BrokenOff;
}

// --- Whose turn it is ------------------------------------------------------------------------------------------------

void QRTViewpointEditor::Call(MouseHandler handler, QRTMouseEvent& event)
{
    // A slot may be empty: an action need not have a drive or stop handler.
    if (handler)
        (this->*handler)(event);
}

void QRTViewpointEditor::StartWith(ActionPlace place, State state, QRTMouseEvent& event)
{
    Call(_actions[place].start, event);
    // EndManipulate restores this cursor. Later changes of action use ShowCursorOf, which saves
    // nothing, so the cursor from before the press is kept.
    _savedCursor = SetCursor(_actions[place].cursor);
    _state = state;
}

/// Clicks run when the button comes up, drags at once; a drag waits for the first motion where a click is offered too.
void QRTViewpointEditor::PressButton(QRTMouseEvent& event)
{
    // With none of the three offered, Control is disregarded and the press counts as one with
    // Shift or as a plain one.
    const bool hasControlAction =
        IsOffered(ControlClickAction) || IsOffered(AlternateDragAction) || IsOffered(TwoButtonDragAction);
    if (event.modifiers & QRTMouseEvent::Control && hasControlAction) {
        SetMessage(GetMessageOf(ControlClickAction, ForRelease), GetMessageOf(AlternateDragAction, ForDrag), 0, 0);
        // The click goes first; if an alternate drag is offered as well, Move turns to it at the
        // first motion.
        if (IsOffered(ControlClickAction)) {
            _savedCursor = SetCursor(_actions[ControlClickAction].cursor);
            _state = ControlClickPending;
        } else if (IsOffered(AlternateDragAction)) {
            StartWith(AlternateDragAction, AlternateDrag, event);
        } else {
            StartWith(TwoButtonDragAction, TwoButtonDrag, event);
        }
    } else if (event.modifiers & QRTMouseEvent::Shift && IsOffered(ShiftDragAction)) {
        Call(_actions[ShiftDragAction].start, event);
        SetMessage(ShiftDragText, 0, 0, 0);
        _state = ShiftDrag;
    } else {
        SetMessage(GetMessageOf(ClickAction, ForRelease), GetMessageOf(DragAction, ForDrag),
                   GetMessageOf(TwoButtonDragAction, ForSecondDrag), GetMessageOf(AlternateDragAction, ForSecondClick));
        // A drag that starts later, in Move or PressKey, gets this event and so begins where the
        // button went down.
        _press = event;
        // With neither a click nor a drag offered the state stays Idle, yet a second button
        // pressed later finds nothing to take over from.
        if (IsOffered(ClickAction)) {
            _savedCursor = SetCursor(_actions[ClickAction].cursor);
            _state = ClickPending;
        } else if (IsOffered(DragAction)) {
            StartWith(DragAction, Drag, event);
        }
    }
}

void QRTViewpointEditor::Move(QRTMouseEvent& event)
{
    switch (_state) {
    case ClickPending:
        _state = Drag;
        // The start gets the stored press and the drive the current event, so the motion that
        // decided for a drag is not lost.
        Call(_actions[DragAction].start, _press);
        Call(_actions[DragAction].drive, event);
        ShowCursorOf(DragAction);
        SetMessage(GetMessageOf(DragAction, ForDrag), GetMessageOf(TwoButtonDragAction, ForSecondDrag),
                   GetMessageOf(AlternateDragAction, ForSecondClick), 0);
        break;
    case SecondClickPending:
        _state = TwoButtonDrag;
        SetMessage(_actions[TwoButtonDragAction].message + ForDrag, _actions[AlternateDragAction].message + ForRelease,
                   0, 0);
        // Starts at the current position; driving begins with the next motion.
        Call(_actions[TwoButtonDragAction].start, event);
        ShowCursorOf(TwoButtonDragAction);
        break;
    case ControlClickPending:
        if (IsOffered(AlternateDragAction)) {
            Call(_actions[AlternateDragAction].start, event);
            ShowCursorOf(AlternateDragAction);
            _state = AlternateDrag;
            SetMessage(_actions[DragAction].message + ForDrag, 0, 0, 0);
        } else { // no click any more, and no drag either
            SetCursor(QRTVizCursor::Arrow);
            _state = Idle;
            SetMessage(0, 0, 0, 0);
        }
        break;
    case Drag:
        return Call(_actions[DragAction].drive, event);
    case TwoButtonDrag:
        return Call(_actions[TwoButtonDragAction].drive, event);
    case AlternateDrag:
        return Call(_actions[AlternateDragAction].drive, event);
    case ShiftDrag:
        return Call(_actions[ShiftDragAction].drive, event);
    case Idle:
        break;
    }
}

void QRTViewpointEditor::PressKey(QRTKeyboardEvent& event)
{
    ActionPlace place = DragAction;
    switch (_state) {
    case ClickPending:
        // A key turns a pending click into a drag, as a motion does, but only if the drag takes
        // keys. Otherwise the click stays pending.
        if (!_actions[DragAction].key)
            return;
        _state = Drag;
        Call(_actions[DragAction].start, _press);
        ShowCursorOf(DragAction);
        SetMessage(GetMessageOf(DragAction, ForDrag), GetMessageOf(TwoButtonDragAction, ForSecondDrag),
                   GetMessageOf(AlternateDragAction, ForSecondClick), 0);
        break;
    case Drag:
        break;
    case TwoButtonDrag:
        place = TwoButtonDragAction;
        break;
    case AlternateDrag:
        place = AlternateDragAction;
        break;
    case ShiftDrag:
        place = ShiftDragAction;
        break;
    default:
        // Idle, or a second or Control click still pending: no drag is there to take the key.
        return;
    }
    if (const KeyHandler handler = _actions[place].key)
        (this->*handler)(event);
}

void QRTViewpointEditor::PressSecondButton(QRTMouseEvent& event)
{
    // A further button pressed during a two-button drag also leads here and is passed over.
    if (_state != ClickPending && _state != Drag && _state != AlternateDrag)
        return;
    // From ClickPending no handler has been started, so there is nothing to stop.
    if (_state == Drag)
        Call(_actions[DragAction].stop, event);

    const Action &drag = _actions[TwoButtonDragAction], &click = _actions[SecondClickAction];
    // Manipulate lets a change through only if one of these two actions is offered, so without the
    // drag there is a click.
    if (!IsOffered(TwoButtonDragAction)) { // the click comes at once, and the drag goes on as the alternate one
        Call(click.start, event);
        Call(_actions[AlternateDragAction].start, event);
        SetMessage(_actions[AlternateDragAction].message + ForDrag, click.message + ForSecondClick, 0, 0);
        ShowCursorOf(AlternateDragAction);
        _state = AlternateDrag;
        return;
    }
    if (_state == AlternateDrag)
        Call(_actions[AlternateDragAction].stop, event);
    ShowCursorOf(TwoButtonDragAction);
    if (IsOffered(SecondClickAction)) { // the next motion or release tells which
        SetMessage(drag.message + ForDrag, click.message + ForSecondRelease, 0, 0);
        // The former drag has been stopped and the new one not yet started, so no handler is
        // running in this state.
        _state = SecondClickPending;
    } else {
        SetMessage(drag.message + ForDrag, GetMessageOf(AlternateDragAction, ForRelease), 0, 0);
        Call(drag.start, event);
        _state = TwoButtonDrag;
    }
}

void QRTViewpointEditor::ReleaseSecondButton(QRTMouseEvent& event)
{
    // The drag passes to the alternate action while the main button is still down; the old one
    // stops before the new one starts, as both may use Start and Stop.
    if (_state == TwoButtonDrag && IsOffered(AlternateDragAction)) {
        Call(_actions[TwoButtonDragAction].stop, event);
        Call(_actions[AlternateDragAction].start, event);
    } else if (_state == SecondClickPending) {
        Call(_actions[SecondClickAction].start, event);
    } else {
        // Without an alternate drag the state stays TwoButtonDrag, and the main button alone goes
        // on driving it. Only the message changes.
        if (_state == TwoButtonDrag)
            SetMessage(0, GetMessageOf(TwoButtonDragAction, ForSecondDrag),
                       GetMessageOf(SecondClickAction, ForSecondClick), 0);
        return;
    }
    ShowCursorOf(AlternateDragAction);
    _state = AlternateDrag;
    SetMessage(GetMessageOf(AlternateDragAction, ForDrag), GetMessageOf(TwoButtonDragAction, ForSecondDrag),
               GetMessageOf(SecondClickAction, ForSecondClick), 0);
}

void QRTViewpointEditor::ReleaseButton(QRTMouseEvent& event)
{
    switch (_state) {
    case ClickPending:
        // A click has just one handler, its start, and this release is the moment it runs.
        return Call(_actions[ClickAction].start, event);
    case Drag:
        return Call(_actions[DragAction].stop, event);
    case TwoButtonDrag:
        return Call(_actions[TwoButtonDragAction].stop, event);
    case ControlClickPending:
        return Call(_actions[ControlClickAction].start, event);
    case AlternateDrag:
        return Call(_actions[AlternateDragAction].stop, event);
    case ShiftDrag:
        return Call(_actions[ShiftDragAction].stop, event);
    case Idle:
    // Nothing to stop: PressSecondButton has ended the former drag, and a second click whose main
    // button comes up first is dropped.
    case SecondClickPending:
        break;
    }
}

// --- What derived editors use ----------------------------------------------------------------------------------------

void QRTViewpointEditor::Start(QRTMouseEvent& event)
{
    // Each call needs its Stop, which ends the animation under the same owner.
    if (_viewpoint)
        _viewpoint->StartAnimation(this);
    // BreakOff places its release at _lastPosition, so this has to be a point of the current move.
    _startPosition = _lastPosition = event.position;
}

void QRTViewpointEditor::Stop(QRTMouseEvent&)
{
    if (_viewpoint)
        _viewpoint->StopAnimation(this);
}

void QRTViewpointEditor::SetViewer(QRTViewer* viewer)
{
    _vizViewer = QRTVizGetVizViewer(viewer);
}

void QRTViewpointEditor::SetTransformationsEventsLocks(int locks)
{
    // Listeners hear of real changes only.
    if (locks == _locks)
        return;
    _locks = locks;
    Tell(_vizViewer, QRTVizViewer::VIEWER_TRANSFO_MODE_CHANGED());
}

QRTVizCursor::QRTVizStyle QRTViewpointEditor::SetCursor(QRTVizCursor::QRTVizStyle style)
{
    // Without a viewer the requested style comes back, so callers still have a value to save.
    return _vizViewer ? _vizViewer->SetCursor(style) : style;
}

// --- The status bar --------------------------------------------------------------------------------------------------

int QRTViewpointEditor::GetMessageOf(ActionPlace place, MessageOffset gesture) const
{
    // ZoomMessage is 5, so for a drag the number is 105; 0 makes SetMessage leave the text out.
    return IsOffered(place) ? _actions[place].message + gesture : 0;
}

/// Of the texts that are there and take no parameters.
QRTUnicodeString QRTViewpointEditor::GetText(int number) const
{
    const QRTString key = QRTUnicodeString::BuildFromNum(number, "ViewpointEditor%d").ConvertToString();
    const char* const name = key.ConvertToChar();
    // The number 105 gives the key ViewpointEditor105. A text with parameters comes back empty,
    // since nobody here could fill them in.
    return _texts.GetParameterCount(name) == 0 ? _texts.GetMessage(name, "") : QRTUnicodeString();
}

void QRTViewpointEditor::SetMessage(int first, int second, int third, int fourth)
{
    QRTUnicodeString text;
    // Parts that are 0 or have no text leave no gap. Four zeros send an empty text, which is how
    // EndManipulate clears the message.
    for (const int number : {first, second, third}) {
        const QRTUnicodeString part = number ? GetText(number) : QRTUnicodeString();
        if (!part.IsEmpty())
            text.Append(part).Append("  ");
    }
    ShowText(fourth ? text + GetText(fourth) : text);
}

void QRTViewpointEditor::SetMessage(float speed)
{
    constexpr int BeforeSpeed = 2;
    QRTUnicodeString text = GetText(BeforeSpeed);
    if (!text.IsEmpty())
        text.Append(" ");
    // A speed of 1.5 reads 1.50, and stands alone if the text before it is missing.
    ShowText(text + QRTUnicodeString::BuildFromNum(speed, "%.2f"));
}

void QRTViewpointEditor::ShowText(const QRTUnicodeString& text)
{
    if (_vizViewer)
        _vizViewer->SetStatusBarTemporaryText(text);
}
