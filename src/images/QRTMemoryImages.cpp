/*
 * Codes pixel images into memory buffers and reads them back from such buffers. Each writer begins
 * with Start, which clears the caller's buffer and count and checks the arguments, and then uses
 * the raster administrator or an entry of the image-format library. The library answers with a
 * number of bytes, which Write splits into the count and a status. The readers share one template
 * that differs only in the entry name and the type of the buffer.
 */
#include "images/QRTMemoryImages.h"

#include "images/PixelRows.h"
#include "images/QRTImageCoders.h"

#include <span>

using namespace QRTInternal;

namespace {

// Grey with alpha also counts as opaque, since both tables below turn it into grey anyway. The
// image must have passed Start, because its pixels are read unchecked.
bool IsOpaque(const QRTPixelImage& image)
{
    if (image.GetFormat() != QRTPixelsRGBA)
        return true;
    int width, height;
    image.GetSize(width, height);
    unsigned char alpha = 255;
    // The bitwise AND stays 255 only if every alpha is 255: one pixel of 254 makes it 254. The
    // cast comes before the product, as 50000 x 50000 pixels would overflow an int.
    for (const RGBAPixel& pixel : std::span(AsPixels<RGBAPixel>(image.GetPixelsToRead()), std::size_t(width) * height))
        alpha &= pixel.alpha;
    return alpha == 255;
}

constexpr CodedFormats WithoutAlpha = {QRTPixelsGrey, QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGB, QRTPixelsGrey};
// Differs from WithoutAlpha only in the fourth entry, which keeps RGBA.
constexpr CodedFormats WithAlpha = {QRTPixelsGrey, QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGBA, QRTPixelsGrey};

/// Every writer starts here: no coded image yet, and a look at the arguments.
int Start(const QRTPixelImage* image, unsigned char** buffer, int* count)
{
    // Both results are cleared before anything is checked, so a caller who ignores a failure finds
    // null and 0. One of the pointers may be missing; the other is still cleared.
    if (buffer)
        *buffer = nullptr;
    if (count)
        *count = 0;
    return buffer && count ? CheckImageToWrite(image) : int(QRTImageBadArguments);
}

// The types of the options become part of the entry's signature, so they must match the library's
// function exactly.
template <class... Options>
int Write(const char* entry, const QRTPixelImage& image, unsigned char** buffer, int* count, Options... options)
{
    using Entry = int(unsigned char**, const QRTPixelImage*, Options...);
    const int result =
        CallImageLibrary<Entry>(ImageFormatLibrary, entry, int(QRTImageNoCoder), 0, buffer, &image, options...);
    // A positive result is the size: 5120 sets the count to 5120 and answers QRTImageWritten. A
    // result of 0 or less leaves the count alone and becomes QRTImageCoderFailed, except that a
    // missing coder keeps its own number.
    if (result < 1)
        return result == QRTImageNoCoder ? int(QRTImageNoCoder) : int(QRTImageCoderFailed);
    *count = result;
    return QRTImageWritten;
}

// Dereferences the image, so Start must have answered 0 before.
template <class... Options>
int WriteCoded(const CodedFormats& formats, const char* entry, const QRTPixelImage* image, unsigned char** buffer,
               int* count, Options... options)
{
    return WriteInFormat(formats, *image, int(QRTImageNoCopy),
                         [&](const QRTPixelImage& coded) { return Write(entry, coded, buffer, count, options...); });
}

// `Bytes` is deduced from the caller's pointer and fixes the entry's parameter: const unsigned
// char for JPEG, void for the others.
template <class Bytes>
QRTPixelImage* Read(const char* entry, Bytes* buffer, int count, QRTReadOnlyState state)
{
    QRTPixelImage* const none = nullptr;
    // An empty buffer ends here, before the administrator or the library is asked.
    if (!buffer || count < 1)
        return none;
    if (UsesRasterAdministrator())
        return ReadRasterPixelImage(buffer, count, state);
    using Entry = QRTPixelImage*(Bytes*, int);
    return Hand(CallImageLibrary<Entry>(ImageFormatLibrary, entry, none, none, buffer, count), state);
}

} // namespace

int WriteToMemoryBMPPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int flag)
{
    if (const int status = Start(image, buffer, count))
        return status;
    return UsesRasterAdministrator() ? WriteRasterPixelImage(image, nullptr, buffer, count, {.format = QRTMMBMP})
                                     : WriteCoded(WithoutAlpha, "WriteMemBMP", image, buffer, count, flag);
}

int WriteToMemoryJPEGPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int quality, int extra)
{
    if (const int status = Start(image, buffer, count))
        return status;
    if (UsesRasterAdministrator())
        return WriteRasterPixelImage(image, nullptr, buffer, count,
                                     {.format = QRTMMJPEG, .quality = quality, .option32 = 1});
    return WriteCoded(WithoutAlpha, "WriteMemJPEG", image, buffer, count, quality, extra);
}

int WriteToMemoryPNGPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int extra)
{
    if (const int status = Start(image, buffer, count))
        return status;
    if (UsesRasterAdministrator())
        return WriteRasterPixelImage(image, nullptr, buffer, count, {.format = QRTMMPNG});
    // An RGBA image whose alpha is 255 throughout is written as RGB. Start has to come first,
    // because IsOpaque reads the pixels.
    return WriteCoded(IsOpaque(*image) ? WithoutAlpha : WithAlpha, "WriteMemPNG", image, buffer, count, extra);
}

int WriteToMemoryTGAPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int extra)
{
    // The status isn't returned at once: it decides only on the library path, while
    // WriteRasterToMemory is called whatever it is.
    const int status = Start(image, buffer, count);
    if (UsesRasterAdministrator())
        return WriteRasterToMemory(image, buffer, count, {.format = QRTMMTGA});
    return status ? status : WriteCoded(WithoutAlpha, "WriteMemTGA", image, buffer, count, extra);
}

int WriteToMemoryTIFFPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int coding, int extra)
{
    const int status = Start(image, buffer, count);
    // Missing pointers must end here, since the administrator's path below doesn't look at
    // `status`.
    if (!image || !buffer || !count)
        return QRTImageBadArguments;
    if (UsesRasterAdministrator())
        return WriteRasterToMemory(image, buffer, count, GetTIFFProperties(coding));
    // Calls Write without a table of formats, so the library gets the image as it is, alpha
    // included.
    return status ? status : Write("WriteMemTIFF", *image, buffer, count, coding, extra);
}

QRTPixelImage* ReadMemBMPPixelImage(void* buffer, int count, QRTReadOnlyState state)
{
    return Read("ReadMemBMP", buffer, count, state);
}
QRTPixelImage* ReadMemTGAPixelImage(void* buffer, int count, QRTReadOnlyState state)
{
    return Read("ReadMemTGA", buffer, count, state);
}
QRTPixelImage* ReadMemTIFFPixelImage(void* buffer, int count, QRTReadOnlyState state)
{
    return Read("ReadMemTIFF", buffer, count, state);
}
QRTPixelImage* ReadMemoryJPEGPixelImage(const unsigned char* buffer, int count, QRTReadOnlyState state)
{
    return Read("ReadMemJPEG", buffer, count, state);
}
QRTPixelImage* ReadMemoryPNGPixelImage(void* buffer, int count, QRTReadOnlyState state)
{
    return Read("ReadMemPNG", buffer, count, state);
}
