// Texts in the letters of an OpenType font: with kerning, and with those that linked fonts lend.

#include "fonts/LetterCell.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/TextLayout.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "fonts/sfnt/QRTOpenTypeGlyph.h"
#include "settings/QRTVisBaseEnv.h"
#include "threads/QRTMutex.h"

#include <mutex>

using namespace QRTInternal;

namespace {

/// What texts of a version show of other fonts' letters.
bool ShowsLinkedLetters(unsigned version, const QRTFont& other)
{
    // A text of version 20500 shows letters of linked fonts but not users' own characters; from
    // 21000 on it shows both.
    constexpr unsigned FirstWithLinkedFonts = 20000, FirstWithUsersCharacters = 21000;
    // Users' fonts are registered behind the ordinary ones, so their indices start at
    // sEnvFontCount.
    const bool isUsersFont =
        other.GetIndex() >= QRTFont::sEnvFontCount && other.GetIndex() < QRTFont::sEnvIncludingTTEFontCount;
    return version >= (isUsersFont ? FirstWithUsersCharacters : FirstWithLinkedFonts);
}

// The view borrows the characters: the string must outlive it and stay unchanged.
std::u16string_view GetView(const QRTUnicodeString& text)
{
    return {text.ConvertToUCChar(), static_cast<std::size_t>(text.GetLengthInChar())};
}

} // namespace

void QRTOpenTypeFont::MeasureLetter(char16_t next, const QRT2DGeomTextAttributeSet& attributes, LetterCell& cell)
{
    constexpr char16_t MissingCharacter = 0;
    const char16_t code = cell.code;
    QRTOpenTypeGlyph* glyph = GetGlyph(code);
    // The code in the cell changes together with the glyph, so that drawing by the cell's code
    // gives the same missing shape that was measured here.
    if (glyph->IsFromLinkedFont() && !ShowsLinkedLetters(attributes.Version, *glyph->GetFont())) {
        cell.code = MissingCharacter;
        glyph = GetGlyph(MissingCharacter);
    }
    // The cell comes from the font that owns the glyph, which for a linked letter is not this one.
    // These values remain if the extent cannot be read.
    const QRTOpenTypeFont& owner = *glyph->GetFont();
    cell.font = glyph->GetFont();
    cell.top = owner._CellTop;
    cell.bottom = owner._CellBottom;
    cell.right = owner._CellRight;
    cell.left = 0;

    int top = 0, bottom = 0, advance = 0, reserved = 0;
    if (FAILED(glyph->GetVerticalExtent(top, bottom, advance, reserved)))
        return;
    cell.right = advance;
    const bool isBlank = top == 0 && bottom == 0;
    if (isBlank && IsColumn(attributes.Path))
        return; // it keeps the room of a letter
    cell.top = top;
    cell.bottom = bottom;
    if (isBlank || !next || !(attributes.Kerning || QRTVisBaseEnv::IsKerningEnabled()))
        return;
    // A pair adjustment from GPOS takes precedence over the plain kerning value; the two are not
    // added up. An advance of 1000 with an XAdjust of -80 gives a right edge of 920.
    GPOSInfo first, second;
    if (SUCCEEDED(GetGPOSInfo(code, next, first, second))) {
        cell.right += first.XAdjust;
        cell.rise = first.YAdjust;
    } else
        cell.right += GetKerningValue(code, next);
}

void QRTOpenTypeFont::AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                                   QRT2DGeomTextPolylineList& list)
{
    GetGlyph(code)->AppendTo(origin, matrix, list);
}

void QRTOpenTypeFont::AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                                   QRT2DGeomTextTriPrimitiveList& list)
{
    GetGlyph(code)->AppendTo(origin, matrix, list);
}

// An empty text fails here whatever the base class returns, whereas GetTextPolygon succeeds with
// an empty list.
HRESULT QRTOpenTypeFont::GetTextPolyLine(QRTUnicodeString text, QRT2DGeomTextAttributeSet& attributes,
                                         QRT2DGeomTextPolylineList& list)
{
    const HRESULT result = QRTFont::GetTextPolyLine(text, attributes, list);
    return text.GetLengthInChar() == 0 ? E_FAIL : result;
}

HRESULT QRTOpenTypeFont::GetTextPolygon(const QRTUnicodeString& text, QRT2DGeomTextAttributeSet& attributes,
                                        QRT2DGeomTextTriPrimitiveList& list)
{
    list.Clear();
    AppendText(GetView(text), attributes, list);
    return S_OK;
}

QRTMathPoint2D QRTOpenTypeFont::GetDistanceForGlyph(const QRTUnicodeString& text, const QRTOpenTypeFont* nextFont,
                                                    const QRT2DGeomTextAttributeSet& attributes)
{
    // ScaleX is a divisor below, so 0 gives no distance at all.
    if (!nextFont || attributes.ScaleX == 0)
        return {};
    constexpr float UnitsOfNoFont = 100;
    const auto getScale = [&](const QRTFont& font) {
        return attributes.Height / (font.GetUnits() ? static_cast<float>(font.GetUnits()) : UnitsOfNoFont);
    };
    const std::lock_guard lock(sTextLock);
    float sum = 0;
    for (const char16_t code : GetView(text)) {
        // Spacing is a share of the units of the font that owns the glyph, so a linked letter
        // brings its own measure.
        QRTOpenTypeGlyph* glyph = GetGlyph(code);
        sum += static_cast<float>(glyph->GetFont()->GetUnits()) * attributes.Spacing +
               static_cast<float>(glyph->GetAdvanceWidth());
    }
    const float nextScale = getScale(*nextFont), widths = nextScale * attributes.WidthRatio / attributes.ScaleX;
    // Converts the sum to the next font's units and cuts it to a whole number: from 2048 units to
    // 1024, a sum of 301 becomes 150.5 and then 150. A height of 0 makes the scale 0 and must not
    // divide.
    if (nextScale != 0)
        sum = std::trunc(getScale(*this) * sum / nextScale);
    return {double(attributes.Matrix[0] * widths * sum), double(attributes.Matrix[2] * widths * sum)};
}
