#pragma once

#include "system/QRTNotification.h"

enum QRTKeybdType : std::int32_t { QRTKeyIsDown = 1, QRTKeyIsUp = 2 };

/// A key, as a window reports it, or the pattern of keys that somebody waits for. An event has a time, a pattern has none.
class QRTKeybdEvent : public QRTNotification
{
    QRTDeclareClass(QRTKeybdEvent, QRTNotification)
public:
    static constexpr unsigned Control = 1, Shift = 2, Alt = 4, NumLock = 16, ScrollLock = 32; ///< modifiers

    /// Codes of keys that are no characters. Those of the function keys count from F1 = 0x10000.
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

    QRTKeybdEvent() = default; ///< matches any key of kind 0
    QRTKeybdEvent(QRTKeybdType kind, unsigned virtualKey, unsigned modifiers, unsigned time);
    QRTKeybdEvent(unsigned code, unsigned modifiers, QRTKeybdType kind, unsigned excludedModifiers);
    QRTKeybdEvent(char* text, unsigned modifiers, QRTKeybdType kind, unsigned excludedModifiers); ///< not copied
    QRTKeybdEvent(const QRTKeybdEvent& other);
    QRTKeybdEvent& operator=(const QRTKeybdEvent& other);

    /// 1: one of them is a pattern, and the other fits it. Two events never match.
    int operator&(const QRTKeybdEvent& other) const;

    unsigned GetTime() const { return _time; }
    /// Of a character key; null for the others, as for Shift alone. Letters are capitals, however they are typed: "F", and
    /// the modifiers tell whether Shift is held. With Control they are control characters: "\6" for an F.
    const char* GetText() const { return _text; }
    unsigned GetCode() const { return _code; }
    unsigned GetModifiers() const { return _modifiers; }
    /// Letters, digits and signs tell no release: whoever moves as long as W is held asks
    /// `QRTMessageLoop::GetKeyState('W') & 0x8000`.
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
