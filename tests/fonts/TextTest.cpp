// Texts as geometry: where their letters stand, what holds them, and that they keep their look.

#include "FontEnvironment.h"
#include "SfntFile.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextBoundingBox.h"
#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/QRTFontServices.h"
#include "fonts/QRTFontTextOutput.h"
#include "fonts/TextLayout.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "streams/QRTStreamer.h"
#include "system/QRTCollection.h"
#include "system/QRTUnicodeString.h"

#include <gmock/gmock.h>

#include <cmath>
#include <thread>

using namespace QRTInternal;

namespace {

// Passes the length along, so the text needs no closing null.
QRTUnicodeString Text(std::u16string_view text)
{
    return {text.data(), static_cast<int>(text.size())};
}

// Handed over wherever a font, attributes or a text is made for a given version; the test of the
// file round trip expects it back in attributes.Version.
constexpr unsigned Current = 21000;

// The text stands at (100, 50) with a height of 10, from which the expected places in the tests
// below are worked out.
QRT2DGeomTextAttributeSet MakeAttributes(QRTFont* font, int path, int horizontal = 0, int vertical = 3, float angle = 0)
{
    constexpr float At[] = {100, 50};
    QRT2DGeomTextAttributeSet attributes;
    QRTFont::sComputeGeomAttributeSet(attributes, At, "", 10, horizontal, vertical, 1, font, path, angle, -10000, 1, 0,
                                      0, Current);
    return attributes;
}

/// Squares from 0 to 700 that advance by 1000; capitals are 700 high.
struct SquareText : testing::Test
{
    // The environment is a member and so exists before this body runs. The default font has glyphs
    // for A to Z and nothing else, which makes the tabulator, the space and the emoji below
    // characters without a glyph.
    SquareText() { environment.AddFile("TrueType/squares.ttf", MakeFont({})); }
    FontEnvironment environment{{"QRTVisTesselation", "1"}};
};

// Checks origins against hand-made places, then that the frame encloses both squares. Horizontal 0
// starts at the given point, 1 centres on it and 2 ends there; vertical 3 puts the baseline on it
// and 0 the top of the capitals.
TEST_F(SquareText, LettersStandInTheirCellsOnAllPaths)
{
    QRTFont* font = QRTFont::sGetFont("squares.ttf", Current);
    ASSERT_NE(font, nullptr);
    // Capitals of 700 font units become 10 high, so an advance of 1000 is about 14.29 and the
    // second letter of the first case stands near x = 114.29.
    constexpr float Unit = 10 / 700.0f;
    struct Case
    {
        // Aligned at the top, the baseline drops by the height of 10, from 50 to 40. In a column
        // the letters are centred, half an advance to the left of the point, and follow each other
        // at a distance of 10.
        int path, horizontal, vertical;
        QRTMathPoint2Df start, first, second; // of the text, and the origins of two letters
    } cases[] = {
        {ToTheRight, 0, 3, {100, 50}, {100, 50}, {100 + 1000 * Unit, 50}},
        {ToTheRight, 2, 3, {100 - 2000 * Unit, 50}, {100 - 2000 * Unit, 50}, {100 - 1000 * Unit, 50}},
        {ToTheRight, 0, 0, {100, 40}, {100, 40}, {100 + 1000 * Unit, 40}},
        {ToTheLeft, 2, 3, {100, 50}, {100 - 1000 * Unit, 50}, {100 - 2000 * Unit, 50}},
        {Down, 1, 0, {100, 50}, {100 - 500 * Unit, 40}, {100 - 500 * Unit, 30}},
        {Up, 1, 3, {100, 50}, {100 - 500 * Unit, 50}, {100 - 500 * Unit, 60}},
    };
    for (const Case& c : cases) {
        std::vector<PlacedLetter> letters;
        QRT2DGeomTextBoundingBox frame;
        LayOutText(*font, u"AA", MakeAttributes(font, c.path, c.horizontal, c.vertical), letters, frame);
        ASSERT_EQ(letters.size(), 2u);
        const QRTMathPoint2Df found[] = {frame.Start, letters[0].origin, letters[1].origin};
        const QRTMathPoint2Df wanted[] = {c.start, c.first, c.second};
        for (int i = 0; i < 3; ++i) {
            EXPECT_NEAR(found[i].x, wanted[i].x, 1e-3) << c.path << c.horizontal << c.vertical << i;
            EXPECT_NEAR(found[i].y, wanted[i].y, 1e-3) << c.path << c.horizontal << c.vertical << i;
        }
        float x1, x2, y1, y2;
        // Both x limits come first, then both y limits.
        frame.Box.GetParameter(&x1, &x2, &y1, &y2);
        for (const PlacedLetter& letter : letters) {
            EXPECT_GE(letter.origin.x, x1 - 1e-3) << c.path;
            // The square's far edges are 700 units from its origin, not at the end of its advance.
            EXPECT_LE(letter.origin.x + 700 * Unit, x2 + 1e-3) << c.path;
            EXPECT_GE(letter.origin.y, y1 - 1e-3) << c.path;
            EXPECT_LE(letter.origin.y + 700 * Unit, y2 + 1e-3) << c.path;
        }
    }
}

// A letter's place is the index of its first UTF-16 unit. The emoji takes units 2 and 3, so the
// space is at 4 and the second A at 5; the tabulator at 1 and the line feed at 6 yield no letter.
TEST_F(SquareText, CharactersWithoutAGlyphTakeNoRoomOrShowABox)
{
    QRTFont* font = QRTFont::sGetFont("squares.ttf", Current);
    std::vector<PlacedLetter> letters;
    QRT2DGeomTextBoundingBox frame;
    // The space after DE00 also ends the hexadecimal escape; a letter such as A directly behind it
    // would be read as another digit.
    LayOutText(*font, u"A\t\xD83D\xDE00 A\n", MakeAttributes(font, 0), letters, frame);
    std::vector<std::uint32_t> places;
    for (const PlacedLetter& letter : letters)
        places.push_back(letter.place);
    EXPECT_THAT(places, testing::ElementsAre(0u, 2u, 4u, 5u)) << "a pair is one character, a tabulator none";

    float *bottom, *middle, *top;
    // Each line holds x and y for the borders between characters, one more than there are
    // characters: for three, the x values are at 0, 2, 4 and 6. The caller has to free the three
    // arrays.
    font->Compute2DGeomTextBoundingBox(3, u"A\tA", MakeAttributes(font, 0), frame, bottom, middle, top);
    EXPECT_FLOAT_EQ(middle[2], middle[4]) << "the tabulator's cell is empty";
    EXPECT_FLOAT_EQ(middle[6] - middle[0], frame.Length);
    for (float* line : {bottom, middle, top})
        std::free(line);

    // The pointers still hold freed addresses here, so the call itself must set middle to null for
    // an empty text.
    font->Compute2DGeomTextBoundingBox(0, u"", MakeAttributes(font, 0), frame, bottom, middle, top);
    EXPECT_EQ(frame.Start, QRTMathPoint2Df(100, 50));
    EXPECT_EQ(middle, nullptr);
}

TEST_F(SquareText, APartOfATextIsFoundBetweenTwoPoints)
{
    QRTFont* font = QRTFont::sGetFont("squares.ttf", Current);
    const QRT2DGeomTextAttributeSet attributes = MakeAttributes(font, 0);
    // Two points, (90, 50) and (200, 50), then the distances of the two lines from them. The text
    // runs from 100 to about 142.9, so it lies wholly between the points.
    const float parameters[] = {90, 50, 200, 50, 2, -3};
    int first = -1, last = -1;
    float *a = nullptr, *b = nullptr;
    font->ComputeTextApplicativeMetrics(first, last, a, b, "AAA", attributes, parameters);
    ASSERT_NE(a, nullptr);
    EXPECT_EQ(first, 0);
    EXPECT_EQ(last, 2);
    // The lines reach out to the given points instead of ending with the text: the first starts at
    // (90, 50 + 2), and the second ends at (200, 50 - 3) with its fourth point, the border after
    // the third character.
    EXPECT_THAT(std::vector<float>(a, a + 2), testing::ElementsAre(90, 52));
    EXPECT_THAT(std::vector<float>(b + 6, b + 8), testing::ElementsAre(200, 47));
    std::free(a);
    std::free(b);

    // Both points lie far beyond the end of the text.
    const float behind[] = {900, 50, 1000, 50, 0, 0};
    font->ComputeTextApplicativeMetrics(first, last, a, b, "AAA", attributes, behind);
    EXPECT_EQ(first, 1) << "the last two characters stand for what follows the text";
    std::free(a);
    std::free(b);
}

// Writes a text and an empty one, reads them back in the same order and compares what the objects
// report.
TEST_F(SquareText, ATextKeepsItsLayoutThroughAFile)
{
    environment.AddFile("TrueType/squares.ttf", MakeFont({}));
    QRTFont* font = QRTFont::sGetFont("squares.ttf");
    const float at[] = {3, 4};
    QRTStreamer out;
    const auto text = new QRT2DGeometricTextGP(at, "AAAA", 5, 1, 2, 1, font, 0, 30, 0.1f, 1.5f, 10, 1, Current);
    const auto nothing = new QRT2DGeometricTextGP(at, "", 5, 1, 2, 1, font, 0, 0, 0, 1, 0, 0, Current);
    text->Stream(out, 0);
    nothing->Stream(out, 0);
    // A mark behind both records: if reading either of them took too few or too many bytes, a
    // different number would most likely turn up here.
    out.WriteInt(77);

    struct Content
    {
        // Keeps a pointer to the characters that the text hands out, so the texts are released
        // after the last comparison.
        explicit Content(const QRT2DGeometricTextGP& text)
        {
            text.Get(&count, &characters, &font, &attributes, &frame);
            text.GetBoundingBox(corners);
        }
        int count;
        const char16_t* characters;
        QRTFont* font;
        QRT2DGeomTextAttributeSet attributes;
        QRT2DGeomTextBoundingBox frame;
        // Four corners, x and y in turn.
        float corners[8];
    };
    out.Reset();
    const auto read = new QRT2DGeometricTextGP, readNothing = new QRT2DGeometricTextGP;
    read->UnStream(out);
    readNothing->UnStream(out);
    int end = 0;
    out.ReadInt(end);
    EXPECT_EQ(end, 77) << "each record ends where the next begins";
    const Content before(*text), after(*read);
    EXPECT_EQ(after.font, before.font);
    EXPECT_EQ(std::u16string_view(after.characters, after.count), u"AAAA");
    EXPECT_EQ(after.frame.GlyphOrigin, before.frame.GlyphOrigin);
    EXPECT_EQ(after.attributes.Version, Current);
    // Compared without a tolerance: the corners must come back exactly.
    EXPECT_THAT(after.corners, testing::ElementsAreArray(before.corners));
    for (QRT2DGeometricTextGP* gp : {text, nothing, read, readNothing})
        gp->Release();
}

// The two ideographs split the text into three runs: ab, the ideographs, and c. A text that its
// font can show alone is answered with E_FAIL instead of a single part.
TEST(InstalledTexts, ShowWhatTheirFontLacksInOthers)
{
    QRTFont* font = QRTFont::sGetFont("DejaVuSans.ttf", Current);
    if (!font)
        GTEST_SKIP() << "no such font";
    const float at[] = {0, 0};
    const auto mixed =
        new QRT2DGeometricTextGP(at, Text(u"ab漢字c"), 10, 0, 3, 1, font, 0, 0, -10000, 1, 0, 0, Current);
    const auto plain = new QRT2DGeometricTextGP(at, "abc", 10, 0, 3, 1, font, 0, 0, -10000, 1, 0, 0, Current);
    QRTRawCollPV parts;
    EXPECT_EQ(QRTGetTextPartsByFont(plain, parts), E_FAIL) << "one font shows it all";
    ASSERT_EQ(QRTGetTextPartsByFont(mixed, parts), S_OK);
    ASSERT_EQ(parts.Size(), 3);
    float whole[8], end[8];
    mixed->GetBoundingBox(whole);
    // The collection counts from 1, so 3 is the last part.
    static_cast<QRT2DGeometricTextGP*>(parts[3])->GetBoundingBox(end);
    EXPECT_NEAR(end[2], whole[2], 0.1) << "the last part ends where the text does";
    // The parts are objects of their own, released here apart from the text they came from.
    for (int i = 1; i <= 3; ++i)
        static_cast<QRT2DGeometricTextGP*>(parts[i])->Release();
    mixed->Release();
    plain->Release();
}

/// The strokes that stand for them where they are small.
TEST(InstalledTexts, KeepTheirStrokesThroughAFile)
{
    QRTFont* font = QRTFont::sGetFont("DejaVuSans.ttf", Current);
    if (!font)
        GTEST_SKIP() << "no such font";
    const float at[] = {0, 0};
    // Lays out the stroke version of a text and returns the x of its letters. Without a stroke
    // font the list stays empty, which the comparison with the content's length then reports.
    const auto getLetters = [](const QRT2DGeometricTextGP& text) {
        int count = 0;
        const char16_t* characters;
        QRTFont* strokes = nullptr;
        QRT2DGeomTextAttributeSet attributes;
        QRT2DGeomTextBoundingBox frame;
        text.GetStroke(&count, &characters, &strokes, &attributes, &frame);
        std::vector<PlacedLetter> letters;
        if (strokes)
            LayOutText(*strokes, {characters, static_cast<std::size_t>(count)}, attributes, letters, frame);
        std::vector<float> places;
        for (const PlacedLetter& letter : letters)
            places.push_back(letter.origin.x);
        return places;
    };
    // The first element names the pair type, from which the type of the list is deduced; the bare
    // braces after it couldn't do that.
    for (const auto& [spacing, ratio] :
         {std::pair(-0.1f, 1.0f), {0.0f, 1.0f}, {0.5f, 1.0f}, {0.0f, 0.6f}, {0.2f, 2.0f}}) {
        for (const char* const content : {"Shaft 39 H7", "Illicit", "W"}) {
            const auto text =
                new QRT2DGeometricTextGP(at, content, 5, 0, 3, 0, font, 0, 0, spacing, ratio, 0, 0, Current);
            QRTStreamer file;
            text->Stream(file, 0);
            file.Reset();
            const auto read = new QRT2DGeometricTextGP;
            read->UnStream(file);
            const std::vector<float> before = getLetters(*text);
            // Spaces count as letters too, so "Shaft 39 H7" must give 11 places.
            EXPECT_EQ(before.size(), std::string_view(content).size());
            EXPECT_THAT(getLetters(*read), testing::Pointwise(testing::FloatNear(1e-3f), before))
                << content << spacing << ratio;
            text->Release();
            read->Release();
        }
    }
}

// Two threads lay out and tessellate with the same font at once. Their code ranges, 0x41 to 0x16D
// and 0x370 to 0x49C, don't overlap, but both need the ideograph in each text. Attributes, frames
// and texts are local to a turn of the loop.
TEST(InstalledTexts, AreMadeWhileOthersAreDrawn)
{
    QRTFont* font = QRTFont::sGetFont("DejaVuSerif.ttf", Current);
    if (!font)
        GTEST_SKIP() << "no such font";
    const auto work = [&](char16_t from) {
        for (char16_t code = from; code < from + 300; ++code) {
            // There is no closing null, so the length 3 goes along in both calls.
            const char16_t text[] = {code, u'漢', static_cast<char16_t>(code + 1)};
            const QRT2DGeomTextAttributeSet attributes = MakeAttributes(font, 0);
            QRT2DGeomTextBoundingBox frame;
            font->Compute2DGeomTextBoundingBox({text, 3}, attributes, frame);
            int filled = 1;
            const void* list = font->Tess2DText(filled, 3, text, attributes, frame);
            EXPECT_FALSE(static_cast<const QRT2DGeomTextTriPrimitiveList*>(list)->Vertices.empty());
        }
    };
    std::thread drawing(work, u'A');
    work(0x370);
    // The thread uses the local font and lambda by reference, and destroying it unjoined would end
    // the program.
    drawing.join();
}

} // namespace
