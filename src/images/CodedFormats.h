#pragma once

#include "images/QRTPixelImage.h"

#include <array>

namespace QRTInternal {

/// What a coder of image files takes: for each format from grey to black and white the one that is written in its place.
using CodedFormats = std::array<QRTPixelImageFormat, 5>;

/// Calls write(image) with the image, or with a copy in that format. `noCopy`: there can't be one.
template <class Result, class Write>
Result WriteAs(QRTPixelImageFormat format, const QRTPixelImage& image, Result noCopy, Write&& write)
{
    if (image.GetFormat() == format)
        return write(image);
    const auto copy = QRTRef<QRTPixelImage>::Take(image.Duplicate(format));
    return copy ? write(*copy) : noCopy;
}

/// Calls write(image) likewise, in the format that the coder takes for this one. Images of blocks can't be written.
template <class Result, class Write>
Result WriteInFormat(const CodedFormats& formats, const QRTPixelImage& image, Result noCopy, Write&& write)
{
    const QRTPixelImageFormat format = image.GetFormat();
    const bool listed = format >= QRTPixelsGrey && format <= QRTPixelsBilevel;
    return listed ? WriteAs(formats[format], image, noCopy, write) : noCopy;
}

} // namespace QRTInternal
