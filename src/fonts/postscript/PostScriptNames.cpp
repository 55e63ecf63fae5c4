// How the names of PostScript font files become those of font lists.

#include "fonts/postscript/QRTPostScriptFont.h"

#include <cctype>
#include <cmath>

namespace {

constexpr std::string_view ItalicNames[] = {"Italic", "italic", "ITALIC", "Oblique", "oblique", "OBLIQUE",
                                            "Ital",   "ital",   "ITAL",   "Obli",    "obli",    "OBLI"};
constexpr std::string_view WeightNames[] = {"Regular", "regular", "REGULAR", "Regu", "regu", "REGU",
                                            "Roman",   "roman",   "ROMAN",   "Roma", "roma", "ROMA",
                                            "Book",    "book",    "BOOK",    "Bold", "bold", "BOLD"};

bool Contains(std::string_view text, std::string_view word)
{
    return text.find(word) != text.npos;
}

template <class Condition>
std::string_view FindFirst(std::span<const std::string_view> words, Condition condition)
{
    for (const std::string_view word : words)
        if (condition(word))
            return word;
    return {};
}

bool IsUpper(char c)
{
    return std::isupper(static_cast<unsigned char>(c));
}
bool IsLower(char c)
{
    return std::islower(static_cast<unsigned char>(c));
}

/// Takes a word out of a name, and the blank that parted it from the next or the last one.
void Remove(std::string& name, std::string_view word)
{
    const std::size_t at = name.find(word);
    if (word.empty() || at == name.npos)
        return;
    name.erase(at, word.size());
    if (at < name.size() && name[at] == ' ')
        name.erase(at, 1);
    else if (at > 0 && name[at - 1] == ' ')
        name.erase(at - 1, 1);
}

} // namespace

HRESULT QRTPostScriptFont::sComputeWidthFromLongTabName(std::string_view name, std::int16_t& width)
{
    width = 0;
    if (Contains(name, "Compressed") || Contains(name, "Compact") || Contains(name, "Narrow"))
        width = -3;
    else if (Contains(name, "Condensed"))
        width = -2;
    else if (Contains(name, "Extended"))
        width = 2;
    return width ? S_OK : E_FAIL;
}

void QRTPostScriptFont::sFillBoldInformation(const EnvOutlineFontHeaderType& header, std::string_view& weightWord,
                                             std::string_view& nameWord)
{
    std::string_view name = header.PostScriptName;
    name.remove_prefix(name.rfind('-') + 1); // "Sample Roman" is a family, "SampleRoman-Bold" its bold font
    weightWord = FindFirst(WeightNames, [&](std::string_view word) { return word == header.WeightName; });
    nameWord = FindFirst(WeightNames, [&](std::string_view word) {
        const std::size_t at = name.find(word), end = at + word.size();
        return at != name.npos && (end == name.size() || !IsLower(name[end]));
    });
}

void QRTPostScriptFont::sFillItalicInformation(EnvOutlineFontHeaderType& header, std::string_view& fullNameWord,
                                               std::string_view& fontNameWord)
{
    constexpr float Unset = -1000;
    header.Italic = header.ItalicAngle != Unset && std::abs(header.ItalicAngle) > 0.1f;
    fullNameWord = fontNameWord = {};
    if (!header.Italic)
        return;
    fullNameWord = FindFirst(ItalicNames, [&](std::string_view word) { return Contains(header.FullName, word); });
    fontNameWord = FindFirst(ItalicNames, [&](std::string_view word) { return Contains(header.PostScriptName, word); });
}

void QRTPostScriptFont::sModifyShortTabNameToOurTaste(std::string& name)
{
    constexpr std::size_t Longest = 59;
    name.resize(std::min(name.size(), Longest));
    for (std::size_t i = 0; i < name.size(); ++i) // of two hyphens one stays
        if (name[i] == '-')
            name.erase(i, 1);
    const auto partWhere = [&](std::size_t length, auto isBorder) {
        for (std::size_t i = 0; i + length <= name.size() && name.size() < Longest; ++i)
            if (isBorder(&name[i]))
                name.insert(i + 1, 1, ' ');
    };
    partWhere(2, [](const char* c) { return IsLower(c[0]) && IsUpper(c[1]); });
    partWhere(3, [](const char* c) { return IsUpper(c[0]) && IsUpper(c[1]) && IsLower(c[2]); });
}

void QRTPostScriptFont::sSupressItalicAndBoldStringFromLongTabName(std::string_view italicWord,
                                                                   std::string_view weightWord, std::string& name)
{
    Remove(name, italicWord);
    Remove(name, weightWord);
}

void QRTPostScriptFont::sFillListNames(EnvOutlineFontHeaderType& header, const std::string& shortName,
                                       bool isMadeForLists)
{
    constexpr std::size_t LongestName = 99;
    std::string_view italicWord, nameItalicWord, weightWord, nameWeightWord;
    sFillItalicInformation(header, italicWord, nameItalicWord);
    sFillBoldInformation(header, weightWord, nameWeightWord);
    header.Bold = header.WeightName == "Bold" || header.WeightName == "bold" || header.WeightName == "BOLD";

    header.LongName = header.FullName.substr(0, LongestName);
    sSupressItalicAndBoldStringFromLongTabName(italicWord, weightWord, header.LongName);
    header.ShortName = shortName;
    if (!isMadeForLists) {
        sModifyShortTabNameToOurTaste(header.ShortName);
        sSupressItalicAndBoldStringFromLongTabName(nameItalicWord, nameWeightWord, header.ShortName);
    }
    sComputeWidthFromLongTabName(header.LongName, header.WidthClass);
}
