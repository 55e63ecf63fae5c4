// Image files: what we write comes back, files of other programs open, damaged ones end with an error and no image.
#include "FullDisk.h"
#include "Pictures.h"
#include "Sandbox.h"

#include "images/QRTImageReaders.h"
#include "images/QRTImageWriters.h"
#include "images/QRTMemoryImages.h"
#include "streams/QRTStreamer.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

namespace {

// Turns two hex digits into one byte, so "49492a" gives the bytes 0x49, 0x49 and 0x2A. Zero bytes
// are kept, because they are appended one by one and not taken from a C string. The digits must
// come in pairs; std::stoi throws where a pair starts with something that is no hex digit.
std::string FromHex(std::string_view digits)
{
    std::string bytes;
    for (std::size_t i = 0; i < digits.size(); i += 2)
        bytes += static_cast<char>(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
    return bytes;
}

// Names no format, so the library must find it out itself. Most paths in these tests have no
// extension to go by, and the result is an empty Image if the file doesn't open.
Image ReadFile(const std::string& path, int page = 0)
{
    return Take(QRTPixelImage::CreateFromFile(path.c_str(), QRTModifiableImage, page));
}

// Mean distance of two pixel arrays, byte by byte, for formats that lose a little.
double MeanDifference(const Bytes& a, const Bytes& b)
{
    // Arrays of different length start at 1e9, so that even after the division the result is far
    // above the limit of 2 in the tests: 1e9 / 9216 bytes is still more than 100000. A missing
    // image thus can't pass for a similar one.
    double sum = a.size() == b.size() ? 0 : 1e9;
    for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i)
        sum += std::abs(a[i] - b[i]);
    // The lower limit of 1 keeps an empty first array from dividing by zero.
    return sum / std::max<std::size_t>(a.size(), 1);
}

/// CRC of a PNG chunk, to forge headers that look whole.
std::uint32_t ChunkCode(std::string_view bytes)
{
    // CRC-32 as PNG wants it: start with all bits set, take the lowest bit of each byte first,
    // which needs the mirrored polynomial, and invert at the end. For "IEND" this gives
    // 0xAE426082, the last four bytes of an ordinary PNG file.
    std::uint32_t code = ~0u;
    for (const char byte : bytes) {
        // Without the cast, a byte from 0x80 up would be negative where char is signed, and its
        // sign would spill into the upper 24 bits of the code.
        code ^= static_cast<unsigned char>(byte);
        for (int bit = 0; bit < 8; ++bit)
            code = code >> 1 ^ (code & 1 ? 0xEDB88320 : 0);
    }
    return ~code;
}

// Highest byte first, as PNG stores lengths, sizes and CRCs: 30000 is 0x7530 and becomes 00 00 75
// 30. The cast to char keeps the lowest eight bits of each shifted number.
std::string BigEndian(std::uint32_t number)
{
    std::string bytes;
    for (int shift = 24; shift >= 0; shift -= 8)
        bytes += static_cast<char>(number >> shift);
    return bytes;
}

} // namespace

TEST(ImageFiles, WrittenPixelsComeBack)
{
    const auto Grey = QRTPixelsGrey, RGB = QRTPixelsRGB, RGBA = QRTPixelsRGBA, Bilevel = QRTPixelsBilevel;
    // Where the two formats differ, the file or its writer can't keep the first one: RGBA comes
    // back from BMP as RGB, and RGB written as TIFFG4 comes back as Bilevel.
    struct Case
    {
        const char* fileFormat;
        QRTPixelImageFormat written, read;
    } cases[] = {
        {"PNG", Grey, Grey},
        {"PNG", QRTPixelsGreyAlpha, RGBA},
        {"PNG", RGB, RGB},
        {"PNG", RGBA, RGBA},
        {"PNG", Bilevel, Bilevel},
        {"BMP", Grey, Grey},
        {"BMP", RGB, RGB},
        {"BMP", RGBA, RGB},
        {"BMP", Bilevel, Bilevel},
        {"TGA", Grey, Grey},
        {"TGA", RGB, RGB},
        {"TGA", RGBA, RGBA},
        {"TGA", Bilevel, Grey},
        {"RGB", Grey, Grey},
        {"RGB", RGB, RGB},
        {"RGB", RGBA, RGBA},
        {"TIFF", Grey, Grey},
        {"TIFF", RGB, RGB},
        {"TIFF", RGBA, RGBA},
        {"TIFF", Bilevel, Bilevel},
        {"TIFFTCPB", RGB, RGB},
        {"TIFFTCPB", RGBA, RGBA},
        {"TIFFINDEX", RGB, RGB},
        {"TIFFPB", RGB, RGB},
        {"TIFFGREY", Grey, Grey},
        {"TIFFGREY", RGB, Grey},
        {"TIFFBWPB", Bilevel, Bilevel},
        {"TIFFG4", RGB, Bilevel},
    };
    const Sandbox box;
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.fileFormat) + " of format " + std::to_string(c.written));
        // 19 and 7 are no multiples of 4 or 8, so rows of one bit a pixel end inside a byte and
        // rows of a BMP need padding. A reader that takes the padding for pixels fails here.
        const Image image = MakePicture(19, 7, c.written);
        // The two sizes differ so that a mix-up of X and Y shows.
        image->SetXPixelSize(0.1f);
        image->SetYPixelSize(0.2f);
        ASSERT_EQ(image->WriteToFile(c.fileFormat, box.Path("image").c_str()), 0);
        const Image read = ReadFile(box.Path("image"));
        // Has to be an ASSERT, since the lines below use the image. It ends the whole test, not
        // just this case.
        ASSERT_TRUE(read);
        EXPECT_EQ(read->GetFormat(), c.read);
        // The expected pixels are made by converting the original in memory, so the conversion on
        // the way through the file must agree with Duplicate to the byte.
        EXPECT_EQ(PixelsOf(read), PixelsOf(Take(image->Duplicate(c.read))));
        const std::string name = c.fileFormat;
        if (name == "PNG" || name.starts_with("TIFF")) { // bitmaps count as drawn for the screen, the others don't tell
            // These files store densities and not sizes, and 0.1f is not quite 0.1 anyway, so
            // equality would ask too much.
            EXPECT_NEAR(read->GetXPixelSize(), 0.1, 1e-4);
            EXPECT_NEAR(read->GetYPixelSize(), 0.2, 1e-4);
        } else
            EXPECT_EQ(read->GetXPixelSize(), QRTPixelImage::DefaultPixelSize);
    }
}

// The qualities must stay in rising order: each file has to be larger than the one before it. The
// last one, JPEG_HIGH, is left on the disk and is the one whose pixels are compared after the
// loop.
TEST(ImageFiles, JPEGKeepsMoreWithMoreQuality)
{
    const Sandbox box;
    const Image image = MakePicture(64, 48, QRTPixelsRGB);
    std::size_t smaller = 0;
    for (const char* quality : {"JPEG_FAIR", "JPEG", "JPEG_HIGH"}) {
        ASSERT_EQ(image->WriteToFile(quality, box.Path("image").c_str()), 0);
        EXPECT_GT(box.Read("image").size(), smaller) << quality;
        smaller = box.Read("image").size();
    }
    // If the file didn't open, the lengths would differ and the mean would be far above 2, so no
    // check of the image is needed first.
    EXPECT_LT(MeanDifference(PixelsOf(ReadFile(box.Path("image"))), PixelsOf(image)), 2);
}

TEST(ImageFiles, JPEGWithoutEndMarkOpensWhenItsPixelsAreThere)
{
    const Sandbox box;
    ASSERT_EQ(MakePicture(64, 48, QRTPixelsRGB)->WriteToFile("JPEG", box.Path("image").c_str()), 0);
    const std::string plain = box.Read("image");
    const std::string progressive = FromHex(
        "ffd8ffdb0043001b12141714111b1716171e1c1b2028422b28252528513a3d3042605565645f555d5b6a7899816a7190735b5d85b586"
        "909ea3abadab6780bcc9baa6c799a8aba4ffc2000b080008000801011100ffc40014000100000000000000000000000000000001ffda"
        "00080101000000013fffc4001510010100000000000000000000000000000011ffda00080101000105028fffc4001910000105000000"
        "00000000000000000000000102123141ffda0008010100063f028b6b54ffc40017100100030000000000000000000000000001003181"
        "ffda0008010100013f210252749fffda00080101000000107fffc400191001000301010000000000000000000000013141511171ffda"
        "0008010100013f1074c0a7e02c1cd6fc9fffd9");
    // Sizes in bytes, counted from the end of the file. Losing the end mark alone is forgiven. Two
    // bytes more reach into the coded pixels, and LastScan reaches deeper still: a progressive
    // file without its last scan could yield a coarser picture, but it must count as damaged.
    constexpr std::size_t EndMark = 2, LastScan = 48;
    struct Case
    {
        const char* what;
        // Only a reference, so plain and progressive must outlive the cases.
        const std::string& file;
        std::size_t missing;
        bool opens;
    } cases[] = {
        {"plain", plain, EndMark, true},
        {"the last pixels", plain, EndMark + 2, false},
        {"progressive", progressive, EndMark, true},
        {"the last pixels of a progressive one", progressive, EndMark + 2, false},
        {"its last scan", progressive, LastScan, false},
    };
    for (const Case& c : cases) {
        const Image whole = ReadFile(box.Write("whole", c.file));
        const Image read = ReadFile(box.Write("cut", c.file.substr(0, c.file.size() - c.missing)));
        ASSERT_TRUE(whole) << c.what;
        // A failed read must give no bytes at all, so PixelsOf has to cope with an empty Image.
        // This way one comparison covers both outcomes.
        EXPECT_EQ(PixelsOf(read), c.opens ? PixelsOf(whole) : Bytes()) << c.what;
    }
}

TEST(ImageFiles, FilesOfOtherProgramsOpen)
{
    // Three RGB pixels a row: white, black and yellow below, red, green and blue above. A swapped
    // channel, a mirrored row or a picture upside down each changes these bytes.
    const Bytes colours = {255, 255, 255, 0, 0,   0, 255, 255, 0, // the lowest row
                           255, 0,   0,   0, 255, 0, 0,   0,   255};
    // Four bytes a pixel, the grey repeated three times and then the alpha. The first pixel is
    // fully transparent and still has to keep its grey of 10, so colours must not be dropped or
    // multiplied where alpha is 0.
    const Bytes clearGreys = {10, 10, 10, 0,   20, 20, 20, 100, 30, 30, 30, 255,
                              40, 40, 40, 255, 50, 50, 50, 1,   60, 60, 60, 0};
    // Files that show the same picture share one expected array, whatever their coding, order of
    // rows or depth; readers must bring them all down to eight bits a channel.
    struct Case
    {
        const char* what;
        const char* file;
        const Bytes& expected;
    } cases[] = {
        {"PNG with a palette",
         "89504e470d0a1a0a0000000d49484452000000030000000204030000006f5a7b2900000030504c5445ffffffffff0000ff00ff0000000"
         "0ff00000000000000000000000000000000000000000000000000000000000000000001bf06ce0000000e4944415478da633072606015"
         "0000021a0088a10e0dfa0000000049454e44ae426082",
         colours},
        {"PNG with 16 bits",
         "89504e470d0a1a0a0000000d494844520000000300000002100200000135811d98000000174944415408d763f8ff9f0106feff4710ff"
         "ffc324202c001f170ff10d8b93060000000049454e44ae426082",
         colours},
        {"TIFF in packed tiles",
         "49492a004600000078dafbcfc0c0f89f8181f1ff1a9d969dc1b5b31b19d0801303c33e0606060301860b1f181818feffffcfc8c8f8ff"
         "3f032323c3281805431d00004db00f0111000001030001000000030000000101030001000000020000000201030003000000180100000"
         "301030001000000080000000601030001000000020000000a01030001000000010000001201030001000000010000001501030001000"
         "000030000001c01030001000000010000002901030002000000000001003d01030001000000020000003e010500020000004e0100003"
         "f010500060000001e01000042010300010000001000000043010300010000001000000044010400010000000800000045010400010000"
         "003e0000000000000008000800080085eb510000008000c3f5a80000000002cdcc4c0000000001cdcc4c0000008000cdcc4c00000000"
         "028fc2f50000000010371aa000000000022b870a0000002000",
         colours},
        {"TIFF that lies on its side",
         "49492a001a0000000000ffffff0000ff00000000ff0000ffffff0a000001030001000000020000000101030001000000030000000201"
         "030001000000080000000301030001000000010000000601030001000000020000001101040001000000080000001201030001000000"
         "0600000015010300010000000300000016010300010000000300000017010400010000001200000000000000",
         colours},
        {"TIFF of grey with alpha",
         "49492a001400000028ff32013c000a0014641eff0a000001030001000000030000000101030001000000020000000201030002000000"
         "080008000301030001000000010000000601030001000000010000001101040001000000080000001501030001000000020000001601"
         "0300010000000200000017010400010000000c00000052010300010000000200000000000000",
         clearGreys},
        {"TIFF of inks with 16 bits",
         "49492a00400000000000ffffffff0000ffff0000ffff0000ffffffff000000000000000000000000000000000000ffff00000000ffff"
         "000010001000100010000900000103000100000003000000010103000100000002000000020103000400000038000000030103000100"
         "000001000000060103000100000005000000110104000100000008000000150103000100000004000000160103000100000002000000"
         "17010400010000003000000000000000",
         colours},
        {"BMP of 5, 6 and 5 bits, highest row first",
         "424d5200000000000000420000002800000003000000feffffff010010000300"
         "0000100000000000000000000000000000000000000000"
         "f80000e00700001f00000000f8e0071f000000ffff0000e0ff0000",
         colours},
        {"BMP of runs",
         "424d5e000000000000004e00000028000000030000000200000001000800010000001000000000000000000000000600000000000000"
         "ffffff000000000000ffff000000ff0000ff0000ff00000000030001020000000103010401050001",
         colours},
        {"Targa of runs, highest row first",
         "00000a000000000000000000030002001820020000ff00ff00ff000080ffffff0100000000ffff", colours},
        {"Targa of grey with alpha", "00000300000000000000000003000200102828ff32013c000a0014641eff", clearGreys},
    };
    const Sandbox box;
    for (const Case& c : cases) {
        const Image read = ReadFile(box.Write("image", FromHex(c.file)));
        // A file that doesn't open gives empty pixels and fails here under its name, while the
        // loop goes on to the others.
        EXPECT_EQ(PixelsOf(read), c.expected) << c.what;
    }
}

// Three kinds of damage for each format: files cut at many places, one cut in the middle and read
// through the interface with a status, and files with random bytes changed.
TEST(ImageFiles, DamagedFilesGiveAnErrorAndNoImage)
{
    const Sandbox box;
    for (const char* format : {"PNG", "JPEG", "BMP", "TGA", "RGB", "TIFF", "TIFFTCPB", "TIFFPB", "TIFFG4"}) {
        SCOPED_TRACE(format);
        ASSERT_EQ(MakePicture(33, 21, QRTPixelsRGB)->WriteToFile(format, box.Path("whole").c_str()), 0);
        const std::string whole = box.Read("whole");
        // The step gives at most 60 cuts whatever the size of the file: 2100 bytes are cut at 0,
        // 36, 72 and so on. At least 28 bytes are missing from each cut, two more than the Targa
        // ending, so that pixels are lost and not just the ending.
        for (std::size_t size = 0; size + 27 < whole.size();
             size += 1 + whole.size() / 60) { // 26 bytes end a Targa file
            // Fetching the text also clears it. Without this call, the message of the cut before
            // could satisfy the check below.
            LastError();
            EXPECT_FALSE(ReadFile(box.Write("cut", whole.substr(0, size)))) << "cut at " << size;
            EXPECT_NE(LastError(), "") << "cut at " << size;
        }
        // Starts at 0, so that only the reader can have set the error that is expected below.
        int status = 0;
        const std::string half = box.Write("half", whole.substr(0, whole.size() / 2));
        EXPECT_EQ(ReadGenericPixelImage(half.c_str(), QRTModifiableImage, 0, &status), nullptr);
        EXPECT_NE(status, 0);
        // The fixed seed gives the same damage in each run, so a failure can be repeated. The
        // generator starts anew for each format.
        std::mt19937 random(7);
        for (int run = 0; run < 200; ++run) {
            std::string altered = whole;
            // Changes one to six bytes: anywhere in odd runs, but only in the first 64 bytes in
            // even ones, where headers are and damage does most. The file must therefore have at
            // least 64 bytes.
            for (unsigned i = random() % 6 + 1; i > 0; --i)
                altered[random() % (run % 2 ? altered.size() : 64)] = static_cast<char>(random());
            const std::string path = box.Write("altered", altered);
            // Nothing is expected of the result, as a changed byte may just mean another colour.
            // Reading the pixels and counting the pages only have to come to an end without a
            // crash.
            PixelsOf(ReadFile(path));
            QRTPixelImage::GetNumberOfPages(path.c_str());
        }
    }
}

// The header and the fields stay whole here and only the coded pixels are hurt. The decoder has to
// notice it and report it, instead of handing out a picture that is partly wrong.
TEST(ImageFiles, DamagedCodesOfTIFFAreNoPicture)
{
    const Sandbox box;
    MakePicture(300, 200, QRTPixelsRGB)->WriteToFile("TIFFG4", box.Path("fax").c_str());
    std::filesystem::copy_file(QRT_TEST_PICTURES "/jpeg.tif", box.Path("jpeg"));
    // The array reads the fax file for its size, so it must come after the files are put into the
    // sandbox.
    struct Case
    {
        const char* file;
        std::size_t begin, end; // of the codes, but for the last
        // The eight zero bytes need the constructor with a count, since a literal of zeros would
        // end at the first one. FF D9 is the end mark of JPEG, put where codes should still
        // follow.
        std::string damage;
    } cases[] = {
        {"fax", 100, box.Read("fax").size() / 2, std::string(8, '\0')},
        {"jpeg", 100, 1000, "\xFF\xD9"},
    };
    for (const Case& c : cases) {
        const std::string whole = box.Read(c.file);
        // Shows that the undamaged file opens; otherwise the failures below would prove nothing.
        EXPECT_TRUE(ReadFile(box.Path(c.file))) << c.file;
        for (std::size_t place = c.begin; place < c.end; place += 50) {
            std::string damaged = whole;
            // Replaces as many bytes as it puts in, so the file keeps its length and the offsets
            // in its fields stay true. For "jpeg" this gives 18 files, damaged at 100, 150 and so
            // on up to 950.
            damaged.replace(place, c.damage.size(), c.damage);
            EXPECT_FALSE(ReadFile(box.Write("damaged", damaged))) << c.file << place;
        }
    }
}

TEST(ImageFiles, TiledPicturesAreReadWhole)
{
    const Bytes pixels = PixelsOf(ReadFile(QRT_TEST_PICTURES "/tiled.tif"));
    // Must stop the test if the size is wrong, because the iterators below would leave an empty
    // array.
    ASSERT_EQ(pixels.size(), 20u * 18 * 3);
    EXPECT_EQ(Bytes(pixels.begin(), pixels.begin() + 3), (Bytes{10, 60, 220})) << "the bottom";
    // Rows run from the lowest to the highest, so the last three bytes are the top right pixel. It
    // lies in another tile than the first pixel, and a reader that stops after one tile fails.
    EXPECT_EQ(Bytes(pixels.end() - 3, pixels.end()), (Bytes{200, 30, 10})) << "the top, in another tile";
}

TEST(ImageFiles, TransparencyIsKept)
{
    const Bytes palette = PixelsOf(ReadFile(QRT_TEST_PICTURES "/clear-palette.tif"));
    ASSERT_EQ(palette.size(), 48u);
    // Two pixels of four bytes each: the first has alpha 0 and keeps its green, the second has
    // alpha 100. The palette thus gives alpha as well as colour.
    EXPECT_EQ(Bytes(palette.end() - 16, palette.end() - 8), (Bytes{0, 255, 0, 0, 20, 235, 5, 100})) << "the top";

    const Sandbox box;
    const Image image = MakePicture(19, 7, QRTPixelsRGBA), opaque = MakePicture(19, 7, QRTPixelsRGB);
    // Both pictures are written with four bytes a pixel, but only the first has transparency worth
    // keeping. The second was made from RGB and is expected back as RGB.
    for (const Image& written : {image, Take(opaque->Duplicate(QRTPixelsRGBA))}) {
        written->WriteToFile("TGA", box.Path("image").c_str());
        std::string file = box.Read("image");
        // The low four bits of this header byte hold the number of alpha bits. With them at 0, the
        // reader can't trust the header and has to judge by the fourth bytes themselves.
        file[17] &= ~15; // no alpha bits, as many programs have it
        EXPECT_EQ(PixelsOf(ReadFile(box.Write("image", file))), PixelsOf(written == image ? image : opaque));
    }
}

TEST(ImageFiles, PhotosStandUprightHoweverTheCameraWasHeld)
{
    // The quarters get the greys 0, 80, 160 and 240 for A, B, C and D, far enough apart to survive
    // the loss of JPEG. Their borders at 16 and 8 fall between JPEG blocks of 8 x 8. Unequal sides
    // make a quarter turn visible in the size.
    constexpr int Width = 32, Height = 16, Step = 80;
    Bytes pixels;
    for (int y = 0; y < Height; ++y)
        for (int x = 0; x < Width; ++x) // A and B above, C and D below
            pixels.push_back(static_cast<unsigned char>(Step * ((y < Height / 2 ? 2 : 0) + (x < Width / 2 ? 0 : 1))));
    const Image image = MakeImage(Width, Height, QRTPixelsGrey, pixels);
    image->SetXPixelSize(0.1f);
    image->SetYPixelSize(0.2f);
    const Sandbox box;
    image->WriteToFile("JPEG", box.Path("photo").c_str());
    image->WriteToFile("TIFF", box.Path("scan").c_str());
    image->WriteToFile("PNG", box.Path("shot").c_str());
    const std::string photo = box.Read("photo"), scan = box.Read("scan"), shot = box.Read("shot");
    // Names the four corners as they are shown, "ABCD" for a picture that is upright. An image
    // that is missing or has another number of pixels gives an empty string, which matches none of
    // the expected ones.
    const auto getCorners = [&](const std::string& file) { // from the top left to the bottom right
        const Image read = ReadFile(box.Write("image", file));
        const Bytes shown = PixelsOf(read);
        if (shown.size() != pixels.size())
            return std::string();
        int width, height;
        read->GetSize(width, height);
        // After a quarter turn the width is 16, and the pixel sizes must have changed places too.
        EXPECT_NEAR(read->GetXPixelSize(), width == Width ? 0.1 : 0.2, 1e-3);
        std::string corners;
        // The lowest row comes first in memory, so the top left corner starts the last row. For 32
        // x 16 the places are 480, 511, 0 and 31.
        for (const std::size_t place : {width * (height - 1), width * height - 1, 0, width - 1})
            corners += static_cast<char>('A' + (shown[place] + Step / 2) / Step);
        return corners;
    };
    // Puts the notes right behind the two bytes that start a JPEG. The length counts its own two
    // bytes too, so 28 bytes of notes give 30. Its high byte is fixed at 0, so notes may have 253
    // bytes at most.
    const auto addNotes = [&](const std::string& notes) { // of the camera
        const char size[] = {0, static_cast<char>(notes.size() + 2)};
        return std::string(photo).insert(2, "\xFF\xE1" + std::string(size, 2) + notes);
    };
    // Puts the notes into a PNG chunk of their own. Length, name, data and CRC follow each other;
    // the length counts the data alone, the CRC covers name and data. PNG doesn't want the six
    // bytes that mark the notes in a JPEG, so they are dropped, and notes no longer than that
    // leave an empty chunk.
    const auto addChunk = [&](const std::string& notes, std::string_view nextChunk) {
        constexpr std::size_t MarkSize = 6, LengthSize = 4;
        const std::string data = "eXIf" + (notes.size() > MarkSize ? notes.substr(MarkSize) : "");
        // The name of the next chunk stands behind its length, so the new chunk goes in four bytes
        // before the name that was found. The 28 bytes of notes leave 22 of data, and that is the
        // length written.
        return std::string(shot).insert(shot.find(nextChunk) - LengthSize,
                                        BigEndian(data.size() - LengthSize) + data + BigEndian(ChunkCode(data)));
    };

    const std::string little = FromHex("45786966000049492a00080000000100120103000100000001000000");
    const std::string big = FromHex("4578696600004d4d002a0000000800010112000300000001000100000000");
    // A TIFF field has eight bytes of tag, type and count before its value. The writer must have
    // stored an orientation field, since the test changes it in place and adds none.
    const std::size_t scanValue = scan.find(FromHex("1201030001000000")) + 8;
    // The value has two bytes. The low one comes first in the little order and second in the big
    // one, hence 24 and 25.
    constexpr std::size_t LittleValue = 24, BigValue = 25;
    // The corners expected for the orientations 1 to 8. For 3 the picture is turned by half, so D
    // comes to the top left; for 6 it is turned clockwise by a quarter, so AB above CD becomes CA
    // above DB. From 5 on, width and height change places.
    const char* const corners[] = {"ABCD", "BADC", "DCBA", "CDAB", "ACBD", "CADB", "DBCA", "BDAC"};
    // A char, because it is written straight into the files. The trace turns it into an int to
    // print a number and not a control character.
    for (char orientation = 1; orientation <= 8; ++orientation) {
        SCOPED_TRACE(int{orientation});
        std::string notes = little, otherNotes = big, turnedScan = scan;
        notes[LittleValue] = otherNotes[BigValue] = turnedScan[scanValue] = orientation;
        EXPECT_EQ(getCorners(addNotes(notes)), corners[orientation - 1]);
        EXPECT_EQ(getCorners(addNotes(otherNotes)), corners[orientation - 1]);
        EXPECT_EQ(getCorners(turnedScan), corners[orientation - 1]);
        // The notes may stand before the pixels or behind them, so the reader must look for them
        // up to the end before it settles how the picture stands.
        EXPECT_EQ(getCorners(addChunk(notes, "IDAT")), corners[orientation - 1]);
        EXPECT_EQ(getCorners(addChunk(otherNotes, "IEND")), corners[orientation - 1]);
    }

    // Places count from the start of the notes as JPEG has them, with their mark of six bytes;
    // addChunk drops the mark only after the damage is done.
    struct Damage
    {
        const char* what;
        std::size_t place;
        std::string bytes;
    } damages[] = {
        {"an orientation that doesn't exist", LittleValue, FromHex("0900")},
        {"a directory behind the end", 10, FromHex("ffffffff")},
        {"more fields than there are", 14, FromHex("ffff0000")},
        {"another order of bytes", 6, "XX"},
    };
    // Whole notes with orientation 6 would give "CADB". If the damaged ones give "ABCD", they were
    // ignored and the picture still opened, which is what bad notes must lead to.
    std::string turned = little;
    turned[LittleValue] = 6;
    for (const Damage& damage : damages) {
        std::string notes = turned;
        notes.replace(damage.place, damage.bytes.size(), damage.bytes);
        EXPECT_EQ(getCorners(addNotes(notes)), "ABCD") << damage.what;
        EXPECT_EQ(getCorners(addChunk(notes, "IDAT")), "ABCD") << damage.what;
    }
    // Tries each length from 0 to 27. From 25 bytes on the value itself is there, but a field that
    // isn't complete must not count.
    for (std::size_t size = 0; size < turned.size(); ++size) {
        EXPECT_EQ(getCorners(addNotes(turned.substr(0, size))), "ABCD") << "cut at " << size;
        EXPECT_EQ(getCorners(addChunk(turned.substr(0, size), "IDAT")), "ABCD") << "cut at " << size;
    }
}

TEST(ImageFiles, ADensityOfOneIsARatio)
{
    const Sandbox box;
    MakePicture(19, 7, QRTPixelsRGB)->WriteToFile("JPEG", box.Path("image").c_str());
    std::string file = box.Read("image");
    // In a JPEG with a JFIF header, these five bytes are the unit and the two densities. Taken at
    // its word, each pixel would be an inch wide, so the reader has to fall back to the default
    // size.
    file.replace(13, 5, FromHex("0100010001")); // 1 x 1 dots an inch
    EXPECT_EQ(ReadFile(box.Write("image", file))->GetXPixelSize(), QRTPixelImage::DefaultPixelSize);
}

TEST(ImageFiles, PNGOpensWithoutItsEndAndWithOddTexts)
{
    const Sandbox box;
    const Image image = MakePicture(64, 48, QRTPixelsRGB);
    image->WriteToFile("PNG", box.Path("image").c_str());
    const std::string whole = box.Read("image"), text = FromHex("000000057445587461006263640badc0de");
    // The signature has 8 bytes and the header chunk 25, so other chunks may start at 33. The end
    // chunk has no data, just 4 bytes each for length, name and CRC.
    constexpr std::size_t HeaderEnd = 33, EndChunk = 12;
    const auto read = [&](const std::string& file) { return PixelsOf(ReadFile(box.Write("image", file))); };
    // The end chunk may be missing altogether or be cut inside its length, before its CRC or in
    // its last byte: all pixels have come by then.
    for (const std::size_t missing : {EndChunk, EndChunk - 3, EndChunk - 8, std::size_t(1)})
        EXPECT_EQ(read(whole.substr(0, whole.size() - missing)), PixelsOf(image)) << missing;
    // These cuts reach into the chunk before the end: into its CRC, over the whole CRC, and one
    // byte further into its data. Such a file must not open.
    for (const std::size_t missing : {EndChunk + 1, EndChunk + 4, EndChunk + 5})
        EXPECT_EQ(read(whole.substr(0, whole.size() - missing)), Bytes()) << missing;
    std::string withText = whole;
    // The call to insert changes withText itself, so the next step works on a file that already
    // has the text. The text ends in 0badc0de where its CRC belongs, and the picture has to open
    // all the same.
    EXPECT_EQ(read(withText.insert(HeaderEnd, text)), PixelsOf(image));
    // Turns the length 5 into 0x7F000005, which is still below the limit of PNG. The chunk now
    // claims far more than the rest of the file, so the pixels can't be reached.
    withText[HeaderEnd] = 0x7F; // 2 GB of text
    EXPECT_EQ(read(withText), Bytes());
}

// The files hold 8 x 8 pixels but claim 30000 x 30000, which would take 2.7 GB as RGB. The reader
// has to compare the claim with what the file can hold.
TEST(ImageFiles, NoMemoryForPixelsThatAFileCannotHold)
{
    const Sandbox box;
    struct Case
    {
        const char* format;
        std::size_t width;
        // Each file has its own order and width of numbers: BMP and TGA store the low byte first,
        // RGB and PNG the high one.
        std::string size; // 30000 x 30000, where the file has it
    } cases[] = {
        {"BMP", 18, FromHex("3075000030750000")},
        {"TGA", 12, FromHex("30753075")},
        {"RGB", 6, FromHex("75307530")},
        {"PNG", 16, FromHex("0000753000007530")},
    };
    for (const Case& c : cases) {
        MakePicture(8, 8, QRTPixelsRGB)->WriteToFile(c.format, box.Path("image").c_str());
        std::string file = box.Read("image");
        file.replace(c.width, c.size.size(), c.size);
        // The CRC at 29 covers the 17 bytes of name and header data from 12 on. Without a new one,
        // PNG would refuse the file for its CRC and the size would go untested.
        if (std::string_view(c.format) == "PNG")
            file.replace(29, 4, BigEndian(ChunkCode(std::string_view(file).substr(12, 17))));
        EXPECT_FALSE(ReadFile(box.Write("image", file))) << c.format;
    }

    MakePicture(8, 8, QRTPixelsGrey)->WriteToFile("TIFF", box.Path("image").c_str());
    std::string file = box.Read("image");
    for (const char* field : {"0201030001000000", "1501030001000000"}) { // bits a sample, samples a pixel
        const std::size_t place = file.find(FromHex(field));
        ASSERT_NE(place, file.npos);
        file.replace(place + 8, 2, "\xFF\xFF");
        EXPECT_FALSE(ReadFile(box.Write("image", file))) << field;
    }
}

TEST(ImageFiles, FailuresSayWhy)
{
    const Sandbox box;
    const Image image = MakePicture(5, 4, QRTPixelsRGB);
    // Clears the old text first, so what it returns belongs to this read alone. Naming the format
    // skips the search for it, which ReadFile leaves to the library.
    const auto read = [&](const char* format, const std::string& path) {
        LastError();
        EXPECT_FALSE(Take(QRTPixelImage::CreateFromFile(format, path.c_str(), QRTModifiableImage, 0)));
        return LastError();
    };
    const auto write = [&](const char* format, const std::string& path, int status) {
        LastError();
        EXPECT_EQ(image->WriteToFile(format, path.c_str()), status) << format;
        return LastError();
    };
    // The second file is called .png but is plain text. The message expected below shows that the
    // content decides and not the name.
    const std::string gif = box.Write("a.gif", "GIF89a and more"), text = box.Write("text.png", "no picture at all");
    EXPECT_FALSE(ReadFile(gif));
    EXPECT_EQ(LastError(), "GIF files cannot be read.");
    EXPECT_FALSE(ReadFile(text));
    EXPECT_EQ(LastError(), "The file is no image of a known format.");
    EXPECT_FALSE(ReadFile(box.Path("absent.png")));
    EXPECT_EQ(LastError(), "The file is no image of a known format.");
    EXPECT_EQ(read("PCX", text), "The image file cannot be read.") << "only written";

    ASSERT_EQ(write("TIFF", box.Path("lzw.tif"), 0), "");
    std::string tiff = box.Read("lzw.tif");
    const std::size_t coding = tiff.find(FromHex("030103000100000001"));
    ASSERT_NE(coding, tiff.npos);
    // The search above ends with the value of the compression field, so its ninth byte is the 1
    // for plain data. 5 stands for LZW, and the rest of the file stays as written.
    tiff[coding + 8] = 5;
    EXPECT_EQ(read("TIFF", box.Write("lzw.tif", tiff)), "The compression of this image file cannot be read.");
    EXPECT_FALSE(ReadFile(box.Path("lzw.tif")));

    EXPECT_EQ(write("GIF", box.Path("a"), 100), "The operation does not serve this pixel or file format.");
    EXPECT_EQ(write("PCX", box.Path("a"), -444), "The library for this file format is missing.");
    for (const char* format : {"PNG", "JPEG", "BMP", "TGA", "TIFF"})
        EXPECT_EQ(write(format, box.Path("absent/a"), 1), "The image file cannot be created.") << format;

    // /dev/full can be opened like a file but refuses each write for lack of room. PNG and BMP are
    // expected to report this when they finish, the TIFF kinds already while they write.
    std::filesystem::create_symlink("/dev/full", box.Path("full"));
    const char *const notWritten = "The image file cannot be written. There may be no room left for it.",
                      *const notFinished = "The image file cannot be finished. There may be no room left for it.";
    EXPECT_EQ(write("PNG", box.Path("full"), 5), notFinished);
    EXPECT_EQ(write("BMP", box.Path("full"), 5), notFinished);
    EXPECT_EQ(write("TIFF", box.Path("full"), 3), notWritten);
    EXPECT_EQ(write("TIFFGREY", box.Path("full"), 1), notWritten);
    EXPECT_EQ(write("TIFFG4", box.Path("full"), 1), notWritten);
    EXPECT_TRUE(std::filesystem::exists(box.Path("full"))) << "only half files are taken away, no devices";
}

TEST(ImageFiles, ASaveThatFailsLeavesTheOldPicture)
{
    const Sandbox box;
    const Image image = MakePicture(100, 100, QRTPixelsRGB);
    // These three formats store their sides in 16 bits, which end at 65535.
    const Image wide = QRTMake<QRTPixelImage>(70000, 1, QRTPixelsRGB);
    for (const char* format : {"PNG", "JPEG", "BMP", "TGA", "RGB", "TIFF", "TIFFGREY", "TIFFG4"}) {
        box.Write("old", "the old picture");
        {
            const FullDisk disk(200);
            EXPECT_NE(image->WriteToFile(format, box.Path("old").c_str()), 0) << format;
        }
        EXPECT_EQ(box.Read("old"), "the old picture") << format;
    }
    for (const char* format : {"JPEG", "TGA", "RGB"}) {
        LastError();
        EXPECT_EQ(wide->WriteToFile(format, box.Path("old").c_str()), 8) << format;
        EXPECT_EQ(LastError(), "The image is too wide or too high for this file format.") << format;
    }
    std::vector<std::string> names;
    QRTReadDirectory(box.folder.c_str(), names);
    // Nothing else may be left in the folder, neither half files nor temporary ones, after all the
    // failures above.
    EXPECT_EQ(names, std::vector<std::string>{"old"});
}

TEST(ImageFiles, QuestionsAboutFiles)
{
    const Sandbox box;
    const Image image = MakePicture(5, 4, QRTPixelsRGB);
    struct Case
    {
        const char* format;
        // -1 is the answer for no image, as checked below, so the 0 for RGB is a type like the
        // others and must not be taken for a failure.
        int type;
    } cases[] = {{"PNG", 43}, {"JPEG", 13}, {"BMP", 1}, {"TGA", 3}, {"TIFF", 7}, {"RGB", 0}};
    for (const Case& c : cases) {
        const std::string path = box.Path(c.format);
        image->WriteToFile(c.format, path.c_str());
        EXPECT_EQ(GetBitmapFileType(path.c_str()), c.type) << c.format;
        EXPECT_EQ(QRTPixelImage::IsValidBitmapFile(path.c_str()), 1) << c.format;
        EXPECT_EQ(QRTPixelImage::GetNumberOfPages(path.c_str()), 1) << c.format;
    }
    const std::string text = box.Write("text", "no picture at all");
    EXPECT_EQ(GetBitmapFileType(text.c_str()), -1);
    EXPECT_EQ(QRTPixelImage::IsValidBitmapFile(text.c_str()), 0);
    EXPECT_EQ(QRTPixelImage::GetNumberOfPages(text.c_str()), 0);
}

TEST(ImageFiles, ReadersLockWhenAsked)
{
    const Sandbox box;
    MakePicture(5, 4, QRTPixelsRGB)->WriteToFile("BMP", box.Path("a.bmp").c_str());
    EXPECT_FALSE(Take(ReadBMPPixelImage(box.Path("a.bmp").c_str(), QRTReadOnlyImage))->GetPixelsToModify());
    EXPECT_TRUE(Take(ReadBMPPixelImage(box.Path("a.bmp").c_str(), QRTModifiableImage))->GetPixelsToModify());
}

TEST(ImageFiles, BitmapsAreFoundAlongTheGraphicPath)
{
    Sandbox box;
    std::filesystem::create_directories(box.Path("first"));
    std::filesystem::create_directories(box.Path("second/small"));
    const Image image = MakePicture(5, 4, QRTPixelsRGB);
    image->SetXPixelSize(0.1f);
    image->WriteToFile("BMP", box.Path("second/small/probe-logo.bmp").c_str());
    image->WriteToFile("BMP", box.Path("other.bmp").c_str());
    // Must come before QRTGraphicPath is set: it shows that the bare name isn't found without it.
    EXPECT_FALSE(Take(ReadBMPPixelImage("probe-logo", QRTModifiableImage)));
    for (const char* separator : {";;", ":"}) {
        // Both separators have to work. The first folder is empty, so the search must go on to the
        // second and there into its subfolder.
        box.Set("QRTGraphicPath", box.Path("first") + separator + box.Path("second"));
        for (const char* name : {"probe-logo", "probe-logo.bmp"}) {
            const Image read = Take(ReadBMPPixelImage(name, QRTModifiableImage));
            ASSERT_TRUE(read) << name << separator;
            // The file itself says 0.1, but bitmaps found by the search get the default size.
            EXPECT_EQ(read->GetXPixelSize(), QRTPixelImage::DefaultPixelSize) << "drawn for the screen";
        }
        // With the path set, a bitmap outside it keeps the size from its file. In
        // WrittenPixelsComeBack, which sets no path, the default is expected instead.
        EXPECT_NEAR(ReadFile(box.Path("other.bmp"))->GetXPixelSize(), 0.1, 1e-4);
    }
}

TEST(ImageFiles, InMemory)
{
    // Gives the readers and writers one signature, so that one loop serves them all. The lambdas
    // capture nothing, which lets them turn into plain function pointers, and fill in what only
    // some writers ask for, such as the quality of 100 for JPEG.
    struct Coder
    {
        const char* name;
        int (*write)(const QRTPixelImage*, unsigned char**, int*);
        QRTPixelImage* (*read)(unsigned char*, int, QRTReadOnlyState);
        bool keepsAlpha;
    } coders[] = {
        {"BMP", [](auto* i, auto** b, int* n) { return WriteToMemoryBMPPixelImage(i, b, n, 0); },
         [](auto* b, int n, auto s) { return ReadMemBMPPixelImage(b, n, s); }, false},
        {"TGA", [](auto* i, auto** b, int* n) { return WriteToMemoryTGAPixelImage(i, b, n, 0); },
         [](auto* b, int n, auto s) { return ReadMemTGAPixelImage(b, n, s); }, false},
        {"TIFF", [](auto* i, auto** b, int* n) { return WriteToMemoryTIFFPixelImage(i, b, n, QRTCodingPlain, 0); },
         [](auto* b, int n, auto s) { return ReadMemTIFFPixelImage(b, n, s); }, true},
        {"PNG", [](auto* i, auto** b, int* n) { return WriteToMemoryPNGPixelImage(i, b, n, 0); },
         [](auto* b, int n, auto s) { return ReadMemoryPNGPixelImage(b, n, s); }, true},
        {"JPEG", [](auto* i, auto** b, int* n) { return WriteToMemoryJPEGPixelImage(i, b, n, 100, 0); },
         [](auto* b, int n, auto s) { return ReadMemoryJPEGPixelImage(b, n, s); }, false},
    };
    const Image image = MakePicture(19, 7, QRTPixelsRGBA);
    for (const Coder& coder : coders) {
        SCOPED_TRACE(coder.name);
        unsigned char* buffer = nullptr;
        int count = 0;
        ASSERT_EQ(coder.write(image.Get(), &buffer, &count), 0);
        // The writer hands its buffer to the caller, who must free it with delete[]. The readers
        // below only borrow it, so it has to live until the end of the round.
        const std::unique_ptr<unsigned char[]> owner(buffer);
        const Image read = Take(coder.read(buffer, count, QRTModifiableImage));
        ASSERT_TRUE(read);
        const QRTPixelImageFormat format = coder.keepsAlpha ? QRTPixelsRGBA : QRTPixelsRGB;
        EXPECT_EQ(read->GetFormat(), format);
        const double difference = MeanDifference(PixelsOf(read), PixelsOf(Take(image->Duplicate(format))));
        EXPECT_LE(difference, std::string_view(coder.name) == "JPEG" ? 2 : 0);
        EXPECT_FALSE(Take(coder.read(buffer, count / 2, QRTModifiableImage)));
        EXPECT_FALSE(Take(coder.read(buffer, 0, QRTModifiableImage)));

        // A copy of the pointer, so the buffer stays with its owner. It starts out set, as does
        // count, so the null and the 0 below can only come from the writer.
        unsigned char* none = buffer;
        EXPECT_EQ(coder.write(QRTMake<QRTPixelImage>().Get(), &none, &count), -1);
        EXPECT_EQ(none, nullptr);
        EXPECT_EQ(count, 0);
    }
}

TEST(ImageFiles, ScenesKeepPixelsCoded)
{
    const Image image = MakePicture(1500, 900, QRTPixelsRGBA); // packed in several strips
    QRTStreamer streamer;
    image->Stream(streamer, 0);
    QRTStreamFormat format = QRTStreamDefault;
    // Back to the start before each use. Asking for the format already reads from the stream, so
    // UnStream needs another Reset.
    streamer.Reset();
    QRTPixelImage::GetStreamFormat(streamer, format);
    EXPECT_EQ(format, QRTStreamPNG);
    streamer.Reset();
    const auto read = QRTMake<QRTPixelImage>();
    read->UnStream(streamer);
    EXPECT_EQ(PixelsOf(read), PixelsOf(image));
}

TEST(ImageFiles, RastersBecomeGrey)
{
    // Two rows of ten pixels, highest bit first, each filled up to two bytes. A set bit is black:
    // 0x0F 0xC0 starts with 0000 1111 11, which gives four times 255 and six times 0. The last six
    // bits of each row are no pixels.
    unsigned char raster[] = {0x0F, 0xC0, 0xFF, 0xC0};
    const Image image = Take(CreatePixelImageFromRaster(raster, 10, 2, QRTModifiableImage));
    EXPECT_EQ(PixelsOf(image), (Bytes{255, 255, 255, 255, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}));

    QRTPixelImage* made = nullptr;
    // With a width of 0 there is nothing to make. The function still returns 0, so callers must
    // look at the status to see that it failed.
    std::int32_t width = 0, height = 2;
    int status = 0;
    EXPECT_EQ(rastopix(raster, &width, &height, &made, &status), 0);
    EXPECT_EQ(made, nullptr);
    EXPECT_EQ(status, 100);
}
