#pragma once

#include "images/QRTPixelImage.h"

#include <string_view>

namespace QRTInternal {

// How a picture lies in its file. TIFF files and cameras number that in one way, from 1 to 8; 1 is upright.

constexpr unsigned Upright = 1;

/// From what a camera noted beside a picture (Exif). Upright where it doesn't tell.
unsigned ReadExifOrientation(std::string_view notes);

/// The picture as it is meant to be seen, for its owner; null: there is none, or no memory to turn it.
QRTPixelImage* SetUpright(QRTRef<QRTPixelImage> image, unsigned orientation);

} // namespace QRTInternal
