/*
 * Turns native window messages into calls on a graphic window and passes its frames through the
 * message queue. PreTranslateMessage sees a message first and may swallow it, to make a middle
 * press of Alt with the right button or to hold a right press back; OnMessage spreads the rest
 * over the handlers. A request to draw goes from SendDoUpdateInEventQueue through a timer or the
 * idle queue to PostUpdate, whose message comes back to OnMessage and runs a draw job. The press
 * held back is shared by all areas, while focus and timers belong to one.
 */
#include "support/QRTWindowsDrawingArea.h"

#include "frames/QRTDrawingAreaIdleQueue.h"
#include "frames/QRTFrameManager.h"
#include "frames/QRTVisualizationScheduler.h"
#include "input/QRTButtonEvent.h"
#include "input/QRTDeviceKey.h"
#include "input/QRTKeybdEvent.h"
#include "support/QRTGraphicWindow.h"
#include "system/QRTRef.h"
#include "window/QRTMessageLoop.h"
#include "window/QRTScreen.h"

#include <algorithm>
#include <iterator>

namespace {

namespace Message = QRTWindowMessage;

using enum QRTButtonEvent::MouseButton;
using enum QRTGraphicWindow::InputKind;

constexpr float WheelNotch = 120;

/// A right press that is held back until it is clear whether it begins a long one. There is one mouse.
struct WithheldPress
{
    QRTMessage message;
    bool isPending = false;
    // Lets the next right press pass PreTranslateMessage; without it a reposted press would be
    // held back again.
    bool isReposted = false;
} withheld;

constexpr struct
{
    int key;
    QRTDeviceKey deviceKey;
} deviceKeys[] = {
    {QRTKey::Left, QRTDeviceKey::Left},       {QRTKey::Right, QRTDeviceKey::Right},
    {QRTKey::Up, QRTDeviceKey::Up},           {QRTKey::Down, QRTDeviceKey::Down},
    {QRTKey::PageUp, QRTDeviceKey::PageUp},   {QRTKey::PageDown, QRTDeviceKey::PageDown},
    {QRTKey::Insert, QRTDeviceKey::Insert},   {QRTKey::Delete, QRTDeviceKey::Delete},
    {QRTKey::Escape, QRTDeviceKey::Escape},   {QRTKey::Shift, QRTDeviceKey::Shift},
    {QRTKey::Control, QRTDeviceKey::Control}, {QRTKey::Return, QRTDeviceKey::Return},
    {QRTKey::Alt, QRTDeviceKey::Alt},
};

/// 0: the key is none of a device.
int GetDeviceKey(int key)
{
    const auto found =
        std::find_if(std::begin(deviceKeys), std::end(deviceKeys), [=](const auto& known) { return known.key == key; });
    return found == std::end(deviceKeys) ? 0 : static_cast<int>(found->deviceKey);
}

bool IsModifier(int key)
{
    // Holds for every key numbered from Shift to Pause, so it depends on the order of the key
    // numbers.
    return key >= QRTKey::Shift && key <= QRTKey::Pause;
}

/// All others are told by the character that they give.
bool IsToldByKey(int key)
{
    return key == QRTKey::Backspace || key == QRTKey::Tab || key == QRTKey::Return || key == QRTKey::CapsLock ||
           key == QRTKey::Escape || (key >= QRTKey::PageUp && key <= QRTKey::Print) || key == QRTKey::Insert ||
           key == QRTKey::Delete || (key >= QRTKey::F1 && key <= QRTKey::F12) || IsModifier(key);
}

bool IsDown(int key)
{
    return QRTMessageLoop::GetKeyState(key) & 0x8000;
}

unsigned GetModifiers()
{
    constexpr struct
    {
        int key;
        unsigned modifier;
    } modifiers[] = {
        {QRTKey::Control, QRTKeybdEvent::Control},
        {QRTKey::Shift, QRTKeybdEvent::Shift},
        {QRTKey::Alt, QRTKeybdEvent::Alt},
        {QRTKey::NumLock, QRTKeybdEvent::NumLock},
        {QRTKey::ScrollLock, QRTKeybdEvent::ScrollLock},
    };
    unsigned held = 0;
    for (const auto& [key, modifier] : modifiers)
        if (IsDown(key))
            held |= modifier;
    return held;
}

} // namespace

std::uint32_t QRTWindowsDrawingArea::_uDoUpdateMessage = 0;
int QRTWindowsDrawingArea::_NbMouseButtons = 0;

void QRTWindowsDrawingArea::RegisterMessage()
{
    // Until this has run the number is 0, so it must come before the first request for a frame.
    _uDoUpdateMessage = QRTMessageLoop::RegisterWindowMessage("WM_QRTGRAPHICWINDOW_DOUPDATE");
}

QRTWindowsDrawingArea::QRTWindowsDrawingArea(QRTGraphicWindow& window) : _window(&window)
{
    // A count of 0 is asked for again with each new area, so a mouse that is plugged in later is
    // still found.
    if (_NbMouseButtons == 0)
        _NbMouseButtons = QRTGetMouseButtonCount();
}

QRTWindowsDrawingArea::~QRTWindowsDrawingArea()
{
    // The order matters: the queue must not call an area that has ended, and with _window null
    // OnMessage leaves the messages of DestroyWindow to the base class.
    QRTDrawingAreaIdleQueue::Remove(this);
    _window = nullptr;
    DestroyWindow();
}

int QRTWindowsDrawingArea::IsDrawNeeded() const
{
    // Without a native window there is nothing to judge visibility by, so drawing counts as
    // needed. Focus or a running paint spares the visibility test.
    return !_isClosed && (_hasFocus || _isPainting || !GetHandle() || IsClientVisible());
}

void QRTWindowsDrawingArea::RegainFocus()
{
    if (_hasFocus)
        return;
    _hasFocus = SetFocus();
    _window->AttachSpaceDriver(); // a 3D mouse may have come meanwhile
}

// --- Draw jobs ---------------------------------------------------------------------------------------------------------

void QRTWindowsDrawingArea::SendDoUpdateInEventQueue()
{
    constexpr unsigned UpdateTimer = 1;
    // A timer that still runs stands for a request that hasn't been posted yet, so further
    // requests merge into it.
    if (_updateTimer)
        return;
    // SetTimer answers 0 when it fails. No message would then ever come, so the job is drawn at
    // once instead.
    _updateTimer = SetTimer(UpdateTimer, 0);
    if (_updateTimer)
        QRTDrawingAreaIdleQueue::Enqueue(this);
    else
        OnUpdateDisplayRequest(0);
}

void QRTWindowsDrawingArea::OnIdle()
{
    if (_updateTimer)
        PostUpdate();
}

int QRTWindowsDrawingArea::IsDrawing() const
{
    return _updateTimer != 0 || QRTVisualizationScheduler::GetInstance()->GetFrameManager()->HasFrames();
}

void QRTWindowsDrawingArea::PostUpdate()
{
    // Once the timer is 0, the next request starts a new round. Leaving the idle queue keeps
    // OnIdle from posting a second message for the same request, and a timer message that comes
    // late no longer matches in OnMessage.
    QRTMessageLoop::PostMessage(GetHandle(), _uDoUpdateMessage, 0, 0);
    KillTimer(std::exchange(_updateTimer, 0));
    QRTDrawingAreaIdleQueue::Remove(this);
}

void QRTWindowsDrawingArea::OnUpdateDisplayRequest(unsigned)
{
    // The scheduler is shared, so the message of one area moves on the waiting frames of all.
    QRTVisualizationScheduler::GetInstance()->DoDrawJob();
}

// --- Messages ----------------------------------------------------------------------------------------------------------

unsigned QRTWindowsDrawingArea::AddTimer(unsigned ms)
{
    // Numbers count up from 256 and so stay clear of the update timer, which is 1. The callback
    // captures nothing and finds its area through the window handle; an area that has lost its
    // graphic window ignores the call.
    return SetTimer(_nextTimer++, ms, [](HWND area, std::uint32_t, std::uint32_t timer, std::uint32_t) {
        const auto* const self = static_cast<QRTWindowsDrawingArea*>(FromHandle(area));
        if (self->_window)
            self->_window->RunDelayedCall(timer);
    });
}

void QRTWindowsDrawingArea::ChangeFocusMagnifier(int x, int y, int w, int h)
{
    constexpr std::int32_t Client = -4, Itself = 0;
    // The new rectangle is stored before the notice goes out, so that whoever reacts to the notice
    // finds the right place.
    _accessible.ChangFocus(x, y, w, h);
    QRTNotifyFocus(GetHandle(), Client, Itself);
}

bool QRTWindowsDrawingArea::PreTranslateMessage(QRTMessage& message)
{
    // From here until the release the right button counts as the middle one, even if Alt is let go
    // first.
    if (message.message == Message::RightDown && IsDown(QRTKey::Alt)) {
        _rightIsMiddle = true;
        PostAs(Message::MiddleDown, message);
        return true;
    }
    if (message.message == Message::RightUp && _rightIsMiddle) {
        PostAs(Message::MiddleUp, message);
        _rightIsMiddle = false;
        return true;
    }
    if (message.message == Message::Null)
        RepostWithheldPress();
    // The flag is read and cleared only for a right press, since the first test ends the condition
    // for other messages. Thus a reposted press uses it up and goes on to OnMessage.
    if (message.message != Message::RightDown || std::exchange(withheld.isReposted, false))
        return false;
    if (!_window || !_window->GetLongMouseMode())
        return false;
    withheld = {message, true, false};
    const unsigned held =
        (IsDown(QRTKey::Shift) ? QRTHeld::Shift : 0) | (IsDown(QRTKey::Control) ? QRTHeld::Control : 0);
    const QRTRef<QRTGraphicWindow> window(_window);
    // The graphic window hears of the press at once, with -1, -1 for the place, while the native
    // message waits in withheld. The reference keeps the window alive during the call.
    window->HandleMouseButtonEvent(RightButton, held, IsPress, -1, -1);
    return true;
}

/// A message of the right button, as one of the middle button.
void QRTWindowsDrawingArea::PostAs(std::uint32_t message, const QRTMessage& rightButton)
{
    // The right button must vanish from the held ones, as the receiver would otherwise see both.
    // Right with Shift becomes Middle with Shift for a press, and Shift alone for a release.
    std::uint64_t held = rightButton.wParam & ~std::uint64_t{QRTHeld::Right};
    if (message == Message::MiddleDown)
        held |= QRTHeld::Middle;
    QRTMessageLoop::PostMessage(GetHandle(), message, held, rightButton.lParam);
}

void QRTWindowsDrawingArea::RepostWithheldPress()
{
    // Clearing the flag first means that a press is posted once at most. If posting fails,
    // isReposted stays false and the next real press is still held back.
    if (!std::exchange(withheld.isPending, false))
        return;
    const QRTMessage& press = withheld.message;
    withheld.isReposted = QRTMessageLoop::PostMessage(press.window, press.message, press.wParam, press.lParam);
}

/// Where the host shows the pictures itself, it alone knows how they lie on the screen, and its messages tell the place. A window
/// on the screen hears nothing while a menu is open over it.
void QRTWindowsDrawingArea::FindMouse(int& x, int& y)
{
    if (GetDevice() && GetDevice()->window && GetCursorPosition(x, y)) {
        ScreenToClient(x, y);
    } else {
        x = _mouseX;
        y = _mouseY;
    }
}

std::int64_t QRTWindowsDrawingArea::OnMessage(const QRTMessage& message)
{
    if (!_window)
        return CWnd::OnMessage(message);
    if (message.message >= Message::MouseMove && message.message <= Message::MouseWheel) {
        _mouseX = message.GetX();
        _mouseY = message.GetY();
    }
    const QRTRef<QRTGraphicWindow> window(_window); // a handler may give up the last other reference
    // The number is only known at run time, so it can't be a case of the switch.
    if (message.message == _uDoUpdateMessage) {
        OnUpdateDisplayRequest(0);
        return 0;
    }
    // clang-format off
    switch (message.message) {
    case Message::Create:            _isClosed = false; WaitForKeys(); return 0;
    case Message::Destroy:
        // Set before the others are told, so that IsDrawNeeded already answers 0 while they react.
        _isClosed = true;
        QRTVisualizationScheduler::GetInstance()->GetFrameManager()->UnregisterGW(_window);
        window->OnAreaDestroyed();
        return 0;
    case Message::Size:              window->ResizeWindow(message.GetX(), message.GetY()); return 0;
    case Message::Paint:             OnPaint(); return 0;
    // Tells the system that the background is done, so that it doesn't wipe the picture before
    // each paint.
    case Message::EraseBackground:   return 1;
    case Message::Timer:             if (message.wParam == _updateTimer) PostUpdate(); return 0;

    case Message::LeftDown:          OnButtonDown(LeftButton, IsPress, message); return 0;
    case Message::LeftDoubleClick:   OnButtonDown(LeftButton, IsDoubleClick, message); return 0;
    case Message::LeftUp:            OnButtonUp(LeftButton, message); return 0;
    case Message::MiddleDown:        OnButtonDown(MiddleButton, IsPress, message); return 0;
    case Message::MiddleDoubleClick: OnButtonDown(MiddleButton, IsDoubleClick, message); return 0;
    case Message::MiddleUp:          OnButtonUp(MiddleButton, message); return 0;
    case Message::RightDown:         // alone it opens a menu
        if (message.wParam & (QRTHeld::Left | QRTHeld::Middle))
            OnButtonDown(RightButton, IsPress, message);
        return 0;
    case Message::RightDoubleClick:  OnButtonDown(RightButton, IsDoubleClick, message); return 0;
    // Unlike the other buttons, the release goes on to the base class as well.
    case Message::RightUp:           OnButtonUp(RightButton, message); break;
    case Message::MouseMove:         OnMouseMove(message); return 0;
    case Message::MouseLeave:        window->HandleMouseLeave(); return 0;
    // The upper 16 bits are signed: 120 gives 1 notch, -240 gives -2, and a fine wheel may give
    // 60, which is 0.5.
    case Message::MouseWheel:        window->HandleMouseWheel(static_cast<std::int16_t>(message.wParam >> 16) / WheelNotch); return 1;

    case Message::KillFocus:         _hasFocus = false; return 0;
    case Message::KeyDown:
    case Message::SystemKeyDown:     OnKeyDown(static_cast<int>(message.wParam), message.lParam & Message::KeyRepeats); return 0;
    case Message::KeyUp:
    case Message::SystemKeyUp:       OnKeyUp(static_cast<int>(message.wParam)); return 0;
    case Message::Character:         OnChar(static_cast<char16_t>(message.wParam)); return 0;
    }
    // clang-format on
    return CWnd::OnMessage(message);
}

void QRTWindowsDrawingArea::OnPaint()
{
    _isPainting = true;
    BeginPaint();
    _window->Expose();
    // Changes made while the window was hidden are drawn now. The flag is cleared before the
    // request, so one paint asks for one frame.
    if (std::exchange(_isOutdated, false))
        QRTVisualizationScheduler::GetInstance()->DrawRequest(_window);
    EndPaint();
    _isPainting = false;
}

void QRTWindowsDrawingArea::OnButtonDown(int button, int kind, const QRTMessage& message)
{
    RegainFocus();
    if (button != RightButton)
        SetCapture();
    _window->HandleMouseButtonEvent(button, static_cast<unsigned>(message.wParam), kind, message.GetX(),
                                    message.GetY());
}

/// The mouse stays captured while another button is down that captured it too.
void QRTWindowsDrawingArea::OnButtonUp(int button, const QRTMessage& message)
{
    // Leaves out the button that goes up. If Left goes up while Middle is down, Middle remains and
    // the capture stays. A middle button played by the right one isn't among the held buttons of
    // the message, so _rightIsMiddle stands in for it.
    const unsigned capturing =
        (button == LeftButton ? 0 : QRTHeld::Left) | (button == MiddleButton ? 0 : QRTHeld::Middle);
    if (!(message.wParam & capturing) && !(button == LeftButton && _rightIsMiddle))
        ReleaseCapture();
    _window->HandleMouseButtonEvent(button, static_cast<unsigned>(message.wParam), IsRelease, message.GetX(),
                                    message.GetY());
}

void QRTWindowsDrawingArea::OnMouseMove(const QRTMessage& message)
{
    constexpr int Left = 1, Middle = 2, Right = 4, Control = 8, Shift = 16;
    const auto held = static_cast<unsigned>(message.wParam);
    // Left with Control gives 1 + 8 = 9; the first extra button alone gives 2 + 16 = 18.
    int flags = (held & QRTHeld::Left ? Left : 0) | (held & QRTHeld::Middle ? Middle : 0) |
                (held & QRTHeld::Right ? Right : 0) | (held & QRTHeld::Control ? Control : 0);
    if (held & QRTHeld::FirstExtraButton) // reads as the middle button with Shift
        flags |= Middle | Shift;
    else if (held & QRTHeld::Shift)
        flags |= Shift;
    _window->HandleMouseMove(message.GetX(), message.GetY(), flags, IsDrawing(), 0);
}

void QRTWindowsDrawingArea::OnKeyDown(int key, bool repeats)
{
    // A held modifier would repeat without news; other keys are meant to repeat.
    if (repeats && IsModifier(key))
        return;
    if (IsToldByKey(key))
        _window->OnKeybdEvent(QRTKeyIsDown, key, GetModifiers());
    // A key can be told twice, once as a key and once as a device key: Escape is in both groups.
    // Letters are in neither and wait for OnChar.
    if (const int deviceKey = GetDeviceKey(key))
        _window->HandleKeyboardEvent(deviceKey, IsPress);
}

void QRTWindowsDrawingArea::OnKeyUp(int key)
{
    // Keys that are told by their character give no release here, only the press from OnChar.
    if (IsToldByKey(key))
        _window->OnKeybdEvent(QRTKeyIsUp, key, GetModifiers());
    const int deviceKey = GetDeviceKey(key);
    if (deviceKey && key != QRTKey::Alt) // a device only hears when Alt goes down
        _window->HandleKeyboardEvent(deviceKey, IsRelease);
}

/// Letters are told as capitals. The key of Return and others like it has told itself already, and a sign is no key, though
/// some have the same number: a point is no Delete, and M with Control no Return.
void QRTWindowsDrawingArea::OnChar(char16_t character)
{
    constexpr unsigned NoKey = 0x100;
    unsigned key = character;
    // Return gives character 13 while its key is down, so it stops here. M with Control gives 13
    // too, but Return is up, so it goes on and becomes 13 + 256 = 269.
    if (character < u' ' && IsToldByKey(character) && IsDown(character))
        return;
    if (character >= u'a' && character <= u'z')
        key = character - u'a' + u'A';
    else if (character != u' ')
        key |= NoKey;
    _window->OnKeybdEvent(QRTKeyIsDown, key, GetModifiers());
}
