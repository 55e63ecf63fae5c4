#pragma once

#include "images/CCITT.h"
#include "images/QRTPixelImageTypes.h"
#include "images/QRTStatCleaner.h"
#include "system/RunsOutOfMemory.h"

#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <new>
#include <vector>

namespace QRTInternal {

// What the sources of this room share: pixels as types, the sizes of their buffers, rows as runs, failures.

struct GreyPixel
{
    unsigned char grey;
    bool operator==(const GreyPixel&) const = default;
};
struct GreyAlphaPixel
{
    unsigned char grey, alpha;
    bool operator==(const GreyAlphaPixel&) const = default;
};
struct RGBPixel
{
    unsigned char red, green, blue;
    bool operator==(const RGBPixel&) const = default;
};
struct RGBAPixel
{
    unsigned char red, green, blue, alpha;
    bool operator==(const RGBAPixel&) const = default;
};

/// Calls `work` with a pixel of the format's type. Only for the formats that keep pixels as bytes.
template <class Work>
decltype(auto) WithPixelType(QRTPixelImageFormat format, Work&& work)
{
    switch (format) {
    case QRTPixelsGrey:
        return work(GreyPixel());
    case QRTPixelsGreyAlpha:
        return work(GreyAlphaPixel());
    case QRTPixelsRGB:
        return work(RGBPixel());
    default:
        return work(RGBAPixel());
    }
}

inline bool HasSameColour(GreyPixel pixel, unsigned char grey, unsigned char, unsigned char)
{
    return pixel.grey == grey;
}
inline bool HasSameColour(GreyAlphaPixel pixel, unsigned char grey, unsigned char, unsigned char)
{
    return pixel.grey == grey;
}
template <class Pixel>
bool HasSameColour(Pixel pixel, unsigned char red, unsigned char green, unsigned char blue)
{
    return pixel.red == red && pixel.green == green && pixel.blue == blue;
}

template <class Pixel>
const Pixel* AsPixels(const unsigned char* bytes)
{
    return reinterpret_cast<const Pixel*>(bytes);
}
template <class Pixel>
Pixel* AsPixels(unsigned char* bytes)
{
    return reinterpret_cast<Pixel*>(bytes);
}

constexpr bool HasByteFormat(QRTPixelImageFormat format)
{
    return format >= QRTPixelsGrey && format <= QRTPixelsRGBA;
}
constexpr bool HasBlockFormat(QRTPixelImageFormat format)
{
    return format >= QRTPixelsDXT1 && format <= QRTPixelsDXT5;
}
constexpr std::size_t BlockSize(QRTPixelImageFormat format) ///< bytes of 4 × 4 pixels
{
    return format <= QRTPixelsDXT1Alpha ? 8 : 16;
}
constexpr std::size_t PixelSize(QRTPixelImageFormat format) ///< bytes; 0 for formats without pixels of their own
{
    return HasByteFormat(format) ? static_cast<std::size_t>(format) + 1 : 0;
}

/// Bytes of a pixel buffer; 0 when there is none of that size. Buffers stay within 32 bits.
constexpr std::size_t PixelBufferSize(int width, int height, QRTPixelImageFormat format)
{
    if (width < 1 || height < 1)
        return 0;
    std::uint64_t columns = width, rows = height, unit = PixelSize(format);
    if (HasBlockFormat(format)) {
        columns = (columns + 3) / 4;
        rows = (rows + 3) / 4;
        unit = BlockSize(format);
    }
    const std::uint64_t pixels = columns * rows; // below 2^62
    constexpr std::uint64_t Most = std::numeric_limits<std::uint32_t>::max();
    return pixels <= Most && pixels * unit <= Most ? pixels * unit : 0;
}

/// Bytes of a row of bits.
constexpr std::size_t BitRowSize(int width)
{
    return (static_cast<std::size_t>(width) + 7) / 8;
}

/// Black runs of a row, from left to right, as the list that CCITT codes.
class RowRuns
{
public:
    void AddBlack(unsigned begin, unsigned end)
    {
        if (begin >= end)
            return;
        if (begin > _end || _runs.empty()) {
            _runs.push_back(begin - _end);
            _runs.push_back(end - begin);
        } else
            _runs.back() += end - begin;
        _end = end;
    }
    /// What a row code holds of the columns from `from` to `to`, moved.
    void AddPart(const unsigned char* code, int length, int from, int to, int moved)
    {
        CCITT::for_each_black_run(code, length, to, [=, this](unsigned begin, unsigned end) {
            AddBlack(std::max<int>(begin, from) + moved, std::max<int>(end, from) + moved);
        });
    }
    std::vector<unsigned> Finish(unsigned width) &&
    {
        if (_end < width || _runs.empty())
            _runs.push_back(width - _end);
        return std::move(_runs);
    }

private:
    std::vector<unsigned> _runs;
    unsigned _end = 0; // of the last black run
};

/// Records why an operation failed; answers its result.
inline int Failure(const char* key, int result)
{
    QRTStatCleaner::SetError(key);
    return result;
}
inline std::nullptr_t Failure(const char* key)
{
    QRTStatCleaner::SetError(key);
    return nullptr;
}

/// Whether there was memory for all that `work` makes; without any the failure is recorded.
template <class Work>
bool HasMemoryFor(Work&& work)
{
    if (!RunsOutOfMemory(work))
        return true;
    QRTStatCleaner::SetError("MemoryAllocFail");
    return false;
}

/// Memory for the time of one operation, not filled; without any the failure is recorded.
template <class T>
std::unique_ptr<T[]> NewWorkMemory(std::size_t count)
{
    std::unique_ptr<T[]> memory(new (std::nothrow) T[count]);
    if (!memory)
        QRTStatCleaner::SetError("MemoryAllocFail");
    return memory;
}

} // namespace QRTInternal
