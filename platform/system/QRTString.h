#pragma once

#include <compare>
#include <string>
#include <string_view>

/// 8-bit text (UTF-8), a plain value. Where a `const char*` comes in, null counts as the empty text.
class QRTString
{
public:
    QRTString(const char* text = nullptr) : _text(text ? text : "") {}
    explicit QRTString(std::string_view text) : _text(text) {}

    const char* ConvertToChar() const { return _text.c_str(); } ///< never null; valid until the string changes
    operator const char*() const { return _text.c_str(); }
    int GetLengthInChar() const { return static_cast<int>(_text.size()); } ///< bytes
    bool IsEmpty() const { return _text.empty(); }
    int Compare(const QRTString& other) const;                 ///< 0 = EQUAL, else the order by bytes
    int CompareByCase(const QRTString& other) const;           ///< not 0 = EQUAL, capitals count
    int SearchSubString(const char* text, int from = 0) const; ///< position from 0, or -1
    QRTString SubString(int from, int count = -1) const;       ///< -1: to the end
    QRTString& Append(const QRTString& text);
    QRTString& AppendNumber(int number);
    int ReplaceAll(const char* what, const char* with); ///< one pass; how many

    friend bool operator==(const QRTString& a, const QRTString& b) { return a._text == b._text; }
    friend bool operator==(const QRTString& a, const char* b) { return a._text == (b ? b : ""); }
    friend std::strong_ordering operator<=>(const QRTString& a, const QRTString& b) { return a._text <=> b._text; }
    friend std::strong_ordering operator<=>(const QRTString& a, const char* b) { return a._text <=> (b ? b : ""); }

private:
    std::string _text;
};

const QRTString& QRTEmptyString(); ///< for functions that return a reference
