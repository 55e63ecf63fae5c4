/*
 * Makes resized copies of pixel images; the source stays as it is. Both public overloads end in
 * the one that takes a width and height, which picks a method by format, quality and whether a
 * side grows: nearest pixel, mean of the covered pixels, or bilinear blend. The methods turn
 * destination positions into source positions once for the columns and then go down the rows.
 * Black and white images work on coded rows, or take a detour through grey. Blocks of 4 x 4 pixels
 * are refused, and a lack of work memory shows as null.
 */
#include "images/QRTPixelImage.h"

#include "images/CCITT.h"
#include "images/PixelRows.h"

#include <algorithm>
#include <cstring>

using namespace QRTInternal;

// Other sizes. Destination pixel i has its centre at (i + 0.5) x ratio of the source.

namespace {

/// Nearest source position; single precision can step past the end of very large images.
int NearestPosition(int position, float ratio, int size)
{
    // From 4 pixels to 8 the ratio is 0.5: position 0 gives 0.25 and so 0, position 7 gives 3.75
    // and so 3. The minimum is taken in double, before the cast, so the result stays an index
    // below the size.
    return static_cast<int>(std::min<double>((static_cast<float>(position) + 0.5f) * ratio, size - 1));
}

/// For each destination column its source column.
std::unique_ptr<std::int32_t[]> NearestColumns(int width, int sourceWidth)
{
    const float ratio = static_cast<float>(sourceWidth) / static_cast<float>(width);
    // Null without memory, so callers test it before they use a column.
    auto columns = NewWorkMemory<std::int32_t>(width);
    if (columns)
        for (int i = 0; i < width; ++i)
            columns[i] = NearestPosition(i, ratio, sourceWidth);
    return columns;
}

/// The first source position behind the first `count` destination ones.
int GroupEnd(int count, float ratio, int size)
{
    // From 10 pixels to 4 the ratio is 2.5 and the ends are 3, 5, 8 and 10, so the groups have 3,
    // 2, 3 and 2 pixels. One group begins where the last one ended: no pixel is left out or
    // counted twice.
    return static_cast<int>(std::min<double>(static_cast<float>(count) * ratio + 0.5f, size));
}

int ScaledSize(int size, float factor) ///< 0: out of range
{
    // A size of 5 with factor 0.5 gives 3.0 and so 3; 3 with factor 0.1 gives 0.8, which is
    // refused. The range is tested before the cast, since casting a float that an int can't hold
    // is undefined. A factor that is not a number fails both comparisons and gives 0 too.
    const float scaled = static_cast<float>(size) * factor + 0.5f;
    return scaled >= 1 && scaled < 2147483648.0f ? static_cast<int>(scaled) : 0;
}

/// To the nearest; a half goes up.
unsigned char RoundToByte(float value)
{
    // 254.5 is cut to 254, the rest of 0.5 adds 1, and the result is 255. The clamp comes last, so
    // that rounding can't wrap a byte round to 0.
    int whole = static_cast<int>(value);
    whole += value - static_cast<float>(whole) >= 0.5f;
    return static_cast<unsigned char>(std::clamp(whole, 0, 255));
}

/// Where bilinear interpolation lies between two neighbours.
struct Blend
{
    // For a centre at 0.75 the index is 1 and the fraction 0.25: three quarters of pixel 0 and one
    // quarter of pixel 1.
    std::int32_t index; // of the second neighbour: 0 and the size lie on an edge
    float fraction;
};

template <int Channels>
void BlendColumns(const float* row, const Blend* columns, float* out, int width)
{
    for (int i = 0; i < width; ++i) {
        // The row begins with an extra pixel, so the second neighbour's index, used as it is,
        // leads to the first neighbour; the second one follows it directly. Index 0 thus meets the
        // extra pixel on the left, and the largest index the one on the right.
        const float* const left = row + std::size_t(columns[i].index) * Channels;
        for (int c = 0; c < Channels; ++c)
            out[c] = (left[Channels + c] - left[c]) * columns[i].fraction + left[c];
        out += Channels;
    }
}

template <int Channels, class Sum>
void AverageColumns(const Sum* sums, const std::int32_t* ends, const double* shares, double rowShare,
                    unsigned char* out, int width)
{
    // The column runs on from one group to the next, so the ends must not decrease. The result is
    // cut, not rounded: a sum of 302 over 3 pixels gives 302.5 / 3, which is 100.8, and so 100.
    for (int i = 0, column = 0; i < width; ++i) {
        std::uint64_t totals[Channels] = {};
        for (; column < ends[i]; ++column)
            for (int c = 0; c < Channels; ++c)
                totals[c] += sums[std::size_t(column) * Channels + c];
        // The half keeps the product above the whole number when the division leaves nothing.
        for (int c = 0; c < Channels; ++c)
            *out++ = static_cast<unsigned char>((static_cast<double>(totals[c]) + 0.5) * (shares[i] * rowShare));
    }
}

/// Means of groups of pixels. `Sum` holds the sum of a group's rows.
template <class Sum, int Channels>
bool AveragePixels(const unsigned char* source, int sourceWidth, int sourceHeight, unsigned char* target, int width,
                   int height)
{
    // One row of sums is enough for an image of any height, since a group of rows is finished
    // before the next one starts. False means that there was no memory; the target is untouched
    // then.
    const std::size_t sourceRow = std::size_t(sourceWidth) * Channels, targetRow = std::size_t(width) * Channels;
    const auto sums = NewWorkMemory<Sum>(sourceRow);
    const auto columnEnds = NewWorkMemory<std::int32_t>(width);
    const auto columnShares = NewWorkMemory<double>(width);
    if (!sums || !columnEnds || !columnShares)
        return false;
    const float xRatio = static_cast<float>(sourceWidth) / static_cast<float>(width);
    const float yRatio = static_cast<float>(sourceHeight) / static_cast<float>(height);
    for (int i = 0, begin = 0; i < width; ++i) {
        columnEnds[i] = GroupEnd(i + 1, xRatio, sourceWidth);
        // The shares are worked out once for all rows. A divisor of at least 1 avoids a division
        // by zero should two ends coincide.
        columnShares[i] = 1.0 / std::max(columnEnds[i] - begin, 1);
        begin = columnEnds[i];
    }

    for (int j = 0, row = 0; j < height; ++j) {
        // Row and source move on together through the whole loop, so a source row is read once and
        // in order.
        const int begin = row, end = GroupEnd(j + 1, yRatio, sourceHeight);
        std::fill_n(sums.get(), sourceRow, Sum(0));
        for (; row < end; ++row, source += sourceRow)
            for (std::size_t i = 0; i < sourceRow; ++i)
                sums[i] += source[i];
        AverageColumns<Channels>(sums.get(), columnEnds.get(), columnShares.get(), 1.0 / std::max(end - begin, 1),
                                 target, width);
        target += targetRow;
    }
    return true;
}

} // namespace

QRTPixelImage* QRTPixelImage::CreateZoomedImage(float factor, int quality) const
{
    if (_format == QRTPixelsNone)
        return nullptr;
    // Here a failure is noted, whereas an invalid image above just gives null. A size that
    // ScaledSize finds out of range is passed on as 0.
    if (HasBlockFormat(_format))
        return Failure("Format");
    return CreateZoomedImage(ScaledSize(_width, factor), ScaledSize(_height, factor), quality);
}

QRTPixelImage* QRTPixelImage::CreateZoomedImage(int width, int height, int quality) const
{
    if (!IsValid() || HasBlockFormat(_format))
        return Failure("Format");

    QRTPixelImage* zoomed = nullptr;
    if (_format == QRTPixelsBilevel)
        zoomed = ZoomBILEVEL(width, height, quality);
    else if (PixelBufferSize(width, height, _format) > 0) {
        // One longer side is enough to count as growing. From 100 x 100 to 200 x 50, quality 3
        // blends in both directions, and quality 2 falls back to the nearest pixels. If no side
        // grows, 2 and 3 both take means.
        const bool grows = width > _width || height > _height;
        if (quality == 3 && grows)
            zoomed = ZoomQuality3(width, height);
        else if ((quality == 2 || quality == 3) && !grows)
            zoomed = ZoomQuality2(width, height);
        else
            zoomed = ZoomQuality1(width, height);
    }
    if (!zoomed)
        return Failure("Memory");
    // The pixel sizes are taken over as they are, not scaled with the image.
    zoomed->_xPixelSize = _xPixelSize;
    zoomed->_yPixelSize = _yPixelSize;
    return zoomed;
}

/// Each pixel from the nearest one.
QRTPixelImage* QRTPixelImage::ZoomQuality1(int width, int height) const
{
    // The nearest pixels of an equal size are the pixels themselves, so a plain copy does.
    if (width == _width && height == _height)
        return QRTPixelImage::Duplicate();
    auto zoomed = NewImage(width, height, _format);
    const auto columns = NearestColumns(width, _width);
    if (!zoomed || !columns)
        return nullptr;

    const float yRatio = static_cast<float>(_height) / static_cast<float>(height);
    WithPixelType(_format, [&]<class Pixel>(Pixel) {
        Pixel* target = AsPixels<Pixel>(zoomed->_pixels.get());
        // Row starts at -1, which no nearest position equals, so the first pass can't copy from
        // before the target. When an image grows, neighbouring rows often have the same source
        // row, and the finished row above is copied instead of being picked together again.
        for (int j = 0, row = -1; j < height; ++j, target += width) {
            const int nearest = NearestPosition(j, yRatio, _height);
            if (nearest == row) {
                std::copy_n(target - width, width, target);
                continue;
            }
            row = nearest;
            const Pixel* const source = AsPixels<Pixel>(_pixels.get()) + std::size_t(row) * _width;
            for (int i = 0; i < width; ++i)
                target[i] = source[columns[i]];
        }
    });
    return zoomed.Detach();
}

/// Each pixel is the mean of those that it covers; for images that do not grow.
QRTPixelImage* QRTPixelImage::ZoomQuality2(int width, int height) const
{
    auto zoomed = NewImage(width, height, _format);
    if (!zoomed)
        return nullptr;
    // 16777215 rows of 255 add up to 4278189825, which still fits below 4294967296. The narrower
    // sums serve all usual images.
    const bool highGroups = _height / height > 0xFFFFFF; // a sum of more rows than that leaves 32 bits
    const bool done = WithPixelType(_format, [&]<class Pixel>(Pixel) {
        const auto average =
            highGroups ? AveragePixels<std::uint64_t, sizeof(Pixel)> : AveragePixels<std::uint32_t, sizeof(Pixel)>;
        return average(_pixels.get(), _width, _height, zoomed->_pixels.get(), width, height);
    });
    return done ? zoomed.Detach() : nullptr;
}

/// Each channel between its four neighbours (bilinear); the edges go on outside.
QRTPixelImage* QRTPixelImage::ZoomQuality3(int width, int height) const
{
    const std::size_t channels = PixelSize(_format), sourceRow = _width * channels, targetRow = width * channels;
    auto zoomed = NewImage(width, height, _format);
    const auto columns = NewWorkMemory<Blend>(width);
    const auto row = NewWorkMemory<float>(sourceRow + 2 * channels); // with one more pixel on each side
    const auto blended = NewWorkMemory<float>(targetRow);
    if (!zoomed || !columns || !row || !blended)
        return nullptr;

    const float xRatio = static_cast<float>(_width) / static_cast<float>(width);
    const float yRatio = static_cast<float>(_height) / static_cast<float>(height);
    for (int i = 0; i < width; ++i) {
        // From 2 pixels to 4, column 0 has its centre at 0.25: index 0, fraction 0.75, between the
        // left extra pixel and pixel 0. Column 3 has it at 1.75: index 2, fraction 0.25, between
        // pixel 1 and the right extra pixel.
        const float centre = static_cast<float>((i + 0.5) * xRatio);
        columns[i].index = std::min(static_cast<int>(centre + 0.5), _width);
        columns[i].fraction = static_cast<float>(centre - (columns[i].index - 0.5));
    }
    const auto blendColumns = WithPixelType(_format, []<class Pixel>(Pixel) { return BlendColumns<sizeof(Pixel)>; });

    unsigned char* target = zoomed->_pixels.get();
    for (int j = 0; j < height; ++j, target += targetRow) {
        const int below = std::min(static_cast<int>((j + 0.5) * yRatio + 0.5), _height);
        const float fraction = (static_cast<float>(j) + 0.5f) * yRatio - static_cast<float>(below) + 0.5f;
        // At the top and bottom edges both pointers meet in the same row, so the blend gives that
        // row unchanged and nothing outside the image is read.
        const unsigned char* const first = _pixels.get() + std::max(below - 1, 0) * sourceRow;
        const unsigned char* const second = _pixels.get() + std::min(below, _height - 1) * sourceRow;
        float* const inner = row.get() + channels;
        for (std::size_t i = 0; i < sourceRow; ++i)
            inner[i] = static_cast<float>(second[i] - first[i]) * fraction + static_cast<float>(first[i]);
        // The extra pixels repeat the first and last pixel of the row just blended, so they have
        // to be filled anew before the columns are blended.
        std::copy_n(inner, channels, row.get());
        std::copy_n(inner + sourceRow - channels, channels, inner + sourceRow);

        blendColumns(row.get(), columns.get(), blended.get(), width);
        for (std::size_t i = 0; i < targetRow; ++i)
            target[i] = RoundToByte(blended[i]);
    }
    return zoomed.Detach();
}

/// Quality 1 takes the nearest pixels, every other one goes through grey levels and dithers them.
QRTPixelImage* QRTPixelImage::ZoomBILEVEL(int width, int height, int quality) const
{
    // The grey copy goes back through CreateZoomedImage, so growing and shrinking choose their
    // method there as for other formats. The references release the grey copy, and the zoomed one
    // if its change of format fails.
    if (quality != 1) {
        const auto grey = QRTRef<QRTPixelImage>::Take(QRTPixelImage::Duplicate(QRTPixelsGrey));
        if (!grey)
            return nullptr;
        auto zoomed = QRTRef<QRTPixelImage>::Take(grey->CreateZoomedImage(width, height, quality));
        return zoomed && zoomed->ChangeFormat(QRTPixelsBilevel) == 0 ? zoomed.Detach() : nullptr;
    }
    if (width == _width && height == _height)
        return QRTPixelImage::Duplicate();
    auto zoomed = NewImage(width, height, _format);
    if (!zoomed)
        return nullptr;
    const auto columns = NearestColumns(width, _width);
    const auto source = NewWorkMemory<unsigned char>(_width), target = NewWorkMemory<unsigned char>(width);
    if (!columns || !source || !target)
        return nullptr;
    const float yRatio = static_cast<float>(_height) / static_cast<float>(height);
    RowCodes& rows = zoomed->_rows;
    const bool whole = HasMemoryFor([&] {
        for (int j = 0, row = -1; j < height; ++j) {
            const int nearest = NearestPosition(j, yRatio, _height);
            if (nearest == row) {
                // A repeated source row needs no second decoding and encoding; its code is copied
                // from the row above.
                rows[j] = rows[j - 1].Copy();
                continue;
            }
            row = nearest;
            // A source row without code leaves the target row as NewImage made it. Row has been
            // set already, so further target rows with this source copy that state.
            if (!_rows[row].code)
                continue;
            // The row starts out white and the black runs are drawn into it. A run goes up to its
            // end but doesn't include it: from 3 to 5 blackens pixels 3 and 4.
            std::memset(source.get(), 255, _width);
            CCITT::for_each_black_run(_rows[row].code, _rows[row].length, _width, [&](unsigned begin, unsigned end) {
                std::memset(source.get() + begin, 0, end - begin);
            });
            for (int i = 0; i < width; ++i)
                target[i] = source[columns[i]];
            rows[j].length = static_cast<int>(CCITT::encode_from_grey(rows[j].code, target.get(), width));
        }
    });
    return whole ? zoomed.Detach() : nullptr;
}
