#pragma once

#include "window/QRTMessage.h"

#include <atomic>
#include <bitset>
#include <string>

namespace QRTInternal {

struct WindowState;

/// What is held or switched on, beside the bits of the buttons word.
namespace Held {
inline constexpr std::uint32_t Alt = 0x100, CapsLock = 0x200, NumLock = 0x400, ScrollLock = 0x800;
inline constexpr std::uint32_t Switches = CapsLock | NumLock | ScrollLock;
inline constexpr std::uint32_t ButtonsWord = 0xFF;
inline constexpr std::uint32_t CountedHere = QRTHeld::FirstExtraButton | ScrollLock; // the display doesn't tell of them
} // namespace Held

struct Place
{
    int x = 0, y = 0;
    bool operator==(const Place&) const = default;
};

/// What happened to a window, as the display or the test player tells it.
struct InputEvent
{
    enum class Kind {
        Move,
        Leave,
        Press,
        Release,
        Wheel,
        KeyDown,
        KeyUp,
        Activate,
        Deactivate,
        ActivateApplication,
        Resize,
        Close
    };

    Kind kind;
    HWND window;
    Place place = {};        // in the window; of a Resize the new size
    Place screen = {};       // of the pointer
    std::uint32_t held = 0;  // before it happened
    int code = 0;            // button, notches, virtual key, 1 for in and 0 for out
    std::uint32_t time = 0;  // of the messages' clock
    std::uint32_t stamp = 0; // of the display's clock
    std::u16string text = {};
};

/// Makes messages of what the user does: who gets them, what is a double click, what stands in them. The display and the
/// test player go the same way, so tests hear what a user makes. Only the main thread has a user.
class UserInput
{
public:
    static UserInput& Get();

    void Handle(const InputEvent& event);

    QRTMessage MakeMessage(HWND window, std::uint32_t message, std::uint64_t wParam = 0, std::int64_t lParam = 0) const;
    int GetKeyState(int key) const;
    std::uint32_t GetHeld() const { return _held; }
    HWND GetActiveWindow() const { return _active; } ///< as the display tells
    HWND GetFocus() const { return _focus; }
    Place GetPointer() const { return _pointer; }

    void SetFocus(WindowState& window);
    void SetCapture(HWND window) { _capture = window; }
    HWND GetCapture() const { return _capture; }
    void SetDoubleClickTime(unsigned ms) { _doubleClickTime = ms; }
    void Forget(HWND window); ///< its end
    void LetGo();             ///< of all keys and buttons, unseen

    int players = 0; ///< while there are any, the real user is not heard

private:
    struct Click
    {
        HWND window = 0;
        int button = 0;
        Place place;
        std::uint32_t stamp = 0;
    };

    void HandlePointer(const InputEvent& event);
    void HandleLeave(HWND window);
    void HandleButton(const InputEvent& event, HWND target, Place place);
    static const WindowState* FindKeyReceiver(WindowState& window);
    void HandleKey(const InputEvent& event);
    void HandleActivation(const InputEvent& event, WindowState& window);
    bool IsDoubleClick(const Click& click);
    void SendMouse(const InputEvent& event, HWND target, std::uint32_t message, Place place, int turn = 0);
    std::int64_t SendInput(const InputEvent& event, HWND target, std::uint32_t message, std::uint64_t wParam,
                           std::int64_t lParam = 0);

    HWND _capture = 0, _focus = 0;
    std::atomic<HWND> _active = 0; // raw input reads it on its own thread
    std::uint32_t _held = 0;
    std::bitset<256> _keys;
    std::atomic<Place> _pointer = Place(); // on the screen; who posts from another thread reads it
    HWND _lastWindow = 0;                  // of the last move, and where it was
    Place _lastPlace;
    Click _lastClick;
    unsigned _doubleClickTime = 500;
};

} // namespace QRTInternal
