// What a font's file says about the font and its glyphs.

#include "fonts/QRTFont.h"
#include "fonts/sfnt/SfntFace.h"
#include "fonts/sfnt/SfntFields.h"
#include "fonts/sfnt/SfntTables.h"

#include <cstdlib>
#include <iterator>

using namespace QRTInternal;
using namespace SfntFields;

// This function and the two below build a face for the single call from a file and an offset,
// whereas the later members use the one that GetFace returns.
HRESULT QRTFont::GetTableEntry(std::FILE* file, const char* tag, std::uint32_t& offset, std::uint32_t& length,
                               std::uint32_t faceOffset)
{
    return SfntFace(file, faceOffset).GetTableEntry(tag, offset, length);
}

HRESULT QRTFont::GetGlyphIndex(std::FILE* file, char16_t code, int& glyphIndex, std::uint32_t faceOffset)
{
    return SfntFace(file, faceOffset).GetGlyphIndex(code, glyphIndex);
}

HRESULT QRTFont::GetAllGlyphIndices(std::FILE* file, int* glyphIndices, char16_t first, char16_t last,
                                    std::uint32_t faceOffset)
{
    return SfntFace(file, faceOffset).GetAllGlyphIndices(glyphIndices, first, last);
}

// Null stands both for a font without a face and for a failed lookup. The glyph is set to 0 first,
// so it has a defined value even without a face.
const SfntFace* QRTFont::FindGlyph(char16_t code, int& glyph)
{
    const SfntFace* face = GetFace();
    glyph = 0;
    return face && SUCCEEDED(face->GetGlyphIndex(code, glyph)) ? face : nullptr;
}

// A font without a face succeeds and leaves the metrics as the caller filled them, so the caller
// should set defaults beforehand.
HRESULT QRTFont::GetFontMetrics(QRTFontMetrics& metrics)
{
    const SfntFace* face = GetFace();
    if (!face)
        return S_OK;
    if (!face->IsReadable())
        return E_FAIL;
    SfntStyle style;
    // A failure here doesn't stop the rest: the two classes keep their old values, the other
    // metrics are still filled, and the failure is returned at the end.
    const HRESULT result = ReadSfntStyle(*face, style);
    if (SUCCEEDED(result)) {
        metrics.WeightClass = style.weightClass;
        metrics.WidthClass = style.widthClass;
    }
    QRTSfntFontMetrics text;
    ReadSfntMetrics(*face, text);
    metrics.Ascent = text.Ascent;
    metrics.Descent = text.Descent;
    metrics.FirstChar = text.FirstChar;
    metrics.LastChar = text.LastChar;
    // The height without internal leading is the em; taking away the part below the baseline
    // leaves the part above it. Height 1200, leading 200 and descent -250 give 750, and abs makes
    // the sign of the descent irrelevant.
    metrics.EmAscent = text.Height - text.InternalLeading - std::abs(text.Descent);

    // The values above are already set at this point, so a failure here means only that the glyph
    // widths are left as they were.
    if (!face->HasMetrics())
        return E_FAIL;
    // The widths are indexed by glyph, not by character; GetPrintFontMetrics does the translation.
    metrics.GlyphWidths.resize(face->GetGlyphCount());
    for (int glyph = 0; glyph < metrics.GetGlyphCount(); ++glyph)
        metrics.GlyphWidths[glyph] = face->GetAdvance(glyph);
    return result;
}

/// Reads "hhea" or "vhea", whose fields have the same places.
template <class LineValues>
static HRESULT ReadLineHeader(const SfntFace* face, const char* tag, LineValues& header)
{
    // Without a face the view is empty and fails the length test below, just as a table that is
    // too short does.
    const FontBytes table = face ? face->GetTable(tag) : FontBytes{};
    // One test covers the four reads, from the first field to the two bytes of the last. With the
    // standard places 10 and 16 that is 8 bytes from 10 on.
    if (!table.Has(LineHeader::AdvanceMax, LineHeader::MaxExtent + 2 - LineHeader::AdvanceMax))
        return E_FAIL;
    // The values are matched by position, so both header types must keep their members in this
    // order.
    header = {table.S16(LineHeader::AdvanceMax), table.S16(LineHeader::MinFirstBearing),
              table.S16(LineHeader::MinSecondBearing), table.S16(LineHeader::MaxExtent)};
    return S_OK;
}

HRESULT QRTFont::GetFontHorHeader(QRTFontHorHeader& header)
{
    return ReadLineHeader(GetFace(), "hhea", header);
}

HRESULT QRTFont::GetFontVerHeader(QRTFontVerHeader& header)
{
    return ReadLineHeader(GetFace(), "vhea", header);
}

HRESULT QRTFont::GetGlyphHorHeader(char16_t code, QRTGlyphHorHeader& header)
{
    int glyph = 0;
    const SfntFace* face = FindGlyph(code, glyph);
    FontBytes outline;
    if (!face || !face->HasMetrics())
        return E_FAIL;
    // Advance and bearing are written before the outline is looked up. If that fails, they stay
    // set while the extent and the right bearing keep their old values.
    header.AdvanceWidth = static_cast<std::int16_t>(face->GetAdvance(glyph));
    header.LeftSideBearing = static_cast<std::int16_t>(face->GetSideBearing(glyph));
    if (const HRESULT result = face->GetGlyphRecord(glyph, outline); FAILED(result))
        return result;
    const int xMin = outline.S16(Glyph::XMin), xMax = outline.S16(Glyph::XMax);
    // The extent runs from the origin to the outline's right edge. A bearing of 50 with xMin 40
    // and xMax 540 gives 550, and an advance of 600 then leaves a right bearing of 50.
    header.Extent = static_cast<std::int16_t>(header.LeftSideBearing - xMin + xMax);
    header.RightSideBearing = static_cast<std::int16_t>(header.AdvanceWidth - header.Extent);
    return S_OK;
}

// The vertical counterpart of GetGlyphHorHeader. The argument true selects the vertical metrics,
// and a face that lacks them makes the call fail.
HRESULT QRTFont::GetGlyphVerHeader(char16_t code, QRTGlyphVerHeader& header)
{
    int glyph = 0;
    const SfntFace* face = GetFace();
    FontBytes outline;
    if (!face || FAILED(face->GetGlyphIndex(code, glyph)) || !face->HasMetrics(true))
        return E_FAIL;
    header.AdvanceHeight = static_cast<std::int16_t>(face->GetAdvance(glyph, true));
    header.TopSideBearing = static_cast<std::int16_t>(face->GetSideBearing(glyph, true));
    if (const HRESULT result = face->GetGlyphRecord(glyph, outline); FAILED(result))
        return result;
    const int yMin = outline.S16(Glyph::YMin), yMax = outline.S16(Glyph::YMax);
    // A top bearing of 100 with yMin -200 and yMax 700 gives an extent of 1000; an advance of 1100
    // then leaves 100 below.
    header.Extent = static_cast<std::int16_t>(header.TopSideBearing - yMin + yMax);
    header.BottomSideBearing = static_cast<std::int16_t>(header.AdvanceHeight - header.Extent);
    return S_OK;
}

HRESULT QRTFont::GetFontNames(QRTFontNames& names)
{
    return GetFace() ? ReadSfntNames(*GetFace(), names) : E_FAIL;
}

HRESULT QRTFont::GetFontPanoseInfo(QRTFontPanose& panose)
{
    const FontBytes table = GetFace() ? GetFace()->GetTable("OS/2") : FontBytes{};
    const int count = std::size(panose.Classes);
    if (!table.Has(OS2::Panose, count))
        return E_FAIL;
    for (int i = 0; i < count; ++i)
        panose.Classes[i] = table.U8(OS2::Panose + i);
    return S_OK;
}

HRESULT QRTFont::GetFontPostscriptInfo(QRTFontPostScriptInfo& info)
{
    // Read into a local first, so that a failure leaves the caller's structure unchanged.
    SfntPostScriptInfo read;
    if (!GetFace() || FAILED(ReadSfntPostScriptInfo(*GetFace(), read)))
        return E_FAIL;
    info = {static_cast<float>(read.italicAngle), read.underlinePosition, read.underlineThickness, read.isFixedPitch};
    return S_OK;
}

HRESULT QRTFont::GetPrintFontMetrics(int& ascent, int& descent, int& emAscent, int& stemWidth, int& firstChar,
                                     int& lastChar, int& count, std::vector<int>& widths)
{
    QRTFontMetrics metrics;
    // Values for what GetFontMetrics may leave alone. It doesn't write StemWidth at all, so the 80
    // set here is what goes out as the stem width.
    metrics.WidthClass = 5;
    metrics.WeightClass = 400;
    metrics.FirstChar = metrics.LastChar = 32;
    metrics.StemWidth = 80;
    if (FAILED(GetFontMetrics(metrics)))
        return E_FAIL;
    ascent = metrics.Ascent;
    descent = metrics.Descent;
    emAscent = metrics.EmAscent;
    stemWidth = metrics.StemWidth;
    firstChar = metrics.FirstChar;
    lastChar = metrics.LastChar;
    count = metrics.GetGlyphCount();
    // GetFontMetrics also succeeds without a face, so this has to be tested separately before the
    // lookups below.
    const SfntFace* face = GetFace();
    if (!face)
        return E_FAIL;

    // Indexed directly by character code from 0. With 32 as first and 126 as last character there
    // are 127 entries, and the first 32 stay 0.
    widths.assign(lastChar + 1, 0);
    for (int code = firstChar; code <= lastChar; ++code) {
        int glyph = 0;
        if (FAILED(face->GetGlyphIndex(static_cast<char16_t>(code), glyph)))
            return E_FAIL;
        // Glyph 0 stands for a missing character, and an index past the end has no width to read;
        // both leave the entry at 0.
        if (glyph > 0 && glyph < metrics.GetGlyphCount())
            widths[code] = metrics.GlyphWidths[glyph];
    }
    // What goes out is the number of entries in widths, not the number of glyphs taken over above:
    // a last character of 126 gives 127.
    count = lastChar + 1;
    return S_OK;
}
