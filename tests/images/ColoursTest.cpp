// Dithering, sharpening, colours and transparency.
#include "Pictures.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numeric>

// Dither gives black or white and carries the error on. 128 becomes 255 with an error of -127; the
// right neighbour gets 7/16 of it, -55, falls to 73 and becomes 0.
TEST(Colours, ErrorDiffusionKeepsTheMean)
{
    EXPECT_EQ(PixelsOf([] {
                  const Image image = MakeImage(2, 1, QRTPixelsGrey, {128, 128});
                  image->Dither();
                  return image;
              }()),
              (Bytes{255, 0}));
    for (int level : {0, 30, 128, 200, 255}) {
        const Image image = MakeImage(64, 64, QRTPixelsGrey, Bytes(64 * 64, static_cast<unsigned char>(level)));
        EXPECT_EQ(image->Dither(), 0);
        const Bytes pixels = PixelsOf(image);
        const double mean = std::accumulate(pixels.begin(), pixels.end(), 0.0) / pixels.size();
        // Levels 0 and 255 produce no error and must come back exactly. For the others, shares
        // that fall outside the image and the truncation of each share may move the mean a little.
        EXPECT_NEAR(mean, level, level % 255 == 0 ? 0 : 6);
    }
    EXPECT_EQ(MakePicture(4, 4, QRTPixelsRGB)->Dither(), 1);
}

TEST(Colours, ErrorDiffusionGivesEachNeighbourItsShare)
{
    struct Size
    {
        int width, height;
    } sizes[] = {{1, 1}, {1, 50}, {50, 1}, {2, 3}, {61, 47}};
    for (const Size& size : sizes) {
        const Image image = MakePicture(size.width, size.height, QRTPixelsGrey);
        const Bytes pixels = PixelsOf(image);
        // Kept as int, since carried errors can take a level below 0 or above 255.
        std::vector<int> levels(pixels.begin(), pixels.end());
        Bytes expected;
        for (int y = 0; y < size.height; ++y)
            for (int x = 0; x < size.width; ++x) {
                const int level = levels[y * size.width + x], error = level > 127 ? level - 255 : level;
                expected.push_back(level > 127 ? 255 : 0);
                const auto give = [&](int column, int row, int share) {
                    // Each share is truncated toward zero by itself, after the multiplication: 7 *
                    // -127 / 16 is -55. No test for a negative row is needed, as shares go only to
                    // row y or the one after it.
                    if (column >= 0 && column < size.width && row < size.height)
                        levels[row * size.width + column] += share * error / 16;
                };
                give(x + 1, y, 7);
                give(x - 1, y + 1, 3);
                give(x, y + 1, 5);
                give(x + 1, y + 1, 1);
            }
        EXPECT_EQ(image->Dither(), 0);
        EXPECT_EQ(PixelsOf(image), expected) << size.width << " x " << size.height;
    }
}

TEST(Colours, MeanThresholdOfALargeImage)
{
    // The sum of its levels passes 32 bits.
    constexpr int Side = 4200;
    const auto image = QRTMake<QRTPixelImage>(Side, Side, QRTPixelsGrey);
    unsigned char* const pixels = image->GetPixelsToModify();
    std::fill_n(pixels, Side * Side, 250);
    // 4200 * 4200 * 250 is 4410000000, above 4294967295. The mean is about 250, so 240 becomes
    // black and 255 white; a sum wrapped at 32 bits would give a mean near 6 and turn 240 white.
    pixels[0] = 240;
    pixels[1] = 255;
    EXPECT_EQ(image->DitherAverageThreshold(), 0);
    EXPECT_EQ(image->GetPixelsToRead()[0], 0);
    EXPECT_EQ(image->GetPixelsToRead()[1], 255);
}

TEST(Colours, SharpeningWeighsTheNeighboursInsideTheImage)
{
    constexpr int Width = 9, Height = 6;
    for (QRTPixelImageFormat format : {QRTPixelsGrey, QRTPixelsRGBA}) {
        // The plain formats are numbered by their channels: grey is 0 and has one, RGBA is 3 and
        // has four.
        const int channels = format + 1;
        const Image image = MakePicture(Width, Height, format);
        const Bytes before = PixelsOf(image);
        EXPECT_EQ(image->Sharpen(40), 0);
        const Bytes after = PixelsOf(image);
        for (int i = 0; i < Width * Height * channels; ++i) {
            const int x = i / channels % Width, y = i / channels / Width;
            // Each neighbour inside the image adds its difference from the pixel, weighted 0.4 for
            // an amount of 40 and 0.4 / sqrt(2) on the diagonals. The centre itself adds 0. Alpha
            // is sharpened like the colour channels.
            double sum = before[i];
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx)
                    if (x + dx >= 0 && x + dx < Width && y + dy >= 0 && y + dy < Height)
                        sum += (before[i] - before[i + (dy * Width + dx) * channels]) *
                               (dx && dy ? 0.4 / std::sqrt(2.0) : 0.4);
            EXPECT_NEAR(after[i], std::clamp(sum, 0.0, 255.0), 0.501) << x << ", " << y;
        }
    }
    // Without differences between neighbours even a huge amount changes nothing. An amount of 0
    // and an image only 2 pixels wide are refused, each with its own status.
    const Image even = MakeImage(5, 5, QRTPixelsRGB, Bytes(75, 200));
    EXPECT_EQ(even->Sharpen(100000), 0);
    EXPECT_EQ(PixelsOf(even), Bytes(75, 200));
    EXPECT_EQ(even->Sharpen(0), 2);
    EXPECT_EQ(MakePicture(2, 5, QRTPixelsRGB)->Sharpen(50), 1);
}

TEST(Colours, FindsAndReplacesTheBackground)
{
    const auto image = QRTMake<QRTPixelImage>(100, 100, QRTPixelsRGB);
    unsigned char* const pixels = image->GetPixelsToModify();
    // The condition adds 0 or 1 to the index and so picks the red or the green channel. Red fills
    // 41 columns of each row and green 59, yet red is expected first below: the order doesn't
    // follow the area.
    for (int i = 0; i < 100 * 100; ++i) // left and right red, green between; a few pixels differ
        pixels[3 * i + (i % 100 > 20 && i % 100 < 80)] = i % 97 == 0 ? 9 : 255;
    unsigned char found[12] = {};
    EXPECT_EQ(image->GetBgColor(found, 2), 2);
    EXPECT_EQ(Bytes(found, found + 6), (Bytes{255, 0, 0, 0, 255, 0}));
    EXPECT_EQ(image->GetBgColor(found, 1), 1);

    // With 0 nothing changes. With 2 the red of pixel 1 gives way to 1, 2, 3, while pixel 0, whose
    // red is 9, isn't one of the found colours and stays.
    EXPECT_EQ(image->ModifyBgColor(0, 1, 2, 3), 0);
    EXPECT_EQ(image->GetPixelsToRead()[3], 255);
    EXPECT_EQ(image->ModifyBgColor(2, 1, 2, 3), 0);
    EXPECT_EQ(image->GetPixelsToRead()[3], 1);
    EXPECT_EQ(image->GetPixelsToRead()[0], 9);

    // found has room for four colours of three bytes, and asking for five is refused. So are an
    // image 19 pixels wide and one in RGBA, each with a different negative status.
    EXPECT_EQ(image->GetBgColor(found, 5), -3);
    EXPECT_EQ(image->ModifyBgColor(5, 1, 2, 3), 3);
    EXPECT_EQ(MakePicture(19, 100, QRTPixelsRGB)->GetBgColor(found, 1), -2);
    EXPECT_EQ(MakePicture(40, 100, QRTPixelsRGBA)->GetBgColor(found, 1), -1);
    for (int height : {1000, 1001, 1999, 2000}) // the samples stay inside
        EXPECT_GE(MakePicture(20, height, QRTPixelsRGB)->GetBgColor(found, 4), 0);
}

// Each change must return 0 and leave exactly the bytes listed. Clear keeps a whole pixel if one
// channel equals that of the keep colour: 1, 255, 3 stays because of its 255. SetTransparency
// compares alpha too, so 1, 2, 3, 5 is left alone. For ChangeTransparencyToColor an alpha of 128
// still counts as transparent, 129 doesn't.
TEST(Colours, ChangesOfSinglePixels)
{
    struct Case
    {
        const char* what;
        QRTPixelImageFormat format;
        Bytes before;
        int width;
        std::function<int(QRTPixelImage&)> change;
        Bytes after;
    } cases[] = {
        {"replaced",
         QRTPixelsRGBA,
         {1, 2, 3, 4, 1, 2, 9, 4},
         2,
         [](QRTPixelImage& image) { return image.ModifyColor(1, 2, 3, 7, 8, 9); },
         {7, 8, 9, 4, 1, 2, 9, 4}},
        {"cleared but for the keep colour's channels",
         QRTPixelsRGB,
         {1, 2, 3, 1, 255, 3},
         2,
         [](QRTPixelImage& image) { return image.Clear(0, 0, 0, 255, 255, 255), 0; },
         {0, 0, 0, 1, 255, 3}},
        {"cleared grey, alpha kept",
         QRTPixelsGreyAlpha,
         {1, 2, 3, 4},
         2,
         [](QRTPixelImage& image) { return image.Clear(9, 0, 0, 3, 0, 0), 0; },
         {9, 2, 3, 4}},
        {"every second alpha complemented",
         QRTPixelsGreyAlpha,
         {1, 0, 1, 0, 1, 0, 1, 0},
         2,
         [](QRTPixelImage& image) { return image.InvertTransparency(); },
         {1, 255, 1, 0, 1, 0, 1, 255}},
        {"transparent where it equals the last row's first pixel",
         QRTPixelsRGBA,
         {1, 2, 3, 4, 1, 2, 3, 5, 1, 2, 3, 4},
         1,
         [](QRTPixelImage& image) { return image.SetTransparency(0); },
         {1, 2, 3, 0, 1, 2, 3, 5, 1, 2, 3, 0}},
        {"recoloured where it is transparent",
         QRTPixelsRGBA,
         {1, 2, 3, 128, 1, 2, 3, 129},
         2,
         [](QRTPixelImage& image) { return image.ChangeTransparencyToColor(7, 8, 9); },
         {7, 8, 9, 128, 1, 2, 3, 129}},
    };
    for (const Case& c : cases) {
        // The height follows from the number of bytes: 12 bytes of RGBA at width 1 are 3 rows.
        const int height = static_cast<int>(c.before.size()) / (c.width * (c.format + 1));
        const Image image = MakeImage(c.width, height, c.format, c.before);
        EXPECT_EQ(c.change(*image), 0) << c.what;
        EXPECT_EQ(PixelsOf(image), c.after) << c.what;
    }
    EXPECT_EQ(MakePicture(2, 2, QRTPixelsRGB)->SetTransparency(1), 1);
    EXPECT_EQ(MakePicture(2, 2, QRTPixelsRGB)->InvertTransparency(), 1);
}

TEST(Colours, ReadsSinglePixels)
{
    const Image image = MakeImage(1, 2, QRTPixelsGreyAlpha, {1, 2, 3, 4});
    // The 99 shows what is left alone: a grey pixel writes its level to red and doesn't touch
    // green. Channels that aren't wanted may be null.
    unsigned red = 99, green = 99, alpha = 99;
    EXPECT_EQ(image->GetColorAtPixel(0, 1, &red, &green, nullptr, &alpha), QRTPixelsGreyAlpha);
    EXPECT_EQ(red, 3u);
    EXPECT_EQ(green, 99u);
    EXPECT_EQ(alpha, 4u);
    EXPECT_EQ(image->GetColorAtPixel(1, 0, &red, nullptr, nullptr, nullptr), QRTPixelsNone);
    EXPECT_EQ(image->GetColorAtPixel(0, 2, &red, nullptr, nullptr, nullptr), QRTPixelsNone);
}
