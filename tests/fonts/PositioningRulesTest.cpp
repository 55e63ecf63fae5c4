/*
 * Builds a small positioning table byte by byte and checks which adjustments PositioningRules
 * derives from it, then which script tag a character leads to. MakeRules writes the script,
 * feature and lookup lists first and the header last, because the header's offsets depend on their
 * sizes.
 */
#include "fonts/sfnt/PositioningRules.h"
#include "SfntFile.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"

#include <gtest/gtest.h>

using namespace QRTInternal;

namespace {

/// Latin rules: glyph 5 before glyph 6 is kerned and raised; glyphs 5 to 7 have proportional widths.
std::string MakeRules()
{
    const std::string scripts = FontWriter().U16(1).Text("latn").U16(8).U16s(4, 0).U16s(0, 0xFFFF, 2, 0, 1);
    const std::string features =
        FontWriter().U16(2).Text("kern").U16(14).Text("palt").U16(20).U16s(0, 1, 0).U16s(0, 1, 1);

    constexpr int RaiseAndAdvance = 0x6, Place = 0x1, Advance = 0x4;
    // Each offset counts from the start of its own part: the second row is six numbers, or 12
    // bytes, so the glyph list follows at 12 and the pairs at 18.
    const std::string pair = FontWriter()
                                 .U16s(2, 0, 1, 8)                           // pairs, one rule
                                 .U16s(1, 12, RaiseAndAdvance, Place, 1, 18) // its parts' places
                                 .U16s(1, 1, 5)                              // for glyph 5
                                 .U16s(1, 6, 50, -80, 3);                    // before glyph 6
    const std::string single = FontWriter().U16s(1, 0, 1, 8).U16s(1, 8, Advance, -200).U16s(2, 1, 5, 7, 0);
    // The list's own head takes 6 bytes. The pair lookup is 36 bytes long, which puts the single
    // one at 42.
    const std::string lookups = FontWriter().U16s(2, 6, 6 + static_cast<int>(pair.size())).Text(pair).Text(single);

    // The header takes 10 bytes and the scripts 22, so the features begin at 32 and the lookups at
    // 58.
    const int end = 10 + static_cast<int>(scripts.size());
    return FontWriter()
        .U32(0x10000)
        .U16s(10, end, end + static_cast<int>(features.size()))
        .Text(scripts)
        .Text(features)
        .Text(lookups);
}

// The result is made from a pointer into `text`, so keep the string alive while it is in use.
FontBytes GetBytes(const std::string& text)
{
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

TEST(PositioningRules, MoveSingleGlyphsAndPairs)
{
    const std::string table = MakeRules();
    const PositioningRules rules(GetBytes(table), "latn");
    struct Case
    {
        const char* what;
        int first, second;
        // Tells whether a pair rule matched, not whether something moved: 5 before 7 gives false
        // and still shifts by -200.
        bool isKerned;
        // For 5 before 6 both rules add up: -80 from the pair and -200 from the single glyph make
        // -280.
        int x, y, secondX;
    } cases[] = {
        {"both rules", 5, 6, true, -280, 50, 3},
        {"another neighbour", 5, 7, false, -200, 0, 0},
        {"the last one with a width", 7, 6, false, -200, 0, 0},
        {"a glyph without rules", 8, 6, false, 0, 0, 0},
    };
    for (const Case& c : cases) {
        GPOSInfo first, second;
        EXPECT_EQ(rules.Apply(c.first, c.second, first, second), c.isKerned) << c.what;
        EXPECT_EQ(first.XAdjust, c.x) << c.what;
        EXPECT_EQ(first.YAdjust, c.y) << c.what;
        EXPECT_EQ(second.XAdjust, c.secondX) << c.what;
    }
    EXPECT_TRUE(rules.HasScript());
    EXPECT_FALSE(PositioningRules(GetBytes(table), "hang").HasScript());
}

// The codes include some just outside a script's range, such as 0xD7B0, which fall back to "DFLT".
// Tags have four characters, hence the space in "lao ".
TEST(PositioningRules, ScriptsFollowFromTheCharacter)
{
    struct Case
    {
        char16_t code;
        const char* script;
    } cases[] = {{u'A', "latn"},   {0x1E9E, "latn"}, {0x0301, "DFLT"}, {0x2010, "DFLT"},
                 {0x3005, "DFLT"}, {0x0E81, "lao "}, {0xAC00, "hang"}, {0xD7B0, "DFLT"}};
    for (const Case& c : cases)
        EXPECT_STREQ(QRTOpenTypeFont::GetCharScript(c.code), c.script) << int{c.code};
}

} // namespace
