/*
 * Changes the pixels of an image where they lie (dithering, sharpening, swapping colours, setting
 * alpha) and reads colours from them. A change first passes the checks that can refuse it, then
 * BeginChange, then writes. BeginChange has to come before any pointer into _pixels is taken for
 * writing, because the pixels may be borrowed and the image may have to get its own. GetBgColor
 * samples the picture and counts colours, and ModifyBgColor feeds its answer to ModifyColor. The
 * methods differ in what a failure number means, so a caller can't compare them across methods.
 */
#include "images/QRTPixelImage.h"

#include "images/PixelRows.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <numeric>
#include <span>

using namespace QRTInternal;

// Pixels in other colours, in place.

namespace {

// Views the bytes as pixels of one type. Pixel has to match the image's format, because the length
// is counted in pixels and not in bytes. The width is widened before the product, so that a large
// image doesn't overflow int.
template <class Pixel>
std::span<Pixel> PixelSpan(unsigned char* pixels, int width, int height)
{
    return {AsPixels<Pixel>(pixels), std::size_t(width) * height};
}

/// What error diffusion makes of a level: black or white, and the shares of the error that its neighbours get. Division
/// truncates each share, so together they are never more than the error and levels stay within 127 of a byte.
struct Diffusion
{
    std::int8_t right, belowLeft, below, belowRight;
};
// The indices a level can have. The largest error is 127 either way, and its shares 55, 23, 39 and
// 7 add up to 124. A pixel collects one share of each kind, so its level lies between -124 and
// 379, inside the table.
constexpr int LowestLevel = -127, HighestLevel = 255 + 127;
constexpr auto Diffusions = [] {
    std::array<Diffusion, HighestLevel - LowestLevel + 1> diffusions;
    for (int level = LowestLevel; level <= HighestLevel; ++level) {
        // Levels up to 127 become black and keep their whole value as error; higher ones become
        // white and are short of 255. Level 100 gives error 100 and the shares 43, 18, 31 and 6.
        // Level 200 gives error -55 and the shares -24, -10, -17 and -3.
        const int error = level > 127 ? level - 255 : level;
        const auto share = [error](int part) { return static_cast<std::int8_t>(part * error / 16); };
        diffusions[level - LowestLevel] = {share(7), share(3), share(5), share(1)};
    }
    return diffusions;
}();

/// One row of bytes of an image that is sharpened: the byte itself and its eight neighbours. A neighbour outside the
/// image stands for the byte itself, so that it takes no part.
struct Neighbours
{
    const unsigned char *here, *left, *right, *above, *below, *aboveLeft, *aboveRight, *belowLeft, *belowRight;
};

// Adds to a byte its differences from the straight and the diagonal neighbours, each kind with its
// own weight. With 100 among eight neighbours of 90 both sums are 40; weights 1 and 0.7071 give
// 100 + 40 + 28.28 + 0.5, stored as 168. The half rounds, and the clamp has to come before the
// cast because the sum can leave the range of a byte.
void SharpenBytes(const Neighbours& near, unsigned char* out, std::size_t count, float straight, float diagonal)
{
    const auto [here, left, right, above, below, aboveLeft, aboveRight, belowLeft, belowRight] = near;
    for (std::size_t i = 0; i < count; ++i) {
        const int four = 4 * here[i];
        const int cross = four - (left[i] + right[i] + above[i] + below[i]);
        const int corners = four - (aboveLeft[i] + aboveRight[i] + belowLeft[i] + belowRight[i]);
        const float value = here[i] + straight * cross + diagonal * corners + 0.5f;
        out[i] = static_cast<unsigned char>(static_cast<int>(std::min(std::max(value, 0.0f), 255.0f)));
    }
}

struct ColourCount
{
    RGBPixel colour;
    int count;
};

/// Distinct colours of three diagonals through the picture, in order of appearance.
std::vector<ColourCount> SampleColours(const RGBPixel* pixels, int width, int height)
{
    // The diagonals cover the left sixth, the middle two thirds and the right sixth. At width 600,
    // side is 100 and middle 400, so row 450 is read at columns 50, 150 and 550. Rounding down
    // keeps the last column below the width. A width under 6 would make side 0 and the remainder
    // undefined; GetBgColor refuses such images beforehand.
    const int side = static_cast<int>(static_cast<float>(width) / 6.0f);
    const int middle = static_cast<int>(static_cast<float>(width) * 2.0f / 3.0f);
    // At most 1000 rows are read, evenly spaced from the first: of 2500 rows those from 0 to 1998
    // in steps of 2. Since step times 1000 never exceeds a height of 1000 or more, y stays inside
    // the picture.
    const int step = std::max(height / 1000, 1);
    std::vector<ColourCount> found;
    for (int sample = 0; sample < std::min(height, 1000); ++sample) {
        const int y = sample * step;
        for (int x : {y % side, y % middle + side, y % side + middle + side}) {
            const RGBPixel colour = pixels[std::size_t(y) * width + x];
            const auto known = std::find_if(found.begin(), found.end(),
                                            [colour](const ColourCount& entry) { return entry.colour == colour; });
            if (known != found.end())
                ++known->count;
            else
                found.push_back({colour, 1});
        }
    }
    return found;
}

} // namespace

// ---- black and white

int QRTPixelImage::Dither()
{
    if (_format != QRTPixelsGrey || !IsValid())
        return 1;
    if (!BeginChange())
        return 2;
    // What each pixel gets from the row before. The first place takes what falls outside on the left.
    const auto errors = NewWorkMemory<int>(std::size_t(_width) + 1);
    if (!errors)
        return 1;
    // The first row has no row before it and so must start without any error.
    std::fill_n(errors.get(), std::size_t(_width) + 1, 0);

    unsigned char* row = _pixels.get();
    for (int y = 0; y < _height; ++y, row += _width) {
        int toRight = 0, toBelow = 0, toBelowRight = 0;
        for (int x = 0; x < _width; ++x) {
            // Place x + 1 still holds what the previous row left for this pixel; this row has
            // written only up to place x.
            const int level = row[x] + errors[x + 1] + toRight;
            const Diffusion& error = Diffusions[level - LowestLevel];
            row[x] = level > 127 ? 255 : 0;
            toRight = error.right;
            // The pixel below and to the left has now got its last share, so its sum can be
            // stored. toBelow and toBelowRight carry the unfinished sums of the next two places,
            // which lets one row of errors serve both the reading and the writing.
            errors[x] = toBelow + error.belowLeft;
            toBelow = toBelowRight + error.below;
            toBelowRight = error.belowRight;
        }
        // The last pixel has no right neighbour to add a share below it, so its sum is stored
        // here. The shares that would leave the image on the right are dropped.
        errors[_width] = toBelow;
    }
    PixelsChanged();
    return 0;
}

// Pixels above the mean become 255, the others 0, and the format stays grey. The mean is rounded
// down: 10, 20 and 27 give 19, so only the 10 turns black. In an image of a single level nothing
// lies above the mean, and even a white one turns black.
int QRTPixelImage::DitherAverageThreshold()
{
    if (_format != QRTPixelsGrey || !IsValid())
        return 1;
    if (!BeginChange())
        return 2;
    const std::span pixels(_pixels.get(), std::size_t(_width) * _height);
    const auto mean =
        static_cast<unsigned char>(std::accumulate(pixels.begin(), pixels.end(), std::uint64_t(0)) / pixels.size());
    for (unsigned char& pixel : pixels)
        pixel = pixel > mean ? 255 : 0;
    PixelsChanged();
    return 0;
}

// ---- sharpening

int QRTPixelImage::Sharpen(int percent)
{
    if (!HasByteFormat(_format) || !IsValid() || _width < 3 || _height < 3)
        return 1;
    if (percent < 1)
        return 2;
    if (!BeginChange())
        return 2;

    const std::size_t pixel = PixelSize(_format), rowSize = _width * pixel;
    // Two rows lag behind, so the picture can be written while its old rows are read.
    const auto rows = NewWorkMemory<unsigned char>(2 * rowSize);
    if (!rows)
        return 1;
    // Diagonal neighbours are farther away by the square root of 2 and weigh less by that factor:
    // 50 percent gives 0.5 and about 0.354.
    const float straight = static_cast<float>(percent) / 100.0f, diagonal = straight / 1.4142135f;
    // The two buffers take turns: one keeps the old bytes of the current row, the other those of
    // the row above, which is already overwritten in the picture. The row below is read from the
    // picture itself, as it hasn't been written yet.
    unsigned char *above = nullptr, *old = rows.get(), *spare = rows.get() + rowSize;
    for (int y = 0; y < _height; ++y) {
        unsigned char* const row = _pixels.get() + y * rowSize;
        std::memcpy(old, row, rowSize);
        const unsigned char* const below = y + 1 < _height ? row + rowSize : nullptr;

        // Sharpens the bytes from begin to end of this row. Where a neighbour is missing, `here`
        // takes its place and the difference becomes 0, so edges need no other formula. Bytes are
        // compared at a distance of one pixel, so each channel, alpha included, meets only its own
        // kind.
        const auto sharpen = [&](std::size_t begin, std::size_t end, bool hasLeft, bool hasRight) {
            const unsigned char* const here = old + begin;
            const auto at = [&](const unsigned char* line, bool has, std::ptrdiff_t offset) {
                return line && has ? line + begin + offset : here;
            };
            const std::ptrdiff_t step = pixel;
            SharpenBytes({here, at(old, hasLeft, -step), at(old, hasRight, step), at(above, true, 0),
                          at(below, true, 0), at(above, hasLeft, -step), at(above, hasRight, step),
                          at(below, hasLeft, -step), at(below, hasRight, step)},
                         row + begin, end - begin, straight, diagonal);
        };
        // Only the first and the last pixel lack a side, so they are done apart from the rest. The
        // width of at least 3 leaves pixels between them.
        sharpen(0, pixel, false, true);
        sharpen(pixel, rowSize - pixel, true, true);
        sharpen(rowSize - pixel, rowSize, true, false);

        above = old;
        std::swap(old, spare);
    }
    PixelsChanged();
    return 0;
}

// ---- colours

int QRTPixelImage::GetBgColor(unsigned char* colors, unsigned count) const
{
    if (_format != QRTPixelsRGB)
        return Failure("Format", -1);
    if (!colors || count < 1 || count > 4)
        return Failure("BgColorS4", -3);
    if (!_pixels)
        return Failure("InternalErrorNULL", -1);
    if (_width < 20 || _height < 20)
        return Failure("BgColorSmall", -2);

    // The list grows with the number of different colours. When HasMemoryFor answers false,
    // nothing has been written to `colors` yet.
    std::vector<ColourCount> found;
    if (!HasMemoryFor([&] { found = SampleColours(AsPixels<RGBPixel>(_pixels.get()), _width, _height); }))
        return -1;
    // The loop below stops at the first colour that is too rare, so the frequent ones must come
    // first. Equally frequent colours keep their order of appearance.
    std::stable_sort(found.begin(), found.end(),
                     [](const ColourCount& a, const ColourCount& b) { return a.count > b.count; });
    // Three samples are taken from a row, so this is the share of 1 / (3 * count) of them. With
    // 600 rows and a count of 2 there are 1800 samples, and a colour needs more than 300.
    const float enough = static_cast<float>(std::min(_height, 1000)) / static_cast<float>(count);
    int written = 0;
    for (const ColourCount& entry : found) {
        if (written == static_cast<int>(count) || static_cast<float>(entry.count) <= enough)
            break;
        // The caller's array needs room for 3 * count bytes; entries beyond the answered number
        // stay untouched.
        std::memcpy(colors + 3 * written++, &entry.colour, 3);
    }
    return written;
}

// Replaces exact matches of red, green and blue only. Alpha takes no part in the comparison and is
// left as it was.
int QRTPixelImage::ModifyColor(unsigned char oldRed, unsigned char oldGreen, unsigned char oldBlue, unsigned char red,
                               unsigned char green, unsigned char blue)
{
    if (_format != QRTPixelsRGB && _format != QRTPixelsRGBA)
        return Failure("Format", 2);
    if (!BeginChange())
        return 1;
    if (!_pixels)
        return Failure("InternalErrorNULL", 2);
    const auto replace = [=]<class Pixel>(std::span<Pixel> pixels) {
        for (Pixel& pixel : pixels) {
            const bool same = HasSameColour(pixel, oldRed, oldGreen, oldBlue);
            pixel.red = same ? red : pixel.red;
            pixel.green = same ? green : pixel.green;
            pixel.blue = same ? blue : pixel.blue;
        }
    };
    if (_format == QRTPixelsRGB)
        replace(PixelSpan<RGBPixel>(_pixels.get(), _width, _height));
    else
        replace(PixelSpan<RGBAPixel>(_pixels.get(), _width, _height));
    PixelsChanged();
    return 0;
}

int QRTPixelImage::ModifyBgColor(unsigned count, unsigned char red, unsigned char green, unsigned char blue)
{
    if (_format != QRTPixelsRGB)
        return Failure("Format", 2);
    if (!_modifiable)
        return Failure("ReadOnly", 1);
    if (count > 4)
        return Failure("BgColorS4", 3);
    unsigned char colours[4][3];
    // All colours are found before the first one is replaced, as a replacement would change the
    // counts. GetBgColor's failures are below 0, so the loop doesn't run then and the answer is
    // still 0; a count of 0 ends the same way.
    const int found = count > 0 ? GetBgColor(colours[0], count) : 0;
    for (int i = 0; i < found; ++i)
        ModifyColor(colours[i][0], colours[i][1], colours[i][2], red, green, blue);
    PixelsChanged();
    return 0;
}

// Does nothing, without a word, when the image can't be changed or isn't kept as bytes. In a grey
// image only `red` and `keepRed` matter. Alpha is never written.
void QRTPixelImage::Clear(unsigned char red, unsigned char green, unsigned char blue, unsigned char keepRed,
                          unsigned char keepGreen, unsigned char keepBlue)
{
    if (!HasByteFormat(_format) || !IsValid() || !_modifiable || !BeginChange())
        return;
    WithPixelType(_format, [&]<class Pixel>(Pixel) {
        for (Pixel& pixel : PixelSpan<Pixel>(_pixels.get(), _width, _height))
            if constexpr (requires { pixel.grey; })
                pixel.grey = pixel.grey == keepRed ? keepRed : red;
            else {
                const bool kept = pixel.red == keepRed || pixel.green == keepGreen || pixel.blue == keepBlue;
                pixel.red = kept ? pixel.red : red;
                pixel.green = kept ? pixel.green : green;
                pixel.blue = kept ? pixel.blue : blue;
            }
    });
    PixelsChanged();
}

// Coordinates are unsigned, so a negative one passed in becomes huge and fails the range check. A
// grey image gives its level in `red` alone; targets without a channel in the format keep their
// old value, so callers should set them beforehand.
QRTPixelImageFormat QRTPixelImage::GetColorAtPixel(unsigned x, unsigned y, unsigned* red, unsigned* green,
                                                   unsigned* blue, unsigned* alpha) const
{
    if (HasBlockFormat(_format))
        return QRTPixelsNone;
    if (x >= static_cast<unsigned>(_width) || y >= static_cast<unsigned>(_height) || !HasByteFormat(_format) ||
        !_pixels) {
        QRTStatCleaner::SetError("InternalErrorFormat");
        return QRTPixelsNone;
    }
    const auto give = [](unsigned* target, unsigned char value) {
        if (target)
            *target = value;
    };
    WithPixelType(_format, [&]<class Pixel>(Pixel) {
        const Pixel pixel = AsPixels<Pixel>(_pixels.get())[x + std::size_t(_width) * y];
        if constexpr (requires { pixel.grey; })
            give(red, pixel.grey);
        else {
            give(red, pixel.red);
            give(green, pixel.green);
            give(blue, pixel.blue);
        }
        if constexpr (requires { pixel.alpha; })
            give(alpha, pixel.alpha);
    });
    return _format;
}

// ---- transparency

int QRTPixelImage::InvertTransparency()
{
    if ((_format != QRTPixelsGreyAlpha && _format != QRTPixelsRGBA) || !_pixels)
        return 1;
    if (!BeginChange())
        return 2;
    // The pixels count as `_width` groups of `_height`: a chequered pattern on square images.
    const std::size_t pixelSize = PixelSize(_format);
    // Alpha is the last byte of a pixel. With width 3 and height 2 the six pixels form three
    // groups of two, and those at 0, 3 and 4 are complemented, 255 becoming 0.
    unsigned char* alpha = _pixels.get() + pixelSize - 1;
    for (int group = 0; group < _width; ++group)
        for (int place = 0; place < _height; ++place, alpha += pixelSize)
            if ((group + place) % 2 == 0)
                *alpha = 255 - *alpha;
    _secondary = nullptr;
    _contentNumber = 0;
    return 0;
}

int QRTPixelImage::SetTransparency(unsigned char alpha)
{
    if (_format != QRTPixelsRGBA)
        return Failure("Format", 1);
    if (!_pixels)
        return Failure("InternalErrorNULL", 3);
    if (!BeginChange())
        return 2;
    const auto pixels = PixelSpan<RGBAPixel>(_pixels.get(), _width, _height);
    // The first pixel of the last stored row, at index 8 in an image of 4 by 3. It has to be a
    // copy, because the loop reaches this pixel too and may change it while others are still to be
    // compared.
    const RGBAPixel key = pixels[pixels.size() - _width];
    for (RGBAPixel& pixel : pixels)
        pixel.alpha = pixel == key ? alpha : pixel.alpha;
    PixelsChanged();
    return 0;
}

// Recolours pixels with an alpha of 128 or less and keeps that alpha, so they stay as transparent
// as before.
int QRTPixelImage::ChangeTransparencyToColor(unsigned char red, unsigned char green, unsigned char blue)
{
    if (_format != QRTPixelsRGBA)
        return Failure("Format", 1);
    if (!_pixels)
        return Failure("InternalErrorNULL", 1);
    if (!BeginChange())
        return 2;
    for (RGBAPixel& pixel : PixelSpan<RGBAPixel>(_pixels.get(), _width, _height))
        pixel = pixel.alpha <= 128 ? RGBAPixel{red, green, blue, pixel.alpha} : pixel;
    PixelsChanged();
    return 0;
}
