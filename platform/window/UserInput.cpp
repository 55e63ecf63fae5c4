/*
 * Turns input events, real or played, into window messages. Handle sorts them: pointer events go
 * to the window that captured the mouse or else to their own, keys to the window with the focus.
 * On the way it keeps the held buttons and keys, the pointer's place, the last click and the
 * focus, which later events and GetKeyState rely on. These records are brought up to date before a
 * message goes out, so that its handler sees the new state.
 */
#include "window/UserInput.h"

#include "threads/QRTClock.h"
#include "window/WindowState.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace QRTInternal {

namespace {

namespace Message = QRTWindowMessage;

constexpr int FirstExtraButton = 8; // as the display counts
constexpr int DoubleClickDistance = 4;
constexpr int WheelNotch = 120;

struct Button
{
    int number;
    std::uint32_t held;
    std::uint32_t down, up, doubleClick;
};
// The last one has no messages: pressing it only changes the held flags.
constexpr std::array Buttons = {
    Button{1, QRTHeld::Left, Message::LeftDown, Message::LeftUp, Message::LeftDoubleClick},
    Button{2, QRTHeld::Middle, Message::MiddleDown, Message::MiddleUp, Message::MiddleDoubleClick},
    Button{3, QRTHeld::Right, Message::RightDown, Message::RightUp, Message::RightDoubleClick},
    Button{FirstExtraButton, QRTHeld::FirstExtraButton, Message::Null, Message::Null, Message::Null},
};

struct HeldKey
{
    int key;
    std::uint32_t held;
    bool isSwitch; // on or off, not down
};
constexpr std::array HeldKeys = {
    HeldKey{QRTKey::Shift, QRTHeld::Shift, false}, HeldKey{QRTKey::Control, QRTHeld::Control, false},
    HeldKey{QRTKey::Alt, Held::Alt, false},        HeldKey{QRTKey::CapsLock, Held::CapsLock, true},
    HeldKey{QRTKey::NumLock, Held::NumLock, true}, HeldKey{QRTKey::ScrollLock, Held::ScrollLock, true},
};

const HeldKey* FindHeldKey(int key)
{
    const auto found = std::find_if(HeldKeys.begin(), HeldKeys.end(), [=](const HeldKey& h) { return h.key == key; });
    return found == HeldKeys.end() ? nullptr : &*found;
}

} // namespace

UserInput& UserInput::Get()
{
    static UserInput& input = *new UserInput;
    return input;
}

QRTMessage UserInput::MakeMessage(HWND window, std::uint32_t message, std::uint64_t wParam, std::int64_t lParam) const
{
    const Place pointer = _pointer;
    return {window, message, wParam, lParam, static_cast<std::uint32_t>(QRTGetClock()), pointer.x, pointer.y};
}

void UserInput::Handle(const InputEvent& event)
{
    WindowState* const window = WindowState::Find(event.window);
    if (!window)
        return;
    switch (event.kind) {
    case InputEvent::Kind::Move:
    case InputEvent::Kind::Press:
    case InputEvent::Kind::Release:
    case InputEvent::Kind::Wheel:
        HandlePointer(event);
        break;
    case InputEvent::Kind::Leave:
        HandleLeave(event.window);
        break;
    case InputEvent::Kind::KeyDown:
    case InputEvent::Kind::KeyUp:
        HandleKey(event);
        break;
    case InputEvent::Kind::Activate:
    case InputEvent::Kind::Deactivate:
    case InputEvent::Kind::ActivateApplication:
        HandleActivation(event, *window);
        break;
    case InputEvent::Kind::Resize:
        // For this kind the place carries the new width and height.
        window->SetSize(event.place.x, event.place.y);
        break;
    case InputEvent::Kind::Close:
        window->window.DestroyWindow();
        break;
    }
}

void UserInput::HandlePointer(const InputEvent& event)
{
    // The event knows most flags better, but those in CountedHere are kept by this class, so the
    // event's word on them is ignored.
    _held = (event.held & ~Held::CountedHere) | (_held & Held::CountedHere);
    _pointer = event.screen;

    const HWND target = _capture ? _capture : event.window;
    const WindowState* const window = WindowState::Find(target);
    if (!window || !window->AcceptsInput())
        return;
    Place place = event.place;
    // The event's place belongs to its own window; for a capturing window it is worked out anew
    // from the screen.
    if (target != event.window) {
        place = event.screen;
        window->window.ScreenToClient(place.x, place.y);
    }

    // A button never comes from a place that the window doesn't know.
    const bool isKnown = _lastWindow == target && _lastPlace == place;
    // A press at (5, 5) after a move to (3, 3) sends a move to (5, 5) first. A real move is sent
    // even if the place is the same.
    if (event.kind == InputEvent::Kind::Move || !isKnown) {
        _lastWindow = target;
        _lastPlace = place;
        SendMouse(event, target, Message::MouseMove, place);
    }
    if (event.kind == InputEvent::Kind::Wheel)
        SendMouse(event, target, Message::MouseWheel, place, event.code * WheelNotch);
    else if (event.kind != InputEvent::Kind::Move)
        HandleButton(event, target, place);
}

/// Who captured the mouse hears of it after the release.
void UserInput::HandleLeave(HWND window)
{
    // While the mouse is captured, moves outside still go to the capturing window, so it hasn't
    // left. Other windows hear of it only if they were the last to get a move.
    if (_capture || window != _lastWindow)
        return;
    _lastWindow = 0; // a button that comes first from there brings its place along
    WindowState::Find(window)->Send(Message::MouseLeave);
}

void UserInput::HandleButton(const InputEvent& event, HWND target, Place place)
{
    const auto button =
        std::find_if(Buttons.begin(), Buttons.end(), [&](const Button& b) { return b.number == event.code; });
    if (button == Buttons.end())
        return;
    std::uint32_t message = button->up;
    if (event.kind == InputEvent::Kind::Press) {
        // Changed before sending, so that the message for a press includes its own button, and the
        // one for a release doesn't.
        _held |= button->held;
        message = IsDoubleClick({target, event.code, place, event.stamp}) ? button->doubleClick : button->down;
    } else {
        _held &= ~button->held;
    }
    if (message != Message::Null)
        SendMouse(event, target, message, place);
}

/// Also notes the press. The third quick one is a press again.
bool UserInput::IsDoubleClick(const Click& click)
{
    // Window and button must match, and the place may differ by 4 pixels each way: 4 right and 4
    // down still counts, 5 right doesn't.
    const bool isDouble = click.window == _lastClick.window && click.button == _lastClick.button &&
                          click.stamp - _lastClick.stamp <= _doubleClickTime &&
                          std::abs(click.place.x - _lastClick.place.x) <= DoubleClickDistance &&
                          std::abs(click.place.y - _lastClick.place.y) <= DoubleClickDistance;
    _lastClick = isDouble ? Click{} : click;
    return isDouble;
}

void UserInput::SendMouse(const InputEvent& event, HWND target, std::uint32_t message, Place place, int turn)
{
    // The low half holds the buttons, the high half the turn of the wheel: one notch towards the
    // user is -120, or FF88 there.
    const std::uint32_t word = (_held & Held::ButtonsWord) | static_cast<std::uint32_t>(turn) << 16;
    SendInput(event, target, message, word, QRTMessage::Pack(place.x, place.y));
}

std::int64_t UserInput::SendInput(const InputEvent& event, HWND target, std::uint32_t message, std::uint64_t wParam,
                                  std::int64_t lParam)
{
    // Looked up for each message, because the handler of an earlier one, such as the move before a
    // press, may have destroyed the window.
    WindowState* const window = WindowState::Find(target);
    if (!window)
        return 0;
    return window->Handle({target, message, wParam, lParam, event.time, event.screen.x, event.screen.y});
}

/// Of the window that has the keyboard: what was given the focus in there, else the first one that waits for keys.
const WindowState* UserInput::FindKeyReceiver(WindowState& window)
{
    const WindowState* const focus = WindowState::Find(window.GetRoot().focus);
    // The root remembers one focus for all the windows below it, which may lie outside the one
    // that has the keyboard; then it doesn't count.
    if (focus && focus->IsWithin(window.handle))
        return focus;
    const WindowState* const waiting = window.FindWaitingForKeys();
    return waiting ? waiting : &window;
}

void UserInput::HandleKey(const InputEvent& event)
{
    const bool isDown = event.kind == InputEvent::Kind::KeyDown;
    _held = (event.held & ~Held::CountedHere) | (_held & Held::CountedHere);
    // Noted before the flags change, so that the release of Alt itself is still a system key.
    const bool wasWithAlt = _held & Held::Alt;
    const std::size_t key = event.code & 0xFF;
    // A key that is already down repeats. Other stands for many keys, so two of them in a row are
    // not taken for a repeat.
    const bool repeats = isDown && key != QRTKey::Other && _keys[key];
    _keys[key] = isDown && key != 0;
    if (const HeldKey* const heldKey = FindHeldKey(event.code)) {
        // Shift, Control and Alt follow the key. A lock changes on the first press only, or
        // holding Caps Lock would flip it again and again.
        if (!heldKey->isSwitch)
            _held = isDown ? _held | heldKey->held : _held & ~heldKey->held;
        else if (isDown && !repeats)
            _held ^= heldKey->held;
    }

    const WindowState* const window = FindKeyReceiver(*WindowState::Find(event.window));
    // Comes after the records above, so that GetKeyState stays right even when the window takes no
    // input.
    if (!window->AcceptsInput())
        return;
    const HWND target = window->handle;
    // Alt together with Control still types, as AltGr on many keyboards counts as both.
    const bool isSystem = (wasWithAlt || _held & Held::Alt) && !(_held & QRTHeld::Control);
    // An event with code 0 brings text alone, without key messages.
    if (event.code) {
        const std::uint32_t down = isSystem ? Message::SystemKeyDown : Message::KeyDown;
        const std::uint32_t up = isSystem ? Message::SystemKeyUp : Message::KeyUp;
        SendInput(event, target, isDown ? down : up, event.code, repeats ? Message::KeyRepeats : 0);
    }
    if (isDown && !isSystem)
        for (const char16_t unit : event.text)
            SendInput(event, target, Message::Character, unit, repeats ? Message::KeyRepeats : 0);
}

void UserInput::HandleActivation(const InputEvent& event, WindowState& window)
{
    if (event.kind == InputEvent::Kind::ActivateApplication) {
        if (!players)
            window.Send(Message::ActivateApplication, event.code);
        return;
    }
    const bool isIn = event.kind == InputEvent::Kind::Activate;
    _active = isIn ? event.window : 0;
    if (isIn && window.focus)
        _focus = window.focus;
    // With a player, real changes of the active window are noted but not told, and the keys that
    // it holds stay down.
    if (players)
        return;
    const WindowState* const focus = WindowState::Find(_focus);
    // Found before Activate is sent, as its handler may move the focus. The window itself is
    // looked up afterwards, since the handler may have destroyed it.
    const HWND left = !isIn && focus && focus->IsWithin(event.window) ? _focus : 0;
    // Releases that happen in another program are not heard here, so keys would seem stuck.
    if (!isIn)
        LetGo();
    window.Send(Message::Activate, isIn);
    if (WindowState* const loser = WindowState::Find(left))
        loser->Send(Message::KillFocus);
}

int UserInput::GetKeyState(int key) const
{
    constexpr int IsDown = 0x8000, IsOn = 1;
    if (key < 0 || key >= static_cast<int>(_keys.size()))
        return 0;
    const HeldKey* const held = FindHeldKey(key);
    if (held && !held->isSwitch)
        return _held & held->held ? IsDown : 0;
    // A lock key has both parts: Caps Lock held down while it is on gives 0x8001.
    return (_keys[key] ? IsDown : 0) | (held && _held & held->held ? IsOn : 0);
}

void UserInput::SetFocus(WindowState& window)
{
    // Kept in the root even if the focus doesn't change, because HandleActivation takes it from
    // there when the window becomes active again.
    window.GetRoot().focus = window.handle;
    if (_focus == window.handle)
        return;
    WindowState* const loser = WindowState::Find(_focus);
    // Changed before the message, so that a handler of KillFocus already finds the new focus.
    _focus = window.handle;
    if (loser)
        loser->Send(Message::KillFocus);
}

void UserInput::LetGo()
{
    _keys.reset();
    // Locks stay on: they are states, not keys that someone holds.
    _held &= Held::Switches;
}

void UserInput::Forget(HWND window)
{
    // A capture by a window that is gone would swallow all pointer events, since HandlePointer
    // prefers it to the event's own window and gives up when it isn't found.
    for (HWND* const known : {&_capture, &_focus, &_lastWindow, &_lastClick.window})
        if (*known == window)
            *known = 0;
    if (_active == window)
        _active = 0;
}

} // namespace QRTInternal
