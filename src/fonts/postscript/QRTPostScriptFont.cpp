/*
 * Keeps the table of Type 1 and CID-keyed fonts and the list of TrueType faces that resemble them,
 * and gives both kinds of font their common parts: extents, matrix and decryption. The table is
 * filled from the registry's tables of fonts and outline fonts, which must stand before. A font is
 * then built by finding its row and looking up its face by name, before a subclass reads the file.
 */
#include "fonts/postscript/QRTPostScriptFont.h"

#include "fonts/QRTFontResourceError.h"
#include "fonts/postscript/PostScriptText.h"
#include "fonts/sfnt/QRTTrueTypeFont.h"
#include "system/QRTFiles.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

// Fonts and other tables address rows by index, so the order must not change while such an index
// is in use.
std::vector<EnvPostScriptFontGeneralInformationType> QRTPostScriptFont::sEnvPostScriptFontGenInfo;
std::vector<RelatedTTFFullName> QRTPostScriptFont::sRelatedTrueTypeFullName;

namespace {

constexpr const char RelationFile[] = "PostScriptRelatedTrueType"; // in a font folder

std::string FindRelationFile()
{
    for (const std::string& root : QRTFont::sEnvFontRoot)
        if (const std::string path = QRTMakePath(root.c_str(), RelationFile); QRTGetFileInfo(path.c_str()) == 0)
            return path;
    QRTThrow(QRTFontResourceError(FoFileDoesNotExist), RelationFile);
}

/// Each line: the name of a PostScript font, blanks, the full name of a TrueType font. Lines with a slash are comments.
std::vector<RelatedTTFFullName> ReadRelations(const std::string& path)
{
    constexpr std::size_t LongestName = 100, LongestFullName = 200;
    std::vector<RelatedTTFFullName> relations;
    if (QRTFileAccess(path.c_str(), 4) != 0)
        QRTThrow(QRTFontResourceError(FoInTTFNotReadable), path);
    const PostScriptFile text(path);
    int number = 0;
    for (std::string_view rest = text; !rest.empty();) {
        const std::size_t end = rest.find('\n');
        std::string_view line = rest.substr(0, end);
        ++number;
        // The last line may lack its end, hence the limit. Such a line is refused below unless it
        // is a comment.
        rest.remove_prefix(std::min(rest.size(), line.size() + 1));
        if (line.starts_with('/'))
            continue;
        if (end == rest.npos)
            QRTThrow(QRTFontResourceError(FoInTTFEOLMissing), number, path);
        // Also removes the carriage return of CR LF ends. A blank line becomes empty here and is
        // refused for its missing name.
        line = line.substr(0, line.find_last_not_of(" \r") + 1);

        const std::string_view name = line.substr(0, line.find(' '));
        if (name.empty() || name.size() > LongestName)
            QRTThrow(QRTFontResourceError(FoInTTFInvalidName), name, path);
        // In "Foo.pfb  Arial Bold" the name has 7 characters and the full name starts at 9; it may
        // hold blanks itself.
        const std::size_t start = line.find_first_not_of(' ', name.size());
        if (start == line.npos)
            QRTThrow(QRTFontResourceError(FoInTTFMissing), number, path);
        const std::string_view fullName = line.substr(start);
        if (fullName.size() > LongestFullName)
            QRTThrow(QRTFontResourceError(FoInTTFInvalidFullName), fullName, path);
        relations.push_back({std::string(name), std::string(fullName)});
    }
    return relations;
}

} // namespace

QRTPostScriptFont::QRTPostScriptFont() = default;
QRTPostScriptFont::~QRTPostScriptFont() = default;

QRTPostScriptFont::QRTPostScriptFont(int index) : QRTOutlineFont(index)
{
    const auto row = std::ranges::find(sEnvPostScriptFontGenInfo, _InformationRow,
                                       &EnvPostScriptFontGeneralInformationType::OutlineIndex);
    if (row != sEnvPostScriptFontGenInfo.end())
        _PostScriptRow = static_cast<int>(row - sEnvPostScriptFontGenInfo.begin());
    // Must come before GetHeader is used, which follows a pointer in the outline fonts' row.
    sInitializePostScriptStaticFontInformation(_PostScriptRow);
    LinkRelatedTrueTypeFont();
}

void QRTPostScriptFont::LinkRelatedTrueTypeFont()
{
    const auto relation = std::ranges::find(sRelatedTrueTypeFullName, _Name, &RelatedTTFFullName::PostScriptName);
    if (relation == sRelatedTrueTypeFullName.end())
        return;
    RelatedTrueTypeFont face;
    // Starts as zeros, so that an empty name after the call means that no face was found; the font
    // then stays without one.
    char16_t name[50] = {};
    GetTrueTypeGeneralInformation(QRTUnicodeString(relation->TrueTypeFullName.c_str()).ConvertToUCChar(), &face.Height,
                                  &face.AverageWidth, &face.Weight, &face.Italic, &face.CharacterSet,
                                  &face.PitchAndFamily, name);
    if (!name[0])
        return;
    face.FaceName = name;
    _Related = std::move(face);
}

EnvOutlineFontHeaderType& QRTPostScriptFont::GetHeader() const
{
    // A change through this reference is a change of the shared table, even from a const font.
    return *sEnvOutlineFontGenInfo[_InformationRow].Header;
}

void QRTPostScriptFont::Get(int& underlinePosition, int& underlineThickness) const
{
    underlinePosition = _UnderlinePosition;
    underlineThickness = _UnderlineThickness;
}

void QRTPostScriptFont::Grow(const QRTGlyph::GlyphBox& box)
{
    // Values beyond 16 bits are cut, 40000 to 32767, instead of wrapping to the other sign.
    const auto grow = [](std::int16_t& side, int value, auto choose) {
        side = static_cast<std::int16_t>(choose(int{side}, std::clamp(value, -0x7FFF, 0x7FFF)));
    };
    const auto highest = [](int a, int b) { return std::max(a, b); };
    const auto lowest = [](int a, int b) { return std::min(a, b); };
    grow(_Extents.Top, box.Top, highest);
    grow(_Extents.Bottom, box.Bottom, lowest);
    grow(_Extents.Right, box.Right, highest);
    // The origin belongs to the extents, so Left isn't above 0 after a call.
    grow(_Extents.Left, 0, lowest);
}

PostScriptProgramContext::Matrix QRTPostScriptFont::sReadFontMatrix(std::string_view numbers)
{
    // A header's 0.001 becomes 1, as the matrix leads to thousandths of the em. The last two
    // numbers, an offset, aren't read. A NaN fails the comparison and becomes 0 as well.
    constexpr double Em = 1000, Largest = 1000;
    const auto get = [&](int number) {
        const double value = GetReal(GetWord(numbers, number)) * Em;
        return std::abs(value) <= Largest ? static_cast<float>(value) : 0.0f; // no real font comes near it
    };
    return {get(0), get(1), get(2), get(3)};
}

// The next key depends on the encrypted byte, which is therefore saved before the output may
// overwrite it. With key 4330 and byte 16, the plain byte is 16 ^ 16 = 0 and the next key 48945.
// The product can exceed an int, so it is computed unsigned and cut to 16 bits.
void QRTPostScriptFont::sDecrypt(int& key, const std::uint8_t* in, std::uint8_t* out, int count)
{
    constexpr unsigned Factor = 52845, Summand = 22719;
    for (int i = 0; i < count; ++i) {
        const unsigned cipher = in[i];
        out[i] = static_cast<std::uint8_t>(cipher ^ key >> 8);
        key = static_cast<std::uint16_t>((cipher + key) * Factor + Summand);
    }
}

std::vector<std::uint8_t> QRTPostScriptFont::sDecryptProgram(std::span<const std::uint8_t> bytes, int leadingBytes)
{
    std::vector<std::uint8_t> program(bytes.begin(), bytes.end());
    if (leadingBytes < 0)
        return program;
    int key = ProgramKey;
    sDecrypt(key, program.data(), program.data(), static_cast<int>(program.size()));
    // The leading bytes go after decryption, since the keys of the later bytes come out of them. A
    // program shorter than that becomes empty.
    program.erase(program.begin(), program.begin() + std::min<std::ptrdiff_t>(leadingBytes, program.size()));
    return program;
}

void QRTPostScriptFont::sInitializePostScriptStaticData()
{
    sResetPostScriptEnvironment();
    for (std::size_t row = 0; row < sEnvOutlineFontGenInfo.size(); ++row)
        if (const QRTFontType kind = sEnvFontGenInfo[sEnvOutlineFontGenInfo[row].FontIndex].FileKind;
            kind == QRTFontTypeType1 || kind == QRTFontTypeCID)
            sEnvPostScriptFontGenInfo.push_back({static_cast<int>(row)});
    // Relations are optional: a missing file or one bad line is reported, and the list stays
    // empty.
    try {
        sRelatedTrueTypeFullName = ReadRelations(FindRelationFile());
    } catch (const QRTFontResourceError& error) {
        sSendErrorMessage("QRTFont", &error);
    }
}

void QRTPostScriptFont::sInitializePostScriptStaticFontInformation(int row)
{
    sInitializeOutlineStaticFontInformation(sEnvPostScriptFontGenInfo.at(row).OutlineIndex);
}

void QRTPostScriptFont::sResetPostScriptEnvironment()
{
    sEnvPostScriptFontGenInfo.clear();
    sRelatedTrueTypeFullName.clear();
}
