/*
 * Reads and writes TIFF through libtiff, which works on a stdio file opened elsewhere. DecodeTIFF
 * collects the header in a Layout, weighs the claimed size against the data and picks a way:
 * ReadRows when the stored rows already match a picture format, else ReadConverted, which lets
 * libtiff make RGBA. Two special cases change tags first and then use ReadConverted too. Meanwhile
 * NoteDamage may set a flag, and a picture read with it set is refused. EncodeTIFF sets the tags,
 * with a Palette for indexed codings, then writes the rows from the top and the directory last.
 */
#include "imagefiles/Coders.h"
#include "imagefiles/Orientation.h"
#include "imagefiles/Palette.h"

#include <span>
#include <tiffio.h>

namespace QRTInternal {

namespace {

struct CloseTIFF
{
    // This ends in the close callback given in OpenTIFF, which does nothing: the stdio file stays
    // open and belongs to whoever opened it.
    void operator()(TIFF* tiff) const { TIFFClose(tiff); }
};
using TIFFHandle = std::unique_ptr<TIFF, CloseTIFF>;

/// libtiff goes on without the parts of a header that a cut file has lost, colours among them, and with white or grey
/// where codes are damaged. This notes it. Faxes that came with errors (Group 3) still open.
int NoteDamage(TIFF*, void* damaged, const char* part, const char* format, va_list values)
{
    struct Mark
    {
        const char *part, *message; // as they begin; null: any part
    };
    // An empty message fits whatever the part says: any report from Fax4Decode counts as damage,
    // while one from Fax3Decode fits no line unless it begins with IO error.
    static constexpr Mark Marks[] = {{nullptr, "IO error"},
                                     {"Fax4Decode", ""},
                                     {"JPEGLib", "Corrupt JPEG data: bad"},
                                     {"JPEGLib", "Corrupt JPEG data: found marker"},
                                     {"JPEGLib", "Corrupt JPEG data: premature end"},
                                     {"JPEGLib", "Premature end of JPEG"}};
    // Longer messages are cut, which does no harm as only their beginnings are compared.
    char message[200];
    std::vsnprintf(message, sizeof message, format, values);
    const auto tellsDamage = [&](const Mark& mark) {
        return (!mark.part || std::string_view(part ? part : "") == mark.part) &&
               std::string_view(message).starts_with(mark.message);
    };
    // The pointer is null for those who pass no flag: counting pages, asking for LZW and writing.
    if (damaged && std::ranges::any_of(Marks, tellsDamage))
        *static_cast<bool*>(damaged) = true;
    // A result other than 0 also keeps libtiff from calling its global handlers.
    return 1; // nothing is printed
}

/// Opens a TIFF file within one that is open. libtiff asks for no more memory than pictures need.
TIFFHandle OpenTIFF(std::FILE* file, const char* mode, bool* damaged = nullptr)
{
    // 4 GiB for a single allocation; libtiff fails a larger one instead of trying it.
    constexpr tmsize_t MostMemory = tmsize_t(1) << 32;
    // With elements of one byte, fread returns the count of bytes, as libtiff expects; a short
    // count is how it learns of a cut file.
    static constexpr auto Read = [](thandle_t handle, void* target, tmsize_t count) -> tmsize_t {
        return std::fread(target, 1, count, static_cast<std::FILE*>(handle));
    };
    static constexpr auto Write = [](thandle_t handle, void* source, tmsize_t count) -> tmsize_t {
        return std::fwrite(source, 1, count, static_cast<std::FILE*>(handle));
    };
    // libtiff wants the new position back, but fseeko returns only success, hence the ftello. The
    // values of from are those of stdio.
    static constexpr auto Seek = [](thandle_t handle, toff_t position, int from) -> toff_t {
        auto* const file = static_cast<std::FILE*>(handle);
        return fseeko(file, static_cast<off_t>(position), from) == 0 ? ftello(file) : toff_t(-1);
    };
    static constexpr auto Size = [](thandle_t handle) -> toff_t {
        auto* const file = static_cast<std::FILE*>(handle);
        // Measuring moves the position, so it is remembered and put back; libtiff does not expect
        // that asking for the size changes where it reads.
        const off_t position = ftello(file);
        const off_t size = fseeko(file, 0, SEEK_END) == 0 ? ftello(file) : 0;
        fseeko(file, position, SEEK_SET);
        return size;
    };

    // libtiff copies the options while opening, so they may be freed on return. The damage flag is
    // kept as a pointer and has to live as long as the handle.
    const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(TIFFOpenOptionsAlloc(),
                                                                                   TIFFOpenOptionsFree);
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), MostMemory);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), NoteDamage, damaged);
    // The handler is set for warnings too, because libtiff passes on what libjpeg says of corrupt
    // data as warnings.
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), NoteDamage, damaged);
    // The two null pointers are the mapping callbacks: without them libtiff reads through Read and
    // Seek.
    return TIFFHandle(TIFFClientOpenExt(
        "image", mode, file, Read, Write, Seek, [](thandle_t) { return 0; }, Size, nullptr, nullptr, options.get()));
}

// T has to be the exact type libtiff uses for the tag, since the variadic call writes through the
// pointer unchecked. A tag that is absent and has no default gives 0.
template <class T>
T GetField(TIFF* tiff, std::uint32_t tag)
{
    T value = 0;
    TIFFGetFieldDefaulted(tiff, tag, &value);
    return value;
}

std::uint16_t GetAlphaKind(TIFF* tiff) ///< EXTRASAMPLE_UNSPECIFIED also without any
{
    std::uint16_t count = 0, *kinds = nullptr;
    // Only the first extra sample is looked at; a count of 0 leaves kinds null, so it is tested
    // first.
    TIFFGetFieldDefaulted(tiff, TIFFTAG_EXTRASAMPLES, &count, &kinds);
    return count > 0 ? kinds[0] : EXTRASAMPLE_UNSPECIFIED;
}

// A copy of the header as it stands at construction: tags set afterwards do not show here.
// DecodeTIFF therefore changes the orientation first.
struct Layout
{
    std::uint32_t width, height;
    std::uint16_t bits, samples, photometric, planes, coding, orientation, sampleKind;
    bool tiled;

    explicit Layout(TIFF* tiff)
        : width(GetField<std::uint32_t>(tiff, TIFFTAG_IMAGEWIDTH)),
          height(GetField<std::uint32_t>(tiff, TIFFTAG_IMAGELENGTH)),
          bits(GetField<std::uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE)),
          samples(GetField<std::uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL)),
          photometric(GetField<std::uint16_t>(tiff, TIFFTAG_PHOTOMETRIC)),
          planes(GetField<std::uint16_t>(tiff, TIFFTAG_PLANARCONFIG)),
          coding(GetField<std::uint16_t>(tiff, TIFFTAG_COMPRESSION)),
          orientation(GetField<std::uint16_t>(tiff, TIFFTAG_ORIENTATION)),
          sampleKind(GetField<std::uint16_t>(tiff, TIFFTAG_SAMPLEFORMAT)),
          tiled(TIFFIsTiled(tiff))
    {}

    // How many bytes of pixels one stored byte can yield at most, for CanHold to refuse sizes the
    // data cannot fill. In PackBits two bytes make a run of up to 128, hence 64.
    unsigned GetMostPacked() const
    {
        switch (coding) {
        case COMPRESSION_NONE:
            return 1;
        case COMPRESSION_PACKBITS:
            return 64;
        case COMPRESSION_JPEG:
            return 512;
        case COMPRESSION_DEFLATE:
        case COMPRESSION_ADOBE_DEFLATE:
            return 1032;
        default:
            return 1 << 15; // blank paper takes a bit a row
        }
    }

    // Checked before GetBitsPerPixel is used, which keeps the product small: 64 bits times 65535
    // samples is 4194240.
    static constexpr unsigned MostBits = 64;
    unsigned GetBitsPerPixel() const { return unsigned{bits} * samples; }

    bool HasIndicesWithAlpha() const { return photometric == PHOTOMETRIC_PALETTE && samples == 2 && bits == 8; }
    bool HasWideInks() const { return photometric == PHOTOMETRIC_SEPARATED && samples == 4 && bits == 16; }
    bool IsGrey() const { return photometric == PHOTOMETRIC_MINISBLACK || photometric == PHOTOMETRIC_MINISWHITE; }

    /// What the stored rows are when they can be taken as they stand; QRTPixelsNone when libtiff has to turn them.
    QRTPixelImageFormat GetPlainFormat(TIFF* tiff) const
    {
        // ReadRows can turn rows upside down but not mirror them, so only the two orientations
        // that begin at the left will do.
        const bool plain = !tiled && planes == PLANARCONFIG_CONTIG && sampleKind == SAMPLEFORMAT_UINT &&
                           (orientation == ORIENTATION_TOPLEFT || orientation == ORIENTATION_BOTLEFT);
        if (!plain)
            return QRTPixelsNone;
        if (IsGrey() && samples == 1)
            return bits == 1 ? QRTPixelsBilevel : bits == 8 ? QRTPixelsGrey : QRTPixelsNone;
        if (photometric != PHOTOMETRIC_RGB || bits != 8)
            return QRTPixelsNone;
        // Associated alpha means colours already multiplied, which have to be divided again; those
        // fall through to QRTPixelsNone and go to ReadConverted.
        if (samples == 4 && GetAlphaKind(tiff) != EXTRASAMPLE_ASSOCALPHA)
            return QRTPixelsRGBA;
        return samples == 3 ? QRTPixelsRGB : QRTPixelsNone;
    }
};

bool ReadRows(TIFF* tiff, const Layout& layout, NewPicture& picture, bool invert)
{
    // TIFFReadScanline writes a whole scanline of its own size, so a smaller row would be overrun.
    if (static_cast<std::size_t>(TIFFScanlineSize(tiff)) != picture.GetRowSize())
        return false;
    for (int y = 0; y < picture.GetHeight(); ++y) {
        const bool fromTop = layout.orientation == ORIENTATION_TOPLEFT;
        // Rows are read in file order, because packed strips can only be unpacked forward. The
        // target differs instead: GetRow counts from the bottom, where the first row of a BOTLEFT
        // file belongs.
        unsigned char* const row = fromTop ? picture.GetRowFromTop(y) : picture.GetRow(y);
        if (TIFFReadScanline(tiff, row, y) < 0)
            return false;
        // Flips single bits in bilevel rows and turns a grey of 8 bits into 255 minus its value.
        if (invert)
            std::transform(row, row + picture.GetRowSize(), row, [](unsigned char byte) { return ~byte; });
    }
    return true;
}

/// Everything else through libtiff's own conversion: palettes, tiles, planes, more bits, other colour spaces.
bool ReadConverted(TIFF* tiff, NewPicture& picture, QRTPixelImageFormat format)
{
    // libtiff multiplies colours with their alpha, which loses the clear ones, unless it is told that they come so.
    const std::uint16_t multiplied = EXTRASAMPLE_ASSOCALPHA;
    // Has to be asked before the tag is overwritten below, or colours that never were multiplied
    // would be divided.
    const bool divide = GetAlphaKind(tiff) == multiplied;
    if (format == QRTPixelsRGBA)
        TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &multiplied);
    const std::size_t count = std::size_t(picture.GetWidth()) * picture.GetHeight();
    // Zeroed, so that pixels libtiff leaves out are clear and not leftovers of memory. Without
    // memory the result is null, which ends in false below.
    const std::unique_ptr<std::uint32_t[]> raster(new (std::nothrow) std::uint32_t[count]());
    // libtiff refuses tiles as they stand unless they fill its buffer, and makes its own a little larger.
    std::vector<unsigned char> tile;
    const auto tileSize = TIFFIsTiled(tiff) ? static_cast<toff_t>(TIFFTileSize(tiff)) : 0;
    // A tile stored plain cannot be larger than the file, so a header that claims more gets no
    // buffer here. The buffer stays owned by tile; libtiff does not free it.
    if (tileSize > 0 && GetField<std::uint16_t>(tiff, TIFFTAG_COMPRESSION) == COMPRESSION_NONE &&
        tileSize <= TIFFGetSizeProc(tiff)(TIFFClientdata(tiff))) {
        tile.resize(tileSize);
        TIFFReadBufferSetup(tiff, tile.data(), static_cast<tmsize_t>(tile.size()));
    }
    if (!raster ||
        !TIFFReadRGBAImageOriented(tiff, picture.GetWidth(), picture.GetHeight(), raster.get(), ORIENTATION_BOTLEFT, 1))
        return false;
    // With alpha 128 a stored 64 becomes (64 * 255 + 64) / 128 = 128. Colours greater than their
    // alpha, which multiplying cannot produce, are held at 255, and alpha 0 gives 0 without a
    // division.
    const auto colour = [divide](std::uint32_t value, std::uint32_t alpha) {
        if (divide)
            value = alpha == 0 ? 0 : std::min((value * 255 + alpha / 2) / alpha, 255u);
        return static_cast<unsigned char>(value);
    };
    // One index runs through the whole picture from GetRow(0), which takes its rows to follow each
    // other without gaps.
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint32_t pixel = raster[i];
        const std::uint32_t red = TIFFGetR(pixel), green = TIFFGetG(pixel), blue = TIFFGetB(pixel),
                            alpha = TIFFGetA(pixel);
        // Greys come out of libtiff with three equal channels, so red will do.
        if (format == QRTPixelsGrey)
            picture.GetRow(0)[i] = static_cast<unsigned char>(red);
        else if (format == QRTPixelsRGB)
            AsPixels<RGBPixel>(picture.GetRow(0))[i] = {
                static_cast<unsigned char>(red), static_cast<unsigned char>(green), static_cast<unsigned char>(blue)};
        else
            AsPixels<RGBAPixel>(picture.GetRow(0))[i] = {colour(red, alpha), colour(green, alpha), colour(blue, alpha),
                                                         static_cast<unsigned char>(alpha)};
    }
    return true;
}

/// libtiff leaves out the alpha beside indices, but not the one beside greys: the indices are read as such.
bool ReadIndicesWithAlpha(TIFF* tiff, NewPicture& picture)
{
    const std::uint16_t* channels[3] = {};
    // The tables belong to libtiff. They have 256 entries because HasIndicesWithAlpha asks for 8
    // bits.
    if (!TIFFGetField(tiff, TIFFTAG_COLORMAP, &channels[0], &channels[1], &channels[2]))
        return false;
    constexpr int ColourCount = 256;
    // A single entry above 255 shows that the table has 16 bits, where 65280 becomes 255;
    // otherwise the values are taken as they are.
    const bool isWide = std::ranges::any_of(channels, [](const std::uint16_t* channel) {
        return std::any_of(channel, channel + ColourCount, [](unsigned value) { return value > 255; });
    });
    std::array<RGBPixel, ColourCount> colours;
    for (int i = 0; i < ColourCount; ++i) {
        const auto get = [&](int channel) {
            return static_cast<unsigned char>(channels[channel][i] >> (isWide ? 8 : 0)); // old programs wrote 8 bits
        };
        colours[i] = {get(0), get(1), get(2)};
    }
    const std::uint16_t plainAlpha = EXTRASAMPLE_UNASSALPHA;
    // Named as plain alpha so that ReadConverted does not divide: dividing, like multiplying,
    // would turn the indices into other indices.
    TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &plainAlpha);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
    if (!ReadConverted(tiff, picture, QRTPixelsRGBA))
        return false;
    const std::span pixels(AsPixels<RGBAPixel>(picture.GetRow(0)),
                           std::size_t(picture.GetWidth()) * picture.GetHeight());
    for (RGBAPixel& pixel : pixels) {
        // As greys with 0 for black the indices pass unchanged, and red holds one; the alpha read
        // beside it is kept.
        const RGBPixel colour = colours[pixel.red];
        pixel = {colour.red, colour.green, colour.blue, pixel.alpha};
    }
    return true;
}

/// libtiff turns inks of 8 bits into colours, but not those of 16: they are read as if they were colours with alpha.
bool ReadWideInks(TIFF* tiff, NewPicture& picture)
{
    // Holds the four inks in the places of red, green, blue and alpha until InksToColours has
    // turned them row by row.
    NewPicture inks(picture.GetWidth(), picture.GetHeight(), QRTPixelsRGBA);
    // Other ink sets have no fixed meaning for their four samples and are refused; a file without
    // the tag counts as CMYK.
    if (!inks || GetField<std::uint16_t>(tiff, TIFFTAG_INKSET) != INKSET_CMYK)
        return false;
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    if (!ReadConverted(tiff, inks, QRTPixelsRGBA))
        return false;
    for (int y = 0; y < picture.GetHeight(); ++y)
        InksToColours(inks.GetRow(y), picture.GetRow(y), picture.GetWidth(), false);
    return true;
}

double PixelSize(TIFF* tiff, std::uint32_t tag) ///< mm; 0 unknown
{
    float dots = 0;
    // Written as a negation so that a NaN is refused along with 0 and negative values.
    if (!TIFFGetField(tiff, tag, &dots) || !(dots > 0))
        return 0;
    const auto unit = GetField<std::uint16_t>(tiff, TIFFTAG_RESOLUTIONUNIT);
    // 300 dots an inch give 0.0847 mm. A resolution without a unit tells only the proportions, so
    // it counts as unknown.
    return unit == RESUNIT_INCH ? 25.4 / dots : unit == RESUNIT_CENTIMETER ? 10 / dots : 0;
}

void SetColours(TIFF* tiff, const std::vector<RGBPixel>& colours)
{
    // Unused entries stay black. libtiff reads as many as the bits of a sample can number, 256 for
    // 8 bits, so TIFFTAG_BITSPERSAMPLE has to be set before this is called.
    std::array<std::uint16_t, 256> channels[3] = {};
    for (std::size_t i = 0; i < colours.size(); ++i) { // 16 bits each
        // 257 spreads 8 bits over the full range: 255 becomes 65535 and 128 becomes 32896, whose
        // upper byte is 128 again.
        channels[0][i] = colours[i].red * 257;
        channels[1][i] = colours[i].green * 257;
        channels[2][i] = colours[i].blue * 257;
    }
    TIFFSetField(tiff, TIFFTAG_COLORMAP, channels[0].data(), channels[1].data(), channels[2].data());
}

} // namespace

QRTPixelImage* DecodeTIFF(ImageInput& input, int page)
{
    // Declared before the handle, so that it is still there when closing reports something.
    bool damaged = false;
    const TIFFHandle tiff = OpenTIFF(input.GetFile(), "r", &damaged);
    if (!tiff || page < 0 || (page > 0 && !TIFFSetDirectory(tiff.get(), page)))
        return nullptr;
    const auto orientation = GetField<std::uint16_t>(tiff.get(), TIFFTAG_ORIENTATION);
    // The orientations 5 to 8 swap width and height. Their pixels are read as if they stood
    // upright, and SetUpright turns them at the end.
    const bool lying = orientation > ORIENTATION_BOTLEFT;
    if (lying) // libtiff would mirror it
        TIFFSetField(tiff.get(), TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
    const Layout layout(tiff.get());
    // A size that the data cannot hold is refused here, before memory is taken for the picture.
    if (layout.coding == COMPRESSION_LZW || layout.samples == 0 || layout.bits > Layout::MostBits ||
        !input.CanHold(layout.width, layout.height, layout.GetBitsPerPixel(), layout.GetMostPacked()))
        return nullptr;

    const QRTPixelImageFormat plain = layout.GetPlainFormat(tiff.get());
    const bool grey = layout.IsGrey() && layout.samples == 1;
    // Greys with two samples and colours with four carry alpha in the last one. Separated inks are
    // left out: their fourth sample is black.
    const bool alpha = layout.HasIndicesWithAlpha() ||
                       (layout.samples == (layout.IsGrey() ? 2 : 4) && layout.photometric != PHOTOMETRIC_SEPARATED);
    const QRTPixelImageFormat converted = grey ? QRTPixelsGrey : alpha ? QRTPixelsRGBA : QRTPixelsRGB;
    NewPicture picture(layout.width, layout.height, plain != QRTPixelsNone ? plain : converted);
    if (!picture)
        return nullptr;
    // Used by ReadRows alone. Bilevel pictures have black as 1 and greys have it as 0, so opposite
    // kinds of files need turning; libtiff's conversion sees to it by itself.
    const bool invert = plain == QRTPixelsBilevel ? layout.photometric == PHOTOMETRIC_MINISBLACK
                                                  : layout.photometric == PHOTOMETRIC_MINISWHITE;
    const bool isRead = plain != QRTPixelsNone         ? ReadRows(tiff.get(), layout, picture, invert)
                        : layout.HasIndicesWithAlpha() ? ReadIndicesWithAlpha(tiff.get(), picture)
                        : layout.HasWideInks()         ? ReadWideInks(tiff.get(), picture)
                                                       : ReadConverted(tiff.get(), picture, converted);
    if (!isRead)
        return nullptr;
    // Asked only after reading, because libtiff may report damage and still return rows as read.
    if (damaged)
        return nullptr;
    auto image = QRTRef<QRTPixelImage>::Take(
        picture.Finish(PixelSize(tiff.get(), TIFFTAG_XRESOLUTION), PixelSize(tiff.get(), TIFFTAG_YRESOLUTION)));
    // Orientations 1 to 4 are already dealt with, by the order of rows in ReadRows or by libtiff,
    // and must not be applied twice.
    return SetUpright(std::move(image), lying ? orientation : Upright);
}

int CountTIFFPages(ImageInput& input)
{
    const TIFFHandle tiff = OpenTIFF(input.GetFile(), "r");
    return tiff ? static_cast<int>(TIFFNumberOfDirectories(tiff.get())) : 0;
}

bool HasTIFFLZW(ImageInput& input)
{
    const TIFFHandle tiff = OpenTIFF(input.GetFile(), "r");
    // Looks at the first page only, as the file is opened there.
    return tiff && GetField<std::uint16_t>(tiff.get(), TIFFTAG_COMPRESSION) == COMPRESSION_LZW;
}

Coding EncodeTIFF(std::FILE* file, const QRTPixelImage& image, TIFFCoding coding)
{
    constexpr CodedFormats Formats = {QRTPixelsGrey, QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGBA, QRTPixelsBilevel};
    // A palette has no alpha, so the fourth entry is RGB where the other table has RGBA.
    constexpr CodedFormats IndexedFormats = {QRTPixelsGrey, QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGB,
                                             QRTPixelsBilevel};
    const bool indexed = coding == TIFFCoding::Indexed || coding == TIFFCoding::IndexedPackBits;
    return WriteInFormat(indexed ? IndexedFormats : Formats, image, Coding::Failed, [&](const QRTPixelImage& coded) {
        const PictureRows rows(coded);
        constexpr std::uint64_t MostBytes = std::numeric_limits<std::uint32_t>::max(); // that places in a file count
        // Rows stored plain have a known size: 40000 by 40000 pixels of RGB take 4800000000 bytes
        // and are refused before anything is written.
        if (coding == TIFFCoding::Plain && std::uint64_t{rows.GetRowSize()} * rows.GetHeight() > MostBytes)
            return Coding::TooLarge;
        const TIFFHandle tiff = rows ? OpenTIFF(file, "w") : nullptr;
        if (!tiff)
            return Coding::Failed;
        // A row of 3000 bytes makes strips of 87 rows. A row longer than a strip would make 0,
        // which the clamp below raises to 1.
        constexpr std::size_t StripSize = 1 << 18; // bytes; libtiff's own 8192 mean a call for each row
        const QRTPixelImageFormat format = coded.GetFormat();
        const bool packed = coding == TIFFCoding::PackBits || coding == TIFFCoding::IndexedPackBits;
        // The value goes on with its own type into a variadic call, so it has to suit the tag. The
        // layout tags have to be set before the first row is written, when libtiff fixes them.
        const auto set = [&](std::uint32_t tag, auto value) { TIFFSetField(tiff.get(), tag, value); };
        set(TIFFTAG_IMAGEWIDTH, rows.GetWidth());
        set(TIFFTAG_IMAGELENGTH, rows.GetHeight());
        set(TIFFTAG_BITSPERSAMPLE, format == QRTPixelsBilevel ? 1 : 8);
        set(TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        set(TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
        set(TIFFTAG_COMPRESSION, coding == TIFFCoding::Group4 && format == QRTPixelsBilevel ? COMPRESSION_CCITTFAX4
                                 : packed                                                   ? COMPRESSION_PACKBITS
                                                                                            : COMPRESSION_NONE);
        set(TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
        set(TIFFTAG_XRESOLUTION, DotsPer(25.4, image.GetXPixelSize()));
        set(TIFFTAG_YRESOLUTION, DotsPer(25.4, image.GetYPixelSize()));

        std::unique_ptr<Palette> palette;
        std::vector<unsigned char> indices;
        if (format == QRTPixelsRGB && indexed) {
            // The pixels are taken as one run from GetRow(0); which row comes first makes no
            // difference to the colours.
            const auto* const pixels = AsPixels<RGBPixel>(rows.GetRow(0));
            palette = std::make_unique<Palette>(std::span(pixels, std::size_t(rows.GetWidth()) * rows.GetHeight()));
            indices.resize(rows.GetWidth());
            set(TIFFTAG_SAMPLESPERPIXEL, 1);
            set(TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_PALETTE);
            SetColours(tiff.get(), palette->GetColours());
        } else if (format == QRTPixelsRGB || format == QRTPixelsRGBA) {
            const std::uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
            set(TIFFTAG_SAMPLESPERPIXEL, static_cast<int>(PixelSize(format)));
            set(TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
            // Comes after the samples per pixel, since libtiff checks the count of extra samples
            // against them. The colours are not multiplied, and this kind of alpha says so.
            if (format == QRTPixelsRGBA)
                TIFFSetField(tiff.get(), TIFFTAG_EXTRASAMPLES, 1, &alpha);
        } else {
            set(TIFFTAG_SAMPLESPERPIXEL, 1);
            set(TIFFTAG_PHOTOMETRIC, format == QRTPixelsBilevel ? PHOTOMETRIC_MINISWHITE : PHOTOMETRIC_MINISBLACK);
        }
        set(TIFFTAG_ROWSPERSTRIP, std::clamp<int>(StripSize / rows.GetRowSize(), 1, rows.GetHeight()));

        for (int y = 0; y < rows.GetHeight(); ++y) {
            const unsigned char* row = rows.GetRowFromTop(y);
            if (palette) {
                // The pixels looked up are the very ones the palette was made from, as GetIndex
                // needs; indices is reused for one row after another.
                std::transform(AsPixels<RGBPixel>(row), AsPixels<RGBPixel>(row) + rows.GetWidth(), indices.begin(),
                               [&](RGBPixel pixel) { return palette->GetIndex(pixel); });
                row = indices.data();
            }
            if (TIFFWriteScanline(tiff.get(), const_cast<unsigned char*>(row), y) < 0)
                return Coding::Failed;
        }
        // Written here so that a failure can be reported; left to closing the handle, it would go
        // unnoticed.
        return TIFFWriteDirectory(tiff.get()) == 1 ? Coding::Done : Coding::Failed;
    });
}

} // namespace QRTInternal
