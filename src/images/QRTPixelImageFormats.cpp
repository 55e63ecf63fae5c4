/*
 * Converts the pixels of an image into another format: in place, as a new image, or as a buffer
 * for reading. CreateBitmap is the centre for byte formats and chooses between coded bilevel rows,
 * blocks unpacked by the driver, and a loop over two pixel types. Bilevel results pass through a
 * grey copy, which is dithered and then encoded as rows. New pixels are complete before TakePixels
 * or TakeRows puts them in place, so a failed conversion leaves the image as it was. Reordered
 * layouts are kept in _secondary for the next reader.
 */
#include "images/QRTPixelImage.h"

#include "card/QRTDriver.h"
#include "images/CCITT.h"
#include "images/PixelRows.h"
#include "images/QRTImageCoders.h"

#include <cstring>
#include <span>

using namespace QRTInternal;

// Pixels in another format: for good, as a copy, or only to be read.

namespace {

unsigned char GreyOf(GreyPixel pixel)
{
    return pixel.grey;
}
unsigned char GreyOf(GreyAlphaPixel pixel)
{
    return pixel.grey;
}
template <class Colour>
unsigned char GreyOf(Colour pixel)
{
    // The weights add up to 10, so white stays 255 and the largest sum, 2550, fits 16 bits. The
    // division cuts off: pure red gives 765 / 10 = 76.
    return static_cast<std::uint16_t>(3 * pixel.red + 6 * pixel.green + pixel.blue) / 10;
}

template <class Pixel>
constexpr bool HasAlphaChannel = requires(Pixel pixel)
{
    pixel.alpha;
};
template <class Pixel>
constexpr bool HasColour = requires(Pixel pixel)
{
    pixel.red;
};

// Channels the target lacks are dropped, so alpha is not blended into the colour. Grey spreads
// over all three colours, and a source without alpha comes out opaque.
template <class To, class From>
To ConvertPixel(From from)
{
    To to;
    if constexpr (!HasColour<To>)
        to.grey = GreyOf(from);
    else if constexpr (HasColour<From>) {
        to.red = from.red;
        to.green = from.green;
        to.blue = from.blue;
    } else
        to.red = to.green = to.blue = from.grey;
    if constexpr (HasAlphaChannel<To>) {
        if constexpr (HasAlphaChannel<From>)
            to.alpha = from.alpha;
        else
            to.alpha = 255;
    }
    return to;
}

template <class To, class From>
void ConvertPixels(const unsigned char* from, unsigned char* to, std::size_t count)
{
    const From* const source = AsPixels<From>(from);
    To* const target = AsPixels<To>(to);
    for (std::size_t i = 0; i < count; ++i)
        target[i] = ConvertPixel<To>(source[i]);
}

} // namespace

QRTPixelImage::PixelBuffer QRTPixelImage::CreateBitmap(QRTPixelImageFormat format) const
{
    if (!IsValid() || !HasByteFormat(format))
        return {};
    if (_format == QRTPixelsBilevel)
        return CreateBitmapFromRows(format);
    if (HasBlockFormat(_format))
        return CreateBitmapFromBlocks(format);

    PixelBuffer pixels = NewPixels(_width, _height, format);
    if (pixels)
        WithPixelType(_format, [&]<class From>(From) {
            WithPixelType(format, [&]<class To>(To) {
                ConvertPixels<To, From>(_pixels.get(), pixels.get(), std::size_t(_width) * _height);
            });
        });
    return pixels;
}

QRTPixelImage::PixelBuffer QRTPixelImage::CreateBitmapFromRows(QRTPixelImageFormat format) const
{
    PixelBuffer pixels = NewPixels(_width, _height, format);
    if (!pixels)
        return pixels;
    // Bytes of 255 mean white and, where there is alpha, opaque, so only the black runs have to be
    // drawn.
    std::memset(pixels.get(), 255, PixelBufferSize(_width, _height, format));
    WithPixelType(format, [&]<class Pixel>(Pixel) {
        const Pixel black = ConvertPixel<Pixel>(GreyPixel{0});
        Pixel* target = AsPixels<Pixel>(pixels.get());
        for (const RowCode& row : _rows) {
            CCITT::for_each_black_run(row.code, row.length, _width, [&](unsigned begin, unsigned end) {
                std::fill(target + begin, target + end, black);
            });
            target += _width;
        }
    });
    return pixels;
}

/// The graphics driver knows how to read blocks.
QRTPixelImage::PixelBuffer QRTPixelImage::CreateBitmapFromBlocks(QRTPixelImageFormat format) const
{
    QRTPixelImage* answer = nullptr;
    const int done = UncompressDXTNPixelImage(this, answer);
    // Taken over before the checks, so that the early return releases an answer too.
    const auto plain = QRTRef<QRTPixelImage>::Take(answer);
    if (done != 1 || !plain || (plain->_format != QRTPixelsRGB && plain->_format != QRTPixelsRGBA) ||
        plain->_width != _width || plain->_height != _height)
        return {};
    if (_blockProgression == QRTLinesReversed)
        plain->InvertLineProgression();
    // This leads back to CreateBitmap at most once, because plain holds RGB or RGBA and no blocks.
    if (plain->ChangeFormat(format) != 0)
        return {};
    return std::move(plain->_pixels);
}

// Gives 0 on success or if nothing has to change, 10 for a read-only image and 20 if the
// conversion fails. A target must be a byte format or bilevel.
int QRTPixelImage::ChangeFormat(QRTPixelImageFormat format)
{
    if (format == _format)
        return 0;
    if (!IsValid() || !(HasByteFormat(format) || format == QRTPixelsBilevel))
        return 20;
    if (format == QRTPixelsBilevel)
        return ChangeFormatBilevel(QRTDitherErrorDiffusion);
    if (!_modifiable)
        return Failure("ReadOnly", 10);
    PixelBuffer pixels = CreateBitmap(format);
    if (!pixels)
        return 20;
    TakePixels(_width, _height, format, std::move(pixels));
    PixelsChanged();
    return 0;
}

int QRTPixelImage::ChangeFormatBilevel(DITHER_MODE mode)
{
    if (!IsValid())
        return 20;
    if (!_modifiable)
        return Failure("ReadOnly", 10);
    // Comes after the test for read-only, so a read-only bilevel image gives 10 here but 0 from
    // ChangeFormat.
    if (_format == QRTPixelsBilevel)
        return 0;

    RowCodes rows = EncodeBlackAndWhite(mode);
    if (rows.empty())
        return 20;
    TakeRows(_width, _height, std::move(rows));
    PixelsChanged();
    return 0;
}

/// The levels are worked out on a copy: the pixels may be a caller's.
QRTPixelImage::RowCodes QRTPixelImage::EncodeBlackAndWhite(DITHER_MODE mode) const
{
    PixelBuffer pixels = CreateBitmap(QRTPixelsGrey);
    if (!pixels)
        return {};
    // This temporary image owns the grey buffer, so dithering can write to it while the method
    // stays const. A mode other than the two below encodes the grey levels undithered.
    QRTPixelImage grey;
    grey.TakePixels(_width, _height, QRTPixelsGrey, std::move(pixels));
    int failed = 0;
    if (mode == QRTDitherErrorDiffusion)
        failed = grey.Dither();
    else if (mode == QRTDitherAverageThreshold)
        failed = grey.DitherAverageThreshold();
    return failed ? RowCodes() : EncodeGrey(grey._pixels.get(), _width, _height);
}

QRTPixelImage* QRTPixelImage::Duplicate(QRTPixelImageFormat format) const
{
    if (!IsValid() || format == QRTPixelsNone)
        return nullptr;
    if (format == _format)
        return QRTPixelImage::Duplicate();
    // Blocks can be duplicated as RGB or RGBA only; any other new format gives null.
    if (HasBlockFormat(_format) && format != QRTPixelsRGB && format != QRTPixelsRGBA)
        return nullptr;

    QRTPixelImage* copy = new (std::nothrow) QRTPixelImage();
    if (!copy)
        return nullptr;
    // A failed conversion leaves the copy without pixels, and DiscardInvalid at the end deals with
    // that.
    if (format == QRTPixelsBilevel)
        copy->TakeRows(_width, _height, EncodeBlackAndWhite(QRTDitherErrorDiffusion));
    else if (PixelBuffer pixels = CreateBitmap(format))
        copy->TakePixels(_width, _height, format, std::move(pixels));
    copy->_xPixelSize = _xPixelSize;
    copy->_yPixelSize = _yPixelSize;
    copy->_blockProgression = _blockProgression;
    return DiscardInvalid(copy);
}

// ---- for readers that need another layout

unsigned char* QRTPixelImage::CreateUncompressedBitmap(int pad, PhotometricInterpretation interpretation) const
{
    if (_format != QRTPixelsBilevel || !IsValid())
        return nullptr;
    // Padded rows end on a multiple of four bytes: a row of 5 bytes takes (5 + 3) / 4 * 4 = 8.
    const std::size_t rowSize = pad ? (BitRowSize(_width) + 3) / 4 * 4 : BitRowSize(_width);
    const std::size_t size = rowSize * _height;
    unsigned char* const bitmap = new (std::nothrow) unsigned char[size]();
    if (!bitmap)
        return Failure("MemoryAllocFail");
    for (int y = 0; y < _height; ++y)
        CCITT::decode(bitmap + rowSize * y, _rows[y].code, _rows[y].length, _width);
    // Whole bytes are flipped, so the padding turns from zeros to ones as well.
    if (interpretation == QRTBlackIsZero)
        for (unsigned char& bits : std::span(bitmap, size))
            bits = ~bits;
    return bitmap;
}

// The result belongs to this image and must not be freed. A pointer into _secondary ends when a
// request for another layout replaces that copy.
const unsigned char* QRTPixelImage::GetSecondaryPixelsToRead(QRTSecondaryPixelImageFormat format,
                                                             QRTLineProgression progression)
{
    if (_format != QRTPixelsRGB && _format != QRTPixelsRGBA)
        return Failure("Format");
    const QRTPixelImageFormat stored = format == QRTSecondaryRGB ? QRTPixelsRGB : QRTPixelsRGBA;
    // ABGR and ARGB have RGBA as `stored` too; the last comparison keeps them from getting the
    // pixels in their stored order.
    if (progression == QRTLinesAsStored && stored == _format && format <= QRTSecondaryRGBA)
        return _pixels.get();
    if (_secondary && _secondaryFormat == format && _secondaryProgression == progression)
        return _secondary->_pixels.get();

    _secondary = QRTRef<QRTPixelImage>::Take(QRTPixelImage::Duplicate(stored));
    if (!_secondary)
        return nullptr;
    // Noted once the copy exists, because the test above takes these two as the description of
    // _secondary.
    _secondaryFormat = format;
    _secondaryProgression = progression;
    if (progression == QRTLinesReversed)
        _secondary->InvertLineProgression();

    // Each pixel is built from its old values before it is assigned, so this works in place. Red
    // 10, green 20, blue 30, alpha 255 becomes 255, 30, 20, 10 for ABGR and 255, 10, 20, 30 for
    // ARGB.
    if (format == QRTSecondaryABGR || format == QRTSecondaryARGB)
        for (RGBAPixel& pixel :
             std::span(AsPixels<RGBAPixel>(_secondary->_pixels.get()), std::size_t(_width) * _height))
            pixel = format == QRTSecondaryABGR ? RGBAPixel{pixel.alpha, pixel.blue, pixel.green, pixel.red}
                                               : RGBAPixel{pixel.alpha, pixel.red, pixel.green, pixel.blue};
    return _secondary->_pixels.get();
}

void* QRTPixelImage::GetHBITMAP() const
{
    if (_format == QRTPixelsBilevel || _format == QRTPixelsNone)
        return nullptr;
    if (!_pixels)
        return Failure("InternalErrorNULL");
    if (_format != QRTPixelsRGB)
        return Failure("Format");
    using Write = int(const unsigned char* pixels, int width, int height, void** bitmap);
    void* bitmap = nullptr;
    const int status = CallImageLibrary<Write>(RGBFormatLibrary, "WritePixels2HBITMAP", -1, -1, _pixels.get(), _width,
                                               _height, &bitmap);
    return status >= 0 ? bitmap : nullptr;
}
