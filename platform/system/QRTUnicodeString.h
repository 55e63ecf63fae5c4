#pragma once

#include "system/QRTString.h"

#include <string>

/// UTF-16 text, a plain value. Conversions lose nothing: a byte that is no valid UTF-8 becomes the character of its own
/// number, a lone surrogate is written as three bytes and read back as itself.
class QRTUnicodeString
{
public:
    QRTUnicodeString(const char* text = nullptr);
    QRTUnicodeString(const QRTString& text);
    QRTUnicodeString(const char16_t* units, int count);

    QRTUnicodeString& BuildFromUCChar(const char16_t* units, int count); ///< replaces the text, zeros inside stay
    QRTUnicodeString& BuildFromUTF16(const char16_t* units, int count) { return BuildFromUCChar(units, count); }
    static QRTUnicodeString BuildFromNum(double value, const char* format = "%g"); ///< as printf in the C locale
    static QRTUnicodeString BuildFromNum(int value, const char* format = "%d");
    static QRTUnicodeString BuildFromNum(unsigned value, const char* format = "%u");

    const char16_t* ConvertToUCChar() const { return _text.c_str(); } ///< zero-terminated; valid until the text changes
    QRTString ConvertToString() const;
    char* ConvertToChar() const; ///< a new zero-terminated text, the caller calls free

    int GetLengthInChar() const { return static_cast<int>(_text.size()); } ///< 16-bit units: a surrogate pair counts 2
    char16_t operator[](int position) const { return _text[position]; }    ///< from 0
    bool IsEmpty() const { return _text.empty(); }
    void Clear() { _text.clear(); }
    int Compare(const QRTUnicodeString& other) const; ///< not 0 = EQUAL: the opposite of QRTString::Compare
    int SearchSubString(const QRTUnicodeString& text, int from = 0) const; ///< position from 0, or -1
    QRTUnicodeString SubString(int from, int count = -1) const;
    QRTUnicodeString& Append(const QRTUnicodeString& text);
    int ReplaceAll(const QRTUnicodeString& what, const QRTUnicodeString& with); ///< one pass; how many
    QRTUnicodeString& ToLower();
    QRTUnicodeString& Strip(int mode = 2); ///< blanks and line ends off: 0 front, 1 back, 2 both

    friend bool operator==(const QRTUnicodeString&, const QRTUnicodeString&) = default;
    friend bool operator<(const QRTUnicodeString& a, const QRTUnicodeString& b) { return a._text < b._text; }
    friend QRTUnicodeString operator+(QRTUnicodeString a, const QRTUnicodeString& b) { return a.Append(b); }

private:
    std::u16string _text;
};

using QRTSysTSUnicodeString = QRTUnicodeString; // copies are independent, which is all that name promises
