#pragma once

#include <cstdint>

// The choices that pixel images offer. Scene files and plug-ins know all of them by number.

enum QRTPixelImageFormat : std::int32_t {
    QRTPixelsGrey = 0,      ///< 1 byte: 0 black, 255 white
    QRTPixelsGreyAlpha = 1, ///< 2 bytes; alpha 255 is opaque
    QRTPixelsRGB = 2,       ///< 3 bytes, red first
    QRTPixelsRGBA = 3,      ///< 4 bytes, red first
    QRTPixelsBilevel = 4,   ///< black and white, each row kept as a row code (CCITT)
    QRTPixelsNone = 5,      ///< an invalid image
    QRTPixelsDXT1 = 6,      ///< blocks of 4 x 4 pixels: 8 bytes, opaque
    QRTPixelsDXT1Alpha = 7, ///< 8 bytes, a pixel is opaque or clear
    QRTPixelsDXT3 = 8,      ///< 16 bytes, 16 steps of alpha
    QRTPixelsDXT5 = 9       ///< 16 bytes, interpolated alpha
};

/// Who gives back a pixel buffer that an image takes over.
enum QRTDeallocatePixels : std::int32_t {
    QRTDeletePixels = 0, ///< the image, with delete[]
    QRTFreePixels = 1,   ///< the image, with free
    QRTKeepPixels = 2    ///< the caller: the image only borrows it
};

enum QRTLineProgression : std::int32_t { QRTLinesAsStored = 0, QRTLinesReversed = 1 };

/// Channel orders that GetSecondaryPixelsToRead offers.
enum QRTSecondaryPixelImageFormat : std::int32_t {
    QRTSecondaryRGB = 0,
    QRTSecondaryRGBA = 1,
    QRTSecondaryABGR = 2,
    QRTSecondaryARGB = 3
};

/// What a set bit means in an uncompressed black and white picture.
enum PhotometricInterpretation : std::int32_t { QRTWhiteIsZero = 0, QRTBlackIsZero = 1 };

/// How grey levels become black and white.
enum DITHER_MODE : std::int32_t {
    QRTDitherErrorDiffusion = 0,
    QRTDitherAverageThreshold = 1,
    QRTDitherNone = 2 ///< black below 128
};

/// How a scene stream keeps the pixels. Textures of materials and images in 3D scenes ask for raw ones: a backdrop of
/// 9000 x 5000 pixels takes 135 MB of a scene file.
enum QRTStreamFormat : std::int32_t {
    QRTStreamDefault = 0, ///< asks for the usual one: PNG
    QRTStreamInvalidImage = 1,
    QRTStreamBilevel = 2,
    QRTStreamRaw = 3,
    QRTStreamPNG = 4,
    QRTStreamJPEG = 5
};

/// What a reader makes of the new image.
enum QRTReadOnlyState : std::int32_t { QRTReadOnlyImage = 0, QRTModifiableImage = 1 };

/// Coding of TIFF files. The old numbers mean the same; others reach the format library as they are.
enum CodingFormat : std::int32_t {
    QRTOldCodingPlain = 0,
    QRTOldCodingPackBits = 1,
    QRTOldCodingIndexed = 2,
    QRTOldCodingIndexedPackBits = 3,
    QRTCodingPlain = 6,
    QRTCodingPackBits = 7,
    QRTCodingGroup4 = 8,
    QRTCodingIndexed = 9,
    QRTCodingIndexedPackBits = 10
};
