/*
 * Takes the characters of a text from bare entries to outlines and triangles, and answers what
 * font lists ask about outline fonts. InitTextShow sorts characters into a set to load and a set
 * to tessellate, PrepareLetters works both off, and AppendLetter then only reads what the glyphs
 * hold, silently skipping a character without a result. A quality of the font's own asks for a
 * second result beside the default one. The static functions share one table of rows, whose
 * headers are completed at the first query.
 */
#include "fonts/QRTOutlineFont.h"

#include "fonts/FontKinds.h"
#include "fonts/QRTFontResourceError.h"
#include "fonts/QRTOutlineGlyph.h"

#include <algorithm>

std::vector<EnvOutlineFontGeneralInformationType> QRTOutlineFont::sEnvOutlineFontGenInfo;
bool QRTOutlineFont::sEnvOutlineFontGenInfoFilled = false;

QRTOutlineFont::QRTOutlineFont() = default;

QRTOutlineFont::QRTOutlineFont(int index) : QRTFont(index)
{
    // Rows leave out stroke fonts, so a row's number can be smaller than the registry's index and
    // has to be searched for. Without a fitting row `_InformationRow` stays 0.
    const auto row = std::ranges::find(sEnvOutlineFontGenInfo, index, &EnvOutlineFontGeneralInformationType::FontIndex);
    if (row != sEnvOutlineFontGenInfo.end())
        _InformationRow = static_cast<int>(row - sEnvOutlineFontGenInfo.begin());
}

/// The entries of outline fonts hold outline glyphs only.
static QRTOutlineGlyph* GetGlyphOf(const QRTGlyphEntry& entry)
{
    return static_cast<QRTOutlineGlyph*>(entry.Glyph.get());
}

QRTOutlineGlyph* QRTOutlineFont::GetOutlineGlyph(char16_t code) const
{
    const QRTGlyphEntry* entry = GetGlyphEntry(code);
    return entry ? GetGlyphOf(*entry) : nullptr;
}

void QRTOutlineFont::SetQuality(double quality)
{
    constexpr double LeastGain = 0.98;
    // With a present quality of 0.01, a request of 0.0098 or more changes nothing, while 0.0097 is
    // taken.
    if (quality <= 0 || quality >= GetQuality() * LeastGain)
        return;
    // Set before the loop, because the glyphs get this font and may ask it for its quality.
    _Quality = quality;
    ForEachGlyphEntry([this](char16_t, QRTGlyphEntry& entry) {
        QRTOutlineGlyph* glyph = GetGlyphOf(entry);
        if (!glyph || !glyph->GetOutline(QRTOutlineGlyph::DefaultQuality))
            return; // nobody has needed it yet
        glyph->ReleaseCustomTessellation();
        // The box is not to grow here: that belongs to the default tessellation, which this glyph
        // already has.
        glyph->Tessellate(this, QRTOutlineGlyph::CustomQuality, false);
    });
}

void QRTOutlineFont::ResetQuality()
{
    if (!_Quality)
        return;
    // The default results are untouched, so the letters can be shown again at once without new
    // tessellation.
    ForEachGlyphEntry([](char16_t, QRTGlyphEntry& entry) {
        if (QRTOutlineGlyph* glyph = GetGlyphOf(entry))
            glyph->ReleaseCustomTessellation();
    });
    _Quality.reset();
}

// A set exists only once it has a code, so a null set means that there is nothing to do.
static void Add(std::unique_ptr<QRTGlyphCodeSet>& set, char16_t code)
{
    if (!set)
        set = std::make_unique<QRTGlyphCodeSet>();
    set->Add(1, &code);
}

void QRTOutlineFont::InitTextShow(const char16_t* codes, int count)
{
    for (int i = 0; i < count; ++i) {
        const char16_t code = codes[i];
        if (const QRTGlyphEntry* entry = GetGlyphEntry(code)) {
            // A default outline marks a glyph as tessellated, even one without contours. An entry
            // with neither glyph nor metrics is passed over.
            if (!entry->Glyph && entry->HasMetrics())
                Add(_CodesToLoad, code);
            else if (entry->Glyph && !GetGlyphOf(*entry)->GetOutline(QRTOutlineGlyph::DefaultQuality))
                Add(_CodesToTessellate, code);
        } else if (!_EntriesBySubclass) {
            // The entry is stored even when no number is found, so that the next text meets it
            // instead of searching again. The number must be written before the entry is moved
            // away, and the entry must be in place before loading and tessellating look it up.
            auto missing = std::make_unique<QRTGlyphEntry>();
            const bool isKnown = FindGlyphNumber(code, missing->GlyphIndex);
            SetGlyphEntry(code, std::move(missing));
            if (isKnown) {
                LoadDescriptionList(1, &code);
                TessGlyphList(1, &code);
            }
        }
    }
}

void QRTOutlineFont::InitTextShow(const QRTUnicodeString& text)
{
    InitTextShow(text.ConvertToUCChar(), text.GetLengthInChar());
}

void QRTOutlineFont::PrepareLetters(std::u16string_view text)
{
    // Loading comes before tessellating because LoadAndPrepareToTessGlyphList adds the loaded
    // characters to the second set. Taking that set earlier would leave them without outlines in
    // this call.
    InitTextShow(text.data(), static_cast<int>(text.size()));
    if (const std::unique_ptr<QRTGlyphCodeSet> codes = TakeCodesToLoad())
        LoadAndPrepareToTessGlyphList(codes->GetCount(), codes->GetCodes().data());
    if (const std::unique_ptr<QRTGlyphCodeSet> codes = TakeCodesToTessellate())
        TessGlyphList(codes->GetCount(), codes->GetCodes().data());
}

void QRTOutlineFont::AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                                  QRT2DGeomTextPolylineList& list)
{
    const QRTOutlineGlyph* glyph = GetOutlineGlyph(code);
    // There is no fallback from the custom to the default quality. TessGlyphList and SetQuality
    // therefore ask for the custom result wherever a default one is made or present.
    const QRTGlyphOutline* outline = glyph ? glyph->GetOutline(GetGlyphQuality()) : nullptr;
    if (outline)
        outline->AppendPolylines(origin, matrix, list);
}

void QRTOutlineFont::AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                                  QRT2DGeomTextTriPrimitiveList& list)
{
    const QRTOutlineGlyph* glyph = GetOutlineGlyph(code);
    // Triangles can be null although the outline exists: KeepOutline makes none for a glyph
    // without contours.
    const QRTGlyphTriangles* triangles = glyph ? glyph->GetTriangles(GetGlyphQuality()) : nullptr;
    if (triangles)
        triangles->AppendTriangles(origin, matrix, list);
}

QRTOutlineGlyph::Quality QRTOutlineFont::GetGlyphQuality() const
{
    return _Quality ? QRTOutlineGlyph::CustomQuality : QRTOutlineGlyph::DefaultQuality;
}

bool QRTOutlineFont::FindGlyphNumber(char16_t /*code*/, std::uint16_t& /*number*/) const
{
    return false;
}

void QRTOutlineFont::LoadDescriptionList(int /*count*/, const char16_t* /*codes*/) {}

void QRTOutlineFont::LoadAndPrepareToTessGlyphList(int count, const char16_t* codes)
{
    // Characters that still have no glyph after loading are not queued.
    LoadDescriptionList(count, codes);
    for (int i = 0; i < count; ++i)
        if (GetOutlineGlyph(codes[i]))
            Add(_CodesToTessellate, codes[i]);
}

void QRTOutlineFont::TessGlyphList(int count, const char16_t* codes, int growsFont)
{
    for (int i = 0; i < count; ++i)
        if (QRTOutlineGlyph* glyph = GetOutlineGlyph(codes[i])) {
            // Only the default pass may grow the font's box; the custom pass covers the same glyph
            // a second time.
            glyph->Tessellate(this, QRTOutlineGlyph::DefaultQuality, growsFont);
            if (_Quality)
                glyph->Tessellate(this, QRTOutlineGlyph::CustomQuality, false);
        }
}

void QRTOutlineFont::sInitializeOutlineStaticData()
{
    // Rows keep the registry's order. If font 1 of the fonts 0, 1 and 2 is a stroke font, row 0
    // stands for font 0 and row 1 for font 2.
    sEnvOutlineFontGenInfo.clear();
    for (std::size_t i = 0; i < sEnvFontGenInfo.size(); ++i)
        if (sEnvFontGenInfo[i].FileKind != QRTFontTypeStroke)
            sEnvOutlineFontGenInfo.push_back({static_cast<int>(i), nullptr});
}

void QRTOutlineFont::sInitializeOutlineStaticFontInformation(int row)
{
    // A row outside the table throws std::out_of_range. A header that is already there keeps its
    // values.
    std::unique_ptr<EnvOutlineFontHeaderType>& header = sEnvOutlineFontGenInfo.at(row).Header;
    if (!header)
        header = std::make_unique<EnvOutlineFontHeaderType>();
}

void QRTOutlineFont::sResetOutlineEnvironment()
{
    // The table must be filled again by sInitializeOutlineStaticData before the next query, which
    // would otherwise find no row and report an error.
    sEnvOutlineFontGenInfo.clear();
    sEnvOutlineFontGenInfoFilled = false;
}

void QRTOutlineFont::sRenameOutlineFontGeneralInformationUniqueNUple()
{
    // Each call appends once more, so it must run once per filling of the table; the flag in
    // sGetFontOtherGeneralInformation sees to that there.
    for (EnvOutlineFontGeneralInformationType& row : sEnvOutlineFontGenInfo)
        if (row.Header)
            row.Header->ShortName += QRTInternal::GetFontKind(sEnvFontGenInfo[row.FontIndex].Extension).addition;
}

void QRTOutlineFont::sGetFontOtherGeneralInformation(int index, QRTString& longName, QRTString& shortName, int& bold,
                                                     int& italic, QRTString& family, int& proportional,
                                                     float& italicAngle, QRTString& weightName, QRTString& fullName,
                                                     QRTString& postScriptName)
{
    if (!sEnvOutlineFontGenInfoFilled) {
        // The kinds complete their information before the renaming, since that reaches only rows
        // which have a header by then.
        for (const QRTInternal::FontKind& kind : QRTInternal::GetFontKinds())
            if (kind.completeInformation)
                kind.completeInformation();
        sRenameOutlineFontGeneralInformationUniqueNUple();
        sEnvOutlineFontGenInfoFilled = true;
    }
    const auto row = std::ranges::find(sEnvOutlineFontGenInfo, index, &EnvOutlineFontGeneralInformationType::FontIndex);
    if (row == sEnvOutlineFontGenInfo.end()) {
        sSendErrorMessage("QRTFont", &QRTFontResourceError(FoInUnknown).SetParameters(1, index));
        return;
    }
    // A row without a header is no error: the outputs keep their values and nothing is reported.
    if (!row->Header)
        return;
    const EnvOutlineFontHeaderType& header = *row->Header;
    longName = header.LongName.c_str();
    shortName = header.ShortName.c_str();
    bold = header.Bold;
    italic = header.Italic;
    family = header.BaseFamilyName.c_str();
    proportional = header.Proportional;
    italicAngle = header.ItalicAngle;
    weightName = header.WeightName.c_str();
    fullName = header.FullName.c_str();
    postScriptName = header.PostScriptName.c_str();
}

void QRTOutlineFont::sConvertnBytesFromBigEndianToSystem(void* destination, const void* source, int count)
{
    // Reversing turns the bytes 01 02 into 02 01, which a little-endian system reads as 258. The
    // two ranges must not overlap. A null pointer or a count below 1 leaves the destination alone.
    if (destination && source && count > 0)
        std::reverse_copy(static_cast<const char*>(source), static_cast<const char*>(source) + count,
                          static_cast<char*>(destination));
}
