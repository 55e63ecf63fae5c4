/*
 * Moves pixels without changing the format of the image: cuts out parts, lays one image over
 * another, reverses the line order and rotates. Byte pixels are moved within or between buffers,
 * while bilevel images are handled as coded rows, by joining runs, reordering rows or going
 * through plain bits. CreateSubImage and CreateRotatedImage fill a new image and leave this one
 * alone. Insertions and flips alter this image, so they test first whether it may be changed and
 * call PixelsChanged once pixels have moved. InFormat brings an inserted image into the target's
 * format beforehand.
 */
#include "images/QRTPixelImage.h"

#include "images/CCITT.h"
#include "images/PixelRows.h"

#include <algorithm>
#include <cstring>

using namespace QRTInternal;

// Pixels in other places: parts, insertion, flips and turns.

namespace {

/// The columns (or rows) that an image shares with one laid over it.
struct Overlap
{
    // The first two are starting positions, `target` in the image below and `source` in the one
    // laid over it; `count` pixels follow from each.
    int target, source, count;
};

// IsOutside must have ruled out an empty overlap, or count could be zero or less. Ten pixels at -3
// over a target of 5 give cut 3, target 0 and count min(7, 5) = 5.
Overlap FindOverlap(int position, int sourceSize, int targetSize)
{
    const int cut = std::max(-position, 0);
    const int target = position + cut;
    return {target, cut, std::min(sourceSize - cut, targetSize - target)};
}

// The sum is taken in 64 bits because position and size together can exceed an int. Ten pixels at
// -10 end before pixel 0 and are outside; at -9 the last one still shows.
bool IsOutside(int position, int sourceSize, int targetSize)
{
    return position >= targetSize || std::int64_t(position) + sourceSize < 1;
}

/// Copies a rectangle; `merge(old, new)` gives each pixel.
template <class Pixel, class Merge>
void MergePixels(unsigned char* target, int targetWidth, const unsigned char* source, int sourceWidth, Overlap columns,
                 Overlap rows, Merge merge)
{
    Pixel* to = AsPixels<Pixel>(target) + std::size_t(rows.target) * targetWidth + columns.target;
    const Pixel* from = AsPixels<Pixel>(source) + std::size_t(rows.source) * sourceWidth + columns.source;
    for (int y = 0; y < rows.count; ++y, to += targetWidth, from += sourceWidth)
        for (int x = 0; x < columns.count; ++x)
            to[x] = merge(to[x], from[x]);
}

/// A quarter turn in squares that fit the cache. Target pixel (i, j) is source pixel (j, height - 1 - i), or with
/// `backwards` (width - 1 - j, i).
template <class Pixel>
void TurnPixels(const Pixel* source, int width, int height, Pixel* target, bool backwards)
{
    constexpr int Side = 64;
    // One step along a target row is a whole row of the source, up or down. A source with the rows
    // 0 1, 2 3, 4 5 becomes 4 2 0, 5 3 1, or with `backwards` 1 3 5, 0 2 4.
    const std::ptrdiff_t step = backwards ? width : -std::ptrdiff_t(width);
    for (int top = 0; top < width; top += Side)
        for (int left = 0; left < height; left += Side)
            for (int j = top; j < std::min(top + Side, width); ++j) {
                // This is the source pixel for i == left, so the steps below are counted from
                // left.
                const Pixel* const first = backwards ? source + std::size_t(left) * width + (width - 1 - j)
                                                     : source + std::size_t(height - 1 - left) * width + j;
                Pixel* const row = target + std::size_t(j) * height;
                for (int i = left; i < std::min(left + Side, height); ++i)
                    row[i] = first[(i - left) * step];
            }
}

/// Exchanges rows and columns of 8 x 8 bits, a byte a row: first single bits, then squares of 2 and of 4.
std::uint64_t Transpose(std::uint64_t square)
{
    // Exchanges the bits under the mask with those `distance` places higher: the xor finds the
    // pairs that differ, and flipping both bits of such a pair swaps them.
    const auto swap = [&square](int distance, std::uint64_t mask) {
        const std::uint64_t different = (square ^ square >> distance) & mask;
        square ^= different ^ different << distance;
    };
    // The first row is the highest byte. Row 0, column 1 is bit 62 and its mirror image, row 1,
    // column 0, is bit 55, hence the distance 7; it doubles with the size of the squares.
    swap(7, 0x00AA00AA00AA00AA);
    swap(14, 0x0000CCCC0000CCCC);
    swap(28, 0x00000000F0F0F0F0);
    return square;
}

} // namespace

// Column x1 and row y1 are no longer part of the result. A rectangle that is empty or reaches over
// the edge is refused, not clipped. The caller owns the image returned; null means failure.
QRTPixelImage* QRTPixelImage::CreateSubImage(int x0, int y0, int x1, int y1) const
{
    if (!IsValid() || HasBlockFormat(_format))
        return Failure("Format");
    if (x0 < 0 || y0 < 0 || x1 > _width || y1 > _height || x0 >= x1 || y0 >= y1)
        return Failure("ImageSizeNull");

    const int width = x1 - x0, height = y1 - y0;
    auto part = NewImage(width, height, _format);
    if (!part)
        return nullptr;
    part->_xPixelSize = _xPixelSize;
    part->_yPixelSize = _yPixelSize;
    if (_format == QRTPixelsBilevel) {
        const bool whole = HasMemoryFor([&] {
            for (int y = 0; y < height; ++y) {
                const RowCode& row = _rows[y0 + y];
                // A row without code is blank, so the new row needs none either.
                if (!row.code || row.length < 1)
                    continue;
                RowRuns runs;
                // The shift by -x0 makes the part begin at column 0: with x0 = 100, black from 120
                // to 130 lands on 20 to 30.
                runs.AddPart(row.code, row.length, x0, x1, -x0);
                part->_rows[y].Encode(std::move(runs).Finish(width));
            }
        });
        return whole ? part.Detach() : nullptr;
    }
    const std::size_t pixelSize = PixelSize(_format);
    const unsigned char* source = _pixels.get() + (std::size_t(y0) * _width + x0) * pixelSize;
    unsigned char* target = part->_pixels.get();
    for (int y = 0; y < height; ++y, source += _width * pixelSize, target += width * pixelSize)
        std::memcpy(target, source, width * pixelSize);
    return part.Detach();
}

// Gives 0 when done or when nothing overlaps, 1 on failure, 2 if an image is to go into itself,
// and 10 if it may not be changed or has blocks.
int QRTPixelImage::InsertPixelImage(int x, int y, const QRTPixelImage* source, int transparent)
{
    if (!BeginChange())
        return 10;
    if (HasBlockFormat(_format))
        return Failure("Format", 10);
    if (source == this)
        return 2;
    if (!IsValid() || !source || !source->IsValid())
        return Failure("InternalErrorNULL", 1);
    if (IsOutside(x, source->_width, _width) || IsOutside(y, source->_height, _height))
        return 0;
    // Owns the converted source if one is needed, and has to outlive `same`, which may point to
    // it.
    QRTRef<QRTPixelImage> copy;
    const QRTPixelImage* const same = source->InFormat(_format, copy);
    if (!same)
        return Failure("InternalErrorNULL", 1);

    const Overlap columns = FindOverlap(x, same->_width, _width), rows = FindOverlap(y, same->_height, _height);
    if (_format == QRTPixelsBilevel) {
        // The new rows are collected apart and moved in at the end, so running out of memory
        // halfway leaves the image unchanged.
        RowCodes merged;
        const bool whole = HasMemoryFor([&] {
            merged.resize(rows.count);
            for (int i = 0; i < rows.count; ++i) {
                const RowCode& row = _rows[rows.target + i];
                const RowCode& inserted = same->_rows[rows.source + i];
                const int end = columns.target + columns.count;
                RowRuns runs;
                // Each row is the old left part, the inserted piece and the old right part. An
                // image 30 wide at -10 over a width of 100 gives nothing on the left, its own
                // columns 10 to 30 shifted by -10, then the old 20 to 100.
                runs.AddPart(row.code, row.length, 0, columns.target, 0);
                runs.AddPart(inserted.code, inserted.length, columns.source, columns.source + columns.count,
                             columns.target - columns.source);
                runs.AddPart(row.code, row.length, end, _width, 0);
                merged[i].Encode(std::move(runs).Finish(_width));
            }
        });
        if (!whole)
            return 1;
        std::move(merged.begin(), merged.end(), _rows.begin() + rows.target);
    } else
        WithPixelType(_format, [&]<class Pixel>(Pixel) {
            const unsigned char* const pixels = same->GetPixelsToRead();
            // The transparent colour is the first pixel of the source's last row, even where that
            // row lies outside the overlap.
            const Pixel key = AsPixels<Pixel>(pixels)[std::size_t(same->_height - 1) * same->_width];
            const auto insert = [&](auto merge) {
                MergePixels<Pixel>(_pixels.get(), _width, pixels, same->_width, columns, rows, merge);
            };
            if (transparent)
                insert([key](Pixel old, Pixel pixel) { return pixel == key ? old : pixel; });
            else
                insert([](Pixel, Pixel pixel) { return pixel; });
        });
    PixelsChanged();
    return 0;
}

// Source pixels of the given colour are left out and the old ones show through. Where the format
// has alpha, the target keeps its own and takes over the colour alone.
int QRTPixelImage::InsertPixelImage(int x, int y, const QRTPixelImage& source, unsigned char red, unsigned char green,
                                    unsigned char blue)
{
    if (_format == QRTPixelsBilevel || HasBlockFormat(_format))
        return 1;
    if (!BeginChange())
        return 10;
    if (&source == this)
        return 2;
    if (!IsValid() || !source.IsValid())
        return Failure("InternalErrorNULL", 1);
    if (IsOutside(x, source._width, _width) || IsOutside(y, source._height, _height))
        return 0;
    QRTRef<QRTPixelImage> copy;
    const QRTPixelImage* const same = source.InFormat(_format, copy);
    if (!same)
        return Failure("InternalErrorNULL", 1);

    const Overlap columns = FindOverlap(x, same->_width, _width), rows = FindOverlap(y, same->_height, _height);
    WithPixelType(_format, [&]<class Pixel>(Pixel) {
        MergePixels<Pixel>(_pixels.get(), _width, same->GetPixelsToRead(), same->_width, columns, rows,
                           [=](Pixel old, Pixel pixel) {
                               if (HasSameColour(pixel, red, green, blue))
                                   return old;
                               if constexpr (requires { pixel.alpha; })
                                   pixel.alpha = old.alpha;
                               return pixel;
                           });
    });
    PixelsChanged();
    return 0;
}

// Gives this image itself if the format fits, without copying; otherwise `copy` holds the result
// and the pointer is good as long as it does. Null if Duplicate cannot make the format, as with
// blocks to grey.
const QRTPixelImage* QRTPixelImage::InFormat(QRTPixelImageFormat format, QRTRef<QRTPixelImage>& copy) const
{
    if (GetFormat() == format)
        return this;
    copy = QRTRef<QRTPixelImage>::Take(Duplicate(format));
    return copy.Get();
}

int QRTPixelImage::InvertLineProgression()
{
    if (!IsValid())
        return 2;
    const int result = _format == QRTPixelsBilevel ? FlipBiLevel() : FlipBitmap();
    if (result == 0)
        PixelsChanged();
    return result;
}

/// Blocks stay as they are: their rows hold four rows of pixels each.
int QRTPixelImage::FlipBitmap()
{
    if (!_pixels)
        return Failure("Invalid bitmap", 2);
    if (!BeginChange())
        return 10;
    const std::size_t rowSize = _width * PixelSize(_format);
    unsigned char* low = _pixels.get();
    unsigned char* high = low + rowSize * (_height - 1);
    // With an odd height the middle row stays: of 5 rows, 0 and 4 change places, then 1 and 3, and
    // both pointers meet at row 2.
    for (; low < high; low += rowSize, high -= rowSize)
        std::swap_ranges(low, low + rowSize, high);
    return 0;
}

int QRTPixelImage::FlipBiLevel()
{
    if (_rows.empty())
        return Failure("Invalid bilevel", 5);
    if (!_modifiable)
        return Failure("ReadOnly", 10);
    // Only the order of the rows changes, so no code has to be unpacked.
    std::reverse(_rows.begin(), _rows.end());
    return 0;
}

QRTPixelImage* QRTPixelImage::CreateRotatedImage(int angle) const
{
    if (!IsValid() || HasBlockFormat(_format))
        return nullptr;
    if (angle != 90 && angle != 180 && angle != 270)
        return Failure("BadRotated");
    auto rotated = angle == 180 ? NewImage(_width, _height, _format) : NewImage(_height, _width, _format);
    if (!rotated)
        return nullptr;
    // After a quarter turn the old rows are columns, so the two pixel sizes change places along
    // with width and height.
    rotated->_xPixelSize = angle == 180 ? _xPixelSize : _yPixelSize;
    rotated->_yPixelSize = angle == 180 ? _yPixelSize : _xPixelSize;

    if (_format == QRTPixelsBilevel) {
        // Stays false if memory runs out inside the lambda, so the answer of HasMemoryFor is not
        // needed.
        bool turned = false;
        HasMemoryFor(
            [&] { turned = angle == 180 ? TurnRowsRound(rotated->_rows) : TurnRows(rotated->_rows, angle == 270); });
        if (!turned)
            return nullptr;
    } else
        WithPixelType(_format, [&]<class Pixel>(Pixel) {
            const Pixel* const source = AsPixels<Pixel>(_pixels.get());
            Pixel* const target = AsPixels<Pixel>(rotated->_pixels.get());
            if (angle == 180)
                std::reverse_copy(source, source + std::size_t(_width) * _height, target);
            else
                TurnPixels(source, _width, _height, target, angle == 270);
        });
    return rotated.Detach();
}

bool QRTPixelImage::TurnRowsRound(RowCodes& target) const
{
    for (int y = 0; y < _height; ++y) {
        const RowCode& row = _rows[_height - 1 - y];
        if (!row.code || row.length < 1)
            continue;
        // Runs alternate between white and black and begin with white. Over ten columns, 3 7 gets
        // a 0 added and turns into 0 7 3, while 0 4 6 turns into 6 4 0 and loses its last 0.
        std::vector<unsigned> runs = CCITT::decode(row.code, row.length, _width);
        if (runs.size() % 2 == 0) // the last run, black, becomes the first, which is white
            runs.push_back(0);
        std::reverse(runs.begin(), runs.end());
        if (runs.back() == 0) // nothing white stood before the first black one
            runs.pop_back();
        target[y].Encode(runs);
    }
    return true;
}

/// As TurnPixels does it, on bits: eight columns at a time become rows.
bool QRTPixelImage::TurnRows(RowCodes& target, bool backwards) const
{
    const std::size_t rowSize = BitRowSize(_width), turnedSize = BitRowSize(_height);
    const std::unique_ptr<unsigned char[]> bits(CreateUncompressedBitmap(0, QRTWhiteIsZero));
    const auto turned = NewWorkMemory<unsigned char>(8 * turnedSize);
    if (!bits || !turned)
        return false;
    for (int left = 0; left < _width; left += 8) {
        for (int i = 0; i < _height; i += 8) {
            std::uint64_t square = 0;
            for (int k = i; k < i + 8; ++k) {
                const int row = backwards ? k : _height - 1 - k;
                // The first row read ends up in the highest byte, as Transpose expects. Rows past
                // the height count as white, and the test also keeps the index inside the bitmap.
                square = square << 8 | (k < _height ? bits[row * rowSize + left / 8] : 0);
            }
            square = Transpose(square);
            // The lowest byte is the last of the eight turned rows, so k counts down. Every byte
            // in use is written again for each strip, so `turned` needs no clearing in between.
            for (int k = 8; k-- > 0; square >>= 8)
                turned[k * turnedSize + i / 8] = static_cast<unsigned char>(square);
        }
        // The last strip can be narrower than eight columns: with width 10 and left 8 only two
        // rows result, 8 and 9, or 1 and 0 with `backwards`.
        for (int k = 0; k < std::min(8, _width - left); ++k) {
            RowCode& row = target[backwards ? _width - 1 - left - k : left + k];
            row.length = static_cast<int>(CCITT::encode(row.code, &turned[k * turnedSize], _height));
        }
    }
    return true;
}
