/*
 * Calls Dilate several times on one 7 x 7 image, so the second call goes on from the ring that the
 * first one filled. The calls that must be refused come last.
 */
#include "images/QRTPixelImage.h"
#include "images/QRTVisImageProcessor.h"
#include "system/QRTRef.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

/// The border keeps its pixels, and clear pixels get the mean of the opaque ones around them.
TEST(GrownImages, FillTheirClearPartsRingByRing)
{
    constexpr int Size = 7;
    const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGBA);
    unsigned char* const pixels = image->GetPixelsToModify();
    const auto at = [&](int x, int y) { return pixels + 4 * (Size * y + x); };
    const auto isColour = [&](int x, int y, std::array<int, 4> colour) {
        return std::equal(colour.begin(), colour.end(), at(x, y));
    };
    std::fill_n(pixels, 4 * Size * Size, 0);
    // Half clear is enough to count as coloured: this pixel lends its colour and its own alpha
    // goes from 128 to 255.
    std::ranges::copy(std::array{90, 60, 30, 128}, at(3, 3));
    std::ranges::copy(std::array{0, 0, 0, 255}, at(4, 3));
    std::ranges::copy(std::array{1, 2, 3, 4}, at(0, 0));

    EXPECT_EQ(QRTVisImageProcessor::Dilate(image.Get(), 1), S_OK);
    EXPECT_TRUE(isColour(3, 3, {90, 60, 30, 255}));
    EXPECT_TRUE(isColour(2, 3, {90, 60, 30, 255}));
    // Direct neighbours weigh 2 and diagonal ones 1, so (3, 3) and (4, 3) give (2 * 90 + 0) / 3 =
    // 60, and likewise 40 and 20.
    EXPECT_TRUE(isColour(3, 2, {60, 40, 20, 255})) << "the one below it counts twice";
    // Two pixels from the nearest colour, so a single ring doesn't reach it.
    EXPECT_TRUE(isColour(1, 3, {0, 0, 0, 0}));
    EXPECT_TRUE(isColour(0, 0, {1, 2, 3, 4}));

    EXPECT_EQ(QRTVisImageProcessor::Dilate(image.Get(), 20), S_FALSE) << "it is full before";
    EXPECT_TRUE(isColour(1, 3, {90, 60, 30, 255}));
    EXPECT_EQ(QRTVisImageProcessor::Dilate(image.Get(), 0), E_INVALIDARG);
    EXPECT_EQ(QRTVisImageProcessor::Dilate(QRTMake<QRTPixelImage>(2, 2, QRTPixelsRGB).Get(), 1), E_INVALIDARG);
    EXPECT_EQ(QRTVisImageProcessor::Dilate(nullptr, 1), E_INVALIDARG);
}
