/*
 * Pins down how drawing attributes are packed into two 32-bit words, and how colours are clamped,
 * blended and converted between RGB, HSL and HSV. Attribute sets are changed through their setters
 * and read back as raw words or through getters, so both the bit layout and the fallbacks for
 * out-of-range values are fixed here. The larger tables name each case in their first member,
 * which is printed when it fails. The tests share no state and can run in any order.
 */
#include "looks/QRTConvertColor.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "looks/QRTVisColorf.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

using Set = QRTGraphicAttributeSet;

std::array<int, 4> Bytes(const Set& set)
{
    std::array<int, 4> rgba;
    set.GetColorRGBA(&rgba[0], &rgba[1], &rgba[2], &rgba[3]);
    return rgba;
}

} // namespace

TEST(GraphicAttributeSet, WordsAreThoseOfSceneStreams)
{
    Set set;
    // The default splits into colour index 0xFD (253) from bit 24, line type 1 from bit 18
    // (0x40000) and priority 4 from bit 8 (0x400). The out-of-range cases further down rest on
    // these defaults.
    EXPECT_EQ(set.GetLookWord(), 0xFD040400);
    EXPECT_EQ(set.GetColorWord(), 0x000000FF);

    const struct Case
    {
        const char* what;
        void (*change)(Set&);
        std::uint32_t word;
    } cases[] = {
        {"pick", [](Set& s) { s.SetPickMode(1); }, 1u << 0},
        {"highlight", [](Set& s) { s.SetHighlightMode(3); }, 1u << 1},
        {"lowlight", [](Set& s) { s.SetLowlightMode(1); }, 1u << 2},
        {"show", [](Set& s) { s.SetShowMode(1); }, 1u << 3},
        {"type", [](Set& s) { s.SetType(2); }, 2u << 4},
        {"show-free", [](Set& s) { s.SetShowFreeMode(1); }, 1u << 6},
        {"transparent", [](Set& s) { s.SetTransparentMode(1); }, 1u << 7},
        {"priority", [](Set& s) { s.SetPriority(9); }, 9u << 8},
        {"thickness", [](Set& s) { s.SetThickness(33); }, 33u << 12},
        {"line type", [](Set& s) { s.SetLineType(44); }, 44u << 18},
        {"colour", [](Set& s) { s.SetColor(200); }, 200u << 24},
    };
    for (const Case& c : cases) {
        // Starting from words of 0 leaves just the bits of the one setter, so a value that spills
        // into a neighbouring field shows. Highlight is given 3 and must still set a single bit.
        Set none(0, 0);
        c.change(none);
        EXPECT_EQ(none.GetLookWord(), c.word) << c.what;
        EXPECT_FALSE(none == Set(0, 0)) << c.what;
    }
    EXPECT_FALSE(Set(1, 2) == Set(1, 3));
}

TEST(GraphicAttributeSet, ValuesOutOfRangeFallBack)
{
    const struct Case
    {
        const char* what;
        void (Set::*change)(unsigned);
        unsigned (Set::*get)() const;
        // The value given goes to a default set, whose priority is 4: raising it by 3 gives 7,
        // lowering it by 6 stops at 0. Raising it by 0xFFFFFFFF would wrap to 3 in a plain
        // unsigned sum and must stop at 15. Fixed thickness 8 is kept as 55 + 8 = 63.
        unsigned given, kept;
    } cases[] = {
        {"type", &Set::SetType, &Set::GetType, 4, 0},
        {"priority", &Set::SetPriority, &Set::GetPriority, 16, 15},
        {"priority raised", &Set::IncreasePriority, &Set::GetPriority, 3, 7},
        {"priority raised too far", &Set::IncreasePriority, &Set::GetPriority, 0xFFFFFFFF, 15},
        {"priority lowered", &Set::DecreasePriority, &Set::GetPriority, 3, 1},
        {"priority lowered too far", &Set::DecreasePriority, &Set::GetPriority, 6, 0},
        {"thickness", &Set::SetThickness, &Set::GetThickness, 55, 55},
        {"thickness above the indices", &Set::SetThickness, &Set::GetThickness, 56, 1},
        {"fixed thickness", &Set::SetFixedThickness, &Set::GetThickness, 8, 63},
        {"fixed thickness too large", &Set::SetFixedThickness, &Set::GetThickness, 9, 55},
        {"line type", &Set::SetLineType, &Set::GetLineType, 64, 1},
        {"colour", &Set::SetColor, &Set::GetColor, 256, 253},
    };
    for (const Case& c : cases) {
        Set set;
        (set.*c.change)(c.given);
        EXPECT_EQ((set.*c.get)(), c.kept) << c.what;
    }
    Set set;
    // Channels out of range are replaced, not clamped to the nearest bound: red 300 becomes 0 and
    // blue -1 becomes 255.
    set.SetColorRGBA(300, 10, -1, 300);
    EXPECT_THAT(Bytes(set), ElementsAre(0, 10, 255, 255));
}

TEST(GraphicAttributeSet, TransparencyLowersOnlyAFullAlpha)
{
    Set opaque, faint;
    faint.SetColorRGBA(0x01020380);
    opaque.SetTransparentMode(1);
    faint.SetTransparentMode(1);
    // Switching transparency on turns an alpha of 255 into 179 but leaves the 128 of the other
    // set. Switching it off does not bring 255 back.
    EXPECT_EQ(opaque.GetAlpha(), 179);
    EXPECT_THAT(Bytes(faint), ElementsAre(1, 2, 3, 128));
    opaque.SetTransparentMode(0);
    EXPECT_FALSE(opaque.IsTransparent());
    EXPECT_EQ(opaque.GetAlpha(), 179);
}

TEST(Colors, BytesAreClampedAndTruncated)
{
    EXPECT_EQ(QRTVisColor(300, -5, 128, 255).Color(), 0xFF0080FF);
    QRTVisColorf bright;
    bright.SetRGBA(0.5f, 1.5f, -1, 1);
    // 0.5 * 255 is 127.5, which is cut to 127 (0x7F) and not rounded.
    EXPECT_EQ(QRTVisColor(bright).Color(), 0x7FFF00FF);
    EXPECT_EQ(QRTVisColorf(QRTVisColor(0x33FF0000)), QRTVisColorf(51 * QRTVisColor::GetRatioToFloat(), 1, 0, 0));

    QRTVisColor red(255, 0, 0, 7);
    red.Desaturate();
    // Red weighs about 0.3 in the luminance, so 255 gives 76 (0x4C) in all three channels; alpha
    // stays 7.
    EXPECT_EQ(red.Color(), 0x4C4C4C07);
    EXPECT_EQ(QRTVisColor().Luminance(), 255);
}

TEST(Colors, BlendLaysTheSourceOver)
{
    const QRTVisColor under(10, 20, 30, 40), over(200, 100, 50, 255), none(200, 100, 50, 0);
    for (const auto& [source, result] : {std::pair(over, over), {none, under}}) {
        QRTVisColor color = under;
        color.AlphaBlend(source);
        EXPECT_EQ(color, result);
    }
    QRTVisColorf half;
    half.AlphaBlend(QRTVisColorf(0, 1, 0.5f, 0.5f));
    // The default colour is opaque white. Alpha is mixed like the other channels: 0.5 * 0.5 + 1 *
    // 0.5 = 0.75.
    EXPECT_EQ(half, QRTVisColorf(0.5f, 1, 0.75f, 0.75f));
}

TEST(Colors, OnlyNewColorsAreClamped)
{
    const QRTVisColorf grey(0.8f, 0.8f, 0.8f, 1);
    EXPECT_EQ(grey * 2, QRTVisColorf());
    EXPECT_EQ(grey + grey, QRTVisColorf());
    EXPECT_EQ((grey - QRTVisColorf()), QRTVisColorf(0, 0, 0, 0));
    QRTVisColorf bright = grey;
    // The compound operator changes the colour in place and keeps 1.6 and an alpha of 2, where the
    // binary operators above clamp their results to 0..1.
    bright *= 2;
    EXPECT_EQ(bright.Red(), 1.6f);
    EXPECT_EQ(bright.Alpha(), 2);
}

TEST(Colors, ConversionsBetweenSpaces)
{
    const struct Case
    {
        const char* what;
        int r, g, b;
        // Integer hues spread the circle over 0..255, so green at 120 degrees is 120 / 360 * 255 =
        // 85. Results are rounded: the lightness of red is 127.5 and gives 128.
        std::array<int, 3> hsl, hsv;
    } cases[] = {
        {"red", 255, 0, 0, {0, 255, 128}, {0, 255, 255}},
        {"green", 0, 255, 0, {85, 255, 128}, {85, 255, 255}},
        {"blue", 0, 0, 255, {170, 255, 128}, {170, 255, 255}},
        {"white", 255, 255, 255, {0, 0, 255}, {0, 0, 255}},
        {"black", 0, 0, 0, {0, 0, 0}, {0, 0, 0}},
        {"purple", 255, 0, 128, {234, 255, 128}, {234, 255, 255}},
    };
    for (const Case& c : cases) {
        std::array<int, 3> hsl, hsv, fromHSL, fromHSV;
        QRTConvertIntRGBToIntHSL(c.r, c.g, c.b, &hsl[0], &hsl[1], &hsl[2]);
        QRTConvertIntRGBToIntHSV(c.r, c.g, c.b, &hsv[0], &hsv[1], &hsv[2]);
        EXPECT_EQ(hsl, c.hsl) << c.what;
        EXPECT_EQ(hsv, c.hsv) << c.what;

        // Through floats nothing is lost.
        float h, s, l;
        QRTConvertIntRGBToFloatHSL(c.r, c.g, c.b, &h, &s, &l);
        QRTConvertFloatHSLToIntRGB(h, s, l, &fromHSL[0], &fromHSL[1], &fromHSL[2]);
        QRTConvertIntRGBToFloatHSV(c.r, c.g, c.b, &h, &s, &l);
        QRTConvertFloatHSVToIntRGB(h, s, l, &fromHSV[0], &fromHSV[1], &fromHSV[2]);
        EXPECT_THAT(fromHSL, ElementsAre(c.r, c.g, c.b)) << c.what;
        EXPECT_THAT(fromHSV, ElementsAre(c.r, c.g, c.b)) << c.what;
    }

    float h, s, v;
    QRTConvertFloatRGBToFloatHSV(0.5f, 0.5f, 0.5f, &h, &s, &v);
    EXPECT_EQ(s, 0.000002f) << "a trace of saturation";
    QRTConvertIntRBGToFloatHSV(0, 255, 0, &h, &s, &v);
    EXPECT_FLOAT_EQ(h, 120);
    float r, g, b;
    // Hue is a fraction of the circle here, not degrees as in the call above: 1 is a full turn and
    // gives pure red.
    QRTConvertFloatHSVToFloatRGB(1, 1, 1, &r, &g, &b);
    EXPECT_THAT((std::array{r, g, b}), ElementsAre(1, 0, 0)) << "the hue is a circle";
}
