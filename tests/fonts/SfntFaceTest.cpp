/*
 * Checks how SfntFace finds tables, glyphs and advances, and how names and metrics are read from
 * them. Most tests put a few tables together with FontWriter and MakeSfnt and open them as a file
 * in memory through Face, so a case contains just the bytes it is about. The last two need whole
 * fonts, which they add to a FontEnvironment and fetch by file name through QRTFont.
 */
#include "fonts/sfnt/SfntFace.h"
#include "FontEnvironment.h"
#include "SfntFile.h"
#include "fonts/QRTFont.h"
#include "fonts/sfnt/SfntTables.h"

#include <array>
#include <gtest/gtest.h>

#include <stdio.h>

using namespace QRTInternal;

namespace {

/// A face in memory.
class Face
{
public:
    explicit Face(const std::string& bytes, std::uint32_t offset = 0)
        : _bytes(bytes), file(fmemopen(_bytes.data(), _bytes.size(), "rb")), face(file, offset)
    {}
    ~Face() { std::fclose(file); }
    const SfntFace* operator->() const { return &face; }

private:
    // Must stay declared before `file` and `face`: members are initialised in this order, the
    // stream reads from this buffer, and the face reads from the stream.
    std::string _bytes;

public:
    std::FILE* const file;
    const SfntFace face;
};

constexpr int Symbol = 0, Unicode = 1;

std::string GetGlyphCount(int count)
{
    return FontWriter().U32(0x10000).U16(count);
}

TEST(SfntFace, TablesAreFoundByLettersAndDigits)
{
    // Tags have four characters, but a lookup ignores case and may leave out the closing space. A
    // table that is not there comes back empty.
    const Face face(MakeSfnt({{"OS/2", "first"}, {"glyf", "outline"}, {"CFF ", "compact"}}));
    struct Case
    {
        const char *asked, *content;
    } cases[] = {{"OS/2", "first"}, {"GLYF", "outline"}, {"CFF", "compact"}, {"cff ", "compact"}, {"head", ""}};
    for (const Case& c : cases) {
        const FontBytes table = face->GetTable(c.asked);
        EXPECT_EQ(std::string(reinterpret_cast<const char*>(table.Data()), table.Size()), c.content) << c.asked;
    }
    // Both start at 1 to show that a failed search sets them to 0.
    std::uint32_t offset = 1, length = 1;
    EXPECT_EQ(QRTFont::GetTableEntry(face.file, "head", offset, length, 0), E_FAIL);
    EXPECT_EQ(offset + length, 0u);
    EXPECT_EQ(QRTFont::GetTableEntry(face.file, "CFF", offset, length, 0), S_OK);
    EXPECT_EQ(length, 7u);
    EXPECT_EQ(QRTFont::GetTableEntry(nullptr, "CFF", offset, length, 0), E_FAIL);
}

TEST(SfntFace, ATableEndsWithItsFile)
{
    std::string bytes = MakeSfnt({{"head", std::string(40, 'h')}, {"glyf", std::string(40, 'g')}});
    // "glyf" is the last table, so cutting 30 bytes leaves 10 of its 40 and "head" stays whole.
    const Face cut(bytes.substr(0, bytes.size() - 30));
    EXPECT_EQ(cut->GetTable("head").Size(), 40u);
    EXPECT_EQ(cut->GetTable("glyf").Size(), 10u);
    // Reading four bytes at 8 would need 12, and only 10 are left; the result is 0.
    EXPECT_EQ(cut->GetTable("glyf").U32(8), 0u);
    EXPECT_FALSE(Face("OTTO")->IsReadable());
}

TEST(SfntFace, CharactersHaveGlyphs)
{
    // A range holds its first and last code, a difference and an offset. Without an offset the
    // difference is added to the code: 0x21 - 0x20 + 3 = 4. With one it is added to the number in
    // the list: 0x41 finds 7 and gives 17, while the 0 for 0x42 means no glyph.
    const std::string unicode = MakeCharacterMap(Unicode,
                                                 {{{0x20, 0x22, -0x20 + 3, 0}},
                                                  {{0x41, 0x43, 10, 4}}, // two places on: the glyph numbers
                                                  {{0xFFFF, 0xFFFF, 1, 0}}},
                                                 {7, 0, 9});
    // The sum is kept to 16 bits: 0xF021 + 0x10000 - 0xF020 + 1 is 0x10002 and so glyph 2. Low
    // codes are looked up 0xF000 higher, which leads 0x21 to the same glyph.
    const std::string symbol = MakeCharacterMap(Symbol, {{{0xF020, 0xF0FF, 0x10000 - 0xF020 + 1, 0}}});
    // Shows where a lookup returns S_OK but leaves its output untouched, as opposed to writing 0.
    constexpr int Preset = -1;
    struct Case
    {
        const char* what;
        const std::string& map;
        char16_t code;
        int glyph;
    } cases[] = {
        {"by difference", unicode, 0x21, 4},
        {"by the list of glyphs", unicode, 0x41, 17},
        {"no glyph in the list", unicode, 0x42, Preset},
        {"in no range", unicode, 0x30, 0},
        {"the last code", unicode, 0xFFFF, 0},
        {"a symbol by its own code", symbol, 0xF021, 2},
        {"a symbol by the low code", symbol, 0x21, 2},
        {"below the symbols", symbol, 0x1F, 0},
    };
    for (const Case& c : cases) {
        const Face face(MakeSfnt({{"cmap", c.map}, {"maxp", GetGlyphCount(5000)}}));
        int glyph = Preset;
        EXPECT_EQ(QRTFont::GetGlyphIndex(face.file, c.code, glyph, 0), S_OK) << c.what;
        EXPECT_EQ(glyph, c.glyph) << c.what;
    }

    int glyph = Preset;
    const Face old(MakeSfnt({{"cmap", FontWriter().U16s(0, 1, 1, 0).U32(12).Zeros(40)}}));
    EXPECT_EQ(old->GetGlyphIndex('A', glyph), S_OK) << "only a map for another platform";
    EXPECT_EQ(glyph, Preset);
    EXPECT_EQ(Face(MakeSfnt({{"head", ""}}))->GetGlyphIndex('A', glyph), E_FAIL);
}

TEST(SfntFace, ARangeOfCharactersAtOnce)
{
    const Face face(MakeSfnt({{"cmap", MakeCharacterMap(Symbol, {{{0xF020, 0xF022, 0x10000 - 0xF020 + 5, 0}}})}}));
    std::array<int, 0x30> glyphs{};
    EXPECT_EQ(face->GetAllGlyphIndices(glyphs.data(), 0xF020, 0xF023), S_OK);
    // Results are stored by the code's distance from 0xF000, not from the first code asked for.
    // The array therefore needs more than 0x23 entries although only four codes are read.
    EXPECT_EQ((std::array{glyphs[0x20], glyphs[0x21], glyphs[0x22], glyphs[0x23]}), (std::array{5, 6, 7, 0}));
    EXPECT_EQ(face->GetAllGlyphIndices(nullptr, 0, 1), E_FAIL);
}

TEST(SfntFace, LaterGlyphsShareTheLastAdvance)
{
    // The 2 says how many glyphs have an advance and a bearing of their own.
    const std::string header = FontWriter().Zeros(34).U16(2);
    // After the pairs (500, 1) and (600, 2) come bearings only. Glyph 4 thus has the last advance,
    // 600, and glyph 2 the first single bearing, -7.
    const Face face(MakeSfnt({{"hhea", header}, {"hmtx", FontWriter().U16s(500, 1, 600, 2, -7, 8)}}));
    EXPECT_EQ(face->GetAdvance(0), 500);
    EXPECT_EQ(face->GetAdvance(4), 600);
    EXPECT_EQ(face->GetSideBearing(1), 2);
    EXPECT_EQ(face->GetSideBearing(2), -7);
    // With a count of 0 there is no last advance to share, so the face has no metrics.
    EXPECT_FALSE(Face(MakeSfnt({{"hhea", FontWriter().Zeros(36)}, {"hmtx", "1234"}}))->HasMetrics());
}

TEST(SfntTables, NamesAreTheEnglishOnesOfTheWindowsPlatform)
{
    constexpr int English = 0x409, German = 0x407;
    const std::string texts = FontWriter().U16s('A', 'b', 'c', 'D');
    FontWriter table;
    // The texts follow the 6 bytes of the head and four records of 12 bytes, at 54. A record holds
    // platform, encoding, language, name, length and offset.
    table.U16s(0, 4, 6 + 4 * 12);
    table.U16s(3, 10, English, 1, 7, 0); // an odd length, the full repertoire
    // This record and the next are the only ones for the full name. One has the wrong language and
    // the other the wrong platform, so the name stays empty.
    table.U16s(3, 1, German, 4, 8, 0);
    table.U16s(1, 0, English, 4, 8, 0);
    table.U16s(3, 1, English, 2, 1, 6); // shorter than a unit
    table.Text(texts);
    QRTFontNames names;
    EXPECT_EQ(ReadSfntNames(Face(MakeSfnt({{"name", table}})).face, names), S_OK);
    EXPECT_EQ(names.FamilyName, "Abc");
    EXPECT_EQ(names.SubfamilyName, "D");
    EXPECT_TRUE(names.FullName.IsEmpty());

    // Only 4 bytes of text remain, fewer than the 7 the first record claims.
    const std::string cut = table.bytes.substr(0, table.bytes.size() - 4);
    EXPECT_EQ(ReadSfntNames(Face(MakeSfnt({{"name", cut}})).face, names), E_FAIL);
}

TEST(SfntTables, LeadingIsWhatLinesNeedBeyondTheLetters)
{
    // 17 is 16 + 1, which is expected back as StruckOut 16 and Italic 1. The last two numbers are
    // the ascent and descent that make up the height.
    const std::string windows = FontWriter().Zeros(2).U16(1000).Zeros(58).U16s(17, 32, 0xFFFC, 0, 0, 0, 1854, 434);
    const std::string head = FontWriter().Zeros(18).U16(2048).Zeros(40);
    const std::string lines = FontWriter().Zeros(4).U16s(1854, -434, 67).Zeros(30);
    QRTSfntFontMetrics metrics;
    const Face plain(MakeSfnt({{"OS/2", windows}, {"head", head}, {"hhea", lines}}));
    // The metrics are filled in despite the failure: the height is 1854 + 434 = 2288, and 2288 -
    // 2048 units of the em leave 240 as internal leading.
    EXPECT_EQ(ReadSfntMetrics(plain.face, metrics), E_FAIL) << "there is no PCLT table";
    EXPECT_EQ(metrics.Height, 2288);
    EXPECT_EQ(metrics.InternalLeading, 240);
    EXPECT_EQ(metrics.ExternalLeading, 67);
    EXPECT_EQ(metrics.LastChar, 0xFFFC);
    EXPECT_EQ(metrics.Italic, 1);
    EXPECT_EQ(metrics.StruckOut, 16);

    bool isVertical = false;
    // With a table for columns the height comes from its ascent and descent, 900 + 100, instead of
    // 2288.
    const std::string columns = FontWriter().Zeros(4).U16s(900, -100).Zeros(28);
    const Face vertical(MakeSfnt({{"OS/2", windows}, {"head", head}, {"hhea", lines}, {"vhea", columns}}));
    ReadSfntMetrics(vertical.face, metrics, &isVertical);
    EXPECT_TRUE(isVertical);
    EXPECT_EQ(metrics.Height, 1000);
}

TEST(SfntTables, CharactersInColumnsHaveHeights)
{
    FontEnvironment environment;
    const std::string header = FontWriter().Zeros(10).U16s(1200, 90, 80, 900).Zeros(16).U16(1);
    // Only the first glyph has its own height, 1200, which the others share. The two numbers after
    // it are bearings alone, and "B" gets the 100.
    environment.AddFile("OpenType/columns.otf",
                        MakeFont({.more = {{"vhea", header}, {"vmtx", FontWriter().U16s(1200, 0, 0, 100)}}}));
    environment.AddFile("OpenType/lines.otf", MakeFont({}));
    QRTFont* font = QRTFont::sGetFont("columns.otf");
    ASSERT_NE(font, nullptr);
    QRTFontVerHeader all;
    EXPECT_EQ(font->GetFontVerHeader(all), S_OK);
    EXPECT_EQ(all.AdvanceHeightMax, 1200);
    EXPECT_EQ(all.YMaxExtent, 900);
    QRTGlyphVerHeader one;
    EXPECT_EQ(font->GetGlyphVerHeader(u'B', one), S_OK);
    EXPECT_EQ(one.AdvanceHeight, 1200);
    EXPECT_EQ(one.TopSideBearing, 100);
    EXPECT_EQ(one.Extent, 800) << "a square from 0 to 700";
    // What is left of the height below the letter: 1200 - (100 + 700).
    EXPECT_EQ(one.BottomSideBearing, 400);

    EXPECT_EQ(QRTFont::sGetFont("lines.otf")->GetFontVerHeader(all), E_FAIL);
    EXPECT_EQ(QRTFont::sGetFont("SSS2.font")->GetFontVerHeader(all), E_FAIL);
}

TEST(SfntTables, PrintersGetTheWidthsOfSymbols)
{
    FontEnvironment environment;
    environment.AddFile("OpenType/symbols.otf", MakeFont({.first = 0xF020, .last = 0xF040, .isSymbol = true}));
    QRTFont* font = QRTFont::sGetFont("symbols.otf");
    ASSERT_NE(font, nullptr);
    int ascent, descent, emAscent, stemWidth, first, last, count;
    std::vector<int> widths;
    EXPECT_EQ(font->GetPrintFontMetrics(ascent, descent, emAscent, stemWidth, first, last, count, widths), S_OK);
    // The list is indexed by character code from 0, so it has one entry more than the last code,
    // and codes below the first symbol have the width 0.
    ASSERT_EQ(count, 0xF041);
    EXPECT_EQ(widths[0xF01F], 0);
    EXPECT_EQ(widths[0xF020], 1000);
    EXPECT_EQ(widths[0xF040], 1000);
}

} // namespace
