// Parts, insertion, flips and turns, the same for bytes and for row codes.
#include "Pictures.h"

#include "streams/QRTStreamer.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

// The formats that keep whole bytes for each pixel, so PixelsOf can compare them directly.
constexpr QRTPixelImageFormat ByteFormats[] = {QRTPixelsGrey, QRTPixelsGreyAlpha, QRTPixelsRGB, QRTPixelsRGBA};

/// What an operation makes of a black and white image must be what it makes of the same image in grey.
void ExpectSameAsGrey(const char* what, const Image& bilevel, const std::function<Image(const Image&)>& operation)
{
    // The operation runs twice, on the rows of codes and on a grey copy, and both results are
    // compared as grey bytes. An operation must therefore work with either format and leave its
    // argument as it is, because the same image is used for the next case.
    const Image grey = Take(bilevel->Duplicate(QRTPixelsGrey));
    const Image result = operation(bilevel);
    ASSERT_TRUE(result) << what;
    // Without this check an operation that quietly turned its result into grey would pass the
    // comparison below.
    EXPECT_EQ(result->GetFormat(), QRTPixelsBilevel) << what;
    EXPECT_EQ(PixelsOf(Take(result->Duplicate(QRTPixelsGrey))), PixelsOf(operation(grey))) << what;
}

// The codes are an array from new[], so they go with delete[]. Pointer and length must change
// together: a null pointer with the old length would send readers of the row through null.
Image WithBlankRows() ///< rows 0 and 5 have no code
{
    const Image image = MakePicture(41, 9, QRTPixelsBilevel);
    for (int row : {0, 5}) {
        delete[] image->GetPixelsRuns(row);
        image->GetPixelsRuns(row) = nullptr;
        image->GetPixelsRunsLength(row) = 0;
    }
    return image;
}

} // namespace

TEST(Parts, AreCutOutAndPutBack)
{
    for (QRTPixelImageFormat format : ByteFormats) {
        const Image image = MakePicture(7, 6, format);
        image->SetYPixelSize(9);
        // The edges are left, top, right and bottom, the last two exclusive: 2 to 7 and 1 to 4
        // give 5 x 3 pixels. Pixel (4, 2) of the part is therefore pixel (2 + 4, 1 + 2) = (6, 3)
        // of the image.
        const Image part = Take(image->CreateSubImage(2, 1, 7, 4));
        EXPECT_EQ(part->GetYPixelSize(), 9);
        unsigned inPart = 0, inImage = 0;
        EXPECT_EQ(part->GetColorAtPixel(4, 2, &inPart, nullptr, nullptr, nullptr), format);
        image->GetColorAtPixel(6, 3, &inImage, nullptr, nullptr, nullptr);
        EXPECT_EQ(inPart, inImage);

        const Bytes before = PixelsOf(image);
        // Putting the part back where it was cut out must change nothing, which also shows that
        // both calls count from the same corner.
        EXPECT_EQ(image->InsertPixelImage(2, 1, part.Get(), 0), 0);
        EXPECT_EQ(PixelsOf(image), before);
    }
    const Image image = MakePicture(5, 5, QRTPixelsRGB);
    // Reading the message empties it, so the text checked below can only come from the calls that
    // follow.
    LastError();
    // Left and right are equal, so the part has no column. The next two calls leave the image by
    // one pixel, at the left and at the right.
    EXPECT_EQ(image->CreateSubImage(2, 2, 2, 5), nullptr);
    EXPECT_EQ(image->CreateSubImage(-1, 2, 2, 5), nullptr);
    EXPECT_EQ(image->CreateSubImage(1, 2, 6, 5), nullptr);
    EXPECT_EQ(LastError(), "The part or image asked for is empty or lies outside.");
    EXPECT_EQ(QRTPixelImage(8, 8, QRTPixelsDXT1).CreateSubImage(0, 0, 4, 4), nullptr);
}

TEST(Parts, InsertionIsCutAtTheEdges)
{
    const Image source = MakeImage(3, 2, QRTPixelsGrey, {1, 2, 3, 4, 5, 6});
    struct Case
    {
        // The position of the source's top left corner in the 3 x 3 target. At (-2, -1) only the
        // source's last pixel, 6, lands inside, on (0, 0). At the largest int, adding the source's
        // width would overflow, so the cut has to be worked out without that sum.
        int x, y;
        Bytes pixels;
    } cases[] = {
        {-2, -1, {6, 0, 0, 0, 0, 0, 0, 0, 0}},
        {1, 2, {0, 0, 0, 0, 0, 0, 0, 1, 2}},
        {3, 0, Bytes(9, 0)},
        {-3, 0, Bytes(9, 0)},
        {0x7FFFFFFF, -0x7FFFFFFF, Bytes(9, 0)},
    };
    for (const Case& c : cases) {
        const auto target = QRTMake<QRTPixelImage>(3, 3, QRTPixelsGrey);
        // A source that lies wholly outside is no failure: nothing is copied and the result is
        // still 0.
        EXPECT_EQ(target->InsertPixelImage(c.x, c.y, source.Get(), 0), 0);
        EXPECT_EQ(PixelsOf(target), c.pixels) << c.x << ", " << c.y;
    }
    const auto invalid = QRTMake<QRTPixelImage>();
    // An image can't be inserted into itself (2). A null or invalid source gives 1, and a target
    // made of blocks gives 10.
    EXPECT_EQ(source->InsertPixelImage(0, 0, source.Get(), 0), 2);
    EXPECT_EQ(source->InsertPixelImage(0, 0, nullptr, 0), 1);
    EXPECT_EQ(source->InsertPixelImage(0, 0, invalid.Get(), 0), 1);
    EXPECT_EQ(QRTPixelImage(4, 4, QRTPixelsDXT1).InsertPixelImage(0, 0, source.Get(), 0), 10);
}

TEST(Parts, InsertionLeavesTransparentPixelsOut)
{
    // The first pixel of the last row is the colour that stays out.
    const Image source = MakeImage(2, 2, QRTPixelsGreyAlpha, {5, 9, 7, 9, 7, 9, 7, 8});
    const auto target = QRTMake<QRTPixelImage>(2, 2, QRTPixelsGreyAlpha);
    // With 1 as the last argument the key is {7, 9}, the whole pixel with its alpha. Both {7, 9}
    // pixels stay out and leave zeros, while {7, 8} differs in alpha and goes in.
    EXPECT_EQ(target->InsertPixelImage(0, 0, source.Get(), 1), 0);
    EXPECT_EQ(PixelsOf(target), (Bytes{5, 9, 0, 0, 0, 0, 7, 8}));

    struct Case
    {
        QRTPixelImageFormat format;
        Bytes source, result;
    } cases[] = {
        {QRTPixelsGrey, {1, 7}, {1, 50}},
        {QRTPixelsGreyAlpha, {1, 2, 7, 2}, {1, 50, 50, 50}},
        {QRTPixelsRGB, {7, 8, 1, 7, 8, 9}, {7, 8, 1, 50, 50, 50}},
        {QRTPixelsRGBA, {7, 8, 1, 2, 7, 8, 9, 2}, {7, 8, 1, 50, 50, 50, 50, 50}},
    };
    for (const Case& c : cases) {
        const Image image = MakeImage(2, 1, c.format, Bytes(c.source.size(), 50));
        // This overload gets its key as a colour, and alpha doesn't count: {7, 8, 9, 2} stays out
        // although the key has no alpha. Grey formats compare only the first value, 7. The target
        // is filled with 50, so a 50 in the result marks a pixel left out.
        EXPECT_EQ(image->InsertPixelImage(0, 0, *MakeImage(2, 1, c.format, c.source), 7, 8, 9), 0);
        EXPECT_EQ(PixelsOf(image), c.result) << c.format;
    }
}

TEST(Parts, BlackAndWhiteGoesTheSameWays)
{
    struct Case
    {
        const char* what;
        std::function<Image(const Image&)> operation;
    } cases[] = {
        {"part", [](const Image& image) { return Take(image->CreateSubImage(3, 0, 38, 8)); }},
        {"narrow part", [](const Image& image) { return Take(image->CreateSubImage(20, 2, 21, 9)); }},
        {"90 degrees", [](const Image& image) { return Take(image->CreateRotatedImage(90)); }},
        {"180 degrees", [](const Image& image) { return Take(image->CreateRotatedImage(180)); }},
        {"270 degrees", [](const Image& image) { return Take(image->CreateRotatedImage(270)); }},
        {"flipped",
         [](const Image& image) {
             // Flipping works in place, so it needs a copy; otherwise the shared image would reach
             // the next case upside down.
             const Image copy = Take(image->Duplicate());
             copy->InvertLineProgression();
             return copy;
         }},
        {"inserted",
         [](const Image& image) {
             const Image copy = Take(image->Duplicate());
             copy->InsertPixelImage(-2, 3, MakePicture(30, 4, QRTPixelsBilevel).Get(), 0);
             // The turned image is as wide as its target, so at (13, -2) it is cut at the top and
             // on the right, and it covers part of the first insertion.
             copy->InsertPixelImage(13, -2, Take(image->CreateRotatedImage(180)).Get(), 0);
             return copy;
         }},
    };
    // The widths 41 and 64 give rows that end within a byte and rows that end exactly with one.
    const Image images[] = {MakePicture(41, 9, QRTPixelsBilevel), MakePicture(64, 17, QRTPixelsBilevel),
                            WithBlankRows()};
    for (const Case& c : cases)
        for (const Image& image : images)
            ExpectSameAsGrey(c.what, image, c.operation);
}

TEST(Parts, QuarterTurns)
{
    // The rows are 1 2 3 and 4 5 6. A turn by 90 goes clockwise: the left column, read upwards,
    // becomes the first row, 4 1.
    const Image image = MakeImage(3, 2, QRTPixelsGrey, {1, 2, 3, 4, 5, 6});
    struct Case
    {
        int angle;
        Bytes pixels;
    } cases[] = {{90, {4, 1, 5, 2, 6, 3}}, {180, {6, 5, 4, 3, 2, 1}}, {270, {3, 6, 2, 5, 1, 4}}};
    for (const Case& c : cases)
        EXPECT_EQ(PixelsOf(Take(image->CreateRotatedImage(c.angle))), c.pixels) << c.angle;
    for (QRTPixelImageFormat format : ByteFormats) { // larger than the squares that are turned at once
        const Image picture = MakePicture(150, 70, format);
        const Image turned = Take(picture->CreateRotatedImage(90));
        // Turns by 90 and 270 cancel out, and two by 90 make 180, so large pictures need no
        // expected bytes written down.
        EXPECT_EQ(PixelsOf(Take(turned->CreateRotatedImage(270))), PixelsOf(picture));
        EXPECT_EQ(PixelsOf(Take(turned->CreateRotatedImage(90))), PixelsOf(Take(picture->CreateRotatedImage(180))));
    }
    image->SetXPixelSize(0.1f);
    image->SetYPixelSize(0.2f);
    // A quarter turn exchanges width and height, so the two pixel sizes change places as well; a
    // half turn keeps them.
    EXPECT_EQ(Take(image->CreateRotatedImage(90))->GetXPixelSize(), 0.2f);
    EXPECT_EQ(Take(image->CreateRotatedImage(180))->GetXPixelSize(), 0.1f);
    EXPECT_EQ(image->CreateRotatedImage(45), nullptr);
    EXPECT_EQ(image->CreateRotatedImage(-90), nullptr);
}

TEST(Parts, ATurnedRowIsCodedLikeAnyOther)
{
    const Image black = MakeImage(40, 1, QRTPixelsGrey, Bytes(40, 0));
    ASSERT_EQ(black->ChangeFormat(QRTPixelsBilevel), 0);
    // A row that is black throughout looks the same after a half turn, so its codes must match
    // byte for byte. Comparing the streams shows a difference in coding that a comparison of
    // pixels would hide.
    const Image turned = Take(black->CreateRotatedImage(180));
    QRTStreamer first, second;
    black->Stream(first, 0);
    turned->Stream(second, 0);
    EXPECT_EQ(std::string(first.GetBuffer(), first.GetLength()), std::string(second.GetBuffer(), second.GetLength()));
}

TEST(Parts, FlipTurnsTheRowsOver)
{
    // With three rows the middle one has to stay where it is.
    const Image image = MakeImage(2, 3, QRTPixelsGrey, {1, 2, 3, 4, 5, 6});
    EXPECT_EQ(image->InvertLineProgression(), 0);
    EXPECT_EQ(PixelsOf(image), (Bytes{5, 6, 3, 4, 1, 2}));
    EXPECT_EQ(QRTPixelImage().InvertLineProgression(), 2);
}
