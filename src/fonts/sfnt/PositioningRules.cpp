/*
 * Reads a font's "GPOS" table once and then answers, for two neighbouring glyphs, how far each is
 * moved. The constructor walks from the script to its default language, that language's features
 * and their lookups, where AddLookups keeps the rules it can use. Apply later walks the kept rules
 * in order and finds glyphs by binary search in coverage tables and pair records. Both reading
 * steps draw on one counter, _stepsLeft, which bounds the work on a damaged table.
 */
#include "fonts/sfnt/PositioningRules.h"

#include "fonts/sfnt/QRTOpenTypeFont.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

namespace QRTInternal {

namespace {

enum RuleType { SingleGlyph = 1, PairOfGlyphs = 2 };

// The length check must come first: it keeps memcmp from reading past a record cut off by the
// table's end.
bool HasTag(const FontBytes& record, const char* tag)
{
    return record.Has(0, 4) && std::memcmp(record.Data(), tag, 4) == 0;
}

/// The first of ascending records whose number at `place` reaches the key, or an empty one.
FontBytes FindRecord(const FontBytes& records, int count, int size, int place, int key, int* position = nullptr)
{
    // The count is cut to the whole records that fit: a claimed 100 records of 6 bytes in 60 bytes
    // become 10.
    int low = 0, high = std::min<int>(count, static_cast<int>(records.Size() / size));
    const int end = high;
    while (low < high) {
        const int middle = (low + high) / 2;
        // Keys 3, 7, 9 and a wanted 8 give 9, the first that is not smaller. Callers must
        // therefore compare the record they get with their key.
        if (records.U16(middle * size + place) < key)
            low = middle + 1;
        else
            high = middle;
    }
    if (position)
        *position = low;
    return low < end ? records.Part(low * size, size) : FontBytes{};
}

/// The place of a glyph in a coverage table, or -1.
int GetCoverage(const FontBytes& table, int glyph)
{
    enum { Glyphs = 1, Ranges = 2 }; // a range: first glyph, last glyph, place of the first
    const int format = table.U16(0), count = table.U16(2);
    int position = -1;
    if (format == Glyphs) {
        const FontBytes found = FindRecord(table.From(4), count, 2, 0, glyph, &position);
        return !found.IsEmpty() && found.U16(0) == glyph ? position : -1;
    }
    // Ranges are searched by their last glyph, so the one found may still start after the glyph.
    // For a range 10 to 20 whose first place is 5, glyph 12 gets 5 + 12 - 10 = 7.
    const FontBytes range = format == Ranges ? FindRecord(table.From(4), count, 6, 2, glyph) : FontBytes{};
    return !range.IsEmpty() && range.U16(0) <= glyph ? range.U16(4) + glyph - range.U16(0) : -1;
}

// Two bytes for each set bit, so format 5 takes 4. Bits that AddValue skips count too, or the
// records behind would be read from wrong places.
int GetValueSize(unsigned format)
{
    return 2 * std::popcount(format);
}

/// A value record has a number for each bit of its format: placement x and y, advance x and y, then device tables.
void AddValue(const FontBytes& record, unsigned format, GPOSInfo& info)
{
    // Placement and advance of one axis are added together: format 5 with -20 and -40 changes
    // XAdjust by -60. The reading place moves on only for bits that are set.
    int at = 0;
    for (int bit = 0; bit < 4; ++bit)
        if (format >> bit & 1) {
            (bit % 2 ? info.YAdjust : info.XAdjust) += record.S16(at);
            at += 2;
        }
}

FontBytes FindScript(const FontBytes& scripts, const char* tag)
{
    for (int i = 0; i < scripts.U16(0); ++i) {
        const FontBytes record = scripts.From(2 + 6 * i);
        if (HasTag(record, tag) && record.U16(4) != 0)
            return scripts.From(record.U16(4));
    }
    return {};
}

// A covered glyph ends its lookup, even if the second format holds no value for it. That format
// has one value per covered glyph: with 2-byte values, place 3 is read at 8 + 3 * 2 = 14.
bool ApplySingle(const FontBytes& rule, int glyph, GPOSInfo& info)
{
    const int covered = GetCoverage(rule.From(rule.U16(2)), glyph);
    const unsigned format = rule.U16(4);
    if (covered < 0)
        return false;
    if (rule.U16(0) == 1) // one value for all
        AddValue(rule.From(6), format, info);
    else if (covered < rule.U16(6))
        AddValue(rule.From(8 + covered * GetValueSize(format)), format, info);
    return true;
}

// The first glyph's place selects a list of records sorted by second glyph, each with that glyph
// and two values. On false neither info has changed, so Apply can try the next rule.
bool ApplyPair(const FontBytes& rule, int first, int second, GPOSInfo& firstInfo, GPOSInfo& secondInfo)
{
    const int covered = GetCoverage(rule.From(rule.U16(2)), first);
    if (covered < 0 || covered >= rule.U16(8))
        return false;
    const unsigned firstFormat = rule.U16(4), secondFormat = rule.U16(6);
    const int firstSize = GetValueSize(firstFormat), size = 2 + firstSize + GetValueSize(secondFormat);
    const FontBytes pairs = rule.From(rule.U16(10 + 2 * covered));
    const FontBytes pair = FindRecord(pairs.From(2), pairs.U16(0), size, 0, second);
    if (pair.IsEmpty() || pair.U16(0) != second)
        return false;
    AddValue(pair.From(2), firstFormat, firstInfo);
    AddValue(pair.From(2 + firstSize), secondFormat, secondInfo);
    return true;
}

} // namespace

PositioningRules::PositioningRules(const FontBytes& table, const char* scriptTag)
{
    // A table too short for its header leaves _hasScript true but no lookups, so Apply returns
    // false. A missing script, in contrast, makes HasScript false.
    if (!table.Has(0, 10))
        return;
    const FontBytes script = FindScript(table.From(table.U16(4)), scriptTag);
    _hasScript = !script.IsEmpty();
    if (!_hasScript || script.U16(0) == 0)
        return;
    const FontBytes language = script.From(script.U16(0)); // the default one
    const FontBytes features = table.From(table.U16(6));
    for (int i = 0; i < language.U16(4) && _stepsLeft > 0; ++i, --_stepsLeft) {
        const int index = language.U16(6 + 2 * i);
        const FontBytes feature = features.From(2 + 6 * index);
        const bool isKerning = HasTag(feature, "kern");
        if (index < features.U16(0) && (isKerning || HasTag(feature, "halt") || HasTag(feature, "palt")))
            AddLookups(features.From(feature.U16(4)), table.From(table.U16(8)), isKerning);
    }
}

void PositioningRules::AddLookups(const FontBytes& feature, const FontBytes& lookups, bool isKerning)
{
    for (int i = 0; i < feature.U16(2) && _stepsLeft > 0; ++i, --_stepsLeft) {
        const int index = feature.U16(4 + 2 * i);
        const FontBytes table = lookups.From(lookups.U16(2 + 2 * index));
        Lookup lookup{table.U16(0), isKerning, {}};
        if (index >= lookups.U16(0) || (lookup.type != SingleGlyph && lookup.type != PairOfGlyphs))
            continue;
        for (int j = 0; j < table.U16(4) && _stepsLeft > 0; ++j, --_stepsLeft) {
            const FontBytes rule = table.From(table.U16(6 + 2 * j));
            const int format = rule.U16(0);
            // Pair rules of format 2 work by classes and are dropped; a lookup left without rules
            // is not stored.
            if (format == 1 || (format == 2 && lookup.type == SingleGlyph))
                lookup.rules.push_back(rule);
        }
        if (!lookup.rules.empty())
            _lookups.push_back(std::move(lookup));
    }
}

// Single rules look at the first glyph only; the second is moved by pair rules alone. Moves from
// "halt" and "palt" are added even when the result is false.
bool PositioningRules::Apply(int first, int second, GPOSInfo& firstInfo, GPOSInfo& secondInfo) const
{
    bool isKerned = false;
    for (const Lookup& lookup : _lookups)
        for (const FontBytes& rule : lookup.rules) // the first that fits counts
            if (lookup.type == SingleGlyph ? ApplySingle(rule, first, firstInfo)
                                           : ApplyPair(rule, first, second, firstInfo, secondInfo)) {
                isKerned |= lookup.isKerning && lookup.type == PairOfGlyphs;
                break;
            }
    return isKerned;
}

} // namespace QRTInternal
