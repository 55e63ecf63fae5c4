/*
 * Checks three small parts of the font library by their results alone: a set of character codes,
 * the placing of glyph points and the texts of errors. The tests share nothing, so each can run by
 * itself. An error goes from its code through the parameters set on it to the finished sentence.
 */
#include "fonts/QRTCharCodeSet.h"
#include "fonts/QRTFontResourceError.h"
#include "fonts/QRTGlyph.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

TEST(CharCodeSet, FewCodesKeepTheirOrder)
{
    QRTCharCodeSet set;
    EXPECT_TRUE(set.GetCodes().empty());
    set.Add(3, u"BAB");
    EXPECT_THAT(set.GetCodes(), ElementsAre(u'B', u'A'));
    set.Add(3, u"zxy");
    EXPECT_THAT(set.GetCodes(), ElementsAre(u'B', u'A', u'z', u'x', u'y'));
    // The announced number counts, not the codes that are new: 2 + 3 still kept their order above,
    // 5 + 1 does not.
    set.Add(1, u"A"); // one more than fits, though it is known
    EXPECT_EQ(set.GetCount(), 5);
    EXPECT_THAT(set.GetCodes(), ElementsAre(u'A', u'B', u'x', u'y', u'z'));
}

TEST(CharCodeSet, ManyCodesComeSorted)
{
    QRTCharCodeSet set;
    set.Add(7, u"gfedcbg");
    EXPECT_THAT(set.GetCodes(), ElementsAre(u'b', u'c', u'd', u'e', u'f', u'g'));
}

TEST(Glyph, PointsAreTurnedAndMoved)
{
    const float offset[] = {10, 20}, matrix[] = {2, 0, 0, 3};
    // Scaled first, then moved: 1 * 2 + 10 = 12 and -1 * 3 + 20 = 17.
    EXPECT_EQ(QRTGlyph::sTransformPoint(offset, matrix, 1, -1), QRTMathPoint2Df(12, 17));
}

TEST(FontResourceError, TextsCarryTheirParameters)
{
    EXPECT_EQ(QRTFontResourceError::errorTableLength, 72u);
    const QRTErrDsc* table = QRTFontResourceError::errorTable;
    for (unsigned i = 0; i < QRTFontResourceError::errorTableLength; ++i)
        EXPECT_EQ(table[i].code, 0x20001 + i) << table[i].key;

    QRTFontResourceError missing(FoInNotExist);
    missing.SetParameters(1, "a.ttf");
    EXPECT_STREQ(missing.GetMessageText(0), "Font a.ttf does not exist");
    QRTFontResourceError tooBig(FoInTooBig);
    tooBig.SetParameters(2, 0, 57);
    EXPECT_STREQ(tooBig.GetMessageText(0), "Font index too big: 0, limited to 57");
    QRTFontResourceError noDefault(FoInNoDefaultFont);
    noDefault.SetParameters(2, static_cast<const char*>(nullptr), "SSS2.font");
    EXPECT_STREQ(noDefault.GetMessageText(1), "The default font, SSS2.font, is not present in the  font environment");
    QRTFontResourceError noName(FoInTTFMissing);
    // Numbers and texts are kept apart: the second call leaves the 7 in its place.
    noName.SetParameters(1, 7).SetParameters(1, "a.txt");
    EXPECT_STREQ(noName.GetMessageText(0), "In a.txt file,7 line , the TrueType FullName is missing");
}

} // namespace
