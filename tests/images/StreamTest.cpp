// Records of pixel images in scene streams: every kind of image comes back, old and foreign records too, damaged ones end.
#include "Pictures.h"

#include "images/QRTVizAnimatedTexture.h"
#include "streams/QRTStreamer.h"
#include "system/QRTLibraries.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

namespace {

// A coder for the tests: format, width and height in front of the pixels.
int Code(unsigned char** bytes, const QRTPixelImage* image)
{
    int width, height;
    image->GetSize(width, height);
    // Each size gets one byte, so this works only up to 255 in width and height.
    Bytes coded = {static_cast<unsigned char>(image->GetFormat()), static_cast<unsigned char>(width),
                   static_cast<unsigned char>(height)};
    const Bytes pixels = PixelsOf(image);
    coded.insert(coded.end(), pixels.begin(), pixels.end());
    *bytes = new unsigned char[coded.size()];
    // The array comes from new[] and passes to the caller together with its length.
    std::copy(coded.begin(), coded.end(), *bytes);
    return static_cast<int>(coded.size());
}
// The parameters have to match what the library calls, because the function is entered as a void
// pointer and no compiler checks it. The JPEG writer below takes one int more.
int WritePNG(unsigned char** bytes, const QRTPixelImage* image, int)
{
    return Code(bytes, image);
}
int WriteJPEG(unsigned char** bytes, const QRTPixelImage* image, int, int)
{
    return Code(bytes, image);
}
QRTPixelImage* Decode(unsigned char* bytes, int count)
{
    // The four byte formats are numbered from 0 in the order of their bytes per pixel, so format 2
    // at 5 x 4 must come to 3 + 5 * 4 * 3 = 63 bytes. Anything else gives null, as a real decoder
    // does for data it can't read.
    if (count < 3 || bytes[0] > 3 || count != 3 + bytes[1] * bytes[2] * (bytes[0] + 1))
        return nullptr;
    return MakeImage(bytes[1], bytes[2], static_cast<QRTPixelImageFormat>(bytes[0]), Bytes(bytes + 3, bytes + count))
        .Detach();
}

// Puts the simple coder above in place of PNG and JPEG for the length of each test and takes it
// out again afterwards, so that no other test meets it. A test may enter a different function for
// itself, since the destructor clears all four names.
class PixelImageStream : public testing::Test
{
protected:
    PixelImageStream()
    {
        Enter("WriteMemPNG", reinterpret_cast<void*>(WritePNG));
        Enter("WriteMemJPEG", reinterpret_cast<void*>(WriteJPEG));
        Enter("ReadMemPNG", reinterpret_cast<void*>(Decode));
        Enter("ReadMemJPEG", reinterpret_cast<void*>(Decode));
    }
    ~PixelImageStream() override
    {
        for (const char* entry : {"WriteMemPNG", "WriteMemJPEG", "ReadMemPNG", "ReadMemJPEG"})
            Enter(entry, nullptr);
    }
    static void Enter(const char* entry, void* function) { QRTSetEntryPoint("QRTMMediaImageFormat", entry, function); }
};

constexpr int Mark = 4711; // what stands behind a record

// Reads into an image that already has another size and format, so leftovers of the old contents
// would show.
Image ReadBack(QRTStreamer& streamer)
{
    const Image image = MakePicture(2, 2, QRTPixelsGrey); // replaced
    image->UnStream(streamer);
    return image;
}

// Finds Mark only if the record before it was read to its exact end: one byte too many or too few
// gives another number. It starts from 0, so a read that fails doesn't look like a hit.
int ReadMark(QRTStreamer& streamer)
{
    int mark = 0;
    streamer.ReadInt(mark);
    return mark;
}

/// A stream of compact integers, in this or the other byte order.
class Writer
{
public:
    // With swapped set, numbers are written as a machine of the other byte order would have
    // written them.
    explicit Writer(bool swapped) : _swapped(swapped) {}
    Writer& Int(std::uint32_t value) // always in the long form
    {
        // The leading 0xFF announces four full bytes. It is a single byte, so the byte order
        // doesn't touch it.
        _bytes.push_back(0xFF);
        return Word(value);
    }
    // A float has no leading byte, just its four bytes, turned round like those of an integer.
    Writer& Float(float value)
    {
        std::uint32_t bits;
        std::memcpy(&bits, &value, sizeof bits);
        return Word(bits);
    }
    Writer& Raw(const Bytes& bytes)
    {
        _bytes.insert(_bytes.end(), bytes.begin(), bytes.end());
        return *this;
    }
    void Fill(QRTStreamer& streamer) { streamer.WriteData(_bytes.data(), _bytes.size()); }

private:
    Writer& Word(std::uint32_t value)
    {
        if (_swapped)
            QRTStreamer::Convert(value);
        const auto bytes = reinterpret_cast<const unsigned char*>(&value);
        return Raw(Bytes(bytes, bytes + 4));
    }
    Bytes _bytes;
    const bool _swapped;
};

} // namespace

TEST_F(PixelImageStream, EveryKindOfImageComesBack)
{
    struct Case
    {
        const char* what;
        Image image;
        // A format asked for is only a wish. Black and white images always go as rows of codes,
        // blocks stay raw, and grey with alpha stays raw by default.
        QRTStreamFormat asked, kept;
    } cases[] = {
        {"grey", MakePicture(5, 4, QRTPixelsGrey), QRTStreamDefault, QRTStreamPNG},
        {"grey and alpha", MakePicture(5, 4, QRTPixelsGreyAlpha), QRTStreamDefault, QRTStreamRaw},
        {"RGB", MakePicture(5, 4, QRTPixelsRGB), QRTStreamInvalidImage, QRTStreamPNG},
        {"RGB as JPEG", MakePicture(5, 4, QRTPixelsRGB), QRTStreamJPEG, QRTStreamJPEG},
        {"RGBA", MakePicture(5, 4, QRTPixelsRGBA), QRTStreamPNG, QRTStreamPNG},
        {"raw RGBA", MakePicture(5, 4, QRTPixelsRGBA), QRTStreamRaw, QRTStreamRaw},
        {"black and white", MakePicture(50, 4, QRTPixelsBilevel), QRTStreamJPEG, QRTStreamBilevel},
        {"all white", QRTMake<QRTPixelImage>(5, 4, QRTPixelsBilevel), QRTStreamRaw, QRTStreamBilevel},
        {"wide and white", QRTMake<QRTPixelImage>(1000000, 4, QRTPixelsBilevel), QRTStreamRaw, QRTStreamBilevel},
        {"blocks", MakeImage(5, 5, QRTPixelsDXT5, Bytes(64, 7)), QRTStreamPNG, QRTStreamRaw},
        {"none", QRTMake<QRTPixelImage>(), QRTStreamRaw, QRTStreamInvalidImage},
    };
    struct Form
    {
        // The older version doesn't keep the line order of blocks, and the last form packs
        // integers and booleans more tightly. The same images go through all three forms, so
        // streaming must leave them unchanged.
        int version, compression;
    } forms[] = {{1101900, 0}, {1101920, 0}, {1101920, QRTStreamer::PackedIntegers | QRTStreamer::BooleansAsBits}};
    for (const Form& form : forms)
        for (const Case& c : cases) {
            c.image->SetXPixelSize(2.5f);
            c.image->SetDXTnLineProgression(QRTLinesReversed);
            c.image->LockAsReadOnly();
            QRTStreamer streamer;
            streamer.SetCurrentVersion(form.version);
            streamer.SetCompressionFlags(form.compression);
            c.image->Stream(streamer, 0, c.asked);
            streamer.WriteInt(Mark);

            QRTStreamFormat kept;
            // Looks only at the kind of the record; the Reset below then lets the full read begin
            // at the start.
            QRTPixelImage::GetStreamFormat(streamer, kept);
            EXPECT_EQ(kept, c.kept) << c.what;
            streamer.Reset();
            const Image again = ReadBack(streamer);
            EXPECT_EQ(ReadMark(streamer), Mark) << c.what;
            EXPECT_FALSE(streamer.IsCorrupted());

            EXPECT_EQ(again->GetFormat(), c.image->GetFormat()) << c.what;
            // An invalid image has neither pixels nor a pixel size to compare.
            if (c.kept == QRTStreamInvalidImage)
                continue;
            EXPECT_EQ(again->GetXPixelSize(), 2.5f);
            EXPECT_EQ(again->GetPixelsToModify(), nullptr) << "still read-only";
            if (again->GetFormat() == QRTPixelsDXT5) {
                // 5 x 5 pixels take 2 x 2 blocks of 16 bytes, 64 in all. They are compared
                // directly, because PixelsOf counts bytes per pixel and blocks have none.
                EXPECT_EQ(std::memcmp(again->GetPixelsToRead(), c.image->GetPixelsToRead(), 64), 0);
                EXPECT_EQ(again->GetDXTnLineProgression(),
                          form.version > 1101910 ? QRTLinesReversed : QRTLinesAsStored);
            } else
                EXPECT_EQ(PixelsOf(again), PixelsOf(c.image)) << c.what;
        }
}

TEST_F(PixelImageStream, PixelsThatNobodyCodesStayRaw)
{
    // A coder that returns 0 has written nothing, so the record must fall back to raw pixels. The
    // plus turns the lambda into a plain function pointer, which the cast needs.
    Enter("WriteMemPNG", reinterpret_cast<void*>(+[](unsigned char**, const QRTPixelImage*, int) { return 0; }));
    const Image image = MakePicture(4, 2, QRTPixelsRGB);
    QRTStreamer streamer;
    image->Stream(streamer, 0);
    EXPECT_EQ(PixelsOf(ReadBack(streamer)), PixelsOf(image));
}

TEST_F(PixelImageStream, OfPicturesThatMoveTheFirstIsKept)
{
    const Image first = MakePicture(4, 2, QRTPixelsRGB);
    auto* const pictures = new QRTVizAnimatedTexture(4, 2, QRTPixelsRGB);
    pictures->AddFrame(new QRTTexturePixelImage(*first));
    // The second picture is all zeros, so it can't be mistaken for the first.
    pictures->AddFrame(new QRTTexturePixelImage(4, 2, QRTPixelsRGB));
    QRTStreamer streamer;
    pictures->Stream(streamer, 0, QRTStreamRaw);
    streamer.WriteInt(Mark);
    // A plain texture reads the record of an animated one. It takes the first picture, and the
    // mark shows that nothing of the others is left in front of it.
    auto* const again = new QRTTexturePixelImage(1, 1, QRTPixelsGrey);
    again->UnStream(streamer);
    EXPECT_EQ(PixelsOf(again), PixelsOf(first));
    EXPECT_EQ(ReadMark(streamer), Mark);
    again->Destroy();
    pictures->Destroy();
}

TEST_F(PixelImageStream, OpaqueAlphaIsLeftOut)
{
    const Image image = MakePicture(5, 4, QRTPixelsRGB);
    const Bytes colours = PixelsOf(image);
    // Adds an alpha that is opaque everywhere. Streaming drops it, so 60 bytes of RGB come back
    // and not 80 of RGBA.
    image->ChangeFormat(QRTPixelsRGBA);
    QRTStreamer streamer;
    image->Stream(streamer, 0);
    EXPECT_EQ(PixelsOf(ReadBack(streamer)), colours) << "a texture without alpha is drawn as an opaque one";
}

TEST_F(PixelImageStream, ReadsOldAndForeignRecords)
{
    struct Case
    {
        const char* what;
        // The tag tells the reader which fields follow and in which byte order: read on this
        // machine, a foreign 0xFADA0100 looks like 0x0001DAFA. The oldest records have none and
        // begin with the width.
        std::uint32_t tag; // 0: none
        bool hasKind, swapped;
    } cases[] = {
        {"current, foreign", 0xFADA0100, true, true},
        {"with progression, foreign", 0xFADA010F, true, true},
        {"old", 0xBADD0100, false, false},
        {"old, foreign", 0xFADA01FF, false, true},
        {"oldest", 0, false, false},
    };
    for (const Case& c : cases) {
        Writer writer(c.swapped);
        if (c.tag)
            writer.Int(c.tag);
        if (c.hasKind)
            writer.Int(QRTStreamRaw);
        // Width 2, height 1 and 6 bytes of data, then the format, one more integer, both pixel
        // sizes and the pixels themselves.
        writer.Int(2).Int(1).Int(6).Int(QRTPixelsRGB).Int(1).Float(1.5f).Float(2.5f).Raw({1, 2, 3, 4, 5, 6});
        QRTStreamer streamer;
        writer.Fill(streamer);
        // Written in this machine's order even behind a foreign record. The reader must therefore
        // stop converting once the record ends, which the check for 0 below also shows.
        streamer.WriteInt(Mark);
        const Image image = ReadBack(streamer);
        EXPECT_EQ(PixelsOf(image), (Bytes{1, 2, 3, 4, 5, 6})) << c.what;
        EXPECT_EQ(image->GetYPixelSize(), 2.5f) << c.what;
        EXPECT_EQ(streamer.GetConversion(), 0) << c.what;
        EXPECT_EQ(ReadMark(streamer), Mark) << c.what;
    }
}

TEST_F(PixelImageStream, RefusedRecordsAreInvalidAndPassedOver)
{
    struct Case
    {
        const char* what;
        std::uint32_t kind, width, height, size, format;
        Bytes data;
        // Two kinds of refusal: a record whose end can still be found is skipped and reading goes
        // on behind it, while one that claims more than the stream holds marks the stream as
        // corrupted.
        bool damaged;
    } cases[] = {
        {"an invalid image that tells of pixels", QRTStreamInvalidImage, 9, 9, 0, QRTPixelsRGB, {}, false},
        {"raw black and white", QRTStreamRaw, 8, 1, 3, QRTPixelsBilevel, {1, 2, 3}, false},
        {"no such format", QRTStreamRaw, 1, 1, 3, 77, {1, 2, 3}, false},
        {"a PNG that is none", QRTStreamPNG, 1, 1, 3, QRTPixelsRGB, {99, 2, 3}, false},
        {"rows of another format", QRTStreamBilevel, 8, 2, 0, QRTPixelsRGB, {2, 0x98, 0xA0, 0}, false},
        {"rows much wider than their codes",
         QRTStreamBilevel,
         1 << 28,
         2,
         0,
         QRTPixelsBilevel,
         {2, 0x98, 0xA0, 0},
         false},
        {"more pixels than bytes", QRTStreamRaw, 60000, 20000, 3, QRTPixelsRGB, {1, 2, 3}, true},
        {"more rows than bytes", QRTStreamBilevel, 8, 0x7FFFFFFF, 0, QRTPixelsBilevel, {1, 2, 3}, true},
        {"a longer row than bytes", QRTStreamBilevel, 8, 1, 0, QRTPixelsBilevel, {200, 2, 3}, true},
        {"a longer PNG than bytes", QRTStreamPNG, 1, 1, 0x7FFFFFFF, QRTPixelsRGB, {1, 2, 3}, true},
    };
    for (const Case& c : cases) {
        QRTStreamer streamer;
        Writer writer(false);
        writer.Int(0xFADA0100).Int(c.kind).Int(c.width).Int(c.height).Int(c.size).Int(c.format).Int(1);
        writer.Float(1).Float(1).Raw(c.data).Fill(streamer);
        streamer.WriteInt(Mark);
        EXPECT_EQ(ReadBack(streamer)->GetFormat(), QRTPixelsNone) << c.what;
        EXPECT_EQ(bool(streamer.IsCorrupted()), c.damaged) << c.what;
        // Where a damaged record ends is unknown, so the mark is looked for only behind the
        // others.
        if (!c.damaged) {
            EXPECT_EQ(ReadMark(streamer), Mark) << c.what;
        }
    }
}

TEST_F(PixelImageStream, AlteredAndCutRecordsEnd)
{
    // A fixed seed gives the same sequence in each run, so a failure can be repeated.
    std::mt19937 random(3);
    for (QRTPixelImageFormat format : {QRTPixelsRGB, QRTPixelsBilevel, QRTPixelsDXT3})
        for (QRTStreamFormat kind : {QRTStreamPNG, QRTStreamRaw}) {
            const Image image =
                format == QRTPixelsDXT3 ? MakeImage(9, 9, format, Bytes(144, 3)) : MakePicture(30, 9, format);
            QRTStreamer whole;
            image->Stream(whole, 0, kind);
            for (int i = 0; i < 1000; ++i) {
                Bytes bytes(whole.GetBuffer(), whole.GetBuffer() + whole.GetLength());
                // Makes one to four changes, all within the first 60 bytes, where the header lies.
                // Half of them write 255, the byte that announces a long integer, so that huge
                // numbers turn up often.
                for (int change = random() % 4; change >= 0; --change)
                    bytes[random() % std::min<std::size_t>(bytes.size(), 60)] = random() % 2 ? random() : 255;
                // Half of the records are cut as well, to anything from no byte at all to one less
                // than before.
                if (random() % 2)
                    bytes.resize(random() % bytes.size());
                QRTStreamer streamer;
                streamer.WriteData(bytes.data(), bytes.size());
                // Nothing is expected of the result, because an altered record may still be a
                // valid one. The test is passed when reading ends without a crash.
                const Image read = ReadBack(streamer);
                int width, height;
                read->GetSize(width, height);
                // Converting makes use of whatever was read, so rows with broken codes would show
                // here. The product is taken in 64 bits, because altered sizes could overflow an
                // int.
                if (std::int64_t(width) * height < 100000) // empty rows may be of any width
                    Take(read->Duplicate(QRTPixelsGrey));
            }
        }
}
