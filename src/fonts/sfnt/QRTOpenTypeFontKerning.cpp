// Adjustments between neighbouring characters: by the table of pairs "kern", and by positioning rules.

#include "fonts/sfnt/PositioningRules.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "fonts/sfnt/SfntFace.h"
#include "fonts/sfnt/SfntFields.h"

#include <algorithm>
#include <utility>
#include <vector>

using namespace QRTInternal;

namespace {

// Both ends belong to the range.
struct ScriptRange
{
    char16_t first, last;
    const char* tag;
};
constexpr ScriptRange Scripts[] = {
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

// Appends the pairs in the file's order, without clearing the vector. If the table is cut short,
// the result is E_FAIL, but the pairs read before that stay in it.
HRESULT ReadPairs(const SfntFace& face, std::vector<KernPairRecord>& pairs)
{
    using namespace SfntFields;
    const FontBytes table = face.GetTable("kern").From(Kern::Subtables); // only the first one
    if (!table.Has(0, KernSubtable::Pairs))
        return E_FAIL;
    const int count = table.U16(KernSubtable::Count);
    for (int i = 0; i < count; ++i) {
        const FontBytes pair = table.From(KernSubtable::Pairs + i * KernPair::Size);
        if (!pair.Has(0, KernPair::Size))
            return E_FAIL;
        pairs.push_back({pair.U16(KernPair::Left), pair.U16(KernPair::Right), pair.S16(KernPair::Value)});
    }
    return S_OK;
}

// Sorting and searching in GetKerningValue must both use this order, left glyph first, or the
// search would miss pairs.
bool IsBefore(const KernPairRecord& a, const KernPairRecord& b)
{
    return a.Left != b.Left ? a.Left < b.Left : a.Right < b.Right;
}

} // namespace

HRESULT QRTOpenTypeFont::ReadKernTable(std::FILE* file, std::vector<KernPairRecord>& pairs, std::uint32_t faceOffset)
{
    return ReadPairs(SfntFace(file, faceOffset), pairs);
}

int QRTOpenTypeFont::GetKerningValue(char16_t first, char16_t second)
{
    if (!_KernPairsRead) {
        // Set before reading, so a font without a usable table is not read again for each pair.
        // The result of ReadPairs is ignored, and pairs from a cut table still count.
        _KernPairsRead = true;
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
    // The search gives the first pair not before the wanted one, which may be another. With (5, 9)
    // and (7, 2) stored, (5, 10) finds (7, 2); the second test rejects it and the value is 0.
    return found != _KernPairs.end() && !IsBefore(wanted, *found) ? found->Value : 0;
}

const char* QRTOpenTypeFont::GetCharScript(char16_t code)
{
    for (const ScriptRange& range : Scripts)
        if (range.first <= code && code <= range.last)
            return range.tag;
    // Reached for characters in the gaps between the ranges, such as 0x2010.
    return "DFLT";
}

HRESULT QRTOpenTypeFont::GetGPOSInfo(char16_t first, char16_t second, GPOSInfo& firstInfo, GPOSInfo& secondInfo)
{
    // The first character alone decides the script, even if the second belongs to another.
    const char* script = GetCharScript(first);
    // The map compares the tags' addresses, not their letters. The string literals live as long as
    // the program; equal tags at two addresses would only cost a second set of rules.
    std::unique_ptr<PositioningRules>& rules = _PositioningRules[script];
    if (!rules)
        rules = std::make_unique<PositioningRules>(_Face->GetTable("GPOS"), script);
    if (!rules->HasScript()) { // such characters stand as they are
        // Sets both moves to zero instead of adding to them; S_OK then tells the caller not to ask
        // GetKerningValue.
        firstInfo = secondInfo = {};
        return S_OK;
    }
    int glyphs[2] = {};
    _Face->GetGlyphIndex(first, glyphs[0]);
    _Face->GetGlyphIndex(second, glyphs[1]);
    // On E_FAIL the infos may already hold moves of single glyphs, and a value from
    // GetKerningValue comes on top of them.
    return rules->Apply(glyphs[0], glyphs[1], firstInfo, secondInfo) ? S_OK : E_FAIL;
}
