// Stroke fonts: the file's rules and what breaks them, the layout of a text, and the font that the library brings.

#include "FontEnvironment.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/QRTFontResourceError.h"
#include "fonts/stroke/QRTStrokeFont.h"
#include "fonts/stroke/QRTStrokeGlyph.h"
#include "system/QRTFiles.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>
#include <set>

namespace {

/// A stroke font of its own, read anew from each text.
class StrokeFont : public testing::Test
{
protected:
    // Builds a new font from the text, which is written over the one test file. Text that breaks a
    // rule of the format makes ReadStrokeFontFile throw QRTFontResourceError, which is passed on
    // to the caller. A later call destroys the font that an earlier one returned.
    QRTStrokeFont& Read(const std::string& text)
    {
        const std::string path = _environment.AddFile("Stroke/test.font", text);
        _environment.Forget();
        // The comma runs sGetFontCount first and drops its result; the index is what
        // sFindFontIndex returns.
        const int index = (QRTFont::sGetFontCount(), QRTFont::sFindFontIndex("test.font"));
        _font = std::make_unique<QRTStrokeFont>(index);
        _font->ReadStrokeFontFile();
        return *_font;
    }
    // The code must have an entry in the font: GetGlyphEntry can return null, and neither the
    // pointer nor the cast is checked here.
    QRTStrokeGlyph& GetGlyph(char16_t code) { return static_cast<QRTStrokeGlyph&>(*_font->GetGlyphEntry(code)->Glyph); }

    // Scales of 1, ones on the matrix diagonal, an upright axis and no spacing keep results in the
    // font's own units, so expected places can be worked out from the numbers in the font text.
    static QRT2DGeomTextAttributeSet MakeAttributes(int path = 0, int pitch = 1)
    {
        QRT2DGeomTextAttributeSet attributes;
        attributes.Path = static_cast<std::int16_t>(path);
        attributes.PitchMode = static_cast<std::int16_t>(pitch);
        attributes.Spacing = 0;
        attributes.AxisAngle = std::numbers::pi_v<float> / 2;
        attributes.ScaleX = attributes.ScaleY = attributes.SpacingScale = 1;
        attributes.Matrix[0] = attributes.Matrix[3] = 1;
        return attributes;
    }

    FontEnvironment _environment;
    std::unique_ptr<QRTStrokeFont> _font;
};

using Points = std::vector<QRTStrokeGlyph::Point>;

TEST_F(StrokeFont, ThePenDrawsFromPlaceToPlace)
{
    // The grid is 10 wide, so 5 is taken from the first x of a glyph; the pairs after it are steps
    // from the last place. For B, 1 1 gives (-4, 1), then 2 0 gives (-2, 1) and 0 2 gives (-2, 3).
    // The pair 128 0 lifts the pen, so 3 3 starts a second stroke at (1, 6).
    Read("/ a comment\n"
         "10 20\n"
         "\n"
         "$ 0041 0 0 5 10 ; the rest is said to people\n"
         "/ between characters\n"
         "% 0042 1 1 2 0\n0 2 128 0 3 3 1 1\n;\n"
         "$ 0041 9 9 9 9 ;\n"
         "$ 0020 ;\n"
         "$ 0043 5 0 0 5");
    EXPECT_EQ(GetGlyph('A').Points, (Points{{-5, 0}, {0, 10}}))
        << "the pen starts at the left side; the first A counts";
    EXPECT_EQ(GetGlyph('B').Points, (Points{{-4, 1}, {-2, 1}, {-2, 3}, {1, 6}, {2, 7}}));
    EXPECT_EQ(GetGlyph('B').StrokeSizes, (std::vector<std::int16_t>{3, 2}));
    // The order is top, bottom, right, left.
    EXPECT_EQ(GetGlyph('B').Box, (QRTGlyph::GlyphBox{7, 1, 2, -4}));
    EXPECT_EQ(GetGlyph(' ').Box, (QRTGlyph::GlyphBox{20, -1, 3, -3})) << "part of the cell";
    EXPECT_EQ(GetGlyph('C').Points.size(), 2u) << "ended by the file";
    EXPECT_EQ(_font->GetUnits(), 20);
    EXPECT_EQ(_font->GetCellRight(), 5);
    EXPECT_EQ(_font->GetCellLeft(), -5);
    // The space wins although A stands before it in the file; the next test has no space and gets
    // the 0.
    EXPECT_EQ(_font->GetDefaultCharCode(), u' ');
}

// With X the first x counts from 0, whereas a plain grid of width 10 would have made it -5.
TEST_F(StrokeFont, TheGridLineDecidesWhereXBegins)
{
    Read("10 20 X\n$ 0030 0 0 1 1 ;\n");
    EXPECT_EQ(GetGlyph('0').Points.front(), (QRTStrokeGlyph::Point{0, 0}));
    EXPECT_EQ(_font->GetDefaultCharCode(), u'0');
    // In a VARIABLE font the first four numbers are the box, here the four nines, so the pen
    // starts at 1 0. There is no common cell width, and the right side of the cell is 0.
    Read("VARIABLE 20\n$ 0030 9 9 9 9 1 0 1 1 ;\n"); // with a box
    EXPECT_EQ(GetGlyph('0').Points.front(), (QRTStrokeGlyph::Point{1, 0}));
    EXPECT_EQ(_font->GetCellRight(), 0);
}

TEST_F(StrokeFont, SaysWhatIsWrong)
{
    // One starting place and 2048 steps, each of them small enough, so that their number is what
    // gets refused.
    std::string endless = "9 9\n$ 0041 0 0";
    for (int i = 0; i < 2048; ++i)
        endless += " 0 1";
    // Each step of 63 is allowed, but 600 of them add up to 37800, more than a signed 16-bit
    // number holds. With the pen lifts there are 1200 pairs, fewer than in the text above.
    std::string faraway = "9 9\n$ 0041";
    for (int i = 0; i < 600; ++i)
        faraway += " 63 0 128 0";
    const struct Case
    {
        std::string text;
        std::uint32_t code;
    } cases[] = {
        {"", FoSxIncompFont},
        {"/ nothing\n/ else\n", FoSxIncompFont},
        {"10\n", FoSxIncompGrid},
        {"99999999999 20\n", FoSxInteger},
        {"300 20\n", FoSxWidthLarge},
        {"129 20 X\n", FoSxWidthLarge},
        {"10 130\n", FoSxTopLarge},
        {"10 20\n", FoInNoDefaultChar},
        {"10 20\n$ 2300 0 0 1 1 ;\n", FoInNoDefaultChar},
        {"10 20\nA 0041 0 0 ;\n", FoSxDollar},
        {"10 20\n$ 41 0 0 ;\n", FoSxCodeLength},
        {"10 20\n$ zzzz 0 0 ;\n", FoSxHexaCode},
        {"VARIABLE 20\n$ 0041 1 2 3\n", FoSxVarDescr},
        {"10 20\n$ 0041 0 0 1 ;\n", FoSxPartialPair},
        {"10 20\n$ 0041 64 0 ;\n", FoSxOutOfRange},
        {"10 20\n$ 0041 0 -65 ;\n", FoSxOutOfRange},
        {"10 20\n$ 0041 0 0 128 5 ;\n", FoSx128000},
        {"10 20\n$ 0041 128 0 ;\n", FoSxWrong128},
        {"10 20\n$ 0041 0 0 128 0 128 0 ;\n", FoSxWrong128},
        {endless, FoSxTooMany},
        {faraway, FoSxOutOfRange},
    };
    for (const Case& c : cases) {
        try {
            Read(c.text);
            // Reached when Read accepts a bad text. The failure doesn't end the loop, so the
            // remaining cases still run.
            ADD_FAILURE() << c.text.substr(0, 40);
        } catch (const QRTFontResourceError& error) {
            EXPECT_EQ(error.GetCode(), c.code) << c.text.substr(0, 40);
            // The file's name may stand in either part of the message, so both are searched
            // together.
            const std::string message = std::string(error.GetMessageText(0)) + error.GetMessageText(1);
            EXPECT_NE(message.find("test.font"), std::string::npos) << message;
        }
    }
}

// A is an upright line at x = 0 from 0 to 20; B runs from (-2, 0) to (2, 10). To the left, B's
// right side at 2 has to meet A's left side at 0, which puts B's origin at -2 and its first point
// at -4.
TEST_F(StrokeFont, TextGoesInFourDirections)
{
    Read("10 20\n$ 0041 5 0 0 20 ;\n$ 0042 3 0 4 10 ;\n");
    struct Case
    {
        int path, pitch;
        float x, y; // of B's first point, which is at (-2, 0) in its glyph
    } cases[] = {
        {0, 1, 0, 0},      // to the right: B's left side follows A's right one
        {0, 0, 10 - 2, 0}, // the same in cells
        {2, 1, -4, 0},     // to the left
        {1, 1, -2, -10},   // down: B's top follows A's bottom
        {3, 1, -2, 20},    // up
    };
    for (const Case& c : cases) {
        QRT2DGeomTextPolylineList list;
        QRT2DGeomTextAttributeSet attributes = MakeAttributes(c.path, c.pitch);
        ASSERT_EQ(_font->GetTextPolyLine("AB", attributes, list), S_OK);
        ASSERT_EQ(list.ContourSizes, (std::vector<std::uint32_t>{2, 2}));
        // A has two points, so index 2 is the first point of B; the sizes asserted above guarantee
        // that it exists.
        EXPECT_NEAR(list.Points[2].x, c.x, 1e-4) << c.path << c.pitch;
        EXPECT_NEAR(list.Points[2].y, c.y, 1e-4) << c.path << c.pitch;
    }
    QRT2DGeomTextPolylineList list;
    QRT2DGeomTextAttributeSet attributes = MakeAttributes();
    // Spacing is a share of the unit height: 0.5 * 20 = 10. A and B both begin on their left side,
    // so the expected x holds whichever of them stands in for the question mark.
    attributes.Spacing = 0.5f;
    _font->GetTextPolyLine("A?", attributes, list);
    EXPECT_NEAR(list.Points[2].x, 10, 1e-4) << "the default character, half a unit height further";
}

// The widest katakana, FF71, is 18 wide and sets the cell for its kind: FF72, only 4 wide, gets 9
// to either side. The ideograph keeps the full cell of 40, and A gets the sides of its own
// strokes, -10 and -4.
TEST_F(StrokeFont, HalfWidthCharactersOfAsianFontsGetHalfCells)
{
    Read("40 40\n$ 672D 0 0 40 40 ;\n$ FF71 10 0 18 20 ;\n$ FF72 10 0 4 20 ;\n$ 0041 10 0 6 20 ;\n");
    EXPECT_TRUE(_font->IsAsian());
    EXPECT_FALSE(_font->HasHangul());
    EXPECT_EQ(_font->GetWidestKatakana(), 0xFF71);
    EXPECT_EQ(_font->GetWidestHangul(), 0);
    const auto getSides = [this](char16_t code) {
        int right = 20, left = -20;
        // Both sides go in as those of the full cell and are changed in place.
        _font->AdjustFixedPitch(code, right, left);
        return std::pair(right, left);
    };
    EXPECT_EQ(getSides(0xFF72), std::pair(9, -9));
    EXPECT_EQ(getSides(0x672D), std::pair(20, -20));
    EXPECT_EQ(getSides('A'), std::pair(-4, -10));
}

// Damage may be accepted or refused with QRTFontResourceError; another exception fails the test.
TEST_F(StrokeFont, DamagedFilesAreReadToAnEnd)
{
    std::ifstream file(std::string(QRTGetDataFolder()) + "/Stroke/SSS2.font");
    const std::string sound{std::istreambuf_iterator<char>(file), {}};
    // The fixed seed gives the same damage in each run, so a failure can be repeated.
    std::mt19937 random(3);
    int refused = 0;
    for (int i = 0; i < 60; ++i) {
        // Every third text is cut at a random place; the others start out whole. Up to seven
        // characters are then overwritten with ones that mean something in the format.
        std::string text = i % 3 ? sound : sound.substr(0, random() % sound.size());
        for (int changes = random() % 8; changes > 0 && !text.empty(); --changes)
            text[random() % text.size()] = "0 9-$;\n/"[random() % 8];
        try {
            Read(text);
        } catch (const QRTFontResourceError&) {
            ++refused;
        }
    }
    // Shows that the damage really reaches the reader's checks.
    EXPECT_GT(refused, 5);
}

TEST(StrokeFontOfTheLibrary, HasWhatDrawingsNeed)
{
    const FontEnvironment environment;
    const QRTFont* font = QRTFont::sGetFont("SSS2.font");
    ASSERT_NE(font, nullptr);
    EXPECT_EQ(font->GetDefaultCharCode(), u'_');
    for (char16_t code = 0x20; code < 0x100; ++code)
        EXPECT_EQ(font->GetGlyphEntry(code) != nullptr, code < 0x7F || code > 0x9F) << std::hex << int(code);
    // The loop also visits the literal's closing null, which the check for !code lets pass.
    for (const char16_t code : u"\u2300\u2220\u23E4\u23E5\u232D\u2316\u25CE\u232F\u2197\u2330\u2334\u2335\u21A7\u03A9")
        EXPECT_TRUE(!code || font->GetGlyphEntry(code)) << std::hex << int(code);
    EXPECT_EQ(font->GetGlyphEntry(u'H')->Glyph->Box.Top, font->GetUnits()) << "capitals are as high as the text";

    const int smallTop = font->GetGlyphEntry(u'x')->Glyph->Box.Top;
    for (const char16_t code : {u'i', u'j', u'\u00E4', u'\u00F6', u'\u00FC'}) {
        const QRTGlyph& letter = *font->GetGlyphEntry(code)->Glyph;
        // Becomes the lowest point above the height of x, which is the underside of the dots.
        int dots = letter.Box.Top;
        for (const auto& point : static_cast<const QRTStrokeGlyph&>(letter).Points)
            dots = point.y > smallTop ? std::min<int>(dots, point.y) : dots;
        // The gap must be at least a fifth of the unit height, which is two pixels where that
        // height has ten.
        EXPECT_GE(10 * (dots - smallTop), 2 * font->GetUnits())
            << "where capitals have 10 pixels, a row below the dots is free: " << int(code);
        EXPECT_LE(letter.Box.Top, font->GetUnits()) << "texts get no higher: " << int(code);
    }

    std::set<int> places; // of the strokes that fill a dot
    for (const auto& point : static_cast<const QRTStrokeGlyph&>(*font->GetGlyphEntry(u'.')->Glyph).Points)
        places.insert(point.x);
    EXPECT_GT(places.size(), 5u);
    // Whole x values without a gap number last - first + 1: from -3 to 3 there are 7. A missing
    // column makes the set smaller than that.
    EXPECT_EQ(static_cast<int>(places.size()), *places.rbegin() - *places.begin() + 1) << "in titles it isn't hollow";
}

} // namespace
