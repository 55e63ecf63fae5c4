#pragma once

#include "images/QRTPixelImageTypes.h"

class QRTPixelImage;

// Writers of image files. 0: done; until then an older file stays. -1: image or name missing, or an invalid image; 6 an
// empty one; 7 the coder failed; 8 more pixels than such a file can tell of; 9 no copy in a format that the coder takes;
// -444 no coder. Other numbers are the coder's own. PNG and TGA keep alpha, TIFF does so with colours, not with grey.

int WriteBMPPixelImage(const QRTPixelImage* image, const char* file, int flag);
int WriteJPEGPixelImage(const QRTPixelImage* image, const char* file, int quality, int extra); ///< quality up to 100
int WritePNGPixelImage(const QRTPixelImage* image, const char* file);
int WriteTGAPixelImage(const QRTPixelImage* image, const char* file);
int WriteRGBPixelImage(const QRTPixelImage* image, const char* file, CodingFormat coding);

int WriteTIFFPixelImage(const QRTPixelImage* image, const char* file,
                        CodingFormat coding); ///< in the image's own colours
int WriteTIFFGreyPixelImage(const QRTPixelImage* image, const char* file, CodingFormat coding);
int WriteTIFFBWPixelImage(const QRTPixelImage* image, const char* file, CodingFormat coding);

// Only the raster administrator has coders for these.
int WriteCALSPixelImage(const QRTPixelImage* image, const char* file);
int WriteIFFPixelImage(const QRTPixelImage* image, const char* file);
int WriteIOCAPixelImage(const QRTPixelImage* image, const char* file);
int WritePCXPixelImage(const QRTPixelImage* image, const char* file);
int WritePICTPixelImage(const QRTPixelImage* image, const char* file);
int WritePSDPixelImage(const QRTPixelImage* image, const char* file);
int WriteRASTPixelImage(const QRTPixelImage* image, const char* file);
int WriteXPMPixelImage(const QRTPixelImage* image, const char* file);
int WriteXWDPixelImage(const QRTPixelImage* image, const char* file);
int WriteFixedSizeHPRTLPixelImage(const QRTPixelImage* image, const char* file, float, int, float); ///< -1: not offered
