#include "imagefiles/ImageStream.h"
#include "images/QRTImageCoders.h"
#include "system/QRTFileReplacement.h"

using namespace QRTInternal;

// The image-format library for the open planar RGB format: a header of 512 bytes, then one plane for each channel, or a
// table of where each row of each plane begins when rows are packed. Numbers have their high byte first.

namespace {

constexpr unsigned HeaderSize = 512, Mark = 474;

unsigned Get16(const unsigned char* bytes)
{
    return bytes[0] << 8 | bytes[1];
}
std::uint32_t Get32(const unsigned char* bytes)
{
    return static_cast<std::uint32_t>(Get16(bytes)) << 16 | Get16(bytes + 2);
}
void Put16(unsigned char* bytes, unsigned value)
{
    bytes[0] = static_cast<unsigned char>(value >> 8);
    bytes[1] = static_cast<unsigned char>(value);
}

class Reader
{
public:
    explicit Reader(ImageInput& input) : _input(input) {}

    QRTPixelImage* Decode()
    {
        unsigned char header[HeaderSize];
        if (!_input || !_input.Read(header, HeaderSize) || Get16(header) != Mark)
            return nullptr;
        _packed = header[2] == 1;
        _bytes = header[3];
        const unsigned dimensions = Get16(header + 4);
        const unsigned width = Get16(header + 6), height = dimensions > 1 ? Get16(header + 8) : 1;
        _channels = dimensions > 2 ? std::min(Get16(header + 10), 4u) : 1; // what is above is no colour
        constexpr unsigned MostPacked = 1024; // runs of 127 values, and equal rows may stand there once
        if (header[2] > 1 || (_bytes != 1 && _bytes != 2) ||
            !_input.CanHold(width, height, _channels * _bytes * 8, _packed ? MostPacked : 1))
            return nullptr;

        constexpr QRTPixelImageFormat Formats[] = {QRTPixelsNone, QRTPixelsGrey, QRTPixelsRGBA, QRTPixelsRGB,
                                                   QRTPixelsRGBA};
        NewPicture picture(width, height, Formats[_channels]);
        return picture && ReadRowTable(height) && ReadPlanes(picture) ? picture.Finish() : nullptr;
    }

private:
    bool ReadRowTable(unsigned height)
    {
        if (!_packed)
            return true;
        _rowsAt.resize(std::size_t(4) * height * _channels);
        return _input.Read(_rowsAt.data(), _rowsAt.size());
    }

    bool ReadPlanes(NewPicture& picture)
    {
        const unsigned pixelSize = static_cast<unsigned>(picture.GetRowSize() / picture.GetWidth());
        std::vector<unsigned char> row(std::size_t(picture.GetWidth()) * _bytes);
        for (unsigned channel = 0; channel < _channels; ++channel)
            for (int y = 0; y < picture.GetHeight(); ++y) {
                const std::size_t place = std::size_t(channel) * picture.GetHeight() + y;
                if (_packed ? !ReadRuns(Get32(&_rowsAt[4 * place]), row) : !_input.Read(row.data(), row.size()))
                    return false;
                unsigned char* const target = picture.GetRow(y);
                for (int x = 0; x < picture.GetWidth(); ++x) {
                    const unsigned char value = row[x * _bytes]; // of two bytes the higher one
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
            const std::size_t size = std::size_t(head[_bytes - 1] & 127) * _bytes;
            if (size == 0 || size > row.size() - filled)
                return false;
            const bool repeats = !(head[_bytes - 1] & 128);
            if (!_input.Read(&row[filled], repeats ? _bytes : size))
                return false;
            for (std::size_t i = _bytes; repeats && i < size; ++i)
                row[filled + i] = row[filled + i - _bytes];
            filled += size;
        }
        return true;
    }

    ImageInput& _input;
    std::vector<unsigned char> _rowsAt;
    bool _packed = false;
    unsigned _bytes = 1, _channels = 1;
};

Coding WritePlanes(std::FILE* file, const QRTPixelImage& image)
{
    const PictureRows rows(image);
    constexpr int MostPixels = 0xFFFF;
    if (!rows)
        return Coding::Failed;
    if (std::max(rows.GetWidth(), rows.GetHeight()) > MostPixels)
        return Coding::TooLarge;
    const unsigned channels = image.GetbytesPerPixel();
    unsigned char header[HeaderSize] = {};
    Put16(header, Mark);
    header[3] = 1; // byte for a value
    Put16(header + 4, channels == 1 ? 2 : 3);
    Put16(header + 6, rows.GetWidth());
    Put16(header + 8, rows.GetHeight());
    Put16(header + 10, channels);
    header[19] = 255; // the highest value; the lowest stands before it
    std::fwrite(header, 1, HeaderSize, file);

    std::vector<unsigned char> row(rows.GetWidth());
    for (unsigned channel = 0; channel < channels; ++channel)
        for (int y = 0; y < rows.GetHeight() && !std::ferror(file); ++y) {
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
    if (coding != Coding::Done || std::ferror(file.GetFile()))
        return coding == Coding::TooLarge ? int(QRTImageTooLarge) : 2;
    return SUCCEEDED(file.Finish()) ? 0 : 1;
}
}
