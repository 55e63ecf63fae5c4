#pragma once

#include "system/QRTNotification.h"

enum QRTKeybdType : std::int32_t { QRTKeyIsDown = 1, QRTKeyIsUp = 2 };

/// A key, as a window reports it, or the pattern of keys that somebody waits for. An event has a time, a pattern has none.
class QRTKeybdEvent : public QRTNotification
{
    QRTDeclareClass(QRTKeybdEvent, QRTNotification)
public:
    static constexpr unsigned Control = 1, Shift = 2, Alt = 4, NumLock = 16, ScrollLock = 32; ///< modifiers

    QRTKeybdEvent() = default; ///< matches any key of kind 0
    QRTKeybdEvent(QRTKeybdType kind, unsigned virtualKey, unsigned modifiers, unsigned time);
    QRTKeybdEvent(unsigned code, unsigned modifiers, QRTKeybdType kind, unsigned excludedModifiers);
    QRTKeybdEvent(char* text, unsigned modifiers, QRTKeybdType kind, unsigned excludedModifiers); ///< not copied
    QRTKeybdEvent(const QRTKeybdEvent& other);
    QRTKeybdEvent& operator=(const QRTKeybdEvent& other);

    /// 1: one of them is a pattern, and the other fits it. Two events never match.
    int operator&(const QRTKeybdEvent& other) const;

    unsigned GetTime() const { return _time; }
    const char* GetText() const { return _text; } ///< of a character key; null for the others
    unsigned GetCode() const { return _code; }
    unsigned GetModifiers() const { return _modifiers; }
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
