// Other sizes: the three qualities to the byte, black and white, sizes that cannot be.
#include "Pictures.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

/// The rules of the three qualities, written down once more for one channel.
double ExpectedLevel(const Bytes& pixels, int width, int height, int newWidth, int newHeight, int x, int y, int quality)
{
    const double xRatio = double(width) / newWidth, yRatio = double(height) / newHeight;
    const auto level = [&](int column, int row) {
        // Places outside the picture take the nearest pixel on its border, which blending needs
        // there.
        return double(pixels[std::clamp(row, 0, height - 1) * width + std::clamp(column, 0, width - 1)]);
    };
    // Growing in one direction is enough: 16 x 8 to 64 x 4 is blended at quality 3 though it loses
    // rows.
    const bool grows = newWidth > width || newHeight > height;
    // This takes the pixel under the middle of the new one: from 16 to 8 columns, x = 0 lands on
    // int(0.5 * 2) = 1.
    if (quality == 1 || (quality == 2 && grows))
        return level(int((x + 0.5) * xRatio), int((y + 0.5) * yRatio));
    if (grows) {
        const double u = (x + 0.5) * xRatio - 0.5, v = (y + 0.5) * yRatio - 0.5;
        // Rounding down, not towards zero, matters at the border: from 2 to 4 columns x = 0 gives
        // u = -0.25, so left is -1 and the weight 0.75. A plain cast would give a negative weight.
        const int left = int(std::floor(u)), above = int(std::floor(v));
        const auto blend = [](double a, double b, double t) { return a + (b - a) * t; };
        return blend(blend(level(left, above), level(left + 1, above), u - left),
                     blend(level(left, above + 1), level(left + 1, above + 1), u - left), v - above);
    }
    double sum = 0;
    int count = 0;
    // Ranges of neighbouring pixels join without gap or overlap: from 16 to 5 columns the ratio is
    // 3.2, so x = 0 takes columns 0 to 2 and x = 1 takes 3 to 5. Neither ratio is below 1 here, so
    // no range is empty and count is never 0.
    for (int row = int(y * yRatio + 0.5); row < int((y + 1) * yRatio + 0.5); ++row)
        for (int column = int(x * xRatio + 0.5); column < int((x + 1) * xRatio + 0.5); ++column, ++count)
            sum += level(column, row);
    return std::floor(sum / count);
}

} // namespace

TEST(Zoom, FollowsTheRuleOfEachQuality)
{
    constexpr int Width = 16, Height = 8; // ratios below are exact in single precision
    struct Size
    {
        int width, height;
    } sizes[] = {{16, 8}, {8, 8}, {4, 2}, {1, 1}, {32, 16}, {64, 4}, {8, 32}, {128, 64}, {5, 3}};
    const Image grey = MakePicture(Width, Height, QRTPixelsGrey);
    const Bytes pixels = PixelsOf(grey);
    for (int quality : {1, 2, 3})
        for (const Size& size : sizes) {
            const Bytes zoomed = PixelsOf(Take(grey->CreateZoomedImage(size.width, size.height, quality)));
            ASSERT_EQ(zoomed.size(), std::size_t(size.width * size.height));
            // At quality 3 a blended value isn't rounded, so the right byte may lie half a level
            // away; the other two qualities must match exactly.
            for (int y = 0; y < size.height; ++y)
                for (int x = 0; x < size.width; ++x)
                    EXPECT_NEAR(zoomed[y * size.width + x],
                                ExpectedLevel(pixels, Width, Height, size.width, size.height, x, y, quality),
                                quality == 3 ? 0.501 : 0)
                        << quality << ": " << size.width << " x " << size.height << " at " << x << ", " << y;
        }
}

TEST(Zoom, RoundsAsSaid)
{
    // The mean is 2.5, and the fraction is dropped.
    EXPECT_EQ(PixelsOf(Take(MakeImage(2, 2, QRTPixelsGrey, {1, 2, 3, 4})->CreateZoomedImage(1, 1, 2))), Bytes{2});
    // Blending gives 0, 63.75, 191.25 and 255, rounded to the nearest.
    EXPECT_EQ(PixelsOf(Take(MakeImage(2, 1, QRTPixelsGrey, {0, 255})->CreateZoomedImage(4, 1, 3))),
              (Bytes{0, 64, 191, 255}));
    int width, height;
    Take(QRTPixelImage(5, 5, QRTPixelsRGB).CreateZoomedImage(0.5f, 1))->GetSize(width, height);
    EXPECT_EQ(width, 3);
    EXPECT_EQ(height, 3);
}

TEST(Zoom, TreatsEachChannelAsOnItsOwn)
{
    const Image colours = MakePicture(13, 9, QRTPixelsRGBA);
    colours->SetXPixelSize(4);
    for (int channel = 0; channel < 4; ++channel) {
        Bytes pixels = PixelsOf(colours), alone;
        for (std::size_t i = channel; i < pixels.size(); i += 4)
            alone.push_back(pixels[i]);
        // The grey picture is one channel taken out, so zooming it has to give the same bytes as
        // that channel of the zoomed colours.
        const Image grey = MakeImage(13, 9, QRTPixelsGrey, alone);
        for (int quality : {1, 2, 3})
            for (int width : {5, 30}) {
                const Image zoomed = Take(colours->CreateZoomedImage(width, 7, quality));
                EXPECT_EQ(zoomed->GetXPixelSize(), 4);
                pixels = PixelsOf(zoomed);
                alone.clear();
                for (std::size_t i = channel; i < pixels.size(); i += 4)
                    alone.push_back(pixels[i]);
                EXPECT_EQ(alone, PixelsOf(Take(grey->CreateZoomedImage(width, 7, quality))));
            }
    }
}

TEST(Zoom, KeepsBlackAndWhite)
{
    const Image bilevel = MakePicture(40, 20, QRTPixelsBilevel);
    const Image grey = Take(bilevel->Duplicate(QRTPixelsGrey));
    // Nearest pixels bring in no new levels, so zooming before or after the change to grey has to
    // agree. 33 x 50 shrinks one way and grows the other.
    const Image nearest = Take(bilevel->CreateZoomedImage(33, 50, 1));
    EXPECT_EQ(PixelsOf(Take(nearest->Duplicate(QRTPixelsGrey))), PixelsOf(Take(grey->CreateZoomedImage(33, 50, 1))));
    EXPECT_EQ(Take(bilevel->CreateZoomedImage(20, 10, 2))->GetFormat(), QRTPixelsBilevel);
    // A fresh bilevel picture has no runs, and a row without runs is expected as a null pointer.
    const Image white = Take(QRTPixelImage(10, 10, QRTPixelsBilevel).CreateZoomedImage(5, 7, 1));
    EXPECT_EQ(white->GetPixelsRuns(3), nullptr);
}

TEST(Zoom, ImpossibleSizesGiveNothing)
{
    const Image images[] = {MakePicture(4, 4, QRTPixelsRGB), MakePicture(4, 4, QRTPixelsBilevel)};
    for (const Image& image : images) {
        for (int quality : {1, 3}) {
            EXPECT_EQ(image->CreateZoomedImage(0, 4, quality), nullptr);
            EXPECT_EQ(image->CreateZoomedImage(4, -1, quality), nullptr);
        }
        // A side of 4e30 fits no int, so it has to be refused before any conversion.
        EXPECT_EQ(image->CreateZoomedImage(1e30f, 1), nullptr);
        EXPECT_EQ(image->CreateZoomedImage(-1.0f, 1), nullptr);
    }
    // These sides are valid ints, but three bytes for each of some 4.6e18 pixels exceed a signed
    // 64-bit count.
    EXPECT_EQ(images[0]->CreateZoomedImage(0x7FFFFFFF, 0x7FFFFFFF, 3), nullptr);
    EXPECT_EQ(QRTPixelImage(4, 4, QRTPixelsDXT1).CreateZoomedImage(2, 2, 1), nullptr);
}
