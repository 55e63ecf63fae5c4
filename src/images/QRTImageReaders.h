#pragma once

#include "images/QRTPixelImageTypes.h"

class QRTPixelImage;

// Readers of image files. Images are new and the caller's, with the lowest row first; null: there is nothing to read, or
// it can't be. Pages count from 0.

/// Any file. `status`: 0 done, -1 no image file, -2 damaged, -101 a GIF file, which is not read. A host's raster
/// administrator leaves it as it was.
QRTPixelImage* ReadGenericPixelImage(const char* file, QRTReadOnlyState state, int page, int* status);
/// A name without folder may lack ".bmp" and is also looked for along the variable QRTGraphicPath.
QRTPixelImage* ReadBMPPixelImage(const char* file, QRTReadOnlyState state);
QRTPixelImage* ReadJPEGPixelImage(const char* file, QRTReadOnlyState state);
QRTPixelImage* ReadPNGPixelImage(const char* file, QRTReadOnlyState state);
/// `status`: 0, or 7 for LZW codes, which are not read.
QRTPixelImage* ReadTIFFPixelImage(const char* file, QRTReadOnlyState state, int page, int* status);
QRTPixelImage* ReadRGBPixelImage(const char* file, QRTReadOnlyState state);
QRTPixelImage* ReadPicturePixelImage(const char* file, QRTReadOnlyState state); ///< the application's own format

int GetBitmapFileType(const char* file); ///< -1: no image file; 0: unknown type, or no image-format library
int GetNumberOfPages(const char* file);  ///< 0 on failure

/// Grey from rows of bits (first pixel highest, 1 black), in the order in which they come.
QRTPixelImage* CreatePixelImageFromRaster(unsigned char* raster, int width, int height, QRTReadOnlyState state);
/// The same, modifiable. `status`: 0, or 100 without an image. Answers 0.
int rastopix(unsigned char* raster, std::int32_t* width, std::int32_t* height, QRTPixelImage** image, int* status);
