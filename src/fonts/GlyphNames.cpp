/*
 * Translates between glyph names, characters and codes. A name leads to one or two UTF-16 units
 * through a hash table, which is built from the word list GlyphNameList at the first lookup and
 * only read afterwards. Names missing there may spell their code after "uni". The way from a
 * StandardEncoding code to its name is separate and needs only two constant arrays.
 */
#include "fonts/GlyphNames.h"

#include "system/QRTTokens.h"

#include <charconv>
#include <cstdint>
#include <iterator>
#include <unordered_map>

namespace QRTInternal {

namespace {

// The two stretches of StandardEncoding.
// clang-format off
constexpr std::string_view FromSpace[] = {
    "space", "exclam", "quotedbl", "numbersign", "dollar", "percent", "ampersand", "quoteright", "parenleft",
    "parenright", "asterisk", "plus", "comma", "hyphen", "period", "slash", "zero", "one", "two", "three", "four",
    "five", "six", "seven", "eight", "nine", "colon", "semicolon", "less", "equal", "greater", "question", "at", "A",
    "B", "C", "D", "E", "F", "G", "H", "I", "J", "K", "L", "M", "N", "O", "P", "Q", "R", "S", "T", "U", "V", "W", "X",
    "Y", "Z", "bracketleft", "backslash", "bracketright", "asciicircum", "underscore", "quoteleft", "a", "b", "c",
    "d", "e", "f", "g", "h", "i", "j", "k", "l", "m", "n", "o", "p", "q", "r", "s", "t", "u", "v", "w", "x", "y", "z",
    "braceleft", "bar", "braceright", "asciitilde",
};
// Empty strings hold the places of codes without a glyph, so that the index stays the code minus
// 161.
constexpr std::string_view From161[] = {
    "exclamdown", "cent", "sterling", "fraction", "yen", "florin", "section", "currency", "quotesingle",
    "quotedblleft", "guillemotleft", "guilsinglleft", "guilsinglright", "fi", "fl", "", "endash", "dagger",
    "daggerdbl", "periodcentered", "", "paragraph", "bullet", "quotesinglbase", "quotedblbase", "quotedblright",
    "guillemotright", "ellipsis", "perthousand", "", "questiondown", "", "grave", "acute", "circumflex", "tilde",
    "macron", "breve", "dotaccent", "dieresis", "nothing", "ring", "cedilla", "", "hungarumlaut", "ogonek", "caron",
    "emdash", "", "", "", "", "", "", "", "", "", "", "", "", "", "", "", "", "AE", "", "ordfeminine", "", "", "", "",
    "Lslash", "Oslash", "OE", "ordmasculine", "", "", "", "", "", "ae", "", "", "", "dotlessi", "", "", "lslash",
    "oslash", "oe", "germandbls",
};
// clang-format on

char16_t ReadHexadecimal(std::string_view digits)
{
    std::uint32_t code = 0;
    // Stops at the first character that isn't a hexadecimal digit, so "0394,2206" gives 0x0394.
    // Without a digit the code stays 0.
    std::from_chars(digits.data(), digits.data() + digits.size(), code, 16);
    return static_cast<char16_t>(code);
}

using GlyphNameTable = std::unordered_map<std::string_view, GlyphCharacters>;

GlyphNameTable ReadGlyphNameList()
{
    GlyphNameTable table(GlyphNameList.size() / 16);
    QRTTokens words(GlyphNameList, " \n");
    // Four digits and a comma take 5 characters, so a second code begins at index 5. The keys are
    // views into GlyphNameList and not copies.
    for (std::string_view name, codes; words.Next(name) && words.Next(codes);)
        table[name] = {ReadHexadecimal(codes), codes.size() > 5 ? ReadHexadecimal(codes.substr(5)) : u'\0'};
    return table;
}

} // namespace

GlyphCharacters FindGlyphCharacters(std::string_view glyphName)
{
    static const GlyphNameTable table = ReadGlyphNameList();
    if (const auto found = table.find(glyphName); found != table.end())
        return found->second;
    // Digits needn't be padded: "uni41" gives 0x41, as QRTCIDFont::LoadGlyph writes it.
    if (glyphName.starts_with("uni")) // and the code itself
        return {ReadHexadecimal(glyphName.substr(3)), 0};
    return {};
}

std::string_view GetStandardGlyphName(int code)
{
    // Code 65 gives index 33, "A". Codes 127 to 160 lie between the arrays and get an empty name.
    if (code >= 32 && code < 32 + std::ssize(FromSpace))
        return FromSpace[code - 32];
    if (code >= 161 && code < 161 + std::ssize(From161))
        return From161[code - 161];
    return {};
}

} // namespace QRTInternal
