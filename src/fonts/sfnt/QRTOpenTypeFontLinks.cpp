// Fonts for the characters that a font lacks: end users' own characters, then the system's font links.

#include "command/QRTRecord.h"
#include "fonts/FontLinks.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "fonts/sfnt/QRTTrueTypeCollectionFont.h"
#include "fonts/sfnt/SfntFace.h"
#include "fonts/sfnt/SfntFields.h"
#include "system/QRTFiles.h"
#include "system/QRTTokens.h"
#include "window/QRTRegistry.h"
#include "window/QRTScreenFont.h"

#include <algorithm>
#include <array>

using namespace QRTInternal;

namespace {

// Values under this key are named after font families, and each lists the fonts that lend
// characters to that family. It is read from the machine's root, not the user's.
constexpr char16_t SystemLinks[] = u"SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion\\FontLink\\SystemLink";

// Unicode's Private Use Area in the basic plane, both ends included: the codes that are left for
// users to fill with characters of their own.
bool IsPrivate(char16_t code)
{
    return code >= 0xE000 && code <= 0xF8FF;
}

std::string ToLower(const std::string& text)
{
    return QRTUnicodeString(text.c_str()).ToLower().ConvertToString().ConvertToChar();
}

struct Style
{
    std::string family;
    int bold = 0, italic = 0;
};

Style GetStyle(int index)
{
    Style style;
    QRTString longName, shortName, family, weight, fullName, postScriptName;
    int proportional = 0;
    float italicAngle = 0;
    QRTFont::sGetFontOtherGeneralInformation(index, longName, shortName, style.bold, style.italic, family, proportional,
                                             italicAngle, weight, fullName, postScriptName);
    style.family = family.ConvertToChar();
    return style;
}

/// The registered font as one whose characters can be looked up: itself, or the twin of a TrueType font.
QRTOpenTypeFont* GetOpenTypeFont(int index)
{
    // A search that finds nothing gives a negative index, so callers can pass the result of
    // sFindFontIndex on without a check of their own.
    if (index < 0)
        return nullptr;
    QRTFont* font = QRTFont::sGetFont(QRTFont::sEnvFontGenInfo[index].FileName.c_str());
    if (font && !font->IsAKindOf(QRTOpenTypeFont::MetaObject()))
        font = QRTOpenTypeFont::sGetOTFForTTF(index);
    return static_cast<QRTOpenTypeFont*>(font);
}

/// The file that stands for the system's font links. Empty: there are none.
std::string FindLinkFile()
{
    // Simulated links look in the input folder first, when one is set. The font folders follow in
    // their order, and the first folder that has the file wins.
    std::vector<std::string> folders;
    if (AreFontLinksSimulated() && *QRTRecord::GetInputFolder())
        folders.push_back(QRTRecord::GetInputFolder());
    folders.insert(folders.end(), QRTFont::sEnvFontRoot.begin(), QRTFont::sEnvFontRoot.end());
    for (const std::string& folder : folders)
        if (const std::string path = QRTMakePath(folder.c_str(), FontLinkFile); QRTGetFileInfo(path.c_str()) == 0)
            return path;
    return {};
}

// Locate counts from 1 and gives 0 for an absent name. Keeping a name once also ends the search
// when families link to each other, as A to B and B back to A.
void AppendOnce(QRTListValQRTUnicodeString& names, const QRTUnicodeString& name)
{
    if (names.Locate(name) == 0)
        names.Append(name);
}

} // namespace

// Tries users' own characters first, then follows the links family by family. glyphIndex carries
// the outcome from step to step: above 0 is a hit, 0 lets the search go on, and the -1 of
// GetAssociatedTTEFont skips the loop, so that null comes back.
QRTOpenTypeFont* QRTOpenTypeFont::GetAssociatedFontForCodeChar(char16_t code, int& glyphIndex)
{
    glyphIndex = 0;
    if (IsPrivate(code))
        if (QRTOpenTypeFont* font = GetAssociatedTTEFont(code, glyphIndex); font && glyphIndex != 0)
            return font;

    QRTOpenTypeFont* result = nullptr;
    QRTListValQRTUnicodeString visited;
    visited.Append(_Names.FamilyName);
    // The list grows while it is walked, so the search is breadth first: with A linked to B and C,
    // the names are read as A, B, C and then those that B added. Without a hit the last step's
    // result stands, which can be a font with glyphIndex 0.
    for (int cursor = 0; glyphIndex == 0 && cursor < visited.Size();)
        result = GetAssociatedFontForCodeChar(visited, cursor, code, glyphIndex);

    // A bold or italic font prefers a lender of its own style. The search writes to `styled`, so
    // when it fails the linked font keeps its glyph index.
    if (glyphIndex > 0 && result) {
        int bold = 0, italic = 0, linkedBold = 0, linkedItalic = 0, styled = 0;
        sGetFontStyle(_Index, bold, italic);
        sGetFontStyle(result->_Index, linkedBold, linkedItalic);
        if ((bold == 1 || italic == 1) && (bold != linkedBold || italic != linkedItalic))
            if (QRTOpenTypeFont* font = GetSameStyleFont(result, bold, italic, code, styled)) {
                glyphIndex = styled;
                return font;
            }
    }
    return result;
}

QRTOpenTypeFont* QRTOpenTypeFont::GetAssociatedFontForCodeChar(QRTListValQRTUnicodeString& visited, int& cursor,
                                                               char16_t code, int& glyphIndex)
{
    glyphIndex = 0;
    // The cursor holds the number of names already read, and positions count from 1, so it is
    // raised before use: 0 on entry reads the first name.
    const QRTUnicodeString name = visited[++cursor];
    std::u16string links;
    const bool isSimulated = AreFontLinksSimulated();
    if (!isSimulated && QRTRegistryRead(QRTRegistryRoot::Machine, SystemLinks, name.ConvertToUCChar(), links))
        return GetFontPtrFromValueString(visited, QRTUnicodeString(links.data(), static_cast<int>(links.size())), code,
                                         glyphIndex);
    if (const std::string path = FindLinkFile(); !path.empty())
        return GetFontPtrFromValueString(visited, ReadSimulatedRegistryValue(name, path.c_str()), code, glyphIndex);
    if (isSimulated || cursor > 1)
        return nullptr; // the system's order is complete: other families have nothing to add
    // The cursor is 1 here, so the name is this font's own family and one cached value is enough.
    // An empty answer is not remembered but asked for again.
    if (_SystemLinks.empty())
        _SystemLinks = QRTGetFontLinks(name.ConvertToUCChar());
    return GetFontPtrFromValueString(
        visited, QRTUnicodeString(_SystemLinks.data(), static_cast<int>(_SystemLinks.size())), code, glyphIndex);
}

/// Each entry of a link value ends with a null or a line feed. The first font with the character, else the last one.
QRTOpenTypeFont* QRTOpenTypeFont::GetFontPtrFromValueString(QRTListValQRTUnicodeString& visited,
                                                            const QRTUnicodeString& value, char16_t code,
                                                            int& glyphIndex)
{
    QRTOpenTypeFont* font = nullptr;
    for (int begin = 0, i = 0; i < value.GetLengthInChar(); ++i) {
        // Text after the last separator is never looked up, so a value must end with one.
        if (value[i] != 0 && value[i] != u'\n')
            continue;
        // Two separators in a row make an empty entry, which resets the font: "b.ttf" with two
        // nulls after it gives null when b.ttf lacks the character.
        font = i > begin ? GetFontPtrForName(visited, value.SubString(begin, i - begin)) : nullptr;
        begin = i + 1;
        if (font && (glyphIndex = font->FindOwnGlyph(code)) > 0)
            return font;
        glyphIndex = 0;
    }
    return font;
}

// Turns an entry such as "Abc.ttc,Abc UI" into the file "abc.ttc" and the face "abc ui"; further
// pieces are ignored. It also puts the family on the list, so that a later step reads the links of
// that family.
QRTOpenTypeFont* QRTOpenTypeFont::GetFontPtrForName(QRTListValQRTUnicodeString& visited, const QRTUnicodeString& entry)
{
    const std::string text = ToLower(entry.ConvertToString().ConvertToChar());
    QRTTokens pieces(text, ",", true);
    std::string_view piece;
    pieces.Next(piece);
    const std::string file(piece);
    const std::string face(pieces.Next(piece) ? piece : std::string_view{});

    if (file.find(".ttc") != std::string::npos) {
        // Done before the file is looked up: the family's links count even if its collection is
        // not registered.
        AppendOnce(visited, face.c_str());
        const int first = sFindFontIndex(file.c_str());
        if (first < 0)
            return nullptr;
        // The collection's other faces are registered under the same path.
        const std::string path = sEnvFontGenInfo[first].FilePath;
        for (int i = first; i < static_cast<int>(sEnvFontGenInfo.size()); ++i)
            if (sEnvFontGenInfo[i].FilePath == path && ToLower(GetStyle(i).family) == face)
                return GetOpenTypeFont(i);
        return nullptr;
    }
    if (file.find(".ttf") == std::string::npos && file.find(".otf") == std::string::npos)
        return nullptr;
    QRTOpenTypeFont* font = GetOpenTypeFont(sFindFontIndex(file.c_str()));
    AppendOnce(visited, font ? font->_Names.FamilyName : QRTUnicodeString());
    return font;
}

/// The font of end users' own characters that has an outline for this one. `glyphIndex` is -1 when some were asked in
/// vain: such a character is not looked for along the links.
QRTOpenTypeFont* QRTOpenTypeFont::GetAssociatedTTEFont(char16_t code, int& glyphIndex)
{
    glyphIndex = 0;
    if (sEnvIncludingTTEFontCount == sEnvFontCount)
        return nullptr; // nobody made any
    QRTListValQRTUnicodeString names;
    const QRTUnicodeString family = GetStyle(_Index).family.c_str();
    AreFontLinksSimulated() ? GetSimulatedEUDCFontsOfFamily(family, names) : GetEUDCFontsOfFamily(family, names);
    for (const QRTUnicodeString& name : names) {
        QRTOpenTypeFont* font = GetOpenTypeFont(sFindFontIndex(name.ConvertToString()));
        if (!font)
            continue;
        FontBytes outline;
        glyphIndex = font->FindOwnGlyph(code);
        // A glyph with 0 contours is an empty place that nobody has drawn in. A composite glyph
        // has a negative count and passes.
        if (glyphIndex > 0 && SUCCEEDED(font->_Face->GetGlyphRecord(glyphIndex, outline)) &&
            outline.S16(SfntFields::Glyph::ContourCount) != 0)
            return font;
        // Set only after a registered font was asked. If none of the names is registered, the
        // index stays 0 and the caller goes on to the links.
        glyphIndex = -1;
    }
    return nullptr;
}

/// Among the fonts whose files are named like the linked one's family, one of the wanted style that has the character.
QRTOpenTypeFont* QRTOpenTypeFont::GetSameStyleFont(QRTOpenTypeFont* linked, int bold, int italic, char16_t code,
                                                   int& glyphIndex)
{
    glyphIndex = 0;
    const std::string family = GetStyle(linked->_Index).family;
    const std::string lowerFamily = ToLower(family), file = ToLower(linked->_Name);
    // The shared beginning of family and file name narrows the search: "arial" and "arialbd.ttf"
    // give "arial", "ms gothic" and "msgothic.ttc" give "ms". An empty prefix would let all files
    // through, hence the early return.
    const auto [end, unused] = std::ranges::mismatch(lowerFamily, file);
    const std::string prefix(lowerFamily.begin(), end);
    if (prefix.empty())
        return nullptr;
    for (int i = 0; i < sEnvFontCount; ++i) {
        if (!ToLower(sEnvFontGenInfo[i].FileName).starts_with(prefix))
            continue;
        const Style style = GetStyle(i);
        if (style.bold != bold || style.italic != italic || ToLower(style.family) != lowerFamily)
            continue;
        QRTOpenTypeFont* font = GetOpenTypeFont(i);
        if (font && (glyphIndex = font->FindOwnGlyph(code)) > 0)
            return font;
    }
    // The last font asked may have left a value that is no hit.
    glyphIndex = 0;
    return nullptr;
}
