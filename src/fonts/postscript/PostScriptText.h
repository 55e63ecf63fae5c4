#pragma once

#include "system/MappedFile.h"
#include "system/QRTTokens.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QRTInternal {

// Font files, character maps and metric files are texts in lines, in which an item begins with its key.

/// The text of a file, as long as this lives. One that cannot be read raises FoInNotReadable.
class PostScriptFile
{
public:
    explicit PostScriptFile(const std::string& path);
    operator std::string_view() const
    {
        return {reinterpret_cast<const char*>(_file.GetBytes().data()), _file.GetBytes().size()};
    }

private:
    MappedFile _file;
};

/// The lines that are not empty, whatever ends them.
inline QRTTokens GetLines(std::string_view text)
{
    return {text, "\r\n"};
}

/// What follows a key on its line; none: the text has no such item. A key with a slash ("/FontName") may stand
/// anywhere in a line, all others begin one.
std::optional<std::string_view> FindItem(std::string_view text, std::string_view key);

/// What stands between the first `open` and the next `close`, or the end of the text.
std::optional<std::string_view> GetEnclosed(std::string_view text, char open, char close);

/// The words of a line are parted by blanks, counted from 0. Empty: there are fewer.
std::string_view GetWord(std::string_view line, int number = 0);

// Numbers have a point in every locale. A text that is none counts as 0.
int GetInteger(std::string_view text, int base = 10);
double GetReal(std::string_view text);
std::vector<double> GetReals(std::string_view text);
std::int16_t ToShort(double value); ///< of a font's coordinate; what is too large goes to the end

/// The bytes that pairs of hexadecimal digits give, whatever stands between the digits.
std::string DecodeHexadecimal(std::string_view text);

} // namespace QRTInternal
