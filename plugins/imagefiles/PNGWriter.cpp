#include "imagefiles/Coders.h"
#include "threads/QRTThreads.h"

#include <atomic>
#include <span>
#include <string_view>
#include <tuple>
#include <zlib.h>

// A PNG file:
//
//   mark                     8 bytes
//   IHDR · pHYs              size and kind of the pixels, dots a metre
//   IDAT …                   the rows, packed as one zlib stream; here a chunk for each strip of rows
//   IEND
//
// Strips are filtered and packed by themselves, so that all processors take part. Each ends on a whole byte, and one
// behind the other they are a single stream.

namespace QRTInternal {

namespace {

constexpr std::size_t StripSize = 1 << 20; // bytes; smaller ones pack worse, larger ones leave processors idle

using Bytes = std::vector<unsigned char>;

void Append32(Bytes& bytes, std::uint32_t value) ///< highest byte first
{
    for (int shift = 24; shift >= 0; shift -= 8)
        bytes.push_back(static_cast<unsigned char>(value >> shift));
}

void WriteChunk(std::FILE* file, std::string_view name, std::span<const unsigned char> data)
{
    Bytes head, tail;
    Append32(head, static_cast<std::uint32_t>(data.size()));
    head.insert(head.end(), name.begin(), name.end());
    uLong check = crc32(0, &head[4], static_cast<uInt>(name.size()));
    std::fwrite(head.data(), 1, head.size(), file);
    if (!data.empty()) {
        check = crc32(check, data.data(), static_cast<uInt>(data.size()));
        std::fwrite(data.data(), 1, data.size(), file);
    }
    Append32(tail, static_cast<std::uint32_t>(check));
    std::fwrite(tail.data(), 1, tail.size(), file);
}

// ---- Filters: a row is stored as its differences from what the neighbours foretell

/// Whichever of the three is closest to left + above - corner.
int Closest(int left, int above, int corner)
{
    const int fromLeft = std::abs(above - corner), fromAbove = std::abs(left - corner);
    const int fromCorner = std::abs(left + above - 2 * corner);
    return fromLeft <= fromAbove && fromLeft <= fromCorner ? left : fromAbove <= fromCorner ? above : corner;
}

/// By their numbers in the file.
constexpr std::tuple Filters = {[](int, int, int) { return 0; },                             //
                                [](int left, int, int) { return left; },                     //
                                [](int, int above, int) { return above; },                   //
                                [](int left, int above, int) { return (left + above) / 2; }, //
                                [](int left, int above, int corner) { return Closest(left, above, corner); }};

/// Chooses a filter for each row: the one that leaves the smallest differences.
class RowFilter
{
public:
    RowFilter(std::size_t rowSize, std::size_t pixelSize, bool isBits)
        : _rowSize(rowSize),
          _pixelSize(pixelSize),
          _isBits(isBits),
          _above(pixelSize + rowSize),
          _row(_above),
          _tried(1 + rowSize),
          _best(_tried)
    {}

    void SetAbove(const unsigned char* row) { std::copy_n(row, _rowSize, _above.begin() + _pixelSize); }

    void Append(const unsigned char* row, Bytes& filtered)
    {
        std::copy_n(row, _rowSize, _row.begin() + _pixelSize);
        _leastSum = ~std::uint64_t(0);
        if (_isBits) // differences of eight pixels at a time mean nothing
            Try(0, std::get<0>(Filters));
        else
            std::apply([this, number = 0](const auto&... filter) mutable { (Try(number++, filter), ...); }, Filters);
        filtered.insert(filtered.end(), _best.begin(), _best.end());
        std::swap(_above, _row);
    }

private:
    template <class Filter>
    void Try(int number, const Filter& filter)
    {
        const unsigned char *const row = _row.data(), *const above = _above.data();
        unsigned char* const __restrict differences = _tried.data() + 1;
        std::uint64_t sum = 0;
        for (std::size_t i = 0; i < _rowSize; ++i) {
            const int foretold = filter(row[i], above[_pixelSize + i], above[i]);
            const auto difference = static_cast<signed char>(row[_pixelSize + i] - foretold);
            differences[i] = static_cast<unsigned char>(difference);
            sum += std::abs(difference);
        }
        if (sum >= _leastSum)
            return;
        _leastSum = sum;
        _tried[0] = static_cast<unsigned char>(number);
        std::swap(_tried, _best);
    }

    const std::size_t _rowSize, _pixelSize;
    const bool _isBits;
    Bytes _above, _row;  // behind a pixel of zeros: nothing stands left of a row
    Bytes _tried, _best; // the filter's number, then the differences
    std::uint64_t _leastSum = 0;
};

// ---- Packing

Bytes Deflate(std::span<const unsigned char> data, int strategy, int ending)
{
    constexpr int Level = 4, WithoutHeader = -MAX_WBITS, UsualMemory = 8;
    constexpr std::size_t EndingSize = 16;
    z_stream stream = {};
    if (deflateInit2(&stream, Level, Z_DEFLATED, WithoutHeader, UsualMemory, strategy) != Z_OK)
        throw std::bad_alloc();
    const std::unique_ptr<z_stream, decltype(&deflateEnd)> owner(&stream, deflateEnd);
    Bytes packed(deflateBound(&stream, data.size()) + EndingSize);
    stream.next_in = const_cast<unsigned char*>(data.data());
    stream.avail_in = static_cast<uInt>(data.size());
    stream.next_out = packed.data();
    stream.avail_out = static_cast<uInt>(packed.size());
    deflate(&stream, ending);
    return Bytes(packed.data(), stream.next_out);
}

/// Photographs and shaded faces hold nothing twice but runs: whoever looks only for these is done in a third of the time.
/// Drawings and patterns grow to double the size that way. A piece of the strip tells which it is.
int ChooseStrategy(std::span<const unsigned char> data)
{
    constexpr std::size_t PieceSize = 1 << 15;
    constexpr double WorthTheTime = 1.05;
    if (data.size() <= 2 * PieceSize) // no time to be won
        return Z_FILTERED;
    const auto piece = data.subspan((data.size() - PieceSize) / 2, PieceSize);
    const std::size_t runs = Deflate(piece, Z_RLE, Z_FINISH).size(), all = Deflate(piece, Z_FILTERED, Z_FINISH).size();
    return static_cast<double>(runs) < WorthTheTime * static_cast<double>(all) ? Z_RLE : Z_FILTERED;
}

struct Strip
{
    Bytes packed;
    uLong check; // of the filtered rows
    std::size_t size;
};

class StripPacker
{
public:
    StripPacker(const PictureRows& rows, std::size_t pixelSize, bool isBits)
        : _rows(rows),
          _pixelSize(pixelSize),
          _isBits(isBits),
          _stripHeight(static_cast<int>(std::clamp<std::size_t>(StripSize / rows.GetRowSize(), 1, rows.GetHeight()))),
          _strips((rows.GetHeight() + _stripHeight - 1) / _stripHeight)
    {}

    /// Empty when there was no memory.
    std::vector<Strip> Pack()
    {
        const std::size_t workerCount = std::min<std::size_t>(QRTThreads::GetProcessorsNumber(), _strips.size()) - 1;
        {
            std::vector<std::unique_ptr<Worker>> workers;
            for (std::size_t i = 0; i < workerCount; ++i)
                if (FAILED(workers.emplace_back(std::make_unique<Worker>(*this))->Run()))
                    break;
            PackStrips();
        }
        return _hasFailed ? std::vector<Strip>() : std::move(_strips);
    }

private:
    struct Worker : QRTThreads
    {
        explicit Worker(StripPacker& packer) : QRTThreads("PNG"), packer(packer) {}
        ~Worker() override { Join(); }
        int Begin(void*) override
        {
            packer.PackStrips();
            return 0;
        }
        StripPacker& packer;
    };

    /// Until none is left.
    void PackStrips()
    {
        const bool isDone = WithoutExceptions(false, [this] {
            for (std::size_t strip; !_hasFailed && (strip = _next++) < _strips.size();)
                PackStrip(static_cast<int>(strip));
            return true;
        });
        if (!isDone)
            _hasFailed = true;
    }

    void PackStrip(int strip)
    {
        const int begin = strip * _stripHeight, end = std::min(begin + _stripHeight, _rows.GetHeight());
        RowFilter filter(_rows.GetRowSize(), _pixelSize, _isBits);
        if (begin > 0)
            filter.SetAbove(_rows.GetRowFromTop(begin - 1));
        Bytes filtered;
        filtered.reserve((_rows.GetRowSize() + 1) * (end - begin));
        for (int y = begin; y < end; ++y)
            filter.Append(_rows.GetRowFromTop(y), filtered);
        const int ending = end == _rows.GetHeight() ? Z_FINISH : Z_SYNC_FLUSH;
        _strips[strip] = {Deflate(filtered, ChooseStrategy(filtered), ending),
                          adler32(1, filtered.data(), static_cast<uInt>(filtered.size())), filtered.size()};
    }

    const PictureRows& _rows;
    const std::size_t _pixelSize;
    const bool _isBits;
    const int _stripHeight;
    std::vector<Strip> _strips;
    std::atomic<std::size_t> _next = 0;
    std::atomic<bool> _hasFailed = false;
};

Bytes DescribePixels(const PictureRows& rows, QRTPixelImageFormat format)
{
    enum Colours : unsigned char { Grey = 0, RGB = 2, GreyAlpha = 4, RGBA = 6 };
    constexpr Colours ColoursOf[] = {Grey, GreyAlpha, RGB, RGBA, Grey};
    Bytes header;
    Append32(header, rows.GetWidth());
    Append32(header, rows.GetHeight());
    const unsigned char bits = format == QRTPixelsBilevel ? 1 : 8;
    header.insert(header.end(), {bits, ColoursOf[format], 0, 0, 0}); // the usual packing and filters, row after row
    return header;
}

Bytes DescribeDots(const QRTPixelImage& image)
{
    constexpr std::uint32_t Most = std::numeric_limits<std::int32_t>::max();
    constexpr unsigned char Metre = 1;
    Bytes dots;
    Append32(dots, WholeDotsPer(1000, image.GetXPixelSize(), Most));
    Append32(dots, WholeDotsPer(1000, image.GetYPixelSize(), Most));
    dots.push_back(Metre);
    return dots;
}

} // namespace

Coding EncodePNG(std::FILE* file, const QRTPixelImage& image)
{
    constexpr std::string_view Mark = "\x89PNG\r\n\x1A\n";
    constexpr std::size_t LongestRow = std::numeric_limits<std::int32_t>::max() / 2; // one has to fit a chunk
    const PictureRows rows(image, QRTBlackIsZero);
    if (!rows)
        return Coding::Failed;
    if (rows.GetRowSize() > LongestRow)
        return Coding::TooLarge;
    const QRTPixelImageFormat format = image.GetFormat();
    const bool isBits = format == QRTPixelsBilevel;
    std::vector<Strip> strips = StripPacker(rows, isBits ? 1 : PixelSize(format), isBits).Pack();
    if (strips.empty())
        return Coding::Failed;

    std::fwrite(Mark.data(), 1, Mark.size(), file);
    WriteChunk(file, "IHDR", DescribePixels(rows, format));
    WriteChunk(file, "pHYs", DescribeDots(image));
    constexpr unsigned char StreamHeader[] = {0x78, 0x01};
    strips.front().packed.insert(strips.front().packed.begin(), std::begin(StreamHeader), std::end(StreamHeader));
    uLong check = adler32(0, nullptr, 0);
    for (const Strip& strip : strips)
        check = adler32_combine(check, strip.check, static_cast<z_off_t>(strip.size));
    Append32(strips.back().packed, static_cast<std::uint32_t>(check));
    for (const Strip& strip : strips)
        WriteChunk(file, "IDAT", strip.packed);
    WriteChunk(file, "IEND", {});
    return Coding::Done;
}

} // namespace QRTInternal
