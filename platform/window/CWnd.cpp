/*
 * Implements windows as thin objects over a WindowState, which lasts from Create or FromNative to
 * DestroyWindow. Where a window is on a display, calls go on to XDisplay; otherwise its geometry
 * and paint flag are just kept in the state. A handler reached through Send may end the window, so
 * methods note the handle first and look it up again before they touch the object. Focus and
 * capture are held by UserInput, outside the single window.
 */
#include "window/CWnd.h"

#include "window/MessageQueue.h"
#include "window/WindowState.h"
#include "window/XDisplay.h"

using namespace QRTInternal;

CWnd::CWnd() = default;

CWnd::~CWnd()
{
    DestroyWindow();
}

// The caller owns the result. It is null off the main thread, without a display, for number 0, and
// when the display refuses to wrap the window; the wrapper then ends here.
CWnd* CWnd::FromNative(std::uint64_t xWindow)
{
    XDisplay* const display = MessageQueue::IsMainThread() ? XDisplay::Get() : nullptr;
    if (!display || !xWindow)
        return nullptr;
    auto wrapper = std::make_unique<CWnd>();
    wrapper->_state = std::make_unique<WindowState>(*wrapper, nullptr);
    wrapper->_state->isForeign = true;
    return display->Wrap(*wrapper->_state, xWindow) ? wrapper.release() : nullptr;
}

CWnd* CWnd::FromHandle(HWND window)
{
    const WindowState* const state = WindowState::Find(window);
    return state ? &state->window : nullptr;
}

bool CWnd::Create(CWnd* parent, const char* name, int x, int y, int w, int h, std::uint32_t, bool visible)
{
    if (_state)
        return false;
    WindowState* const around = WindowState::Get(parent);
    _state = std::make_unique<WindowState>(*this, around);
    WindowState& state = *_state;
    state.x = x;
    state.y = y;
    state.width = w;
    state.height = h;
    state.isVisible = visible;
    // A child is on the display exactly when its parent is, even while invisible. A window without
    // a parent has to be visible and made on the main thread. A parent that has no state keeps its
    // child off the display.
    const bool isOnDisplay = around ? around->display != nullptr : visible && !parent && MessageQueue::IsMainThread();
    if (XDisplay* const display = isOnDisplay ? XDisplay::Get() : nullptr)
        display->Open(state, name ? name : "");
    else if (XDisplay* const drawn = XDisplay::Get())
        state.device.display = drawn->GetDrawing(); // for contexts that need no window
    state.isInvalid = !state.display;               // the display tells itself what is to be painted

    const HWND handle = state.handle;
    // The handler refuses the window with -1. It may also have ended the object, and then the
    // member must not be touched, which is why the handle is looked up first.
    if (state.Send(QRTWindowMessage::Create) == -1) {
        if (WindowState::Find(handle))
            _state.reset();
        return false;
    }
    // The first size is told once creation is accepted. This handler too may end the window, and
    // Create then returns false.
    if (WindowState::Find(handle))
        state.Send(QRTWindowMessage::Size, 0, QRTMessage::Pack(state.width, state.height));
    return WindowState::Find(handle) != nullptr;
}

void CWnd::DestroyWindow()
{
    // A Destroy handler that calls this again, or deletes the object, comes back here and finds
    // the end under way.
    if (!_state || _state->isEnding)
        return;
    _state->isEnding = true;
    const HWND handle = _state->handle;
    _state->Send(QRTWindowMessage::Destroy);
    if (!WindowState::Find(handle))
        return; // the handler ended the object
    // Children end before the state of their parent goes; those of a foreign window are left
    // alone.
    if (!_state->isForeign)
        for (const WindowState* const child : std::vector(_state->children))
            if (CWnd* const window = FromHandle(child->handle))
                window->DestroyWindow();
    _state.reset();
}

HWND CWnd::GetHandle() const
{
    return _state ? _state->handle : 0;
}

QRTNativeDevice* CWnd::GetDevice()
{
    return _state ? &_state->device : nullptr;
}

void CWnd::MoveWindow(int x, int y, int w, int h, bool repaint)
{
    if (!_state)
        return;
    const HWND handle = _state->handle;
    _state->x = x;
    _state->y = y;
    // The old size is compared before anything replaces it. A new size goes through SetSize
    // whatever the caller says about repainting; a mere move repaints only on request.
    const bool isResized = _state->width != w || _state->height != h;
    if (_state->display)
        _state->display->Move(*_state, w, h);
    if (isResized)
        _state->SetSize(w, h);
    else if (repaint && WindowState::Find(handle))
        Invalidate();
}

void CWnd::EnableWindow(bool enable)
{
    if (_state)
        _state->isEnabled = enable;
}

// Paints nothing itself: it sets the flag and wakes the window's queue. Several calls before the
// next BeginPaint leave just one flag.
void CWnd::Invalidate()
{
    if (!_state)
        return;
    _state->isInvalid = true;
    _state->queue->Wake();
}

// A window with a state but no display counts as visible, whatever Create was told.
bool CWnd::IsClientVisible() const
{
    return _state && (!_state->display || _state->display->IsVisible(*_state));
}

void CWnd::GetClientSize(int& w, int& h) const
{
    w = _state ? _state->width : 0;
    h = _state ? _state->height : 0;
}

namespace {

// Adds up positions towards the outermost window: a child at (10, 5) in a parent at (100, 50)
// gives (110, 55). A window on the display asks that instead, which ends the climb.
Place GetOrigin(const WindowState& window)
{
    if (window.display)
        return window.display->GetOrigin(window);
    Place origin{window.x, window.y};
    if (window.parent) {
        const Place around = GetOrigin(*window.parent);
        origin = {origin.x + around.x, origin.y + around.y};
    }
    return origin;
}

} // namespace

void CWnd::ClientToScreen(int& x, int& y) const
{
    const Place origin = _state ? GetOrigin(*_state) : Place();
    x += origin.x;
    y += origin.y;
}

void CWnd::ScreenToClient(int& x, int& y) const
{
    const Place origin = _state ? GetOrigin(*_state) : Place();
    x -= origin.x;
    y -= origin.y;
}

bool CWnd::SetFocus()
{
    if (!_state || !_state->AcceptsInput())
        return false;
    const HWND handle = _state->handle;
    if (_state->display)
        _state->display->SetFocus(*_state);
    UserInput::Get().SetFocus(*_state);
    // True means that the window still exists after the change of focus.
    return WindowState::Find(handle) != nullptr;
}

void CWnd::WaitForKeys()
{
    if (_state)
        _state->waitsForKeys = true;
}

void CWnd::SetCapture()
{
    if (!_state)
        return;
    UserInput::Get().SetCapture(_state->handle);
    // While there are players, the capture is kept in UserInput alone and the display's pointer
    // isn't grabbed.
    if (_state->display && !UserInput::Get().players)
        _state->display->Grab(*_state);
}

void CWnd::ReleaseCapture()
{
    // Looked up before the capture is cleared, for it tells whose display has to let go. The
    // holder may be another window than this one.
    const WindowState* const holder = WindowState::Find(UserInput::Get().GetCapture());
    UserInput::Get().SetCapture(0);
    if (holder && holder->display && !UserInput::Get().players)
        holder->display->Ungrab();
}

void CWnd::BeginPaint()
{
    if (!_state)
        return;
    // Cleared before the erasing, so that an Invalidate from a handler during the painting counts
    // for the next round.
    _state->isInvalid = false;
    _state->Send(QRTWindowMessage::EraseBackground);
}

void CWnd::EndPaint()
{
    if (_state && _state->display)
        _state->display->Flush();
}

std::uint32_t CWnd::SetTimer(std::uint32_t id, unsigned ms,
                             void (*procedure)(HWND, std::uint32_t message, std::uint32_t id, std::uint32_t time))
{
    // 0 is the answer for failure, so it cannot be a timer's number.
    if (!_state || id == 0)
        return 0;
    _state->queue->SetTimer(_state->handle, id, ms, procedure);
    return id;
}

void CWnd::KillTimer(std::uint32_t id)
{
    if (_state)
        _state->queue->KillTimer(_state->handle, id);
}

void CWnd::PutPicture(const std::uint8_t* rgba, int w, int h)
{
    if (_state && _state->display && rgba && w > 0 && h > 0)
        _state->display->PutPicture(*_state, rgba, w, h);
}

void CWnd::SetCursor(QRTPointerShape shape)
{
    if (_state && _state->display)
        _state->display->SetCursor(*_state, shape);
}

bool CWnd::GetCursorPosition(int& x, int& y)
{
    Place place = UserInput::Get().GetPointer();
    XDisplay* const display = UserInput::Get().players ? nullptr : XDisplay::Get();
    // The display's answer replaces the place from UserInput, which serves when there are players
    // or no display. On failure x and y stay as they were.
    if (display && !display->GetPointer(place))
        return false;
    x = place.x;
    y = place.y;
    return true;
}

bool CWnd::PreTranslateMessage(QRTMessage&)
{
    return false;
}

std::int64_t CWnd::OnMessage(const QRTMessage& message)
{
    switch (message.message) {
    // Even a window that draws nothing needs this pair, since BeginPaint takes back the paint
    // flag.
    case QRTWindowMessage::Paint:
        BeginPaint();
        EndPaint();
        return 0;
    case QRTWindowMessage::EraseBackground:
        if (_state && _state->display)
            _state->display->Erase(*_state);
        return 1;
    case QRTWindowMessage::RightUp: // the nearest window that knows a menu opens it
        for (HWND next = message.window; WindowState* const window = WindowState::Find(next);) {
            // The parent is noted before the handler runs, which may end this window. On the way
            // up the message keeps naming the window that was clicked, with its coordinates; the
            // first answer other than 0 stops it.
            next = window->parent ? window->parent->handle : 0;
            if (window->Send(QRTWindowMessage::ContextMenu, message.window, QRTMessage::Pack(message.x, message.y)) !=
                0)
                break;
        }
        return 0;
    default:
        return 0;
    }
}
