/*
 * Turns mouse, key, wheel and 3D mouse input into notifications, and keeps the timers this needs.
 * The handlers fill event objects held in _input, which are reused from one input to the next, so
 * the order of filling and sending matters. Outside long mouse mode button events and moves go
 * straight to SendDeviceAction. In that mode they go to the translator in _input, which OnTimer
 * keeps informed of the time, and the Send methods pass on what it finds out. Hovering moves that
 * were too fast or came during a redraw are kept in _deferredMove and come back through a delayed
 * call.
 */
#include "support/QRTGraphicWindow.h"

#include "basics/GetTimeInMilliseconds.h"
#include "command/QRTNotifierTransaction.h"
#include "command/QRTRecord.h"
#include "devices3d/QRTSpaceDevice.h"
#include "input/QRTDeviceEvent.h"
#include "input/QRTDeviceKey.h"
#include "input/QRTKeybdEvent.h"
#include "input/QRTViewerEvent.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/GraphicWindowInput.h"
#include "support/QRTWindowsDrawingArea.h"
#include "system/QRTRef.h"
#include "viewers/QRTKeyboardDevice.h"
#include "viewers/QRTMouseDevice.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRTViewpoint.h"
#include "window/QRTMessageLoop.h"

#include <algorithm>

namespace {

// The kinds that HandleSpaceEvent tells apart; it ignores other values.
enum SpaceInput { SpaceMotion = 1, SpaceButton = 2 };
// Bits of the held argument of HandleMouseMove. A value of 9 is button bit 1 together with
// Control, and leaves 1 in motion.buttons. HandleMouseButtonEvent takes the bits of QRTHeld
// instead.
enum MoveFlags { Buttons = 1 | 2 | 4, WithControl = 8, WithShift = 16 };

// Both in milliseconds. The first is the beat of the translator's clock, the second the shortest
// delay of a deferred move and the pause between two looks at an unfinished picture.
constexpr unsigned LongPressTime = 800, PartOfAFrame = 10;

// Stamps are to be compared by unsigned subtraction, which stays right when the 32 bits wrap: 5
// minus 4294967291 gives 10.
std::uint32_t GetStamp()
{
    return static_cast<std::uint32_t>(GetTimeInMilliseconds());
}

bool IsHeld(int key)
{
    return QRTMessageLoop::GetKeyState(key) & 0x8000;
}

// Changes one bit in the event the device holds at the moment and keeps its other modifiers.
// Without a device, a current event or a device event in it nothing happens.
void SetModifier(QRTDevice* device, std::uint32_t modifier, bool isHeld)
{
    const QRTViewerEvent* const event = device ? device->GetCurrentEvent() : nullptr;
    QRTDeviceEvent* const input = event ? event->GetDeviceEvent() : nullptr;
    if (input)
        input->modifiers = isHeld ? input->modifiers | modifier : input->modifiers & ~modifier;
}

/// For devices in whose window the mouse is, while another one may have the keyboard.
void NoteModifiers(bool isControlHeld, bool isShiftHeld)
{
    // Replaces the whole static value, so a key that has been let go disappears from it. Alt is
    // not part of it; the callers put that into the device's event with SetModifier.
    QRTMouseDevice::_sModifier =
        (isControlHeld ? QRTDeviceEvent::Control : 0) | (isShiftHeld ? QRTDeviceEvent::Shift : 0);
}

} // namespace

// A later device of the same kind takes the place of the earlier one, and a device of none of the
// three kinds is ignored.
void QRTGraphicWindow::AddDevice(QRTDevice* device)
{
    if (!device)
        return;
    if (device->IsAKindOf(QRTMouseDevice::MetaObject()))
        _mouse = device;
    else if (device->IsAKindOf(QRTKeyboardDevice::MetaObject()))
        _keyboard = device;
    else if (device->IsAKindOf(QRTSpaceDevice::MetaObject()))
        _space = device;
}

void QRTGraphicWindow::SendDeviceAction(QRTNotification& event)
{
    // Has to live across the dispatch, so it is a named local and ends after the callbacks have
    // returned.
    const QRTNotifierTransaction transaction;
    DispatchCallbacks(DEVICE_ACTION(), &event);
}

// --- Mouse buttons -----------------------------------------------------------------------------------------------------

void QRTGraphicWindow::HandleMouseButtonEvent(int button, unsigned held, int kind, int x, int y)
{
    const QRTRef<QRTGraphicWindow> self(this); // subscribers may give up the window
    // The fields are zeroed as the calls are cancelled, so neither keeps an identifier that is no
    // longer valid. A zero is harmless, since CancelDelayedCall ignores it.
    CancelDelayedCall(std::exchange(_longPressCall, 0));
    CancelDelayedCall(std::exchange(_mouseMoveCall, 0));
    NoteModifiers(held & QRTHeld::Control, held & QRTHeld::Shift);
    // Each button event starts the beat anew, so the translator's next tick is due 800 ms after
    // the latest one.
    if (_longMouseMode)
        _longPressCall = SetDelayedCall(LongPressTime, this, &QRTGraphicWindow::OnTimer);
    // The keyboard's event is updated too, because sendHeldKeys sends key events in the keyboard's
    // name.
    for (QRTDevice* const device : {_mouse.Get(), _keyboard.Get()}) {
        SetModifier(device, QRTDeviceEvent::Control, held & QRTHeld::Control);
        SetModifier(device, QRTDeviceEvent::Shift, held & QRTHeld::Shift);
    }

    const auto fill = [&](QRTButtonEvent& event) {
        event.SetTimeStamp(GetStamp());
        event.device = _mouse.Get();
        event.button = button;
        event.x = x;
        event.y = y;
    };
    // Held modifiers are also reported as keys of their own, with the same kind as the mouse
    // event. HandleKeyboardEvent writes into the same press and release objects as fill does,
    // which fixes the order in the cases below.
    const auto sendHeldKeys = [&] {
        if (held & QRTHeld::Shift)
            HandleKeyboardEvent(static_cast<int>(QRTDeviceKey::Shift), kind);
        if (held & QRTHeld::Control)
            HandleKeyboardEvent(static_cast<int>(QRTDeviceKey::Control), kind);
    };
    const auto drillWithAlt = [](int on) {
        QRTVizViewer* const viewer = IsHeld(QRTKey::Alt) ? QRTVizViewer::GetCurrentViewer() : nullptr;
        if (viewer)
            viewer->EnableAltDrillSelector(on);
    };
    Input& input = *_input;
    switch (kind) {
    case IsPress:
        // Must come before the press is sent, so that subscribers have elected what is under the
        // mouse by then.
        RepeatMoveThatElectedNothing();
        sendHeldKeys();
        drillWithAlt(1);
        SetModifier(_mouse.Get(), QRTDeviceEvent::Alt, IsHeld(QRTKey::Alt));
        // After the keys, which have just put their own device and button into input.press. Filled
        // earlier, the mouse press would go out as a key.
        fill(input.press);
        // Filled along with the short press, because SendLongButtonPressed comes later and brings
        // no data of its own.
        fill(input.longPress);
        if (_longMouseMode)
            input.translator.Click(&input.press);
        else
            SendDeviceAction(input.press);
        break;
    case IsRelease:
        fill(input.release);
        fill(input.longRelease);
        // The release goes out before the held keys do, as these overwrite input.release.
        // Subscribers thus see press and release nested: key, button, button, key.
        if (_longMouseMode)
            input.translator.Unclick(&input.release);
        else
            SendDeviceAction(input.release);
        sendHeldKeys();
        drillWithAlt(0);
        break;
    case IsDoubleClick:
        fill(input.doubleClick);
        if (!_longMouseMode)
            SendDeviceAction(input.doubleClick);
        else if (input.translator.GetCurrentState()->IsSensible(QRTStateEvent("DoubleClick")))
            input.translator.DoubleClick(&input.doubleClick);
        else { // the translator tells double clicks by itself: to it this is the second press
            fill(input.press);
            input.translator.Click(&input.press);
        }
        break;
    default:
        break;
    }
}

void QRTGraphicWindow::OnTimer(void*)
{
    // RunDelayedCall has already removed this call, so there is nothing left to cancel.
    _longPressCall = 0;
    _input->translator.Time();
    // The mode is read after the tick, since a subscriber may have changed it meanwhile. As long
    // as it is on, the clock goes on beating.
    if (_longMouseMode)
        _longPressCall = SetDelayedCall(LongPressTime, this, &QRTGraphicWindow::OnTimer);
}

/// What the click translator has found out.
template <class Event>
void QRTGraphicWindow::SendTranslated(Event& own, const Event& event)
{
    // The copy keeps _input up to date with what was sent last; RepeatMoveThatElectedNothing later
    // reads the motion from there.
    own = event;
    if (!own.device)
        own.device = _mouse.Get();
    SendDeviceAction(own);
}

void QRTGraphicWindow::SendButtonPressed(const QRTPressEvent& event)
{
    // The area gets its withheld right press back before subscribers hear of it. In long mouse
    // mode this waits for SendLongButtonPressed, when the press has proved to be a long one.
    if (event.button == QRTButtonEvent::RightButton && !_longMouseMode && _area)
        _area->RepostWithheldPress();
    SendTranslated(_input->press, event);
}

void QRTGraphicWindow::SendButtonReleased(const QRTReleaseEvent& event)
{
    SendTranslated(_input->release, event);
}

void QRTGraphicWindow::SendDoubleClicked(const QRTDoubleClick& event)
{
    SendTranslated(_input->doubleClick, event);
}

void QRTGraphicWindow::SendMouseMoved(const QRTMotionEvent& event)
{
    SendTranslated(_input->motion, event);
}

void QRTGraphicWindow::SendLongButtonPressed()
{
    if (_input->longPress.button == QRTButtonEvent::RightButton && _longMouseMode && _area)
        _area->RepostWithheldPress();
    SendDeviceAction(_input->longPress);
}

void QRTGraphicWindow::SendLongButtonReleased()
{
    SendDeviceAction(_input->longRelease);
}

void QRTGraphicWindow::SendLongMouseMoved()
{
    // HandleMouseMove has filled this event before it passed the move to the translator.
    SendDeviceAction(_input->longMotion);
}

// --- Mouse moves -------------------------------------------------------------------------------------------------------

/// Hovering waits for the picture that is due. Where something always moves one always is.
bool QRTGraphicWindow::WaitsForPicture(int isDrawing)
{
    constexpr std::uint32_t Patience = 300; // milliseconds
    // The first call that finds a drawing starts the wait; later calls, from moves or from
    // OnTimerMouseMove, share that start.
    if (isDrawing && !_waitsSince)
        _waitsSince = GetStamp();
    // With a start at 1000 a call at 1200 still waits, while one at 1300 does not and clears the
    // start. If drawing goes on, the next call begins a new wait. The start is read just when
    // isDrawing is set, so it has a value here.
    const bool waits = isDrawing && GetStamp() - *_waitsSince < Patience;
    if (!waits)
        _waitsSince.reset();
    return waits;
}

void QRTGraphicWindow::HandleMouseMove(int x, int y, int held, int drawing, int isReplayed)
{
    const QRTRef<QRTGraphicWindow> self(this);
    Input& input = *_input;
    // While a button is held the drawing flag is passed on as it is; without one it counts for as
    // long as WaitsForPicture has patience. With _sendsWhenDrawing moves are never marked.
    const int mark = _sendsWhenDrawing ? 0 : held & Buttons ? drawing : WaitsForPicture(drawing);
    NoteModifiers(held & WithControl, held & WithShift);
    SetModifier(_mouse.Get(), QRTDeviceEvent::Alt, IsHeld(QRTKey::Alt));
    // This move is newer than the deferred one, which would otherwise bring back an old position.
    CancelDelayedCall(std::exchange(_mouseMoveCall, 0));

    QRTMotionEvent& motion = input.motion;
    const std::uint32_t now = GetStamp();
    motion.SetTimeStamp(now);
    motion.device = _mouse.Get();
    motion.buttons = held & ~(WithControl | WithShift);
    motion.position = {static_cast<float>(x), static_cast<float>(y)};
    motion.arrivedWhileDrawing = mark;
    motion.isReplayed = isReplayed;
    motion.mayElect = 1;
    motion.hasLeft = 0;

    // Fast moves elect nothing, nor do those that come during a redraw; the last one of them comes again once the mouse
    // rests and the picture stands.
    if (!QRTRecord::IsRecorded() && !(held & Buttons)) {
        const unsigned speed = QRTGetMouseSpeedValue();
        // The time of this move is stored in the same step, so the speed is measured between
        // neighbouring moves. With a speed value of 50, a move 30 ms after the last one elects
        // nothing.
        if (now - std::exchange(_lastMove, now) < speed)
            motion.mayElect = 0;
        if (!motion.mayElect || mark) {
            _deferredMove = {x, y};
            // Waiting at least the speed value lets the repeated move pass the test above. A value
            // of 5 is raised to 10.
            _mouseMoveCall = SetDelayedCall(std::max(speed, PartOfAFrame), this, &QRTGraphicWindow::OnTimerMouseMove);
        }
    }

    QRTLongMotionEvent& longMotion = input.longMotion;
    longMotion.SetTimeStamp(now);
    longMotion.device = _mouse.Get();
    longMotion.buttons = motion.buttons;
    longMotion.position = motion.position;
    longMotion.arrivedWhileDrawing = mark;

    if (!_longMouseMode) {
        ComputeMousePositionInVp(motion);
        SendDeviceAction(motion);
        return;
    }
    static int translatedX = -1, translatedY = -1; // a long press survives moves to where the mouse is
    // A move to the same point is not passed to the translator: (10, 10) twice in a row reaches it
    // once.
    if (x == translatedX && y == translatedY)
        return;
    translatedX = x;
    translatedY = y;
    input.translator.Move(&motion);
}

void QRTGraphicWindow::HandleMouseLeave()
{
    // Otherwise a deferred move could arrive after the mouse has gone and elect something again.
    CancelDelayedCall(std::exchange(_mouseMoveCall, 0));
    QRTMotionEvent& motion = _input->motion;
    motion.SetTimeStamp(GetStamp());
    motion.device = _mouse.Get();
    motion.buttons = 0;
    motion.mayElect = 0;
    motion.hasLeft = 1;
    SendDeviceAction(motion);
}

/// A press hits what is under the mouse, not what was there before a fast move, or one that came during a redraw.
void QRTGraphicWindow::RepeatMoveThatElectedNothing()
{
    QRTMotionEvent& motion = _input->motion;
    // Just a hovering move inside the window is repeated, and that only if it could not elect or
    // was marked as coming during a redraw.
    if (motion.buttons != 0 || motion.hasLeft || (motion.mayElect && !motion.arrivedWhileDrawing))
        return;
    // These flags also make the test above fail next time, so a second press without a move in
    // between repeats nothing.
    motion.mayElect = motion.isReplayed = 1;
    motion.arrivedWhileDrawing = 0;
    SendDeviceAction(motion);
}

/// No button was held then. Of the keys those count that are held now.
void QRTGraphicWindow::OnTimerMouseMove(void*)
{
    const DeferredMove move = _deferredMove;
    // Looks again every 10 ms until the picture stands or the patience has run out.
    if (!_sendsWhenDrawing && WaitsForPicture(_area->IsDrawing())) {
        _mouseMoveCall = SetDelayedCall(PartOfAFrame, this, &QRTGraphicWindow::OnTimerMouseMove);
        return;
    }
    const int keys = (IsHeld(QRTKey::Control) ? WithControl : 0) | (IsHeld(QRTKey::Shift) ? WithShift : 0);
    // Drawing is passed as 0, so the move is not marked even if the picture is still unfinished
    // after the wait.
    HandleMouseMove(move.x, move.y, keys, 0, 1);
}

/// The position as if the view under the cursor filled the window. While a button is held that is the main view of the
/// current viewer.
void QRTGraphicWindow::ComputeMousePositionInVp(QRTMotionEvent& event) const
{
    // Stays the answer when no view fits, such as while a button is held without a current viewer.
    event.inViewport = event.position;
    const QRTVizViewer* const viewer = QRTVizViewer::GetCurrentViewer();
    const QRTViewpoint* const main = viewer ? viewer->GetMainViewpoint() : nullptr;
    float windowWidth, windowHeight;
    GetWidthAndHeight(windowWidth, windowHeight);
    for (const QRTViewpoint* const viewpoint : GetListOfViewpoint()) {
        int x0, y0, w, h;
        viewpoint->GetGLViewport(x0, y0, w, h);
        if (!viewpoint->Is3D() || w < 1 || h < 1)
            continue;
        // The viewport counts from the bottom of the window, the mouse from the top. In a window
        // 600 high a view with y0 = 0 and h = 300 has its top at 300.
        const float top = windowHeight - (y0 + h);
        const auto [x, y] = event.position;
        const bool isUnder = x >= x0 && x <= x0 + w && y >= top && y <= top + h;
        if (event.buttons ? viewpoint != main : !isUnder)
            continue;
        const float width = windowHeight * w / h;
        // The view is scaled to the window's height and centred across. In an 800 by 600 window
        // with a view at x0 = 400, y0 = 0, 400 by 300 in size, width is 800 and the point (600,
        // 450) becomes (400, 300), the middle.
        event.inViewport = {(x - x0) * width / w + (windowWidth - width) / 2, (y - top) * windowHeight / h};
        return;
    }
}

void QRTGraphicWindow::GetMousePosition(int* x, int* y) const
{
    if (!x || !y)
        return;
    *x = _replayX;
    *y = _replayY;
    // During a replay, or without an area, the position last given to SetReplayMousePosition
    // stands.
    if (!QRTRecord::IsReplay() && _area)
        _area->FindMouse(*x, *y);
}

void QRTGraphicWindow::SetReplayMousePosition(int x, int y)
{
    if (!QRTRecord::IsReplay())
        return;
    _replayX = x;
    _replayY = y;
}

void QRTGraphicWindow::HandleMouseWheel(float notches)
{
    _input->wheel.delta = notches;
    _input->wheel.device = _mouse.Get();
    // A wheel call brings no modifiers, so they are read from the keyboard here.
    NoteModifiers(IsHeld(QRTKey::Control), IsHeld(QRTKey::Shift));
    SetModifier(_mouse.Get(), QRTDeviceEvent::Alt, IsHeld(QRTKey::Alt));
    SendDeviceAction(_input->wheel);
}

// --- Keys and the 3D mouse ---------------------------------------------------------------------------------------------

void QRTGraphicWindow::HandleKeyboardEvent(int key, int kind)
{
    // A kind other than IsPress counts as a release. The event is shared with the mouse, and its x
    // and y stay as they were.
    QRTButtonEvent& event = kind == IsPress ? static_cast<QRTButtonEvent&>(_input->press) : _input->release;
    event.SetTimeStamp(GetStamp());
    event.device = _keyboard.Get();
    event.button = key;
    SendDeviceAction(event);
}

void QRTGraphicWindow::OnKeybdEvent(QRTKeybdType kind, unsigned virtualKey, unsigned modifiers)
{
    const QRTNotifierTransaction transaction;
    // The cleaner takes the event over and deletes it with the transaction, so it must be created
    // within one and not be deleted here.
    auto* const event = new QRTKeybdEvent(kind, virtualKey, modifiers, GetStamp());
    QRTCleaner::DeleteOnTransactionEnd(event);
    DispatchCallbacks(KEYBD_EVENT(), event);
}

void QRTGraphicWindow::HandleSpaceEvent(QRT4x4Matrix& motion, int button, int isPressed, int kind)
{
    if (kind == SpaceMotion) {
        _input->increment.device = _space.Get();
        _input->increment.motion = motion;
        SendDeviceAction(_input->increment);
    } else if (kind == SpaceButton) {
        // Uses the press and release objects of the mouse too, so the device has to be set each
        // time.
        QRTButtonEvent& event = isPressed ? static_cast<QRTButtonEvent&>(_input->press) : _input->release;
        event.device = _space.Get();
        event.button = button;
        SendDeviceAction(event);
    }
}

// --- Delayed calls -----------------------------------------------------------------------------------------------------

unsigned QRTGraphicWindow::AddDelayedCall(unsigned ms, DelayedCall call)
{
    // Zero means that no call was set: there is no area, no target or no timer to be had. Nothing
    // is stored then.
    call.identifier = _area && call.target ? _area->AddTimer(ms) : 0;
    if (call.identifier)
        _delayedCalls.push_back(call);
    return call.identifier;
}

void QRTGraphicWindow::RunDelayedCall(unsigned identifier)
{
    const auto found = std::find_if(_delayedCalls.begin(), _delayedCalls.end(),
                                    [=](const DelayedCall& call) { return call.identifier == identifier; });
    // The call may have been cancelled before its timer came through.
    if (found == _delayedCalls.end())
        return;
    const QRTRef<QRTGraphicWindow> self(this);
    // Copied and removed before it runs, because the method may set or cancel calls and so move
    // the elements of the list. It also makes each call run once; one that should repeat sets
    // itself again.
    const DelayedCall call = *found;
    CancelDelayedCall(identifier);
    (call.target->*call.method)(call.argument);
}

void QRTGraphicWindow::CancelDelayedCall(unsigned identifier)
{
    const auto isMeant = [=](const DelayedCall& call) { return call.identifier == identifier; };
    // The area is used without a test, as calls are stored only where there is one. It has to stay
    // until they are cancelled.
    if (identifier && std::erase_if(_delayedCalls, isMeant))
        _area->KillTimer(identifier);
}

void QRTGraphicWindow::CancelAllDelayedCall()
{
    // Stored identifiers are never 0, so each turn shortens the list and the loop ends.
    while (!_delayedCalls.empty())
        CancelDelayedCall(_delayedCalls.back().identifier);
}
