/*
 * Turns what the X server sends into entries of a MessageQueue. Read takes a batch of events,
 * offers each to the input method and gives the rest to HandleEvent, which finds the window in the
 * connection's table and passes mouse, keys and focus on to AddPointer, AddKey and AddActivation.
 * These add held keys and a converted time. The modifier masks, the clock offset and the active
 * window stay on the connection from one event to the next, so the order in which events are
 * handled matters.
 */
#include "threads/QRTClock.h"
#include "window/MessageQueue.h"
#include "window/WindowState.h"
#include "window/XConnection.h"

#include <utility>

#include <X11/XKBlib.h>
#include <X11/keysym.h>

namespace QRTInternal {

void XDisplay::Connection::Read(MessageQueue& queue)
{
    if (isLost)
        return CloseAll(queue);
    // XPending is asked once: what arrives while the batch is handled waits for the next call, so
    // a busy server can't hold the caller here. With three events waiting, at most three are
    // taken.
    for (int waiting = XPending(input); waiting > 0 && !isLost; --waiting) {
        XEvent event;
        XNextEvent(input, &event);
        // This has to come before the filter, which looks up the input context by the window in
        // the event. The context belongs to the window that gets the focus, not to the one under
        // the pointer.
        if (event.type == KeyPress || event.type == KeyRelease)
            event.xkey.window = GetKeyboardWindow(event.xkey.window);
        // A filtered event belongs to the input method, which may send the finished text later as
        // a key press with keycode 0.
        if (!XFilterEvent(&event, None))
            HandleEvent(event, queue);
    }
    // The focus goes from window to window through a moment without any; after a whole batch it has really left.
    if (isApplicationActive && !active) {
        isApplicationActive = false;
        queue.AddApplicationState(false);
    }
}

/// The server names the window under the pointer, within the one that has the keyboard.
Window XDisplay::Connection::GetKeyboardWindow(Window window) const
{
    const auto known = windows.find(window);
    WindowState* const state = known == windows.end() ? nullptr : WindowState::Find(known->second.handle);
    return state ? state->GetRoot().device.window : window;
}

void XDisplay::Connection::CloseAll(MessageQueue& queue)
{
    // Read comes here at each call once the connection is lost; the flag lets the windows hear of
    // it a single time.
    if (std::exchange(hasClosed, true))
        return;
    for (const auto& [id, known] : windows)
        if (const WindowState* const window = WindowState::Find(known.handle); window && window->IsOutermost())
            queue.AddInput({InputEvent::Kind::Close, known.handle});
}

void XDisplay::Connection::HandleEvent(XEvent& event, MessageQueue& queue)
{
    // This one concerns the whole keyboard, so it is handled before the look-up by window. Alt and
    // Num Lock may have moved to other modifier bits, hence the new masks.
    if (event.type == MappingNotify) {
        XRefreshKeyboardMapping(&event.xmapping);
        ReadModifiers();
        return;
    }
    const auto known = windows.find(event.xany.window);
    if (known == windows.end())
        return;
    const HWND window = known->second.handle;
    switch (event.type) {
    case MotionNotify: // these three begin alike
        return AddPointer(queue, InputEvent::Kind::Move, window, event.xbutton);
    case EnterNotify:
        // With a grab mark the pointer never moved: a window manager took it, or a menu.
        if (event.xcrossing.mode == NotifyNormal && event.xcrossing.detail != NotifyVirtual &&
            event.xcrossing.detail != NotifyNonlinearVirtual) {
            // A crossing event has its mode where a button event has its state. Without the copy,
            // NotifyNormal, which is 0, would read as no button and no key held.
            XButtonEvent entry = event.xbutton;
            entry.state = event.xcrossing.state;
            AddPointer(queue, InputEvent::Kind::Move, window, entry);
        }
        return;
    case LeaveNotify: { // who holds a button hears the mouse until its release, and then that it is outside
        constexpr unsigned ButtonsHeld = Button1Mask | Button2Mask | Button3Mask | Button4Mask | Button5Mask;
        const XCrossingEvent& crossing = event.xcrossing;
        const bool isOver =
            crossing.mode == NotifyUngrab || (crossing.mode == NotifyNormal && !(crossing.state & ButtonsHeld));
        if (isOver && !UserInput::Get().players)
            queue.AddInput({InputEvent::Kind::Leave, window});
        return;
    }
    case ButtonPress:
    case ButtonRelease: {
        const auto kind = event.type == ButtonPress ? InputEvent::Kind::Press : InputEvent::Kind::Release;
        const unsigned button = event.xbutton.button;
        WindowState* const state = WindowState::Find(window);
        // Only a press decides, and the release that follows shares its fate. Were the release
        // tested by itself, a dialog that closed in between would leave a release without its
        // press.
        if (kind == InputEvent::Kind::Press)
            isPressIgnored = state && state->GetRoot().isEmbedded && IsBehindDialog(event.xany.window);
        if (isPressIgnored)
            return;
        // The server tells a turn of the wheel as a press and a release of button 4 or 5. Only the
        // press counts, so one notch gives one message, with 1 for button 4 and -1 for button 5.
        if (button == Button4 || button == Button5) {
            if (kind == InputEvent::Kind::Press)
                AddPointer(queue, InputEvent::Kind::Wheel, window, event.xbutton, button == Button4 ? 1 : -1);
        } else {
            AddPointer(queue, kind, window, event.xbutton, static_cast<int>(button));
        }
        return;
    }
    case KeyPress:
    case KeyRelease:
        return AddKey(queue, window, event.xkey);
    case FocusIn:
    case FocusOut:
        return AddActivation(queue, window, event.xfocus);
    case Expose:
        // Only a mark, so several exposed areas in one batch come to one.
        if (WindowState* const state = WindowState::Find(window))
            state->isInvalid = true;
        return;
    case VisibilityNotify:
        known->second.isObscured = event.xvisibility.state == VisibilityFullyObscured;
        return;
    case ConfigureNotify: {
        const WindowState* const state = WindowState::Find(window);
        // The serial is that of the last request the server had handled when it sent the event.
        // With lastMove at 120, an event with 118 tells an outdated size and is dropped; 120 and
        // later ones count.
        if (state && !state->parent && event.xany.serial >= known->second.lastMove)
            queue.AddInput({InputEvent::Kind::Resize, window, {event.xconfigure.width, event.xconfigure.height}});
        return;
    }
    case ClientMessage:
        if (event.xclient.message_type == protocols && static_cast<Atom>(event.xclient.data.l[0]) == deleteWindow)
            queue.AddInput({InputEvent::Kind::Close, window});
        return;
    case DestroyNotify: // with its parent of another toolkit
        if (known->second.inputContext)
            XDestroyIC(known->second.inputContext);
        // The context is ended before this, as the entry holds its pointer. `known` is dead from
        // here on; `window` was copied out above and still serves for the message.
        windows.erase(known);
        queue.AddInput({InputEvent::Kind::Close, window});
        return;
    default:
        return;
    }
}

void XDisplay::Connection::AddPointer(MessageQueue& queue, InputEvent::Kind kind, HWND window,
                                      const XButtonEvent& event, int code)
{
    // While there are players, mouse and keys from the server are dropped, here, in AddKey and for
    // Leave. Focus, size and closing still get through.
    if (UserInput::Get().players)
        return;
    queue.AddInput({kind,
                    window,
                    {event.x, event.y},
                    {event.x_root, event.y_root},
                    GetHeld(event.state),
                    code,
                    GetClockTime(event.time),
                    static_cast<std::uint32_t>(event.time)});
}

void XDisplay::Connection::AddKey(MessageQueue& queue, HWND window, XKeyEvent& event)
{
    if (UserInput::Get().players)
        return;
    const bool isDown = event.type == KeyPress;
    KeySym symbol = NoSymbol;
    std::u16string text;
    // Text can be looked up only for a press; a release needs just the symbol. Either way the
    // symbol must be there before GetVirtualKey is called below.
    if (isDown)
        text = GetText(event, symbol);
    else
        XLookupString(&event, nullptr, 0, &symbol, nullptr);
    queue.AddInput({isDown ? InputEvent::Kind::KeyDown : InputEvent::Kind::KeyUp,
                    window,
                    {},
                    {event.x_root, event.y_root},
                    GetHeld(event.state),
                    GetVirtualKey(event, symbol),
                    GetClockTime(event.time),
                    static_cast<std::uint32_t>(event.time),
                    std::move(text)});
}

void XDisplay::Connection::AddActivation(MessageQueue& queue, HWND window, const XFocusChangeEvent& event)
{
    // Grabs leave the focus where it is, and NotifyInferior means that it stays within this
    // window. The details from NotifyPointer on tell of the pointer or the root, not of a window
    // that was given the focus.
    if (event.mode == NotifyGrab || event.mode == NotifyUngrab || event.detail == NotifyInferior ||
        event.detail >= NotifyPointer)
        return;
    const bool isIn = event.type == FocusIn;
    // When the focus goes from A to B, this becomes 0 and then B. Read looks at it after the
    // batch, so the application stays active.
    active = isIn ? window : 0;
    HearKeys(event.window, isIn);
    // Gaining the focus makes a missing context; losing it uses only one that exists.
    if (const XIC context = isIn ? MakeInputContext(event.window) : windows[event.window].inputContext)
        isIn ? XSetICFocus(context) : XUnsetICFocus(context);
    if (isIn && !std::exchange(isApplicationActive, true))
        queue.AddApplicationState(true);
    queue.AddInput({isIn ? InputEvent::Kind::Activate : InputEvent::Kind::Deactivate, window});
}

void XDisplay::Connection::ReadModifiers()
{
    // Which bit stands for these keys depends on the keyboard's mapping. A symbol without a
    // modifier gives 0, and GetHeld then doesn't report it.
    altMask = XkbKeysymToModifiers(input, XK_Alt_L);
    numLockMask = XkbKeysymToModifiers(input, XK_Num_Lock);
}

std::uint32_t XDisplay::Connection::GetHeld(unsigned state) const
{
    const struct
    {
        unsigned ofServer;
        std::uint32_t held;
    } bits[] = {
        {Button1Mask, QRTHeld::Left}, {Button2Mask, QRTHeld::Middle},  {Button3Mask, QRTHeld::Right},
        {ShiftMask, QRTHeld::Shift},  {ControlMask, QRTHeld::Control}, {altMask, Held::Alt},
        {LockMask, Held::CapsLock},   {numLockMask, Held::NumLock},
    };
    std::uint32_t held = 0;
    for (const auto& bit : bits)
        if (state & bit.ofServer)
            held |= bit.held;
    return held;
}

/// The stamp that took the shortest way here tells best how the two clocks differ.
std::uint32_t XDisplay::Connection::GetClockTime(Time stamp)
{
    const auto time = static_cast<std::uint32_t>(stamp);
    // Stamp 1000 at clock 5030 gives 4030; stamp 2000 at 6010 gives 4010, which is smaller and
    // kept. Stamp 3000 arriving late at 7100 would give 4100, so it becomes 7010. The signed
    // difference keeps the comparison right when the 32 bits wrap around.
    const std::uint32_t offset = static_cast<std::uint32_t>(QRTGetClock()) - time;
    if (!std::exchange(hasClockOffset, true) || static_cast<std::int32_t>(offset - clockOffset) < 0)
        clockOffset = offset;
    return time + clockOffset;
}

} // namespace QRTInternal
