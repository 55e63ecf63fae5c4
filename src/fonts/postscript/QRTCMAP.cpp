/*
 * Lists the character map files of the font folders and reads such a file into two lists, ranges
 * of codes and single codes, which translate 16-bit codes to glyph numbers and back. The table
 * comes first: a map is built from a row's path and finds a map that it uses by the name in
 * another row. The used map's entries go into the same lists, ahead of its own. Lookups try ranges
 * before single codes and take the first match.
 */
#include "fonts/postscript/QRTCMAP.h"

#include "fonts/FontLinks.h"
#include "fonts/QRTFont.h"
#include "fonts/QRTFontResourceError.h"
#include "fonts/postscript/PostScriptText.h"
#include "system/QRTFiles.h"

#include <algorithm>
#include <charconv>
#include <set>

using namespace QRTInternal;

std::vector<EnvCMAPGeneralInformationType> QRTCMAP::sEnvCMAPGenInfo;

namespace {

/// The files of a folder in each font root, each name once.
void ListFiles(const char* folder, std::vector<EnvCMAPGeneralInformationType>& files)
{
    // Shared by both extensions and the font roots, so of two files with the same name the one in
    // the earlier root is listed.
    std::set<std::string> seen;
    for (const char* extension : {".cmap", ".CMAP"})
        for (const std::string& root : QRTFont::sEnvFontRoot) {
            const std::string path = QRTMakePath(root.c_str(), folder);
            std::vector<std::string> names;
            QRTReadDirectory(path.c_str(), names);
            for (const std::string& name : names)
                if (name.ends_with(extension) && name[0] != '.' && seen.insert(name).second) {
                    EnvCMAPGeneralInformationType& file = files.emplace_back();
                    file.FileName = name;
                    file.Path = QRTMakePath(path.c_str(), name.c_str());
                }
        }
}

/// Name and collection. Where several dictionaries describe it, the first one names it and the last one has the
/// supplement.
void ReadHeader(std::string_view text, EnvCMAPGeneralInformationType& file)
{
    // Without this key the row stays in the table, but with no name and no collection.
    const std::size_t start = text.find("/CIDSystemInfo");
    if (start == text.npos)
        return;
    // Other maps can only use one that has its name before.
    if (const auto name = FindItem(text.substr(0, start), "/CMapName"))
        file.Name = GetWord(GetEnclosed(*name, '/', ' ').value_or(""));
    const std::string_view info = text.substr(start, text.find("begincodespacerange", start) - start);
    const auto read = [&](const char* key) {
        return GetEnclosed(FindItem(info, key).value_or(""), '(', ')').value_or("");
    };
    file.Registry = read("/Registry");
    file.Ordering = read("/Ordering");
    if (const std::size_t last = info.rfind("/Supplement"); last != info.npos)
        file.Supplement =
            static_cast<std::uint16_t>(GetInteger(FindItem(info.substr(last), "/Supplement").value_or("")));
}

} // namespace

void QRTCMAP::sInitializeCMAPStaticData()
{
    sEnvCMAPGenInfo.clear();
    ListFiles("PostScript", sEnvCMAPGenInfo);
    if (AreFontLinksSimulated())
        ListFiles("ExtraFiles/PostScript", sEnvCMAPGenInfo);
    // A file that can't be read is reported and the loop goes on; its row stays with what was read
    // so far.
    for (EnvCMAPGeneralInformationType& file : sEnvCMAPGenInfo) {
        try {
            ReadHeader(PostScriptFile(file.Path), file);
        } catch (const QRTFontResourceError& error) {
            QRTFont::sSendErrorMessage("QRTFont", &error);
        }
    }
}

// Splits both codes into bytes: 0x8140 and 0x827E give first bytes 0x81 to 0x82 and second bytes
// 0x40 to 0x7E, 63 codes a row. Both must be below 0x10000, since a byte drops the higher bits.
QRTCMAP::CodeRange::CodeRange(int low, int high)
    : firstFirst(low >> 8), lastFirst(high >> 8), firstSecond(low), lastSecond(high)
{}

// The bytes are tested separately, so 0x8180 isn't in 0x8140 to 0x827E although it lies between
// them.
bool QRTCMAP::CodeRange::Has(char16_t code) const
{
    const int first = code >> 8, second = code & 0xFF;
    return first >= firstFirst && first <= lastFirst && second >= firstSecond && second <= lastSecond;
}

QRTCMAP::QRTCMAP(int index) : _index(index)
{
    try {
        const PostScriptFile text(sEnvCMAPGenInfo.at(index).Path);
        QRTTokens lines = GetLines(text);
        // Looks for usecmap ahead of the first code space and reads the used map at once, before
        // this file's own entries.
        for (std::string_view line; lines.Next(line) && line.find("begincodespacerange") == line.npos;)
            if (line.find("usecmap") != line.npos) {
                ReadUsedMap(GetWord(line.substr(std::min(line.find_first_not_of(" \t/"), line.size()))));
                break;
            }
        ReadCMAPData(text);
    } catch (const QRTFontResourceError& error) {
        QRTFont::sSendErrorMessage("QRTFont", &error);
    }
}

// Reads the entries of that file but doesn't follow its own usecmap, so maps that name each other
// can't recurse. An empty name is refused because it would match the row of a file without a name.
// After the report, the map goes on with its own entries.
void QRTCMAP::ReadUsedMap(std::string_view name)
{
    const auto used = std::ranges::find(sEnvCMAPGenInfo, name, &EnvCMAPGeneralInformationType::Name);
    if (name.empty() || used == sEnvCMAPGenInfo.end())
        QRTFont::sSendErrorMessage("QRTFont", &QRTFontResourceError(FoImbeddedNotFound).SetParameters(1, name));
    else
        ReadCMAPData(PostScriptFile(used->Path));
}

void QRTCMAP::ReadCMAPData(std::string_view text)
{
    // Throws at a character that isn't a hexadecimal digit. The cap keeps FFFFFFFF from turning
    // negative as an int, so that the tests against MostCodes refuse it.
    const auto readCode = [this](std::string_view token) {
        unsigned code = 0;
        const char* last = token.data() + token.size();
        if (std::from_chars(token.data(), last, code, 16).ptr != last)
            QRTThrow(QRTFontResourceError(FoSxCMAPCode), sEnvCMAPGenInfo[_index].Path, token);
        return static_cast<int>(std::min(code, 0x7FFFFFFFu)); // more than 0xFFFF is nobody's
    };
    static constexpr int MostCodes = 0x10000, HighestCID = 0xFFFF;
    const auto readCID = [](std::string_view token) { return std::clamp(GetInteger(token), 0, HighestCID); };
    enum Section { None, Ranges, Characters } section = None;
    QRTTokens lines = GetLines(text);
    for (std::string_view line; lines.Next(line) && line.find("endcmap") == line.npos;) {
        const auto has = [&](const char* word) { return line.find(word) != line.npos; };
        if (has("begincidrange"))
            section = Ranges;
        else if (has("begincidchar"))
            section = Characters;
        else if (has("endcidrange") || has("endcidchar"))
            section = None;
        else if (section != None) {
            // The brackets are separators, so a range gives two bare hexadecimal codes and a
            // decimal glyph number, such as 8140, 827e and 633. In a section of single codes the
            // second token is already the glyph number.
            QRTTokens tokens(line, "<> \t");
            std::string_view first, second, third;
            if (!tokens.Next(first) || !tokens.Next(second))
                continue;
            const int low = readCode(first);
            // Codes of more than 16 bits are skipped, and so are ranges whose bytes run backwards.
            // CIDToCode divides by the width, which is thus at least 1.
            if (section == Characters) {
                if (low < MostCodes)
                    _characters.push_back({static_cast<char16_t>(low), readCID(second)});
            } else if (const int high = readCode(second); tokens.Next(third) && low < MostCodes && high < MostCodes)
                if (const CodeRange codes(low, high); codes.IsValid())
                    _ranges.push_back({codes, readCID(third)});
        }
    }
}

int QRTCMAP::CodeToCID(char16_t code, int& cid) const
{
    const auto range = std::ranges::find_if(_ranges, [code](const CIDRange& r) { return r.codes.Has(code); });
    if (range != _ranges.end()) {
        // With a range from 0x8140 to 0x827E that starts at 633, code 0x8241 is in row 1 and
        // column 1, so its glyph is 633 + 63 + 1 = 697.
        const int row = (code >> 8) - range->codes.firstFirst, column = (code & 0xFF) - range->codes.firstSecond;
        cid = range->cid + row * range->codes.GetWidth() + column;
        return 1;
    }
    const auto character = std::ranges::find(_characters, code, &CIDChar::code);
    if (character == _characters.end())
        return 0;
    cid = character->cid;
    return 1;
}

int QRTCMAP::CIDToCode(int cid, char16_t& code) const
{
    const auto range = std::ranges::find_if(_ranges, [cid](const CIDRange& r) {
        const int rows = r.codes.lastFirst - r.codes.firstFirst + 1;
        return cid >= r.cid && cid - std::int64_t{r.cid} < rows * r.codes.GetWidth();
    });
    if (range != _ranges.end()) {
        // The way back from 697: place 64, divided by a width of 63, gives row 1 and column 1,
        // thus 0x8241. Where several codes share a glyph, the first match answers, which may not
        // be the code that the caller began with.
        const int place = cid - range->cid, width = range->codes.GetWidth();
        code = static_cast<char16_t>((range->codes.firstFirst + place / width) << 8 |
                                     (range->codes.firstSecond + place % width));
        return 1;
    }
    const auto character = std::ranges::find(_characters, cid, &CIDChar::cid);
    if (character == _characters.end())
        return 0;
    code = character->code;
    return 1;
}
