#pragma once

#include "fonts/sfnt/FontBytes.h"
#include "system/MappedFile.h"
#include "system/QRTResult.h"

#include <cstdio>
#include <memory>
#include <mutex>
#include <vector>

namespace QRTInternal {

/// One face of a TrueType or OpenType file or of a collection: the directory of its tables. Their bytes stay where they
/// are as long as the face lives. Any number of threads may ask it.
class SfntFace
{
public:
    /// `offset` is where the face's directory begins: 0, or the place that a collection's header gives. Never null; a
    /// file that cannot be read has no tables. What happens to the file later doesn't matter.
    static std::unique_ptr<SfntFace> Open(const char* path, std::uint32_t offset = 0);

    /// For a moment: works on a file that the caller opened, who may close it at once. Nobody may shorten it meanwhile.
    explicit SfntFace(std::FILE* file, std::uint32_t offset = 0);

    bool IsReadable() const { return !_tables.empty(); }

    /// Tags are compared by their letters and digits up to the first other character, whatever their case: "CFF" finds
    /// the table "CFF ". The first match counts.
    bool HasTable(const char* tag) const { return FindTable(tag) != nullptr; }
    FontBytes GetTable(const char* tag) const; ///< empty when the face has none

    /// The place of a table in the file, as its directory gives it. E_FAIL, both 0: there is none.
    HRESULT GetTableEntry(const char* tag, std::uint32_t& offset, std::uint32_t& length) const;

    /// The glyph of a character by the font's Unicode map, else by its symbol map (which 0x20 to 0xFF reach as well as
    /// 0xF020 to 0xF0FF). A character in none of the map's ranges has glyph 0; `glyph` stays as it is when the font has
    /// no such map or a range names no glyph. E_FAIL: the map cannot be read.
    HRESULT GetGlyphIndex(char16_t code, int& glyph) const;

    /// The same for the codes from `first` to one below `last`, stored at their codes. Codes in no range stay untouched.
    HRESULT GetAllGlyphIndices(int* glyphs, char16_t first, char16_t last) const;

    int GetGlyphCount() const; ///< 0: the face does not tell

    /// A glyph's record in "glyf", empty for one without an outline. E_FAIL: the tables that lead there are damaged.
    HRESULT GetGlyphRecord(int glyph, FontBytes& record) const;

    bool HasMetrics(bool vertical = false) const;

    /// Advance width (or height) of a glyph; glyphs past the table's long entries share the last one's. 0: no metrics.
    int GetAdvance(int glyph, bool vertical = false) const;
    int GetSideBearing(int glyph, bool vertical = false) const;

private:
    struct Table
    {
        std::uint32_t tag; // as a number, see HasTable
        std::uint32_t offset, length;
    };
    /// A range of characters of the font's 16-bit map.
    struct Segment
    {
        int first, last;
        int delta;  // from a character to its glyph
        int offset; // if not 0: to the first character's place in the list of glyphs, in bytes
    };
    struct CharacterMap
    {
        int Lower(int code) const; // of a symbol map: to 0x20 and on, where its segments begin then
        const Segment* FindSegment(int code) const;
        HRESULT GetGlyph(const Segment& segment, int code, int& glyph) const;

        bool isBroken = false, isSorted = true;
        int shift = 0; // of a symbol map: from its place at 0xF020 to 0x20, in 16 bits
        std::vector<Segment> segments;
        FontBytes offsets; // of the segments; the list of glyphs follows
    };

    SfntFace(MappedFile file, std::uint32_t offset);
    const Table* FindTable(const char* tag) const;
    int GetMetricCount(bool vertical) const;
    const CharacterMap& GetCharacterMap() const;
    static CharacterMap ReadCharacterMap(FontBytes cmap);

    MappedFile _file;
    FontBytes _bytes; // of the file
    std::vector<Table> _tables;
    mutable std::once_flag _isMapRead;
    mutable CharacterMap _map;
};

} // namespace QRTInternal
