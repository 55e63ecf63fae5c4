/*
 * Reads CID-keyed fonts: a text header, then binary or hexadecimal data with the character
 * programs. The constructor parses the header, picks a character map for the font's collection,
 * and decrypts the subroutines; glyph programs are fetched from the data when a character is asked
 * for. A character code goes through the map to a glyph number, whose record in the data tells the
 * dictionary and the program's place. The static functions fill a table with a row for each such
 * font, and the constructor relies on its own row being there.
 */
#include "fonts/QRTCIDFont.h"

#include "fonts/FontBytes.h"
#include "fonts/PostScriptText.h"
#include "fonts/QRTCMAP.h"
#include "fonts/QRTFontResourceError.h"
#include "system/QRTFiles.h"

#include <algorithm>
#include <charconv>

using namespace QRTInternal;

std::vector<EnvCIDFontGeneralInformationType> QRTCIDFont::sEnvCIDFontGenInfo;

namespace {

constexpr char16_t Underscore = u'_', Space = u' ';

} // namespace

/// The font's data while glyphs are loaded: in its file, which stays open, or decoded.
class QRTCIDFont::Data
{
public:
    explicit Data(const QRTCIDFont& font) : _font(font), _file(QRTOpenFile(font._Path.c_str(), "rb"), std::fclose)
    {
        if (!_file)
            QRTThrow(QRTFontResourceError(FoInNotReadable), font._Path);
        std::fseek(_file.get(), 0, SEEK_END);
        // The size counts from the start of the data, as the offsets do. For hexadecimal data the
        // decoded length replaces it, since offsets then refer to the decoded bytes.
        _size = std::max(std::ftell(_file.get()), 0L);
        _size -= std::min(_size, font._Header.dataStart);
        if (font._Header.isHexadecimal)
            _size = font._DecodedData.size();
    }

    std::uint64_t GetSize() const { return _size; }

    /// Empty when the data doesn't have all of it.
    std::vector<std::uint8_t> Read(std::uint64_t offset, std::uint64_t count) const
    {
        std::vector<std::uint8_t> bytes;
        // Comparing with what is left after the offset avoids the sum of offset and count, which
        // could overflow for damaged numbers.
        if (offset > _size || count > _size - offset)
            return bytes;
        if (_font._Header.isHexadecimal)
            return {_font._DecodedData.begin() + offset, _font._DecodedData.begin() + offset + count};
        bytes.resize(count);
        if (std::fseek(_file.get(), static_cast<long>(_font._Header.dataStart + offset), SEEK_SET) != 0 ||
            std::fread(bytes.data(), 1, count, _file.get()) != count)
            bytes.clear();
        return bytes;
    }

private:
    const QRTCIDFont& _font;
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> _file;
    std::uint64_t _size = 0;
};

QRTCIDFont::~QRTCIDFont() = default;

QRTCIDFont::QRTCIDFont(int index) : QRTPostScriptFont(index), _Header(sReadCIDFontHeader(_Path))
{
    // The search isn't checked for failure, so sInitializeCIDStaticData must have made this font's
    // row before.
    EnvCIDFontGeneralInformationType& row =
        *std::ranges::find(sEnvCIDFontGenInfo, _PostScriptRow, &EnvCIDFontGeneralInformationType::PostScriptIndex);
    // Does nothing if the row was filled earlier; either way Information is set afterwards, which
    // SelectCMAP below depends on.
    sReadCIDSystemInfo(_Header.text, row);
    sReadAfmGeneralInformation(_PostScriptRow);
    constexpr std::int16_t UsualCapHeight = 700;
    const std::uint16_t capHeight = GetHeader().CapHeight;
    _CellTop = _Units = capHeight == EnvOutlineFontHeaderType::NoCapHeight ? UsualCapHeight : ToShort(capHeight);
    _Pitch = GetHeader().Proportional;

    SelectCMAP(*row.Information);
    ReadAfmOtherInformation();
    ReadAfmOtherGeneralInformation();
    ReadCIDFontDictionary(_Header.text);
    if (_Header.isHexadecimal)
        _DecodedData = DecodeHexadecimal(std::string_view(ReadPostScriptFile(_Path)).substr(_Header.dataStart));
    // From here on only the start and the kind of the data are needed. ReadSubroutines comes after
    // the decoding and the dictionaries, because it uses both.
    _Header.text.clear();
    ReadSubroutines();
    ChooseDefaultCharacter();
}

/// The data begins after "(Binary) 1234 StartData ", or "(Hex) …".
QRTCIDFont::Header QRTCIDFont::sReadCIDFontHeader(const std::string& path)
{
    constexpr std::string_view Binary = "(Binary", Hexadecimal = "(Hex", Start = "StartData ";
    Header header;
    const std::string text = ReadPostScriptFile(path);
    const auto isMarker = [&](std::size_t at, std::string_view marker) {
        return text.compare(at, marker.size(), marker) == 0 &&
               (at == 0 || text[at - 1] == '\n' || text[at - 1] == '\r');
    };
    std::size_t end = text.find('(');
    // A parenthesis counts only if a marker follows it and it begins a line, so other strings in
    // the header are passed over.
    while (end != text.npos && !isMarker(end, Binary) && !isMarker(end, Hexadecimal))
        end = text.find('(', end + 1);
    header.text = text.substr(0, end);
    if (end == text.npos)
        return header;
    header.isHexadecimal = isMarker(end, Hexadecimal);
    // With "(Binary) 1234 StartData " at offset 100, the 'S' is at 114 and the data starts at 124.
    // If there is no 'S', the start is the end of the text. The limit also keeps the constructor's
    // substr from throwing.
    header.dataStart = std::min(std::min(text.find('S', end), text.size()) + Start.size(), text.size());
    return header;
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
        // The fallback serves both a missing key and a value without its delimiters.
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
        const auto getSupplement = [](const EnvCMAPGeneralInformationType& m) {
            return static_cast<std::int16_t>(m.Supplement);
        };
        // Supplements are compared as signed 16-bit numbers, so 0xFFFF counts as -1 and loses to
        // 0. Of equal ones the first stays chosen.
        if (map.Registry == information.Registry && map.Ordering == information.Ordering &&
            (chosen < 0 || getSupplement(map) > getSupplement(QRTCMAP::sEnvCMAPGenInfo[chosen])))
            chosen = i;
    }
    if (chosen < 0)
        QRTThrow(QRTFontResourceError(FoInNoCMAPFile), _Path);
    // The map is made for the first font that needs it and belongs to the table, which shares it
    // among fonts. This font keeps a plain pointer, so the table's entry must outlive it.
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
        // The box lists left, bottom, right, top: [-100 -200 1000 900] gives 900, -200, 1000,
        // -100, 900, -200.
        _Extents = {get(3), get(1), get(2), get(0), get(3), get(1)};
    }
    const auto read = [&](const char* key, int least, int most) {
        const auto item = FindItem(header, key);
        // A missing key becomes -1, which is below each lower limit used here, so these entries
        // are all compulsory.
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
    // Each dictionary's text reaches to the next "currentdict". If the header holds fewer than it
    // announces, the remaining ones see an empty text and keep their default values.
    for (FontDictionary& dictionary : _Dictionaries) {
        constexpr std::string_view End = "currentdict";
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
    const Data data(*this);
    // Limits the total work: a damaged map could otherwise have thousands of entries each spanning
    // the whole data. For 1 MB of data, at most 16 MB are read.
    std::uint64_t left = 16 * data.GetSize(); // dictionaries may share subroutines, but not all of them everything
    for (FontDictionary& dictionary : _Dictionaries) {
        const int count = dictionary.SubrCount, size = dictionary.SDBytes;
        if (count < 1 || count > MostSubroutines || size < 1 || size > LongestNumber || dictionary.SubrMapOffset < 0)
            continue;
        // One offset more than there are subroutines, as the last one only marks an end: 3
        // subroutines with 3-byte offsets need 12 bytes. The 64-bit sum keeps the product from
        // overflowing.
        const std::vector<std::uint8_t> map = data.Read(dictionary.SubrMapOffset, (count + std::uint64_t{1}) * size);
        if (map.empty())
            continue;
        const FontBytes offsets(map.data(), map.size());
        dictionary.Subroutines.resize(count);
        for (int i = 0; i < count; ++i) {
            const std::uint64_t begin = offsets.Number(std::uint64_t(i) * size, size),
                                end = offsets.Number(std::uint64_t(i + 1) * size, size);
            // The skipped subroutine stays in the list as an empty one, so those after it keep
            // their numbers.
            if (end < begin || end - begin > left)
                continue;
            left -= end - begin;
            dictionary.Subroutines[i] = sDecryptProgram(data.Read(begin, end - begin), dictionary.LeadingBytes);
        }
    }
}

void QRTCIDFont::LoadDescriptionList(int count, const char16_t* codes)
{
    // Opened once for the whole list, so asking for many codes in one call saves opening the file
    // for each.
    const Data data(*this);
    for (int i = 0; i < count; ++i) {
        QRTGlyphEntry* entry = GetGlyphEntry(codes[i]);
        if (!entry || entry->Glyph)
            continue;
        entry->Glyph = LoadGlyph(data, codes[i], entry->GlyphIndex);
        // Only the glyph number survives; the rest of the entry returns to its defaults.
        if (!entry->Glyph)
            *entry = {.GlyphIndex = entry->GlyphIndex, .Glyph = nullptr}; // nobody asks again
    }
}

/// Null: the font has no outline for it.
std::unique_ptr<QRTPostScriptGlyph> QRTCIDFont::LoadGlyph(const Data& data, char16_t code, int cid)
{
    // The map has a record for each glyph: its dictionary, and where its program begins, which ends the one before.
    const int recordSize = _FDBytes + _GDBytes;
    if (cid >= _CIDCount)
        return nullptr;
    // Two records are read, since the end comes from the next one. With 1 byte for the dictionary
    // and 3 for the offset, glyph 10 is at byte 40 of the map: of the 8 bytes read, byte 0 is the
    // dictionary, 1 to 3 the begin and 5 to 7 the end.
    const std::vector<std::uint8_t> records =
        data.Read(_CIDMapOffset + std::uint64_t(cid) * recordSize, 2 * static_cast<std::uint64_t>(recordSize));
    if (records.empty())
        return nullptr;
    const FontBytes map(records.data(), records.size());
    const std::uint32_t dictionary = map.Number(0, _FDBytes), begin = map.Number(_FDBytes, _GDBytes),
                        end = map.Number(recordSize + _FDBytes, _GDBytes);
    // Equal offsets are how a glyph without a program shows. The dictionary number comes from the
    // data, so it is checked before it serves as an index.
    if (end <= begin || dictionary >= _Dictionaries.size())
        return nullptr;
    const std::vector<std::uint8_t> program =
        sDecryptProgram(data.Read(begin, end - begin), _Dictionaries[dictionary].LeadingBytes);
    if (program.empty())
        return nullptr;

    // "uni" and at most four digits fill 7 characters; the eighth stays zero and ends the string.
    // Code 0x3042 gives "uni3042", which FindGlyphCharacters can turn back into the code.
    char name[8] = "uni";
    std::to_chars(name + 3, name + sizeof(name) - 1, int{code}, 16);
    return std::make_unique<QRTPostScriptGlyph>(code, name, 0, program, *this, static_cast<int>(dictionary));
}

PostScriptProgramContext QRTCIDFont::GetProgramContext(int dictionary) const
{
    // The number is the one LoadGlyph gave to the glyph; at() throws for one out of range.
    const FontDictionary& found = _Dictionaries.at(dictionary);
    return {found.Subroutines, found.Matrix};
}

bool QRTCIDFont::FindGlyphNumber(char16_t code, std::uint16_t& number) const
{
    int cid = 0;
    // A larger number wouldn't fit into 16 bits and would be cut to that of another glyph. On
    // failure the caller's number is left as it was.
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
        // LoadDescriptionList skips codes without an entry, so it has to exist first. If the map
        // doesn't know the code, the glyph number keeps its initial value.
        entry = SetGlyphEntry(code, std::make_unique<QRTGlyphEntry>());
        FindGlyphNumber(code, entry->GlyphIndex);
    }
    LoadDescriptionList(1, &code);
    return entry->Glyph || entry->HasMetrics();
}

void QRTCIDFont::ChooseDefaultCharacter()
{
    std::uint16_t number;
    // If the subclass decides on the entries, an existing one is enough here. Otherwise the map
    // must know the underscore and the font must have an outline or metrics for it.
    const bool hasUnderscore = _EntriesBySubclass ? GetGlyphEntry(Underscore) != nullptr
                                                  : FindGlyphNumber(Underscore, number) && LoadCharacter(Underscore);
    _DefaultCharCode = hasUnderscore ? Underscore : Space;
    if (!LoadCharacter(_DefaultCharCode)) {
        sReportDamage(_Index, QRTFontResourceError(FoInDefaultCharUndefined).SetParameters(1, _Path));
        return;
    }
    TessGlyphList(1, &_DefaultCharCode);
    // The entry still owns the glyph. The pointer is null if the character has only metrics.
    _DefaultGlyph = GetGlyphEntry(_DefaultCharCode)->Glyph.get();
}

void QRTCIDFont::sInitializeCIDStaticData()
{
    sEnvCIDFontGenInfo.clear();
    // The rows refer to the tables of PostScript, outline and general fonts by index, so those
    // must be complete before. Information stays empty until a header is read.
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
            if (!font.Information)
                sReadCIDSystemInfo(sReadCIDFontHeader(sEnvFontGenInfo[outline.FontIndex].FilePath).text, font);
            sReadAfmGeneralInformation(font.PostScriptIndex);
        } catch (const QRTFontResourceError& error) {
            // A damaged font is reported and left without list names, while the others go on. Its
            // Information may still be empty, so the lines below mustn't be reached.
            sReportDamage(outline.FontIndex, error);
            continue;
        }
        const std::string& name = outline.Header->PostScriptName;
        sFillListNames(*outline.Header, name.empty() ? font.Information->CIDFontName : name, false);
    }
}
