// What an image holds: sizes, shared and own pixels, read-only images, whole replacement, other layouts for readers.
#include "Pictures.h"
#include "basics/InUse.h"
#include "images/QRTTexturePixelImage.h"
#include "streams/QRTStreamer.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(PixelImage, SizesThatCannotBeGiveAnInvalidImage)
{
    struct Case
    {
        const char* what;
        // At 65536 x 16384 x 4 the bytes come to exactly 2^32, the first size refused. 65537 x
        // 65537 is 2^32 + 131073, which 32 bits would cut down to a harmless looking 131073. The
        // last case needs 2^64 - 2^34 + 4 bytes, more than a signed 64-bit number holds.
        int width, height;
        QRTPixelImageFormat format;
        bool valid;
    } cases[] = {
        {"RGB", 3, 2, QRTPixelsRGB, true},
        {"blocks", 5, 5, QRTPixelsDXT5, true},
        {"black and white", 5, 5, QRTPixelsBilevel, true},
        {"no format", 5, 5, QRTPixelsNone, false},
        {"no column", 0, 5, QRTPixelsGrey, false},
        {"negative", 5, -5, QRTPixelsBilevel, false},
        {"4 GiB and more", 65536, 16384, QRTPixelsRGBA, false},
        {"wraps around in 32 bits", 65537, 65537, QRTPixelsGrey, false},
        {"wraps around in 64 bits", 0x7FFFFFFF, 0x7FFFFFFF, QRTPixelsRGBA, false},
    };
    for (const Case& c : cases) {
        const QRTPixelImage image(c.width, c.height, c.format);
        EXPECT_EQ(image.GetFormat(), c.valid ? c.format : QRTPixelsNone) << c.what;
        // A valid image starts with a pixel size of 0.278, an invalid one with 0.
        EXPECT_EQ(image.GetXPixelSize(), c.valid ? 0.278f : 0) << c.what;
    }
    // New pixels are zeroed: 3 * 2 pixels of 3 bytes give 18 zeros.
    EXPECT_EQ(PixelsOf(QRTMake<QRTPixelImage>(3, 2, QRTPixelsRGB)), Bytes(18, 0));

    LastError();
    EXPECT_EQ(QRTPixelImage().GetBitsPerPixel(), -1);
    EXPECT_NE(LastError(), "");
    EXPECT_EQ(LastError(), "") << "a failure is told once";
}

TEST(PixelImage, TakesOverPixels)
{
    // The sanitizer tells when a buffer is given back in the wrong way, twice or never.
    const auto fromNew = new unsigned char[4]{1, 2, 3, 4};
    EXPECT_EQ(PixelsOf(QRTMake<QRTPixelImage>(2, 2, QRTPixelsGrey, fromNew, QRTDeletePixels)), (Bytes{1, 2, 3, 4}));
    const auto fromMalloc = static_cast<unsigned char*>(std::calloc(4, 1));
    EXPECT_EQ(PixelsOf(QRTMake<QRTPixelImage>(2, 2, QRTPixelsGrey, fromMalloc, QRTFreePixels)), Bytes(4, 0));
    const auto bits = new unsigned char[2]{0x00, 0xFF};
    const auto bilevel = QRTMake<QRTPixelImage>(16, 1, QRTPixelsBilevel, bits, QRTDeletePixels);
    EXPECT_EQ(PixelsOf(bilevel), (Bytes{0x00, 0xFF}));
    // The bits are turned into codes for each row, so the image no longer needs the buffer it took
    // over. Eight white and eight black pixels take two codes.
    EXPECT_EQ(bilevel->GetPixelsRunsLength(0), 2);
    unsigned char own[1];
    // An image that can't be made leaves the buffer with the caller. Here it lies on the stack, so
    // deleting it would be an error.
    EXPECT_EQ(QRTPixelImage(0, 1, QRTPixelsGrey, own, QRTDeletePixels).GetFormat(), QRTPixelsNone) << "not taken over";
}

TEST(PixelImage, OnlyReadOnlyBorrowedPixelsAreShared)
{
    unsigned char pixels[] = {1, 2, 3, 4};
    QRTPixelImage image(2, 2, QRTPixelsGrey, pixels, QRTKeepPixels);
    // While the original can still be written to, a copy needs pixels of its own, or a change to
    // one would show in the other.
    EXPECT_NE(QRTPixelImage(image).GetPixelsToRead(), pixels);
    image.LockAsReadOnly();
    // Once locked, the original and its copies all point into the caller's array, which therefore
    // has to outlive them. Assignment follows the same rule as the copy constructor.
    EXPECT_EQ(QRTPixelImage(image).GetPixelsToRead(), pixels);
    QRTPixelImage assigned(1, 1, QRTPixelsRGB);
    assigned = image;
    EXPECT_EQ(assigned.GetPixelsToRead(), pixels);

    const Image duplicate = Take(image.Duplicate());
    duplicate->GetPixelsToModify()[0] = 99;
    EXPECT_EQ(pixels[0], 1) << "a duplicate can be changed, so its pixels are its own";

    assigned = QRTPixelImage();
    EXPECT_EQ(assigned.GetFormat(), QRTPixelsNone);
}

TEST(PixelImage, ReadOnlyImagesRefuseChanges)
{
    const Image image = MakePicture(24, 24, QRTPixelsRGBA);
    // The functions below differ in what they return for a refusal (10, 2, 1 or nothing), so the
    // bytes are compared at the end to show that none of them wrote before refusing.
    const Bytes before = PixelsOf(image);
    image->LockAsReadOnly();
    unsigned char pixel = 0;
    LastError();
    EXPECT_EQ(image->GetPixelsToModify(), nullptr);
    EXPECT_EQ(LastError(), "The image is read-only.");
    EXPECT_EQ(image->Modify(1, 1, QRTPixelsGrey, &pixel, QRTKeepPixels), 10);
    EXPECT_EQ(image->ChangeFormat(QRTPixelsRGB), 10);
    // The format is compared before the lock is looked at, so asking for the present format
    // succeeds.
    EXPECT_EQ(image->ChangeFormat(QRTPixelsRGBA), 0) << "nothing to change";
    EXPECT_EQ(image->ChangeFormatBilevel(QRTDitherNone), 10);
    EXPECT_EQ(image->InvertLineProgression(), 10);
    // Inserting an image into itself otherwise gives 2; the 10 shows that the lock is checked
    // first.
    EXPECT_EQ(image->InsertPixelImage(0, 0, image.Get(), 0), 10);
    EXPECT_EQ(image->Sharpen(10), 2);
    EXPECT_EQ(image->ModifyColor(0, 0, 0, 1, 1, 1), 1);
    EXPECT_EQ(image->InvertTransparency(), 2);
    EXPECT_EQ(image->SetTransparency(1), 2);
    EXPECT_EQ(image->ChangeTransparencyToColor(1, 1, 1), 2);
    image->Clear(1, 1, 1, 2, 2, 2);
    EXPECT_EQ(PixelsOf(image), before);
}

TEST(PixelImage, ModifyReplacesEverything)
{
    const Image image = MakePicture(5, 5, QRTPixelsBilevel);
    image->SetXPixelSize(3);
    unsigned char pixels[] = {1, 2, 3, 4, 5, 6};
    // A width of 0 is refused before anything is given up, so the image is still black and white
    // afterwards.
    EXPECT_EQ(image->Modify(0, 1, QRTPixelsRGB, pixels, QRTKeepPixels), 1);
    EXPECT_EQ(image->GetFormat(), QRTPixelsBilevel);
    EXPECT_EQ(image->Modify(1, 2, QRTPixelsRGB, pixels, QRTKeepPixels), 0);
    EXPECT_EQ(PixelsOf(image), (Bytes{1, 2, 3, 4, 5, 6}));
    // The 3 set above is gone: Modify puts the pixel size back to its default too.
    EXPECT_EQ(image->GetXPixelSize(), 0.278f);
    // Each row of 4 pixels uses the upper half of one byte. The rows 0x01 and 0x02 have bits only
    // in the lower half, so both come back as 0.
    EXPECT_EQ(image->Modify(4, 2, QRTPixelsBilevel, pixels, QRTKeepPixels), 0);
    EXPECT_EQ(PixelsOf(image), (Bytes{0x00, 0x00})) << "bits behind the row don't count";
}

TEST(PixelImage, GivesBlackAndWhiteAsBits)
{
    unsigned char bits[] = {0x81, 0x80, 0x00, 0x00};
    const QRTPixelImage image(9, 2, QRTPixelsBilevel, bits, QRTKeepPixels);
    struct Case
    {
        // With 1 the rows are padded to 4 bytes, so 9 pixels take 4 instead of 2 and the two rows
        // come to 8.
        int pad;
        PhotometricInterpretation interpretation;
        Bytes bitmap;
    } cases[] = {
        {0, QRTWhiteIsZero, {0x81, 0x80, 0, 0}},
        {1, QRTWhiteIsZero, {0x81, 0x80, 0, 0, 0, 0, 0, 0}},
        {0, QRTBlackIsZero, {0x7E, 0x7F, 0xFF, 0xFF}},
    };
    for (const Case& c : cases) {
        const std::unique_ptr<unsigned char[]> bitmap(image.CreateUncompressedBitmap(c.pad, c.interpretation));
        EXPECT_EQ(Bytes(bitmap.get(), bitmap.get() + c.bitmap.size()), c.bitmap);
    }
    // Only black and white images give bits, and others get null.
    EXPECT_EQ(QRTPixelImage(8, 1, QRTPixelsGrey).CreateUncompressedBitmap(0, QRTWhiteIsZero), nullptr);
}

TEST(PixelImage, GivesOtherChannelAndRowOrders)
{
    const Image image = MakeImage(1, 2, QRTPixelsRGBA, {1, 2, 3, 4, 5, 6, 7, 8});
    const auto read = [&image](QRTSecondaryPixelImageFormat format, QRTLineProgression progression, int count) {
        // The image keeps the buffer, so it is copied and not deleted. The count has to fit the
        // format asked for: two pixels are 8 bytes with alpha and 6 without.
        const unsigned char* const pixels = image->GetSecondaryPixelsToRead(format, progression);
        return Bytes(pixels, pixels + count);
    };
    // The layout the image already has needs no second buffer, so its own pixels are returned.
    EXPECT_EQ(image->GetSecondaryPixelsToRead(QRTSecondaryRGBA, QRTLinesAsStored), image->GetPixelsToRead());
    EXPECT_EQ(read(QRTSecondaryABGR, QRTLinesAsStored, 8), (Bytes{4, 3, 2, 1, 8, 7, 6, 5}));
    // Asked again without a change in between, the image returns the buffer it made the first
    // time.
    EXPECT_EQ(image->GetSecondaryPixelsToRead(QRTSecondaryABGR, QRTLinesAsStored),
              image->GetSecondaryPixelsToRead(QRTSecondaryABGR, QRTLinesAsStored));
    // Reversed lines put the second row first, and within each pixel alpha moves to the front: 5 6
    // 7 8 becomes 8 5 6 7.
    EXPECT_EQ(read(QRTSecondaryARGB, QRTLinesReversed, 8), (Bytes{8, 5, 6, 7, 4, 1, 2, 3}));
    EXPECT_EQ(read(QRTSecondaryRGB, QRTLinesReversed, 6), (Bytes{5, 6, 7, 1, 2, 3}));
    EXPECT_EQ(QRTPixelImage(1, 1, QRTPixelsGrey).GetSecondaryPixelsToRead(QRTSecondaryRGB, QRTLinesAsStored), nullptr);
}

/// The picture of a texture as it comes from a scene.
static QRTInternal::InUse<QRTTexturePixelImage> ReadTexture(const Image& image)
{
    // Goes through a stream and back, so the result is a texture that was read and not just
    // copied.
    const QRTInternal::InUse<QRTTexturePixelImage> written(new QRTTexturePixelImage(*image));
    written->SetPathName("wood.png");
    QRTStreamer stream;
    written->StreamOnce(stream);
    return QRTInternal::InUse<QRTTexturePixelImage>::Take(QRTTexturePixelImage::UnStreamOnce(stream));
}

TEST(PixelImage, OfASceneIsSeenThroughWhereItWasBefore)
{
    // Only the alpha of the very last pixel differs, so a search that stopped early would miss the
    // 254.
    for (const unsigned char alpha : {255, 254})
        EXPECT_EQ(ReadTexture(MakeImage(1, 2, QRTPixelsRGBA, {1, 2, 3, 255, 5, 6, 7, alpha}))->IsTransparent(),
                  alpha < 255);
}

TEST(PixelImage, ChangesReachReadersButNoOtherScene)
{
    struct Case
    {
        const char* what;
        void (*change)(QRTPixelImage&);
    } cases[] = {
        {"written", [](QRTPixelImage& image) { image.GetPixelsToModify()[0] = 77; }},
        {"cleared", [](QRTPixelImage& image) { image.Clear(9, 9, 9, 255, 255, 255); }},
        {"flipped", [](QRTPixelImage& image) { image.InvertLineProgression(); }},
        {"sharpened", [](QRTPixelImage& image) { image.Sharpen(80); }},
        {"alpha complemented", [](QRTPixelImage& image) { image.InvertTransparency(); }},
        {"alpha set", [](QRTPixelImage& image) { image.SetTransparency(3); }},
        {"recoloured", [](QRTPixelImage& image) { image.ModifyColor(0, 0, 0, 1, 1, 1); }},
        {"inserted",
         [](QRTPixelImage& image) { image.InsertPixelImage(0, 0, MakePicture(3, 3, QRTPixelsGrey).Get(), 0); }},
        {"converted",
         [](QRTPixelImage& image) {
             image.ChangeFormat(QRTPixelsGreyAlpha);
             image.ChangeFormat(QRTPixelsRGBA);
         }},
    };
    for (const Case& c : cases) {
        const Image image = MakePicture(6, 6, QRTPixelsRGBA);
        const Bytes before = PixelsOf(image);
        // Makes the converted buffer before the change. Without it the read further down would
        // build a new one anyway, and an outdated buffer would go unnoticed.
        image->GetSecondaryPixelsToRead(QRTSecondaryABGR, QRTLinesAsStored);
        const std::uint64_t number = image->GetContentNumber();
        const auto texture = ReadTexture(image), ofOtherScene = ReadTexture(image);
        // Both textures come from the same picture and report the same content number, yet a
        // change to one must not reach the other.
        EXPECT_EQ(texture->GetContentNumber(), ofOtherScene->GetContentNumber()) << c.what;
        c.change(*image);
        // The same change on the image and on the texture read from a stream must give the same
        // pixels.
        c.change(*texture.Get());
        EXPECT_EQ(PixelsOf(texture.Get()), PixelsOf(image)) << c.what;
        EXPECT_EQ(PixelsOf(ofOtherScene.Get()), before) << c.what;
        EXPECT_NE(image->GetContentNumber(), number) << c.what;
        const unsigned char* const read = image->GetSecondaryPixelsToRead(QRTSecondaryABGR, QRTLinesAsStored);
        Bytes expected = PixelsOf(image);
        // A change that altered nothing would prove nothing. For "recoloured" it hangs on a single
        // pixel: only (0, 0) of the picture is 0, 0, 0.
        EXPECT_NE(expected, before) << c.what;
        // Reversing each group of four bytes turns RGBA into ABGR, the layout read above.
        for (std::size_t i = 0; i < expected.size(); i += 4)
            std::reverse(&expected[i], &expected[i] + 4);
        EXPECT_EQ(Bytes(read, read + expected.size()), expected) << c.what;
    }
}

TEST(PixelImage, AssignedPixelsAreNewToCards)
{
    // Three ways to be replaced: by bytes, by rows of codes, and by an image without any pixels.
    // Each must give a new content number, or whoever goes by the number would keep the old
    // picture.
    for (const QRTPixelImageFormat format : {QRTPixelsRGB, QRTPixelsBilevel, QRTPixelsNone}) {
        const Image image = MakePicture(6, 6, QRTPixelsBilevel);
        const std::uint64_t number = image->GetContentNumber();
        *image = format == QRTPixelsNone ? QRTPixelImage() : *MakePicture(8, 5, format);
        EXPECT_NE(image->GetContentNumber(), number) << format;
    }
}
