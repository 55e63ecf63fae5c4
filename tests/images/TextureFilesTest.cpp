// Textures in DDS files: blocks stay blocks, and top stays top.
#include "Pictures.h"
#include "Sandbox.h"

#include "images/QRTTexturePixelImage.h"
#include "looks/QRTVisMaterialServices.h"

#include <gtest/gtest.h>

namespace {

// Reads DDS pictures, compressed in blocks and plain, and checks format, orientation and pixels
// after reading, writing and copying. Rows count from the bottom, so the top row of a picture
// eight rows high is y = 7. IsColour turns an image into RGB first, so the same check serves
// either compressed format. The first test alters bytes of the file it has just written, so its
// steps depend on their order.
Image ReadTexture(const std::string& path)
{
    QRTTexturePixelImage* const texture = QRTTexturePixelImage::GetImage(path.c_str(), QRTModifiableImage);
    Image image(texture);
    // The Image comes first, because it is what keeps the picture for the caller once the list
    // entry is given up.
    QRTTexturePixelImage::RemoveList(texture);
    return image;
}

bool IsColour(const QRTPixelImage& image, unsigned x, unsigned y, unsigned red, unsigned green, unsigned blue)
{
    unsigned r, g, b, alpha;
    const Image plain = Take(image.Duplicate(QRTPixelsRGB));
    return plain && plain->GetColorAtPixel(x, y, &r, &g, &b, &alpha) == QRTPixelsRGB && r == red && g == green &&
           b == blue;
}

} // namespace

/// Another program wrote them: red above, blue below, and a white corner at the upper left.
TEST(TextureFiles, KeepTheirBlocks)
{
    const Sandbox sandbox;
    for (const auto& [name, format] :
         {std::pair("corner-dxt1.dds", QRTPixelsDXT1), {"corner-dxt5.dds", QRTPixelsDXT5}}) {
        SCOPED_TRACE(name);
        const Image image = ReadTexture(std::string(QRT_TEST_PICTURES "/") + name);
        ASSERT_TRUE(image);
        EXPECT_EQ(image->GetFormat(), format);
        EXPECT_TRUE(IsColour(*image.Get(), 0, 7, 255, 255, 255));
        EXPECT_TRUE(IsColour(*image.Get(), 11, 7, 255, 0, 0));
        EXPECT_TRUE(IsColour(*image.Get(), 0, 0, 0, 0, 255));
        QRTTexturePixelImage* const ofEffect = // or of a ground
            QRTVisMaterialServices::CreateTexture((std::string(QRT_TEST_PICTURES "/") + name).c_str(), 1);
        ASSERT_TRUE(ofEffect);
        EXPECT_EQ(ofEffect->GetFormat(), format);
        if (ofEffect->SubReference() == 0)
            ofEffect->Destroy();

        const std::string copy = sandbox.Path(name);
        EXPECT_EQ(QRTMake<QRTTexturePixelImage>(*image.Get())->WriteToFile("DDS", copy.c_str()), 0);
        // These are the bytes of the copy, which bears the same name in the sandbox; the damaged
        // files below are made from them.
        std::string bytes = sandbox.Read(name);
        const Image again = ReadTexture(copy);
        ASSERT_TRUE(again);
        EXPECT_EQ(PixelsOf(Take(again->Duplicate(QRTPixelsRGBA))), PixelsOf(Take(image->Duplicate(QRTPixelsRGBA))));

        constexpr std::size_t Height = 12; // in the header
        // Six rows still need two rows of blocks, so the data keeps its size, but the top row is
        // now y = 5.
        bytes[Height] = 6;                 // the second row of blocks isn't full
        const Image lower = ReadTexture(sandbox.Write("lower.dds", bytes));
        ASSERT_TRUE(lower);
        EXPECT_TRUE(IsColour(*lower.Get(), 0, 5, 255, 255, 255) && IsColour(*lower.Get(), 11, 5, 255, 0, 0));

        EXPECT_FALSE(ReadTexture(sandbox.Write("cut.dds", bytes.substr(0, bytes.size() - 1))));
        // The height is little-endian, so this sets its highest byte: 0x7F000006 or 2130706438
        // rows, far more than the file holds.
        bytes[Height + 3] = 0x7F;
        EXPECT_FALSE(ReadTexture(sandbox.Write("vast.dds", bytes)));

        // Last in the loop, since it turns the picture the checks above rely on. A copy has to
        // take over the reversed order, so white moves from y = 7 to y = 0.
        image->SetDXTnLineProgression(QRTLinesReversed);
        EXPECT_TRUE(IsColour(*QRTMake<QRTTexturePixelImage>(*image.Get()).Get(), 0, 0, 255, 255, 255)) << "a copy";
    }
}

TEST(TextureFiles, KeepTheirPixels)
{
    const Sandbox sandbox;
    for (const QRTPixelImageFormat format : {QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGBA}) {
        // Five pixels across make rows of 5, 15 and 20 bytes, so padding at the end of a row would
        // show up.
        const Image image = MakePicture(5, 3, format);
        const std::string path = sandbox.Path("plain" + std::to_string(format) + ".dds");
        EXPECT_EQ(QRTMake<QRTTexturePixelImage>(*image.Get())->WriteToFile("dds", path.c_str()), 0);
        const Image read = ReadTexture(path);
        ASSERT_TRUE(read) << format;
        EXPECT_EQ(read->GetFormat(), format);
        EXPECT_EQ(PixelsOf(read), PixelsOf(image)) << format;
    }
    EXPECT_NE(QRTMake<QRTTexturePixelImage>(2, 2, QRTPixelsRGB)->WriteToFile("DDS", sandbox.Path("no/way.dds").c_str()),
              0);
}
