/*
 * Reads the table directory of one face in a TrueType or OpenType file and answers questions about
 * characters, glyph outlines and metrics from its tables. A table is read from the file when it is
 * first asked for and then kept, and the character map is likewise worked out once. These caches
 * are filled without a lock inside const functions, so threads that share a face must take turns.
 * Characters go through GetCharacterMap to a segment and from there to a glyph number, which
 * GetGlyphRecord and the metrics functions take.
 */
#include "fonts/SfntFace.h"

#include "system/QRTFiles.h"

#include <algorithm>

namespace QRTInternal {

namespace {

constexpr int HeaderSize = 12, RecordSize = 16; // of the table directory

/// The number that a tag's leading letters and digits spell in base 36.
std::uint32_t ToNumber(const char* tag)
{
    // Case does not count, and the first other character ends the number: "OS/2" gives 24 * 36 +
    // 28 = 892, from "OS" alone. Four characters stay below 36 to the fourth power, so nothing
    // overflows.
    std::uint32_t number = 0;
    for (int i = 0; i < 4; ++i) {
        const char c = tag[i];
        if (c >= '0' && c <= '9')
            number = number * 36 + (c - '0');
        else if ((c | 0x20) >= 'a' && (c | 0x20) <= 'z')
            number = number * 36 + ((c | 0x20) - 'a' + 10);
        else
            break;
    }
    return number;
}

std::size_t ReadAt(std::FILE* file, std::uint64_t offset, std::uint8_t* bytes, std::size_t count)
{
    // The result can be less than `count` at the end of the file, so callers must compare or keep
    // it.
    if (std::fseek(file, static_cast<long>(offset), SEEK_SET) != 0)
        return 0;
    return std::fread(bytes, 1, count, file);
}

struct FileCloser
{
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using OpenFile = std::unique_ptr<std::FILE, FileCloser>;

} // namespace

std::unique_ptr<SfntFace> SfntFace::Open(const char* path, std::uint32_t offset)
{
    // The result is never null: a file that cannot be opened gives a face without tables. The file
    // is closed again after the directory is read, and GetTable reopens it by the path.
    auto face = std::make_unique<SfntFace>(nullptr);
    face->_path = path ? path : "";
    if (const OpenFile file{QRTOpenFile(face->_path.c_str(), "rb")})
        face->ReadDirectory(file.get(), offset);
    return face;
}

// The file stays the caller's. It is not closed here and must remain open as long as tables may
// still be read.
SfntFace::SfntFace(std::FILE* file, std::uint32_t offset) : _file(file)
{
    if (file)
        ReadDirectory(file, offset);
}

void SfntFace::ReadDirectory(std::FILE* file, std::uint32_t offset)
{
    std::uint8_t header[HeaderSize];
    if (ReadAt(file, offset, header, HeaderSize) != HeaderSize)
        return;
    std::vector<std::uint8_t> records(FontBytes(header, HeaderSize).U16(4) * RecordSize);
    // The records follow the header directly, so no seek is needed. If the file ends early, the
    // complete records still count.
    records.resize(std::fread(records.data(), 1, records.size(), file));

    const FontBytes bytes(records.data(), records.size());
    for (std::size_t at = 0; bytes.Has(at, RecordSize); at += RecordSize) {
        const char* tag = reinterpret_cast<const char*>(bytes.Data() + at);
        // The checksum at byte 4 is passed over. The null pointer means that the table has not
        // been read yet.
        _tables.push_back({ToNumber(tag), bytes.U32(at + 8), bytes.U32(at + 12), nullptr, 0});
    }
}

const SfntFace::Table* SfntFace::FindTable(const char* tag) const
{
    const std::uint32_t number = ToNumber(tag);
    const auto found = std::ranges::find(_tables, number, &Table::tag);
    // Of several tables with the same number the first one counts.
    return found != _tables.end() ? &*found : nullptr;
}

HRESULT SfntFace::GetTableEntry(const char* tag, std::uint32_t& offset, std::uint32_t& length) const
{
    const Table* table = tag ? FindTable(tag) : nullptr;
    // Both outputs are 0 when the table is not found. A null tag is allowed here, but not in
    // GetTable.
    offset = table ? table->offset : 0;
    length = table ? table->length : 0;
    return table ? S_OK : E_FAIL;
}

FontBytes SfntFace::GetTable(const char* tag) const
{
    const Table* table = FindTable(tag);
    if (!table)
        return {};
    if (!table->bytes) {
        // Declared outside the block below so that a file opened here stays open until the table
        // is read.
        OpenFile own;
        std::FILE* file = _file;
        if (!file) {
            own.reset(QRTOpenFile(_path.c_str(), "rb"));
            file = own.get();
        }
        // The directory's word for the length counts only as far as the file goes.
        long end = 0;
        if (file && std::fseek(file, 0, SEEK_END) == 0)
            end = std::ftell(file);
        const std::uint64_t left = end > static_cast<std::int64_t>(table->offset) ? end - table->offset : 0;
        // A table at 1000 with a stated length of 500 in a file of 1200 bytes gets 200 bytes.
        const std::size_t size = std::min<std::uint64_t>(table->length, left);
        // Even a size of 0 leaves a pointer that is not null, so a table that could not be read is
        // not tried again.
        table->bytes = std::make_unique_for_overwrite<std::uint8_t[]>(size);
        table->size = size ? ReadAt(file, table->offset, table->bytes.get(), size) : 0;
    }
    return {table->bytes.get(), table->size};
}

const SfntFace::CharacterMap& SfntFace::GetCharacterMap() const
{
    constexpr int Windows = 3, Symbol = 0, Unicode = 1, SegmentMap = 4;
    if (_map.isRead)
        return _map;
    // Set before anything can fail, so that a broken map is also examined only once.
    _map.isRead = true;

    const FontBytes cmap = GetTable("cmap");
    const int records = cmap.U16(2);
    if (cmap.IsEmpty() || !cmap.Has(4, std::uint64_t{8} * records)) {
        _map.isBroken = true;
        return _map;
    }
    FontBytes segments; // the last fitting record counts
    for (int i = 0; i < records; ++i) {
        const int at = 4 + 8 * i, encoding = cmap.U16(at + 2);
        if (cmap.U16(at) == Windows && (encoding == Unicode || encoding == Symbol)) {
            segments = cmap.From(cmap.U32(at + 4));
            _map.shift = encoding == Symbol ? 0x1000 : 0;
            // Each fitting record overwrites the verdict on the one before, so a broken record
            // does no harm if a good one follows.
            _map.isBroken = !segments.Has(0, 16);
        }
    }
    // A map without a fitting record or in another format is not broken, only empty; GetGlyphIndex
    // then succeeds and leaves the glyph number alone.
    if (segments.IsEmpty() || _map.isBroken || segments.U16(0) != SegmentMap)
        return _map;

    const int count = segments.U16(6) / 2;
    // Four lists of two bytes per segment, and two bytes of padding behind the first list. With 3
    // segments the lists begin at 14, 22, 28 and 34.
    if (!segments.Has(14, std::uint64_t{8} * count + 2)) {
        _map.isBroken = true;
        return _map;
    }
    // Four lists: last characters, first characters, differences, offsets. A symbol map lies at 0xF020 to 0xF0FF; its
    // characters are compared as if it began at 0x20.
    const int size = 2 * count, shift = _map.shift;
    _map.offsets = segments.From(16 + 3 * size);
    _map.segments.reserve(count);
    for (int at = 14; at < 14 + size; at += 2) {
        // Adding 0x1000 within 16 bits moves a symbol character from 0xF020 to 0x0020.
        const Segment segment{(segments.U16(at + size + 2) + shift) & 0xFFFF, (segments.U16(at) + shift) & 0xFFFF,
                              segments.U16(at + 2 * size + 2), segments.U16(at + 3 * size + 2)};
        // One segment that does not begin after the end of its predecessor rules out the binary
        // search in FindSegment.
        _map.isSorted &= _map.segments.empty() || _map.segments.back().last < segment.first;
        _map.segments.push_back(segment);
    }
    return _map;
}

int SfntFace::CharacterMap::Lower(int code) const
{
    // In a symbol map, 0xF041 and 0x41 thus lead to the same glyph.
    return shift && code >= 0xF020 && code <= 0xF0FF ? code - 0xF000 : code;
}

/// The first segment with the lowered code, or null.
const SfntFace::Segment* SfntFace::CharacterMap::FindSegment(int code) const
{
    // The binary search finds the first segment that ends at or after the code; the check of its
    // beginning then rejects gaps. With 0x20 to 0x7E and 0xA0 to 0xFF, the code 0x90 meets the
    // second segment and gives null.
    const auto found =
        isSorted ? std::ranges::lower_bound(segments, code, {}, &Segment::last)
                 : std::ranges::find_if(segments, [&](const Segment& s) { return s.first <= code && code <= s.last; });
    return found != segments.end() && found->first <= code ? &*found : nullptr;
}

HRESULT SfntFace::CharacterMap::GetGlyph(const Segment& segment, int code, int& glyph) const
{
    if (segment.offset == 0) {
        // The difference applies to the character as the file has it, so the shift is taken back:
        // 0x41 - 0x1000 is 0xF041 in 16 bits.
        glyph = (code - shift + segment.delta) & 0xFFFF;
        return S_OK;
    }
    // `segment` must be the element of `segments` itself, not a copy, since its place is worked
    // out from its address. An offset counts in bytes from its own word: for place 1, offset 4 and
    // the third character, 2 + 4 + 4 = 10.
    const std::size_t place = &segment - segments.data(); // from where the offset counts
    const std::size_t at = 2 * place + segment.offset + 2 * (code - segment.first);
    if (!offsets.Has(at, 2))
        return E_FAIL;
    // A stored 0 means that there is no glyph. The difference is not added to it, and `glyph`
    // keeps its former value.
    if (const int value = offsets.U16(at))
        glyph = (value + segment.delta) & 0xFFFF;
    return S_OK;
}

HRESULT SfntFace::GetGlyphIndex(char16_t code, int& glyph) const
{
    const CharacterMap& map = GetCharacterMap();
    if (map.isBroken)
        return E_FAIL;
    if (map.segments.empty())
        return S_OK;
    const int lowered = map.Lower(code);
    if (const Segment* segment = map.FindSegment(lowered))
        return map.GetGlyph(*segment, lowered, glyph);
    glyph = 0;
    return S_OK;
}

HRESULT SfntFace::GetAllGlyphIndices(int* glyphs, char16_t first, char16_t last) const
{
    const CharacterMap& map = GetCharacterMap();
    if (!glyphs || map.isBroken)
        return E_FAIL;
    // The segment only moves forward, which saves a search per character but relies on rising
    // segments and codes. `last` itself is not looked up.
    auto segment = map.segments.begin(); // both run upwards
    for (int code = first; code < last; ++code) {
        const int lowered = map.Lower(code);
        while (segment != map.segments.end() && segment->last < lowered)
            ++segment;
        if (segment == map.segments.end())
            break;
        if (segment->first > lowered)
            continue;
        // The array is indexed by the lowered code, not by the distance from `first`, and must
        // reach that far. Characters without a glyph leave their element as it was.
        if (const HRESULT result = map.GetGlyph(*segment, lowered, glyphs[lowered]); FAILED(result))
            return result;
    }
    return S_OK;
}

int SfntFace::GetGlyphCount() const
{
    return GetTable("maxp").U16(4);
}

HRESULT SfntFace::GetGlyphRecord(int glyph, FontBytes& record) const
{
    record = {};
    const FontBytes places = GetTable("loca"), outlines = GetTable("glyf");
    const int format = GetTable("head").S16(50);
    const int size = format == 1 ? 4 : 2; // of a place; the next glyph's ends this one
    // Two places must be there, the glyph's own and the next one, which marks its end.
    if (glyph < 0 || format < 0 || format > 1 || !places.Has(std::uint64_t(size) * glyph, 2 * size))
        return E_FAIL;
    // The short format stores half the offset: 50 and 80 stand for the bytes 100 to 160. Equal
    // places give an empty record and success.
    const std::uint32_t begin = format ? places.U32(4 * glyph) : 2 * places.U16(2 * glyph);
    const std::uint32_t end = format ? places.U32(4 * glyph + 4) : 2 * places.U16(2 * glyph + 2);
    if (end < begin || !outlines.Has(begin, end - begin))
        return E_FAIL;
    record = outlines.Part(begin, end - begin);
    return S_OK;
}

bool SfntFace::HasMetrics(bool vertical) const
{
    return GetTable(vertical ? "vhea" : "hhea").U16(34) > 0 && !GetTable(vertical ? "vmtx" : "hmtx").IsEmpty();
}

int SfntFace::GetAdvance(int glyph, bool vertical) const
{
    const int entries = GetTable(vertical ? "vhea" : "hhea").U16(34);
    // Glyphs beyond the last entry share its advance: with 3 entries, glyph 10 reads entry 2 at
    // byte 8.
    return glyph < 0 || entries == 0 ? 0 : GetTable(vertical ? "vmtx" : "hmtx").U16(4 * std::min(glyph, entries - 1));
}

int SfntFace::GetSideBearing(int glyph, bool vertical) const
{
    const int entries = GetTable(vertical ? "vhea" : "hhea").U16(34);
    const FontBytes metrics = GetTable(vertical ? "vmtx" : "hmtx");
    if (glyph < 0 || entries == 0)
        return 0;
    // Entries hold an advance and a bearing, four bytes together; behind them only bearings
    // follow. With 3 entries, glyph 5 has its bearing at 12 + 4 = 16.
    return glyph < entries ? metrics.S16(4 * glyph + 2) : metrics.S16(4 * entries + 2 * (glyph - entries));
}

} // namespace QRTInternal
