/*
 * Reads the table directory of one face and answers from it what glyph a character has, where that
 * glyph's outline lies and how wide it is. The constructor keeps just the tag, offset and length
 * of each table; queries look their table up again and read its fields in place. The character map
 * is the exception: the first lookup parses it into segments, which later lookups share. A glyph
 * index found there is what GetGlyphRecord, GetAdvance and GetSideBearing take.
 */
#include "fonts/sfnt/SfntFace.h"

#include "fonts/sfnt/SfntFields.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

using namespace SfntFields;

namespace {

/// The number that a tag's leading letters and digits spell in base 36.
std::uint32_t ToNumber(const char* tag)
{
    // "CFF " stops at the space and gives 12 * 1296 + 15 * 36 + 15 = 16107, the same as "CFF";
    // "OS/2" stops at the slash and gives 24 * 36 + 28 = 892.
    std::uint32_t number = 0;
    for (int i = 0; i < 4; ++i) {
        // The terminator of a tag shorter than four characters ends the loop too, so nothing
        // behind it is read.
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

} // namespace

std::unique_ptr<SfntFace> SfntFace::Open(const char* path, std::uint32_t offset)
{
    // The constructor is private, which rules out std::make_unique.
    return std::unique_ptr<SfntFace>(new SfntFace(MappedFile::Copy(path), offset));
}

SfntFace::SfntFace(std::FILE* file, std::uint32_t offset) : SfntFace(MappedFile(file), offset) {}

// Members are initialized in the order of their declaration, so _file has to stay declared before
// _bytes, which is taken from it.
SfntFace::SfntFace(MappedFile file, std::uint32_t offset) : _file(std::move(file)), _bytes(_file.GetBytes())
{
    const FontBytes directory = _bytes.From(offset);
    const int count = directory.U16(Directory::TableCount);
    for (int i = 0; i < count; ++i) {
        const FontBytes record = directory.Part(Directory::Records + i * DirectoryRecord::Size, DirectoryRecord::Size);
        // A directory that is cut short keeps the tables listed up to there.
        if (!record.Has(0, DirectoryRecord::Size))
            break;
        const char* tag = reinterpret_cast<const char*>(record.Data());
        _tables.push_back({ToNumber(tag), record.U32(DirectoryRecord::Offset), record.U32(DirectoryRecord::Length)});
    }
}

const SfntFace::Table* SfntFace::FindTable(const char* tag) const
{
    const std::uint32_t number = ToNumber(tag);
    const auto found = std::ranges::find(_tables, number, &Table::tag);
    // The pointer stays valid because _tables does not change after construction.
    return found != _tables.end() ? &*found : nullptr;
}

HRESULT SfntFace::GetTableEntry(const char* tag, std::uint32_t& offset, std::uint32_t& length) const
{
    const Table* table = tag ? FindTable(tag) : nullptr;
    offset = table ? table->offset : 0;
    length = table ? table->length : 0;
    return table ? S_OK : E_FAIL;
}

FontBytes SfntFace::GetTable(const char* tag) const
{
    const Table* table = FindTable(tag);
    // Table offsets count from the beginning of the file, even for a face inside a collection,
    // hence _bytes and not the directory's part.
    return table ? _bytes.Part(table->offset, table->length) : FontBytes{};
}

const SfntFace::CharacterMap& SfntFace::GetCharacterMap() const
{
    // Threads that come during the first call wait for it. Afterwards _map no longer changes, so
    // the reference can be read without a lock.
    std::call_once(_isMapRead, [this] { _map = ReadCharacterMap(GetTable("cmap")); });
    return _map;
}

SfntFace::CharacterMap SfntFace::ReadCharacterMap(FontBytes cmap)
{
    CharacterMap map;
    const int records = cmap.U16(Cmap::Count);
    map.isBroken = cmap.IsEmpty() || !cmap.Has(Cmap::Records, std::uint64_t{CmapRecord::Size} * records);
    if (map.isBroken)
        return map;
    FontBytes segments; // the last fitting record counts
    for (int i = 0; i < records; ++i) {
        const FontBytes record = cmap.From(Cmap::Records + i * CmapRecord::Size);
        const int encoding = record.U16(CmapRecord::Encoding);
        if (record.U16(CmapRecord::Platform) == Windows &&
            (encoding == CmapRecord::Unicode || encoding == CmapRecord::Symbol)) {
            segments = cmap.From(record.U32(CmapRecord::Offset));
            // Adding 0x1000 in 16 bits takes 0xF020 to 0x0020, as 0xF020 + 0x1000 = 0x10020 loses
            // its top bit.
            map.shift = encoding == CmapRecord::Symbol ? 0x1000 : 0;
            map.isBroken = !segments.Has(0, SegmentMap::Lists + SegmentMap::Gap);
        }
    }
    // Without a fitting record, or with one of another format, the map has no segments but is not
    // broken: GetGlyphIndex then succeeds and leaves the glyph as it was.
    if (map.isBroken || segments.IsEmpty() || segments.U16(SegmentMap::Format) != SegmentMap::Segments)
        return map;

    // The field already counts bytes, two for each segment: three segments give 6, and the four
    // lists with their gap need 4 * 6 + 2 = 26 bytes. An odd last byte is dropped so that the loop
    // reads whole entries.
    const int size = segments.U16(SegmentMap::DoubleCount) & ~1; // of each list
    map.isBroken = !segments.Has(SegmentMap::Lists, std::uint64_t{4} * size + SegmentMap::Gap);
    if (map.isBroken)
        return map;
    // A symbol map lies at 0xF020 to 0xF0FF; its characters are compared as if it began at 0x20.
    const FontBytes lasts = segments.From(SegmentMap::Lists), firsts = lasts.From(size + SegmentMap::Gap),
                    deltas = firsts.From(size);
    // Not cut at the end of the list, because GetGlyph reaches the glyph list behind it through
    // the same bytes.
    map.offsets = deltas.From(size);
    map.segments.reserve(size / 2);
    for (int at = 0; at < size; at += 2) {
        const Segment segment{(firsts.U16(at) + map.shift) & 0xFFFF, (lasts.U16(at) + map.shift) & 0xFFFF,
                              deltas.U16(at), map.offsets.U16(at)};
        // One range that overlaps or precedes its forerunner is enough to make FindSegment search
        // one by one.
        map.isSorted &= map.segments.empty() || map.segments.back().last < segment.first;
        map.segments.push_back(segment);
    }
    return map;
}

int SfntFace::CharacterMap::Lower(int code) const
{
    // In a symbol map 0xF041 becomes 0x41, while 0x41 itself stays, so both reach the same glyph.
    return shift && code >= 0xF020 && code <= 0xF0FF ? code - 0xF000 : code;
}

/// The first segment with the lowered code, or null.
const SfntFace::Segment* SfntFace::CharacterMap::FindSegment(int code) const
{
    // The binary search finds the first range that does not end before the code, which may still
    // begin after it. With ranges 0x20 to 0x7E and 0xA0 to 0xFF, code 0x90 finds the second, and
    // the test of `first` below turns that into null.
    const auto found =
        isSorted ? std::ranges::lower_bound(segments, code, {}, &Segment::last)
                 : std::ranges::find_if(segments, [&](const Segment& s) { return s.first <= code && code <= s.last; });
    return found != segments.end() && found->first <= code ? &*found : nullptr;
}

HRESULT SfntFace::CharacterMap::GetGlyph(const Segment& segment, int code, int& glyph) const
{
    if (segment.offset == 0) {
        // Deltas belong to the codes as the file has them, so the shift is taken back first: 0x41
        // - 0x1000 is 0xF041 in 16 bits.
        glyph = (code - shift + segment.delta) & 0xFFFF;
        return S_OK;
    }
    // The index comes from the address, so `segment` must be an element of `segments` and never a
    // copy.
    const std::size_t place = &segment - segments.data(); // from where the offset counts
    // For the third segment with offset 10 and its fourth character, this is 2 * 2 + 10 + 2 * 3 =
    // 20 bytes from the start of the offset list.
    const std::size_t at = 2 * place + segment.offset + 2 * (code - segment.first);
    if (!offsets.Has(at, 2))
        return E_FAIL;
    // An entry of 0 means no glyph and must not get the delta added, which would turn it into some
    // other glyph.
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
    auto segment = map.segments.begin(); // both run upwards
    for (int code = first; code < last; ++code) {
        const int lowered = map.Lower(code);
        while (segment != map.segments.end() && segment->last < lowered)
            ++segment;
        if (segment == map.segments.end())
            break;
        // The code lies in a gap before this segment, which is kept for the codes to come.
        if (segment->first > lowered)
            continue;
        if (const HRESULT result = map.GetGlyph(*segment, lowered, glyphs[lowered]); FAILED(result))
            return result;
    }
    return S_OK;
}

int SfntFace::GetGlyphCount() const
{
    return GetTable("maxp").U16(Maxp::GlyphCount);
}

HRESULT SfntFace::GetGlyphRecord(int glyph, FontBytes& record) const
{
    enum { HalfPlaces = 0, Places = 1 }; // of two and four bytes; the next glyph's ends this one
    // Cleared first, so that the caller has an empty record after a failure.
    record = {};
    const FontBytes places = GetTable("loca"), outlines = GetTable("glyf");
    const int format = GetTable("head").S16(Head::PlaceFormat), size = format == Places ? 4 : 2;
    // Two neighbouring entries must be there, the glyph's own and the next one's. The 64-bit
    // product cannot overflow.
    if (glyph < 0 || (format != HalfPlaces && format != Places) || !places.Has(std::uint64_t(size) * glyph, 2 * size))
        return E_FAIL;
    const FontBytes place = places.From(std::uint64_t(size) * glyph);
    // The short format stores half the offset: entries 50 and 80 stand for bytes 100 to 160, a
    // record of 60 bytes.
    const std::uint32_t begin = format == Places ? place.U32(0) : 2 * place.U16(0),
                        end = format == Places ? place.U32(4) : 2 * place.U16(2);
    // Equal places are no damage; they give the empty record of a glyph without an outline.
    if (end < begin || !outlines.Has(begin, end - begin))
        return E_FAIL;
    record = outlines.Part(begin, end - begin);
    return S_OK;
}

int SfntFace::GetMetricCount(bool vertical) const
{
    return GetTable(vertical ? "vhea" : "hhea").U16(LineHeader::MetricCount);
}

bool SfntFace::HasMetrics(bool vertical) const
{
    return GetMetricCount(vertical) > 0 && !GetTable(vertical ? "vmtx" : "hmtx").IsEmpty();
}

int SfntFace::GetAdvance(int glyph, bool vertical) const
{
    const int count = GetMetricCount(vertical);
    // Without this test a count of 0 would make the index below -1.
    if (glyph < 0 || count == 0)
        return 0;
    // With three long entries, glyph 7 uses the last one, at byte 2 * 4 = 8.
    return GetTable(vertical ? "vmtx" : "hmtx").U16(std::min(glyph, count - 1) * Metric::Size + Metric::Advance);
}

int SfntFace::GetSideBearing(int glyph, bool vertical) const
{
    const int count = GetMetricCount(vertical);
    if (glyph < 0 || count == 0)
        return 0;
    // Behind the long entries follow bare bearings of two bytes: with three long entries, glyph 5
    // has its bearing at 3 * 4 + 2 * 2 = 16.
    return GetTable(vertical ? "vmtx" : "hmtx")
        .S16(glyph < count ? glyph * Metric::Size + Metric::Bearing
                           : count * Metric::Size + (glyph - count) * Metric::BearingSize);
}

} // namespace QRTInternal
