// The metric files of PostScript fonts: which characters there are, and their measures.

#include "fonts/GlyphNames.h"
#include "fonts/QRTFontResourceError.h"
#include "fonts/postscript/PostScriptText.h"
#include "fonts/postscript/QRTPostScriptFont.h"
#include "system/QRTEnvironment.h"

#include <algorithm>
#include <unordered_set>

using namespace QRTInternal;

namespace {

constexpr const char MetricExtension[] = "afm";

/// A line such as "C 32 ; WX 278 ; N space ; B 0 0 0 0 ;". CID-keyed fonts have glyph numbers as names.
struct CharacterLine
{
    int code = -1; ///< in the font's own encoding; -1: not encoded
    std::optional<int> advance;
    std::string_view name;
    std::optional<QRTGlyphEntry> metrics;
};

CharacterLine ReadCharacterLine(std::string_view line)
{
    CharacterLine character;
    QRTTokens items(line, ";");
    std::string_view box;
    for (std::string_view item; items.Next(item);) {
        const std::string_view key = GetWord(item), value = GetWord(item, 1);
        if (key == "C" || key == "CX")
            character.code = GetInteger(value);
        else if (key == "WX" || key == "W0X")
            character.advance = GetInteger(value);
        else if (key == "N")
            character.name = value;
        else if (key == "B")
            box = item;
    }
    if (character.advance && !character.name.empty() && !box.empty()) {
        QRTGlyphEntry& metrics = character.metrics.emplace();
        metrics.Top = ToShort(GetInteger(GetWord(box, 4)));
        metrics.Bottom = ToShort(GetInteger(GetWord(box, 2)));
        metrics.Right = ToShort(*character.advance);
        metrics.Left = 0;
    }
    return character;
}

/// The part of a metric file that has a line for each character.
std::string_view GetCharacterLines(std::string_view text)
{
    const std::size_t start = text.find("StartCharMetrics");
    if (start == text.npos)
        return {};
    text.remove_prefix(std::min(text.find_first_of("\r\n", start), text.size()));
    return text.substr(0, text.find("EndCharMetrics"));
}

int GetWeightClass(std::string_view name)
{
    static constexpr std::string_view Names[] = {"Thin",      "Ultra Light", "Light",      "Normal", "Medium",
                                                 "Semi Bold", "Bold",        "Ultra Bold", "Black"}; // 100 to 900
    const auto found = std::ranges::find(Names, name);
    return found != std::end(Names) ? 100 * static_cast<int>(found - Names + 1) : 400;
}

std::string_view Trim(std::string_view text)
{
    const std::size_t start = text.find_first_not_of(" \t");
    return start == text.npos ? std::string_view() : text.substr(start, text.find_last_not_of(" \t") + 1 - start);
}

} // namespace

std::string QRTPostScriptFont::sFindMetricFile(int row)
{
    EnvPostScriptFontGeneralInformationType& font = sEnvPostScriptFontGenInfo.at(row);
    const int index = sEnvOutlineFontGenInfo[font.OutlineIndex].FontIndex;
    std::string path = sFindCompanionFile(sEnvFontGenInfo[index].FilePath, MetricExtension);
    using State = EnvPostScriptFontGeneralInformationType::MetricFileState;
    font.MetricFile = path.empty() ? State::Missing : State::Exists;
    return path;
}

bool QRTPostScriptFont::HasMetricFile() const
{
    return sEnvPostScriptFontGenInfo[_PostScriptRow].MetricFile == EnvPostScriptFontGeneralInformationType::Exists;
}

void QRTPostScriptFont::ReadAfmOtherInformation()
{
    constexpr const char OwnEncodingCounts[] = "QRT_NYONLY_VIS_FONT_POSTSCRIPT_SPECIFIC_ENCODING_DISPLAY";
    constexpr std::size_t MostCharacters = 256;

    const std::string path = sFindMetricFile(_PostScriptRow);
    if (path.empty()) {
        const std::string expected = _Path.substr(0, _Path.rfind('.') + 1) + MetricExtension;
        if (!sEnvFontGenInfo[_Index].IsDamaged) // which says it all
            sSendErrorMessage("QRTFont", &QRTFontResourceError(FoAFMFileNotExist).SetParameters(1, expected));
        return;
    }
    const PostScriptFile text(path);
    const bool hasOwnEncoding = GetWord(FindItem(text, "EncodingScheme").value_or("")) == "FontSpecific";
    _EncodingScheme = hasOwnEncoding && QRTGetEnv(OwnEncodingCounts) ? FontSpecificScheme : StandardScheme;
    if (GetHeader().CapHeight == EnvOutlineFontHeaderType::NoCapHeight)
        sReadCapHeight(text, GetHeader());

    bool hasEntries = false;
    QRTTokens lines = GetLines(GetCharacterLines(text));
    for (std::string_view line; lines.Next(line);) {
        CharacterLine character = ReadCharacterLine(line);
        if (!character.metrics)
            continue;
        const auto add = [&](char16_t code) { hasEntries |= AddEntry(code, *character.metrics); };
        if (_Kind == QRTFontTypeCID) {
            const int number = GetInteger(character.name);
            character.metrics->GlyphIndex = static_cast<std::uint16_t>(number);
            if (char16_t code; FindCodeOfGlyph(number, code))
                add(code);
        } else if (_EncodingScheme == FontSpecificScheme) {
            if (_FontSpecificCharacters.size() == MostCharacters)
                continue;
            const auto code = static_cast<char16_t>(std::max(character.code, 0));
            _FontSpecificCharacters.push_back({std::string(character.name), code});
            if (code)
                add(code);
        } else {
            const GlyphCharacters codes = FindGlyphCharacters(character.name);
            if (codes.first)
                add(codes.first);
            if (codes.second)
                add(codes.second);
        }
    }
    if (_EncodingScheme == FontSpecificScheme)
        AddUnicodeEntries();
    _EntriesBySubclass = hasEntries;
}

/// 1: it was missing.
bool QRTPostScriptFont::AddEntry(char16_t code, const QRTGlyphEntry& metrics)
{
    if (GetGlyphEntry(code))
        return false;
    auto entry = std::make_unique<QRTGlyphEntry>();
    entry->Top = metrics.Top;
    entry->Bottom = metrics.Bottom;
    entry->Right = metrics.Right;
    entry->Left = metrics.Left;
    entry->GlyphIndex = metrics.GlyphIndex;
    SetGlyphEntry(code, std::move(entry));
    return true;
}

/// Characters of a font with an encoding of its own are found by their names' Unicode characters too, unless these are
/// codes of the font.
void QRTPostScriptFont::AddUnicodeEntries()
{
    constexpr char16_t MinusSign = 0x2212;
    const bool hasMinus = DetermineFontSpecificUnicodeCode("minus");
    std::unordered_set<char16_t> used = {0};
    for (const FontSpecificCharacter& character : _FontSpecificCharacters)
        used.insert(character.OwnCode);

    for (FontSpecificCharacter& character : _FontSpecificCharacters) {
        const GlyphCharacters codes = FindGlyphCharacters(character.GlyphName);
        character.Unicode = codes.first;
        character.Unicode2 = codes.second;
        character.ExtraCode = !hasMinus && character.GlyphName == "hyphen" ? MinusSign : u'\0';
        const QRTGlyphEntry* own = GetGlyphEntry(character.OwnCode);
        for (char16_t* code : {&character.Unicode, &character.Unicode2, &character.ExtraCode})
            if (!used.insert(*code).second)
                *code = 0;
            else if (own)
                AddEntry(*code, *own);
    }
}

const QRTPostScriptFont::FontSpecificCharacter*
QRTPostScriptFont::DetermineFontSpecificUnicodeCode(std::string_view glyphName) const
{
    const auto found = std::ranges::find(_FontSpecificCharacters, glyphName, &FontSpecificCharacter::GlyphName);
    return found != _FontSpecificCharacters.end() ? &*found : nullptr;
}

bool QRTPostScriptFont::FindCodeOfGlyph(int /*number*/, char16_t& /*code*/) const
{
    return false;
}

void QRTPostScriptFont::ReadAfmOtherGeneralInformation()
{
    const std::string path = sFindMetricFile(_PostScriptRow);
    if (path.empty())
        return;
    const PostScriptFile text(path);
    if (const auto position = FindItem(text, "UnderlinePosition"))
        _UnderlinePosition = ToShort(GetInteger(*position));
    if (const auto thickness = FindItem(text, "UnderlineThickness"))
        _UnderlineThickness = ToShort(GetInteger(*thickness));
}

void QRTPostScriptFont::sReadAfmGeneralInformation(int row)
{
    const EnvOutlineFontGeneralInformationType& outline =
        sEnvOutlineFontGenInfo[sEnvPostScriptFontGenInfo.at(row).OutlineIndex];
    if (!outline.Header || !outline.Header->PostScriptName.empty())
        return;
    const std::string path = sFindMetricFile(row);
    if (path.empty())
        return;
    const EnvFontGeneralInformationType& font = sEnvFontGenInfo[outline.FontIndex];
    EnvOutlineFontHeaderType& header = *outline.Header;
    const PostScriptFile text(path);

    if (const auto weight = FindItem(text, "Weight")) {
        header.WeightName = GetWord(*weight);
        if (header.WeightName.empty())
            QRTThrow(QRTFontResourceError(FoInBadWeight), font.FilePath);
    }
    if (const auto angle = FindItem(text, "ItalicAngle"))
        header.ItalicAngle = static_cast<float>(GetReal(*angle));
    const auto isFixed = FindItem(text, "IsFixedPitch");
    header.Proportional = GetWord((isFixed ? isFixed : FindItem(text, "isFixedPitch")).value_or("false")) == "false";
    const auto name = FindItem(text, "FontName");
    header.PostScriptName = name ? GetWord(*name) : sGetNameWithoutExtension(font);
    sReadCapHeight(text, header);
}

void QRTPostScriptFont::sReadCapHeight(std::string_view text, EnvOutlineFontHeaderType& header)
{
    if (const int height = ToShort(GetInteger(FindItem(text, "CapHeight").value_or(""))); height > 0)
        header.CapHeight = static_cast<std::uint16_t>(height);
}

std::string_view QRTPostScriptFont::sGetNameWithoutExtension(const EnvFontGeneralInformationType& font)
{
    return std::string_view(font.FileName).substr(0, font.FileName.find("." + font.Extension));
}

HRESULT QRTPostScriptFont::GetFontMetrics(QRTFontMetrics& metrics)
{
    return GetPSFontMetrics(_Path, metrics);
}

HRESULT QRTPostScriptFont::GetPSFontMetrics(const std::string& fontPath, QRTFontMetrics& metrics)
{
    const std::string path =
        fontPath.find('.') != fontPath.npos ? sFindCompanionFile(fontPath, MetricExtension) : std::string();
    if (path.empty())
        return E_FAIL;
    const PostScriptFile text(path);

    QRTTokens lines = GetLines(text);
    std::int16_t width = 0;
    for (std::string_view line; width == 0 && lines.Next(line);)
        sComputeWidthFromLongTabName(line, width);
    constexpr int Normal = 5;
    if (width)
        metrics.WidthClass = Normal + width;
    if (const auto weight = FindItem(text, "Weight"))
        metrics.WeightClass = GetWeightClass(Trim(*weight));
    const auto read = [&](const char* key, std::int32_t& value) {
        if (const auto item = FindItem(text, key))
            value = GetInteger(*item);
    };
    read("CapHeight", metrics.EmAscent);
    read("Ascender", metrics.Ascent);
    read("Descender", metrics.Descent);

    metrics.GlyphWidths.clear();
    bool isEncoded = true;
    lines = GetLines(GetCharacterLines(text));
    for (std::string_view line; lines.Next(line);) {
        const CharacterLine character = ReadCharacterLine(line);
        if (!character.advance)
            continue;
        if (metrics.GlyphWidths.empty())
            metrics.FirstChar = character.code;
        metrics.GlyphWidths.push_back(*character.advance);
        isEncoded = isEncoded && character.code >= 0; // the others come last
        if (isEncoded)
            metrics.LastChar = character.code;
    }

    if (!fontPath.ends_with(".pfb"))
        return S_OK;
    const std::string info = sFindCompanionFile(fontPath, "inf");
    if (info.empty())
        return E_FAIL;
    const PostScriptFile infoText(info);
    if (const auto stem = FindItem(infoText, "StemWidth"))
        metrics.StemWidth = GetInteger(*stem);
    return S_OK;
}
