#pragma once

#include <cstdint>

// The choices that pixel images offer. Scene files and plug-ins keep their numbers.

enum QRTPixelImageFormat : std::int32_t {
    QRTPixelsGrey = 0,      ///< 1 byte for each pixel: 0 is black, 255 white
    QRTPixelsGreyAlpha = 1, ///< 2 bytes for each pixel; an alpha of 255 is opaque
    QRTPixelsRGB = 2,       ///< 3 bytes for each pixel, red first
    QRTPixelsRGBA = 3,      ///< 4 bytes for each pixel, red first
    QRTPixelsBilevel = 4,   ///< black and white; each row is coded as fax machines do (CCITT)
    QRTPixelsNone = 5,      ///< an invalid image
    QRTPixelsDXT1 = 6,      ///< opaque; 8 bytes for each block of 4 x 4 pixels, as for the next ones
    QRTPixelsDXT1Alpha = 7, ///< 8 bytes for each block; a pixel is opaque or clear
    QRTPixelsDXT3 = 8,      ///< 16 bytes for each block; alpha has 16 steps
    QRTPixelsDXT5 = 9       ///< 16 bytes for each block; alpha is interpolated
};

/// Who ends the pixels that an image gets.
enum QRTDeallocatePixels : std::int32_t {
    QRTDeletePixels = 0, ///< the image does, by delete[]
    QRTFreePixels = 1,   ///< the image does, by free
    QRTKeepPixels = 2    ///< the caller does, after the image has ended
};

enum QRTLineProgression : std::int32_t { QRTLinesAsStored = 0, QRTLinesReversed = 1 };

/// The orders of channels in which GetSecondaryPixelsToRead can answer pixels.
enum QRTSecondaryPixelImageFormat : std::int32_t {
    QRTSecondaryRGB = 0,
    QRTSecondaryRGBA = 1,
    QRTSecondaryABGR = 2,
    QRTSecondaryARGB = 3
};

/// Which colour a bit has in a black and white picture that isn't compressed.
enum PhotometricInterpretation : std::int32_t { QRTWhiteIsZero = 0, QRTBlackIsZero = 1 };

/// How grey levels become black and white.
enum DITHER_MODE : std::int32_t {
    QRTDitherErrorDiffusion = 0,
    QRTDitherAverageThreshold = 1,
    QRTDitherNone = 2 ///< grey below 128 becomes black
};

/// How scene files keep the pixels. Textures of materials, and images in 3D scenes, are kept without compression: a picture of 9000
/// x 5000 pixels takes 135 MB there.
enum QRTStreamFormat : std::int32_t {
    QRTStreamDefault = 0, ///< the usual one, which is PNG
    QRTStreamInvalidImage = 1,
    QRTStreamBilevel = 2,
    QRTStreamRaw = 3,
    QRTStreamPNG = 4,
    QRTStreamJPEG = 5
};

/// Whether the pixels of an image that is read can be changed.
enum QRTReadOnlyState : std::int32_t { QRTReadOnlyImage = 0, QRTModifiableImage = 1 };

/// How TIFF files are compressed. The library for the format gets other numbers as they are.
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
