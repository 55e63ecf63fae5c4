// What pixel images do when memory runs out: every operation is tried with memory for no allocation, for one, for two …
#include "Allocations.h"

#include "images/QRTPixelImage.h"

#include <gtest/gtest.h>

#include <functional>

TEST(PixelImageWithoutMemory, GivesNothingAndStaysAsItWas)
{
    unsigned char bits[] = {0x0F, 0x35, 0xFF, 0xC1, 0x00, 0x10, 0x81, 0x18};
    QRTPixelImage image(16, 4, QRTPixelsBilevel, bits, QRTKeepPixels), colours(30, 30, QRTPixelsRGB);
    // 16 by 4 pixels of one bit are the 8 bytes compared here. The array belongs to the caller,
    // hence the unique_ptr.
    const auto pixels = [](const QRTPixelImage& of) {
        const std::unique_ptr<unsigned char[]> bitmap(of.CreateUncompressedBitmap(0, QRTWhiteIsZero));
        return bitmap ? std::string(reinterpret_cast<const char*>(bitmap.get()), 8) : "none";
    };
    const std::string before = pixels(image);

    const auto give = [](QRTPixelImage* made) { return QRTRef<QRTPixelImage>::Take(made).Get() != nullptr; };
    // A constructor can't return null, so an image that lacked memory is known by its format.
    const auto isValid = [](const QRTPixelImage& made) { return made.GetFormat() != QRTPixelsNone; };
    unsigned char colour[3];
    struct Case
    {
        const char* what;
        std::function<bool()> succeeds;
    } const cases[] = {
        {"a new one", [&] { return isValid(QRTPixelImage(16, 4, QRTPixelsBilevel)); }},
        {"from bits", [&] { return isValid(QRTPixelImage(16, 4, QRTPixelsBilevel, bits, QRTKeepPixels)); }},
        {"a copy", [&] { return isValid(QRTPixelImage(image)); }},
        {"a duplicate", [&] { return give(image.Duplicate()); }},
        {"in grey", [&] { return give(image.Duplicate(QRTPixelsGrey)); }},
        {"in black and white", [&] { return give(colours.Duplicate(QRTPixelsBilevel)); }},
        {"a part", [&] { return give(image.CreateSubImage(3, 1, 9, 4)); }},
        {"a quarter turn", [&] { return give(image.CreateRotatedImage(90)); }},
        {"a half turn", [&] { return give(image.CreateRotatedImage(180)); }},
        {"the nearest pixels", [&] { return give(image.CreateZoomedImage(20, 9, 1)); }},
        {"means", [&] { return give(image.CreateZoomedImage(7, 2, 2)); }},
        {"the background", [&] { return colours.GetBgColor(colour, 1) == 1; }},
        {"an insertion", [&] { return image.InsertPixelImage(2, 1, &colours, 0) == 0; }},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        int memory = 0;
        // Raises the budget by one until the operation succeeds. The increment also follows the
        // success: an operation that needs two allocations fails with 0 and 1, succeeds with 2 and
        // leaves memory at 3.
        for (bool succeeded = false; !succeeded && memory < 1000; ++memory) {
            bool threw = false;
            allocationsLeft = memory;
            try {
                succeeded = c.succeeds();
            } catch (const std::bad_alloc&) {
                // Lack of memory has to come back as a result. The exception is caught here so
                // that the message can name the budget.
                threw = true;
            }
            // Lifted before the checks, because pixels() and the messages allocate as well.
            allocationsLeft = Plenty;
            ASSERT_FALSE(threw) << "with memory for " << memory;
            // After a success there is nothing to compare: the insertion, which is the last case,
            // works on the image itself.
            if (!succeeded) {
                ASSERT_EQ(pixels(image), before) << "with memory for " << memory;
            }
        }
        // Success at the first try, with no allocation at all, would leave 1 here.
        EXPECT_GT(memory, 1) << "it takes memory";
        EXPECT_LT(memory, 1000);
    }
}
