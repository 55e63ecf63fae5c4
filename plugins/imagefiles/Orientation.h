#pragma once

#include "images/QRTPixelImage.h"

namespace QRTInternal {

// How a picture lies in its file. TIFF files and cameras number that in one way, from 1 to 8; 1 is upright.

constexpr unsigned Upright = 1;

/// From what a camera noted beside a picture (Exif): the data of a JPEG file's marker APP1. Upright where it doesn't tell.
unsigned ReadExifOrientation(const unsigned char* data, int size);

/// The picture as it is meant to be seen, for its owner; null: there is none, or no memory to turn it.
QRTPixelImage* SetUpright(QRTRef<QRTPixelImage> image, unsigned orientation);

} // namespace QRTInternal
