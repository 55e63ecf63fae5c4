/*
 * Builds small Type 1 fonts from their parts, lets the library load them and checks outlines,
 * metrics, names, quality and pictures, along with the messages about damaged files. A test
 * changes the parts in _text and turns them into the contents of a file, which Load writes beside
 * a metric file before it looks the font up. Draw then runs the program of one glyph directly, so
 * that its points, advance and error can be compared. The code page and the system faces outlive a
 * test, so the tests that set them also reset them.
 */
#include "FontEnvironment.h"
#include "PostScriptFile.h"
#include "fonts/GlyphNames.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextBoundingBox.h"
#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/QRTFontResourceError.h"
#include "fonts/QRTFontTextOutput.h"
#include "fonts/QRTGlyphPathAccumulator.h"
#include "fonts/postscript/QRTType1Font.h"
#include "system/QRTCodePage.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "window/QRTSystemFaces.h"

#include <gmock/gmock.h>

using namespace QRTInternal;

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Point = QRTGlyphOutline::Point;

// Operators of charstrings.
constexpr int RLineTo = 5, HLineTo = 6, VLineTo = 7, RRCurveTo = 8, ClosePath = 9, CallSubr = 10, Return = 11,
              Escape = 12, HSBW = 13, EndChar = 14, RMoveTo = 21, HMoveTo = 22, SEAC = 6, Div = 12, CallOtherSubr = 16,
              Pop = 17, SetCurrentPoint = 33;
// One byte from 32 to 246 stands for itself less 139, so -107 becomes 32 and 107 becomes 246.
// Anything beyond needs a longer form, as 193 does in the accented characters below.
constexpr int Number(int value) // from -107 to 107
{
    return value + 139;
}

// The A is 500 wide here but 100 wide in MakeSquare, so a test can tell whether an advance came
// from the metric file or from the glyph's program.
const char Metrics[] = "C 65 ; WX 500 ; N A ; B 0 0 50 70 ;\nC 95 ; WX 500 ; N underscore ; B 0 -100 500 -50 ;\n"
                       "C 193 ; WX 300 ; N grave ; B 0 0 30 70 ;\nC -1 ; WX 500 ; N Agrave ; B 0 0 50 90 ;\n";

/// A square of 10 units, at the given place.
Program MakeSquare(int x, int y)
{
    // HSBW puts the current point at (x, 0) and sets the width to 100, and the move then goes up
    // by y. Only three sides are drawn, since ClosePath makes the fourth: (20, 5) gives the points
    // (20, 5), (30, 5), (30, 15) and (20, 15).
    return {Number(x), Number(100), HSBW,    Number(0),   Number(y), RMoveTo,   Number(10),
            HLineTo,   Number(10),  VLineTo, Number(-10), HLineTo,   ClosePath, EndChar};
}

class Type1Font : public testing::Test
{
protected:
    // A font needs a glyph for missing characters, or it does not load. The underscore serves as
    // that glyph and stays first in the list, where the tests keep it with resize(1) or erase it
    // with begin().
    Type1Font() { _text.glyphs = {{"underscore", {Number(0), Number(50), HSBW, EndChar}}}; }

    // The metric file is sample.afm whatever the name, so the name has to be "sample" with some
    // extension. Forget comes after the files are written and before the lookup, because tests
    // load changed contents under a name they have used before.
    QRTType1Font* Load(const std::string& file, const char* name = "sample.t1", const std::string& metrics = Metrics)
    {
        _environment.AddFile(std::string("PostScript/") + name, file);
        _environment.AddFile("PostScript/sample.afm", MakeMetricFile(metrics));
        FontEnvironment::Forget();
        return static_cast<QRTType1Font*>(QRTFont::sGetFont(name));
    }

    /// The contours that a program draws, and the code of its error.
    std::unique_ptr<QRTGlyphOutline> Draw(QRTType1Font& font, char16_t code, int& advance, unsigned& error)
    {
        // The path lives outside the try block, so that what was drawn before an error can still
        // be flattened and returned. The font must have a glyph for the code, as the entry is used
        // unchecked.
        QRTGlyphPathAccumulator path;
        error = 0;
        try {
            InterpretType1CharString(static_cast<const QRTPostScriptGlyph&>(*font.GetGlyphEntry(code)->Glyph), path,
                                     advance);
        } catch (const QRTFontResourceError& raised) {
            error = raised.GetCode();
        }
        return path.Flatten(1);
    }

    FontEnvironment _environment;
    Type1Text _text;
};

TEST_F(Type1Font, EachFormOfFileGivesTheSameFont)
{
    _text.glyphs.push_back({"A", MakeSquare(20, 5)});
    struct Case
    {
        const char* name;
        std::string file;
    } cases[] = {{"sample.t1", _text.MakeBinary()},
                 {"sample.pfa", _text.MakeHexadecimal()},
                 {"sample.pfb", _text.MakeSegments()}};
    for (const Case& c : cases) {
        QRTType1Font* font = Load(c.file, c.name);
        ASSERT_NE(font, nullptr) << c.name;
        // The units are the height of the capitals: a CapHeight of 650 in an .inf file makes them
        // 650 in a later test.
        EXPECT_EQ(font->GetUnits(), 700);
        EXPECT_EQ(font->GetCellBottom(), -200);
        int position = 0, thickness = 0, advance = 0;
        unsigned error = 0;
        font->Get(position, thickness);
        EXPECT_EQ(position, -100);
        EXPECT_EQ(thickness, 50);
        EXPECT_EQ(font->ComputeBaseStemWidth(), 84);
        EXPECT_THAT(Draw(*font, u'A', advance, error)->Points,
                    ElementsAre(Point{20, 5}, Point{30, 5}, Point{30, 15}, Point{20, 15}))
            << c.name;
        EXPECT_EQ(advance, 100);
    }
}

TEST_F(Type1Font, ProgramsDraw)
{
    // Codes such as SEAC and Div have the same values as HLineTo and Escape, and mean their own
    // operator only after this prefix.
    const int e = Escape;
    // A flex is drawn as moves between calls of other subroutines: 1 begins it, 2 records the
    // point reached by a move, and 0 ends it and turns the recorded points into two curves.
    const Program flex = [&] {
        Program p = {Number(0), Number(100), HSBW, Number(0), HMoveTo, Number(0), Number(1), e, CallOtherSubr};
        // The first move leads to a reference point that is not part of the curves, and the second
        // comes back from it to (0, 0). The others reach (5, 5), (10, 5), (15, 5), (20, 0) and
        // (30, 0), so the curves meet at (10, 5) and end at (30, 0).
        const std::pair<int, int> moves[] = {{10, 5}, {-10, -5}, {5, 5}, {5, 0}, {5, 0}, {5, -5}, {10, 0}};
        for (const auto& [x, y] : moves)
            p.insert(p.end(), {Number(x), Number(y), RMoveTo, Number(0), Number(2), e, CallOtherSubr});
        // The operands name (20, 0) as the end, but the moves have led to (30, 0). The line of 40
        // upwards is expected to reach (30, 40), so the moves decide where drawing goes on.
        p.insert(p.end(), {Number(50), Number(20), Number(0), Number(3), Number(0), e, CallOtherSubr, e, Pop, e, Pop, e,
                           SetCurrentPoint, Number(40), VLineTo, ClosePath, EndChar});
        return p;
    }();
    // The operands left on the stack matter as much as the points. In the division by nothing, 10
    // and 0 are taken and the 7 below them becomes the length of the line, which ends at (7, 0).
    // The five bytes from 255 on are the smallest 32-bit number, whose quotient by -1 does not fit
    // and must not stop the program. Both SEAC cases name 65, the very glyph being drawn, as their
    // letter, so the error about the accent has to come before that letter is drawn.
    struct Case
    {
        const char* what;
        Program program;
        std::vector<Point> ends; // points that must be there, in their order
        unsigned error = 0;
    } cases[] = {
        {"closing leaves the current point",
         {Number(0), Number(9), HSBW, Number(5), HMoveTo, Number(10), HLineTo, Number(10), VLineTo, ClosePath,
          Number(1), Number(1), RMoveTo, Number(7), HLineTo, EndChar},
         {{5, 0}, {15, 0}, {15, 10}, {16, 11}, {23, 11}}},
        {"quotients are whole numbers",
         {Number(0), Number(9), HSBW, Number(0), HMoveTo, Number(10), Number(3), e, Div, HLineTo, EndChar},
         {{0, 0}, {3, 0}}},
        {"a division by nothing takes both numbers",
         {Number(0), Number(9), HSBW, Number(0), HMoveTo, Number(7), Number(10), Number(0), e, Div, HLineTo, EndChar},
         {{0, 0}, {7, 0}}},
        {"the largest quotient wraps",
         {Number(0), Number(9), HSBW, Number(0), HMoveTo, 255, 0x80, 0, 0, 0, Number(-1), e, Div, EndChar},
         {{0, 0}}},
        {"a flex is two curves", flex, {{0, 0}, {10, 5}, {30, 0}, {30, 40}}},
        {"hints are replaced by a subroutine",
         {Number(0), Number(9), HSBW, Number(0), HMoveTo, Number(1), Number(1), Number(3), e, CallOtherSubr, e, Pop,
          CallSubr, Number(4), HLineTo, EndChar},
         {{0, 0}, {4, 0}}},
        {"a program may end without saying so",
         {Number(0), Number(9), HSBW, Number(3), HMoveTo, Number(4), HLineTo},
         {{3, 0}, {7, 0}}},
        {"what was drawn before a fault stays",
         {Number(0), Number(9), HSBW, Number(3), HMoveTo, Number(4), HLineTo, 2, Number(4), HLineTo},
         {{3, 0}, {7, 0}},
         FoInUnknownCommand},
        {"no operands", {HLineTo}, {}, FoInBadPushPopFlow},
        {"too many operands", Program(31, Number(1)), {}, FoInBuildCharStackFull},
        {"a number that no subroutine has", {Number(4), CallSubr}, {}, FoInBadSubrIndexRef},
        {"a subroutine without end", {Number(2), CallSubr}, {}, FoInPgmCounterStackFull},
        {"calls in calls without end", {Number(3), CallSubr}, {}, FoInPgmCounterStackFull},
        {"another program's subroutine", {Number(0), Number(4), e, CallOtherSubr}, {}, FoInOtherSubrUnknown},
        {"a flex without points",
         {Number(0), Number(0), Number(0), Number(3), Number(0), e, CallOtherSubr},
         {},
         FoInBadSubr2Count},
        {"more results than there is room for",
         {Number(21), Number(3), e, CallOtherSubr},
         {},
         FoInOtherSubrOperandCount},
        {"an accent that the encoding lacks",
         {Number(0), Number(0), Number(0), Number(65), Number(0), e, SEAC},
         {},
         FoInUnknownSeacCode},
        {"an accent that the font lacks",
         {Number(0), Number(0), Number(0), Number(65), Number(66), e, SEAC},
         {},
         FoInUnknownSeacGlyph},
    };
    // Their numbers run from 0 to 3, which makes 4 the first one that is missing. The hint case
    // must get 1 back from its Pop, for 3 would lead into the endless calls. Subroutine 3 calls
    // itself twice, so an error has to end the whole program: if it ended just the innermost call,
    // the second calls would double the work at every level.
    _text.subroutines = {{Return},
                         {Number(1), Number(2), 1, Return}, // a stem
                         {Number(2), CallSubr, Return},
                         {Number(3), CallSubr, Number(3), CallSubr}};
    for (const Case& c : cases) {
        // Keeps the underscore and drops the A of the case before.
        _text.glyphs.resize(1);
        _text.glyphs.push_back({"A", c.program});
        QRTType1Font* font = Load(_text.MakeBinary());
        ASSERT_NE(font, nullptr) << c.what;
        int advance = 0;
        unsigned error = 0;
        const std::unique_ptr<QRTGlyphOutline> outline = Draw(*font, u'A', advance, error);
        EXPECT_EQ(error, c.error) << c.what;
        // The search goes on from the last match, so the expected points must come in their order,
        // while others may lie between them, such as those of a flattened curve. Once a point is
        // missing, the search stands at the end and the points after it are reported too.
        auto point = outline->Points.begin();
        for (const Point& end : c.ends) {
            point = std::find(point, outline->Points.end(), end);
            EXPECT_NE(point, outline->Points.end()) << c.what << ": " << end.x << " " << end.y;
        }
        // The loop above checks nothing for a case without points, so this makes sure that the
        // error came before any drawing. A mere move would already count, as it leaves a point in
        // the outline.
        if (c.ends.empty()) {
            EXPECT_THAT(outline->Points, IsEmpty()) << c.what;
        }
    }
}

TEST_F(Type1Font, AccentedCharactersAreMadeOfTwoGlyphs)
{
    // The operands of SEAC are the accent's bearing, its offset in x and y, the letter's code and
    // the accent's code. As 193 is too large for Number, it takes two bytes: (247 - 247) * 256 +
    // 85 + 108.
    const auto accented = [](int bearing, int x) { // 193: the accent in the standard encoding
        return Program{Number(bearing), Number(90), HSBW,      Number(7), Number(x), Number(50),
                       Number(65),      247,        193 - 108, Escape,    SEAC};
    };
    // The accent is expected at the character's bearing less the accent's, plus the offset and the
    // bearing in the accent's own program: 2 - 7 + 30 + 7 = 32. An offset of -20 would put it at
    // -18, so both glyphs move right by 20 instead, the accent to 2 and the letter from 1 to 21.
    struct Case
    {
        int x;
        Point accent, letter;
    } cases[] = {{30, {2 - 7 + 30 + 7, 50}, {1, 0}}, {-20, {2 - 7 + 7, 50}, {21, 0}}};
    for (const Case& c : cases) {
        _text.glyphs.resize(1);
        _text.glyphs.insert(_text.glyphs.end(),
                            {{"A", MakeSquare(1, 0)}, {"grave", MakeSquare(7, 0)}, {"Agrave", accented(2, c.x)}});
        QRTType1Font* font = Load(_text.MakeBinary());
        ASSERT_NE(font, nullptr);
        int advance = 0;
        unsigned error = 0;
        const std::unique_ptr<QRTGlyphOutline> outline = Draw(*font, u'\u00C0', advance, error);
        EXPECT_EQ(error, 0u);
        // The letter's program sets 100, which must not replace the 90 of the character.
        EXPECT_EQ(advance, 90) << "the letter's own width counts nothing";
        ASSERT_EQ(outline->Points.size(), 8u);
        // The accent is drawn before the letter, so its four points come first.
        EXPECT_EQ(outline->Points[0], c.accent);
        EXPECT_EQ(outline->Points[4], c.letter);
    }
}

TEST_F(Type1Font, TheUnderscoreStandsForMissingCharacters)
{
    _text.glyphs.push_back({".notdef", MakeSquare(0, 0)});
    QRTType1Font* font = Load(_text.MakeBinary());
    ASSERT_NE(font, nullptr);
    // The font has both glyphs now, and the underscore goes before .notdef.
    EXPECT_EQ(static_cast<QRTPostScriptGlyph*>(font->GetDefaultGlyph())->GetName(), "underscore");

    // Takes away the underscore, which is the first glyph, and leaves .notdef as the only choice.
    _text.glyphs.erase(_text.glyphs.begin());
    // Cuts off the box and whatever follows it in the header.
    _text.header = _text.header.substr(0, _text.header.find("/FontBBox"));
    _text.glyphs.push_back({"A", MakeSquare(3, 60)});
    font = Load(_text.MakeBinary());
    ASSERT_NE(font, nullptr);
    const auto* glyph = static_cast<QRTPostScriptGlyph*>(font->GetDefaultGlyph());
    EXPECT_EQ(glyph->GetName(), ".notdef");
    // The underscore's own character leads to the substitute as well, and to the same object, not
    // a copy.
    EXPECT_EQ(font->GetGlyphEntry(u'_')->Glyph.get(), glyph);
    const auto* letter = static_cast<QRTPostScriptGlyph*>(font->GetGlyphEntry(u'A')->Glyph.get());
    EXPECT_NE(letter->GetOutline(QRTOutlineGlyph::DefaultQuality), nullptr)
        << "a font without a box measures its glyphs";
}

TEST_F(Type1Font, TextsBecomeClosedPolylines)
{
    _text.glyphs.push_back({"A", MakeSquare(20, 5)});
    QRTType1Font* font = Load(_text.MakeBinary());
    ASSERT_NE(font, nullptr);
    QRT2DGeomTextAttributeSet attributes; // in the font's units
    attributes.Spacing = 0;
    QRT2DGeomTextPolylineList list;
    ASSERT_EQ(font->GetTextPolyLine("AA", attributes, list), S_OK);
    EXPECT_THAT(list.ContourSizes, ElementsAre(5, 5));
    ASSERT_EQ(list.GetPointCount(), 10);
    EXPECT_EQ(list.Points[0], QRTMathPoint2Df(20, 5));
    EXPECT_EQ(list.Points[4], list.Points[0]);
    // 100 + 20: the second letter is placed by the width in the glyph's program, although Metrics
    // gives the A a width of 500.
    EXPECT_EQ(list.Points[5], QRTMathPoint2Df(120, 5)) << "after the glyph's advance";
}

TEST_F(Type1Font, DamagedFilesAreNamed)
{
    _text.glyphs.push_back({"A", MakeSquare(0, 0)});
    // The copies are made after the A was added, so each differs from a font that loads just by
    // the change made to it below.
    Type1Text noGlyphs = _text, noDefault = _text, noBox = _text, manyPrograms = _text;
    noGlyphs.hints = std::string(40, ' ') + "/CharStrings 5 dict dup begin end\n";
    // Neither an underscore nor a .notdef is left to stand for missing characters.
    noDefault.glyphs.erase(noDefault.glyphs.begin());
    // The box is all that this header keeps, so the font's name is what the loader misses first.
    noBox.header = "/FontBBox [0 0 1 1] def\n";
    const std::string file = _text.MakeBinary(), segments = _text.MakeSegments();
    std::string badType = segments, badLength = segments;
    // A segment begins with the byte 80, its type and four bytes of length, the lowest first. Byte
    // 1 is therefore the type, and byte 5 the highest part of the length, which 0x7F makes far
    // longer than the file.
    badType[1] = 7;
    badLength[5] = 0x7F;
    struct Case
    {
        const char *name, *message;
        std::string file;
    } cases[] = {
        {"sample.pfb", "missing 80 hexa code", file},
        {"sample.pfb", "invalid segment type", badType},
        {"sample.pfb", "invalid segment in", badLength},
        {"sample.t1", "currentfile eexec does not exist", "%!PS\n" + _text.header},
        {"sample.t1", "has no RD instruction", file.substr(0, file.size() - 50)},
        {"sample.t1", "has no CharStrings", file.substr(0, file.find("eexec") + 60)},
        {"sample.t1", ".notdef char is undefined", noDefault.MakeBinary()},
        {"sample.t1", "bad FontName", noBox.MakeBinary()},
    };
    for (const Case& c : cases) {
        // The messages are written while the font is loaded, so capturing has to start before
        // Load.
        testing::internal::CaptureStderr();
        EXPECT_EQ(Load(c.file, c.name), nullptr) << c.message;
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(c.message));
        // The next case may use another extension, and a damaged file left in the folder could add
        // its own message to that output.
        std::filesystem::remove(_environment.GetFolder() / "PostScript" / c.name);
    }
    // This file loads under the name sample.t1. Here it lacks a metric file of its own name, and
    // sample.afm does not stand in for it.
    _environment.AddFile("PostScript/alone.t1", file);
    FontEnvironment::Forget();
    testing::internal::CaptureStderr();
    EXPECT_EQ(QRTFont::sGetFont("alone.t1"), nullptr);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("alone.afm file does not exist"));
}

TEST_F(Type1Font, MetricsComeFromTheMetricFile)
{
    // The font has a program for the underscore only, so the entries checked below can come from
    // nowhere but these lines. The last line has neither a name nor a box, and must not keep the
    // font from loading.
    QRTType1Font* font = Load(_text.MakeBinary(), "sample.t1",
                              "C 32 ; WX 278 ; N space ; B 0 0 0 0 ;\nC 65 ; WX 500 ; N A ; B 10 -5 490 470 ;\n"
                              "C -1 ; WX 510 ; N Asmall ; B 10 -5 490 480 ;\nC 66 ; WX 1 ;\n");
    ASSERT_NE(font, nullptr);
    struct Case
    {
        char16_t code;
        int top, bottom, advance;
    } cases[] = {{u' ', 0, 0, 278}, {0xA0, 0, 0, 278}, {u'A', 470, -5, 500}, {0xF761, 480, -5, 510}};
    // One glyph may serve several characters: the space also answers for the no-break space 0xA0,
    // and Asmall is found at 0xF761.
    for (const Case& c : cases) {
        const QRTGlyphEntry* entry = font->GetGlyphEntry(c.code);
        ASSERT_NE(entry, nullptr) << int{c.code};
        EXPECT_EQ(entry->Top, c.top) << int{c.code};
        EXPECT_EQ(entry->Bottom, c.bottom) << int{c.code};
        EXPECT_EQ(entry->Right, c.advance) << int{c.code};
    }

    const std::string items = "FullName Sample Narrow\nWeight Semi Bold\nCapHeight 722\nAscender 741\nDescender -200\n";
    // The font file stays empty, since the metrics are read from the .afm and .inf files beside
    // it.
    const std::string path = _environment.AddFile("a.pfb", "");
    _environment.AddFile("a.afm",
                         MakeMetricFile("C 33 ; WX 5 ; N exclam ; B 0 0 0 0 ;\nC 35 ; WX 7 ; N a ; B 0 0 0 0 ;\n"
                                        "C -1 ; WX 9 ; N b ; B 0 0 0 0 ;\n",
                                        items));
    QRTFontMetrics metrics;
    EXPECT_EQ(QRTPostScriptFont::GetPSFontMetrics(path, metrics), E_FAIL) << "without its .inf file";
    _environment.AddFile("a.inf", "StemWidth 84\n");
    EXPECT_EQ(QRTPostScriptFont::GetPSFontMetrics(path, metrics), S_OK);
    EXPECT_EQ(metrics.WidthClass, 2);
    EXPECT_EQ(metrics.WeightClass, 600);
    // The glyph with code -1 is not encoded and counts for neither end of the range.
    EXPECT_EQ(metrics.FirstChar, 33);
    EXPECT_EQ(metrics.LastChar, 35);
    EXPECT_EQ(metrics.Ascent, 741);
    EXPECT_EQ(metrics.Descent, -200);
    EXPECT_EQ(metrics.EmAscent, 722);
    EXPECT_EQ(metrics.StemWidth, 84);
    // The widths stand in the order of the file and include the unencoded glyph. They cannot be
    // indexed by code: 35 is at index 1, not at 35 - 33 = 2.
    EXPECT_THAT(metrics.GlyphWidths, ElementsAre(5, 7, 9));
    EXPECT_EQ(QRTPostScriptFont::GetPSFontMetrics("nothing", metrics), E_FAIL);
}

/// Text heights count the font's capitals, and its quality their height.
TEST_F(Type1Font, QualityGrowsInSteps)
{
    _text.glyphs.push_back({"A", MakeSquare(0, 0)});
    QRTType1Font* font = Load(_text.MakeBinary());
    ASSERT_NE(font, nullptr);
    const double usual = font->GetQuality();
    // A character that occurs twice is asked for once.
    font->InitTextShow(u"AA", 2);
    const std::unique_ptr<QRTGlyphCodeSet> codes = font->TakeCodesToTessellate();
    ASSERT_NE(codes, nullptr);
    EXPECT_THAT(codes->GetCodes(), ElementsAre(u'A'));
    // Builds the outline, after which showing the same text leaves no codes to take.
    font->TessGlyphList(1, u"A");
    font->InitTextShow(u"A", 1);
    EXPECT_EQ(font->TakeCodesToTessellate(), nullptr) << "it is there";

    const auto* glyph = static_cast<const QRTOutlineGlyph*>(font->GetGlyphEntry(u'A')->Glyph.get());
    // A change of one percent is too small for a step, so the old quality stays and no second
    // outline is made.
    font->SetQuality(usual * 0.99);
    EXPECT_EQ(font->GetQuality(), usual);
    EXPECT_EQ(glyph->GetOutline(QRTOutlineGlyph::CustomQuality), nullptr);
    // Half the quality is a step of its own. SetQuality itself makes the custom outline of the
    // glyph that is already there, without another call of TessGlyphList.
    font->SetQuality(usual * 0.5);
    EXPECT_EQ(font->GetQuality(), usual * 0.5);
    EXPECT_NE(glyph->GetOutline(QRTOutlineGlyph::CustomQuality), nullptr);
    font->ResetQuality();
    EXPECT_EQ(font->GetQuality(), usual);
    EXPECT_EQ(glyph->GetOutline(QRTOutlineGlyph::CustomQuality), nullptr);
}

TEST_F(Type1Font, SmallLettersAreDrawnByTheFaceOfAHost)
{
    // The functions capture nothing, as they have to fit into a constant table. The table is
    // static because the library is given its address and not its contents.
    static constexpr QRTSystemFaces Faces = {
        [](const char16_t*, QRTFontDescription& out) {
            // Copies six characters without a zero after them, so the rest of the name must be
            // zero already.
            std::u16string_view(u"Sample").copy(out.face, 6);
            return true;
        },
        [](const QRTFontDescription&, char16_t, double, int, int, int width, int height, std::uint8_t* coverage) {
            // An even coverage of 200 can be recognized later as the alpha of a pixel.
            std::fill_n(coverage, width * height, std::uint8_t{200});
            return true;
        },
        [](const QRTFontDescription&, const char*, unsigned, void*, unsigned) { return -1; }};
    QRTSetSystemFaces(&Faces);
    // The relation must be there before the font is loaded, as it ties the font to the face that
    // draws its pictures.
    _environment.AddFile("PostScriptRelatedTrueType", "sample.t1  Sample Sans Bold \n");
    _text.glyphs.push_back({"A", MakeSquare(0, 0)});
    QRTType1Font* font = Load(_text.MakeBinary());
    ASSERT_NE(font, nullptr);

    const float at[] = {0, 0};
    QRT2DGeomTextAttributeSet attributes;
    QRT2DGeomTextBoundingBox frame;
    QRTFont::sComputeGeomAttributeSet(attributes, at, "", 10, 0, 3, 1, font, 0, 0, 0, 1, 0, 0, 0);
    font->Compute2DGeomTextBoundingBox("AA", attributes, frame);
    const QRT2DViewpoint view({0, 0}, 1);
    PixmapRenderingInformationType information;
    information.Projection = &view;
    const float viewport[] = {400, 400, 1, 1};
    std::ranges::copy(viewport, information.ViewportValues);
    const auto show = [&](QRTTextOutput output) {
        return font->Show2DText(output, &information, 2, u"AA", attributes, frame);
    };
    const auto* list = static_cast<const QRT2DGeomTextPixmapList*>(show(QRTTextAsGlyphImages));
    ASSERT_NE(list, nullptr);
    ASSERT_EQ(list->Entries.size(), 2u);
    // Two equal letters share the length of the frame, so the step to the second is half of it.
    EXPECT_FLOAT_EQ(list->Entries[0].dx, frame.Length / 2) << "to the next letter";
    // 358 lies two degrees from a full turn, and is expected to use the picture made for the
    // upright text: the count below is still 1.
    information.ScreenAngle = 358; // turned by little more than nothing
    const auto* whole = static_cast<const QRT2DGeomTextPixmap*>(show(QRTTextAsImage));
    ASSERT_NE(whole, nullptr);
    unsigned red, green, blue, alpha = 0;
    whole->Image->GetColorAtPixel(1, 1, &red, &green, &blue, &alpha);
    EXPECT_EQ(alpha, 200u);
    const auto& glyph = static_cast<const QRTPostScriptGlyph&>(*font->GetGlyphEntry(u'A')->Glyph);
    EXPECT_EQ(glyph.GetPictureCount(), 1);
    // Seven degrees are too many for the upright picture, so the glyph gets a second one.
    information.ScreenAngle = 7;
    show(QRTTextAsImage);
    EXPECT_EQ(glyph.GetPictureCount(), 2);
    // Later tests must not draw with the faces of this one.
    QRTSetSystemFaces(nullptr);
}

/// A host may have a TrueType face that draws pictures of the glyphs.
TEST_F(Type1Font, ARelatedFaceIsReachedByTheFontsOwnCodes)
{
    static constexpr QRTSystemFaces Faces = {
        [](const char16_t* name, QRTFontDescription& out) {
            std::u16string_view(u"Sample").copy(out.face, 6);
            // Accepts the bare name, so the blanks around it in the relation file must be gone by
            // now.
            return std::u16string_view(name) == u"Sample Sans Bold";
        },
        [](const QRTFontDescription&, char16_t, double, int, int, int, int, std::uint8_t*) { return false; },
        [](const QRTFontDescription&, const char*, unsigned offset, void* buffer, unsigned size) {
            constexpr std::uint8_t Table[] = {0, 0, 0, 1, 0, 3, 0, 0, 0, 0, 0, 12}; // one map, of symbols
            // Offset and size are not checked, so what is asked for has to lie within the twelve
            // bytes.
            std::copy_n(Table + offset, size, static_cast<std::uint8_t*>(buffer));
            return static_cast<int>(size);
        }};
    QRTSetSystemFaces(&Faces);
    _environment.AddFile("PostScriptRelatedTrueType", "/ names\nsample.t1  Sample Sans Bold \n");
    _text.glyphs.push_back({"A", MakeSquare(0, 0)});
    // Puts the A at 7 and leaves the underscore without a code, which tells the font's own codes
    // from the standard ones.
    _text.header += "/Encoding 256 array\n0 1 255 {1 index exch /.notdef put} for\ndup 7 /A put\nreadonly def\n";
    // Removes the standard encoding, so that the one just added is the only one. The text searched
    // for does not match "/Encoding 256".
    _text.header.erase(_text.header.find("/Encoding Standard"), std::string("/Encoding StandardEncoding def\n").size());
    const QRTType1Font* font = Load(_text.MakeBinary());
    QRTSetSystemFaces(nullptr);
    ASSERT_NE(font, nullptr);
    ASSERT_NE(font->GetRelatedTrueTypeFont(), nullptr);
    EXPECT_EQ(font->GetRelatedTrueTypeFont()->FaceName, u"Sample");
    EXPECT_FALSE(font->GetRelatedTrueTypeFont()->IsUnicode);
    const auto getByte = [&](char16_t code) {
        return static_cast<const QRTPostScriptGlyph&>(*font->GetGlyphEntry(code)->Glyph).GetEncodingByte();
    };
    EXPECT_EQ(getByte(u'A'), 7);
    // A glyph that the font's encoding lacks is given the byte of a space.
    EXPECT_EQ(getByte(u'_'), ' ');
}

TEST(PostScriptRelations, AreCheckedLineByLine)
{
    struct Case
    {
        const char *text, *message;
    } cases[] = {
        {"/ all\na.pfb Sample\nb.pfb\n", "file,3 line , the TrueType FullName is missing"},
        {"a.pfb Sample", "file,1 line , the End Of Line is missing"},
        {" Sample\n", "invalid name:  in"},
    };
    for (const Case& c : cases) {
        FontEnvironment environment;
        environment.AddFile("PostScriptRelatedTrueType", c.text);
        testing::internal::CaptureStderr();
        // Asking for the number of fonts is enough to have the file read.
        QRTFont::sGetFontCount();
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(c.message));
        // One bad line discards the whole file, even the valid entry for a.pfb before it.
        EXPECT_THAT(QRTPostScriptFont::sRelatedTrueTypeFullName, IsEmpty());
    }
}

TEST(GlyphNames, StandForCharacters)
{
    // The second character is 0 unless a name stands for two, as hyphen and Delta do. "union"
    // begins like the form with hexadecimal digits, but has to be found as a name.
    struct Case
    {
        const char* name;
        char16_t first, second;
    } cases[] = {{"A", u'A', 0},
                 {"zeta", 0x3B6, 0},
                 {"Asmall", 0xF761, 0},
                 {"hyphen", u'-', 0xAD},
                 {"Delta", 0x394, 0x2206},
                 {".notdef", u'_', 0},
                 {"uni20AC", 0x20AC, 0},
                 {"uniXYZ", 0, 0},
                 {"union", 0x222A, 0},
                 {"zz", 0, 0},
                 {"", 0, 0}};
    for (const Case& c : cases) {
        // Both start at 1, so a result of 0 must have been written.
        char16_t first = 1, second = 1;
        QRTType1Font::sDetermineUnicodeCode(c.name, first, second);
        EXPECT_EQ(first, c.first) << c.name;
        EXPECT_EQ(second, c.second) << c.name;
    }
    // The standard encoding differs from ASCII here, where 39 is the straight quote. Codes without
    // a glyph give an empty name.
    EXPECT_EQ(GetStandardGlyphName(39), "quoteright");
    EXPECT_EQ(GetStandardGlyphName(251), "germandbls");
    EXPECT_EQ(GetStandardGlyphName(0), "");
}

TEST(PostScriptNames, LoseTheirStyle)
{
    // The long name comes from the full name and the short one from the font name, where capitals
    // show the words: "ABCDeFont" becomes "ABC De Font". Bold and italic words go, but those for
    // the width stay and also set a number. "Roman" goes when it is the weight, as in S052, and
    // stays when the weight is Bold.
    struct Case
    {
        const char *fullName, *fontName, *weight;
        float angle;
        const char *longName, *shortName;
        int bold, italic, width;
    } cases[] = {
        {"Times Bold Italic", "Times-BoldItalic", "Bold", -15.5, "Times", "Times", 1, 1, 0},
        {"Sans Narrow Bold", "SansNarrow-Bold", "Bold", 0, "Sans Narrow", "Sans Narrow", 1, 0, -3},
        {"Sans Condensed", "ABCDeFont", "Medium", 0, "Sans Condensed", "ABC De Font", 0, 0, -2},
        {"S052 Roman", "S052-Roman", "Roman", 0, "S052", "S052", 0, 0, 0},
        {"Sample Roman Bold", "SampleRoman-Bold", "Bold", 0, "Sample Roman", "Sample Roman", 1, 0, 0},
    };
    for (const Case& c : cases) {
        EnvOutlineFontHeaderType header;
        header.FullName = c.fullName;
        header.PostScriptName = c.fontName;
        header.WeightName = c.weight;
        header.ItalicAngle = c.angle;
        QRTPostScriptFont::sFillListNames(header, c.fontName, false);
        EXPECT_EQ(header.LongName, c.longName);
        EXPECT_EQ(header.ShortName, c.shortName);
        EXPECT_EQ(header.Bold, c.bold) << c.fullName;
        EXPECT_EQ(header.Italic, c.italic) << c.fullName;
        EXPECT_EQ(header.WidthClass, c.width) << c.fullName;
    }
    std::string name = "a--b";
    QRTPostScriptFont::sModifyShortTabNameToOurTaste(name);
    EXPECT_EQ(name, "a-b");
}

TEST_F(Type1Font, ADamagedNeighbourKeepsNobodyOffTheLists)
{
    // The first byte is right and the type is not, so reading gets as far as the segment's type.
    // The name in the next file lacks its parentheses.
    _environment.AddFile("PostScript/a.pfb", "\x80\x09");
    _environment.AddFile("PostScript/b.t1", "/FullName Sample def\n");
    Load(_text.MakeBinary());
    QRTString longName, shortName, family, weight, fullName, postScriptName;
    int bold = -1, italic = -1, proportional = -1;
    float angle = 0;
    testing::internal::CaptureStderr();
    // Finding the index reads the neighbours too, so their messages belong to this output.
    QRTFont::sGetFontOtherGeneralInformation(QRTFont::sFindFontIndex("sample.t1"), longName, shortName, bold, italic,
                                             family, proportional, angle, weight, fullName, postScriptName);
    const std::string text = testing::internal::GetCapturedStderr();
    EXPECT_STREQ(fullName, "Sample Bold");
    EXPECT_STREQ(shortName, "Sample");
    EXPECT_THAT(text, HasSubstr("invalid segment type in compressed"));
    EXPECT_THAT(text, HasSubstr("bad FullName in"));
}

TEST_F(Type1Font, CharacterSetsDependOnTheSystemsLanguage)
{
    struct Case
    {
        const char* group;
        int codePage;
        const char* language;
    } cases[] = {{"", 1252, "Western"},
                 {"", 1250, "Eastern"},
                 {"/LanguageGroup 1 def\n", 950, "Traditional Chinese"},
                 {"/LanguageGroup 1 def\n", 1252, "Japanese"}};
    // Keeps the hints as they were, so that the language groups of the cases do not pile up.
    const std::string hints = _text.hints;
    for (const Case& c : cases) {
        // The language is settled while the font is loaded, so the code page has to be set first.
        // The same group 1 is Traditional Chinese under 950 and Japanese under 1252.
        QRTSetAnsiCodePage(c.codePage);
        _text.hints = hints + c.group;
        const QRTFont* font = Load(_text.MakeBinary());
        ASSERT_NE(font, nullptr);
        EXPECT_EQ(QRTFont::sEnvFontGenInfo[font->GetIndex()].Language, c.language);
    }
    QRTSetAnsiCodePage(0);
}

TEST_F(Type1Font, AnInfFileKnowsTheNamesOfLists)
{
    // The height of 650 takes the place of the 700 that the font has without this file. The menu
    // name loses its parentheses but keeps its hyphen, and replaces the short name only.
    _environment.AddFile("PostScript/sample.inf", "PCLStrokeWeight 0\nMSMenuName (Menu-Name)\nCapHeight 650\n");
    QRTType1Font* font = Load(_text.MakeBinary());
    ASSERT_NE(font, nullptr);
    EXPECT_EQ(font->GetUnits(), 650);
    QRTString longName, shortName, family, weight, fullName, postScriptName;
    int bold = -1, italic = -1, proportional = -1;
    float angle = 0;
    QRTFont::sGetFontOtherGeneralInformation(font->GetIndex(), longName, shortName, bold, italic, family, proportional,
                                             angle, weight, fullName, postScriptName);
    EXPECT_STREQ(longName, "Sample");
    EXPECT_STREQ(shortName, "Menu-Name");
    // The full name of this font is "Sample Bold", so without the .inf file the name would count.
    EXPECT_EQ(bold, 0) << "the file's stroke weight decides";
}

} // namespace
