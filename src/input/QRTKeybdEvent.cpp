/*
 * Turns a key into a code or a text of one character, and compares such events with patterns. The
 * constructor that takes a time makes events; the others that take a code or text leave the time
 * at 0, which marks a pattern. operator& finds out by the time which side is the pattern, and Fits
 * then compares key and modifiers.
 */
#include "input/QRTKeybdEvent.h"

#include "window/QRTMessage.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace {

// Shared by the keys that have no code of their own. It lies above the codes of the enum, so it
// can't be mistaken for one.
constexpr unsigned CharacterKey = 0x80000000;
constexpr unsigned FunctionKeyStep = 0x10000;

constexpr struct
{
    int virtualKey;
    unsigned code;
} NamedKeys[] = {
    {QRTKey::Escape, QRTKeybdEvent::Escape},     {QRTKey::Insert, QRTKeybdEvent::Insert},
    {QRTKey::Home, QRTKeybdEvent::Home},         {QRTKey::PageUp, QRTKeybdEvent::PageUp},
    {QRTKey::Delete, QRTKeybdEvent::Delete},     {QRTKey::End, QRTKeybdEvent::End},
    {QRTKey::PageDown, QRTKeybdEvent::PageDown}, {QRTKey::Up, QRTKeybdEvent::Up},
    {QRTKey::Left, QRTKeybdEvent::Left},         {QRTKey::Down, QRTKeybdEvent::Down},
    {QRTKey::Right, QRTKeybdEvent::Right},       {QRTKey::Backspace, QRTKeybdEvent::Backspace},
    {QRTKey::Tab, QRTKeybdEvent::Tab},           {QRTKey::Return, QRTKeybdEvent::Return},
    {QRTKey::Blank, QRTKeybdEvent::Blank},
};

/// Shift and Control have the numbers of the characters that Control with P and Q gives.
bool HasCharacter(unsigned virtualKey)
{
    return !(virtualKey >= QRTKey::Shift && virtualKey <= QRTKey::CapsLock) && virtualKey != QRTKey::Select &&
           virtualKey != QRTKey::Print;
}

unsigned GetCode(unsigned virtualKey)
{
    // The first function key gives 0x10000 and the twelfth 0xC0000, still below Escape with
    // 0x100000.
    if (virtualKey >= QRTKey::F1 && virtualKey <= QRTKey::F12)
        return (virtualKey - QRTKey::F1 + 1) * FunctionKeyStep;
    const auto named = std::find_if(std::begin(NamedKeys), std::end(NamedKeys), [=](const auto& key) {
        return static_cast<unsigned>(key.virtualKey) == virtualKey;
    });
    return named == std::end(NamedKeys) ? CharacterKey : named->code;
}

} // namespace

QRTKeybdEvent::QRTKeybdEvent(QRTKeybdType kind, unsigned virtualKey, unsigned modifiers, unsigned time)
    : _time(time), _code(::GetCode(virtualKey)), _modifiers(modifiers), _kind(kind)
{
    if (_code != CharacterKey || !HasCharacter(virtualKey))
        return;
    // The second element stays 0 and ends the string.
    _character[0] = static_cast<char>(virtualKey);
    _text = _character;
}

QRTKeybdEvent::QRTKeybdEvent(unsigned code, unsigned modifiers, QRTKeybdType kind, unsigned excludedModifiers)
    : _code(code), _modifiers(modifiers), _excludedModifiers(excludedModifiers), _kind(kind)
{}

QRTKeybdEvent::QRTKeybdEvent(char* text, unsigned modifiers, QRTKeybdType kind, unsigned excludedModifiers)
    : _text(text), _modifiers(modifiers), _excludedModifiers(excludedModifiers), _kind(kind)
{}

QRTKeybdEvent::QRTKeybdEvent(const QRTKeybdEvent& other) : QRTNotification(other)
{
    *this = other;
}

QRTKeybdEvent& QRTKeybdEvent::operator=(const QRTKeybdEvent& other)
{
    _time = other._time;
    _code = other._code;
    _modifiers = other._modifiers;
    _excludedModifiers = other._excludedModifiers;
    _kind = other._kind;
    std::copy(std::begin(other._character), std::end(other._character), _character);
    // A text in the other event's own buffer has to be redirected to this buffer, or it would
    // dangle once the other event is gone. A text from outside stays shared.
    _text = other._text == other._character ? _character : other._text;
    return *this;
}

int QRTKeybdEvent::operator&(const QRTKeybdEvent& other) const
{
    // When neither side has a time, the left one serves as the pattern.
    if ((_time && other._time) || _kind != other._kind)
        return 0;
    return _time ? other.Fits(*this) : Fits(other);
}

bool QRTKeybdEvent::Fits(const QRTKeybdEvent& event) const
{
    // A code other than 0 decides alone. The text counts only without a code, and a pattern with
    // neither accepts any key.
    if (_code ? _code != event._code : _text && (!event._text || std::strcmp(_text, event._text) != 0))
        return false;
    // Modifiers that the pattern doesn't name are ignored. With Control (1) wanted and Alt (4)
    // excluded, 3 fits, as Shift doesn't matter, but 5 doesn't.
    return (event._modifiers & _modifiers) == _modifiers && !(event._modifiers & _excludedModifiers);
}
