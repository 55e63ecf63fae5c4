/*
 * Reads a generated TrueType font through the library's own lookup and checks the polylines and
 * triangles made of short texts. The fixture writes the font file first and then looks it up, and
 * its tests share that font and one set of attributes. The two plain tests at the end check helper
 * functions that need no font file.
 */
#include "FontEnvironment.h"
#include "SfntFile.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/sfnt/QRTTrueTypeFont.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

/// Squares from 0 to 700 that advance by 1000.
class TrueTypeText : public testing::Test
{
protected:
    TrueTypeText()
    {
        _environment.AddFile("TrueType/squares.ttf", MakeFont({}));
        _font = static_cast<QRTTrueTypeFont*>(QRTFont::sGetFont("squares.ttf"));
        _attributes.Spacing = 0.5;
    }

    FontEnvironment _environment{{"QRTVisTesselation", "1"}};
    QRTTrueTypeFont* _font;
    QRT2DGeomTextAttributeSet _attributes;
};

TEST_F(TrueTypeText, IsMadeOfClosedPolylines)
{
    QRT2DGeomTextPolylineList list;
    ASSERT_EQ(_font->GetTextPolyLine("AB", _attributes, list), S_OK);
    // Four corners and the first one again make five points a letter.
    EXPECT_THAT(list.ContourSizes, ElementsAre(5, 5));
    ASSERT_EQ(list.GetPointCount(), 10);
    EXPECT_EQ(list.Points[0], list.Points[4]);
    // 1000 for the advance and 0.5 * 700 for the spacing make 1350.
    EXPECT_EQ(list.Points[5], QRTMathPoint2Df(1350, 0)) << "the advance and half the height of capitals";

    // The list still holds "AB" here, so an empty text has to clear it and not just add nothing.
    EXPECT_EQ(_font->GetTextPolyLine("", _attributes, list), S_OK);
    EXPECT_EQ(list.GetPointCount(), 0);
}

/// As an update does that writes into the same file.
TEST_F(TrueTypeText, DoesNotNeedTheFileAnyMore)
{
    // The constructor has already loaded the font, so the outlines asked for below must come from
    // data that it holds itself.
    _environment.AddFile("TrueType/squares.ttf", "new");
    QRT2DGeomTextPolylineList list;
    ASSERT_EQ(_font->GetTextPolyLine("AB", _attributes, list), S_OK);
    EXPECT_EQ(list.GetPointCount(), 10);
}

TEST_F(TrueTypeText, IsMadeOfTriangles)
{
    QRT2DGeomTextTriPrimitiveList list;
    ASSERT_EQ(_font->GetTextPolygon("AB", _attributes, list), S_OK);
    ASSERT_EQ(list.Vertices.size(), 8u);
    EXPECT_EQ(list.Vertices[4].x, 1350);
    EXPECT_EQ(list.GetPrimitiveCount(), 2);
    // Indices count from 1, so the last of eight vertices is 8.
    EXPECT_EQ(*std::ranges::min_element(list.Indices), 1u);
    EXPECT_EQ(*std::ranges::max_element(list.Indices), 8u);
}

TEST(UnicodeProbe, AnswersWithoutAName)
{
    const char16_t face[] = u"no such face";
    EXPECT_EQ(UnicodeDetermination("SymbC1", 0, 0, 400, 0, 0, 0, face), 0);
    EXPECT_EQ(UnicodeDetermination(nullptr, 0, 0, 400, 0, 0, 0, face), 1);
    EXPECT_EQ(UnicodeDetermination(nullptr, 0, 0, 400, 0, 0, 0, nullptr), 1);
}

TEST(HexaString, IsReadByteAfterByte)
{
    struct Case
    {
        const char* text;
        // A digit without a partner fails but keeps the bytes before it: "ABC" leaves 0xAB. Longer
        // texts keep their last four bytes, so "FFFFFFFF01" ends as 0xFFFFFF01, which is -255.
        int result, value;
    } cases[] = {{"0a1B", 0, 0x0A1B}, {"ABC", 1, 0xAB}, {"", 1, 0}, {"1G", 1, 0}, {"FFFFFFFF01", 0, -255}};
    for (const Case& c : cases) {
        // Starts at a value that no case expects, so a result left unwritten shows.
        int value = 7;
        EXPECT_EQ(HexaStringToInt(c.text, value), c.result) << c.text;
        EXPECT_EQ(value, c.value) << c.text;
    }
}

} // namespace
