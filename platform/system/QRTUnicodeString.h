#pragma once

#include "system/QRTString.h"

#include <string>

/// A text in UTF-16. Conversions from and to UTF-8 lose nothing: a byte that is no valid UTF-8 becomes the character with its
/// number, and half of a surrogate pair becomes three bytes, which are read back as that half.
class QRTUnicodeString
{
public:
    QRTUnicodeString(const char* text = nullptr);
    QRTUnicodeString(const QRTString& text);
    QRTUnicodeString(const char16_t* units, int count);

    /// Replaces the text by so many units, also zeros among them.
    QRTUnicodeString& BuildFromUCChar(const char16_t* units, int count);
    QRTUnicodeString& BuildFromUTF16(const char16_t* units, int count) { return BuildFromUCChar(units, count); }
    /// Writes the number as printf does, always with a point.
    static QRTUnicodeString BuildFromNum(double value, const char* format = "%g");
    static QRTUnicodeString BuildFromNum(int value, const char* format = "%d");
    static QRTUnicodeString BuildFromNum(unsigned value, const char* format = "%u");

    /// The text with a zero at its end, valid until the text changes.
    const char16_t* ConvertToUCChar() const { return _text.c_str(); }
    QRTString ConvertToString() const;
    char* ConvertToChar() const; ///< a copy in UTF-8 with a zero at its end, which the caller ends by free

    /// In units of 16 bits, so that a surrogate pair counts 2.
    int GetLengthInChar() const { return static_cast<int>(_text.size()); }
    char16_t operator[](int position) const { return _text[position]; } ///< positions count from 0
    bool IsEmpty() const { return _text.empty(); }
    void Clear() { _text.clear(); }
    /// Not 0: the texts are equal. QRTString::Compare answers 0 for that.
    int Compare(const QRTUnicodeString& other) const;
    /// The position, from 0 on; -1: it isn't there.
    int SearchSubString(const QRTUnicodeString& text, int from = 0) const;
    QRTUnicodeString SubString(int from, int count = -1) const;
    QRTUnicodeString& Append(const QRTUnicodeString& text);
    /// Answers how many there were; what the new text brings isn't replaced again.
    int ReplaceAll(const QRTUnicodeString& what, const QRTUnicodeString& with);
    QRTUnicodeString& ToLower();
    QRTUnicodeString& Strip(int mode = 2); ///< takes blanks and line ends off. 0: in front, 1: behind, 2: on both sides

    friend bool operator==(const QRTUnicodeString&, const QRTUnicodeString&) = default;
    friend bool operator<(const QRTUnicodeString& a, const QRTUnicodeString& b) { return a._text < b._text; }
    friend QRTUnicodeString operator+(QRTUnicodeString a, const QRTUnicodeString& b) { return a.Append(b); }

private:
    std::u16string _text;
};

// The name promises that threads may share copies, which holds for all texts.
using QRTSysTSUnicodeString = QRTUnicodeString;
