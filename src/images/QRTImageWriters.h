#pragma once

#include "images/QRTPixelImageTypes.h"

class QRTPixelImage;

// These functions write image files. A file that exists already stays as it is until the new one is complete. They answer
//
//     0      done
//     -1     the image or the name is missing, or the image is invalid
//     6      the image is empty
//     7      the plug-in for this format failed
//     8      the image has more pixels than such a file can hold
//     9      the image has no format that the plug-in takes
//     -444   the plug-in is missing
//
// or another number of the plug-in. PNG and TGA files keep alpha. TIFF files keep it with colours, but not with grey.

int WriteBMPPixelImage(const QRTPixelImage* image, const char* file, int flag);
/// The quality is up to 100.
int WriteJPEGPixelImage(const QRTPixelImage* image, const char* file, int quality, int extra);
int WritePNGPixelImage(const QRTPixelImage* image, const char* file);
int WriteTGAPixelImage(const QRTPixelImage* image, const char* file);
int WriteRGBPixelImage(const QRTPixelImage* image, const char* file, CodingFormat coding);

int WriteTIFFPixelImage(const QRTPixelImage* image, const char* file,
                        CodingFormat coding); ///< keeps the colours as they are
int WriteTIFFGreyPixelImage(const QRTPixelImage* image, const char* file, CodingFormat coding);
int WriteTIFFBWPixelImage(const QRTPixelImage* image, const char* file, CodingFormat coding);

// Only a raster administrator of the host can write these formats.
int WriteCALSPixelImage(const QRTPixelImage* image, const char* file);
int WriteIFFPixelImage(const QRTPixelImage* image, const char* file);
int WriteIOCAPixelImage(const QRTPixelImage* image, const char* file);
int WritePCXPixelImage(const QRTPixelImage* image, const char* file);
int WritePICTPixelImage(const QRTPixelImage* image, const char* file);
int WritePSDPixelImage(const QRTPixelImage* image, const char* file);
int WriteRASTPixelImage(const QRTPixelImage* image, const char* file);
int WriteXPMPixelImage(const QRTPixelImage* image, const char* file);
int WriteXWDPixelImage(const QRTPixelImage* image, const char* file);
/// Always -1: it can't be written.
int WriteFixedSizeHPRTLPixelImage(const QRTPixelImage* image, const char* file, float, int, float);
