/*
 * Reads and writes BMP pictures. Decoding takes the header first, which settles size, bits,
 * packing and channels, and checks that the data can hold such a picture before memory is asked
 * for. Pixels of more than 8 bits then go through channel masks or a swap of red and blue, the
 * others through a palette, and pure black and white stays as bits. The steps share one stream, so
 * each seeks to its place or goes on where the step before left it. Encoding writes the headers, a
 * grey palette where needed and padded rows, the lowest first.
 */
#include "imagefiles/Coders.h"

#include <bit>

namespace QRTInternal {

namespace {

// Such records are read or written as raw bytes, so the order and size of their fields are the
// file's layout: 14 bytes here, 12 and 40 for the two info headers.
struct FileHeader
{
    char mark[2] = {'B', 'M'};
    Little32 fileSize, reserved, pixelsAt;
};

/// Old files have the first of these, all others the second. Both begin with their size.
struct OldInfoHeader
{
    Little32 size;
    Little16 width, height, planes, bits;
};
struct InfoHeader
{
    Little32 size, width, height; // below 0: from the top
    Little16 planes, bits;
    Little32 packing, pixelsSize, xDots, yDots, colours, importantColours;
};

// The number comes straight from the file, so a variable of this type may hold one without a name
// here; ChooseChannels refuses those.
enum class Packing : std::uint32_t { None = 0, Runs8 = 1, Runs4 = 2, Masks = 3, MasksWithAlpha = 6 };

/// One colour within a pixel of 16 or 32 bits.
class Channel
{
public:
    Channel() = default;
    // The mask 0x7C00 gives a shift of 10 and a most of 31. For a mask of 0 the count would be 32,
    // and shifting 32 bits by that is undefined, so the shift stays 0.
    explicit Channel(std::uint32_t mask) : _mask(mask), _shift(mask ? std::countr_zero(mask) : 0), _most(mask >> _shift)
    {}
    explicit operator bool() const { return _mask != 0; }
    unsigned char Get(std::uint32_t pixel) const
    {
        const std::uint32_t value = (pixel & _mask) >> _shift;
        // Stretches the value to 0 to 255: with a most of 31, 16 becomes 16 * 255 / 31 = 131. The
        // product needs 64 bits because a mask may be up to 32 bits wide.
        return static_cast<unsigned char>(_most == 255 ? value : std::uint64_t(value) * 255 / std::max(_most, 1u));
    }

private:
    std::uint32_t _mask = 0, _shift = 0, _most = 0;
};

class BMPReader
{
public:
    explicit BMPReader(ImageInput& input) : _input(input) {}

    QRTPixelImage* Decode()
    {
        if (!ReadHeader())
            return nullptr;
        const bool runs = _packing == Packing::Runs8 || _packing == Packing::Runs4;
        constexpr unsigned MostPacked = 255; // two bytes say up to 255 pixels again
        // This also refuses a width or height of 0 and more than 2^32 - 1 pixels, which bounds the
        // buffers allocated later.
        if (!_input.CanHold(_width, _height, _bits, runs ? MostPacked : 1))
            return nullptr;
        return _bits > 8 ? DecodeColours() : DecodeIndices(runs);
    }

private:
    using Palette = std::array<RGBPixel, 256>;

    bool ReadHeader()
    {
        FileHeader file;
        OldInfoHeader old;
        if (!_input.Read(file) || !_input.Read(old) || file.mark[0] != 'B' || file.mark[1] != 'M')
            return false;
        _pixelsAt = file.pixelsAt;
        _headerSize = old.size;
        // Old headers say nothing of packing, direction, dots or number of colours, so those
        // fields keep their defaults.
        if (_headerSize == sizeof(OldInfoHeader)) {
            _width = old.width;
            _height = old.height;
            _bits = old.bits;
            return ChooseChannels();
        }
        InfoHeader info;
        // The longer header is read again from its start, since its width and height are wider.
        // Sizes above 40 pass too; the stream then stands at byte 54, where ChooseChannels reads
        // the masks.
        if (_headerSize < sizeof info || !_input.Seek(sizeof file) || !_input.Read(info))
            return false;
        _fromTop = static_cast<std::int32_t>(info.height) < 0;
        _width = info.width;
        // A height of -5 is stored as 0xFFFFFFFB, and 0 minus that is 5 in unsigned arithmetic,
        // which is defined even for the lowest number.
        _height = _fromTop ? 0 - info.height : std::uint32_t{info.height};
        _bits = info.bits;
        _packing = static_cast<Packing>(std::uint32_t{info.packing});
        _xDots = info.xDots;
        _yDots = info.yDots;
        _colours = info.colours;
        return ChooseChannels();
    }

    bool ChooseChannels() ///< with what follows the header
    {
        Little32 masks[4];
        constexpr std::uint32_t Masks16[] = {0x7C00, 0x03E0, 0x001F}, Masks32[] = {0xFF0000, 0x00FF00, 0x0000FF};
        constexpr unsigned SizeWithAlpha = 56; // headers from this size on have a fourth mask
        switch (_packing) {
        case Packing::None:
            for (int i = 0; i < 3; ++i)
                _channels[i] = Channel(_bits == 16 ? Masks16[i] : Masks32[i]);
            return _bits == 1 || _bits == 4 || _bits == 8 || _bits == 16 || _bits == 24 || _bits == 32;
        case Packing::Runs8:
            return _bits == 8 && !_fromTop;
        case Packing::Runs4:
            return _bits == 4 && !_fromTop;
        case Packing::Masks:
        case Packing::MasksWithAlpha:
            // Missing bytes read as 0, so a missing colour mask fails the test below. Behind a
            // header of 40 bytes the fourth number may already be other data, so it counts only
            // where the header size or the packing announces it.
            _input.Read(masks); // the last one may not be there
            for (int i = 0; i < 3; ++i)
                _channels[i] = Channel(masks[i]);
            if (_headerSize >= SizeWithAlpha || _packing == Packing::MasksWithAlpha)
                _channels[3] = Channel(masks[3]);
            return (_bits == 16 || _bits == 32) && _channels[0] && _channels[1] && _channels[2];
        }
        return false;
    }

    unsigned char* GetRow(NewPicture& picture, int y) const
    {
        // Here y counts rows in the order of the file.
        return _fromTop ? picture.GetRowFromTop(y) : picture.GetRow(y);
    }

    QRTPixelImage* Finish(NewPicture& picture) const
    {
        // Files keep dots per metre, images mm per pixel: 4000 dots become 0.25 mm.
        return picture.Finish(_xDots ? 1000.0 / _xDots : 0, _yDots ? 1000.0 / _yDots : 0);
    }

    // Stored rows fill whole groups of 4 bytes: 5 pixels of 24 bits are 120 bits, and (120 + 31) /
    // 32 * 4 = 16 bytes.
    std::size_t GetStoredRowSize() const { return (std::size_t(_width) * _bits + 31) / 32 * 4; }

    QRTPixelImage* DecodeColours()
    {
        NewPicture picture(_width, _height, _channels[3] ? QRTPixelsRGBA : QRTPixelsRGB);
        std::vector<unsigned char> row(GetStoredRowSize());
        if (!picture || !_input.Seek(_pixelsAt))
            return nullptr;
        for (int y = 0; y < picture.GetHeight(); ++y) {
            if (!_input.Read(row.data(), row.size()))
                return nullptr;
            unsigned char* const target = GetRow(picture, y);
            if (_bits == 24)
                SwapRedAndBlue<RGBPixel>(row.data(), target, picture.GetWidth());
            else if (_channels[3])
                TakeChannels<4>(row.data(), target);
            else
                TakeChannels<3>(row.data(), target);
        }
        return Finish(picture);
    }

    // Writes Count bytes per pixel without gaps, so Count must match the format that DecodeColours
    // chose for the picture.
    template <int Count>
    void TakeChannels(const unsigned char* row, unsigned char* target) const
    {
        for (std::uint32_t x = 0; x < _width; ++x) {
            const std::uint32_t pixel = _bits == 16 ? Little16::Read(row + 2 * x) : Little32::Read(row + 4 * x);
            for (int i = 0; i < Count; ++i)
                *target++ = _channels[i].Get(pixel);
        }
    }

    bool ReadPalette(Palette& palette)
    {
        const bool old = _headerSize == sizeof(OldInfoHeader);
        const unsigned most = 1u << _bits, entrySize = old ? 3 : 4;
        // The limit keeps the loop within the palette, whatever number the file claims. Indices
        // from count on show the black filled in below.
        const unsigned count = _colours == 0 ? most : std::min(_colours, most);
        palette.fill({0, 0, 0});
        // The sum has 64 bits, so a huge header size can't wrap round to a position that exists.
        if (!_input.Seek(std::uint64_t{sizeof(FileHeader)} + _headerSize))
            return false;
        for (unsigned i = 0; i < count; ++i) {
            unsigned char entry[4]; // blue first
            if (!_input.Read(entry, entrySize))
                return false;
            palette[i] = {entry[2], entry[1], entry[0]};
        }
        return true;
    }

    QRTPixelImage* DecodeIndices(bool runs)
    {
        Palette palette;
        // Reading the palette moves the stream, so the seek to the pixels comes after it.
        // DecodeBits relies on this position as well.
        if (!ReadPalette(palette) || !_input.Seek(_pixelsAt))
            return nullptr;
        const bool blackFirst = palette[0] == RGBPixel{0, 0, 0} && palette[1] == RGBPixel{255, 255, 255};
        const bool whiteFirst = palette[1] == RGBPixel{0, 0, 0} && palette[0] == RGBPixel{255, 255, 255};
        if (_bits == 1 && (blackFirst || whiteFirst))
            return DecodeBits(blackFirst);

        const bool grey = std::all_of(palette.begin(), palette.end(), [](const RGBPixel& colour) {
            return colour.red == colour.green && colour.green == colour.blue;
        });
        NewPicture picture(_width, _height, grey ? QRTPixelsGrey : QRTPixelsRGB);
        // Runs can skip over rows, so they are unpacked for the whole picture, one byte per pixel.
        // Otherwise this holds one stored row, read anew for each y.
        std::vector<unsigned char> indices(runs ? std::size_t(_width) * _height : GetStoredRowSize());
        if (!picture || (runs && !ReadRuns(indices)))
            return nullptr;
        for (int y = 0; y < picture.GetHeight(); ++y) {
            if (!runs && !_input.Read(indices.data(), indices.size()))
                return nullptr;
            unsigned char* target = GetRow(picture, y);
            const unsigned char* const row = indices.data() + (runs ? std::size_t(_width) * y : 0);
            for (std::uint32_t x = 0; x < _width; ++x) {
                const RGBPixel colour = palette[runs ? row[x] : GetIndex(row, x)];
                if (grey)
                    *target++ = colour.red;
                else
                    AsPixels<RGBPixel>(target)[x] = colour;
            }
        }
        return Finish(picture);
    }

    unsigned GetIndex(const unsigned char* row, std::uint32_t x) const ///< the first pixel is the highest in its byte
    {
        const std::uint64_t bit = std::uint64_t(x) * _bits;
        // With 4 bits, pixel 3 starts at bit 12: byte 1, shifted by 8 - 4 - 4 = 0 and masked with
        // 15. Pixels have 1, 4 or 8 bits here, so none spans two bytes.
        return row[bit / 8] >> (8 - _bits - bit % 8) & ((1u << _bits) - 1);
    }

    QRTPixelImage* DecodeBits(bool blackFirst)
    {
        NewPicture picture(_width, _height, QRTPixelsBilevel);
        std::vector<unsigned char> row(GetStoredRowSize());
        if (!picture)
            return nullptr;
        for (int y = 0; y < picture.GetHeight(); ++y) {
            if (!_input.Read(row.data(), row.size()))
                return nullptr;
            // In the picture 1 is black. When the palette has black first, 0 is black in the file,
            // so the bits are inverted.
            std::transform(row.begin(), row.begin() + picture.GetRowSize(), GetRow(picture, y),
                           [=](unsigned char bits) { return static_cast<unsigned char>(blackFirst ? ~bits : bits); });
        }
        return Finish(picture);
    }

    /// Pairs of bytes: how many pixels and which; a count of 0 starts a mark or pixels one by one.
    bool ReadRuns(std::vector<unsigned char>& indices)
    {
        enum Mark { EndOfRow = 0, EndOfPicture = 1, Move = 2 };
        std::uint32_t x = 0, y = 0;
        // Pixels beyond the end of a row are dropped, not carried into the next one. The loop
        // condition keeps y in range whenever this is called.
        const auto put = [&](unsigned index) {
            if (x < _width)
                indices[std::size_t(y) * _width + x++] = static_cast<unsigned char>(index);
        };
        for (unsigned char pair[2]; y < _height;) {
            if (!_input.Read(pair, 2))
                return false;
            if (pair[0] > 0) {
                // With 4 bits the two halves of the byte take turns: a count of 5 and 0x3A give 3,
                // 10, 3, 10, 3.
                for (unsigned i = 0; i < pair[0]; ++i)
                    put(_bits == 8 ? pair[1] : i % 2 ? pair[1] & 15 : pair[1] >> 4);
            } else if (pair[1] == EndOfRow) {
                x = 0;
                ++y;
            } else if (pair[1] == EndOfPicture) {
                return true;
            } else if (pair[1] == Move) {
                unsigned char way[2];
                if (!_input.Read(way, 2))
                    return false;
                // Skipped pixels keep index 0 from the new vector. Here y may pass the height,
                // which ends the loop.
                x = std::min(x + way[0], _width);
                y += way[1];
            } else {
                unsigned char pixels[256];
                // Single pixels are padded to 2 bytes: 5 of 4 bits take (20 + 15) / 16 * 2 = 4
                // bytes. The most, 255 of 8 bits, take 256, exactly the buffer.
                const unsigned bytes = (pair[1] * _bits + 15) / 16 * 2;
                if (!_input.Read(pixels, bytes))
                    return false;
                for (unsigned i = 0; i < pair[1]; ++i)
                    put(GetIndex(pixels, i));
            }
        }
        return true;
    }

    ImageInput& _input;
    std::uint32_t _pixelsAt = 0, _headerSize = 0, _width = 0, _height = 0, _xDots = 0, _yDots = 0, _colours = 0;
    unsigned _bits = 0;
    Packing _packing = Packing::None;
    bool _fromTop = false;
    // Red, green, blue and alpha. The last stays empty unless a mask was read for it, and that
    // decides between RGB and RGBA.
    Channel _channels[4];
};

} // namespace

QRTPixelImage* DecodeBMP(ImageInput& input)
{
    return BMPReader(input).Decode();
}

Coding EncodeBMP(std::FILE* file, const QRTPixelImage& image)
{
    constexpr CodedFormats Formats = {QRTPixelsGrey, QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGB, QRTPixelsBilevel};
    return WriteInFormat(Formats, image, Coding::Failed, [&](const QRTPixelImage& coded) {
        // Bits of 0 are black here, to match the palette written below, whose first entry is
        // black.
        const PictureRows rows(coded, QRTBlackIsZero);
        if (!rows)
            return Coding::Failed;
        const QRTPixelImageFormat format = coded.GetFormat();
        const unsigned colours = format == QRTPixelsRGB ? 0 : format == QRTPixelsGrey ? 256 : 2;
        const unsigned headerSize = sizeof(FileHeader) + sizeof(InfoHeader) + 4 * colours;
        std::vector<unsigned char> row((rows.GetRowSize() + 3) / 4 * 4);
        const std::uint64_t pixelsSize = std::uint64_t(row.size()) * rows.GetHeight();
        // The header has 32 bits for these sizes. Nothing has been written yet at this point.
        if (headerSize + pixelsSize > std::numeric_limits<std::uint32_t>::max())
            return Coding::TooLarge;

        FileHeader header;
        header.fileSize = static_cast<std::uint32_t>(headerSize + pixelsSize);
        header.pixelsAt = headerSize;
        std::fwrite(&header, sizeof header, 1, file);
        InfoHeader info;
        info.size = sizeof info;
        info.width = rows.GetWidth();
        info.height = rows.GetHeight();
        info.planes = 1;
        info.bits = static_cast<std::uint16_t>(coded.GetBitsPerPixel());
        info.pixelsSize = static_cast<std::uint32_t>(pixelsSize);
        info.xDots = WholeDotsPer(1000, image.GetXPixelSize(), 1 << 30);
        info.yDots = WholeDotsPer(1000, image.GetYPixelSize(), 1 << 30);
        info.colours = colours;
        std::fwrite(&info, sizeof info, 1, file);
        for (unsigned i = 0; i < colours; ++i) { // from black to white
            // With 256 colours the grey equals i; with 2 it is 0 and 255. RGB has 0 colours and
            // never gets to this division.
            const auto grey = static_cast<unsigned char>(i * 255 / (colours - 1));
            const unsigned char colour[4] = {grey, grey, grey};
            std::fwrite(colour, sizeof colour, 1, file);
        }

        for (int y = 0; y < rows.GetHeight() && !std::ferror(file); ++y) {
            // Both ways fill only the front of the row; the padding keeps the zeros it was created
            // with.
            if (format == QRTPixelsRGB)
                SwapRedAndBlue<RGBPixel>(rows.GetRow(y), row.data(), rows.GetWidth());
            else
                std::memcpy(row.data(), rows.GetRow(y), rows.GetRowSize());
            std::fwrite(row.data(), 1, row.size(), file);
        }
        return Coding::Done;
    });
}

} // namespace QRTInternal
