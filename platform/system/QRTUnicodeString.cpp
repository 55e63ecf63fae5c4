/*
 * Keeps a text as UTF-16 units in one string and converts it from and to UTF-8 and from numbers.
 * Bytes come in through Decode and go out through Encode; a number is first written by printf in
 * Format and then decoded like other bytes. Searching, cutting and replacing are left to the
 * QRTInternal algorithms. Methods that answer a reference change the object itself, so calls can
 * be chained.
 */
#include "system/QRTUnicodeString.h"
#include "system/QRTCNumbers.h"
#include "system/QRTCodePage.h"
#include "system/TextAlgorithms.h"

#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <cwctype>

namespace {

std::u16string Decode(const char* text, int count)
{
    // One unit for each byte is enough: a sequence of 4 bytes gives a surrogate pair, 2 units, and
    // shorter ones give 1. The resize then cuts off what wasn't written.
    std::u16string units(static_cast<std::size_t>(count), u'\0');
    units.resize(static_cast<std::size_t>(QRTSysTSCodePage::ConvertUTF8ToUCS2(text, count, units.data())));
    return units;
}

std::string Encode(const std::u16string& text)
{
    // A unit takes 3 bytes at most, and a surrogate pair 4 for its two units, so the room can't
    // run out.
    std::string bytes(text.size() * 4, '\0');
    const int count = static_cast<int>(text.size());
    bytes.resize(static_cast<std::size_t>(QRTSysTSCodePage::ConvertUCS2ToUTF8(text.data(), count, bytes.data())));
    return bytes;
}

template <class Number>
QRTUnicodeString Format(const char* format, Number value)
{
    const QRTCNumbers numbers;
    char shortText[64];
    const int length = std::snprintf(shortText, sizeof shortText, format, value);
    // The length leaves out the closing zero: 63 characters still fit, 64 need the second pass. A
    // negative length is a failure of printf and gives an empty text.
    if (length < static_cast<int>(sizeof shortText))
        return length < 0 ? "" : shortText;
    std::string text(static_cast<std::size_t>(length), '\0');
    // The closing zero goes to the place that std::string keeps behind its last character.
    std::snprintf(text.data(), text.size() + 1, format, value);
    return text.c_str();
}

char16_t LowerUnit(char16_t unit)
{
    // Made once and kept for the process. Where it can't be made, the program's current locale
    // decides.
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return static_cast<char16_t>(unicode ? towlower_l(unit, unicode) : std::towlower(unit));
}

} // namespace

QRTUnicodeString::QRTUnicodeString(const char* text)
    : _text(text ? Decode(text, static_cast<int>(std::strlen(text))) : std::u16string())
{}

QRTUnicodeString::QRTUnicodeString(const QRTString& text) : _text(Decode(text, text.GetLengthInChar())) {}

QRTUnicodeString::QRTUnicodeString(const char16_t* units, int count)
{
    BuildFromUCChar(units, count);
}

QRTUnicodeString& QRTUnicodeString::BuildFromUCChar(const char16_t* units, int count)
{
    _text = units && count > 0 ? std::u16string(units, static_cast<std::size_t>(count)) : std::u16string();
    return *this;
}

QRTUnicodeString QRTUnicodeString::BuildFromNum(double value, const char* format)
{
    return Format(format, value);
}
QRTUnicodeString QRTUnicodeString::BuildFromNum(int value, const char* format)
{
    return Format(format, value);
}
QRTUnicodeString QRTUnicodeString::BuildFromNum(unsigned value, const char* format)
{
    return Format(format, value);
}

QRTString QRTUnicodeString::ConvertToString() const
{
    return QRTString(std::string_view(Encode(_text)));
}

char* QRTUnicodeString::ConvertToChar() const
{
    const std::string bytes = Encode(_text);
    char* const copy = static_cast<char*>(std::malloc(bytes.size() + 1));
    if (copy)
        std::memcpy(copy, bytes.c_str(), bytes.size() + 1);
    return copy;
}

int QRTUnicodeString::Compare(const QRTUnicodeString& other) const
{
    return _text == other._text;
}

int QRTUnicodeString::SearchSubString(const QRTUnicodeString& text, int from) const
{
    return QRTInternal::Search(_text, text._text, from);
}

QRTUnicodeString QRTUnicodeString::SubString(int from, int count) const
{
    QRTUnicodeString result;
    result._text = QRTInternal::Piece(_text, from, count);
    return result;
}

QRTUnicodeString& QRTUnicodeString::Append(const QRTUnicodeString& text)
{
    _text += text._text;
    return *this;
}

int QRTUnicodeString::ReplaceAll(const QRTUnicodeString& what, const QRTUnicodeString& with)
{
    return QRTInternal::ReplaceAll(_text, what._text, with._text);
}

QRTUnicodeString& QRTUnicodeString::ToLower()
{
    for (char16_t& unit : _text)
        unit = LowerUnit(unit);
    return *this;
}

QRTUnicodeString& QRTUnicodeString::Strip(int mode)
{
    constexpr char16_t Blanks[] = u" \t\r\n";
    // In a text of blanks alone the search gives npos, and npos + 1 is 0, so all of it is erased.
    if (mode != 0)
        _text.erase(_text.find_last_not_of(Blanks) + 1);
    if (mode != 1)
        _text.erase(0, _text.find_first_not_of(Blanks));
    return *this;
}
