/*
 * Reads and writes Targa pictures. The header is turned into plain numbers first and refused when
 * its values do not fit together or the input cannot hold the picture. Decoding then skips the
 * text, reads the palette and takes the pixels row by row, unpacking runs on the way, into a grey,
 * RGB or RGBA picture. Encoding writes neither runs nor a palette and goes from the top row down.
 * The format has no signature at its start, so recognising a file rests on the same header check
 * as decoding it.
 */
#include "imagefiles/Coders.h"

#include <span>

namespace QRTInternal {

namespace {

enum Kind { Indexed = 1, Colours = 2, Grey = 3, Runs = 8 }; // Runs is a bit beside the others
enum Flag { AlphaBits = 0x0F, FromRight = 0x10, FromTop = 0x20 };

// Read and written as one block of bytes, so the order and sizes of the members are those in the
// file and must not change.
struct StoredHeader
{
    std::uint8_t textSize = 0, hasColours = 0, kind = 0;
    Little16 firstColour, colourCount;
    std::uint8_t colourBits = 0;
    Little16 left, bottom, width, height;
    std::uint8_t bits = 0, flags = 0;
};

struct Header
{
    unsigned textSize, kind, firstColour, colourCount, colourBits, width, height, bits, alphaBits;
    bool hasColours, runs, fromRight, fromTop;

    bool Read(ImageInput& input)
    {
        StoredHeader stored;
        if (!input.Read(stored))
            return false;
        textSize = stored.textSize;
        hasColours = stored.hasColours == 1;
        // The bit for runs is split off here, so a stored 10 becomes Colours with runs and later
        // code compares the kind alone.
        kind = stored.kind & ~Runs;
        runs = stored.kind & Runs;
        firstColour = stored.firstColour;
        colourCount = stored.colourCount;
        colourBits = stored.colourBits;
        width = stored.width;
        height = stored.height;
        bits = stored.bits;
        alphaBits = stored.flags & AlphaBits;
        fromRight = stored.flags & FromRight;
        fromTop = stored.flags & FromTop;
        // The check comes last because IsPossible works on the fields just set. A stored
        // hasColours of 2 or more is refused here, since the field above would only show it as
        // false.
        return stored.hasColours <= 1 && IsPossible(input);
    }

private:
    static bool IsColourSize(unsigned bits) { return bits == 15 || bits == 16 || bits == 24 || bits == 32; }

    bool IsPossible(const ImageInput& input) const
    {
        // A head byte and a single pixel can stand for 128 pixels, so a short input may rightly
        // hold a large picture. Without runs the factor is 1.
        constexpr unsigned MostPacked = 128;
        // Any other kind ends in the last branch and fails. An index must have 8 bits, so it
        // cannot reach beyond the 256 entries of the palette in DecodeTarga.
        const bool fits = kind == Indexed   ? hasColours && bits == 8 && IsColourSize(colourBits)
                          : kind == Colours ? IsColourSize(bits)
                                            : kind == Grey && (bits == 8 || bits == 16);
        return fits && (!hasColours || IsColourSize(colourBits)) &&
               input.CanHold(width, height, bits, runs ? MostPacked : 1);
    }
};

RGBAPixel GetColour(const unsigned char* bytes, unsigned bits) ///< blue first; or 5 bits for each, blue lowest
{
    if (bits >= 24)
        return {bytes[2], bytes[1], bytes[0], bits == 32 ? bytes[3] : static_cast<unsigned char>(255)};
    const unsigned pixel = Little16::Read(bytes);
    // Stretches 0 to 31 over 0 to 255: 31 gives 255, and 16 gives 4080 / 31 = 131. The top bit of
    // a 16-bit pixel is not used, so 0x7C00 and 0xFC00 are both pure red.
    const auto channel = [pixel](int shift) { return static_cast<unsigned char>((pixel >> shift & 31) * 255 / 31); };
    return {channel(10), channel(5), channel(0), 255};
}

/// The stored pixels one after the other. Runs may go on in the next row.
class Pixels
{
public:
    Pixels(ImageInput& input, const Header& header)
        : _input(input), _runs(header.runs), _size((header.bits + 7) / 8), _left(0)
    {}

    // Fills the target from as many runs as it takes. The rest of a run stays in _left for the
    // next call: at a width of 100, a repeated run of 128 fills one row and leaves 28 pixels for
    // the next. Rows must therefore be read in order through the same object.
    bool Read(unsigned char* target, unsigned count)
    {
        if (!_runs)
            return _input.Read(target, std::size_t(count) * _size);
        while (count > 0) {
            if (_left == 0 && !StartRun())
                return false;
            const unsigned part = std::min(count, _left);
            // Separate pixels go straight from the input to the target. A repeated one was already
            // read by StartRun and is only copied below.
            if (!_repeats && !_input.Read(target, std::size_t(part) * _size))
                return false;
            for (unsigned i = 0; _repeats && i < part; ++i)
                std::memcpy(target + i * _size, _pixel, _size);
            target += part * _size;
            count -= part;
            _left -= part;
        }
        return true;
    }

private:
    bool StartRun()
    {
        unsigned char head;
        if (!_input.Read(&head, 1))
            return false;
        // The low seven bits hold the length less one, so a run is never empty and the loop in
        // Read always moves on. 0x83 means one pixel four times, 0x03 means four separate pixels.
        _left = (head & 127) + 1;
        _repeats = head & 128;
        return !_repeats || _input.Read(_pixel, _size);
    }

    ImageInput& _input;
    const bool _runs;
    const unsigned _size;
    unsigned _left;
    bool _repeats = false;
    // Holds the longest pixel that the header check lets through, 32 bits.
    unsigned char _pixel[4];
};

/// Many programs forget to count the bits of alpha that they write. Others write the byte without a meaning: then it is
/// the same everywhere.
bool TellsTransparency(const QRTPixelImage& image)
{
    int width, height;
    image.GetSize(width, height);
    const std::span pixels(AsPixels<RGBAPixel>(image.GetPixelsToRead()), std::size_t(width) * height);
    // Comparing with the first pixel is enough to find a difference. Without pixels the comparison
    // never runs and the answer is false.
    return std::ranges::any_of(pixels, [&](RGBAPixel pixel) { return pixel.alpha != pixels[0].alpha; });
}

} // namespace

// Leaves the input behind the header. DecodeTarga reads the header from where the input stands, so
// the input must be set back to the start in between.
bool IsTarga(ImageInput& input)
{
    Header header;
    return input.Seek(0) && header.Read(input);
}

QRTPixelImage* DecodeTarga(ImageInput& input)
{
    Header header;
    if (!header.Read(input) || !input.Seek(sizeof(StoredHeader) + header.textSize))
        return nullptr;

    std::array<RGBPixel, 256> palette = {};
    // The entries are read even if the pixels are no indices, because the pixels lie behind them.
    // With firstColour 16 the first entry lands in place 16; entries beyond 255 are read but
    // dropped, and places without an entry stay black.
    for (unsigned i = 0; header.hasColours && i < header.colourCount; ++i) {
        unsigned char entry[4];
        if (!input.Read(entry, (header.colourBits + 7) / 8))
            return nullptr;
        const RGBAPixel colour = GetColour(entry, header.colourBits);
        if (header.firstColour + i < palette.size())
            palette[header.firstColour + i] = {colour.red, colour.green, colour.blue};
    }

    const unsigned pixelSize = (header.bits + 7) / 8;
    const bool greyAlpha = header.kind == Grey && pixelSize == 2;
    // Alpha is kept only where it has a byte of its own: in 32-bit colours and in grey pixels of
    // two bytes. The alpha of palette entries is dropped.
    const bool alpha = greyAlpha || (header.kind == Colours && pixelSize == 4);
    const QRTPixelImageFormat format = alpha ? QRTPixelsRGBA : header.kind == Grey ? QRTPixelsGrey : QRTPixelsRGB;
    NewPicture picture(header.width, header.height, format);
    // Four bytes for each pixel are enough for every size of pixel that can be stored.
    std::vector<unsigned char> row(std::size_t(4) * header.width);
    if (!picture)
        return nullptr;
    Pixels pixels(input, header);
    for (int y = 0; y < picture.GetHeight(); ++y) {
        if (!pixels.Read(row.data(), header.width))
            return nullptr;
        unsigned char* const target = header.fromTop ? picture.GetRowFromTop(y) : picture.GetRow(y);
        if (greyAlpha)
            std::transform(AsPixels<GreyAlphaPixel>(row.data()), AsPixels<GreyAlphaPixel>(row.data()) + header.width,
                           AsPixels<RGBAPixel>(target), [](GreyAlphaPixel pixel) {
                               return RGBAPixel{pixel.grey, pixel.grey, pixel.grey, pixel.alpha};
                           });
        else if (header.kind == Grey)
            std::copy_n(row.data(), header.width, target);
        else if (header.kind == Indexed)
            std::transform(row.begin(), row.begin() + header.width, AsPixels<RGBPixel>(target),
                           [&](unsigned char index) { return palette[index]; });
        else if (alpha)
            SwapRedAndBlue<RGBAPixel>(row.data(), target, picture.GetWidth());
        else if (pixelSize == 3)
            SwapRedAndBlue<RGBPixel>(row.data(), target, picture.GetWidth());
        else
            for (unsigned x = 0; x < header.width; ++x) {
                const RGBAPixel colour = GetColour(row.data() + x * pixelSize, header.bits);
                AsPixels<RGBPixel>(target)[x] = {colour.red, colour.green, colour.blue};
            }
        // Mirrored after the conversion, in the type of the finished pixels, so that the bytes of
        // a pixel stay together.
        if (header.fromRight)
            WithPixelType(format, [&](auto pixel) {
                auto* const first = AsPixels<decltype(pixel)>(target);
                std::reverse(first, first + header.width);
            });
    }
    auto image = QRTRef<QRTPixelImage>::Take(picture.Finish());
    // If the header counts no alpha bits and alpha is the same everywhere, it is dropped;
    // otherwise a picture with alpha 0 throughout would be invisible. A header that does count
    // them is believed, even if alpha is uniform.
    if (image && alpha && header.alphaBits == 0 && !TellsTransparency(*image))
        image->ChangeFormat(QRTPixelsRGB);
    return image.Detach();
}

Coding EncodeTarga(std::FILE* file, const QRTPixelImage& image)
{
    constexpr CodedFormats Formats = {QRTPixelsGrey, QRTPixelsRGBA, QRTPixelsRGB, QRTPixelsRGBA, QRTPixelsGrey};
    constexpr char Footer[] = "\0\0\0\0\0\0\0\0TRUEVISION-XFILE."; // with the zero behind it
    constexpr int MostPixels = 0xFFFF;
    return WriteInFormat(Formats, image, Coding::Failed, [&](const QRTPixelImage& coded) {
        const PictureRows rows(coded);
        if (!rows)
            return Coding::Failed;
        // Width and height have 16 bits in the header, so 65535 still fits and 65536 is refused
        // before anything is written.
        if (std::max(rows.GetWidth(), rows.GetHeight()) > MostPixels)
            return Coding::TooLarge;
        const QRTPixelImageFormat format = coded.GetFormat();
        // What is not set below stays zero: no text and no palette, so the rows follow directly
        // behind the header.
        StoredHeader header;
        header.kind = format == QRTPixelsGrey ? Grey : Colours;
        header.width = static_cast<std::uint16_t>(rows.GetWidth());
        header.height = static_cast<std::uint16_t>(rows.GetHeight());
        header.bits = static_cast<std::uint8_t>(coded.GetBitsPerPixel());
        // RGBA gives 0x28. The 8 counts the alpha bits, which makes DecodeTarga keep the alpha
        // even if it is the same in all pixels.
        header.flags = FromTop | (format == QRTPixelsRGBA ? 8 : 0); // some viewers know no other order
        std::fwrite(&header, sizeof header, 1, file);

        std::vector<unsigned char> row(rows.GetRowSize());
        for (int y = 0; y < rows.GetHeight() && !std::ferror(file); ++y) {
            if (format == QRTPixelsRGBA)
                SwapRedAndBlue<RGBAPixel>(rows.GetRowFromTop(y), row.data(), rows.GetWidth());
            else if (format == QRTPixelsRGB)
                SwapRedAndBlue<RGBPixel>(rows.GetRowFromTop(y), row.data(), rows.GetWidth());
            else
                std::copy_n(rows.GetRowFromTop(y), row.size(), row.data());
            std::fwrite(row.data(), 1, row.size(), file);
        }
        // Eight zeros, 17 characters and the closing zero make 26 bytes.
        std::fwrite(Footer, 1, sizeof Footer, file);
        return Coding::Done;
    });
}

} // namespace QRTInternal
