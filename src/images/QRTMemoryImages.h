#pragma once

#include "images/QRTPixelImageTypes.h"

class QRTPixelImage;

// These functions write image files into memory, and read them from there.

/// 0: done, and the caller ends the buffer by delete[]. All other numbers are failures, as QRTImageWriters.h tells them; the buffer
/// is null then, and the count 0. Only PNG and TIFF keep alpha, and none does with grey. `flag` and `extra` aren't used.
int WriteToMemoryBMPPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int flag);
int WriteToMemoryJPEGPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int quality, int extra);
int WriteToMemoryPNGPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int extra);
int WriteToMemoryTGAPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int extra);
int WriteToMemoryTIFFPixelImage(const QRTPixelImage* image, unsigned char** buffer, int* count, int coding, int extra);

/// The new image belongs to the caller. Null: it can't be read.
QRTPixelImage* ReadMemBMPPixelImage(void* buffer, int count, QRTReadOnlyState state);
QRTPixelImage* ReadMemTGAPixelImage(void* buffer, int count, QRTReadOnlyState state);
QRTPixelImage* ReadMemTIFFPixelImage(void* buffer, int count, QRTReadOnlyState state);
QRTPixelImage* ReadMemoryJPEGPixelImage(const unsigned char* buffer, int count, QRTReadOnlyState state);
QRTPixelImage* ReadMemoryPNGPixelImage(void* buffer, int count, QRTReadOnlyState state);
