/*
 * Makes small images with known contents and turns images back into plain bytes, so that tests can
 * compare them with ==. Images travel as counted references: Take wraps the raw pointers that
 * Duplicate and the Create functions return.
 */
#pragma once

#include "images/QRTPixelImage.h"
#include "system/QRTUnicodeString.h"

#include <algorithm>
#include <string>
#include <vector>

using Bytes = std::vector<unsigned char>;
using Image = QRTRef<QRTPixelImage>;

// Copies as many bytes as it is given without checking them against the image, so pixels must not
// be longer than width * height pixels of the format.
inline Image MakeImage(int width, int height, QRTPixelImageFormat format, const Bytes& pixels)
{
    auto image = QRTMake<QRTPixelImage>(width, height, format);
    std::copy(pixels.begin(), pixels.end(), image->GetPixelsToModify());
    return image;
}

/// Different values everywhere, smooth enough to be a picture.
inline Image MakePicture(int width, int height, QRTPixelImageFormat format)
{
    auto image = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGBA);
    unsigned char* pixel = image->GetPixelsToModify();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x, pixel += 4) {
            // The std::max keeps a picture of one column or row from dividing by zero.
            pixel[0] = static_cast<unsigned char>(255 * x / std::max(width - 1, 1));
            pixel[1] = static_cast<unsigned char>(255 * y / std::max(height - 1, 1));
            // Wraps at 256: x = 5 and y = 8 give 280, stored as 24.
            pixel[2] = static_cast<unsigned char>(x * y * 7);
            // Never 255 up to a width of 251, so such pictures always count as having real alpha.
            pixel[3] = static_cast<unsigned char>(250 - x);
        }
    image->ChangeFormat(format);
    return image;
}

/// The pixels of an image that keeps them as bytes, or its black and white rows as bits.
inline Bytes PixelsOf(const QRTPixelImage* image)
{
    if (!image || image->GetFormat() == QRTPixelsNone)
        return {};
    int width, height;
    image->GetSize(width, height);
    if (image->GetFormat() == QRTPixelsBilevel) {
        const std::unique_ptr<unsigned char[]> bits(image->CreateUncompressedBitmap(0, QRTWhiteIsZero));
        // Rows are filled up to whole bytes: 41 pixels take (41 + 7) / 8 = 6.
        return Bytes(bits.get(), bits.get() + (width + 7) / 8 * height);
    }
    const unsigned char* const pixels = image->GetPixelsToRead();
    return Bytes(pixels, pixels + std::size_t(width) * height * image->GetbytesPerPixel());
}
inline Bytes PixelsOf(const Image& image)
{
    return PixelsOf(image.Get());
}

inline Image Take(QRTPixelImage* image)
{
    return Image::Take(image);
}

// Reading also empties the message, so tests call it once beforehand to drop an older one.
inline std::string LastError()
{
    return QRTPixelImage::GetLastError()->ConvertToString().ConvertToChar();
}
