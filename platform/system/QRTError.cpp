/*
 * Builds the message of an error at the moment it is asked for. GetMessageText takes the
 * constructor's text, else the one that GetErrorTable offers for the code, else the code in
 * hexadecimal, and Insert then fills in the parameters. The result is stored in the error, which
 * thus owns what the returned pointer shows.
 */
#include "system/QRTError.h"

#include <charconv>
#include <cstdio>
#include <string_view>

namespace {

/// Puts the parameters where {s1} {s2} … and {i1} {i2} … stand; everything else stays.
std::string Insert(std::string_view text, const std::vector<std::string>& texts,
                   const std::vector<std::string>& numbers)
{
    std::string result;
    while (!text.empty()) {
        const std::size_t open = text.find('{');
        result += text.substr(0, open);
        if (open == std::string_view::npos)
            break;
        text.remove_prefix(open);

        const std::size_t close = text.find('}');
        const char kind = text.size() > 1 ? text[1] : '\0';
        std::size_t number = 0;
        if (close != std::string_view::npos && (kind == 's' || kind == 'i')) {
            const char* const end = text.data() + close;
            if (std::from_chars(text.data() + 2, end, number).ptr != end)
                number = 0;
        }
        // A brace that begins no mark is copied alone, and the search goes on right behind it:
        // "{x{s1}" still gets its first text.
        if (number == 0) { // no mark
            result += '{';
            text.remove_prefix(1);
            continue;
        }
        const std::vector<std::string>& values = kind == 's' ? texts : numbers;
        // Marks count from 1. One beyond the parameters vanishes: with a single text, "{s2}"
        // leaves nothing.
        if (number <= values.size())
            result += values[number - 1];
        text.remove_prefix(close + 1);
    }
    return result;
}

} // namespace

QRTError::QRTError(std::uint32_t code, const char* request, const char* diagnostic)
    : _code(code), _given{request ? request : "", diagnostic ? diagnostic : ""}
{}

const char* QRTError::GetMessageText(int which) const
{
    const int place = which == 0 ? 0 : 1;
    std::string text = _given[place];
    if (text.empty()) {
        unsigned count = 0;
        const QRTErrDsc* table = nullptr;
        GetErrorTable(&count, &table);
        // The loop doesn't stop at a match, so the last fitting row that has a text wins.
        for (const QRTErrDsc* row = table; row && row != table + count; ++row) {
            const char* const found = place == 0 ? row->request : row->diagnostic;
            if (row->code == _code && found)
                text = found;
        }
    }
    if (text.empty()) {
        char number[24];
        std::snprintf(number, sizeof number, "Error 0x%x", _code);
        text = number;
    }
    // Built anew at each call, so that parameters set since the last one show up.
    _messages[place] = Insert(text, _texts, _numbers);
    return _messages[place].c_str();
}

QRTError& QRTError::Setup(const char* source, int line)
{
    _source = source ? source : "";
    _line = line;
    return *this;
}

QRTError* QRTError::CloneSelf() const
{
    return new QRTError(*this);
}

void QRTError::GetErrorTable(unsigned* count, const QRTErrDsc** table) const
{
    if (count)
        *count = 0;
    if (table)
        *table = nullptr;
}
