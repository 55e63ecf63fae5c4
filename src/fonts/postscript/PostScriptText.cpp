/*
 * Picks keys, words and numbers out of PostScript-like text. The lookups return views into the
 * caller's text, such as that of a PostScriptFile, so this text must outlive them. A typical path
 * is FindItem for the rest of a line, GetEnclosed or GetWord to narrow it, then GetInteger or
 * GetReal, where unreadable input ends as 0.
 */
#include "fonts/postscript/PostScriptText.h"

#include "fonts/QRTFontResourceError.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>

namespace QRTInternal {

PostScriptFile::PostScriptFile(const std::string& path) : _file(MappedFile::Copy(path.c_str()))
{
    if (!_file.IsOpen())
        QRTThrow(QRTFontResourceError(FoInNotReadable), path);
}

std::optional<std::string_view> FindItem(std::string_view text, std::string_view key)
{
    const auto endsHere = [&](std::size_t at) {
        return at == text.size() || !std::isalnum(static_cast<unsigned char>(text[at]));
    };
    for (std::size_t at = 0; (at = text.find(key, at)) != text.npos; at += key.size()) {
        const bool beginsHere = key[0] == '/' || at == 0 || text[at - 1] == '\n' || text[at - 1] == '\r';
        // A longer name must not match: "/FontName" is passed over in "/FontNames", and the search
        // goes on behind it.
        if (beginsHere && endsHere(at + key.size())) {
            const std::string_view rest = text.substr(at + key.size());
            return rest.substr(0, rest.find_first_of("\r\n"));
        }
    }
    return std::nullopt;
}

std::optional<std::string_view> GetEnclosed(std::string_view text, char open, char close)
{
    const std::size_t start = text.find(open);
    if (start == text.npos)
        return std::nullopt;
    // The opening character goes first, so `open` and `close` may be the same.
    text.remove_prefix(start + 1);
    return text.substr(0, text.find(close));
}

std::string_view GetWord(std::string_view line, int number)
{
    QRTTokens words(line, " \t\r\n");
    std::string_view word;
    for (int i = 0; i <= number; ++i)
        if (!words.Next(word))
            return {};
    return word;
}

template <class Number, class... Options>
static Number Read(std::string_view text, Options... options)
{
    // from_chars accepts neither leading blanks nor a plus sign. Text of nothing else becomes
    // empty, and the number stays 0.
    text.remove_prefix(std::min(text.find_first_not_of(" \t+"), text.size()));
    Number number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number, options...);
    return number;
}

int GetInteger(std::string_view text, int base)
{
    return Read<int>(text, base);
}

double GetReal(std::string_view text)
{
    const double number = Read<double>(text);
    return std::isfinite(number) ? number : 0; // "nan" is one to the reader
}

std::vector<double> GetReals(std::string_view text)
{
    std::vector<double> numbers;
    QRTTokens words(text, " \t\r\n");
    for (std::string_view word; words.Next(word);)
        numbers.push_back(GetReal(word));
    return numbers;
}

std::int16_t ToShort(double value)
{
    // The range is symmetrical, so a result can be negated without overflow.
    return static_cast<std::int16_t>(std::clamp(value, -32767.0, 32767.0));
}

std::string DecodeHexadecimal(std::string_view text)
{
    std::string bytes;
    int high = -1;
    for (const char c : text) {
        if (!std::isxdigit(static_cast<unsigned char>(c)))
            continue;
        const int digit = c <= '9' ? c - '0' : (c | 0x20) - 'a' + 10;
        if (high >= 0)
            bytes += static_cast<char>(high << 4 | digit);
        // Between pairs, high is -1. "4A 6" gives the byte 0x4A, and the single 6 at the end is
        // dropped.
        high = high >= 0 ? -1 : digit;
    }
    return bytes;
}

} // namespace QRTInternal
