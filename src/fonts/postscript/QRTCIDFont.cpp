/*
 * Reads fonts whose glyphs are numbered by CID and found through a character map.
 * sInitializeCIDStaticData makes a row per such font, which sComputeCIDFontGeneralInformation or
 * the constructor fills from the file's header, whichever comes first. The constructor also
 * chooses the map and reads the dictionaries with their subroutines. Outlines are decrypted when
 * LoadCharacter or LoadDescriptionList asks for them: FindGlyphNumber turns a code into a number,
 * and LoadGlyph follows that number through the glyph map to the program.
 */
#include "fonts/postscript/QRTCIDFont.h"

#include "fonts/QRTFontResourceError.h"
#include "fonts/postscript/QRTCMAP.h"

#include <algorithm>
#include <charconv>

using namespace QRTInternal;

// PostScriptIndex is a row of sEnvPostScriptFontGenInfo, so this table has to be rebuilt when that
// one changes. Information stays empty until a header has been read.
std::vector<EnvCIDFontGeneralInformationType> QRTCIDFont::sEnvCIDFontGenInfo;

namespace {

constexpr char16_t Underline = u'_', Space = u' ';

} // namespace

QRTCIDFont::~QRTCIDFont() = default;

QRTCIDFont::QRTCIDFont(int index) : QRTPostScriptFont(index), _File(_Path)
{
    const Parts parts = sSplitFile(_File);
    // sInitializeCIDStaticData must have made this font's row, as the search result is used
    // directly.
    EnvCIDFontGeneralInformationType& row =
        *std::ranges::find(sEnvCIDFontGenInfo, _PostScriptRow, &EnvCIDFontGeneralInformationType::PostScriptIndex);
    sReadCIDSystemInfo(parts.header, row);
    sReadAfmGeneralInformation(_PostScriptRow);
    constexpr std::int16_t UsualCapHeight = 700;
    const std::uint16_t capHeight = GetHeader().CapHeight;
    _CellTop = _Units = capHeight == EnvOutlineFontHeaderType::NoCapHeight ? UsualCapHeight : ToShort(capHeight);
    _Pitch = GetHeader().Proportional;

    // The order matters from here: the map needs the row's Information, the subroutines need the
    // dictionaries and _Data, and the default character is loaded through all of them.
    SelectCMAP(*row.Information);
    ReadAfmOtherInformation();
    ReadAfmOtherGeneralInformation();
    ReadCIDFontDictionary(parts.header);
    // Decoded into a member, not a local, so that the pointer given to _Data stays valid after the
    // constructor. Binary data is used straight from _File.
    if (parts.isHexadecimal)
        _DecodedData = DecodeHexadecimal(parts.data);
    const std::string_view data = parts.isHexadecimal ? _DecodedData : parts.data;
    _Data = {reinterpret_cast<const std::uint8_t*>(data.data()), data.size()};
    ReadSubroutines();
    ChooseDefaultCharacter();
}

/// The data begins after "(Binary) 1234 StartData ", or "(Hex) …".
QRTCIDFont::Parts QRTCIDFont::sSplitFile(std::string_view file)
{
    constexpr std::string_view Binary = "(Binary", Hexadecimal = "(Hex", Start = "StartData ";
    // A marker counts only at the start of a line, so parentheses inside header values are passed
    // over.
    const auto isMarker = [&](std::size_t at, std::string_view marker) {
        return file.substr(at).starts_with(marker) && (at == 0 || file[at - 1] == '\n' || file[at - 1] == '\r');
    };
    std::size_t end = file.find('(');
    while (end != file.npos && !isMarker(end, Binary) && !isMarker(end, Hexadecimal))
        end = file.find('(', end + 1);
    if (end == file.npos)
        return {file, {}};
    // Neither the marker nor the number after it has a capital S, so the next one begins
    // "StartData ". If the example above opens a file, the S stands at 14 and the data begins at
    // 14 + 10 = 24. Without an S the data is empty.
    const std::size_t start = std::min(file.find('S', end), file.size()) + Start.size();
    return {file.substr(0, end), file.substr(std::min(start, file.size())), isMarker(end, Hexadecimal)};
}

void QRTCIDFont::sReadCIDSystemInfo(std::string_view header, EnvCIDFontGeneralInformationType& font)
{
    if (font.Information)
        return;
    sInitializePostScriptStaticFontInformation(font.PostScriptIndex);
    const int row = sEnvPostScriptFontGenInfo[font.PostScriptIndex].OutlineIndex;
    const EnvOutlineFontGeneralInformationType& outline = sEnvOutlineFontGenInfo[row];
    const auto read = [&](const char* key, char open, char close, std::string_view absent) {
        const auto item = FindItem(header, key);
        return std::string(item ? GetEnclosed(*item, open, close).value_or(absent) : absent);
    };
    CIDFontInformationType& information = font.Information.emplace();
    information.CIDFontName =
        read("/CIDFontName", '/', ' ', sGetNameWithoutExtension(sEnvFontGenInfo[outline.FontIndex]));
    information.Registry = read("/Registry", '(', ')', "Adobe");
    information.Ordering = read("/Ordering", '(', ')', "Japan1");
    outline.Header->FullName = read("/FullName", '(', ')', "");
}

/// The collection's map with the highest supplement.
void QRTCIDFont::SelectCMAP(const CIDFontInformationType& information)
{
    int chosen = -1;
    for (int i = 0; i < std::ssize(QRTCMAP::sEnvCMAPGenInfo); ++i) {
        const EnvCMAPGeneralInformationType& map = QRTCMAP::sEnvCMAPGenInfo[i];
        // Compared as signed 16-bit numbers, so 0xFFFF counts as -1 and loses to 0. Of equal
        // supplements the first in the table stays.
        const auto getSupplement = [](const EnvCMAPGeneralInformationType& m) {
            return static_cast<std::int16_t>(m.Supplement);
        };
        if (map.Registry == information.Registry && map.Ordering == information.Ordering &&
            (chosen < 0 || getSupplement(map) > getSupplement(QRTCMAP::sEnvCMAPGenInfo[chosen])))
            chosen = i;
    }
    if (chosen < 0)
        QRTThrow(QRTFontResourceError(FoInNoCMAPFile), _Path);
    // The table owns the map, which is built on first use and shared by fonts of the same
    // collection. _CMap only borrows it, so the table must not be cleared while a font lives.
    std::unique_ptr<QRTCMAP>& map = QRTCMAP::sEnvCMAPGenInfo[chosen].CMap;
    if (!map)
        map = std::make_unique<QRTCMAP>(chosen);
    _CMap = map.get();
}

void QRTCIDFont::ReadCIDFontDictionary(std::string_view header)
{
    constexpr int LongestNumber = 4, MostDictionaries = 256;
    _Extents = {1000, -200, 1000, -200, 0, 0};
    if (const auto box = GetEnclosed(FindItem(header, "/FontBBox").value_or(""), '[', ']')) {
        const auto get = [&](int number) { return ToShort(GetReal(GetWord(*box, number))); };
        // The box is left, bottom, right, top: "[-10 -120 1000 880]" gives {880, -120, 1000, -10,
        // 880, -120}. A missing word counts as 0.
        _Extents = {get(3), get(1), get(2), get(0), get(3), get(1)};
    }
    const auto read = [&](const char* key, int least, int most) {
        const auto item = FindItem(header, key);
        // A missing key becomes -1, below the least value of each call, and so raises
        // FoInBadCIDHeader.
        const int value = item ? GetInteger(*item) : -1;
        if (value < least || value > most)
            QRTThrow(QRTFontResourceError(FoInBadCIDHeader), _Path);
        return value;
    };
    _CIDMapOffset = read("/CIDMapOffset", 0, 0x7FFFFFFF);
    _FDBytes = read("/FDBytes", 0, LongestNumber);
    _GDBytes = read("/GDBytes", 1, LongestNumber);
    _CIDCount = read("/CIDCount", 0, 0x7FFFFFFF);
    _Dictionaries.resize(read("/FDArray", 0, MostDictionaries));

    std::string_view rest = header.substr(header.find("/FDArray"));
    for (FontDictionary& dictionary : _Dictionaries) {
        constexpr std::string_view End = "currentdict";
        // A dictionary's text ends at the next "currentdict". When there are fewer of these than
        // /FDArray promises, the remaining text is used up and the later dictionaries keep their
        // defaults.
        const std::size_t end = std::min(rest.find(End), rest.size());
        const std::string_view text = rest.substr(0, end);
        rest.remove_prefix(std::min(end + End.size(), rest.size()));
        if (const auto matrix = GetEnclosed(FindItem(text, "/FontMatrix").value_or(""), '[', ']'))
            dictionary.Matrix = sReadFontMatrix(*matrix);
        const auto readNumber = [&](const char* key, int& value) {
            if (const auto item = FindItem(text, key))
                value = GetInteger(*item);
        };
        readNumber("/lenIV", dictionary.LeadingBytes);
        readNumber("/SubrMapOffset", dictionary.SubrMapOffset);
        readNumber("/SDBytes", dictionary.SDBytes);
        readNumber("/SubrCount", dictionary.SubrCount);
    }
}

void QRTCIDFont::ReadSubroutines()
{
    constexpr int LongestNumber = 4, MostSubroutines = 0x7FFF;
    std::uint64_t left =
        16 * std::uint64_t{_Data.Size()}; // dictionaries may share subroutines, but not all of them everything
    for (FontDictionary& dictionary : _Dictionaries) {
        const int count = dictionary.SubrCount, size = dictionary.SDBytes;
        if (count < 1 || count > MostSubroutines || size < 1 || size > LongestNumber || dictionary.SubrMapOffset < 0)
            continue;
        // Subroutine i lies between offsets i and i + 1, hence one offset more than subroutines.
        // With 3 subroutines and 2-byte offsets, 8 bytes are read, and subroutine 1 has its begin
        // at byte 2 and its end at byte 4 of them.
        const FontBytes offsets = GetData(dictionary.SubrMapOffset, (count + std::uint64_t{1}) * size);
        if (offsets.IsEmpty())
            continue;
        dictionary.Subroutines.resize(count);
        for (int i = 0; i < count; ++i) {
            const std::uint64_t begin = offsets.Number(std::uint64_t(i) * size, size),
                                end = offsets.Number(std::uint64_t(i + 1) * size, size);
            // A skipped subroutine stays empty in its place, so the others keep their numbers.
            if (end < begin || end - begin > left)
                continue;
            left -= end - begin;
            dictionary.Subroutines[i] = DecryptProgram(GetData(begin, end - begin), dictionary);
        }
    }
}

FontBytes QRTCIDFont::GetData(std::uint64_t offset, std::uint64_t count) const
{
    // Offsets come from the file, so a range outside the data gives empty bytes instead of a read
    // past the end.
    return _Data.Has(offset, count) ? _Data.Part(offset, count) : FontBytes{};
}

std::vector<std::uint8_t> QRTCIDFont::DecryptProgram(FontBytes program, const FontDictionary& dictionary) const
{
    return sDecryptProgram({program.Data(), program.Size()}, dictionary.LeadingBytes);
}

void QRTCIDFont::LoadDescriptionList(int count, const char16_t* codes)
{
    for (int i = 0; i < count; ++i) {
        QRTGlyphEntry* entry = GetGlyphEntry(codes[i]);
        if (!entry || entry->Glyph)
            continue;
        entry->Glyph = LoadGlyph(codes[i], entry->GlyphIndex);
        if (!entry->Glyph)
            *entry = {.GlyphIndex = entry->GlyphIndex, .Glyph = nullptr}; // nobody asks again
    }
}

/// Null: the font has no outline for it.
std::unique_ptr<QRTPostScriptGlyph> QRTCIDFont::LoadGlyph(char16_t code, int cid)
{
    // The map has a record for each glyph: its dictionary, and where its program begins, which ends the one before.
    const int recordSize = _FDBytes + _GDBytes;
    if (cid >= _CIDCount)
        return nullptr;
    // Two records are read, as the second holds the end. With 1 byte for the dictionary and 3 for
    // the offset, CID 5 starts 20 bytes into the map; of the 8 bytes read, 1 to 3 are the begin
    // and 5 to 7 the end.
    const FontBytes map = GetData(_CIDMapOffset + std::uint64_t(cid) * recordSize, 2 * std::uint64_t(recordSize));
    if (map.IsEmpty())
        return nullptr;
    const std::uint32_t dictionary = map.Number(0, _FDBytes), begin = map.Number(_FDBytes, _GDBytes),
                        end = map.Number(recordSize + _FDBytes, _GDBytes);
    if (end <= begin || dictionary >= _Dictionaries.size())
        return nullptr;
    const std::vector<std::uint8_t> program = DecryptProgram(GetData(begin, end - begin), _Dictionaries[dictionary]);
    if (program.empty())
        return nullptr;

    // At most four hexadecimal digits follow, without leading zeros, so 0x41 gives "uni41". The
    // eighth element stays zero and ends the name.
    char name[8] = "uni";
    std::to_chars(name + 3, name + sizeof(name) - 1, int{code}, 16);
    return std::make_unique<QRTPostScriptGlyph>(code, name, 0, program, *this, static_cast<int>(dictionary));
}

PostScriptProgramContext QRTCIDFont::GetProgramContext(int dictionary) const
{
    const FontDictionary& found = _Dictionaries.at(dictionary);
    return {found.Subroutines, found.Matrix};
}

bool QRTCIDFont::FindGlyphNumber(char16_t code, std::uint16_t& number) const
{
    int cid = 0;
    if (!_CMap->CodeToCID(code, cid) || cid > 0xFFFF)
        return false;
    number = static_cast<std::uint16_t>(cid);
    return true;
}

bool QRTCIDFont::FindCodeOfGlyph(int number, char16_t& code) const
{
    return _CMap->CIDToCode(number, code);
}

/// Whether a character has an outline or at least metrics. One without an entry gets it.
bool QRTCIDFont::LoadCharacter(char16_t code)
{
    QRTGlyphEntry* entry = GetGlyphEntry(code);
    if (!entry) {
        // The entry must exist first, since LoadDescriptionList finds it by its code and puts the
        // glyph there.
        entry = SetGlyphEntry(code, std::make_unique<QRTGlyphEntry>());
        FindGlyphNumber(code, entry->GlyphIndex);
    }
    LoadDescriptionList(1, &code);
    return entry->Glyph || entry->HasMetrics();
}

void QRTCIDFont::ChooseDefaultCharacter()
{
    std::uint16_t number;
    // The map is asked first, so that LoadCharacter makes no entry for an underscore that the map
    // lacks.
    const bool hasUnderscore = _EntriesBySubclass ? GetGlyphEntry(Underline) != nullptr
                                                  : FindGlyphNumber(Underline, number) && LoadCharacter(Underline);
    _DefaultCharCode = hasUnderscore ? Underline : Space;
    if (!LoadCharacter(_DefaultCharCode)) {
        // Reported, not thrown: construction goes on, and _DefaultGlyph is not set here.
        sReportDamage(_Index, QRTFontResourceError(FoInDefaultCharUndefined).SetParameters(1, _Path));
        return;
    }
    TessGlyphList(1, &_DefaultCharCode);
    _DefaultGlyph = GetGlyphEntry(_DefaultCharCode)->Glyph.get();
}

void QRTCIDFont::sInitializeCIDStaticData()
{
    sEnvCIDFontGenInfo.clear();
    for (std::size_t row = 0; row < sEnvPostScriptFontGenInfo.size(); ++row) {
        const int outline = sEnvPostScriptFontGenInfo[row].OutlineIndex;
        if (sEnvFontGenInfo[sEnvOutlineFontGenInfo[outline].FontIndex].FileKind == QRTFontTypeCID)
            sEnvCIDFontGenInfo.push_back({static_cast<int>(row), std::nullopt});
    }
    QRTCMAP::sInitializeCMAPStaticData();
}

void QRTCIDFont::sResetCIDEnvironment()
{
    sEnvCIDFontGenInfo.clear();
}

void QRTCIDFont::sComputeCIDFontGeneralInformation()
{
    for (EnvCIDFontGeneralInformationType& font : sEnvCIDFontGenInfo) {
        const EnvPostScriptFontGeneralInformationType& row = sEnvPostScriptFontGenInfo[font.PostScriptIndex];
        const EnvOutlineFontGeneralInformationType& outline = sEnvOutlineFontGenInfo[row.OutlineIndex];
        try {
            // The header is a view into the temporary PostScriptFile, which lives until the whole
            // expression ends, so the calls must stay in one statement.
            if (!font.Information)
                sReadCIDSystemInfo(sSplitFile(PostScriptFile(sEnvFontGenInfo[outline.FontIndex].FilePath)).header,
                                   font);
            sReadAfmGeneralInformation(font.PostScriptIndex);
        } catch (const QRTFontResourceError& error) {
            // A damaged font is reported and passed over; the rest are still read.
            sReportDamage(outline.FontIndex, error);
            continue;
        }
        const std::string& name = outline.Header->PostScriptName;
        sFillListNames(*outline.Header, name.empty() ? font.Information->CIDFontName : name, false);
    }
}
