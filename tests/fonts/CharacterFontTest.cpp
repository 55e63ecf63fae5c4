// The screen font of annotations: its sizes, and whose face it has.
#include "fonts/FontEnvironment.h"
#include "support/QRTCharacterFont.h"

#include "system/QRTUnicodeString.h"
#include "window/QRTScreenFont.h"

#include <gtest/gtest.h>

namespace {

struct CharacterFont : testing::Test
{
    // Each test has to create the font itself, as it is null until then and is destroyed here
    // without a check.
    void TearDown() override { font->Destroy(); }

    // Returns the width and checks height and descent against the screen font of the same index.
    int Measure(const char* text, int index) const
    {
        int width = -1, height = -1, descent = -1;
        font->GetStringSize(text, &width, &height, &descent, index);
        EXPECT_EQ(height, font->GetScreenFont(index)->GetHeight());
        EXPECT_EQ(descent, font->GetScreenFont(index)->GetDescent());
        return width;
    }

    QRTCharacterFont* font = nullptr;
};

} // namespace

TEST_F(CharacterFont, SizesAreChosenByTheirHeight)
{
    // Needed only while the font is constructed; the figures it has taken then stay with it.
    QRTScreenFont::UseFixedFigures(true); // heights 6 9 13 16 20 24, of messages 14
    font = new QRTCharacterFont;
    QRTScreenFont::UseFixedFigures(false);
    EXPECT_EQ(font->GetDefaultHeight(), 16);
    // The highest size that still fits is taken, with a small tolerance: 15.5 gets 13 at index 3,
    // but 15.9999 already counts as 16.
    const struct
    {
        float height;
        int index;
    } cases[] = {{4, 0}, {6, 1}, {15.5f, 3}, {15.9999f, 4}, {16, 4}, {100, 6}};
    for (const auto& [height, index] : cases)
        EXPECT_EQ(font->GetFontIndex(height), index) << height;
    EXPECT_EQ(Measure("", 3), 0);
    // Two characters of 12 each.
    EXPECT_EQ(Measure("ab", 6), 24);
}

TEST_F(CharacterFont, TheUserMayChooseItsFace)
{
    // The variable must be set before the font is constructed. In a monospaced face narrow and
    // wide letters measure the same.
    const FontEnvironment environment{{"SET_DEFAULT_FONT", "DejaVuSansMono.ttf"}};
    font = new QRTCharacterFont;
    EXPECT_EQ(Measure("iii", 6), Measure("MMM", 6));
}
