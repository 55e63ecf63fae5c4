/*
 * Reads and writes pictures in DDS files for callers of three C functions. Reading takes two
 * calls: the first parses the file and keeps the picture in a counted object, the second takes the
 * picture out of it. Both directions part ways between blocks, which keep their coding and only
 * have their rows turned, and plain pixels, which are converted row by row. Rows are turned
 * because the file starts at the top, while blocks as an image stores them start at the bottom.
 * Failure comes back as null or as a number.
 */
#include "imagefiles/ImageStream.h"
#include "images/QRTTexturePixelImage.h"
#include "system/QRTFileReplacement.h"

#include <bit>

using namespace QRTInternal;

// The library for textures in DDS files: a header, then the picture, its top row first. Smaller sizes of it and further
// sides of a cube may follow; nobody here asks for them.

namespace {

// The first letter goes into the lowest byte, as it stands first in a little-endian file: "DDS "
// becomes 0x20534444.
constexpr std::uint32_t Code(const char (&letters)[5])
{
    std::uint32_t code = 0;
    for (int i = 0; i < 4; ++i)
        code |= static_cast<std::uint32_t>(letters[i]) << 8 * i;
    return code;
}

/// How pixels are kept: as blocks, which have a code, or as numbers of so many bits in which each channel has some.
struct PixelForm
{
    static constexpr std::uint32_t HasAlpha = 1, HasCode = 4, HasColours = 0x40, IsGrey = 0x20000; // flags

    // Goes to and from files as it stands, so the order of these numbers is part of the format,
    // and the constants below rely on it too. Each colour is a mask of the bits it has in a pixel.
    Little32 size = 32, flags = 0, code = 0, bits = 0, red = 0, green = 0, blue = 0, alpha = 0;
};
constexpr PixelForm GetBlocks(const char (&code)[5], std::uint32_t flags = 0)
{
    return {32, PixelForm::HasCode | flags, Code(code)};
}
// clang-format off
constexpr std::uint32_t WithAlpha = PixelForm::HasColours | PixelForm::HasAlpha;
// The lowest byte of a pixel comes first in the file, so a red mask of 0xFF0000 makes red the
// third byte and a blue one of 0xFF makes blue the first.
constexpr PixelForm Grey              = {32, PixelForm::IsGrey,     0,  8, 0xFF};
constexpr PixelForm BlueFirst         = {32, PixelForm::HasColours, 0, 24, 0xFF0000, 0xFF00, 0xFF};
constexpr PixelForm BlueFirstOfFour   = {32, PixelForm::HasColours, 0, 32, 0xFF0000, 0xFF00, 0xFF};
constexpr PixelForm BlueFirstAndAlpha = {32, WithAlpha,             0, 32, 0xFF0000, 0xFF00, 0xFF,     0xFF000000};
constexpr PixelForm RedFirstAndAlpha  = {32, WithAlpha,             0, 32, 0xFF,     0xFF00, 0xFF0000, 0xFF000000};
// clang-format on

struct Header
{
    enum Flag : std::uint32_t { Usual = 0x1007, RowSize = 8, WholeSize = 0x80000 }; // what is told of the size
    static constexpr std::uint32_t IsTexture = 0x1000;

    // ownSize leaves out the mark: the header has 32 numbers of 4 bytes, 128 in all.
    Little32 mark = Code("DDS "), ownSize = 124, flags, height, width, size, depth, levels, unused[11];
    PixelForm form;
    Little32 kind = IsTexture, furtherKinds[3], unusedToo;
};

/// Newer files number their forms in a second header.
struct SecondHeader
{
    Little32 number, dimensions, options, count, furtherOptions;
};
// Both ends of a range belong to it, so 72 is taken as DXT1 with alpha. A number outside all
// ranges makes ReadPicture give up.
constexpr struct
{
    std::uint32_t first, last;
    PixelForm form;
} NumberedForms[] = {
    {28, 29, RedFirstAndAlpha},
    {61, 61, Grey},
    {71, 72, GetBlocks("DXT1", PixelForm::HasAlpha)}, // may be
    {74, 75, GetBlocks("DXT3")},
    {77, 78, GetBlocks("DXT5")},
    {87, 87, BlueFirstAndAlpha},
    {88, 88, BlueFirstOfFour},
    {91, 91, BlueFirstAndAlpha},
    {93, 93, BlueFirstOfFour},
};

// --- Blocks ----------------------------------------------------------------------------------------------------------

constexpr int Side = 4;

QRTPixelImageFormat GetBlockFormat(const PixelForm& form) ///< QRTPixelsNone: these are no blocks
{
    if (!(form.flags & PixelForm::HasCode))
        return QRTPixelsNone;
    switch (form.code) {
    case Code("DXT1"):
        return form.flags & PixelForm::HasAlpha ? QRTPixelsDXT1Alpha : QRTPixelsDXT1;
    // DXT2 lays out its blocks as DXT3 does, and DXT4 as DXT5, so each pair shares a format.
    case Code("DXT2"):
    case Code("DXT3"):
        return QRTPixelsDXT3;
    case Code("DXT4"):
    case Code("DXT5"):
        return QRTPixelsDXT5;
    // ReadPixels gets such a form next, and refuses it unless its flags tell of plain pixels as
    // well.
    default:
        return QRTPixelsNone;
    }
}

/// The four rows of a block change places. Colours stand at its end, two bits a pixel; alpha before, four or three.
void TurnBlock(unsigned char* block, QRTPixelImageFormat format)
{
    if (format == QRTPixelsDXT3) {
        // Alpha has two bytes a row here: bytes 0 and 1 change places with 6 and 7, and 2 and 3
        // with 4 and 5.
        for (int i = 0; i < Side; ++i)
            std::swap(block[i], block[i < 2 ? i + 6 : i + 2]);
    } else if (format == QRTPixelsDXT5) {
        constexpr unsigned BitsOfRow = 12;
        // The first two bytes hold the end values of alpha and stay. Behind them are 48 bits, 12
        // for each row; row 0 is shifted in first and so ends up highest, where row 3 was.
        const std::uint64_t rows = Little64::Read(block) >> 16;
        std::uint64_t turned = 0;
        for (unsigned i = 0; i < Side; ++i)
            turned = turned << BitsOfRow | (rows >> BitsOfRow * i & 0xFFF);
        const Little64 both(turned << 16 | Little16::Read(block));
        std::memcpy(block, &both, sizeof both);
    }
    // The two colours in front of these four bytes stay. Each byte is one row, so reversing the
    // bytes is enough.
    unsigned char* const colours = block + BlockSize(format) - Side;
    std::reverse(colours, colours + Side);
}

/// All rows of a picture whose blocks are full.
void TurnBlocks(unsigned char* blocks, int width, int height, QRTPixelImageFormat format)
{
    // A width of 10 takes 3 blocks. A height of 16 gives 4 rows of them, where 0 changes places
    // with 3 and 1 with 2. With an odd number the middle row stays, but its blocks still have to
    // be turned inside.
    const std::size_t blockSize = BlockSize(format), rowSize = (width + Side - 1) / Side * blockSize;
    const int rows = height / Side;
    for (int y = 0; y < rows / 2; ++y)
        std::swap_ranges(blocks + y * rowSize, blocks + (y + 1) * rowSize, blocks + (rows - 1 - y) * rowSize);
    for (unsigned char *block = blocks, *const end = blocks + rows * rowSize; block < end; block += blockSize)
        TurnBlock(block, format);
}

/// Rows of blocks can't be turned where the last one isn't full: such pictures come in plain pixels.
QRTPixelImage* ReadBlocks(ImageInput& input, int width, int height, QRTPixelImageFormat format)
{
    const std::size_t size = PixelBufferSize(width, height, format);
    // Asked before memory is made, so that a short file whose header tells of a huge picture costs
    // nothing.
    if (size == 0 || !input.CanHold(size, 1, 8))
        return nullptr;
    auto bytes = std::make_unique<unsigned char[]>(size);
    if (!input.Read(bytes.get(), size))
        return nullptr;
    // With a height of 10 the last row of blocks holds only two rows of the picture, and turning
    // would move its two spare ones in between.
    const bool isFull = height % Side == 0;
    if (isFull)
        TurnBlocks(bytes.get(), width, height, format);
    auto image = QRTMake<QRTPixelImage>(width, height, format, bytes.get(), QRTDeletePixels);
    // Another format shows that the image did not take the pixels. The bytes must still have their
    // owner here, or they would leak.
    if (image->GetFormat() != format)
        return nullptr;
    bytes.release(); // the image's now
    if (!isFull) {
        // Has to come before the change of format, which unpacks the blocks and must know which
        // row is first.
        image->SetDXTnLineProgression(QRTLinesReversed);
        if (image->ChangeFormat(format == QRTPixelsDXT1 ? QRTPixelsRGB : QRTPixelsRGBA) != 0)
            return nullptr;
    }
    return image.Detach();
}

// --- Plain pixels ----------------------------------------------------------------------------------------------------

unsigned char GetChannel(std::uint32_t pixel, std::uint32_t mask)
{
    // A mask of 0 would lead to a shift by 32 bits and a division by 0 below.
    if (mask == 0)
        return 0;
    const int shift = std::countr_zero(mask);
    // Scales to 0 to 255 and rounds: with the mask 0xF800 the most is 31, and a value of 16
    // becomes (4080 + 15) / 31 = 132. 64 bits keep the product from overflowing for wide masks.
    const std::uint64_t most = mask >> shift, value = (pixel & mask) >> shift;
    return static_cast<unsigned char>((value * 255 + most / 2) / most);
}

QRTPixelImage* ReadPixels(ImageInput& input, std::uint32_t width, std::uint32_t height, const PixelForm& form)
{
    // A flag for alpha without a mask is ignored; otherwise GetChannel would give 0 and the whole
    // picture would be transparent.
    const bool isGrey = form.flags & PixelForm::IsGrey, hasAlpha = form.flags & PixelForm::HasAlpha && form.alpha != 0;
    const std::uint32_t bytes = form.bits / 8;
    // The division by 8 rounds down, so 12 bits would pass as one byte without the test of the
    // remainder.
    if (!(isGrey || form.flags & PixelForm::HasColours) || bytes < 1 || bytes > 4 || form.bits % 8 != 0 ||
        !input.CanHold(width, height, form.bits))
        return nullptr;
    NewPicture picture(width, height, hasAlpha ? QRTPixelsRGBA : isGrey ? QRTPixelsGrey : QRTPixelsRGB);
    if (!picture)
        return nullptr;
    // Grey has its one mask under red. Repeating it fills all three colours when grey comes with
    // alpha and the target is RGBA; plain grey uses the first entry only.
    const std::uint32_t masks[] = {form.red, isGrey ? form.red : form.green, isGrey ? form.red : form.blue, form.alpha};
    const std::size_t pixelSize = picture.GetRowSize() / width;
    // Rows are taken to follow each other without gaps; the size in the header is not asked.
    std::vector<unsigned char> row(std::size_t(width) * bytes);
    for (int y = 0; y < picture.GetHeight(); ++y) {
        if (!input.Read(row.data(), row.size()))
            return nullptr;
        unsigned char* target = picture.GetRowFromTop(y);
        for (std::size_t x = 0; x < row.size(); x += bytes) {
            std::uint32_t pixel = 0;
            // Put together from the lowest byte up, so that the masks fit whatever the byte order
            // of the machine.
            for (std::uint32_t i = 0; i < bytes; ++i)
                pixel |= std::uint32_t{row[x + i]} << 8 * i;
            for (std::size_t channel = 0; channel < pixelSize; ++channel)
                *target++ = GetChannel(pixel, masks[channel]);
        }
    }
    return picture.Finish();
}

// --- Files -----------------------------------------------------------------------------------------------------------

QRTPixelImage* ReadPicture(ImageInput& input)
{
    Header header;
    if (!input || !input.Read(header) || header.mark != Code("DDS "))
        return nullptr;
    PixelForm form = header.form;
    if (form.flags & PixelForm::HasCode && form.code == Code("DX10")) {
        SecondHeader second;
        const auto isMeant = [&](const auto& known) {
            return known.first <= second.number && second.number <= known.last;
        };
        // The second header stands between the first and the picture, so it must be read before
        // any pixels are.
        if (!input.Read(second))
            return nullptr;
        const auto found = std::ranges::find_if(NumberedForms, isMeant);
        if (found == std::end(NumberedForms))
            return nullptr;
        form = found->form;
    }
    constexpr std::uint32_t Most = std::numeric_limits<int>::max();
    // Larger numbers would not survive the casts to int below.
    if (header.width > Most || header.height > Most)
        return nullptr;
    const QRTPixelImageFormat blocks = GetBlockFormat(form);
    return blocks == QRTPixelsNone
               ? ReadPixels(input, header.width, header.height, form)
               : ReadBlocks(input, static_cast<int>(header.width), static_cast<int>(header.height), blocks);
}

// The flag tells a reader what size means: WriteBlocks gives that of the whole picture,
// WritePixels that of one row.
Header MakeHeader(int width, int height, std::uint32_t flag, std::size_t size, const PixelForm& form)
{
    Header header;
    header.flags = Header::Usual | flag;
    header.width = static_cast<std::uint32_t>(width);
    header.height = static_cast<std::uint32_t>(height);
    header.size = static_cast<std::uint32_t>(size);
    header.form = form;
    return header;
}

Coding WriteBlocks(std::FILE* file, const QRTPixelImage& image)
{
    // The distance of the format from QRTPixelsDXT1 is the index, so this order must follow that
    // of the formats.
    constexpr PixelForm Forms[] = {GetBlocks("DXT1"), GetBlocks("DXT1", PixelForm::HasAlpha), GetBlocks("DXT3"),
                                   GetBlocks("DXT5")};
    int width, height;
    image.GetSize(width, height);
    const QRTPixelImageFormat format = image.GetFormat();
    const unsigned char* const blocks = image.GetPixelsToRead();
    const std::size_t size = PixelBufferSize(width, height, format);
    if (!blocks || size == 0)
        return Coding::Failed;
    // Turned in a copy, since the image is only lent. Blocks whose lines are reversed already
    // start at the top and go out unchanged.
    std::vector<unsigned char> turned(blocks, blocks + size);
    if (image.GetDXTnLineProgression() == QRTLinesAsStored)
        TurnBlocks(turned.data(), width, height, format);
    const Header header = MakeHeader(width, height, Header::WholeSize, size, Forms[format - QRTPixelsDXT1]);
    // Results of writing are not looked at here: the stream remembers an error, and
    // SaveTextureIntoDDSFile asks for it at the end.
    std::fwrite(&header, sizeof header, 1, file);
    std::fwrite(turned.data(), 1, size, file);
    return Coding::Done;
}

/// Colours with blue first, which every reader knows.
Coding WritePixels(std::FILE* file, const QRTPixelImage& image)
{
    const PictureRows rows(image);
    if (!rows)
        return Coding::Failed;
    const QRTPixelImageFormat format = image.GetFormat();
    const Header header = MakeHeader(rows.GetWidth(), rows.GetHeight(), Header::RowSize, rows.GetRowSize(),
                                     format == QRTPixelsGrey  ? Grey
                                     : format == QRTPixelsRGB ? BlueFirst
                                                              : BlueFirstAndAlpha);
    std::fwrite(&header, sizeof header, 1, file);
    std::vector<unsigned char> row(rows.GetRowSize());
    // Stops at the first error instead of converting the remaining rows for nothing.
    for (int y = 0; y < rows.GetHeight() && !std::ferror(file); ++y) {
        const unsigned char* const pixels = rows.GetRowFromTop(y);
        if (format == QRTPixelsGrey)
            std::copy_n(pixels, row.size(), row.data());
        else if (format == QRTPixelsRGB)
            SwapRedAndBlue<RGBPixel>(pixels, row.data(), rows.GetWidth());
        else
            SwapRedAndBlue<RGBAPixel>(pixels, row.data(), rows.GetWidth());
        std::fwrite(row.data(), 1, row.size(), file);
    }
    return Coding::Done;
}

Coding WritePicture(std::FILE* file, const QRTPixelImage& image)
{
    constexpr CodedFormats Formats = {QRTPixelsGrey, QRTPixelsRGBA, QRTPixelsRGB, QRTPixelsRGBA, QRTPixelsGrey};
    const auto write = [&](const QRTPixelImage& coded) { return WritePixels(file, coded); };
    if (!HasBlockFormat(image.GetFormat()))
        return WriteInFormat(Formats, image, Coding::Failed, write);
    int width, height;
    image.GetSize(width, height);
    // Blocks can go out as they are if they start at the top already or if full rows allow turning
    // them. Others are unpacked and written as plain pixels with alpha.
    return height % Side == 0 || image.GetDXTnLineProgression() == QRTLinesReversed
               ? WriteBlocks(file, image)
               : WriteAs(QRTPixelsRGBA, image, Coding::Failed, write);
}

/// What the library holds between the two calls that read a file.
class CompoundTexture : public QRTBaseUnknown
{
    QRTDeclareClass(CompoundTexture, QRTBaseUnknown)
public:
    explicit CompoundTexture(QRTRef<QRTPixelImage> image) : _image(std::move(image)) {}
    QRTPixelImage* GetImage() const { return _image.Get(); }

private:
    // Holds the picture for as long as the texture lives, however often it is asked for.
    const QRTRef<QRTPixelImage> _image;
};

} // namespace

extern "C" {

QRTBaseUnknown* CreateTextureFromDDSFile(const char* path, std::int32_t)
{
    // Callers through the C interface can't handle exceptions, so one thrown while reading becomes
    // null.
    return WithoutExceptions<QRTBaseUnknown*>(nullptr, [&]() -> QRTBaseUnknown* {
        ImageInput input(path);
        auto image = QRTRef<QRTPixelImage>::Take(ReadPicture(input));
        return image ? new CompoundTexture(std::move(image)) : nullptr;
    });
}

QRTPixelImage* CreateSimpleTextureFromComplexOne(QRTBaseUnknown* texture)
{
    // The kind is checked before the cast, so null or another object gives null. The caller gets a
    // reference of its own, and the texture keeps the one it has.
    return texture && texture->IsAKindOf(CompoundTexture::MetaObject())
               ? QRTRef(static_cast<CompoundTexture*>(texture)->GetImage()).Detach()
               : nullptr;
}

std::int32_t SaveTextureIntoDDSFile(const char* path,
                                    const QRTTexturePixelImage* image) ///< 1 not closed, 2 not written
{
    if (!path || !image)
        return 2;
    QRTFileReplacement file(path);
    const Coding coding = WithoutExceptions(
        Coding::Failed, [&] { return file.GetFile() ? WritePicture(file.GetFile(), *image) : Coding::Failed; });
    // The coding is tested first: it is Failed when there is no file, and ferror must not be
    // called with null.
    if (coding != Coding::Done || std::ferror(file.GetFile()))
        return 2;
    // Finish is reached only after everything was written without an error; its own failure is the
    // 1.
    return SUCCEEDED(file.Finish()) ? 0 : 1;
}
}
