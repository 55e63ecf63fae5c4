#pragma once

#include "system/QRTNotification.h"

enum QRTKeybdType : std::int32_t { QRTKeyIsDown = 1, QRTKeyIsUp = 2 };

/// A key that was pressed or released. It may also be a pattern for the keys that somebody waits for; then it has no time.
class QRTKeybdEvent : public QRTNotification
{
    QRTDeclareClass(QRTKeybdEvent, QRTNotification)
public:
    static constexpr unsigned Control = 1, Shift = 2, Alt = 4, NumLock = 16, ScrollLock = 32; ///< bits of the modifiers

    /// The codes of keys that are no characters. Function keys count from F1 = 0x10000.
    enum Code : unsigned {
        Escape = 0x100000,
        Insert = 0x200000,
        Home = 0x300000,
        PageUp = 0x400000,
        Delete = 0x500000,
        End = 0x600000,
        PageDown = 0x700000,
        Up = 0x800000,
        Left = 0x900000,
        Down = 0xA00000,
        Right = 0xB00000,
        Backspace = 0xC00000,
        Tab = 0xD00000,
        Return = 0xE00000,
        Blank = 0xF00000
    };

    QRTKeybdEvent() = default; ///< a pattern that fits any key of kind 0
    QRTKeybdEvent(QRTKeybdType kind, unsigned virtualKey, unsigned modifiers, unsigned time);
    QRTKeybdEvent(unsigned code, unsigned modifiers, QRTKeybdType kind, unsigned excludedModifiers);
    /// The text isn't copied, and must live as long as the event.
    QRTKeybdEvent(char* text, unsigned modifiers, QRTKeybdType kind, unsigned excludedModifiers);
    QRTKeybdEvent(const QRTKeybdEvent& other);
    QRTKeybdEvent& operator=(const QRTKeybdEvent& other);

    /// 1: one of them is a pattern, and the other one fits it. Two events never fit each other.
    int operator&(const QRTKeybdEvent& other) const;

    unsigned GetTime() const { return _time; }
    /// The character that was typed; null for keys without one, such as Shift. Letters are always capitals, and the modifiers tell
    /// whether Shift is held. With Control letters become control characters, as "\6" for an F.
    const char* GetText() const { return _text; }
    unsigned GetCode() const { return _code; }
    unsigned GetModifiers() const { return _modifiers; }
    /// Whether the key was pressed or released. Letters, digits and signs don't tell that they are released. Ask
    /// `QRTMessageLoop::GetKeyState('W') & 0x8000` whether W is held.
    QRTKeybdType GetType() const { return _kind; }
    void Print() const {}

private:
    bool Fits(const QRTKeybdEvent& event) const;

    unsigned _time = 0;
    const char* _text = nullptr;
    unsigned _code = 0;
    unsigned _modifiers = 0, _excludedModifiers = 0;
    char _character[2] = {};
    QRTKeybdType _kind = {};
};
