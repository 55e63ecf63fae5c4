/*
 * Holds the state that all fonts share and the behaviour common to them. The constructor with an
 * index copies name, path and kind out of the registry, which must therefore be filled first.
 * Glyph entries sit in up to 256 pages of 256 slots, chosen by the high and the low byte of the
 * code, and belong to the font.
 */
#include "fonts/QRTFont.h"

#include "fonts/LetterTable.h"
#include "threads/QRTMutex.h"

#include <algorithm>
#include <cstring>
#include <mutex>

// What the registry fills.
std::vector<EnvFontGeneralInformationType> QRTFont::sEnvFontGenInfo;
int QRTFont::sEnvFontCount = -1;
int QRTFont::sEnvIncludingTTEFontCount = -1;
std::vector<std::string> QRTFont::sEnvFontRoot;
std::string QRTFont::sDefaultFontName, QRTFont::sDefaultVariablePitchFontName, QRTFont::sDefaultFixedPitchFontName;
std::string QRTFont::sDefaultStrokeFontName;
QRTFont* QRTFont::sDefaultStrokeFont = nullptr;
int QRTFont::sTextFill = 1;
double QRTFont::sTextQual = 0.01;
double QRTFont::sVisualizationPixelHeight = 1 / 3.6;
bool QRTFont::sUnixTTFFlag = false;
bool QRTFont::sTestFontFlag = false;
bool QRTFont::sNoTwinFlag = false;

// With the initial height this is 2 / (1 / 3.6) = 7.2; the height is read once, when the font is
// made.
QRTFont::QRTFont() : _PixelFactor(2 / sVisualizationPixelHeight) {}

QRTFont::QRTFont(int index) : QRTFont()
{
    // at() throws std::out_of_range for an index outside the registry.
    const EnvFontGeneralInformationType& registered = sEnvFontGenInfo.at(index);
    _Index = index;
    _Name = registered.FileName;
    _Path = registered.FilePath;
    _Kind = _FontType = registered.FileKind;
    _LineTypeLibrary = _Name == "LINE.fontlib";
}

QRTFont::~QRTFont()
{
    QRTInternal::LetterTable::Get().Forget(*this);
}

void QRTFont::GetFontPath(QRTUnicodeString& first, QRTUnicodeString& second) const
{
    first = _FontPath1;
    second = _FontPath2;
}

void QRTFont::SetFontPath(const QRTUnicodeString& first, const QRTUnicodeString& second)
{
    _FontPath1 = first;
    _FontPath2 = second;
}

void QRTFont::Get(char name[100], char path[300], short& kind, short& pitch, char language[30], short cell[5]) const
{
    const auto copy = [](const std::string& text, char* buffer, std::size_t size) {
        // One byte stays free for the closing zero, so a name keeps at most 99 bytes.
        const std::size_t count = std::min(text.size(), size - 1);
        std::memcpy(buffer, text.data(), count);
        buffer[count] = 0;
    };
    copy(_Name, name, 100);
    copy(_Path, path, 300);
    kind = static_cast<short>(_Kind);
    pitch = _Pitch;
    const std::lock_guard lock(sRegistryMutex);
    const bool isRegistered = _Index >= 0 && _Index < static_cast<int>(sEnvFontGenInfo.size());
    copy(isRegistered ? sEnvFontGenInfo[_Index].Language : "Undef", language, 30);
    const short values[] = {_CellTop, _Units, _CellBottom, _CellRight, _CellLeft};
    std::ranges::copy(values, cell);
}

QRTGlyphEntry* QRTFont::GetGlyphEntry(char16_t code) const
{
    const GlyphPage* page = _Glyphs[code >> 8].get();
    // 0x20AC is looked up in page 0x20, slot 0xAC; a page that was never made means no entry.
    return page ? (*page)[code & 0xFF].get() : nullptr;
}

QRTGlyphEntry* QRTFont::SetGlyphEntry(char16_t code, std::unique_ptr<QRTGlyphEntry> entry)
{
    std::unique_ptr<GlyphPage>& page = _Glyphs[code >> 8];
    if (!page)
        page = std::make_unique<GlyphPage>();
    // The assignment ends the former entry, so pointers to it that GetGlyphEntry gave out become
    // invalid.
    return ((*page)[code & 0xFF] = std::move(entry)).get();
}

void QRTFont::InitTextShow(const char16_t* /*codes*/, int /*count*/) {}

void QRTFont::InitTextShow(const QRTUnicodeString& /*text*/) {}
