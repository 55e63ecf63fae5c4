#include "images/QRTMemoryImages.h"

#include "images/PixelRows.h"
#include "images/QRTPixelImage.h"
#include "system/QRTError.h"
#include "system/QRTLibraries.h"

#include <span>

namespace {

constexpr const char* FormatLibrary = "QRTMMediaImageFormat";

bool IsOpaque(const QRTPixelImage& image) ///< of an RGBA image
{
    int width, height;
    image.GetSize(width, height);
    unsigned char alpha = 255;
    for (const RGBAPixel& pixel : std::span(AsPixels<RGBAPixel>(image.GetPixelsToRead()), std::size_t(width) * height))
        alpha &= pixel.alpha;
    return alpha == 255;
}

/// What the coders take: grey and RGB, PNG also RGBA.
QRTPixelImageFormat CodedFormat(const QRTPixelImage& image, bool keepsAlpha)
{
    switch (image.GetFormat()) {
    case QRTPixelsGrey:
    case QRTPixelsGreyAlpha:
    case QRTPixelsBilevel:
        return QRTPixelsGrey;
    case QRTPixelsRGB:
        return QRTPixelsRGB;
    case QRTPixelsRGBA:
        return keepsAlpha && !IsOpaque(image) ? QRTPixelsRGBA : QRTPixelsRGB;
    default:
        return QRTPixelsNone;
    }
}

template <class... Options>
int WriteToMemory(const char* entry, const QRTPixelImage* image, bool keepsAlpha, unsigned char** buffer, int* count,
                  Options... options)
{
    if (!buffer || !count)
        return -1;
    *buffer = nullptr;
    *count = 0;
    if (!image || image->GetFormat() == QRTPixelsNone)
        return -1;
    int width, height;
    image->GetSize(width, height);
    if (width < 1 || height < 1)
        return 6;
    using Write = int (*)(unsigned char**, const QRTPixelImage*, Options...);
    const auto write = reinterpret_cast<Write>(QRTGetFunctionAddress(FormatLibrary, entry));
    if (!write)
        return -444;

    const QRTPixelImageFormat format = CodedFormat(*image, keepsAlpha);
    QRTRef<QRTPixelImage> copy;
    if (format != image->GetFormat()) {
        copy = QRTRef<QRTPixelImage>::Take(image->Duplicate(format));
        if (!copy)
            return 9;
    }
    try {
        *count = write(buffer, copy ? copy.Get() : image, options...);
        return 0;
    } catch (const QRTInternalError&) {
        return 7;
    }
}

template <class Bytes>
QRTPixelImage* ReadFromMemory(const char* entry, Bytes* buffer, int count, QRTReadOnlyState state)
{
    if (!buffer || count < 1)
        return nullptr;
    using Read = QRTPixelImage* (*)(Bytes*, int);
    const auto read = reinterpret_cast<Read>(QRTGetFunctionAddress(FormatLibrary, entry));
    if (!read)
        return nullptr;
    try {
        QRTPixelImage* const image = read(buffer, count);
        if (image && state == QRTReadOnlyImage)
            image->LockAsReadOnly();
        return image;
    } catch (const QRTInternalError&) {
        return nullptr;
    }
}

} // namespace

int WriteToMemoryPNGPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int extra)
{
    return WriteToMemory("WriteMemPNG", image, true, buffer, count, extra);
}

int WriteToMemoryJPEGPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int quality, int extra)
{
    return WriteToMemory("WriteMemJPEG", image, false, buffer, count, quality, extra);
}

QRTPixelImage* ReadMemoryPNGPixelImage(void* buffer, int count, QRTReadOnlyState state)
{
    return ReadFromMemory("ReadMemPNG", buffer, count, state);
}

QRTPixelImage* ReadMemoryJPEGPixelImage(const unsigned char* buffer, int count, QRTReadOnlyState state)
{
    return ReadFromMemory("ReadMemJPEG", buffer, count, state);
}
