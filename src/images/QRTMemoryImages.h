#pragma once

#include "images/QRTPixelImageTypes.h"

class QRTPixelImage;

// Image files held in memory. The coding is done by the image-format library, which is loaded by name.

/// 0: done; the buffer is the caller's, for delete[]. -1 missing or invalid arguments, 6 empty image, 7 the coder failed,
/// 9 no image in a format that it takes, -444 no coder. Without a coded image the buffer is null and the count 0.
int WriteToMemoryPNGPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int extra);
int WriteToMemoryJPEGPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int quality, int extra);

/// A new image, or null.
QRTPixelImage* ReadMemoryPNGPixelImage(void* buffer, int count, QRTReadOnlyState state);
QRTPixelImage* ReadMemoryJPEGPixelImage(const unsigned char* buffer, int count, QRTReadOnlyState state);
