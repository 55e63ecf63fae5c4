/*
 * Reads and writes images whose channels are stored as separate planes. ReadRGB has a Reader check
 * the header, load the table of rows if they are packed, and sort the planes into pixels, giving
 * null on any failure. WriteRGB does the reverse through WritePlanes, always unpacked and with one
 * byte for each value. It finishes the replacement file only if all was written.
 */
#include "imagefiles/ImageStream.h"
#include "images/QRTImageCoders.h"
#include "system/QRTFileReplacement.h"

using namespace QRTInternal;

// The image-format library for the open planar RGB format: a header of 512 bytes, then one plane for each channel, or a
// table of where each row of each plane begins when rows are packed. Numbers have their high byte first.

namespace {

constexpr std::uint16_t Mark = 474;

// Read and written as raw bytes, so the fields must add up to 512: 12 up to the channels, 8 for
// the two limits and 492 unused. A new field has to take its bytes from the latter.
struct Header
{
    Big16 mark = Mark;
    std::uint8_t isPacked = 0, valueSize = 1;
    Big16 dimensions, width, height, channels;
    Big32 lowest, highest = 255;
    std::uint8_t unused[492] = {};
};

class Reader
{
public:
    explicit Reader(ImageInput& input) : _input(input) {}

    QRTPixelImage* Decode()
    {
        Header header;
        if (!_input || !_input.Read(header) || header.mark != Mark)
            return nullptr;
        _packed = header.isPacked == 1;
        _bytes = header.valueSize;
        const unsigned width = header.width, height = header.dimensions > 1 ? unsigned{header.height} : 1;
        // The count of channels holds only with three dimensions; with fewer the image is grey
        // whatever stands there.
        _channels = header.dimensions > 2 ? std::min<unsigned>(header.channels, 4) : 1; // what is above is no colour
        constexpr unsigned MostPacked = 1024; // runs of 127 values, and equal rows may stand there once
        // Comes before memory is taken for the picture, as a damaged header may claim 65535 by
        // 65535 pixels in a tiny file.
        if (header.isPacked > 1 || (_bytes != 1 && _bytes != 2) ||
            !_input.CanHold(width, height, _channels * _bytes * 8, _packed ? MostPacked : 1))
            return nullptr;

        // Chosen by the number of channels. Two, grey and alpha, have no format of their own here
        // and become RGBA.
        constexpr QRTPixelImageFormat Formats[] = {QRTPixelsNone, QRTPixelsGrey, QRTPixelsRGBA, QRTPixelsRGB,
                                                   QRTPixelsRGBA};
        NewPicture picture(width, height, Formats[_channels]);
        // The order matters: the table follows the header, and unpacked rows are read one after
        // another from where the input stands.
        return picture && ReadRowTable(height) && ReadPlanes(picture) ? picture.Finish() : nullptr;
    }

private:
    bool ReadRowTable(unsigned height)
    {
        if (!_packed)
            return true;
        _rowsAt.resize(std::size_t(height) * _channels);
        return _input.Read(_rowsAt.data(), _rowsAt.size() * sizeof(Big32));
    }

    bool ReadPlanes(NewPicture& picture)
    {
        const unsigned pixelSize = static_cast<unsigned>(picture.GetRowSize() / picture.GetWidth());
        std::vector<unsigned char> row(std::size_t(picture.GetWidth()) * _bytes);
        for (unsigned channel = 0; channel < _channels; ++channel)
            for (int y = 0; y < picture.GetHeight(); ++y) {
                // The table lists all rows of the first channel, then those of the next: with a
                // height of 100, row 5 of channel 1 is entry 105.
                const std::size_t place = std::size_t(channel) * picture.GetHeight() + y;
                if (_packed ? !ReadRuns(_rowsAt[place], row) : !_input.Read(row.data(), row.size()))
                    return false;
                unsigned char* const target = picture.GetRow(y);
                for (int x = 0; x < picture.GetWidth(); ++x) {
                    const unsigned char value = row[x * _bytes]; // of two bytes the higher one
                    // Each pass fills one channel of all pixels. With two channels the first pass
                    // writes grey to three bytes and the second adds alpha as the fourth.
                    if (_channels != 2)
                        target[x * pixelSize + channel] = value;
                    else if (channel == 1) // grey and alpha
                        target[x * 4 + 3] = value;
                    else
                        std::memset(target + x * 4, value, 3);
                }
            }
        return true;
    }

    /// A count below 0x80 repeats the value after it, one above stands before as many values.
    bool ReadRuns(std::uint32_t position, std::vector<unsigned char>& row)
    {
        if (!_input.Seek(position))
            return false;
        for (std::size_t filled = 0; filled < row.size();) {
            unsigned char head[2];
            if (!_input.Read(head, _bytes))
                return false;
            // The count is in the lower byte, and `size` is in bytes: 0x85 stands before five
            // values, 0x05 repeats one five times, which makes 10 bytes if values have two.
            const std::size_t size = std::size_t(head[_bytes - 1] & 127) * _bytes;
            // A count of 0 ends a row, so here the row is too short. A run longer than what is
            // left would write past its end.
            if (size == 0 || size > row.size() - filled)
                return false;
            const bool repeats = !(head[_bytes - 1] & 128);
            if (!_input.Read(&row[filled], repeats ? _bytes : size))
                return false;
            // Copies from one value back, so with two bytes the higher and lower ones alternate as
            // in the first value.
            for (std::size_t i = _bytes; repeats && i < size; ++i)
                row[filled + i] = row[filled + i - _bytes];
            filled += size;
        }
        return true;
    }

    ImageInput& _input;
    std::vector<Big32> _rowsAt;
    bool _packed = false;
    unsigned _bytes = 1, _channels = 1;
};

Coding WritePlanes(std::FILE* file, const QRTPixelImage& image)
{
    const PictureRows rows(image);
    constexpr int MostPixels = 0xFFFF;
    if (!rows)
        return Coding::Failed;
    // The header has 16 bits for each side, and a larger one would be cut off.
    if (std::max(rows.GetWidth(), rows.GetHeight()) > MostPixels)
        return Coding::TooLarge;
    const unsigned channels = image.GetbytesPerPixel();
    Header header;
    // Decode heeds the channels only with three dimensions, so colour needs 3 here.
    header.dimensions = channels == 1 ? 2 : 3;
    header.width = static_cast<std::uint16_t>(rows.GetWidth());
    header.height = static_cast<std::uint16_t>(rows.GetHeight());
    header.channels = static_cast<std::uint16_t>(channels);
    std::fwrite(&header, sizeof header, 1, file);

    std::vector<unsigned char> row(rows.GetWidth());
    for (unsigned channel = 0; channel < channels; ++channel)
        for (int y = 0; y < rows.GetHeight() && !std::ferror(file); ++y) {
            // Picks one channel out of the pixels: for channel 1 of 3 these are the bytes 1, 4, 7
            // and so on.
            for (std::size_t x = 0; x < row.size(); ++x)
                row[x] = rows.GetRow(y)[x * channels + channel];
            std::fwrite(row.data(), 1, row.size(), file);
        }
    return Coding::Done;
}

} // namespace

extern "C" {

QRTPixelImage* ReadRGB(const QRTString& path)
{
    return WithoutExceptions<QRTPixelImage*>(nullptr, [&] {
        ImageInput input(path);
        return Reader(input).Decode();
    });
}

int WriteRGB(const QRTString& path, const QRTPixelImage* image) ///< 1 not closed, 2 not written
{
    constexpr CodedFormats Formats = {QRTPixelsGrey, QRTPixelsRGBA, QRTPixelsRGB, QRTPixelsRGBA, QRTPixelsGrey};
    if (!image)
        return 2;
    QRTFileReplacement file(path);
    const Coding coding = WithoutExceptions(Coding::Failed, [&] {
        return !file.GetFile() ? Coding::Failed
                               : WriteInFormat(Formats, *image, Coding::Failed, [&](const QRTPixelImage& coded) {
                                     return WritePlanes(file.GetFile(), coded);
                                 });
    });
    // A missing file already counts as failed coding, so ferror isn't asked about null. Write
    // errors show only here, since WritePlanes returns Done even after one.
    if (coding != Coding::Done || std::ferror(file.GetFile()))
        return coding == Coding::TooLarge ? int(QRTImageTooLarge) : 2;
    return SUCCEEDED(file.Finish()) ? 0 : 1;
}
}
