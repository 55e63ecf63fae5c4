#pragma once

#include <compare>
#include <string>
#include <string_view>

/// A text in UTF-8. Functions that take a `const char*` read null as an empty text.
class QRTString
{
public:
    QRTString(const char* text = nullptr) : _text(text ? text : "") {}
    explicit QRTString(std::string_view text) : _text(text) {}

    const char* ConvertToChar() const { return _text.c_str(); } ///< never null. It is valid until the text changes
    operator const char*() const { return _text.c_str(); }
    int GetLengthInChar() const { return static_cast<int>(_text.size()); } ///< in bytes
    bool IsEmpty() const { return _text.empty(); }
    /// 0: the texts are equal; below 0: this one comes first.
    int Compare(const QRTString& other) const;
    int CompareByCase(const QRTString& other) const;           ///< not 0: the texts are equal, also in capitals
    int SearchSubString(const char* text, int from = 0) const; ///< the position, from 0 on; -1: it isn't there
    QRTString SubString(int from, int count = -1) const;       ///< a count of -1 goes to the end
    QRTString& Append(const QRTString& text);
    QRTString& AppendNumber(int number);
    /// Answers how many there were; what the new text brings isn't replaced again.
    int ReplaceAll(const char* what, const char* with);

    friend bool operator==(const QRTString& a, const QRTString& b) { return a._text == b._text; }
    friend bool operator==(const QRTString& a, const char* b) { return a._text == (b ? b : ""); }
    friend std::strong_ordering operator<=>(const QRTString& a, const QRTString& b) { return a._text <=> b._text; }
    friend std::strong_ordering operator<=>(const QRTString& a, const char* b) { return a._text <=> (b ? b : ""); }

private:
    std::string _text;
};

const QRTString& QRTEmptyString(); ///< for functions that return a reference
