/*
 * Converts text between UTF-16 and UTF-8, and keeps the ANSI code page of the process. Both
 * converters go character by character through a reader that accepts broken input, so neither can
 * fail; the caller provides enough room. The code page comes from the locale variables at first
 * use and stays until it is set.
 */
#include "system/QRTCodePage.h"

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <string_view>

namespace {

constexpr bool IsHighSurrogate(char32_t unit)
{
    return unit >= 0xD800 && unit < 0xDC00;
}
constexpr bool IsLowSurrogate(char32_t unit)
{
    return unit >= 0xDC00 && unit < 0xE000;
}

/// The character at the front of `bytes`, and how many bytes it takes. A byte that begins no valid sequence stands for
/// the character of its own number. Surrogates in three bytes are read as they are.
char32_t DecodeUTF8(const std::uint8_t* bytes, int left, int& taken)
{
    // Stays 1 until the whole sequence has passed the checks, so after a bad byte the caller goes
    // on with the very next one.
    taken = 1;
    const std::uint8_t first = bytes[0];
    const int length = first < 0x80 ? 1 : first >> 5 == 0x06 ? 2 : first >> 4 == 0x0E ? 3 : first >> 3 == 0x1E ? 4 : 0;
    if (length <= 1 || length > left)
        return first;

    // Keeps the payload bits of the first byte. For C3 A9 the length is 2, the mask 0x1F leaves 3,
    // and 3 << 6 | 0x29 gives 0xE9.
    char32_t character = first & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if (bytes[i] >> 6 != 0x02)
            return first;
        character = character << 6 | (bytes[i] & 0x3F);
    }
    constexpr char32_t Smallest[] = {0, 0, 0x80, 0x800, 0x10000}; // below it, fewer bytes would have done
    if (character < Smallest[length] || character > 0x10FFFF)
        return first;
    taken = length;
    return character;
}

int GetCodePageOfLocale()
{
    std::string_view locale;
    // The first variable that isn't empty decides, even if its language isn't in the table.
    for (const char* variable : {"LC_ALL", "LC_CTYPE", "LANG"}) {
        const char* const value = std::getenv(variable);
        if (value && *value) {
            locale = value;
            break;
        }
    }
    // Must come before the table, where every other zh means 936.
    if (locale.starts_with("zh_TW") || locale.starts_with("zh_HK"))
        return 950;

    constexpr struct
    {
        int codePage;
        std::string_view languages;
    } Table[] = {
        {874, "th"},
        {932, "ja"},
        {936, "zh"},
        {949, "ko"},
        {1250, "pl cs sk hu sl hr ro sq bs"},
        {1251, "ru uk be bg sr mk"},
        {1253, "el"},
        {1254, "tr az"},
        {1255, "he"},
        {1256, "ar fa ur"},
        {1257, "et lv lt"},
        {1258, "vi"},
    };
    const std::string_view language = locale.substr(0, locale.find_first_of("_.@"));
    // The rows are searched as plain text, so a shorter name could match by chance, and an empty
    // one would match the first row. Names such as C or POSIX end at 1252.
    if (language.size() == 2)
        for (const auto& row : Table)
            if (row.languages.find(language) != std::string_view::npos)
                return row.codePage;
    return 1252;
}

std::atomic<int>& GetCodePage()
{
    static std::atomic<int> codePage = GetCodePageOfLocale();
    return codePage;
}

} // namespace

char32_t QRTSysTSCodePage::ReadCharacter(const char16_t* units, int count, int& place)
{
    const char32_t unit = units[place];
    if (!IsHighSurrogate(unit) || place + 1 >= count || !IsLowSurrogate(units[place + 1]))
        return unit;
    // D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600. A surrogate without its partner has been
    // returned unchanged above.
    return 0x10000 + ((unit - 0xD800) << 10) + (units[++place] - 0xDC00);
}

int QRTSysTSCodePage::ConvertUCS2ToUTF8(const char16_t* units, int count, char* out)
{
    char* const start = out;
    for (int i = 0; i < count; ++i) {
        const char32_t character = ReadCharacter(units, count, i);
        if (character < 0x80) {
            *out++ = static_cast<char>(character);
            continue;
        }
        // How many bytes follow the first. 0xE9 needs one: C0 | 3 makes C3, then 80 | 0x29 makes
        // A9. A lone surrogate takes three bytes, which the decoder reads back as the same unit.
        const int following = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
        constexpr std::uint8_t Lead[] = {0, 0xC0, 0xE0, 0xF0};
        *out++ = static_cast<char>(Lead[following] | character >> (6 * following));
        for (int shift = 6 * (following - 1); shift >= 0; shift -= 6)
            *out++ = static_cast<char>(0x80 | (character >> shift & 0x3F));
    }
    return static_cast<int>(out - start);
}

int QRTSysTSCodePage::ConvertUTF8ToUCS2(const char* bytes, int count, char16_t* out)
{
    char16_t* const start = out;
    for (int i = 0, taken = 0; i < count; i += taken) {
        const char32_t character = DecodeUTF8(reinterpret_cast<const std::uint8_t*>(bytes) + i, count - i, taken);
        // 0x1F600 is split into D800 + 0x3D and DC00 + 0x200. The low half needs no subtraction,
        // since the last ten bits of 0x10000 are 0.
        if (character < 0x10000) {
            *out++ = static_cast<char16_t>(character);
        } else {
            *out++ = static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
            *out++ = static_cast<char16_t>(0xDC00 + (character & 0x3FF));
        }
    }
    return static_cast<int>(out - start);
}

int QRTGetAnsiCodePage()
{
    return GetCodePage();
}

void QRTSetAnsiCodePage(int codePage)
{
    GetCodePage() = codePage ? codePage : GetCodePageOfLocale();
}
