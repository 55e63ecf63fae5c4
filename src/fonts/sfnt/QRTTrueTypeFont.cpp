/*
 * Measures and draws text with a TrueType font from the font's own tables, without kerning or
 * linked fonts. The constructor opens the face and derives the cell and units from it; glyphs are
 * then made on demand and kept, and the text methods walk a string through them with a running
 * pen. A shared table of registered fonts is listed first, completed once, and emptied by a reset.
 * The free functions at the end ask the system about its installed faces and parse hexadecimal
 * text.
 */
#include "fonts/sfnt/QRTTrueTypeFont.h"

#include "fonts/LetterCell.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "fonts/sfnt/QRTTrueTypeGlyph.h"
#include "fonts/sfnt/SfntFace.h"
#include "fonts/sfnt/SfntFields.h"
#include "fonts/sfnt/SfntTables.h"
#include "window/QRTSystemFaces.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string_view>

using namespace QRTInternal;
using namespace SfntFields;

std::vector<EnvTrueTypeFontGeneralInformationType> QRTTrueTypeFont::sEnvTrueTypeFontGenInfo;
bool QRTTrueTypeFont::sEnvTrueTypeFontGenInfoFilled = false;

namespace {

/// The highest and lowest point of a glyph and its advance, for a character of the font's own.
HRESULT MeasureCharacter(const SfntFace& face, char16_t code, int& yMax, int& yMin, int& advance)
{
    int glyph = 0;
    FontBytes outline;
    yMax = yMin = advance = 0;
    // The advance is set before the glyph record is read, so it survives when only the record
    // fails. When the lookup fails or the face has no metrics, all three values are 0.
    if (FAILED(face.GetGlyphIndex(code, glyph)) || !face.HasMetrics())
        return E_FAIL;
    advance = face.GetAdvance(glyph);
    if (const HRESULT result = face.GetGlyphRecord(glyph, outline); FAILED(result))
        return result;
    yMin = outline.S16(Glyph::YMin);
    yMax = outline.S16(Glyph::YMax);
    return S_OK;
}

} // namespace

QRTTrueTypeFont::QRTTrueTypeFont() : _Face(SfntFace::Open(nullptr))
{
    SetFontType(QRTFontTypeTrueType);
}

// The base class must set _Path before the face is opened; the offset selects the face within the
// file. If the file is not readable, ReadFont is skipped and the measures stay as the base class
// left them.
QRTTrueTypeFont::QRTTrueTypeFont(int index)
    : QRTOutlineFont(index), _Face(SfntFace::Open(_Path.c_str(), sEnvFontGenInfo[index].FaceOffset))
{
    _EntriesBySubclass = true;
    TakeSfntInformation(sEnvTrueTypeFontGenInfo, index, _Names, _Pitch);
    if (_Face->IsReadable())
        ReadFont();
}

// Defined here, where QRTTrueTypeGlyph is a complete type, as the unique_ptrs in _Glyphs need for
// deleting.
QRTTrueTypeFont::~QRTTrueTypeFont() = default;

// Hands over to the OpenType twin of this font unless sNoTwinFlag is set, in which case the font
// stands for itself.
QRTFont* QRTTrueTypeFont::GetSuccessor()
{
    return sNoTwinFlag ? this : QRTOpenTypeFont::sGetOTFForTTF(_Index);
}

void QRTTrueTypeFont::ReadFont()
{
    ReadSfntNames(*_Face, _Names);

    TTFMetricsStruct metrics;
    bool isVertical = false;
    ReadSfntMetrics(*_Face, metrics, &isVertical);
    // Works for either sign of the descent: a height of 2300 with a descent of 450 or -450 gives a
    // top of 1850 and a bottom of -450.
    const int top = metrics.Height - std::abs(metrics.Descent), bottom = -std::abs(metrics.Descent);
    int capitalTop = 0, capitalBottom = 0, advance = 0;
    MeasureCharacter(*_Face, u'A', capitalTop, capitalBottom, advance);

    constexpr float AverageWidthFactor = 1.15f;
    _CellTop = static_cast<std::int16_t>(top);
    // The units are the height of the letter A here, not the em size of the font. They also scale
    // the spacing in WalkText. A vertical font uses ascent minus descent instead.
    _Units = static_cast<std::int16_t>(isVertical ? metrics.Ascent - metrics.Descent : capitalTop - capitalBottom);
    _CellBottom = static_cast<std::int16_t>(bottom);
    // The cell is made 15 percent wider than the average character: 1000 becomes 1150. The result
    // must fit in 16 bits, like the other cell values.
    _CellRight = static_cast<std::int16_t>(static_cast<float>(metrics.AveCharWidth) * AverageWidthFactor);
    _CellLeft = 0;
    _Extents = {_CellTop, _CellBottom, _CellRight, 0, _CellTop, _CellBottom};
}

// The glyph belongs to the font, and later calls with the same code return the same pointer, so
// outlines and triangles are made once.
QRTTrueTypeGlyph* QRTTrueTypeFont::GetGlyph(char16_t code)
{
    std::unique_ptr<QRTTrueTypeGlyph>& glyph = _Glyphs[code];
    if (!glyph)
        glyph = std::make_unique<QRTTrueTypeGlyph>(this, code);
    return glyph.get();
}

HRESULT QRTTrueTypeFont::GetGlyphMetrics(char16_t code, int first[3], int second[3])
{
    return GetGlyph(code)->GetMetrics(first, second);
}

QRTRawCollPV QRTTrueTypeFont::GetGlyphOutlineW(char16_t code)
{
    return GetGlyph(code)->GetOutline();
}

/// Calls `append(glyph, pen)` for each character, with the pen on a horizontal line, until a call fails.
template <class Append>
HRESULT QRTTrueTypeFont::WalkText(const QRTUnicodeString& text, const QRT2DGeomTextAttributeSet& attributes,
                                  Append append)
{
    // The pen is a whole number and loses its fraction after each letter: with 1401 units, a
    // spacing of 0.25 and an advance of 1000 it moves from 0 to 1350, not 1350.25. The next letter
    // starts from there.
    int pen = 0;
    for (int i = 0; i < text.GetLengthInChar(); ++i) {
        QRTTrueTypeGlyph& glyph = *GetGlyph(text[i]);
        // Letters before the failing one have already been appended and remain in the caller's
        // list.
        if (const HRESULT result = append(glyph, static_cast<float>(pen)); FAILED(result))
            return result;
        const float spacing = static_cast<float>(_Units) * attributes.Spacing;
        pen = static_cast<int>(spacing + static_cast<float>(glyph.GetAdvanceWidth()) + static_cast<float>(pen));
    }
    return S_OK;
}

HRESULT QRTTrueTypeFont::GetTextPolygon(const QRTUnicodeString& text, QRT2DGeomTextAttributeSet& attributes,
                                        QRT2DGeomTextTriPrimitiveList& list)
{
    list.Clear();
    return WalkText(text, attributes, [&](QRTTrueTypeGlyph& glyph, float pen) {
        const QRTGlyphTriangleSet* triangles = nullptr;
        const HRESULT result = glyph.GetTriangles(triangles);
        if (SUCCEEDED(result))
            list.Append(*triangles, {pen, 0});
        return result;
    });
}

HRESULT QRTTrueTypeFont::GetTextPolyLine(QRTUnicodeString text, QRT2DGeomTextAttributeSet& attributes,
                                         QRT2DGeomTextPolylineList& list)
{
    list.Clear();
    return WalkText(text, attributes, [&](QRTTrueTypeGlyph& glyph, float pen) {
        const QRTGlyphPolylineSet* polylines = nullptr;
        const HRESULT result = glyph.GetPolylines(polylines);
        if (SUCCEEDED(result))
            list.Append(*polylines, {pen, 0});
        return result;
    });
}

void QRTTrueTypeFont::MeasureLetter(char16_t /*next*/, const QRT2DGeomTextAttributeSet& /*attributes*/,
                                    LetterCell& cell)
{
    // The font's own cell is the fallback. It stays whole if the character cannot be measured,
    // even when its advance was found.
    cell.top = _CellTop;
    cell.bottom = _CellBottom;
    cell.right = _CellRight;
    cell.left = _CellLeft;
    int top = 0, bottom = 0, advance = 0;
    if (FAILED(MeasureCharacter(*_Face, cell.code, top, bottom, advance)))
        return;
    cell.top = top;
    cell.bottom = bottom;
    cell.right = advance;
    cell.left = 0;
}

void QRTTrueTypeFont::AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                                   QRT2DGeomTextPolylineList& list)
{
    GetGlyph(code)->AppendTo(origin, matrix, list);
}

void QRTTrueTypeFont::AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                                   QRT2DGeomTextTriPrimitiveList& list)
{
    GetGlyph(code)->AppendTo(origin, matrix, list);
}

HRESULT QRTTrueTypeFont::ReadNameTable(std::FILE* file, QRTUnicodeString& family, QRTUnicodeString& subfamily,
                                       QRTUnicodeString& unique, QRTUnicodeString& fullName,
                                       QRTUnicodeString& postScriptName)
{
    return QRTOpenTypeFont::ReadNameTable(file, family, subfamily, unique, fullName, postScriptName, 0);
}

HRESULT QRTTrueTypeFont::ReadOS2Table(std::FILE* file, int& weightClass, int& widthClass,
                                      std::uint32_t unicodeRanges[4])
{
    return QRTOpenTypeFont::ReadOS2Table(file, weightClass, widthClass, unicodeRanges, 0);
}

HRESULT QRTTrueTypeFont::ReadPostTable(std::FILE* file, int& italicAngle, int& underlinePosition,
                                       int& underlineThickness, int& isFixedPitch)
{
    return QRTOpenTypeFont::ReadPostTable(file, italicAngle, underlinePosition, underlineThickness, isFixedPitch, 0);
}

HRESULT QRTTrueTypeFont::GetFontMetrics(std::FILE* file, TTFMetricsStruct& metrics)
{
    bool isVertical = false;
    return ReadSfntMetrics(SfntFace(file), metrics, &isVertical);
}

HRESULT QRTTrueTypeFont::GetCharBoundingBox(std::FILE* file, char16_t code, int& yMax, int& yMin, int& advance,
                                            int& left)
{
    // The left edge is reported as 0 and not read from the font.
    left = 0;
    return MeasureCharacter(SfntFace(file), code, yMax, yMin, advance);
}

void QRTTrueTypeFont::sInitializeTrueTypeStaticData()
{
    sEnvTrueTypeFontGenInfo = ListSfntFonts(QRTFontTypeTrueType);
}

// Table and flag go together: with the flag still set, a newly listed table would not be completed
// by sComputeTrueTypeFontGeneralInformation.
void QRTTrueTypeFont::sResetTrueTypeEnvironment()
{
    sEnvTrueTypeFontGenInfo.clear();
    sEnvTrueTypeFontGenInfoFilled = false;
}

// Completes the rows once; later calls do nothing until a reset. The table must have been listed
// before, or there are no rows to complete.
void QRTTrueTypeFont::sComputeTrueTypeFontGeneralInformation()
{
    if (!sEnvTrueTypeFontGenInfoFilled)
        CompleteSfntInformation(sEnvTrueTypeFontGenInfo);
    sEnvTrueTypeFontGenInfoFilled = true;
}

void QRTTrueTypeFont::ReadTableData(int row)
{
    // A row outside the table is ignored without a report.
    if (row >= 0 && row < static_cast<int>(sEnvTrueTypeFontGenInfo.size()))
        ReadSfntInformation(sEnvTrueTypeFontGenInfo[row]);
}

void GetTrueTypeGeneralInformation(const char16_t* fullName, int* height, int* /*averageWidth*/, int* weight,
                                   int* italic, int* characterSet, int* /*pitchAndFamily*/, char16_t faceName[50])
{
    if (!fullName)
        return;
    // A face that is not found leaves an empty name and the other outputs untouched, so callers
    // can tell by the name. Without a full name not even that is written.
    faceName[0] = 0;
    QRTFontDescription font;
    if (!QRTFindSystemFace(fullName, font))
        return;
    *height = font.height;
    *weight = font.weight;
    *italic = font.italic;
    *characterSet = font.charset;
    std::ranges::copy(font.face, faceName);
}

// Returns 0 for a symbol font and 1 for any other, judged by the font's name or else by the
// encodings that its cmap table lists.
int UnicodeDetermination(const char* fontName, int, int, int weight, int italic, int characterSet,
                         int /*pitchAndFamily*/, const char16_t* faceName)
{
    if (fontName && std::string_view(fontName).starts_with("SymbC"))
        return 0;
    QRTFontDescription font{.height = 60, .weight = weight, .italic = italic, .charset = characterSet};
    // One place is left for the closing null, so a name that is too long is cut.
    if (faceName)
        std::copy_n(faceName, std::min(std::u16string_view(faceName).size(), std::size(font.face) - 1), font.face);

    // One buffer serves both the table count and the records. `record` looks into it, so its
    // values change with each read.
    std::uint8_t buffer[CmapRecord::Size];
    const FontBytes record(buffer, sizeof(buffer));
    const auto read = [&](unsigned offset, int size) {
        return QRTGetFaceTable(font, "cmap", offset, buffer, size) == size;
    };
    // If the table cannot be read, the count is 0 and the font is taken as no symbol font.
    const int count = read(Cmap::Count, 2) ? record.U16(0) : 0;
    for (int i = 0; i < count; ++i)
        if (read(Cmap::Records + i * CmapRecord::Size, CmapRecord::Size) &&
            record.U16(CmapRecord::Platform) == Windows && record.U16(CmapRecord::Encoding) == CmapRecord::Symbol)
            return 0;
    return 1;
}

// Reads pairs of hexadecimal digits into a number and returns 0 for success, 1 for failure: "1A2f"
// gives 0x1A2F, which is 6703. Null and empty text fail with the value 0.
int HexaStringToInt(const char* text, int& value)
{
    const auto getDigit = [](char c) {
        const char capital = c >= 'a' && c <= 'f' ? static_cast<char>(c - 'a' + 'A') : c;
        return capital >= '0' && capital <= '9'   ? capital - '0'
               : capital >= 'A' && capital <= 'F' ? capital - 'A' + 10
                                                  : -1;
    };
    std::uint32_t result = 0;
    int high = 0;
    std::size_t length = 0;
    bool isValid = true;
    for (const char* c = text ? text : ""; *c && isValid; ++c, ++length) {
        const int digit = getDigit(*c);
        isValid = digit >= 0;
        // A byte is added at every second digit, when `high` holds the first of the pair. More
        // than 8 digits push the leading bytes out: "0102030405" leaves 0x02030405.
        if (isValid && length % 2)
            result = result << 8 | high << 4 | digit;
        high = digit;
    }
    // Written on failure too, with the pairs read so far: "ABC" returns 1 but sets 0xAB. Callers
    // have to go by the return value.
    value = static_cast<int>(result);
    return isValid && length > 0 && length % 2 == 0 ? 0 : 1;
}
