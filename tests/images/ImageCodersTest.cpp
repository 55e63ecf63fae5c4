// The ways to the coders of image files: the format libraries, and a raster administrator that a host brings.
#include "Pictures.h"
#include "Sandbox.h"

#include "images/QRTImageCoders.h"
#include "images/QRTImagePaths.h"
#include "images/QRTImageReaders.h"
#include "images/QRTImageWriters.h"
#include "images/QRTMemoryImages.h"

#include <gtest/gtest.h>

#include <optional>

namespace {

/// Notes what it is asked, and answers what the test wants.
class Administrator : public QRTMMRasterAdministrator
{
public:
    // Returned by Read and Write only; GetImageInfo succeeds regardless.
    HRESULT result = S_OK;
    QRTMMImageProp answered;
    std::string engines; ///< in their order
    int mode = -1;
    QRTPixelImageFormat written = QRTPixelsNone;
    QRTMMImageWriteProp properties;

    HRESULT GetImageInfo(const QRTUnicodeString&, QRTMMImageProp& image, QRTMMImageSize&, int) override
    {
        image = answered;
        return S_OK;
    }
    HRESULT GetImageInfo(const void*, int, QRTMMImageProp& image, QRTMMImageSize&, int) override
    {
        image = answered;
        return S_OK;
    }
    HRESULT Read(const QRTUnicodeString&, QRTPixelImage*& image, int, int askedMode) override
    {
        mode = askedMode;
        // Detach hands the reference to the caller. The image is set even if result is a failure,
        // which lets a test see that it isn't passed on.
        image = MakePicture(3, 2, QRTPixelsRGB).Detach();
        return result;
    }
    HRESULT Read(const void*, int, QRTPixelImage*& image, int) override
    {
        image = MakePicture(3, 2, QRTPixelsRGB).Detach();
        return result;
    }
    HRESULT Write(const QRTPixelImage* image, const QRTUnicodeString&, const QRTMMImageWriteProp& asked) override
    {
        written = image->GetFormat();
        properties = asked;
        return result;
    }
    HRESULT Write(const QRTPixelImage* image, unsigned char*& buffer, int& count,
                  const QRTMMImageWriteProp& asked) override
    {
        written = image->GetFormat();
        properties = asked;
        // Allocated with new[], so whoever receives the buffer has to use delete[].
        buffer = new unsigned char[1];
        count = 1;
        return result;
    }
    int GetNumberOfPages(const QRTUnicodeString&) override { return 3; }
    const QRTMMFormatInfo* GetInfoFromExt(const QRTUnicodeString& extension) override
    {
        // Static, because the caller gets a pointer to it. For an extension other than tif the
        // answer is null.
        static const QRTMMFormatInfo Known = {{}, 1};
        return extension == "tif" ? &Known : nullptr;
    }
    void SetFavoriteEngine(const char* engine) override { engines += std::string(engine) + " "; }
};

class RasterAdministrator : public testing::Test
{
protected:
    RasterAdministrator()
    {
        box.Set("QRTPRINT_IM", "");
        // Set again for each test, since every test has an administrator of its own. The entry
        // point is a plain function without captures, which is why instance is static; the unary +
        // turns the lambda into a function pointer.
        instance = &administrator;
        Enter(+[] { return instance; });
    }
    // Removes the entry point while administrator still exists, so that nobody reaches it through
    // instance afterwards.
    ~RasterAdministrator() override { Enter(nullptr); }
    static void Enter(QRTMMRasterAdministrator* (*get)())
    {
        QRTSetEntryPoint("QRTMMediaPixelImage", "GetRasterAdministrator", reinterpret_cast<void*>(get));
    }

    Sandbox box;
    Administrator administrator;
    static inline QRTMMRasterAdministrator* instance = nullptr;
};

} // namespace

// The picture is converted before the administrator sees it: JPEG gets no alpha, and grey instead
// of bilevel; PNG keeps RGBA but drops the alpha of a grey picture. The favourite engines are
// named in a fixed order, and for some formats none is named.
TEST_F(RasterAdministrator, GetsImagesInAFormatThatSuitsTheFile)
{
    struct Case
    {
        const char* fileFormat;
        QRTPixelImageFormat given, written;
        int format, coding, size;
        const char* engines;
    } cases[] = {
        {"PNG", QRTPixelsRGBA, QRTPixelsRGBA, 42, 1, 2048, "OpenAPI ImageMagick "},
        {"PNG", QRTPixelsGreyAlpha, QRTPixelsGrey, 42, 1, 2048, "OpenAPI ImageMagick "},
        {"JPEG", QRTPixelsRGBA, QRTPixelsRGB, 27, 1, 2048, "OpenAPI ImageMagick "},
        {"JPEG", QRTPixelsBilevel, QRTPixelsGrey, 27, 1, 2048, "OpenAPI ImageMagick "},
        {"BMP", QRTPixelsRGBA, QRTPixelsRGB, 2, 2, 2048, "GDIplus ImageMagick "},
        {"XPM", QRTPixelsRGB, QRTPixelsBilevel, 53, 1, 2048, ""},
        {"CALS", QRTPixelsGrey, QRTPixelsBilevel, 4, 1, 2048, ""},
        {"TIFFPB", QRTPixelsRGB, QRTPixelsRGB, 47, 9, 128, ""},
        {"TIFFGREY", QRTPixelsRGB, QRTPixelsGrey, 47, 9, 2048, ""},
        {"TIFFG4", QRTPixelsRGB, QRTPixelsBilevel, 47, 7, 2048, ""},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.fileFormat) + " of format " + std::to_string(c.given));
        // The names of the engines are appended by each call, while written and properties are
        // replaced.
        administrator.engines.clear();
        EXPECT_EQ(MakePicture(5, 4, c.given)->WriteToFile(c.fileFormat, box.Path("image").c_str()), 0);
        EXPECT_EQ(administrator.written, c.written);
        EXPECT_EQ(administrator.properties.format, c.format);
        EXPECT_EQ(administrator.properties.coding, c.coding);
        EXPECT_EQ(administrator.properties.size, c.size);
        EXPECT_EQ(administrator.properties.resolution, 91);
        EXPECT_EQ(administrator.engines, c.engines);
    }
}

TEST_F(RasterAdministrator, ItsResultsBecomeStatuses)
{
    struct Case
    {
        // Unsigned, as values such as 0x80004005 don't fit a signed 32-bit integer. 1 is S_FALSE
        // and counts as success, but 5 is a failure although its sign bit is clear. Lack of
        // memory, 0x8007000E, and an invalid argument, 0x80070057, have statuses of their own,
        // while E_FAIL, 0x80004005, gives the general 7.
        std::uint32_t result;
        int status;
    } cases[] = {{0, 0},          {1, 0},           {0x8007000E, 4}, {0x80040052, 1},
                 {0x80040204, 3}, {0x80070057, -1}, {0x80004005, 7}, {5, 7}};
    const Image image = MakePicture(5, 4, QRTPixelsRGB);
    for (const Case& c : cases) {
        administrator.result = QRTResult(c.result);
        EXPECT_EQ(WritePNGPixelImage(image.Get(), "a"), c.status) << std::hex << c.result;
        EXPECT_EQ(WriteTIFFPixelImage(image.Get(), "a", QRTCodingPlain), c.status) << std::hex << c.result;
    }
    const std::string kept = box.Write("kept", "old");
    administrator.result = S_OK;
    EXPECT_EQ(WriteTIFFPixelImage(image.Get(), kept.c_str(), QRTCodingPlain), 0);
    EXPECT_EQ(box.Read("kept"), "old") << "the administrator itself writes over it";
    // The entry point stays but yields no administrator. The existing file has to survive this
    // too.
    instance = nullptr;
    EXPECT_EQ(WritePNGPixelImage(image.Get(), "a"), 7);
    EXPECT_EQ(WriteTIFFPixelImage(image.Get(), kept.c_str(), QRTCodingPlain), 7);
    EXPECT_EQ(box.Read("kept"), "old") << "nobody writes, nothing is deleted";
}

TEST_F(RasterAdministrator, Reads)
{
    administrator.answered.format = QRTMMBMP;
    // No such file is needed, since the administrator supplies the picture itself.
    EXPECT_TRUE(Take(QRTPixelImage::CreateFromFile("a.bmp", QRTModifiableImage, 0)));
    EXPECT_EQ(administrator.mode, 2);
    EXPECT_EQ(administrator.engines, "GDIplus ImageMagick ");
    unsigned char byte = 0;
    EXPECT_TRUE(Take(ReadMemoryPNGPixelImage(&byte, 1, QRTModifiableImage)));
    // Read still sets an image, but the failed result must keep it from the caller.
    administrator.result = E_FAIL;
    EXPECT_FALSE(Take(QRTPixelImage::CreateFromFile("a.bmp", QRTModifiableImage, 0)));
}

TEST_F(RasterAdministrator, WritesToMemory)
{
    const Image image = MakePicture(5, 4, QRTPixelsRGBA);
    unsigned char* buffer = nullptr;
    int count = 0;
    EXPECT_EQ(WriteToMemoryJPEGPixelImage(image.Get(), &buffer, &count, 60, 0), 0);
    EXPECT_EQ(administrator.written, QRTPixelsRGB);
    EXPECT_EQ(administrator.properties.quality, 60);
    delete[] buffer;
    EXPECT_EQ(WriteToMemoryTIFFPixelImage(image.Get(), &buffer, &count, QRTCodingIndexed, 0), 0);
    EXPECT_EQ(administrator.properties.coding, 2);
    EXPECT_EQ(administrator.properties.size, 128);
    delete[] buffer;
    // buffer still holds the deleted address here, so the null afterwards comes from the call
    // itself.
    instance = nullptr;
    EXPECT_EQ(WriteToMemoryTGAPixelImage(image.Get(), &buffer, &count, 0), 1);
    EXPECT_EQ(buffer, nullptr);
}

TEST_F(RasterAdministrator, TellsTypesAndPages)
{
    // kind separates the types within one format: 47 gives 7 for kind 4, 73 for kind 17, and 0 for
    // kind 99.
    struct Case
    {
        int format, kind, type;
    } cases[] = {{0, 0, -1}, {2, 0, 1},  {2, 3, 12},   {16, 13, 44}, {16, 0, 4},   {27, 0, 13}, {42, 0, 43},
                 {45, 0, 3}, {47, 4, 7}, {47, 17, 73}, {47, 99, 0},  {57, 0, 101}, {58, 0, 58}, {38, 0, 59}};
    for (const Case& c : cases) {
        administrator.answered.format = c.format;
        administrator.answered.kind = c.kind;
        EXPECT_EQ(GetBitmapFileType("plan.tif.3"), c.type) << c.format << " " << c.kind;
    }
    // The extension decides first: the administrator would report 3 pages for any name, yet
    // plan.xyz has 0. In plan.tif.3 above, the extension is still tif.
    EXPECT_EQ(GetBitmapFileType("plan.xyz"), -1);
    EXPECT_EQ(GetNumberOfPages("plan.tif"), 3);
    EXPECT_EQ(GetNumberOfPages("plan.xyz"), 0);
    administrator.answered.format = 0;
    EXPECT_EQ(QRTPixelImage::IsValidBitmapFile("plan.tif"), 0);
}

TEST(ImageCoders, AnInternalErrorIsAFailure)
{
    const auto enter = [](const char* entry, void* function) { QRTSetEntryPoint(ImageFormatLibrary, entry, function); };
    // The return type is spelled out because a lambda that only throws would be deduced to return
    // void. The exception must not leave the writer but become status 7.
    enter("WritePNG",
          reinterpret_cast<void*>(+[](const QRTString&, const QRTPixelImage*) -> int { throw QRTInternalError(); }));
    enter("WriteMemPNG", reinterpret_cast<void*>(
                             +[](unsigned char**, const QRTPixelImage*, int) -> int { throw QRTInternalError(); }));
    const Image image = MakePicture(5, 4, QRTPixelsRGB);
    unsigned char* buffer = nullptr;
    // Not 0, so that the reset on failure shows.
    int count = 9;
    EXPECT_EQ(WritePNGPixelImage(image.Get(), "a"), 7);
    EXPECT_EQ(WriteToMemoryPNGPixelImage(image.Get(), &buffer, &count, 0), 7);
    EXPECT_EQ(count, 0);
    enter("WriteMemPNG", reinterpret_cast<void*>(+[](unsigned char**, const QRTPixelImage*, int) { return 0; }));
    EXPECT_EQ(WriteToMemoryPNGPixelImage(image.Get(), &buffer, &count, 0), 7) << "nothing was written";
    // Entry points outlast the test; left in place, these would serve later tests as well.
    enter("WritePNG", nullptr);
    enter("WriteMemPNG", nullptr);
}

TEST(ImageCoders, BadImagesAreNotHandedOn)
{
    const Image image = MakePicture(5, 4, QRTPixelsRGB), invalid = QRTMake<QRTPixelImage>();
    for (const auto write : {WritePNGPixelImage, WriteTGAPixelImage, WriteCALSPixelImage}) {
        EXPECT_EQ(write(nullptr, "a"), -1);
        EXPECT_EQ(write(image.Get(), nullptr), -1);
        EXPECT_EQ(write(invalid.Get(), "a"), -1);
    }
    // Compressed blocks are refused by both writers, but with different statuses.
    const auto blocks = QRTMake<QRTPixelImage>(4, 4, QRTPixelsDXT1);
    EXPECT_EQ(WriteBMPPixelImage(blocks.Get(), "a", 0), 9);
    EXPECT_EQ(WriteTIFFPixelImage(blocks.Get(), "a", QRTCodingPlain), -1);
    EXPECT_EQ(WriteFixedSizeHPRTLPixelImage(image.Get(), "a", 1, 1, 1), -1);
}

TEST(ImageCoders, PictureFilesHaveThreePlanes)
{
    const auto enter = [](const char* entry, void* function) { QRTSetEntryPoint(RGBFormatLibrary, entry, function); };
    // Static, so that the lambda below can read it without a capture.
    static std::int32_t width;
    width = 2;
    enter("ripicrhd", reinterpret_cast<void*>(+[](const char*, std::int32_t* header, std::int32_t* size) {
              *header = 7;
              size[0] = width;
              size[1] = 2;
              return 0;
          }));
    enter("ripicrdt", reinterpret_cast<void*>(+[](const char*, std::int32_t header, const std::int32_t*,
                                                  const std::int32_t*, unsigned char* planes) {
              for (int i = 0; i < 12; ++i)
                  planes[i] = static_cast<unsigned char>(10 * i);
              // The header from the first function has to be passed on unchanged: with anything
              // but 7 the read fails.
              return header == 7 ? 0 : 1;
          }));
    const Image image = Take(ReadPicturePixelImage("a", QRTModifiableImage));
    // The planes hold red 0 to 30, green 40 to 70 and blue 80 to 110. The image starts with the
    // second row of each plane, so its first pixel takes index 2 of all three: 20, 60, 100.
    EXPECT_EQ(PixelsOf(image), (Bytes{20, 60, 100, 30, 70, 110, 0, 40, 80, 10, 50, 90})) << "the lowest row first";
    // Three planes of 2000000000 by 2 are 12000000000 bytes, more than 32 bits can count. No image
    // may come of it.
    width = 2000000000; // as a damaged file may say
    EXPECT_FALSE(Take(ReadPicturePixelImage("a", QRTModifiableImage)));
    enter("ripicrhd", nullptr);
    enter("ripicrdt", nullptr);
    EXPECT_FALSE(Take(ReadPicturePixelImage("a", QRTModifiableImage)));
}

TEST(ImagePaths, FilesInFoldersOfAVariable)
{
    Sandbox box;
    box.Write("a/normal/one", "");
    box.Write("a/two", "");
    box.Write("b/small/two", "");
    box.Write("b/small/three", "");
    // The empty entry between the two semicolons is passed over. Folders are searched in order, so
    // two comes from a although b has one as well; the subfolders normal and small are looked into
    // too.
    box.Set("QRT_PROBE", box.Path("a") + ";;" + box.Path("b"));
    const auto find = [&](const char* name) {
        const char* const path = QRTGetPathNameFromEnv("QRT_PROBE", name);
        return path ? std::string(path).substr(box.folder.size()) : "none";
    };
    EXPECT_EQ(find("one"), "/a/normal/one");
    EXPECT_EQ(find("two"), "/a/two");
    EXPECT_EQ(find("three"), "/b/small/three");
    EXPECT_EQ(find("four"), "none");
    EXPECT_EQ(find(std::string(300, 'x').c_str()), "none");
    EXPECT_EQ(QRTGetPathNameFromEnv("QRT_ABSENT", "one"), nullptr);
}

// A number at the end is skipped if another extension stands before it: plan.tif.3 gives tif, but
// plan.3 gives 3. A dot in the name of a folder doesn't count.
TEST(ImagePaths, Extensions)
{
    struct Case
    {
        const char *file, *extension;
    } cases[] = {{"plan.tif", "tif"}, {"plan.tif.3", "tif"}, {"plan.3", "3"}, {"x", ""},
                 {"plan", ""},        {"plan.", ""},         {".3", "3"},     {"a.b/plan", ""}};
    for (const Case& c : cases)
        EXPECT_EQ(GetFileExtension(c.file), QRTUnicodeString(c.extension)) << c.file;
}
