// Screen fonts and what the screen says of itself.
#include "system/QRTRef.h"
#include "window/QRTAccessibility.h"
#include "window/QRTScreen.h"
#include "window/QRTScreenFont.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

QRTRef<QRTScreenFont> GetFont(int height)
{
    QRTFontDescription description;
    QRTGetMessageFont(description);
    description.height = height;
    return QRTRef<QRTScreenFont>::Take(QRTScreenFont::Get(description));
}

} // namespace

TEST(ScreenFont, SizesRise)
{
    for (const bool isFixed : {false, true}) {
        QRTScreenFont::UseFixedFigures(isFixed);
        // Starts anew for each kind of figures, so the first size only has to be above zero and
        // each later one strictly above the one before.
        int last = 0;
        for (const int height : {-5, -8, -11, -14, -17, -20}) {
            EXPECT_GT(GetFont(height)->GetHeight(), last) << height;
            last = GetFont(height)->GetHeight();
        }
    }
    // The loop ended with fixed figures switched on, so these exact measures are those of that
    // mode.
    EXPECT_EQ(GetFont(-20)->GetHeight(), 24);
    EXPECT_EQ(GetFont(-20)->GetDescent(), 4);
    EXPECT_EQ(GetFont(-20)->GetTextWidth(u"ab", 2), 24);
    // The switch is static and holds beyond this test, so it is turned off again for those that
    // follow.
    QRTScreenFont::UseFixedFigures(false);
    // Asking twice for the same description has to give the same font.
    EXPECT_EQ(GetFont(-20), GetFont(-20));
    EXPECT_NEAR(GetFont(20)->GetHeight(), 20, 1); // of the whole line
}

/// Drawn at the pen, a text covers the width that it is said to have.
TEST(ScreenFont, CharactersFitTheirTexts)
{
    const auto font = GetFont(-14);
    for (const std::u16string text : {u"Front view", u" ", u"", u"\n\t\u0085", u"\u00C4\u03B1\u0416"}) {
        int pen = 0;
        for (const char16_t code : text) {
            QRTGlyphPicture glyph;
            ASSERT_TRUE(font->GetGlyph(code, glyph));
            // Everything up to the space and the control character U+0085 must have an advance but
            // no full pixel; every other character needs at least one pixel of coverage 255.
            const bool isBlank = code <= u' ' || code == u'\u0085';
            const auto* const end = glyph.coverage + glyph.width * glyph.height;
            EXPECT_EQ(std::find(glyph.coverage, end, 255) != end, !isBlank) << int{code};
            // A glyph may stick out by one pixel on the left of the text's start, and below by one
            // beyond its advance.
            EXPECT_GE(pen + glyph.left, -1) << int{code};
            EXPECT_LE(glyph.left + glyph.width, glyph.advance + 1) << int{code};
            EXPECT_GE(glyph.bottom, -font->GetDescent()) << int{code};
            pen += glyph.advance;
        }
        // The width is the plain sum of the advances, so nothing is drawn closer together for
        // certain pairs, and an empty text has width 0.
        EXPECT_EQ(font->GetTextWidth(text.c_str(), static_cast<int>(text.size())), pen);
    }
    // An L stands on the baseline, lowest row first.
    QRTGlyphPicture letter;
    font->GetGlyph(u'L', letter);
    EXPECT_EQ(letter.bottom, 0);
    // Counts full pixels in one row. Rows follow each other from the lowest up, so row 0 holds the
    // foot of the L and must have more of them than the top, where there is only the stem.
    const auto countRow = [&](int row) {
        return std::count(letter.coverage + row * letter.width, letter.coverage + (row + 1) * letter.width, 255);
    };
    EXPECT_GT(countRow(0), countRow(letter.height - 1));
}

TEST(ScreenFont, APairIsOneCharacter)
{
    const auto font = GetFont(-14);
    // Five UTF-16 units: a, the two halves of U+1D538, b, and a first half with nothing after it.
    const std::u16string text = u"a\U0001D538b\xD835";
    const char32_t characters[] = {u'a', U'\U0001D538', 0, u'b', 0xD835};
    int advances[5], sum = 0;
    const int width = font->GetTextWidth(text.c_str(), 5, advances);
    for (int i = 0; i < 5; ++i) {
        QRTGlyphPicture glyph;
        font->GetGlyph(characters[i], glyph);
        // The pair's advance stands at its first unit and 0 at its second. The lone half at the
        // end counts as a character of its own.
        EXPECT_EQ(advances[i], characters[i] ? glyph.advance : 0) << i;
        sum += advances[i];
    }
    EXPECT_EQ(width, sum);
}

/// Of annotations in a view that is far away.
TEST(ScreenFont, DigitsDifferInTheSmallestSize)
{
    const auto font = GetFont(-5);
    const std::u16string digits = u"0123456789";
    constexpr int Rows = 8, Columns = 8;
    std::vector<std::string> drawn;
    for (const char16_t code : digits) {
        QRTGlyphPicture digit;
        font->GetGlyph(code, digit);
        // Measured from the baseline, the top of a digit must not go above the line's height less
        // its descent.
        EXPECT_LE(digit.bottom + digit.height, font->GetHeight() - font->GetDescent()) << int{code};
        std::string pixels(Rows * Columns, ' ');
        // Puts the digit on a common grid at its true place, so that a shift also counts as a
        // difference. With a width of 3, i = 4 is row 1 from below and column 1, before bottom and
        // left are added.
        for (int i = 0; i < digit.width * digit.height; ++i)
            if (digit.coverage[i])
                pixels[(digit.bottom + i / digit.width) * Columns + digit.left + i % digit.width] = '#';
        for (const std::string& other : drawn) {
            int different = 0;
            for (std::size_t i = 0; i < pixels.size(); ++i)
                different += pixels[i] != other[i];
            // At least two cells must differ; a single pixel would be too easy to overlook.
            EXPECT_GT(different, 1) << int{code};
        }
        drawn.push_back(pixels);
    }
}

TEST(ScreenFont, BarsStandOverDigits)
{
    for (const int height : {-9, -14, -40})
        for (const char16_t code : {u'\u0304', u'\u0305'}) {
            QRTGlyphPicture digit, bar;
            GetFont(height)->GetGlyph(u'2', digit);
            GetFont(height)->GetGlyph(code, bar);
            EXPECT_GT(bar.bottom, digit.bottom + digit.height) << height;
            // The bar is drawn after the digit, with the pen already moved on, so its left is
            // negative. With an advance of 8, a left of -7 and a width of 6 the middle is 8 - 7 +
            // 3 = 4, half the digit's advance.
            EXPECT_NEAR(digit.advance + bar.left + bar.width / 2, digit.advance / 2, 1) << height;
            // The bar must not move the pen, or a number with a bar would become wider.
            EXPECT_EQ(bar.advance, 0) << height;
        }
}

TEST(Screen, MeasuresFitTheDisplay)
{
    // They start at 1 so that the test sees them being set: without a display the sum below has to
    // come out as 0.
    int width = 1, height = 1, dpiX = 1, dpiY = 1;
    const bool hasDisplay = QRTGetScreenMeasures(width, height, dpiX, dpiY);
    EXPECT_EQ(hasDisplay, width > 0 && height > 0 && dpiX > 50 && dpiY > 50);
    EXPECT_EQ(QRTGetMouseButtonCount() > 0, hasDisplay);
    EXPECT_EQ(width + height + dpiX + dpiY > 0, hasDisplay);
    QRTDisplayAdapter adapter;
    // Having no adapter to tell of is allowed, but one that is told must have a vendor.
    EXPECT_TRUE(!QRTGetDisplayAdapter(adapter) || adapter.vendor);
}

TEST(Accessibility, VariantsOwnTheirTexts)
{
    EXPECT_EQ(SysAllocString(nullptr), nullptr);
    VARIANT variant;
    VariantInit(&variant);
    // The type tells VariantClear that there is a text to free; it then sets it to VT_EMPTY.
    variant.vt = VT_BSTR;
    variant.bstrVal = SysAllocString(u"name");
    EXPECT_EQ(std::u16string(variant.bstrVal), u"name");
    VariantClear(&variant); // or the leak check tells
    EXPECT_EQ(variant.vt, VT_EMPTY);
}
