/*
 * Reads a Type 1 font: the plain header, the metric file's characters, then the encrypted part
 * with its private dictionary, subroutines and glyph programs. The order is fixed. The private
 * dictionary tells how programs are encrypted, so it comes before them, and the metric file's
 * entries come before the glyphs that are put into them. After the last glyph a default one is
 * chosen, and glyphs are tessellated as far as the font's extents need it. A font that lacks a
 * metric file, programs or a default character throws from its constructor.
 */
#include "fonts/postscript/QRTType1Font.h"

#include "fonts/GlyphNames.h"
#include "fonts/QRTFontResourceError.h"
#include "fonts/postscript/PostScriptText.h"
#include "fonts/postscript/Type1File.h"
#include "fonts/sfnt/QRTTrueTypeFont.h"
#include "system/QRTCodePage.h"

#include <algorithm>
#include <iterator>

using namespace QRTInternal;

namespace {

constexpr char16_t Underscore = u'_'; // also the character of ".notdef"
constexpr std::string_view NotDefined = ".notdef";

/// A text whose words are followed by programs: "dup 4 11 RD ", eleven bytes, " NP".
class ProgramText
{
public:
    explicit ProgramText(std::string_view text) : _rest(text) {}

    std::string_view GetRest() const { return _rest; }
    bool IsAtEnd() const { return _rest.empty(); }

    // Leaves the blank behind the word in place, on which TakeProgram counts. At the end of the
    // text it gives an empty word, so loops must test IsAtEnd too.
    std::string_view TakeWord()
    {
        constexpr std::string_view Blanks = " \t\r\n";
        _rest.remove_prefix(std::min(_rest.find_first_not_of(Blanks), _rest.size()));
        const std::string_view word = _rest.substr(0, _rest.find_first_of(Blanks));
        _rest.remove_prefix(word.size());
        return word;
    }
    int TakeNumber() { return GetInteger(TakeWord()); }

    /// Its length, the word that reads it, one blank, its bytes, the words that keep it. None: it is longer than the text.
    std::optional<std::span<const std::uint8_t>> TakeProgram()
    {
        const int length = TakeNumber();
        TakeWord();
        // The blank and the program must both fit: eleven bytes need twelve characters of rest.
        if (length < 0 || length >= std::ssize(_rest))
            return std::nullopt;
        // Skips exactly one character. Program bytes can look like blanks, so skipping further
        // would eat into them.
        const std::span program(reinterpret_cast<const std::uint8_t*>(_rest.data()) + 1, length);
        _rest.remove_prefix(program.size() + 1);
        // The closing takes one word, as NP, or two, as "noaccess put".
        if (TakeWord() == "noaccess")
            TakeWord();
        return program;
    }

private:
    std::string_view _rest;
};

} // namespace

QRTType1Font::QRTType1Font()
{
    SetFontType(QRTFontTypeType1);
}

QRTType1Font::~QRTType1Font() = default;

QRTType1Font::QRTType1Font(int index) : QRTPostScriptFont(index)
{
    // Comes before the header is read, because the encoding is read just for a face that isn't
    // reached by Unicode.
    if (_Related)
        _Related->IsUnicode = UnicodeDetermination(_Name.c_str(), _Related->Height, _Related->AverageWidth,
                                                   _Related->Weight, _Related->Italic, _Related->CharacterSet,
                                                   _Related->PitchAndFamily, _Related->FaceName.c_str());
    Type1File file = ReadType1File(_Path);
    EnvType1FontGeneralInformationType& row =
        *std::ranges::find(sEnvType1FontGenInfo, _PostScriptRow, &EnvType1FontGeneralInformationType::PostScriptIndex);
    sReadInfGeneralInformation(row);
    sReadFileItselfHeaderGeneralInformation(file.header, row);
    const bool hasFontBox = ReadFileItselfHeaderOtherInformation(file.header);
    _Pitch = GetHeader().Proportional;

    ReadAfmOtherInformation();
    if (!HasMetricFile())
        QRTThrow(QRTFontResourceError(FoInNotReadable), _Path);
    if (!file.hasPrograms)
        QRTThrow(QRTFontResourceError(FoInNoEexec), _Path);
    try {
        file.Decrypt();
        ReadGlyphs(file.programs);
    } catch (const QRTFontResourceError& error) {
        // The report has the details; the caller gets one general error for a fault in the
        // encrypted part.
        sReportDamage(index, error);
        QRTThrow(QRTFontResourceError(FoInType1FontReading), _Path);
    }
    // The header's box gives the extents, so the default character is enough for a start. Without
    // it they must be measured from the glyphs.
    if (hasFontBox)
        TessGlyphList(1, &_DefaultCharCode);
    else
        TesselateWholeFont();
}

bool QRTType1Font::ReadFileItselfHeaderOtherInformation(std::string_view header)
{
    const auto getNumbers = [&](std::string_view item, char open, char close) {
        const auto numbers = GetEnclosed(item, open, close);
        if (!numbers)
            QRTThrow(QRTFontResourceError(FoInBadFontName), _Path);
        return *numbers;
    };
    if (const auto item = FindItem(header, "/FontMatrix"))
        _Matrix = sReadFontMatrix(getNumbers(*item, '[', ']'));
    if (_Related && !_Related->IsUnicode)
        ReadEncoding(header);
    _UnderlinePosition = ToShort(GetReal(FindItem(header, "/UnderlinePosition").value_or("")));
    _UnderlineThickness = ToShort(GetReal(FindItem(header, "/UnderlineThickness").value_or("")));

    const auto item = FindItem(header, "/FontBBox");
    if (!item)
        return false;
    const std::string_view box = getNumbers(*item, '{', '}');
    const auto get = [&](int number) { return ToShort(GetReal(GetWord(box, number))); };
    // The box lists left, bottom, right and top, while the extents start with top and bottom:
    // {-168 -218 1000 898} gives top 898, bottom -218, right 1000 and left -168, then 898 and -218
    // again for the Latin extents.
    _Extents = {get(3), get(1), get(2), get(0), get(3), get(1)};
    return true;
}

void QRTType1Font::ReadEncoding(std::string_view header)
{
    constexpr std::size_t MostNames = 256, LongestName = 29;
    const std::string_view item = FindItem(header, "/Encoding").value_or("");
    if (GetWord(item) == "StandardEncoding") {
        for (int code = 0; code < 256; ++code)
            if (const std::string_view name = GetStandardGlyphName(code); !name.empty())
                _Encoding.emplace(name, code);
    } else if (item.find("array") != item.npos) {
        QRTTokens lines = GetLines({item.end(), header.end()});
        for (std::string_view line; lines.Next(line) && !line.starts_with("readonly");) {
            // The slash is a separator, so "dup 65 /A put" gives dup, 65 and A. With an empty
            // name, put moves into its place, which is why that word is refused.
            QRTTokens words(line, " \t/"); // dup 65 /A put
            std::string_view dup, code, name;
            if (words.Next(dup) && dup == "dup" && words.Next(code) && words.Next(name) && name != "put" &&
                _Encoding.size() < MostNames)
                _Encoding.emplace(name.substr(0, LongestName), GetInteger(code));
        }
    } else {
        sReportDamage(_Index, QRTFontResourceError(FoInNotImplEnc).SetParameters(1, _Path));
        _Related.reset(); // nobody knows which codes reach its glyphs
    }
}

/// The code of a glyph in the font's own encoding, for a related face that is not reached otherwise.
std::uint8_t QRTType1Font::FindEncodingByte(const std::string& name) const
{
    // A minus that the encoding lacks takes the hyphen, other unknown names the blank. The
    // encoding stays empty unless a face without Unicode needs it, and names then get these too.
    const auto found = _Encoding.find(name);
    return found != _Encoding.end() ? found->second : name == "minus" ? '-' : ' ';
}

void QRTType1Font::ReadGlyphs(std::string_view programs)
{
    ProgramText text(ReadPrivateDictionary(programs));
    const int count = text.TakeNumber();
    // Passes "dict dup begin". The test for the end is needed because TakeWord gives empty words
    // there forever.
    while (!text.IsAtEnd() && text.TakeWord() != "begin") {
    }
    for (int i = 0; i < count; ++i) {
        const std::string_view name = text.TakeWord();
        if (!name.starts_with('/'))
            QRTThrow(QRTFontResourceError(FoInCharStringsIncomplete), _Path);
        const auto program = text.TakeProgram();
        if (!program || std::ssize(*program) < _Private.LeadingBytes)
            QRTThrow(QRTFontResourceError(FoInCharRDMissing), _Path, i);
        AddGlyph(std::string(name.substr(1)), sDecryptProgram(*program, _Private.LeadingBytes));
    }
    ChooseDefaultGlyph();
}

std::string_view QRTType1Font::ReadPrivateDictionary(std::string_view programs)
{
    constexpr std::string_view Subrs = "/Subrs", CharStrings = "/CharStrings";
    // A key that isn't found gives npos, which is larger than the size, so the minimum is a valid
    // place even when both are missing.
    const std::size_t start = std::min({programs.find(Subrs), programs.find(CharStrings), programs.size()});
    std::string dictionary(programs.substr(0, start)); // without programs, which may look like anything
    programs.remove_prefix(start);
    // Must be known before the first subroutine is decrypted.
    if (const auto count = FindItem(dictionary, "/lenIV"))
        _Private.LeadingBytes = GetInteger(*count);
    if (programs.starts_with(Subrs))
        programs = ReadSubroutines(programs.substr(Subrs.size()));
    // Searched behind the subroutines, whose bytes might otherwise happen to match the key.
    const std::size_t end = programs.find(CharStrings);
    if (end == programs.npos)
        QRTThrow(QRTFontResourceError(FoInCharStringsMissing), _Path);
    // Adds the text between subroutines and glyphs, so that hints are found on either side of the
    // subroutines.
    dictionary += programs.substr(0, end);
    ReadHints(dictionary);
    UpdateCharacterSet();
    return programs.substr(end + CharStrings.size());
}

std::string_view QRTType1Font::ReadSubroutines(std::string_view programs)
{
    ProgramText text(programs);
    const int count = text.TakeNumber();
    text.TakeWord(); // "array"
    // A subroutine takes more than one character, so a larger count is damage. The test also keeps
    // resize from a huge allocation.
    if (count > std::ssize(programs))
        QRTThrow(QRTFontResourceError(FoInBadSubrIndex), _Path, count);
    // Entries name their index, so they can come in another order than their numbers. A number
    // that doesn't appear keeps its empty program, which counts as not existing.
    _Subroutines.resize(std::max(count, 0));
    for (int i = 0; i < count; ++i) {
        if (text.TakeWord() != "dup")
            QRTThrow(QRTFontResourceError(FoInDupMissing), _Path, i);
        const int index = text.TakeNumber();
        if (index < 0 || index >= count)
            QRTThrow(QRTFontResourceError(FoInBadSubrIndex), _Path, i);
        const auto program = text.TakeProgram();
        if (!program || std::ssize(*program) < _Private.LeadingBytes)
            QRTThrow(QRTFontResourceError(FoInSubrRDMissing), _Path, i);
        _Subroutines[index] = sDecryptProgram(*program, _Private.LeadingBytes);
    }
    return text.GetRest();
}

void QRTType1Font::ReadHints(std::string_view dictionary)
{
    const auto getNumbers = [&](const char* key, std::size_t most) {
        const auto item = FindItem(dictionary, key);
        std::vector<double> numbers = GetReals(item ? GetEnclosed(*item, '[', ']').value_or("") : "");
        numbers.resize(std::min(numbers.size(), most));
        return numbers;
    };
    const auto readZones = [&](const char* key, std::size_t most, PrivateDictionary::ZoneList& zones) {
        const std::vector<double> numbers = getNumbers(key, 2 * most);
        // Zones are pairs, and an odd last number is dropped: -15 0 450 460 700 gives (-15, 0) and
        // (450, 460).
        for (std::size_t i = 0; i + 1 < numbers.size(); i += 2)
            zones.emplace_back(ToShort(numbers[i]), ToShort(numbers[i + 1]));
    };
    constexpr std::size_t MostZones = 7, MostOtherZones = 5, MostStems = 12;
    readZones("/BlueValues", MostZones, _Private.BlueValues);
    readZones("/OtherBlues", MostOtherZones, _Private.OtherBlues);
    readZones("/FamilyBlues", MostZones, _Private.FamilyBlues);
    readZones("/FamilyOtherBlues", MostOtherZones, _Private.FamilyOtherBlues);
    if (const auto scale = FindItem(dictionary, "/BlueScale"))
        _Private.BlueScale = GetReal(*scale);
    if (const auto shift = FindItem(dictionary, "/BlueShift"))
        _Private.BlueShift = ToShort(GetReal(*shift));
    if (const auto fuzz = FindItem(dictionary, "/BlueFuzz"))
        _Private.BlueFuzz = ToShort(GetReal(*fuzz));
    for (const double width : getNumbers("/StdHW", 1))
        _Private.StdHW = width;
    for (const double width : getNumbers("/StdVW", 1))
        _Private.StdVW = width;
    _Private.StemSnapH = getNumbers("/StemSnapH", MostStems);
    _Private.StemSnapV = getNumbers("/StemSnapV", MostStems);
    _Private.IsEastAsian = GetWord(FindItem(dictionary, "/LanguageGroup").value_or("")) == "1";

    constexpr std::int16_t UsualCapHeight = 700;
    // The units are the capital height where the header has one, else the lower edge of the second
    // zone, 662 for -15 0 662 676, else 700. The header must have been filled before.
    _Units = UsualCapHeight;
    if (GetHeader().CapHeight != EnvOutlineFontHeaderType::NoCapHeight)
        _Units = static_cast<std::int16_t>(GetHeader().CapHeight);
    else if (_Private.BlueValues.size() >= 2 && _Private.BlueValues[1].first > 0) // the zone above the baseline's
        _Units = _Private.BlueValues[1].first;
    _CellTop = _Units;
    _CellBottom = _Private.OtherBlues.empty() ? std::int16_t{0} : _Private.OtherBlues[0].second;
}

// Takes the first width that is given: vertical stems before horizontal ones, and for either the
// standard width before the first snap width. Vertical stems are measured along x and scaled by a,
// horizontal ones along y and scaled by d. A standard width of 0 counts as given, a negative one
// doesn't.
double QRTType1Font::ComputeBaseStemWidth() const
{
    constexpr double UsualWidth = 70;
    if (_Private.StdVW >= 0)
        return _Private.StdVW * _Matrix.a;
    if (!_Private.StemSnapV.empty())
        return _Private.StemSnapV[0] * _Matrix.a;
    if (_Private.StdHW >= 0)
        return _Private.StdHW * _Matrix.d;
    if (!_Private.StemSnapH.empty())
        return _Private.StemSnapH[0] * _Matrix.d;
    return UsualWidth * _Matrix.a;
}

// The font says just whether it is East Asian; the language comes from the system's code page. The
// same file is thus Korean under 949 and Japanese under a page that has no case here.
void QRTType1Font::UpdateCharacterSet()
{
    const int codePage = QRTGetAnsiCodePage();
    std::string& language = sEnvFontGenInfo[_Index].Language;
    if (!_Private.IsEastAsian)
        language = codePage == 1250 || codePage == 1251 ? "Eastern" : "Western";
    else if (codePage == 949)
        language = "Korean";
    else if (codePage == 950)
        language = "Traditional Chinese";
    else
        language = codePage == 936 ? "Simplified Chinese" : "Japanese";
}

/// A program shows all characters of its name. The first of them goes to the last program that has it, the others to the
/// first one.
void QRTType1Font::AddGlyph(const std::string& name, std::span<const std::uint8_t> program)
{
    const std::uint8_t encodingByte = FindEncodingByte(name);
    const auto make = [&](char16_t code) {
        return std::make_unique<QRTPostScriptGlyph>(code, name, encodingByte, program, *this);
    };
    if (name == NotDefined) {
        // Kept aside until ChooseDefaultGlyph knows whether the font has an underscore of its own.
        _NotDefined = make(Underscore);
        return;
    }
    // Code 0 means none. A character that has no entry yet gets one without metrics, which
    // Tessellate fills in default quality.
    const auto set = [&](char16_t code, bool replaces) {
        if (!code)
            return;
        QRTGlyphEntry* entry = GetGlyphEntry(code);
        if (!entry)
            entry = SetGlyphEntry(code, std::make_unique<QRTGlyphEntry>());
        if (replaces || !entry->Glyph)
            entry->Glyph = make(code);
    };
    if (EncodingScheme() == StandardScheme) {
        const GlyphCharacters codes = FindGlyphCharacters(name);
        set(codes.first, true);
        set(codes.second, false);
    } else if (const FontSpecificCharacter* character = DetermineFontSpecificUnicodeCode(name)) {
        set(character->OwnCode, true);
        set(character->ExtraCode, false);
        set(character->Unicode, false);
        set(character->Unicode2, false);
    }
}

void QRTType1Font::ChooseDefaultGlyph()
{
    // The font's own underscore is preferred, and .notdef stands in for it. With neither, as when
    // the count of glyphs is 0, the font can't be used.
    QRTGlyphEntry* entry = GetGlyphEntry(Underscore);
    if (!entry || !entry->Glyph) {
        if (!_NotDefined)
            QRTThrow(QRTFontResourceError(FoInDefaultCharUndefined), _Path);
        if (!entry)
            entry = SetGlyphEntry(Underscore, std::make_unique<QRTGlyphEntry>());
        entry->Glyph = std::move(_NotDefined);
    }
    _NotDefined.reset();
    _DefaultCharCode = Underscore;
    // A plain pointer into the entry: a later AddGlyph for this code would replace the glyph and
    // leave it dangling, so this comes after the last one.
    _DefaultGlyph = entry->Glyph.get();
}

void QRTType1Font::TesselateWholeFont()
{
    constexpr std::int16_t Far = 10000;
    // Inside out, so that the first box replaces each side: Top goes from -10000 to the glyph's,
    // Left from 10000 to 0.
    _Extents = {-Far, Far, -Far, Far, 0, 0};
    std::vector<char16_t> codes;
    ForEachGlyphEntry([&](char16_t code, const QRTGlyphEntry& entry) {
        if (entry.Glyph)
            codes.push_back(code);
    });
    TessGlyphList(static_cast<int>(codes.size()), codes.data(), 1);
    _Extents.LatinTop = _Extents.Top;
    _Extents.LatinBottom = _Extents.Bottom;
}

PostScriptProgramContext QRTType1Font::GetProgramContext(int /*dictionary*/) const
{
    // Refers to the subroutines without copying them, so the context must not outlive the font.
    return {_Subroutines, _Matrix};
}

void QRTType1Font::sDetermineUnicodeCode(std::string_view glyphName, char16_t& code, char16_t& code2)
{
    const GlyphCharacters codes = FindGlyphCharacters(glyphName);
    code = codes.first;
    code2 = codes.second;
}
