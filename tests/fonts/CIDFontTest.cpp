/*
 * Builds small CID fonts, character maps and metric files as text, puts them into a
 * FontEnvironment and checks what QRTFont and QRTCMAP make of them. A character goes through a map
 * to a glyph number, the CID, and from there to a charstring in one of the font's dictionaries, so
 * the expected values follow from the map and the glyph list in the fixture. Files must be in
 * place before the fonts are looked up, and Load makes the environment forget earlier findings for
 * that reason. The tests of maps alone need no font, but they ask for the font count first, which
 * fills the static list of maps.
 */
#include "FontEnvironment.h"
#include "PostScriptFile.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/postscript/QRTCIDFont.h"
#include "fonts/postscript/QRTCMAP.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Type 1 charstrings store small integers in one byte as value + 139, so -107 becomes 32 and 107
// becomes 246. Values outside this range need a longer form, which is not made here.
constexpr int Number(int value) // from -107 to 107, in a charstring
{
    return value + 139;
}

/// A bar of this length, whose last side a subroutine draws.
Program MakeBar(int length)
{
    // In Type 1 terms: width 100 (13), move to the start (22), a line to the right by length (6),
    // up by 10 (7), then subroutine 0 (10), close (9) and end (14). The subroutine must go left by
    // the same length, or the last corner misses x = 0.
    return {Number(0), Number(100), 13, Number(0), 22, Number(length), 6, Number(10), 7, Number(0), 10, 9, 14};
}

// Wraps the content in the header and the end of a map. The content has to bring its own code
// space, usually Space, because none is added here.
std::string MakeMap(const std::string& content, int supplement = 0, const std::string& name = "Sample-H")
{
    return "%!PS\n/CMapName /" + name + " def\n/CIDSystemInfo 3 dict dup begin\n  /Registry (Adobe) def\n" +
           "  /Ordering (Sample1) def\n  /Supplement " + std::to_string(supplement) + " def\nend def\n" + content +
           "endcmap\n";
}

// All codes in this space have two bytes.
const char Space[] = "1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n";

class CIDFont : public testing::Test
{
protected:
    CIDFont()
    {
        _text.leadingBytes = {4, 0, -1};
        // One subroutine for each of the three dictionaries, drawing 20, 30 or 40 to the left (6)
        // and returning (11). These are the lengths of the bars in the same dictionary.
        _text.subroutines = {{{Number(-20), 6, 11}}, {{Number(-30), 6, 11}}, {{Number(-40), 6, 11}}};
        // The position in this list is the CID and the first number is the dictionary. CID 0 is
        // the short bar for the default character, 1 to 3 lie in dictionaries 0 to 2, and 4 has no
        // program.
        _text.glyphs = {{0, MakeBar(5)}, {0, MakeBar(20)}, {1, MakeBar(30)}, {2, MakeBar(40)}, {0, {}}};
        // Leads 4E00 to 4E03 to the CIDs 1 to 4, and the underscore to CID 0.
        _environment.AddFile("PostScript/a.cmap",
                             MakeMap(std::string(Space) + "2 begincidrange\n<4e00> <4e03> 1\n<005f> <005f> 0\n"
                                                          "endcidrange\n"));
    }

    // Replaces the font file and returns the font, or null if it cannot be used. The name stays
    // the same from call to call, so Forget has to come between the new file and the lookup.
    QRTFont* Load(const std::string& file)
    {
        _environment.AddFile("PostScript/sample.cid", file);
        FontEnvironment::Forget();
        return QRTFont::sGetFont("sample.cid");
    }

    FontEnvironment _environment;
    CIDText _text;
};

TEST_F(CIDFont, CharactersFindTheirGlyphs)
{
    _environment.AddFile("PostScript/sample.afm",
                         MakeMetricFile("", "FontName Sample-Bold\nWeight Bold\nCapHeight 740\nIsFixedPitch true\n"));
    // The glyph data may be stored as bytes or as hexadecimal digits, and both must lead to the
    // same font.
    for (const bool isHexadecimal : {false, true}) {
        QRTFont* font = Load(_text.Make(isHexadecimal));
        ASSERT_NE(font, nullptr);
        // The cap height from the metric file.
        EXPECT_EQ(font->GetUnits(), 740);
        EXPECT_EQ(font->GetPitch(), 0);
        EXPECT_EQ(font->GetDefaultCharCode(), u'_');
        EXPECT_NE(font->GetDefaultGlyph(), nullptr);

        // A character's glyph comes with the first text that shows it.
        EXPECT_EQ(font->GetGlyphEntry(0x4E00), nullptr);
        font->InitTextShow(u"\u4E00\u4E01\u4E02\u4E03\u4E04", 5);
        for (int i = 0; i < 3; ++i) {
            const char16_t code = 0x4E00 + i;
            const auto* glyph = static_cast<const QRTPostScriptGlyph*>(font->GetGlyphEntry(code)->Glyph.get());
            ASSERT_NE(glyph, nullptr) << i;
            EXPECT_EQ(glyph->GetDictionary(), i);
            EXPECT_EQ(glyph->GetName(), "uni4e0" + std::to_string(i));
            const QRTGlyphOutline* outline = glyph->GetOutline(QRTOutlineGlyph::DefaultQuality);
            ASSERT_EQ(outline->Points.size(), 4u) << "each dictionary has its own subroutines";
            // For i = 1 the code 4E01 leads to CID 2 in dictionary 1, a bar of 30, so this corner
            // is (30, 10). Its own subroutine goes back by 30 to (0, 10); that of dictionary 0
            // would stop at (10, 10).
            EXPECT_EQ(outline->Points[2], (QRTGlyphOutline::Point{static_cast<std::int16_t>(20 + 10 * i), 10}));
            EXPECT_EQ(outline->Points[3], (QRTGlyphOutline::Point{0, 10}));
        }
        // 4E03 leads to CID 4, which is empty, and 4E04 lies behind the end of the range. Both
        // have an entry, but neither a glyph nor metrics.
        for (const char16_t code : {0x4E03, 0x4E04}) { // without a program, unknown to the map
            EXPECT_EQ(font->GetGlyphEntry(code)->Glyph, nullptr);
            EXPECT_FALSE(font->GetGlyphEntry(code)->HasMetrics());
        }
    }
}

TEST_F(CIDFont, TextsBecomeClosedPolylines)
{
    QRTFont* font = Load(_text.Make(false));
    ASSERT_NE(font, nullptr);
    QRT2DGeomTextAttributeSet attributes;
    QRT2DGeomTextPolylineList list;
    ASSERT_EQ(font->GetTextPolyLine(QRTUnicodeString(u"\u4E00\u4E01", 2), attributes, list), S_OK);
    // Four corners for each bar, and the first one once more to close it.
    EXPECT_THAT(list.ContourSizes, ElementsAre(5, 5));
}

TEST_F(CIDFont, TheMetricFileNamesGlyphsByNumber)
{
    // The names after N are CIDs here, so the line with N 1 describes the character 4E00.
    _environment.AddFile(
        "PostScript/sample.afm",
        MakeMetricFile("C -1 ; W0X 1000 ; N 1 ; B 10 -20 900 800 ;\nC -1 ; W0X 500 ; N 0 ; B 0 0 1 1 ;\n"));
    QRTFont* font = Load(_text.Make());
    ASSERT_NE(font, nullptr);
    // Unlike in the test above, the entry exists before any text is shown, since the metric file
    // lists the glyph.
    const QRTGlyphEntry* entry = font->GetGlyphEntry(0x4E00);
    ASSERT_NE(entry, nullptr);
    EXPECT_EQ(entry->Right, 1000);
    EXPECT_EQ(entry->GlyphIndex, 1);
    font->InitTextShow(u"\u4E00\u4E01", 2);
    const std::unique_ptr<QRTGlyphCodeSet> codes = static_cast<QRTOutlineFont*>(font)->TakeCodesToLoad();
    ASSERT_NE(codes, nullptr);
    // 4E01 leads to CID 2, which the metric file does not list, and it is not among the codes to
    // load.
    EXPECT_THAT(codes->GetCodes(), testing::ElementsAre(0x4E00));
    static_cast<QRTOutlineFont*>(font)->LoadAndPrepareToTessGlyphList(1, u"\u4E00");
    // The entry obtained at the start is filled in place, so the pointer to it remains valid.
    EXPECT_NE(entry->Glyph, nullptr);
}

TEST_F(CIDFont, ListsShowItsNames)
{
    _environment.AddFile("PostScript/sample.afm", MakeMetricFile("", "Weight Bold\nItalicAngle -12\n"));
    _environment.AddFile("PostScript/sample.cid", _text.Make());
    FontEnvironment::Forget();
    QRTString longName, shortName, family, weight, fullName, postScriptName;
    // Values that no answer uses, so an output left untouched would show.
    int bold = -1, italic = -1, proportional = -1;
    float angle = 0;
    QRTFont::sGetFontOtherGeneralInformation(QRTFont::sFindFontIndex("sample.cid"), longName, shortName, bold, italic,
                                             family, proportional, angle, weight, fullName, postScriptName);
    EXPECT_STREQ(fullName, "Sample East Bold");
    EXPECT_STREQ(longName, "Sample East");
    EXPECT_STREQ(shortName, "sample") << "the metric file gives no name";
    // Bold follows from the weight in the metric file, italic from an angle other than 0.
    EXPECT_EQ(bold, 1);
    EXPECT_EQ(italic, 1);
    EXPECT_EQ(angle, -12);
}

TEST_F(CIDFont, WhatIsMissingIsNamed)
{
    CIDText other = _text;
    // The fixture's map is for the ordering Sample1, so a font of another ordering finds none. The
    // new name has the same length and shifts nothing behind it.
    other.header.replace(other.header.find("Sample1"), 7, "Other12");
    const std::string file = _text.Make();
    struct Case
    {
        std::string file;
        const char* message;
    } cases[] = {
        {other.Make(), "has no associated CMAP file"},
        {file.substr(0, file.find("/CIDCount")), "the header is not complete"},
        {file.substr(0, file.find("/FDArray")) + "/FDArray 70000 array\n", "the header is not complete"},
    };
    for (const Case& c : cases) {
        // Captured anew for each case, so that a message cannot pass for that of a later case.
        testing::internal::CaptureStderr();
        EXPECT_EQ(Load(c.file), nullptr) << c.message;
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(c.message));
    }
}

TEST(CMaps, LeadFromCodesToGlyphsAndBack)
{
    FontEnvironment environment;
    // The block announces 100 entries but 500 follow. The last of them, 31F3 with CID 1499, is
    // looked up below, so the reading must not stop at the number announced.
    std::string many = std::string(Space) + "100 begincidchar\n";
    for (int code = 0x3000; code < 0x3000 + 500; ++code) {
        char line[32];
        std::snprintf(line, sizeof(line), "<%04x> %d\n", code, code - 0x3000 + 1000);
        many += line;
    }
    environment.AddFile("PostScript/base.cmap", MakeMap(many + "endcidchar\n", 2, "Base"));
    // Takes over the entries of Base and adds its own. The codes <20> and <0041> differ in length,
    // so the letter A appears in both ways, with CID 34 and with 900; the lookup is expected to
    // give 34.
    environment.AddFile("PostScript/own.cmap",
                        MakeMap("/Base usecmap\n" + std::string(Space) +
                                    "3 begincidrange\n<20> <7e> 1\n<8140>\t<8242> 300\n<3000> <3000> 7\nendcidrange\n"
                                    "1 begincidchar\n<0041> 900\nendcidchar\n",
                                6, "Own"));
    // Has two system infos and gives its name only after them. The expected registry and ordering
    // are those of the first, the supplement is that of the second.
    environment.AddFile("PostScript/late.cmap",
                        "/CIDSystemInfo 2 array\ndup 0\n3 dict dup begin\n/Registry (R) def\n"
                        "/Ordering (O) def\n/Supplement 1 def\nend put\ndup 1\n3 dict dup begin\n"
                        "/Registry (X) def\n/Ordering (Y) def\n/Supplement 3 def\nend put\ndef\n"
                        "/CMapName /Late def\n");
    // Called for its side effect: it looks through the environment and fills the list of maps.
    QRTFont::sGetFontCount();
    const auto& maps = QRTCMAP::sEnvCMAPGenInfo;
    ASSERT_EQ(maps.size(), 3u);
    EXPECT_EQ(maps[0].Name, "Base");
    EXPECT_EQ(maps[0].Registry, "Adobe");
    EXPECT_EQ(maps[0].Ordering, "Sample1");
    EXPECT_EQ(maps[0].Supplement, 2);
    EXPECT_EQ(maps[1].Name, "") << "too late for others to use it";
    EXPECT_EQ(maps[1].Registry, "R");
    EXPECT_EQ(maps[1].Ordering, "O");
    EXPECT_EQ(maps[1].Supplement, 3);

    // The number is the position in that list, where Own comes after Base and the late one.
    const QRTCMAP map(2);
    struct Case
    {
        const char* what;
        char16_t code;
        int cid;
    } cases[] = {
        {"one byte", u'A', 34},
        {"the first row", 0x8142, 302},
        {"the second row", 0x8240, 303},
        {"between the rows", 0x8143, -1},
        {"the last of the used map's characters", 0x31F3, 1499},
        {"nobody's", 0x9000, -1},
    };
    for (const Case& c : cases) {
        int cid = -1;
        EXPECT_EQ(map.CodeToCID(c.code, cid), c.cid >= 0) << c.what;
        EXPECT_EQ(cid, c.cid) << c.what;
        char16_t code = 0;
        // The way back must lead to the same code. For the cases without a CID it is asked with
        // -1, and must fail and leave the code at 0.
        EXPECT_EQ(map.CIDToCode(c.cid, code), c.cid >= 0) << c.what;
        EXPECT_EQ(code, c.cid >= 0 ? c.code : 0) << c.what;
    }
}

TEST(CMaps, DamageIsNamed)
{
    FontEnvironment environment;
    // Two faults in one map: it builds on a map that does not exist, and its second range begins
    // with something that is no number.
    environment.AddFile("PostScript/a.cmap", MakeMap("/Absent usecmap\n" + std::string(Space) +
                                                     "2 begincidrange\n<20> <7e> 1\n<xy> <7e> 1\nendcidrange\n"));
    QRTFont::sGetFontCount();
    // Captured only after the search for fonts, so the messages come from the construction of the
    // map.
    testing::internal::CaptureStderr();
    const QRTCMAP map(0);
    const std::string text = testing::internal::GetCapturedStderr();
    EXPECT_THAT(text, HasSubstr("Absent CMAP file, which does not exist"));
    EXPECT_THAT(text, HasSubstr("a.cmap CMAP file: xy"));
    int cid = 0;
    EXPECT_EQ(map.CodeToCID(u' ', cid), 1) << "what came before stays";
}

} // namespace
