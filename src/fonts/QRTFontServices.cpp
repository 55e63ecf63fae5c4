/*
 * Lets a host look up fonts, ask what they say about themselves and cut a text into parts by the
 * font that shows each character. The functions hold no state; most test the font pointer, set
 * defaults where needed and pass the question on to the font or the registry's static functions.
 * Results go out through reference parameters, with an HRESULT beside them. Splitting a text is
 * the one larger task: its characters are grouped into runs under the font's lock, and each run
 * becomes a new text placed where the one before it ends.
 */
#include "fonts/QRTFontServices.h"

#include "fonts/LetterCell.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextBoundingBox.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "fonts/sfnt/QRTOpenTypeGlyph.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "system/QRTString.h"
#include "threads/QRTMutex.h"

#include <algorithm>
#include <cmath>
#include <mutex>

HRESULT QRTFontGetFont(const QRTUnicodeString& name, QRTFont*& font)
{
    font = name.GetLengthInChar() > 0 ? QRTFont::sGetFont(name.ConvertToString()) : nullptr;
    return font ? S_OK : E_FAIL;
}

// Null and empty names fail before the lookup. A font that is found is then exchanged for the one
// that serves the version, so the result can be another object than QRTFontGetFont gives for the
// same name.
HRESULT QRTFontGetFontForVersion(const char* name, QRTFont*& font, int version)
{
    font = name && *name ? QRTFont::sGetFont(name) : nullptr;
    return font ? QRTFontCheckFontForVersion(font, version) : E_FAIL;
}

HRESULT QRTFontCheckFontForVersion(QRTFont*& font, int version)
{
    if (!font)
        return E_FAIL;
    // Negative versions count as 0. Cast directly, -1 would become a huge unsigned number and
    // select the font meant for the latest versions.
    font = &font->GetFontForVersion(static_cast<unsigned>(std::max(version, 0)));
    return S_OK;
}

// Names are appended in index order to what the list already holds, as it isn't cleared here. A
// registry with no fonts gives E_FAIL.
HRESULT QRTFontGetFontList(QRTListValQRTUnicodeString& list)
{
    const int count = QRTFont::sGetFontCount();
    for (int i = 0; i < count; ++i) {
        QRTString name, language;
        int kind = 0;
        QRTFont::sGetFontGeneralInformation(i, name, kind, language);
        list.Append(name);
    }
    return count > 0 ? S_OK : E_FAIL;
}

// A null font leaves the results untouched. A font with a negative index also fails, but only
// after the results have been set to an empty name, kind 0 and "Undef".
HRESULT QRTFontGetFontGeneralInformation(QRTFont* font, QRTString& name, int& fileKind, QRTString& language)
{
    if (!font)
        return E_FAIL;
    name = "";
    fileKind = 0;
    language = "Undef";
    if (font->GetIndex() < 0)
        return E_FAIL;
    QRTFont::sGetFontGeneralInformation(font->GetIndex(), name, fileKind, language);
    return S_OK;
}

HRESULT QRTFontGetFontMetrics(QRTFont* font, QRTFontMetrics& metrics)
{
    return font ? font->GetFontMetrics(metrics) : E_FAIL;
}

HRESULT QRTFontGetFontNames(QRTFont* font, QRTUnicodeString& name, QRTUnicodeString& path)
{
    if (!font)
        return E_FAIL;
    char nameText[100], pathText[300], language[30];
    short kind, pitch, cell[5];
    // Get delivers everything at once; only the name and the path are passed on, the rest is
    // dropped.
    font->Get(nameText, pathText, kind, pitch, language, cell);
    name = nameText;
    path = pathText;
    return S_OK;
}

HRESULT QRTFontGetFontOtherGeneralInformation(QRTFont* font, QRTString& familyName, QRTString& displayName, int& bold,
                                              int& italic, QRTString& shortFamilyName, int& proportional,
                                              float& italicAngle, QRTString& style, QRTString& fullName,
                                              QRTString& postScriptName)
{
    if (!font)
        return E_FAIL;
    familyName = displayName = shortFamilyName = "";
    style = fullName = postScriptName = "Undef";
    bold = italic = proportional = 0;
    italicAngle = 0;
    if (font->GetIndex() < 0)
        return E_FAIL;
    // Stroke fonts keep the defaults except for italic, which is read from the name. "_Italic"
    // must follow at least one character: "Abc_Italic" is found at place 3 and sets italic to 1,
    // while a name that begins with "_Italic" gives place 0 and leaves it 0.
    if (font->GetKind() != QRTFontTypeStroke)
        QRTFont::sGetFontOtherGeneralInformation(font->GetIndex(), familyName, displayName, bold, italic,
                                                 shortFamilyName, proportional, italicAngle, style, fullName,
                                                 postScriptName);
    else if (const std::size_t place = font->GetName().find("_Italic"); place != std::string::npos && place > 0)
        italic = 1;
    return S_OK;
}

namespace {

/// Characters in a row that one font shows.
struct Run
{
    QRTOpenTypeFont* font;
    std::u16string text;
};

// Starts a new run whenever the font of a character's glyph differs from that of the character
// before. Only neighbours are joined, so the text keeps its order: characters shown by fonts A, A,
// B, A give three runs of 2, 1 and 1.
std::vector<Run> SplitByFont(QRTOpenTypeFont& font, std::u16string_view text)
{
    const std::lock_guard lock(font.GetTextLock());
    std::vector<Run> runs;
    for (const char16_t code : text) {
        QRTOpenTypeFont* const shownBy = font.GetGlyph(code)->GetFont();
        if (runs.empty() || runs.back().font != shownBy)
            runs.push_back({shownBy, {}});
        runs.back().text += code;
    }
    return runs;
}

} // namespace

HRESULT QRTGetTextPartsByFont(QRT2DGeometricTextGP* text, QRTRawCollPV& parts)
{
    parts.RemoveAll();
    if (!text)
        return E_FAIL;
    int count = 0;
    const char16_t* characters = nullptr;
    QRTFont* font = nullptr;
    QRT2DGeomTextAttributeSet attributes;
    QRT2DGeomTextBoundingBox frame;
    text->Get(&count, &characters, &font, &attributes, &frame);
    constexpr unsigned FirstWithLinkedFonts = 20000;
    // Texts before version 20000 and fonts of other kinds are not split; the caller gets E_FAIL
    // and an empty collection. The test of the kind is also what makes the downcast below valid.
    if (!font || attributes.Version < FirstWithLinkedFonts || !font->IsAKindOf(QRTOpenTypeFont::MetaObject()))
        return E_FAIL;
    auto& own = static_cast<QRTOpenTypeFont&>(*font);
    const std::vector<Run> runs = SplitByFont(own, {characters, static_cast<std::size_t>(count)});
    // A single run in another font is still worth a part, because that part names the font which
    // really shows it.
    if (runs.empty() || (runs.size() == 1 && runs[0].font == &own))
        return E_FAIL; // nothing to split

    enum { Left, Centre, Right };
    const int alignment = attributes.HorizontalAlignment;
    // Distance from the text's start to its anchor: for a length of 10 it is 10 when aligned
    // right, 5 when centred and otherwise 0.
    const float before = alignment == Right ? frame.Length : alignment == Centre ? frame.Length / 2 : 0;
    // The position goes back to the start of the text, along its own direction, because the parts
    // are set one after another from there. At angle 0, a centred text of length 10 at x = 20
    // starts at 15.
    attributes.Position -= QRTMathVector2Df(std::cos(frame.AngleRadians), std::sin(frame.AngleRadians)) * before;
    // The alignment is now contained in the position. If it stayed, each part would be shifted
    // again by its own length.
    attributes.HorizontalAlignment = Left;
    attributes.Path = 0;
    for (std::size_t i = 0; i < runs.size(); ++i) {
        const QRTUnicodeString run(runs[i].text.data(), static_cast<int>(runs[i].text.size()));
        parts.Append(new QRT2DGeometricTextGP(run, attributes, runs[i].font));
        // The step depends on the following run's font too, so the last run has none to make.
        if (i + 1 < runs.size()) {
            const QRTMathPoint2D distance = runs[i].font->GetDistanceForGlyph(run, runs[i + 1].font, attributes);
            attributes.Position += QRTMathVector2Df(static_cast<float>(distance.x), static_cast<float>(distance.y));
        }
    }
    return S_OK;
}
