// Adjustments between neighbouring characters: the table of pairs "kern", and the positioning rules "GPOS".

#include "fonts/QRTOpenTypeFont.h"
#include "fonts/SfntFace.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

// Both ends belong to the range. Tags have exactly four characters, padded with spaces, because
// HasTag compares four bytes.
struct ScriptRange
{
    char16_t first, last;
    const char* tag;
};
constexpr ScriptRange scripts[] = {
    {0x0000, 0x02AF, "latn"}, {0x0370, 0x03FF, "grek"}, {0x0400, 0x052F, "cyrl"}, {0x0530, 0x058F, "armn"},
    {0x0590, 0x05FF, "hebr"}, {0x0600, 0x06FF, "arab"}, {0x0700, 0x074F, "syrc"}, {0x0780, 0x07BF, "thaa"},
    {0x0900, 0x097F, "deva"}, {0x0980, 0x09FF, "beng"}, {0x0A00, 0x0A7F, "guru"}, {0x0A80, 0x0AFF, "gujr"},
    {0x0B00, 0x0B7F, "orya"}, {0x0B80, 0x0BFF, "taml"}, {0x0C00, 0x0C7F, "telu"}, {0x0C80, 0x0CFF, "knda"},
    {0x0D00, 0x0D7F, "mlym"}, {0x0D80, 0x0DFF, "sinh"}, {0x0E00, 0x0E7F, "thai"}, {0x0E80, 0x0EFF, "lao "},
    {0x0F00, 0x0FFF, "tibt"}, {0x1000, 0x109F, "mymr"}, {0x10A0, 0x10FF, "geor"}, {0x1100, 0x11FF, "jamo"},
    {0x1200, 0x137F, "ethi"}, {0x13A0, 0x13FF, "cher"}, {0x1400, 0x167F, "cans"}, {0x1680, 0x169F, "ogam"},
    {0x16A0, 0x16FF, "runr"}, {0x1780, 0x17FF, "khmr"}, {0x1800, 0x18AF, "mong"}, {0x1E00, 0x1EFF, "latn"},
    {0x1F00, 0x1FFF, "grek"}, {0x2800, 0x28FF, "brai"}, {0x3040, 0x30FF, "kana"}, {0x3100, 0x312F, "bopo"},
    {0x4E00, 0x9FAF, "hani"}, {0xA000, 0xA4CF, "yi  "}, {0xAC00, 0xD7AF, "hang"}};

bool HasTag(const FontBytes& record, const char* tag)
{
    // The length is checked first, so a record cut off by the end of its table matches no tag.
    return record.Has(0, 4) && std::memcmp(record.Data(), tag, 4) == 0;
}

/// The first of ascending records whose number at `place` reaches the key, or an empty one.
FontBytes FindRecord(const FontBytes& records, int count, int size, int place, int key, int* position = nullptr)
{
    // A binary search for the lower bound. The count comes from the font, so it is limited to the
    // records that fit into the bytes at hand.
    int low = 0, high = std::min<int>(count, static_cast<int>(records.Size() / size));
    const int end = high;
    while (low < high) {
        const int middle = (low + high) / 2;
        if (records.U16(middle * size + place) < key)
            low = middle + 1;
        else
            high = middle;
    }
    if (position)
        *position = low;
    // The record found may have a larger number than the key, so callers compare it themselves.
    return low < end ? records.Part(low * size, size) : FontBytes{};
}

/// The place of a glyph in a coverage table, or -1.
int GetCoverage(const FontBytes& table, int glyph)
{
    enum { Glyphs = 1, Ranges = 2 }; // a range: first glyph, last glyph, place of the first
    const int format = table.U16(0), count = table.U16(2);
    int position = -1;
    if (format == Glyphs) {
        // The place is the index in the sorted list: in 5, 9, 12 glyph 9 has place 1.
        const FontBytes found = FindRecord(table.From(4), count, 2, 0, glyph, &position);
        return !found.IsEmpty() && found.U16(0) == glyph ? position : -1;
    }
    // Searching by the last glyph finds the only range that could hold the glyph; its first glyph
    // decides. For ranges 10-20 and 30-40, glyph 25 finds the second and fails, while glyph 33
    // gets the place of 30 plus 3.
    const FontBytes range = format == Ranges ? FindRecord(table.From(4), count, 6, 2, glyph) : FontBytes{};
    return !range.IsEmpty() && range.U16(0) <= glyph ? range.U16(4) + glyph - range.U16(0) : -1;
}

int GetValueSize(unsigned format)
{
    // Two bytes for each bit set, device tables included, so that the step from record to record
    // is right even where AddValue skips a part.
    return 2 * std::popcount(format);
}

/// A value record has a number for each bit of its format: placement x and y, advance x and y, then device tables.
void AddValue(const FontBytes& record, unsigned format, GPOSInfo& info)
{
    int at = 0;
    // Only present numbers take up space. Format 5 has x placement at byte 0 and x advance at byte
    // 2, and both go into XAdjust. Values are added, so several rules for one pair sum up.
    for (int bit = 0; bit < 4; ++bit)
        if (format >> bit & 1) {
            (bit % 2 ? info.YAdjust : info.XAdjust) += record.S16(at);
            at += 2;
        }
}

/// Walks the positioning rules for one pair of glyphs.
class Positioning
{
public:
    // The results are held by reference and must outlive this object.
    Positioning(int first, int second, GPOSInfo& firstInfo, GPOSInfo& secondInfo)
        : _first(first), _second(second), _firstInfo(firstInfo), _secondInfo(secondInfo)
    {}

    bool HasKerning() const { return _hasKerning; }

    void ApplyFeature(const FontBytes& feature, const FontBytes& lookups, bool isKerning)
    {
        // A feature lists indices into the lookup list, starting at byte 4; an index past the end
        // of that list is skipped.
        for (int i = 0; i < feature.U16(2) && _stepsLeft > 0; ++i) {
            const int index = feature.U16(4 + 2 * i);
            if (index < lookups.U16(0))
                ApplyLookup(lookups.From(lookups.U16(2 + 2 * index)), isKerning);
        }
    }

private:
    void ApplyLookup(const FontBytes& lookup, bool isKerning)
    {
        enum { Single = 1, Pair = 2 };
        const int type = lookup.U16(0), count = lookup.U16(4);
        --_stepsLeft;
        // The first subtable that applies ends the lookup; later ones are alternatives. Each one
        // that does not apply costs a step, and the budget is shared by all features of the pair.
        for (int i = 0; i < count && _stepsLeft > 0; ++i, --_stepsLeft) {
            const FontBytes rule = lookup.From(lookup.U16(6 + 2 * i));
            if (type == Single && ApplySingle(rule))
                return;
            if (type == Pair && ApplyPair(rule)) {
                // Only a pair rule from a "kern" feature counts as kerning; single adjustments
                // change the first glyph but leave this unset.
                _hasKerning |= isKerning;
                return;
            }
        }
    }

    bool ApplySingle(const FontBytes& rule)
    {
        const int covered = GetCoverage(rule.From(rule.U16(2)), _first);
        const unsigned format = rule.U16(4);
        if (covered < 0)
            return false;
        // Format 1 has one value for all covered glyphs, format 2 one for each place in the
        // coverage. With values of 2 bytes, place 3 is read at 8 + 3 * 2 = 14.
        if (rule.U16(0) == 1)
            AddValue(rule.From(6), format, _firstInfo);
        else if (rule.U16(0) == 2 && covered < rule.U16(6))
            AddValue(rule.From(8 + covered * GetValueSize(format)), format, _firstInfo);
        else
            return false;
        return true;
    }

    /// Only rules for single pairs; fonts with rules for classes are kerned by their table of pairs.
    bool ApplyPair(const FontBytes& rule)
    {
        // Another format counts as not covered, so the lookup goes on to its next subtable.
        const int covered = rule.U16(0) == 1 ? GetCoverage(rule.From(rule.U16(2)), _first) : -1;
        if (covered < 0 || covered >= rule.U16(8))
            return false;
        const unsigned firstFormat = rule.U16(4), secondFormat = rule.U16(6);
        // A pair is the second glyph and then both values. With only x advance for the first
        // glyph, format 4, and format 0 for the second, that makes 2 + 2 + 0 = 4 bytes.
        const int firstSize = GetValueSize(firstFormat), size = 2 + firstSize + GetValueSize(secondFormat);
        const FontBytes pairs = rule.From(rule.U16(10 + 2 * covered));
        const FontBytes pair = FindRecord(pairs.From(2), pairs.U16(0), size, 0, _second);
        if (pair.IsEmpty() || pair.U16(0) != _second)
            return false;
        AddValue(pair.From(2), firstFormat, _firstInfo);
        AddValue(pair.From(2 + firstSize), secondFormat, _secondInfo);
        return true;
    }

    const int _first, _second;
    GPOSInfo &_firstInfo, &_secondInfo;
    bool _hasKerning = false;
    int _stepsLeft = 10000; // more than any font needs; a damaged one would never end
};

HRESULT ReadPairs(const SfntFace& face, std::vector<KernPairRecord>& pairs)
{
    constexpr int Header = 4, SubtableHeader = 14, PairSize = 6;
    const FontBytes table = face.GetTable("kern").From(Header); // only the first subtable
    if (!table.Has(0, SubtableHeader))
        return E_FAIL;
    const int count = table.U16(6);
    for (int i = 0; i < count; ++i) {
        const FontBytes pair = table.From(SubtableHeader + i * PairSize);
        // Pairs read before the table broke off stay in the list, although the result is a
        // failure.
        if (!pair.Has(0, PairSize))
            return E_FAIL;
        pairs.push_back({pair.U16(0), pair.U16(2), pair.S16(4)});
    }
    return S_OK;
}

bool IsBefore(const KernPairRecord& a, const KernPairRecord& b)
{
    // Orders by left glyph, then right. Sorting and searching must share this order, or the search
    // misses pairs.
    return a.Left != b.Left ? a.Left < b.Left : a.Right < b.Right;
}

} // namespace

HRESULT QRTOpenTypeFont::ReadKernTable(std::FILE* file, std::vector<KernPairRecord>& pairs, std::uint32_t faceOffset)
{
    // Appends the pairs in the order of the file; only GetKerningValue sorts its own copy.
    return ReadPairs(SfntFace(file, faceOffset), pairs);
}

int QRTOpenTypeFont::GetKerningValue(char16_t first, char16_t second)
{
    if (!_KernPairsRead) {
        // Set before reading, so a font without usable pairs is not read again at each call.
        _KernPairsRead = true;
        // The result is ignored on purpose of the lookup below: whatever pairs were read are used,
        // and an empty list means 0.
        ReadPairs(*_Face, _KernPairs);
        std::ranges::stable_sort(_KernPairs, IsBefore); // the first of equal pairs counts
    }
    if (_KernPairs.empty())
        return 0;
    int left = 0, right = 0;
    _Face->GetGlyphIndex(first, left);
    _Face->GetGlyphIndex(second, right);
    const KernPairRecord wanted{static_cast<std::uint32_t>(left), static_cast<std::uint32_t>(right), 0};
    const auto found = std::ranges::lower_bound(_KernPairs, wanted, IsBefore);
    // The search returns the first pair not before the wanted one. With (5,7) and (5,9) stored,
    // (5,8) finds (5,9), which the second test rejects, so the result is 0.
    return found != _KernPairs.end() && !IsBefore(wanted, *found) ? found->Value : 0;
}

const char* QRTOpenTypeFont::GetCharScript(char16_t code)
{
    for (const ScriptRange& range : scripts)
        if (range.first <= code && code <= range.last)
            return range.tag;
    // For characters outside all ranges, such as 0x2010.
    return "DFLT";
}

HRESULT QRTOpenTypeFont::GetGPOSInfo(char16_t first, char16_t second, GPOSInfo& firstInfo, GPOSInfo& secondInfo)
{
    // The header takes 10 bytes, with the offsets of scripts, features and lookups at bytes 4, 6
    // and 8. Further down, each offset counts from the start of the table that holds it.
    const FontBytes rules = _Face->GetTable("GPOS");
    if (!rules.Has(0, 10))
        return E_FAIL;
    const FontBytes scriptList = rules.From(rules.U16(4)), features = rules.From(rules.U16(6));
    const FontBytes lookups = rules.From(rules.U16(8));

    // The first character alone chooses the script, also when the second belongs to another one.
    const char* wanted = GetCharScript(first);
    FontBytes script;
    for (int i = 0; i < scriptList.U16(0) && script.IsEmpty(); ++i) {
        const FontBytes record = scriptList.From(2 + 6 * i);
        if (HasTag(record, wanted) && record.U16(4) != 0)
            script = scriptList.From(record.U16(4));
    }
    if (script.IsEmpty()) { // such characters stand as they are
        firstInfo = secondInfo = {};
        return S_OK;
    }
    // An offset of 0 means that the script has no default language, and no other language is
    // tried.
    if (script.U16(0) == 0)
        return E_FAIL;
    const FontBytes language = script.From(script.U16(0)); // the default one

    int glyphs[2] = {};
    _Face->GetGlyphIndex(first, glyphs[0]);
    _Face->GetGlyphIndex(second, glyphs[1]);
    Positioning positioning(glyphs[0], glyphs[1], firstInfo, secondInfo);
    // The count may promise more indices than the table has bytes for, so each one is checked
    // before it is read.
    for (int i = 0; i < language.U16(4) && language.Has(6 + 2 * i, 2); ++i) {
        const int index = language.U16(6 + 2 * i);
        const FontBytes feature = features.From(2 + 6 * index);
        const bool isKerning = HasTag(feature, "kern");
        // The record was taken before its index was checked, so this test must pass before its
        // offset is followed.
        if (index < features.U16(0) && (isKerning || HasTag(feature, "halt") || HasTag(feature, "palt")))
            positioning.ApplyFeature(features.From(feature.U16(4)), lookups, isKerning);
    }
    // Failure means that no pair rule for kerning applied. Adjustments from "halt" or "palt" may
    // still have been added to the two results.
    return positioning.HasKerning() ? S_OK : E_FAIL;
}
