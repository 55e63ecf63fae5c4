#pragma once

#include "images/QRTPixelImageTypes.h"

class QRTPixelImage;

// These functions read image files. The new image belongs to the caller, and its lowest row comes first. Null: the file can't be
// read. Pages count from 0.

/// Reads files of all formats. `status` becomes 0: done, -1: it is no image file, -2: it is damaged, or -101: it is a GIF file,
/// which the library doesn't read. With a raster administrator of the host `status` stays as it is.
QRTPixelImage* ReadGenericPixelImage(const char* file, QRTReadOnlyState state, int page, int* status);
/// A name without a folder is also looked for in the folders of the variable QRTGraphicPath, and may lack ".bmp".
QRTPixelImage* ReadBMPPixelImage(const char* file, QRTReadOnlyState state);
QRTPixelImage* ReadJPEGPixelImage(const char* file, QRTReadOnlyState state);
QRTPixelImage* ReadPNGPixelImage(const char* file, QRTReadOnlyState state);
/// `status` becomes 0, or 7 for a file with LZW codes, which the library doesn't read.
QRTPixelImage* ReadTIFFPixelImage(const char* file, QRTReadOnlyState state, int page, int* status);
QRTPixelImage* ReadRGBPixelImage(const char* file, QRTReadOnlyState state);
QRTPixelImage* ReadPicturePixelImage(const char* file, QRTReadOnlyState state); ///< reads a format of the application

/// -1: it is no image file, 0: its type is unknown, or the library for image formats is missing.
int GetBitmapFileType(const char* file);
int GetNumberOfPages(const char* file); ///< 0: the file can't be read

/// Makes a grey image of rows of bits, where 1 is black. The highest bit of a byte is its first pixel.
QRTPixelImage* CreatePixelImageFromRaster(unsigned char* raster, int width, int height, QRTReadOnlyState state);
/// Makes a grey image of such rows, whose pixels can be changed. `status` becomes 0, or 100 where there is no image. It always
/// answers 0.
int rastopix(unsigned char* raster, std::int32_t* width, std::int32_t* height, QRTPixelImage** image, int* status);
