#pragma once

#include <cstdint>

using HWND = std::uint32_t; ///< the number of a window, which no other window of the process ever gets. 0: no window

/// The numbers of messages. Brackets tell what wParam and lParam hold, where they hold something. A point is x | y << 16, both
/// signed, in pixels from the upper left corner of the window.
namespace QRTWindowMessage {
enum : std::uint32_t {
    Null = 0x0,
    Create = 0x1, ///< whoever answers -1 ends the new window
    Destroy = 0x2,
    Size = 0x5,     ///< (-, width | height << 16)
    Activate = 0x6, ///< (1: the window is in front now, 0: another one is)
    KillFocus = 0x8,
    Paint = 0xF,
    EraseBackground = 0x14,     ///< a window that doesn't handle it is filled with its colour
    ActivateApplication = 0x1C, ///< (1: a window of the program is in front now, 0: one of another program is)
    GetObject = 0x3D,
    CopyData = 0x4A,          ///< (sender, QRTCopyData*)
    ContextMenu = 0x7B,       ///< (the window under the cursor, point on the screen)
    InputDeviceChange = 0xFE, ///< (1: a device was connected, 2: it was taken away)
    Input = 0xFF,
    KeyDown = 0x100,       ///< (virtual key, KeyRepeats)
    KeyUp = 0x101,         ///< (virtual key)
    Character = 0x102,     ///< (UTF-16 unit)
    SystemKeyDown = 0x104, ///< a key was pressed while Alt was held
    SystemKeyUp = 0x105,
    Timer = 0x113,     ///< (identifier)
    MouseMove = 0x200, ///< (buttons, point), as for all messages of the mouse below
    LeftDown = 0x201,
    LeftUp = 0x202,
    LeftDoubleClick = 0x203,
    RightDown = 0x204,
    RightUp = 0x205,
    RightDoubleClick = 0x206,
    MiddleDown = 0x207,
    MiddleUp = 0x208,
    MiddleDoubleClick = 0x209,
    /// (buttons | turn << 16, point). The turn is 120 for each notch, and positive away from the user.
    MouseWheel = 0x20A,
    /// The mouse is over another window now. While a window has captured the mouse this doesn't come.
    MouseLeave = 0x2A3,
    FirstRegistered = 0xC000,
    LastRegistered = 0xFFFF,
};
inline constexpr std::int64_t KeyRepeats = 1 << 30;
} // namespace QRTWindowMessage

/// The bits in the buttons of mouse messages: what is held down.
namespace QRTHeld {
inline constexpr std::uint32_t Left = 1, Right = 2, Shift = 4, Control = 8, Middle = 16, FirstExtraButton = 32;
}

/// The numbers of keys. A letter has that of its capital, a digit that of its character.
namespace QRTKey {
enum : int {
    Backspace = 8,
    Tab = 9,
    Return = 13,
    Shift = 16,
    Control = 17,
    Alt = 18,
    Pause = 19,
    CapsLock = 20,
    Escape = 27,
    Blank = 32,
    PageUp = 33,
    PageDown = 34,
    End = 35,
    Home = 36,
    Left = 37,
    Up = 38,
    Right = 39,
    Down = 40,
    Select = 41,
    Print = 42,
    Insert = 45,
    Delete = 46,
    F1 = 112,
    F12 = 123,
    NumLock = 144,
    ScrollLock = 145,
    Other = 255, ///< a key that has no number here
};
}

struct QRTMessage
{
    HWND window = 0;
    std::uint32_t message = QRTWindowMessage::Null;
    std::uint64_t wParam = 0;
    std::int64_t lParam = 0;
    std::uint32_t time = 0; ///< in milliseconds, as GetTimeInMilliseconds tells it
    int x = 0, y = 0;       ///< where the cursor was on the screen

    int GetX() const { return static_cast<std::int16_t>(lParam); } ///< x of a point in lParam, or the width of a size
    int GetY() const { return static_cast<std::int16_t>(lParam >> 16); }
    static constexpr std::int64_t Pack(int x, int y)
    {
        return static_cast<std::uint16_t>(x) | std::int64_t{static_cast<std::uint16_t>(y)} << 16;
    }
};

/// What a CopyData message brings. It is valid only until the handler returns.
struct QRTCopyData
{
    std::uint64_t kind;
    std::uint32_t size;
    const void* data;
};
