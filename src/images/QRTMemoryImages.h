#pragma once

#include "images/QRTPixelImageTypes.h"

class QRTPixelImage;

// Image files held in memory.

/// 0: done; the buffer is the caller's, for delete[]. -1 missing or invalid arguments, 6 empty image, 7 the coder failed,
/// 9 no image in a format that it takes, -444 no coder. Without a coded image the buffer is null and the count 0. Only PNG and
/// TIFF keep alpha, and none does with grey. `flag` and `extra` change nothing.
int WriteToMemoryBMPPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int flag);
int WriteToMemoryJPEGPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int quality, int extra);
int WriteToMemoryPNGPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int extra);
int WriteToMemoryTGAPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int extra);
int WriteToMemoryTIFFPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int coding, int extra);

/// A new image, or null.
QRTPixelImage* ReadMemBMPPixelImage(void* buffer, int count, QRTReadOnlyState state);
QRTPixelImage* ReadMemTGAPixelImage(void* buffer, int count, QRTReadOnlyState state);
QRTPixelImage* ReadMemTIFFPixelImage(void* buffer, int count, QRTReadOnlyState state);
QRTPixelImage* ReadMemoryJPEGPixelImage(const unsigned char* buffer, int count, QRTReadOnlyState state);
QRTPixelImage* ReadMemoryPNGPixelImage(void* buffer, int count, QRTReadOnlyState state);
