#pragma once

#include "images/CodedFormats.h"
#include "images/PixelRows.h"
#include "system/File.h"
#include "system/QRTFiles.h"
#include "system/StoredNumber.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <limits>

namespace QRTInternal {

// What the coders of all image files share: files and memory read as one kind of stream, and the pixels of new images.

/// What a writer answers; the last: the image has more pixels than such a file can tell of.
enum class Coding { Done, Failed, TooLarge };

/// Damaged files may ask for memory that nobody has; callers get no exception from here.
template <class Result, class Work>
Result WithoutExceptions(Result failure, Work&& work)
{
    try {
        return work();
    } catch (const std::exception&) {
        return failure;
    }
}

/// An image file, or one held in memory. Nothing in it is to be trusted.
class ImageInput
{
public:
    explicit ImageInput(const char* path) : ImageInput(QRTOpenFile(path, "rb")) {}
    ImageInput(const void* bytes, int count)
        : ImageInput(bytes && count > 0 ? fmemopen(const_cast<void*>(bytes), count, "rb") : nullptr)
    {}

    explicit operator bool() const { return _size > 0; }
    std::FILE* GetFile() const { return _file.get(); }

    /// False when the data ends before; the rest of the target is zero then.
    bool Read(void* target, std::size_t count)
    {
        const std::size_t read = std::fread(target, 1, count, _file.get());
        std::memset(static_cast<unsigned char*>(target) + read, 0, count - read);
        return read == count;
    }
    template <class Record>
    bool Read(Record& record) ///< a structure without gaps
    {
        static_assert(std::is_trivially_copyable_v<Record> && alignof(Record) == 1);
        return Read(static_cast<void*>(&record), sizeof record);
    }
    bool Seek(std::uint64_t position) { return position <= _size && fseeko(_file.get(), position, SEEK_SET) == 0; }

    /// Whether the data can hold a picture, when a coder packs it `packing` times at most. Asked before there is memory.
    bool CanHold(std::uint64_t width, std::uint64_t height, unsigned bitsPerPixel, unsigned packing = 1) const
    {
        constexpr std::uint64_t Most = std::numeric_limits<std::uint32_t>::max();
        return width > 0 && height > 0 && width <= Most && height <= Most && width * height <= Most &&
               (width * bitsPerPixel + 7) / 8 * height / packing <= _size;
    }

private:
    explicit ImageInput(std::FILE* file) : _file(file)
    {
        if (!file || fseeko(file, 0, SEEK_END) != 0)
            return;
        const off_t size = ftello(file);
        if (size < std::numeric_limits<off_t>::max()) // what folders answer
            _size = std::max<off_t>(size, 0);
        std::rewind(file);
    }

    File _file;
    std::uint64_t _size = 0;
};

/// The pixels of an image in the making. Files go from the top to the bottom, images keep their lowest row first.
class NewPicture
{
public:
    /// Black, or white for QRTPixelsBilevel, whose rows are bits here: first pixel highest, 1 black.
    NewPicture(std::uint32_t width, std::uint32_t height, QRTPixelImageFormat format) : _format(format)
    {
        constexpr std::uint32_t Most = std::numeric_limits<int>::max();
        if (width < 1 || height < 1 || width > Most || height > Most)
            return;
        _width = static_cast<int>(width);
        _height = static_cast<int>(height);
        _rowSize = format == QRTPixelsBilevel ? BitRowSize(_width) : width * PixelSize(format);
        if (format == QRTPixelsBilevel || PixelBufferSize(_width, _height, format) > 0)
            _pixels.reset(static_cast<unsigned char*>(std::calloc(height, _rowSize))); // big blocks cost nothing yet
    }

    explicit operator bool() const { return _pixels != nullptr; }
    int GetWidth() const { return _width; }
    int GetHeight() const { return _height; }
    std::size_t GetRowSize() const { return _rowSize; }
    unsigned char* GetRow(int y) { return _pixels.get() + y * _rowSize; } ///< the lowest one is 0
    unsigned char* GetRowFromTop(int y) { return GetRow(_height - 1 - y); }

    /// The image itself. Pixel sizes are mm; a file that knows none says 0.
    QRTPixelImage* Finish(double xPixelSize = 0, double yPixelSize = 0)
    {
        auto image = QRTMake<QRTPixelImage>(_width, _height, _format, _pixels.get(), QRTFreePixels);
        if (image->GetFormat() == QRTPixelsNone)
            return nullptr;
        _pixels.release(); // the image's now
        const auto known = [](double size) { return std::isfinite(size) && size > 1e-6 && size < 1e6; };
        if (known(xPixelSize) && known(yPixelSize)) {
            image->SetXPixelSize(static_cast<float>(xPixelSize));
            image->SetYPixelSize(static_cast<float>(yPixelSize));
        }
        return image.Detach();
    }

private:
    struct Free
    {
        void operator()(unsigned char* pixels) const { std::free(pixels); }
    };

    std::unique_ptr<unsigned char, Free> _pixels;
    std::size_t _rowSize = 0;
    int _width = 0, _height = 0;
    QRTPixelImageFormat _format;
};

/// The rows of an image that is written, as NewPicture has them.
class PictureRows
{
public:
    explicit PictureRows(const QRTPixelImage& image, PhotometricInterpretation bits = QRTWhiteIsZero)
    {
        image.GetSize(_width, _height);
        if (image.GetFormat() == QRTPixelsBilevel) {
            _bits.reset(image.CreateUncompressedBitmap(0, bits));
            _pixels = _bits.get();
            _rowSize = BitRowSize(_width);
        } else {
            _pixels = image.GetPixelsToRead();
            _rowSize = _width * PixelSize(image.GetFormat());
        }
    }

    explicit operator bool() const { return _pixels && _rowSize > 0; }
    int GetWidth() const { return _width; }
    int GetHeight() const { return _height; }
    std::size_t GetRowSize() const { return _rowSize; }
    const unsigned char* GetRow(int y) const { return _pixels + y * _rowSize; } ///< the lowest one is 0
    const unsigned char* GetRowFromTop(int y) const { return GetRow(_height - 1 - y); }

private:
    std::unique_ptr<unsigned char[]> _bits;
    const unsigned char* _pixels = nullptr;
    std::size_t _rowSize = 0;
    int _width = 0, _height = 0;
};

/// Dots for each `unit` mm, as files keep them.
inline double DotsPer(double unit, float pixelSize)
{
    return unit / (pixelSize > 0 && std::isfinite(pixelSize) ? pixelSize : QRTPixelImage::DefaultPixelSize);
}
inline std::uint32_t WholeDotsPer(double unit, float pixelSize, std::uint32_t most)
{
    return static_cast<std::uint32_t>(std::clamp<double>(std::round(DotsPer(unit, pixelSize)), 1, most));
}

/// Red and blue change places: files of the PC world keep blue first.
template <class Pixel>
void SwapRedAndBlue(const unsigned char* source, unsigned char* target, int count)
{
    for (int i = 0; i < count; ++i) {
        Pixel pixel = AsPixels<Pixel>(source)[i];
        std::swap(pixel.red, pixel.blue);
        AsPixels<Pixel>(target)[i] = pixel;
    }
}

/// Cyan, magenta, yellow and black as a screen shows them. Some programs write them upside down: 255 is no ink.
inline void InksToColours(const unsigned char* inks, unsigned char* colours, int count, bool upsideDown)
{
    const unsigned char flip = upsideDown ? 0 : 255;
    for (int i = 0; i < count; ++i)
        for (int ink = 0; ink < 3; ++ink)
            colours[3 * i + ink] =
                static_cast<unsigned char>((inks[4 * i + ink] ^ flip) * (inks[4 * i + 3] ^ flip) / 255);
}

} // namespace QRTInternal
