// Every pixel format becomes every other one, as far as it can hold the pixels; blocks come through the graphics driver.
#include "Pictures.h"

#include "system/QRTProcess.h"

#include <gtest/gtest.h>

TEST(PixelConversion, KnowsEveryPair)
{
    const Bytes pixels[] = {{200}, {200, 40}, {10, 20, 30}, {10, 20, 30, 40}};
    // Rows are the source formats, columns the targets. Grey from colour is (3 * 10 + 6 * 20 + 30)
    // / 10 = 18, and alpha that the source lacks becomes 255.
    const Bytes converted[4][4] = {
        {{200}, {200, 255}, {200, 200, 200}, {200, 200, 200, 255}},
        {{200}, {200, 40}, {200, 200, 200}, {200, 200, 200, 40}},
        {{18}, {18, 255}, {10, 20, 30}, {10, 20, 30, 255}},
        {{18}, {18, 40}, {10, 20, 30}, {10, 20, 30, 40}},
    };
    for (int from = 0; from < 4; ++from)
        for (int to = 0; to < 4; ++to) {
            const auto format = static_cast<QRTPixelImageFormat>(to);
            const Image image = MakeImage(1, 1, static_cast<QRTPixelImageFormat>(from), pixels[from]);
            EXPECT_EQ(PixelsOf(Take(image->Duplicate(format))), converted[from][to]) << from << " to " << to;
            EXPECT_EQ(image->ChangeFormat(format), 0);
            EXPECT_EQ(PixelsOf(image), converted[from][to]) << from << " to " << to;
        }
}

TEST(PixelConversion, GreyOfEveryColourIsTheTruncatedMean)
{
    auto image = QRTMake<QRTPixelImage>(256, 256, QRTPixelsRGB);
    Bytes expected(256 * 256);
    for (int blue = 0; blue < 256; blue += 5) {
        // After the first pass the image is grey with one byte per pixel, so it must get three
        // again before its buffer is fetched. A pointer from the previous pass must not be used
        // any more.
        image->ChangeFormat(QRTPixelsRGB);
        unsigned char* const pixels = image->GetPixelsToModify();
        for (int i = 0; i < 256 * 256; ++i) {
            pixels[3 * i] = i / 256;
            pixels[3 * i + 1] = i % 256;
            pixels[3 * i + 2] = blue;
            expected[i] = (3 * (i / 256) + 6 * (i % 256) + blue) / 10;
        }
        image->ChangeFormat(QRTPixelsGrey);
        EXPECT_EQ(PixelsOf(image), expected);
    }
}

TEST(PixelConversion, BlackAndWhiteComesBackFromEveryFormat)
{
    const Image bilevel = MakePicture(37, 11, QRTPixelsBilevel);
    const Bytes bits = PixelsOf(bilevel);
    bilevel->SetYPixelSize(2);
    for (QRTPixelImageFormat format : {QRTPixelsGrey, QRTPixelsGreyAlpha, QRTPixelsRGB, QRTPixelsRGBA}) {
        const Image image = Take(bilevel->Duplicate(format));
        EXPECT_EQ(image->GetYPixelSize(), 2);
        const Bytes pixels = PixelsOf(image);
        // Formats of 16 and 32 bits end with an alpha byte, which must be 255. In the others the
        // last byte must equal the one before it, which in RGB is the green of the same pixel.
        EXPECT_EQ(pixels.back(), image->GetBitsPerPixel() % 16 == 0 ? 255 : pixels[pixels.size() - 2])
            << "alpha is opaque, also where it is black";
        EXPECT_EQ(PixelsOf(Take(image->Duplicate(QRTPixelsBilevel))), bits) << format;
        EXPECT_EQ(image->ChangeFormat(QRTPixelsBilevel), 0);
        EXPECT_EQ(PixelsOf(image), bits) << format;
    }
}

// Set bits are black. Without dithering only 130 turns white: 0xFE. The mean of the eight levels
// is 58.75, so 10 and 20 are black and the levels from 90 up white: 0xCC. Error diffusion over an
// even 128 alternates between white and black: 0x55.
TEST(PixelConversion, BecomesBlackAndWhiteInThreeWays)
{
    unsigned char pixels[] = {10, 20, 90, 100, 10, 20, 90, 130};
    // Borrows the array, which therefore has to outlive it. The conversion must put its result
    // elsewhere, as the same levels are used again below.
    QRTPixelImage borrowed(8, 1, QRTPixelsGrey, pixels, QRTKeepPixels);
    EXPECT_EQ(borrowed.ChangeFormatBilevel(QRTDitherNone), 0);
    EXPECT_EQ(PixelsOf(&borrowed), Bytes{0xFE});
    EXPECT_EQ(pixels[0], 10) << "the caller's";
    const Image mean = MakeImage(8, 1, QRTPixelsGrey, Bytes(pixels, pixels + 8));
    EXPECT_EQ(mean->ChangeFormatBilevel(QRTDitherAverageThreshold), 0);
    EXPECT_EQ(PixelsOf(mean), Bytes{0xCC});
    const Image dithered = MakeImage(8, 1, QRTPixelsGrey, Bytes(8, 128));
    EXPECT_EQ(dithered->ChangeFormatBilevel(QRTDitherErrorDiffusion), 0);
    EXPECT_EQ(PixelsOf(dithered), Bytes{0x55});
}

class Blocks : public testing::Test
{
protected:
    static void SetUpTestSuite() { QRTSysSetBatchMode(2); }
};

namespace {

// The two colours red and blue, and choices 0 to 3 in the first row. The other rows are red.
const Bytes FourColours = {0x00, 0xF8, 0x1F, 0x00, 0xE4, 0, 0, 0};  // red is the greater number
// Colours are 16 bits with the low byte first, so 0x001F is compared with 0xF800, and in DXT1 that
// order selects three or four colours. 0xE4 is 11 10 01 00 in binary, read from the low end as
// choices 0, 1, 2, 3.
const Bytes ThreeColours = {0x1F, 0x00, 0x00, 0xF8, 0xE4, 0, 0, 0}; // blue first

// Takes the left side by value and extends that copy, so the shared blocks above stay as they are.
Bytes operator+(Bytes a, const Bytes& b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

} // namespace

// Of four colours, choices 2 and 3 lie a third and two thirds of the way: 170 and 85. Of three,
// choice 2 is the middle and choice 3 black or transparent. DXT3 uses four colours even with blue
// first; its alphas 0, 1, 8 and 15 are multiplied by 17. In DXT5 the alphas 210 and 0 give 6 * 210
// / 7 = 180 for choice 2, while 0 and 100, the smaller first, give 100 / 5 = 20.
TEST_F(Blocks, AreDecodedInEveryFormat)
{
    struct Case
    {
        const char* what;
        QRTPixelImageFormat format;
        Bytes block;
        Bytes row; // the first four pixels
    } cases[] = {
        {"four colours", QRTPixelsDXT1, FourColours, {255, 0, 0, 0, 0, 255, 170, 0, 85, 85, 0, 170}},
        {"three colours and black", QRTPixelsDXT1, ThreeColours, {0, 0, 255, 255, 0, 0, 128, 0, 128, 0, 0, 0}},
        {"three colours and nothing",
         QRTPixelsDXT1Alpha,
         ThreeColours,
         {0, 0, 255, 255, 255, 0, 0, 255, 128, 0, 128, 255, 0, 0, 0, 0}},
        {"16 steps of alpha",
         QRTPixelsDXT3,
         Bytes{0x10, 0xF8, 0, 0, 0, 0, 0, 0} + ThreeColours,
         {0, 0, 255, 0, 255, 0, 0, 17, 85, 0, 170, 136, 170, 0, 85, 255}},
        {"8 steps between two alphas", // choices 0, 1, 2, 7
         QRTPixelsDXT5,
         Bytes{210, 0, 0x88, 0x0E, 0, 0, 0, 0} + FourColours,
         {255, 0, 0, 210, 0, 0, 255, 0, 170, 0, 85, 180, 85, 0, 170, 30}},
        {"6 steps, 0 and 255", // choices 2, 5, 6, 7
         QRTPixelsDXT5,
         Bytes{0, 100, 0xAA, 0x0F, 0, 0, 0, 0} + FourColours,
         {255, 0, 0, 20, 0, 0, 255, 80, 170, 0, 85, 0, 85, 0, 170, 255}},
    };
    for (const Case& c : cases) {
        const Image image = MakeImage(4, 4, c.format, c.block);
        const auto plain = c.format == QRTPixelsDXT1 ? QRTPixelsRGB : QRTPixelsRGBA;
        ASSERT_EQ(image->ChangeFormat(plain), 0) << c.what;
        Bytes row = PixelsOf(image);
        // Keeps the first row only: 12 bytes of RGB or 16 of RGBA.
        row.resize(c.row.size());
        EXPECT_EQ(row, c.row) << c.what;
    }
}

TEST_F(Blocks, AreCutAtTheEdgesAndTurnedAsStored)
{
    // Four blocks of one colour each: red, blue / green, white
    const auto plain = [](unsigned char low, unsigned char high) { return Bytes{low, high, 0, 0, 0, 0, 0, 0}; };
    // 5 by 6 pixels take two by two blocks. The right ones show a single column and the lower ones
    // two rows; the rest of them is cut off.
    const Image image =
        MakeImage(5, 6, QRTPixelsDXT1, plain(0x00, 0xF8) + plain(0x1F, 0x00) + plain(0xE0, 0x07) + plain(0xFF, 0xFF));
    const auto colourAt = [](const Image& picture, unsigned x, unsigned y) {
        unsigned red = 0, green = 0, blue = 0;
        picture->GetColorAtPixel(x, y, &red, &green, &blue, nullptr);
        return Bytes{(unsigned char)red, (unsigned char)green, (unsigned char)blue};
    };
    const Image stored = Take(image->Duplicate(QRTPixelsRGB));
    EXPECT_EQ(colourAt(stored, 3, 3), (Bytes{255, 0, 0}));
    EXPECT_EQ(colourAt(stored, 4, 3), (Bytes{0, 0, 255}));
    EXPECT_EQ(colourAt(stored, 3, 4), (Bytes{0, 255, 0}));
    EXPECT_EQ(colourAt(stored, 4, 5), (Bytes{255, 255, 255}));
    image->SetDXTnLineProgression(QRTLinesReversed);
    EXPECT_EQ(image->GetDXTnLineProgression(), QRTLinesReversed);
    // Row 1 of the turned picture is stored row 6 - 1 - 1 = 4, which lies in the green block.
    EXPECT_EQ(colourAt(Take(image->Duplicate(QRTPixelsRGB)), 3, 1), (Bytes{0, 255, 0}));

    for (QRTPixelImageFormat format : {QRTPixelsGrey, QRTPixelsGreyAlpha, QRTPixelsRGBA, QRTPixelsBilevel}) {
        // Each pass needs a new copy, because ChangeFormat replaces the blocks.
        const Image copy = Take(image->Duplicate());
        EXPECT_EQ(bool(Take(copy->Duplicate(format))), format == QRTPixelsRGBA) << "copies in colour only";
        EXPECT_EQ(copy->ChangeFormat(format), 0);
        EXPECT_EQ(copy->GetFormat(), format);
    }
    EXPECT_EQ(stored->ChangeFormat(QRTPixelsDXT1), 20) << "nobody makes blocks";
    EXPECT_EQ(Take(stored->Duplicate(QRTPixelsDXT1)).Get(), nullptr);
}
