#pragma once

#include "window/XDisplay.h"

#include <array>
#include <atomic>
#include <map>

#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace QRTInternal {

/// What the sources that speak to the X server share. No other header includes Xlib's.
struct XDisplay::Connection
{
    struct Known // a window of ours on the server
    {
        HWND handle;
        unsigned long lastMove = 0; // number of the request: what the server tells of earlier sizes is old
        bool isObscured = false;
        XIC inputContext = nullptr; // of the windows that get the keyboard
    };

    Connection(Display* input, Display* drawing);

    void Read(MessageQueue& queue);
    Window GetKeyboardWindow(Window window) const;
    void HandleEvent(XEvent& event, MessageQueue& queue);
    void AddPointer(MessageQueue& queue, InputEvent::Kind kind, HWND window, const XButtonEvent& event, int code = 0);
    void AddKey(MessageQueue& queue, HWND window, XKeyEvent& event);
    void HearKeys(Window window, bool on);
    bool IsBehindDialog(Window window);
    void AddActivation(MessageQueue& queue, HWND window, const XFocusChangeEvent& event);
    void CloseAll(MessageQueue& queue);

    std::u16string GetText(XKeyEvent& event, KeySym& symbol);
    int GetVirtualKey(const XKeyEvent& event, KeySym symbol) const;
    std::uint32_t GetHeld(unsigned state) const;
    std::uint32_t GetClockTime(Time stamp);
    void ReadModifiers();
    XIC MakeInputContext(Window window);
    Cursor GetCursor(QRTPointerShape shape);

    Display* const input;
    Display* const drawing;
    const Atom protocols, deleteWindow;
    std::map<Window, Known> windows; // as they were created
    std::array<Cursor, 10> cursors = {};
    GC pictures = nullptr;
    XIM inputMethod = nullptr;
    unsigned altMask = Mod1Mask, numLockMask = Mod2Mask;
    HWND active = 0;
    bool isApplicationActive = false;
    bool isPressIgnored = false; // until the button is released
    std::uint32_t clockOffset = 0; // from the server's time stamps to the messages' clock
    bool hasClockOffset = false;
    std::atomic<bool> isLost = false;
    bool hasClosed = false;
};

} // namespace QRTInternal
