/*
 * Builds a font from a registered sfnt file, hands out its glyphs and reads single tables from
 * open files. The constructor opens the face, and ReadFont derives names, pitch and the letter
 * cell from it. Metrics, outlines and the check for present characters go through GetGlyph, whose
 * cache may hold glyphs that belong to a linked font. For that reason sForgetFont must run before
 * a font ends. The static part keeps the OpenType list and the twins; sGetOTFForTTF finds none
 * until sInitializeOpenTypeStaticData has sized their list.
 */
#include "fonts/sfnt/QRTOpenTypeFont.h"

#include "fonts/postscript/CFFFontSet.h"
#include "fonts/sfnt/PositioningRules.h"
#include "fonts/sfnt/QRTOpenTypeGlyph.h"
#include "fonts/sfnt/SfntFace.h"
#include "fonts/sfnt/SfntTables.h"
#include "threads/QRTMutex.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <mutex>

using namespace QRTInternal;

std::vector<EnvOpenTypeFontGeneralInformationType> QRTOpenTypeFont::sEnvOpenTypeFontGenInfo;
bool QRTOpenTypeFont::sEnvOpenTypeFontGenInfoFilled = false;

namespace {

// An entry stays null until sGetOTFForTTF is first asked for it.
std::vector<std::unique_ptr<QRTOpenTypeFont>> twins; // of TrueType fonts, at their places in the registry

} // namespace

// Opened without a path so that _Face is set: other methods use it without a check for null.
QRTOpenTypeFont::QRTOpenTypeFont() : _Face(SfntFace::Open(nullptr))
{
    SetFontType(QRTFontTypeOpenType);
}

// The base must be built before _Face, because the path and the index behind GetFontFaceOffset are
// its members.
QRTOpenTypeFont::QRTOpenTypeFont(int index)
    : QRTOutlineFont(index), _Face(SfntFace::Open(_Path.c_str(), GetFontFaceOffset()))
{
    _EntriesBySubclass = true;
    // The list holds OpenType fonts only. A twin of a TrueType font takes its pitch from the file
    // in ReadFont instead.
    if (_Kind == QRTFontTypeOpenType)
        TakeSfntInformation(sEnvOpenTypeFontGenInfo, index, _Names, _Pitch);
    if (_Face->IsReadable())
        ReadFont();
}

// Defined here because the header only declares the classes held by the unique pointers, and
// deleting them needs their full definitions.
QRTOpenTypeFont::~QRTOpenTypeFont() = default;

void QRTOpenTypeFont::ReadFont()
{
    // Kept apart from _CFF, which is null for a damaged table too: the flag still tells that the
    // table is there.
    _CFFTablePresent = _Face->HasTable("CFF");
    if (_CFFTablePresent)
        _CFF = CFFFontSet::Read(_Face->GetTable("CFF"));

    SfntPostScriptInfo pitch;
    if (_Kind == QRTFontTypeTrueType && SUCCEEDED(ReadSfntPostScriptInfo(*_Face, pitch)))
        _Pitch = pitch.isFixedPitch == 0;

    ReadSfntNames(*_Face, _Names);

    OTFMetricsStruct metrics;
    // The result is not checked, since a negative one may only mean that "PCLT" is missing.
    ReadSfntMetrics(*_Face, metrics);
    // The sign of Descent does not matter: a Height of 2400 with a Descent of 500 or -500 gives an
    // ascent of 1900 and a bottom of -500.
    const int ascent = metrics.Height - std::abs(metrics.Descent), bottom = -std::abs(metrics.Descent);
    _CellTop = static_cast<std::int16_t>(ascent);
    _Units = static_cast<std::int16_t>(MeasureCapital());
    // Without a capital "A", or with ".tte" in the name in any case, the units are the ascent less
    // the internal leading: 1900 - 400 = 1500.
    if (_Units == 0 || QRTUnicodeString(_Name.c_str()).ToLower().SearchSubString(".tte") >= 0)
        _Units = static_cast<std::int16_t>(ascent - metrics.InternalLeading);
    _CellBottom = static_cast<std::int16_t>(bottom);

    constexpr float AverageWidthFactor = 1.15f;
    // The cell is wider than the average character: 1000 becomes 1150.
    _CellRight = static_cast<std::int16_t>(static_cast<float>(metrics.AveCharWidth) * AverageWidthFactor);
    _CellLeft = 0;
    _Extents = {_CellTop, _CellBottom, _CellRight, 0, _CellTop, _CellBottom};
}

/// The height of "A", so that a text of a height has capitals of that height. 0: this font has none.
int QRTOpenTypeFont::MeasureCapital()
{
    // Asked first because the glyph below might otherwise come from a linked font and give that
    // font's height.
    if (FindOwnGlyph(u'A') < 1)
        return 0;
    int top = 0, bottom = 0, advance = 0, reserved = 0;
    // Made outside _GlyphCache, so no glyph built before _Units is known stays in the cache.
    QRTOpenTypeGlyph capital(this, u'A');
    capital.GetVerticalExtent(top, bottom, advance, reserved);
    return top - bottom;
}

std::uint32_t QRTOpenTypeFont::GetFontFaceOffset() const
{
    return _Index >= 0 && _Index < static_cast<int>(sEnvFontGenInfo.size()) ? sEnvFontGenInfo[_Index].FaceOffset : 0;
}

/// The character's glyph in this very font; below 1: it has none.
int QRTOpenTypeFont::FindOwnGlyph(char16_t code) const
{
    int glyph = -1;
    _Face->GetGlyphIndex(code, glyph);
    // An index beyond the font's glyph count counts as no glyph.
    return glyph < _Face->GetGlyphCount() ? glyph : -1;
}

// The index is valid only in the face returned with it, which for a linked character is the other
// font's.
const SfntFace* QRTOpenTypeFont::FindGlyph(char16_t code, int& glyph)
{
    const QRTOpenTypeGlyph* found = GetGlyph(code);
    if (!found->IsFromLinkedFont())
        return QRTFont::FindGlyph(code, glyph);
    glyph = found->GetGlyphIndex();
    return found->GetFont()->GetFace();
}

HRESULT QRTOpenTypeFont::GetFontMetrics(QRTFontMetrics& metrics)
{
    const HRESULT result = QRTFont::GetFontMetrics(metrics);
    // Must follow the base call, so that the stem width from the CFF data is the one that stays.
    if (_CFF)
        metrics.StemWidth = _CFF->GetStandardStemWidth();
    return result;
}

// The cache owns the glyph. The pointer holds until sForgetFont removes the entry or this font
// ends.
QRTOpenTypeGlyph* QRTOpenTypeFont::GetGlyph(char16_t code)
{
    const auto found = _GlyphCache.find(code);
    if (found != _GlyphCache.end())
        return found->second.get();
    auto glyph = std::make_unique<QRTOpenTypeGlyph>(this, code); // may look for the character in other fonts
    // The entry is added only after the glyph is complete, so a constructor that throws leaves no
    // empty entry behind.
    return (_GlyphCache[code] = std::move(glyph)).get();
}

HRESULT QRTOpenTypeFont::GetGlyphCompositeInfo(char16_t code, int& composite, int& count, QRTRawCollint& indices)
{
    return GetGlyph(code)->GetCompositeInfo(composite, count, indices);
}

HRESULT QRTOpenTypeFont::GetGlyphMetrics(char16_t code, int first[3], int second[3])
{
    return GetGlyph(code)->GetMetrics(first, second);
}

QRTRawCollPV QRTOpenTypeFont::GetGlyphOutlineW(char16_t code)
{
    return GetGlyph(code)->GetOutline();
}

int QRTOpenTypeFont::CheckIfAllCharactersPresent(int count, const char16_t* codes)
{
    constexpr char16_t FirstChecked = 256;
    if (sUnixTTFFlag || !codes || count < 1)
        return 1;
    return std::all_of(codes, codes + count, [&](char16_t code) {
        if (code < FirstChecked)
            return true;
        const QRTOpenTypeGlyph* glyph = GetGlyph(code);
        // A glyph borrowed from a linked font has a valid index too, so its owner must be compared
        // as well.
        return glyph->GetGlyphIndex() >= 1 && glyph->GetFont() == this;
    });
}

void QRTOpenTypeFont::sInitializeOpenTypeStaticData()
{
    sEnvOpenTypeFontGenInfo = ListSfntFonts(QRTFontTypeOpenType);
    // Existing twins survive a second call. The lower bound of 0 keeps a negative count from
    // turning into a huge size.
    if (twins.empty())
        twins.resize(std::max(sEnvIncludingTTEFontCount, 0));
}

// Destroys the twins, so pointers from sGetOTFForTTF end here. Clearing the flag lets the next
// list be completed again.
void QRTOpenTypeFont::sResetOpenTypeEnvironment()
{
    sEnvOpenTypeFontGenInfo.clear();
    sEnvOpenTypeFontGenInfoFilled = false;
    twins.clear();
}

// Walks the twins and the registered fonts and drops each cached glyph that belongs to the ending
// font; a later request builds it anew. The font's own cache is passed over, as it ends with the
// font.
void QRTOpenTypeFont::sForgetFont(const QRTFont* font)
{
    const auto forget = [&](QRTFont* other) {
        // The registry may hold other kinds of fonts, so the class is checked before the cast.
        if (other && other != font && other->IsAKindOf(MetaObject()))
            std::erase_if(static_cast<QRTOpenTypeFont*>(other)->_GlyphCache,
                          [&](const auto& entry) { return entry.second->GetFont() == font; });
    };
    for (const auto& twin : twins)
        forget(twin.get());
    for (const EnvFontGeneralInformationType& registered : sEnvFontGenInfo)
        forget(registered.Font.get());
}

QRTFont* QRTOpenTypeFont::sGetOTFForTTF(int index)
{
    // Held while the twin is built, so two threads cannot both make one for the same place.
    const std::lock_guard lock(sRegistryMutex);
    if (sNoTwinFlag || index < 0 || index >= static_cast<int>(twins.size()) ||
        sEnvFontGenInfo[index].FileKind != QRTFontTypeTrueType)
        return nullptr;
    if (!twins[index])
        twins[index] = std::make_unique<QRTOpenTypeFont>(index);
    return twins[index].get();
}

void QRTOpenTypeFont::sComputeOpenTypeFontGeneralInformation()
{
    if (!sEnvOpenTypeFontGenInfoFilled)
        CompleteSfntInformation(sEnvOpenTypeFontGenInfo);
    sEnvOpenTypeFontGenInfoFilled = true;
}

HRESULT QRTOpenTypeFont::ReadTableData(int openTypeIndex)
{
    if (openTypeIndex < 0 || openTypeIndex >= static_cast<int>(sEnvOpenTypeFontGenInfo.size()))
        return E_FAIL;
    return ReadSfntInformation(sEnvOpenTypeFontGenInfo[openTypeIndex]);
}

int QRTOpenTypeFont::isTablePresent(std::FILE* file, const char* tag)
{
    return file && tag && SfntFace(file).HasTable(tag);
}

HRESULT QRTOpenTypeFont::ReadNameTable(std::FILE* file, QRTUnicodeString& family, QRTUnicodeString& subfamily,
                                       QRTUnicodeString& unique, QRTUnicodeString& fullName,
                                       QRTUnicodeString& postScriptName, std::uint32_t faceOffset)
{
    // The names start with the caller's strings and are copied back even on failure, so a name
    // that the reader does not set returns as it came.
    QRTFontNames names;
    names.FamilyName = family;
    names.SubfamilyName = subfamily;
    names.UniqueID = unique;
    names.FullName = fullName;
    names.PostScriptName = postScriptName;
    const HRESULT result = ReadSfntNames(SfntFace(file, faceOffset), names);
    family = names.FamilyName;
    subfamily = names.SubfamilyName;
    unique = names.UniqueID;
    fullName = names.FullName;
    postScriptName = names.PostScriptName;
    return result;
}

HRESULT QRTOpenTypeFont::ReadOS2Table(std::FILE* file, int& weightClass, int& widthClass,
                                      std::uint32_t unicodeRanges[4], std::uint32_t faceOffset)
{
    SfntStyle style;
    // On failure the caller's values stay unchanged.
    if (!unicodeRanges || FAILED(ReadSfntStyle(SfntFace(file, faceOffset), style)))
        return E_FAIL;
    weightClass = style.weightClass;
    widthClass = style.widthClass;
    std::ranges::copy(style.unicodeRanges, unicodeRanges);
    return S_OK;
}

HRESULT QRTOpenTypeFont::ReadPostTable(std::FILE* file, int& italicAngle, int& underlinePosition,
                                       int& underlineThickness, int& isFixedPitch, std::uint32_t faceOffset)
{
    SfntPostScriptInfo info;
    if (FAILED(ReadSfntPostScriptInfo(SfntFace(file, faceOffset), info)))
        return E_FAIL;
    italicAngle = info.italicAngle;
    underlinePosition = info.underlinePosition;
    underlineThickness = info.underlineThickness;
    isFixedPitch = static_cast<int>(info.isFixedPitch);
    return S_OK;
}

HRESULT QRTOpenTypeFont::GetFontMetrics(std::FILE* file, OTFMetricsStruct& metrics)
{
    // The offset is that of this font's face, so the file has to be this font's own.
    return ReadSfntMetrics(SfntFace(file, GetFontFaceOffset()), metrics);
}

namespace {

/// Stores the number at the given place of a buffer of numbers of `size` bytes.
template <class Value>
void ReadNumber(const unsigned char* buffer, int index, int size, void* value)
{
    if (!buffer || !value)
        return;
    Value number = 0;
    // The highest byte comes first: 0x01 0x02 gives 258. The index counts numbers, not bytes, so
    // index 2 with size 3 starts at byte 6.
    for (int i = 0; i < size; ++i)
        number = static_cast<Value>(number << 8 | buffer[index * size + i]);
    // Copied bytewise, as the target may have any type and alignment; it needs room for the whole
    // Value.
    std::memcpy(value, &number, sizeof(number));
}

} // namespace

void QRTOpenTypeFont::readShort(const unsigned char* buffer, int index, void* value)
{
    ReadNumber<std::uint16_t>(buffer, index, 2, value);
}

void QRTOpenTypeFont::readLong(const unsigned char* buffer, int index, void* value)
{
    ReadNumber<std::uint32_t>(buffer, index, 4, value);
}

// Three bytes are read but four are written, the highest being 0: the target must hold 32 bits.
void QRTOpenTypeFont::readThreeBytes(const unsigned char* buffer, int index, void* value)
{
    ReadNumber<std::uint32_t>(buffer, index, 3, value);
}
